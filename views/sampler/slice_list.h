#pragma once
#include <vector>

#include "views/sampler/zoom_range.h"

// Where the slices of a buffer begin. They are in order, but while one is dragged.
class SliceList {
 public:
  SliceList() = default;
  explicit SliceList(std::vector<float> starts) : starts_(std::move(starts)) {}

  int size() const { return int(starts_.size()); }
  const std::vector<float>& starts() const { return starts_; }
  wave::Full startOf(int slice) const { return {has(slice) ? starts_[size_t(slice)] : 100}; }  // the last one's end

  void insert(wave::Full at) {
    starts_.insert(std::ranges::find_if(starts_, [at](float start) { return start > at.percent; }), at.percent);
  }
  void move(int slice, wave::Full to) {
    if (has(slice)) starts_[size_t(slice)] = to.percent;
  }
  void remove(int slice) {
    if (has(slice)) starts_.erase(starts_.begin() + slice);
  }
  void sort() { std::ranges::sort(starts_); }

 private:
  bool has(int slice) const { return slice >= 0 && slice < size(); }
  std::vector<float> starts_;
};
