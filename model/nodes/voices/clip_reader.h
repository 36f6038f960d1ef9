#pragma once
#include <cstddef>

namespace music {

// In percent of a sample's length.
struct ClipBounds {
  float sampleStart = 0, loopStart = 0, loopEnd = 100;
  bool operator==(const ClipBounds&) const = default;
};

// Reads a sample at any speed, with linear interpolation: once, or in a loop whose seam two heads hide by taking turns.
// It never reads outside the sample, whatever its settings are.
class ClipReader {
 public:
  // The samples belong to the caller. `right` is null for a mono sample, which then plays on the left alone.
  void setSample(const float* left, const float* right, size_t frames);
  bool hasSample() const { return frames_ > 0; }
  void setBounds(const ClipBounds&);
  void setLooping(bool on) { looping_ = on; }

  // `speed`: frames of the sample for one of the output. `crossFade`: how much of half the loop the seam takes, 0 to 1.
  // The seam makes a loop shorter; with `constantLoopPitch` it plays slower by as much.
  void setMotion(double speed, float crossFade, bool constantLoopPitch);

  void restart();
  void catchUpWithStart();                  // heads that the sample start has overtaken go there
  bool hasEnded() const { return ended_; }  // only without a loop
  double position() const { return crossFade_ < 0.5f ? headA_ : headB_; }

  void addTo(float* left, float* right, size_t frames, float gain);  // `right` may be null

 private:
  template <bool kStereo>
  void addOnce(float* left, float* right, size_t frames, float gain);
  template <bool kStereo>
  void addLoop(float* left, float* right, size_t frames, float gain);
  void placeSeam();
  double wrapped(double head) const;

  const float *left_ = nullptr, *right_ = nullptr;
  size_t frames_ = 0;
  ClipBounds bounds_;
  long start_ = 0, loopStart_ = 0, loopEnd_ = 1;  // frames; the loop has one at least
  bool looping_ = false, ended_ = false;

  double speed_ = 1, loopSpeed_ = 1;
  float crossFade_ = 0.25f;
  double seamFrames_ = 0;
  float seamStep_ = 1;

  double headA_ = 0, headB_ = 0;
  float mix_ = 0, mixStep_ = 0;  // 0: head A alone, 1: head B
};

}  // namespace music
