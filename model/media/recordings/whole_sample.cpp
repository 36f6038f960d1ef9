/*
 * Loads a sound file into memory and draws outlines of its first channel. Reading also builds a
 * table with the extremes of each full run of 128 frames. An outline then takes whole runs from
 * that table and only the edges of a column from the samples, so audio and table have to be
 * replaced together.
 */
#include "model/media/recordings/whole_sample.h"

#include <algorithm>

#include "model/media/files/k_audio_file.h"

namespace quarlo_model {
namespace {

constexpr size_t kFramesPerPeak = 128;
enum PeakChannel : unsigned { kLowPeaks, kHighPeaks, kNumPeakChannels };

struct PeakRange {
  // Raw frames are taken by passing the same pointer for lows and highs. As both extremes start at
  // 0, the low is never above 0 and the high never below.
  void take(const float* lows, const float* highs, size_t first, size_t end) {
    for (size_t i = first; i < end; ++i) {
      low = std::min(low, lows[i]);
      high = std::max(high, highs[i]);
    }
  }
  float low = 0, high = 0;
};

// For frames 100 to 999 the samples give 100 to 127, the table gives runs 1 to 6, and the samples
// give the rest from 896 on. Without a table that reaches far enough, or a whole run inside the
// range, all comes from the samples.
PeakRange peakRangeOf(const WholeSample& sample, size_t first, size_t end) {
  const float* samples = sample.audio->channel(0);
  const size_t firstPeak = (first + kFramesPerPeak - 1) / kFramesPerPeak, endPeak = end / kFramesPerPeak;
  PeakRange extremes;
  if (sample.peaks && firstPeak < endPeak && endPeak <= sample.peaks->getNumActiveElements()) {
    extremes.take(samples, samples, first, firstPeak * kFramesPerPeak);
    extremes.take(sample.peaks->channel(kLowPeaks), sample.peaks->channel(kHighPeaks), firstPeak, endPeak);
    first = endPeak * kFramesPerPeak;
  }
  extremes.take(samples, samples, first, end);
  return extremes;
}

}  // namespace

// Frames after the last full run get no entry: 300 frames make 2, and peakRangeOf reads the other
// 44 from the samples.
MediaBufferAudio* WholeSample::newPeakTable(MemoryManager* mm, const MediaBufferAudio& audio) {
  MediaBufferAudio* table =
      MediaBufferAudio::newBuffer(mm, unsigned(audio.getNumActiveElements() / kFramesPerPeak), kNumPeakChannels);
  for (size_t i = 0; i < table->getNumActiveElements(); ++i) {
    PeakRange extremes;
    extremes.take(audio.channel(0), audio.channel(0), i * kFramesPerPeak, (i + 1) * kFramesPerPeak);
    table->channel(kLowPeaks)[i] = extremes.low;
    table->channel(kHighPeaks)[i] = extremes.high;
  }
  return table;
}

ParamValueArray* WholeSample::newOutline(MemoryManager* mm, Columns columns, Window window) const {
  if (!frames() || !columns.total || columns.count > kMostColumns) return nullptr;
  const double length = frames(), share = length / columns.total;
  // With 1000 frames in 400 columns the share is 2.5, and column 3 starts at frame 7. Rounded down
  // it shows 7 and 8; with one more it shows 9 too. A share below 1 rounds down to no frames,
  // which gives 0 and 0.
  const size_t width = size_t(share) + (window == kShareAndOneMore);
  ParamValueArray* outline = ParamValueArray::newArray(mm, 2 * columns.count);
  for (unsigned i = 0; i < columns.count; ++i) {
    // Each start is computed from the column's number, so fractions don't add up to a drift.
    // Columns behind the end become empty and give zeros.
    const auto first = size_t(std::min((double(columns.first) + i) * share, length));
    const PeakRange extremes = peakRangeOf(*this, first, std::min<size_t>(first + width, frames()));
    outline->add(extremes.low);
    outline->add(extremes.high);
  }
  return outline;
}

// Each step runs only if those before it succeeded, and the members are assigned at the very end,
// so a failure leaves the old sample in place.
int WholeSample::read(MemoryManager* mm, const std::string& path) {
  constexpr int kNoSound = -1;
  KAudioFile* file = KAudioFile::newAudioFile(mm, String::newFromCString(mm, path));
  int64_t length = 0;
  int failure = file->open();
  if (!failure) failure = file->setFormat();
  if (!failure) failure = file->getNumberFrames(length);
  const unsigned channels = std::min(file->getClientDataFormat().channelsPerFrame, MediaBufferAudio::kMaxChannels);
  // Computed as a double and checked before the length is narrowed to unsigned. Two channels of 10
  // million frames are about 76 megabytes.
  const double megabytes = double(length) * channels * sizeof(float) / (1 << 20);
  MediaBufferAudio* fresh = nullptr;
  uint32_t count = 0;
  if (!failure && megabytes > 0) {
    if (megabytes <= kMostMegabytes) fresh = MediaBufferAudio::newBuffer(mm, unsigned(length), channels);
    count = fresh ? fresh->getNumActiveElements() : 0;
    if (!count) file->error("could not alloc memory!\n");
  }
  if (count) {
    float* buffers[MediaBufferAudio::kMaxChannels];
    for (unsigned c = 0; c < channels; ++c) buffers[c] = fresh->channel(c);
    failure = file->read(count, {buffers, channels});
  }
  const auto fileRate = float(file->getOrigSampleRate());
  file->close();
  if (failure || !count) return failure ? failure : kNoSound;
  // The active length has to be set first, because newPeakTable measures the audio by it.
  fresh->setNumActiveElements(count);
  *this = {fresh, newPeakTable(mm, *fresh), fileRate};
  return 0;
}

}  // namespace quarlo_model
