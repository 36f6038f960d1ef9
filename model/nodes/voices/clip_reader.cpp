/*
 * Reads a sample with linear interpolation, once through or in a loop that fades from one head to
 * the other. Bounds and motion are turned into frames, speeds and a seam beforehand; addTo then
 * adds to the output and keeps the heads and the mix for the next block. A mix of 0 is headA_
 * alone, 1 is headB_ alone, and a value between them is a fade under way. One-shots use headA_
 * only.
 */
#include "model/nodes/voices/clip_reader.h"

#include <algorithm>
#include <cmath>

#include "model/music/units.h"

namespace music {
namespace {

// The two frames that a head stands between. After the loop's last frame comes its first.
struct ClipTap {
  ClipTap(double head, long loopStart, long loopEnd)
      : at(long(head)), next(at + 1 < loopEnd ? at + 1 : loopStart), part(float(head - double(at))) {}
  float read(const float* samples) const { return samples[at] + (samples[next] - samples[at]) * part; }
  long at, next;
  float part;
};

}  // namespace

void ClipReader::setSample(const float* left, const float* right, size_t frames) {
  left_ = left;
  right_ = right;
  frames_ = left ? frames : 0;
  // The bounds are percentages, so they are worked out again for the new length, and before
  // restart, which needs the start and the seam.
  setBounds(bounds_);
  restart();
}

void ClipReader::setBounds(const ClipBounds& bounds) {
  constexpr float kLatestStart = 99, kShortestLoop = 0.01f;
  bounds_ = bounds;
  const auto frameAt = [&](float percent) { return long(double(frames_) * percent / 100); };
  const float loopStart = limitValue(bounds.loopStart, 0, kLatestStart);
  start_ = frameAt(limitValue(bounds.sampleStart, 0, kLatestStart));
  loopStart_ = frameAt(loopStart);
  // At least one frame long, so wrapped never divides by 0: with 1000 frames, a start of 50 and an
  // end of 20 give 500 to 501.
  loopEnd_ = std::max(frameAt(limitValue(bounds.loopEnd, loopStart + kShortestLoop, 100)), loopStart_ + 1);
  placeSeam();
}

void ClipReader::setMotion(double speed, float crossFade, bool constantLoopPitch) {
  constexpr double kFastest = 1 << 24;
  // The comparison also turns a speed that is not a number into 0.
  speed_ = speed > 0 ? std::min(speed, kFastest) : 0;
  crossFade_ = limitValue(crossFade, 0, 1);
  loopSpeed_ = constantLoopPitch ? speed_ * (1 - 0.5 * crossFade_) : speed_;
  placeSeam();
}

// The fade is over a few frames before the head that it leaves comes to the loop's end.
void ClipReader::placeSeam() {
  constexpr double kSpareFrames = 5;
  seamFrames_ = std::ceil(crossFade_ * 0.5 * double(loopEnd_ - loopStart_));
  // A loop of 1000 frames with a cross-fade of 0.25 has a seam of 125, and at speed 1 the fade
  // takes about 120 samples. With a seam of 5 frames or fewer the step is 1, and the heads change
  // over at once.
  seamStep_ = seamFrames_ > kSpareFrames ? float(std::min(loopSpeed_ / (seamFrames_ - kSpareFrames), 1.0)) : 1;
}

double ClipReader::wrapped(double head) const {
  if (head < double(loopEnd_)) return head;
  // Keeps the overshoot, however many laps it spans: in a loop from 100 to 200, 350 becomes 150.
  const double inLoop = double(loopStart_) + std::fmod(head - double(loopEnd_), double(loopEnd_ - loopStart_));
  return inLoop < double(loopEnd_) ? inLoop : double(loopStart_);  // the sum may round up
}

void ClipReader::restart() {
  headA_ = double(start_);
  headB_ = wrapped(headA_ + seamFrames_);
  mix_ = mixStep_ = 0;
  ended_ = false;
}

void ClipReader::catchUpWithStart() {
  // If the start has moved later during a note, a head behind it is brought forward. A head beyond
  // it stays.
  headA_ = std::max(headA_, double(start_));
  headB_ = std::max(headB_, double(start_));
}

void ClipReader::addTo(float* left, float* right, size_t frames, float gain) {
  if (!hasSample() || ended_) return;
  const bool stereo = right && right_;
  if (looping_) return stereo ? addLoop<true>(left, right, frames, gain) : addLoop<false>(left, right, frames, gain);
  stereo ? addOnce<true>(left, right, frames, gain) : addOnce<false>(left, right, frames, gain);
}

template <bool kStereo>
void ClipReader::addOnce(float* left, float* right, size_t frames, float gain) {
  const double end = double(loopEnd_);
  double head = headA_;
  for (size_t i = 0; i < frames && head < end; ++i, head += speed_) {
    const ClipTap tap(head, loopStart_, loopEnd_);
    left[i] += tap.read(left_) * gain;
    if (kStereo) right[i] += tap.read(right_) * gain;
  }
  // Once this is set, addTo adds nothing until restart clears it.
  ended_ = head >= end;
  headA_ = ended_ ? double(start_) : head;
}

template <bool kStereo>
void ClipReader::addLoop(float* left, float* right, size_t frames, float gain) {
  // With no cross-fade the seam is the loop's end. The head wraps before it gets there, so it
  // loops alone and the mix stays 0.
  const double loopStart = double(loopStart_), loopEnd = double(loopEnd_), seam = loopEnd - seamFrames_;
  double a = headA_, b = headB_;
  float mix = mix_, mixStep = mixStep_;
  for (size_t i = 0; i < frames; ++i) {
    const ClipTap tap(mix < 1 ? a : b, loopStart_, loopEnd_);
    float l = tap.read(left_), r = kStereo ? tap.read(right_) : 0;
    if (mix > 0 && mix < 1) {
      const ClipTap other(b, loopStart_, loopEnd_);
      l += (other.read(left_) - l) * mix;
      if (kStereo) r += (other.read(right_) - r) * mix;
      mix += mixStep;
    } else if (mix <= 0 && a >= seam) {
      // This sample is still the old head alone; the new mix counts from the next one. The other
      // head starts exactly at the loop's start.
      b = loopStart;
      mix = mixStep = seamStep_;
    } else if (mix >= 1 && b >= seam) {
      a = loopStart;
      mixStep = -seamStep_;
      mix = 1 + mixStep;
    }
    left[i] += l * gain;
    if (kStereo) right[i] += r * gain;

    // Both heads move at the speed chosen by the first, so the loop's own speed sets in when that
    // head enters the loop.
    const double speed = a >= loopStart ? loopSpeed_ : speed_;
    a += speed;
    b += speed;
    if (a >= loopEnd) a = wrapped(a);
    if (b >= loopEnd) b = wrapped(b);
  }
  headA_ = a, headB_ = b;
  mix_ = mix, mixStep_ = mixStep;
}

}  // namespace music
