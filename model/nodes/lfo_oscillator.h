/*
 * Moves a phase through 360 degrees by an increment per frame and turns it into a wave between -1
 * and 1. A new waveform, unit or frequency only marks the increment as out of date; render()
 * computes it anew at the start of the next block, because it needs that block's time values.
 */
#pragma once
#include <cstddef>

#include "model/nodes/lfo_time.h"
#include "model/nodes/sine_table.h"

namespace music {

// The oscillator of modulation nodes. Phases in degrees.
class LfoOscillator {
 public:
  enum Waveform { kSine, kSquare, kFallingSaw, kTriangle, kRandomSteps };

  void setWaveform(int waveform) { change(waveform_, waveform); }
  void setBaseUnit(int unit) { change(baseUnit_, unit); }
  void setFrequency(float frequency) { change(frequency_, frequency); }  // or the cycle's length in the unit
  // Does not mark the increment, so on its own a positive amount first shows when the current
  // cycle ends.
  void setRandomizeFreq(float amount) { randomize_ = amount; }           // how far each cycle may leave the frequency
  void setInitialPhase(float phase) { phase_ = initialPhase_ = phase; }
  void reset() { phase_ = initialPhase_; }
  void takeUpTempo() { needsRecalc_ = true; }  // and the sample rate, as every new setting does

  int getWaveform() const { return waveform_; }
  int getBaseUnit() const { return baseUnit_; }
  float getFrequency() const { return frequency_; }
  float getRandomizeFreq() const { return randomize_; }
  float getInitialPhase() const { return initialPhase_; }
  float phaseIncrement() const { return increment_; }

  // `cycleRandom()` varies the cycles, `stepRandom()` makes the random steps; both answer 0 up to but not including 1.
  template <class CycleRandom, class StepRandom>
  void render(float* out, size_t frames, const LfoTime& time, CycleRandom&& cycleRandom, StepRandom&& stepRandom) {
    if (needsRecalc_) recalcValueIncrements(time, cycleRandom);
    needsRecalc_ = false;
    for (size_t i = 0; i < frames; ++i) {
      const float previous = phase_;
      phase_ += increment_;
      if (phase_ >= 360) {
        // The overshoot is dropped, so a cycle lasts whole frames: with an increment of 100 the
        // phase goes 100, 200, 300, 0.
        phase_ = 0;
        if (randomize_ > 0) recalcValueIncrements(time, cycleRandom);
      }
      const bool halfEnded = previous <= 180 && phase_ > 180;
      // At a fixed frequency the steps change twice a cycle.
      if (waveform_ == kRandomSteps && (halfEnded || previous + increment_ >= 360)) randomValue_ = 2 * stepRandom() - 1;
      out[i] = value();
    }
  }

  template <class Random>
  void recalcValueIncrements(const LfoTime& time, Random&& random) {
    const float frequency = randomize_ > 0 ? frequency_ + (2 * random() - 1) * randomize_ : frequency_;
    // lfoCycle() answers at least 10 ms, so this cannot divide by zero. At 1 Hz and 1 ms a frame
    // it gives 0.36 degrees.
    increment_ = time.msPerFrame * 360 / lfoCycle(baseUnit_, frequency, time);
  }

 private:
  template <class T>
  void change(T& field, T value) {
    field = value;
    needsRecalc_ = true;
  }
  float value() const {
    const float p = phase_;
    switch (waveform_) {
      case kSquare:
        return p < 180 ? 1.f : -1.f;
      case kFallingSaw:
        return 1 - p * 0.0055555557f;
      case kTriangle:
        // Goes through 0, 1, 0, -1 and 0 at 0, 90, 180, 270 and 360 degrees.
        return p < 90 ? p * 0.011111111f : p < 270 ? 2 - p * 0.011111111f : p * 0.011111111f - 4;
      case kRandomSteps:
        return randomValue_;
      default:
        return sineOfCycle(p * 0.0027777778f);
    }
  }

  int waveform_ = kSine, baseUnit_ = kHertz;
  float frequency_ = 1, phase_ = 0, initialPhase_ = 0, increment_ = 0, randomize_ = 0, randomValue_ = 0;
  bool needsRecalc_ = true;
};

}  // namespace music
