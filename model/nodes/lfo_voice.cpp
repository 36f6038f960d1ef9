/*
 * Moves one voice of an LFO and shapes its phase into a value. advance() comes first for each
 * frame; when it answers true, recalcValueIncrements() gives the half cycle that follows its own
 * speed. phase_ is where the voice goes on from, shown_ the phase whose value is read.
 */
#include "model/nodes/lfo_voice.h"

#include "model/music/units.h"
#include "model/nodes/sine_table.h"

namespace music {
namespace {

// A stored count below one half must not stand for no time at all.
float wholeUnits(float frequency) { return limitValue(roundToFloat(frequency), 1, 1e6f); }

// A cycle of 16 sixteenths at beat 3 gives 3 * 4 / 16 = 0.75 cycles.
double cyclesAt(const LfoSettings& settings, const LfoTime& time, double beat) {
  const double units = wholeUnits(settings.frequency);
  if (settings.unit == kSixteenths) return beat * 4 / units;
  if (settings.unit == kBeats) return beat / units;
  return beat / (units * limitValue(time.beatsPerBar, 1, 1000));
}

// 360 itself stays: it is where a shape ends.
double wrapped(double phase) {
  if (phase > 360) return std::fmod(phase, 360);
  return phase < 0 ? std::fmod(phase, 360) + 360 : phase;
}

}  // namespace

float lfoShapeAt(int shape, float phase, float pulseWidthDegrees) {
  const float width = pulseWidthDegrees, rest = 360 - width;
  switch (shape) {
    case kLfoSquare:
      return phase < width ? 1.f : -1.f;
    case kLfoSaw:
      // Falls from 1 through 0 at the pulse width to -1: with a width of 90, phase 225 gives -135
      // / 270 = -0.5.
      return (width - phase) / (phase < width ? width : rest);
    case kLfoTriangle:
      if (phase < width / 2) return 2 * phase / width;
      if (phase < width) return 2 * (width - phase) / width;
      if (phase < width + rest / 2) return -2 * (phase - width) / rest;
      return -2 * (360 - phase) / rest;
    default:
      return sineOfCycle((phase < width ? phase * (1 / width) * 180 : 180 + (phase - width) * (180 / rest)) / 360);
  }
}

// Stays off 0 and 360, as the shapes divide by the width and by the rest.
float LfoSettings::pulseWidthDegrees() const { return limitValue(pulseWidth * 3.6f, 1, 359); }

bool LfoVoice::advance(const LfoSettings& settings, const LfoTime& time, double beat) {
  const double previous = phase_;
  if (settings.isClockLocked()) {
    // Taken from the beat anew each frame, so rounding errors do not add up.
    const double cycles = cyclesAt(settings, time, beat);
    clockPhase_ = (cycles - std::trunc(cycles)) * 360;
    phase_ = wrapped(clockPhase_ + settings.startPhase - adjustment_);
  } else {
    const auto next = static_cast<float>(phase_ + increment_);
    phase_ = next < 360 ? next : 0;
  }
  shownBefore_ = std::exchange(shown_, phase_);
  return (previous < 180 && phase_ >= 180) || previous + increment_ >= 360;
}

void LfoVoice::recalcValueIncrements(const LfoSettings& settings, const LfoTime& time) {
  float amount = settings.frequency;
  if (settings.isClockLocked()) amount = wholeUnits(amount);
  if (settings.unit == kWideRange) amount = noteNumToFreq(2 * amount - 124);
  const float cycle = lfoCycle(settings.unit, amount, time);
  const double width = limitValue(settings.pulseWidth, 1, 99) * 0.02;
  // Each half gets its part of the cycle: at 25 percent and 1000 ms the first 180 degrees take 250
  // ms, the others 750.
  const double share = phase_ < 180 ? width : 2 - width;
  increment_ = 360.0 / (static_cast<float>(share * cycle) / time.msPerFrame);
}

void LfoVoice::hardSync(const LfoSettings& settings) {
  reset(settings.startPhase);
  // reset() clears the adjustment, so this must follow it.
  if (settings.isClockLocked()) adjustment_ = clockPhase_ - settings.startPhase;
}

bool LfoVoice::takesSample(const LfoSettings& settings) const {
  const double width = settings.pulseWidthDegrees();
  return shown_ < shownBefore_ || (shownBefore_ <= width && shown_ > width);
}

}  // namespace music
