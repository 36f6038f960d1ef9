/*
 * Turns the settings and lanes of a sequencer into lengths in beats, without state. Rates and
 * step-length factors come from tables or from plain numbers, and an index outside a table counts
 * as 1. Gates are scaled apart from that and become time only when they meet the length of their
 * step.
 */
#include "model/modules/sequencers/step_length.h"

#include <cmath>

#include "model/music/units.h"

namespace music {
namespace {

// Indexed by clock division: the constants in the header, such as kQuarterBeatDiv (6) for 1/4, are
// places in this table, so a new entry may only go at the end.
constexpr float kBeatsPerStep[] = {1.f / 64, 1.f / 48, 1.f / 32, 1.f / 16, 1.f / 8, 1.f / 6, 1.f / 4,
                                   1.f / 3,  3.f / 8,  1.f / 2,  2.f / 3,  3.f / 4, 1.f,     4.f / 3,
                                   3.f / 2,  2.f,      4.f,      8.f,      16.f};

// 3/8 before 1/3, and the thirds and sevenths with six digits: stored sequences play by these.
constexpr float kStepLengths[] = {0.0625f, 0.125f,    0.142857f, 0.166667f, 0.2f, 0.25f, 0.375f, 0.333333f,
                                  0.5f,    0.666667f, 0.75f,     1.f,       1.5f, 2.f,   3.f,    4.f};

template <int N>
float entry(const float (&table)[N], int index) {
  return index >= 0 && index < N ? table[index] : 1.f;
}

}  // namespace

float beatsForClockDiv(int clockDiv) { return entry(kBeatsPerStep, clockDiv); }

float beatsPerStep(const StepRate& rate, int beatsPerBar) {
  // Stays for an unknown mode.
  float beats = 0.25f;
  switch (rate.mode) {
    case kRateByTable:
      beats = beatsForClockDiv(rate.clockDiv);
      break;
    case kRateByFraction:
      beats = static_cast<float>(rate.numerator) / static_cast<float>(rate.denominator);
      break;
    case kRateByPercent:
      beats = limitValue(rate.percent * 0.01f, 0.01f, 1000);
      break;
    case kRateBySpeed:
      // A speed of 16 in a bar of 4 beats gives steps of 0.25.
      beats = static_cast<float>(beatsPerBar) / rate.speed;
      break;
  }
  return limitValue(beats, 0.001f, 1000);
}

// The lane counts from 1: 12 reads index 11, the factor 1, and 0 falls outside the table, which
// also gives 1.
float stepLengthFactor(float lane, bool byTable) { return byTable ? entry(kStepLengths, toWhole(lane) - 1) : lane; }

float adjustedGate(float gate, float adjust) {
  if (!(gate > 0 && gate < 1)) return gate;
  // Above 1 the gate moves towards 1, below it shrinks in proportion: 0.5 becomes 0.75 with an
  // adjust of 1.5, and 0.25 with 0.5.
  return adjust > 1 ? gate + (adjust - 1) * std::fabs(1 - gate) : gate * adjust;
}

// Only a gate of exactly 1 overlaps: a step of 0.25 beats then sounds for 0.2625.
double gateTimeOfStep(float gate, double stepTime) { return (gate == 1.f ? 1.05 : gate) * stepTime; }

int divideCount(float lane) { return limitIntValue(toWhole(lane), 1, 16); }

}  // namespace music
