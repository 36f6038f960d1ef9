#pragma once
#include <array>
#include <span>

namespace music {

// A groove of one to four beats whose sixteenths start early or late. It bends a straight beat position so that a
// sequencer which fires at grooved sixteenths plays each of them at its own time.
class GrooveMap {
 public:
  // Offsets in percent of a sixteenth, -50 to 50, one for each step; the first beat never moves, so offset 0 is unread.
  void build(int lengthInBeats, std::span<const float> offsets);

  int stepAt(double beat) const;
  double grooveBeat(double beat, double amountInPercent) const;

  double stepStart(int step) const { return steps_[step].start; }  // in straight beats from the pattern's start
  double stepSlope(int step) const { return steps_[step].slope; }

 private:
  struct Step {
    double start = 0, slope = 1;
  };
  struct Place {
    int patternStart, step;
    double position;
  };
  Place find(double beat) const;

  int length_ = 1;
  std::array<Step, 17> steps_{{{0}, {0.25}, {0.5}, {0.75}, {1}}};  // one more entry than steps closes the pattern
};

}  // namespace music
