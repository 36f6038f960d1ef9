#pragma once
#include <algorithm>

namespace music {

// Where the items of a list are after one of them was moved or removed.
struct ListEdit {
  static constexpr int kGone = -1;
  int from, to;

  static ListEdit removal(int index) { return {index, kGone}; }
  // Into the gap before the item that is at `gap` now; one beyond the list is its end.
  static ListEdit move(int from, int gap, int size) {
    gap = std::clamp(gap, 0, size);
    return {from, gap > from ? gap - 1 : gap};
  }

  int operator()(int index) const {
    if (index == from) return to;
    if (index > from) --index;
    return to != kGone && index >= to ? index + 1 : index;
  }
};

}  // namespace music
