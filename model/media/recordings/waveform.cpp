/*
 * Reduces a recording to pairs of extremes for a display. Both entry points first check that there
 * are samples and enough room, then have the pairs written and the active length set. They differ
 * in how they find the first frame: one multiplies a segment number by its width, the other gets
 * the frame itself.
 */
#include "model/media/recordings/waveform.h"

#include <algorithm>

#include "model/media/recordings/live_samples.h"

namespace quarlo_model {

namespace {

struct Extremes {
  float low = 0, high = 0;
};

// A stretch from 0.2 to 0.5 gives 0 and 0.5, and an empty one gives 0 and 0.
Extremes extremesOf(const float* samples, uint64_t first, uint64_t end) {
  constexpr uint64_t kBlock = 1024;
  float block[kBlock];
  Extremes extremes;
  for (; first < end; first += kBlock) {
    const size_t count = std::min(kBlock, end - first);
    copyLiveSamples(samples + first, count, block);
    for (size_t i = 0; i < count; ++i) {
      extremes.low = std::min(extremes.low, block[i]);
      extremes.high = std::max(extremes.high, block[i]);
    }
  }
  return extremes;
}

// Answers how many pairs it wrote: the last one is that which the end cuts off.
unsigned writePairs(const float* samples, uint64_t first, uint64_t end, int zoom, unsigned pairs, float* out) {
  // A negative zoom has no stretch to measure, so the picture is a flat line.
  if (zoom < 0) {
    std::fill_n(out, 2 * size_t(pairs), 0.f);
    return pairs;
  }
  const uint64_t stride = uint64_t(1) << std::min(zoom, 31);
  for (unsigned i = 0; i < pairs; ++i, first += stride) {
    const Extremes extremes = extremesOf(samples, first, std::min(first + stride, end));
    out[2 * i] = extremes.low;
    out[2 * i + 1] = extremes.high;
    // Ten frames at zoom 2 make stretches of 4, 4 and 2, and the third one stops the loop. An end
    // right on a boundary, such as 8 frames, adds a pair of zeros if there is room.
    if (first + stride > end) return i + 1;
  }
  return pairs;
}

bool canDraw(const MediaBufferAudio* audio, const MediaBuffer* waveform, int floats) {
  return audio && audio->getNumChannels() && audio->channel(0) && waveform && waveform->cv() &&
         waveform->getElementSize() == sizeof(float) && floats >= 0 &&
         unsigned(floats) <= waveform->getRawNumElements();
}

// Three pairs are 6 floats, of which 4 become active. The maximum keeps the subtraction from
// wrapping when no pair was written.
void setWritten(MediaBuffer* waveform, unsigned floats) { waveform->setNumActiveElements(std::max(floats, 2u) - 2); }

}  // namespace

bool getWaveformSegment(const MediaBufferAudio* audio, MediaBuffer* waveform, int segment, int zoom, int pairs) {
  // The pairs are bounded before they are doubled, which would otherwise overflow an int.
  if (pairs > INT32_MAX / 2 || segment < 0 || !canDraw(audio, waveform, pairs * 2)) return false;
  // Segment 3 of 100 pairs begins at pair 300, which at zoom 4 is frame 4800. The cap at 32 bits
  // leaves room for a shift by up to 31 in 64 bits.
  const uint64_t before = std::min<uint64_t>(uint64_t(segment) * unsigned(pairs), UINT32_MAX);
  const uint64_t first = before << std::clamp(zoom, 0, 31);
  setWritten(waveform, 2 * writePairs(audio->channel(0), first, audio->getNumActiveElements(), zoom, unsigned(pairs),
                                      waveform->cv()));
  return true;
}

bool getWaveformUpdate(const MediaBufferAudio* audio, MediaBuffer* waveform, int start, int count, int zoom,
                       int floats) {
  if (start < 0 || count < 0 || !canDraw(audio, waveform, floats)) return false;
  // A start behind the last active frame still writes one pair of zeros, which setWritten then
  // leaves out of the active length.
  const uint64_t end = std::min<uint64_t>(uint64_t(start) + unsigned(count), audio->getNumActiveElements());
  setWritten(waveform,
             2 * writePairs(audio->channel(0), unsigned(start), end, zoom, unsigned(floats) / 2, waveform->cv()));
  return true;
}

}  // namespace quarlo_model
