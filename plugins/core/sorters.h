#pragma once
#include "model/runtime/base/array_list.h"

namespace quarlo_base {

// Sorts a list in place, by what a subclass says of two of its elements.
class QuickSorter {
 public:
  explicit QuickSorter(ArrayList* list) : list_(list) {}
  virtual ~QuickSorter() = default;
  virtual int compare(const Object* a, const Object* b) const = 0;  // negative: a comes first
  void sort();

 private:
  Ref<ArrayList> list_;
};

}  // namespace quarlo_base

namespace quarlo_model {

// A list of AudioUnitMeta: by maker, then by name.
class AudioUnitMetaSorter final : public quarlo_base::QuickSorter {
 public:
  using QuickSorter::QuickSorter;
  int compare(const quarlo_base::Object* a, const quarlo_base::Object* b) const override;
};

}  // namespace quarlo_model
