#pragma once
#include "model/music/units.h"

namespace music {

// Which of a switch's inputs or outputs is chosen, control frame by control frame. Counted from 0.
class SwitchSelector {
 public:
  enum Mode : int { kClock, kProgram, kManual };        // triggers step the choice in all three
  enum Range : int { kBipolar, kUnipolar, kNumbered };  // of the program signal: -1 to 1, 0 to 1, 1 to the size
  struct Settings {
    int size, mode, beatLength, range;
  };

  // The choice after one more frame. A program decides anew at each frame, so there a trigger lasts for one frame.
  int next(const Settings& settings, int choice, bool newBeat, float trigger, float program) {
    if (settings.mode == kProgram) choice = choiceForProgram(program, settings.range, settings.size);
    choice = limitIntValue(choice, 0, settings.size - 1);
    const auto step = [&] { choice = choice + 1 < settings.size ? choice + 1 : 0; };
    if (settings.mode == kClock && newBeat && ++beats_ >= settings.beatLength) {
      beats_ = 0;
      step();
    }
    const bool isHigh = trigger > 0;
    if (isHigh && !wasHigh_) step();
    wasHigh_ = isHigh;
    return choice;
  }
  void restartBeats() { beats_ = 0; }

  // May lie beyond the size. The bipolar range has five steps, whatever the size is.
  static int choiceForProgram(float program, int range, int size) {
    if (range == kBipolar) return int(2.0 * limitValue(program, -1, 1) + 2);
    if (range == kUnipolar) return int(limitValue(program, 0, 1) * float(size));
    return int(limitValue(program, 1, float(size))) - 1;
  }

 private:
  int beats_ = 0;  // since the clock's last step
  bool wasHigh_ = false;
};

}  // namespace music
