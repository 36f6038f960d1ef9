#pragma once
#include <cmath>
#include <cstddef>

#include "platform/vector.h"

// Gains that reach their target without a click: one step towards it per audio frame, across blocks.
namespace music {

struct GainRamp {
  float keep, take;
  float step(float gain, float target) const { return gain * keep + target * take; }
};
inline constexpr GainRamp kSmoothRamp{0.99f, 0.00999999f};  // 917 frames for a full step
inline constexpr GainRamp kQuickRamp{0.9f, 0.100000024f};   // 88 frames: the stack output inside a plug-in

inline bool gainIsSettled(float gain, float target) { return std::fabs(target - gain) < 0.0001f; }
inline float settledGain(float gain, float target) { return target == 0 ? 0 : gain; }

// Writes the scaled channel and answers the gain reached. Every channel of a port starts from the same gain; `in` may
// be `out`. A settled gain is not moved onto its target, unless that is silence.
inline float applyGain(const float* in, float* out, size_t frames, float gain, float target,
                       GainRamp ramp = kSmoothRamp) {
  if (gainIsSettled(gain, target)) {
    gain = settledGain(gain, target);
    platform::scale(out, in, gain, frames);
    return gain;
  }
  for (size_t i = 0; i < frames; ++i) {
    gain = ramp.step(gain, target);
    out[i] = gain * in[i];
  }
  return gain;
}

// What a balance control leaves of the first channel and of all others: only the far side is turned down.
struct Balance {
  float left, right;
  float ofChannel(size_t channel) const { return channel == 0 ? left : right; }
};
inline Balance balanceForPan(float pan) { return {pan > 0 ? 1 - pan : 1.f, pan < 0 ? 1 + pan : 1.f}; }

// One channel through a volume and a balance that move together: `pan` advances, the volume reached is answered.
inline float applyVolumeAndPan(const float* in, float* out, size_t frames, float volume, float targetVolume, float& pan,
                               float targetPan, GainRamp ramp = kSmoothRamp) {
  if (gainIsSettled(volume, targetVolume) && gainIsSettled(pan, targetPan)) {
    volume = settledGain(volume, targetVolume);
    pan = settledGain(pan, targetPan);
    platform::scale(out, in, pan * volume, frames);
    return volume;
  }
  float p = pan;
  for (size_t i = 0; i < frames; ++i) {
    volume = ramp.step(volume, targetVolume);
    p = ramp.step(p, targetPan);
    out[i] = p * volume * in[i];
  }
  pan = p;
  return volume;
}

}  // namespace music
