/*
 * Streams, copies and edits a list of parameter values. Streaming and cloning pass each item
 * through currentValue, while the search compares the items as they are stored.
 */
#include "model/runtime/primitive/param_value_array.h"

#include <algorithm>

namespace quarlo_model {

void ParamValueArray::fields(Fields& f) {
  f.emptySegment();
  f.segment();
  const uint32_t size = f.count(items_.size(), 12);
  if (!f.streaming()) return;
  // The count comes from the stream, so it is capped before memory is taken for it.
  if (f.reading()) items_.assign(std::min<size_t>(size, kMaxSize), ParamValue());
  for (ParamValue& item : items_) {
    ParamValue value = quarlo_base::currentValue(item);  // a meter's list changes while it is written
    f.value(value);
    if (f.reading()) item = value;
  }
  f.requiredSoFar();
}

// Of values as they are right now: their module may be rendering.
Object* ParamValueArray::clone() {
  // Room for all items is reserved at once, so the loop doesn't reallocate.
  ParamValueArray* clone = newArray(mm(), items_.size());
  for (const ParamValue& item : items_) clone->items_.push_back(quarlo_base::currentValue(item));
  return clone;
}

void ParamValueArray::set(size_t index, ParamValue value) {
  if (index >= kMaxSize) {
    panic("ParamValueArray, invalid index: %zu\n", index);
    return;
  }
  if (index >= items_.size()) items_.resize(index + 1);
  items_[index] = value;
}

int ParamValueArray::indexOf(ParamValue value) const {
  const auto found = std::find(begin(), end(), value);
  return found == end() ? -1 : int(found - begin());
}

// A value that isn't there gives end(), hence the index size(), which removeItemAt ignores.
void ParamValueArray::remove(ParamValue value) { removeItemAt(size_t(std::find(begin(), end(), value) - begin())); }

void ParamValueArray::removeItemAt(size_t index) {
  if (index < items_.size()) items_.erase(items_.begin() + ptrdiff_t(index));
}

}  // namespace quarlo_model
