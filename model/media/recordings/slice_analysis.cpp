/*
 * Finds where slices begin, as percentages of the recording, either evenly spaced or from the
 * peaks in the audio. The automatic way copies the first channel block by block, turns each block
 * into an envelope and feeds it to one PeakSearch. Follower and search both carry their state from
 * block to block, so blocks have to come in order. Each peak then yields a slice that starts at
 * the last valley before it.
 */
#include "model/media/recordings/slice_analysis.h"

#include <algorithm>
#include <cmath>

#include "model/media/media_buffer.h"
#include "model/media/recordings/live_samples.h"
#include "model/music/envelope_follower.h"

namespace quarlo_model {

// A count of 4 gives 0, 25, 50 and 75. Zero or less gives an empty vector, so the division by the
// count isn't reached.
std::vector<float> runSliceAnalysisGrid(int count) {
  std::vector<float> slices(size_t(std::max(count, 0)));
  for (size_t i = 0; i < slices.size(); ++i) slices[i] = float(i) * 100.f * (1.f / float(count));
  return slices;
}

// An extreme is recorded only once the amplitude has moved away from it far enough. With
// sensitivity 0.5 and a rise to 1.0, a fall to 0.6 changes nothing, while 0.4 confirms the peak. A
// last rise without such a fall therefore leaves no peak.
void PeakSearch::analyzeForPeaks(std::span<const float> amplitude) {
  for (const float value : amplitude) {
    const bool further = rising_ ? value > level_ : value < level_;
    const bool turned = !further && std::fabs(value - level_) > std::fabs(level_) * sensitivity_;
    if (turned) {
      // A peak that is too close is dropped, but the direction still flips, so two valleys may
      // follow each other in the list. The distance counts from the last peak kept, and one equal
      // to the minimum is still too close.
      const bool isTooClose = rising_ && prevPeak_ && location_ - prevPeak_ <= minLength_;
      if (!isTooClose) extremes_.push_back({location_, rising_});
      if (rising_ && !isTooClose) prevPeak_ = location_;
      rising_ = !rising_;
    }
    // After a turn the new run starts from the current value, not from the extreme just left.
    if (further || turned) {
      level_ = value;
      location_ = position_;
    }
    ++position_;
  }
}

std::vector<float> runSliceAnalysisAuto(const MediaBufferAudio* audio, double sampleRate, float sensitivity,
                                        unsigned maxSlices, unsigned minLengthInFrames) {
  constexpr unsigned kBlock = 1024;
  constexpr float kAttack = 0.1f, kRelease = 25;  // ms
  if (!audio || !audio->getNumChannels() || !audio->channel(0)) return {};
  const float attack = music::followerCoefficient(kAttack, sampleRate),
              release = music::followerCoefficient(kRelease, sampleRate);
  const unsigned frames = audio->getNumActiveElements();
  music::EnvelopeFollower follower;
  PeakSearch search(sensitivity, minLengthInFrames);
  float block[kBlock];
  for (unsigned first = 0; first < frames; first += kBlock) {
    const unsigned count = std::min(kBlock, frames - first);
    copyLiveSamples(audio->channel(0) + first, count, block);
    follower.follow(block, block, count, attack, release);
    search.analyzeForPeaks({block, count});
  }
  std::vector<float> slices;
  unsigned valley = 0;
  // Of several valleys in a row the latest counts. Without frames the list holds only the first
  // valley, so the division by the frames isn't reached.
  for (const auto& [location, peak] : search.getExtremes()) {
    if (!peak) {
      valley = location;
    } else {
      slices.push_back(float(double(float(valley)) * 100.0 * (1.0 / frames)));
      if (slices.size() >= maxSlices) break;
    }
  }
  return slices;
}

}  // namespace quarlo_model
