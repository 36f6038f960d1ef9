#pragma once
#include "model/modules/sequencers/step_zone.h"

namespace music {

struct LaneMove {
  enum Kind { kNone, kCopy, kPutBack, kInvert };
  Kind kind = kNone;
  int from = 0, to = 0;  // kPutBack: what the first step held goes to `to`; kInvert: `to`
};

// Rotates or inverts the lanes of a sequence, a few steps in each block so that no block waits for it.
class LaneShift {
 public:
  static constexpr int kMovesPerBlock = 4;

  // False while another operation runs, and for a single step. Remember the values of firstStep() then.
  bool startLeft(const StepZone& zone) { return zone.start != zone.end && start(kLeft, zone.start, zone.end); }
  bool startRight(const StepZone& zone) { return zone.start != zone.end && start(kRight, zone.end, zone.start); }
  bool startInvert(int size) { return start(kInvert, 0, size - 1); }

  bool isRunning() const { return mode_ != kIdle; }
  int firstStep() const { return first_; }

  LaneMove next(int size) {
    if (cursor_ >= size) mode_ = kIdle;  // the sequence has shrunk
    if (!isRunning()) return {};
    const int step = cursor_, last = limitIntValue(last_, 0, size - 1);
    const bool isLast = step == last;
    if (mode_ == kLeft) {
      cursor_ = step + 1 >= size ? 0 : step + 1;
    } else if (mode_ == kRight) {
      cursor_ = step == 0 ? size - 1 : step - 1;
    } else {
      ++cursor_;
    }
    const LaneMove move{mode_ == kInvert ? LaneMove::kInvert
                        : isLast         ? LaneMove::kPutBack
                                         : LaneMove::kCopy,
                        cursor_, step};
    if (isLast) mode_ = kIdle;
    return move;
  }

 private:
  enum Mode { kIdle, kLeft, kRight, kInvert };
  bool start(Mode mode, int first, int last) {
    if (isRunning()) return false;
    mode_ = mode;
    first_ = cursor_ = first;
    last_ = last;
    return true;
  }

  Mode mode_ = kIdle;
  int first_ = 0, last_ = 15, cursor_ = 0;
};

}  // namespace music
