/*
 * Keeps the values in a block of slots of which the first count_ are in use. set() makes room
 * through resize() and then moves the end; removal closes the gap and leaves the capacity alone.
 * One loop in fields() serves both reading and writing.
 */
#include "model/module/param_value_array.h"

#include <algorithm>

namespace quarlo_model {

ParamValueArray* ParamValueArray::newArray(quarlo_base::MemoryManager* mm, unsigned capacity) {
  ParamValueArray* array = make(mm);
  array->slots_.resize(capacity ? capacity : kSmallest);
  return array;
}

void ParamValueArray::fields(quarlo_base::Fields& f) {
  f.emptySegment();
  f.segment();
  if (!f.streaming()) return;  // values here never hold objects
  const uint32_t count = f.count(count_, 12);
  if (f.reading()) {
    slots_.assign(count ? count : kSmallest, ParamValue());
    count_ = count;
  }
  for (uint32_t i = 0; i < count; ++i) f.value(slots_[i]);
}

void ParamValueArray::resize(unsigned index) {
  if (index < capacity()) return;
  // Growth goes in multiples of the present capacity, so it at least doubles: from 8 slots, index
  // 8 leads to 16 and index 20 to (20 / 8 + 1) * 8 = 24.
  const unsigned unit = std::max(capacity(), kSmallest);
  decltype(slots_) bigger((index / unit + 1) * unit, ParamValue(0.f));
  std::copy(begin(), end(), bigger.begin());
  slots_.swap(bigger);
}

void ParamValueArray::set(unsigned index, ParamValue value) {
  if (index > kMaxIndex) {
    panic("ParamValueArray, invalid index: %d\n", int(index));
    return;
  }
  resize(index);
  slots_[index] = value;
  count_ = std::max(count_, index + 1);
}

// A value that isn't there gives count_, which removeItemAt() turns away, so remove() of a missing
// value changes nothing.
unsigned ParamValueArray::indexOf(ParamValue value) const {
  return unsigned(std::find(begin(), end(), value) - begin());
}

void ParamValueArray::removeItemAt(unsigned index) {
  if (index >= count_) return;
  std::copy(begin() + index + 1, end(), slots_.begin() + index);
  --count_;
}

}  // namespace quarlo_model
