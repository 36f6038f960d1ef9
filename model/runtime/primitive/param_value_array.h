#pragma once
#include <vector>

#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// A growable list of parameter values: the items of an indexed parameter, its port references, what has changed.
class ParamValueArray : public Class<ParamValueArray, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("pva "), "ParamValueArray", "PVA "};
  static constexpr size_t kMaxSize = 1000001;

  static ParamValueArray* newArray(MemoryManager* mm, size_t capacity = 8) {
    ParamValueArray* array = make(mm);
    array->items_.reserve(capacity);
    return array;
  }
  void fields(Fields&) override;
  Object* clone() override;

  size_t size() const { return items_.size(); }
  ParamValue get(size_t index) const { return index < items_.size() ? items_[index] : ParamValue(); }
  void set(size_t index, ParamValue value);  // grows; items skipped over are integer 0
  void add(ParamValue value) { set(items_.size(), value); }
  int indexOf(ParamValue) const;  // -1: not there
  bool contains(ParamValue value) const { return indexOf(value) >= 0; }
  void remove(ParamValue);  // the first that is equal
  void removeItemAt(size_t index);
  void clear() { items_.clear(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::vector<ParamValue, PoolAllocator<ParamValue>> items_;
};

}  // namespace quarlo_model
