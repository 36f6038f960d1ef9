#pragma once
#include <vector>

#include "model/base/class.h"

namespace quarlo_model {

using quarlo_primitive::ParamValue;

// The values of a parameter that has more than one: a step lane, a list of ports, the pairs of a randomisation.
class ParamValueArray : public quarlo_base::Class<ParamValueArray, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("pva "), "ParamValueArray", "PVA "};
  static constexpr unsigned kMaxIndex = 1'000'000, kSmallest = 8;

  static ParamValueArray* newArray(quarlo_base::MemoryManager* mm, unsigned capacity = kSmallest);
  void fields(quarlo_base::Fields&) override;
  quarlo_base::Object* clone() override { return copy(); }

  unsigned size() const { return count_; }
  unsigned capacity() const { return unsigned(slots_.size()); }
  ParamValue get(unsigned index) const { return index < count_ ? slots_[index] : ParamValue(); }
  void set(unsigned index, ParamValue);  // grows; slots skipped over are 0
  void add(ParamValue value) { set(count_, value); }
  void resize(unsigned index);  // makes room for this index; the size stays

  bool contains(ParamValue value) const { return indexOf(value) < count_; }
  void remove(ParamValue value) { removeItemAt(indexOf(value)); }  // the first that is equal
  void removeItemAt(unsigned index);
  void removeAllItems() { count_ = 0; }
  void clear() { count_ = 0; }

  const ParamValue* begin() const { return slots_.data(); }
  const ParamValue* end() const { return slots_.data() + count_; }

 private:
  unsigned indexOf(ParamValue) const;  // size() when there is none

  std::vector<ParamValue, quarlo_base::PoolAllocator<ParamValue>> slots_;  // its size is the capacity
  uint32_t count_ = 0;
};

}  // namespace quarlo_model
