#pragma once
#include "model/music/units.h"

namespace music {

// The steps that a sequencer plays: from the start step to the end step, past the last step when the end lies before
// the start.
struct StepZone {
  static constexpr int kMaxSize = 512;

  int start = 0, end = 15, size = 16;

  // Whatever a file holds becomes a zone within the sequence.
  static StepZone within(int start, int end, int size) {
    size = limitIntValue(size, 1, kMaxSize);
    return {limitIntValue(start, 0, size - 1), limitIntValue(end, 0, size - 1), size};
  }

  bool wraps() const { return start > end; }
  int count() const { return end - start + 1 + (wraps() ? size : 0); }
  int at(int index) const { return (start + index) % size; }  // in playing order
  bool contains(int step) const {
    return wraps() ? (step >= 0 && step <= end) || (step >= start && step < size) : step >= start && step <= end;
  }

  int after(int step) const {
    const int next = wraps() && step + 1 >= size ? 0 : step + 1;
    return (wraps() ? contains(next) : next <= end) ? next : start;
  }
  int before(int step) const {
    const int next = wraps() && step - 1 < 0 ? size - 1 : step - 1;
    return (wraps() ? contains(next) : next >= start) ? next : end;
  }

  // An edit cursor also visits the steps between the two parts of a wrapped zone.
  int cursorAfter(int step) const { return wraps() ? (step < size - 1 ? step + 1 : 0) : step < end ? step + 1 : start; }
  int cursorBefore(int step) const {
    return wraps() ? (step > 0 ? step - 1 : size - 1) : step > start ? step - 1 : end;
  }

  // In the order of the lanes: a wrapped zone begins with step 0.
  template <class Visit>
  void forEach(Visit&& visit) const {
    for (int step = wraps() ? 0 : start; step <= end; ++step) visit(step);
    for (int step = start; wraps() && step < size; ++step) visit(step);
  }
};

}  // namespace music
