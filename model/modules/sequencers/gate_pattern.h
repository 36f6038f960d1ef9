#pragma once

namespace quarlo_model {

// How a step is divided into gate segments, on and off in turn, as fractions of the step.
class GatePattern {
 public:
  static constexpr unsigned kMaxDivide = 16;

  // Equal pulses, as many as the step's divide count.
  static GatePattern newDefaultPattern() { return {}; }
  // One pulse for each note of an arpeggio. Types 1 and 3 leave the remainder of the length to the last on segment,
  // 0 and 2 to the last off segment.
  static GatePattern newArpPattern(int type, unsigned numNotes, float length);

  int getPatternType() const { return type_; }
  unsigned firstPatternSize() const { return 2 * numNotes_; }
  double firstPatternStepTime() const { return timeForStep(0, 0); }
  double timeForStep(unsigned segment, unsigned divide) const;  // 0 past the end

 private:
  int type_ = 0;
  unsigned numNotes_ = 0;  // 0 for the default pattern
  float fraction_ = 0;
};

}  // namespace quarlo_model
