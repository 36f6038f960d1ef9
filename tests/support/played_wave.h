/*
 * Keeps a buffer of samples together with a WaveCache and plays the part of whoever computes its
 * extremes. The cache's requests queue up until answer() works out the lowest and highest samples
 * and hands them back. A test can thus look at columns before and after the data has arrived.
 */
#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "views/sampler/wave_cache.h"

// Samples with their cache. What the cache asks is answered when the test says so.
struct PlayedWave {
  std::vector<float> samples;
  std::deque<WaveCache::Request> requests;
  // The callback keeps `this`, so the struct must stay at the address where it was built.
  const std::shared_ptr<WaveCache> cache =
      std::make_shared<WaveCache>([this](const WaveCache::Request& request) { requests.push_back(request); }, [] {});

  explicit PlayedWave(std::vector<float> audio) : samples(std::move(audio)) {
    cache->updateForNewWaveform(uint32_t(samples.size()));
  }

  std::vector<float> answerTo(const WaveCache::Request& request) const {
    const size_t stride = size_t(1) << request.zoom;
    const size_t first =
        request.isUpdate() ? request.firstFrame : size_t(request.segment) * request.numPairs() * stride;
    std::vector<float> pairs(2 * request.numPairs());
    for (size_t i = 0; i < request.numPairs() * stride && first + i < samples.size(); ++i) {
      // Pairs start at 0 and 0. With zoom 3 the stride is 8, so frame 17 of the request falls in
      // pair 2, which is floats 4 and 5.
      float* pair = &pairs[i / stride * 2];
      pair[0] = std::min(pair[0], samples[first + i]);
      pair[1] = std::max(pair[1], samples[first + i]);
    }
    return pairs;
  }
  void answer() {
    for (; !requests.empty(); requests.pop_front()) cache->take(requests.front(), answerTo(requests.front()));
  }

  std::vector<WaveCache::Extremes> columnsNow(wave::ZoomRange range, size_t count = 650) {
    // A column still at -9 and 9 afterwards was not written by fill().
    std::vector<WaveCache::Extremes> columns(count, {-9, 9});
    cache->fill(columns, range);
    return columns;
  }
  std::vector<WaveCache::Extremes> columns(wave::ZoomRange range, size_t count = 650) {  // once all has arrived
    columnsNow(range, count);
    answer();
    return columnsNow(range, count);
  }
};
