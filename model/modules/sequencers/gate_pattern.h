#pragma once

namespace quarlo_model {

// The modes of the chord sequencer, and the types of their patterns.
enum ArpMode : int { kGateDivide, kStrum, kArpeggiate, kBrokenChord };

// How a step is divided into gate segments, on and off in turn, as fractions of the step.
class GatePattern {
 public:
  static constexpr unsigned kMaxDivide = 16;

  // Equal pulses, as many as the step's divide count.
  static GatePattern newDefaultPattern() { return {}; }
  // One pulse for each note of an arpeggio. A strum and a broken chord leave the remainder of the length to the last
  // on segment, the others to the last off segment.
  static GatePattern newArpPattern(int type, unsigned numNotes, float length);

  int getPatternType() const { return type_; }
  unsigned firstPatternSize() const { return 2 * numNotes_; }
  double firstPatternStepTime() const { return timeForStep(0, 0); }
  double timeForStep(unsigned segment, unsigned divide) const;  // 0 past the end

 private:
  int type_ = kGateDivide;
  unsigned numNotes_ = 0;  // 0 for the default pattern
  float fraction_ = 0;
};

}  // namespace quarlo_model
