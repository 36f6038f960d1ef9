#pragma once

// How long steps and their gates are, in beats.
namespace music {

// Of the clock divisions, those that the code asks for, by the beats in their step.
inline constexpr int kEighthBeatDiv = 4, kQuarterBeatDiv = 6, kHalfBeatDiv = 9, kOneBeatDiv = 12, kFourBeatsDiv = 16;
float beatsForClockDiv(int clockDiv);  // 0 a sixty-fourth of a beat ... 12 one beat ... 18 sixteen; 1 for any other

enum RateMode { kRateByTable, kRateByFraction, kRateByPercent, kRateBySpeed };
struct StepRate {
  int mode = kRateByTable, clockDiv = kQuarterBeatDiv, numerator = 1, denominator = 1;
  float percent = 25;  // of a beat
  float speed = 4;     // steps per bar
};
float beatsPerStep(const StepRate& rate, int beatsPerBar);  // 0.001 to 1000

// The step-length lane: an index into a table of sixteen factors, or the factor itself.
inline constexpr int kWholeStepByTable = 12;
float stepLengthFactor(float lane, bool byTable);

// A groove shifts where a step begins by up to this part of a step, so it shortens one step and lengthens the next.
inline constexpr double kMaxGrooveShift = 0.3;
inline double grooveStepTime(double plainTime, double groove, double previousGroove,
                             double maxShift = kMaxGrooveShift) {
  return plainTime * (1 + (previousGroove - groove) * maxShift);
}

float adjustedGate(float gate, float adjust);        // adjust 1 leaves it, 2 fills the step; 0 and 1 stay what they are
double gateTimeOfStep(float gate, double stepTime);  // a full gate overlaps the next step a little
int divideCount(float lane);                         // gates in a step, 1 to 16

}  // namespace music
