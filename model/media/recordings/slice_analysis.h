#pragma once
#include <span>
#include <vector>

namespace quarlo_model {

class MediaBufferAudio;

// Where the slices of a recording begin, in percent of its active frames, ascending. A slice ends where the next one
// begins.

std::vector<float> runSliceAnalysisGrid(int count);

// A slice for each peak of the first channel's amplitude, from the valley before it on. `sensitivity` is the part of a
// level by which the amplitude must rise or fall to count; less is more sensitive.
std::vector<float> runSliceAnalysisAuto(const MediaBufferAudio* audio, double sampleRate, float sensitivity,
                                        unsigned maxSlices, unsigned minLengthInFrames);

// Finds the valleys and peaks of an amplitude that comes in pieces.
class PeakSearch {
 public:
  struct Extreme {
    unsigned location;
    bool peak;
  };
  PeakSearch(float sensitivity, unsigned minLength) : sensitivity_(sensitivity), minLength_(minLength) {}
  void analyzeForPeaks(std::span<const float> amplitude);
  const std::vector<Extreme>& getExtremes() const { return extremes_; }  // the first is a valley at 0

 private:
  const float sensitivity_;
  const unsigned minLength_;  // frames between two peaks; the later of a closer pair is left out
  std::vector<Extreme> extremes_{{0, false}};
  bool rising_ = true;
  float level_ = 0;        // the highest of a rise, the lowest of a fall
  unsigned location_ = 0;  // where that was
  unsigned prevPeak_ = 0;  // 0: none
  unsigned position_ = 0;
};

}  // namespace quarlo_model
