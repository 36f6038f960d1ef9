#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// Values under small numbers, which a parameter can hold in their place. A tag never moves.
class TaggedMap : public Class<TaggedMap, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("tagm"), "TaggedMap", "TaggedMap"};
  static TaggedMap* newTaggedMap(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.ref(values_);
    if (f.reading() && !values_) initSelf();
  }
  Object* clone() override { return copy(); }

  int addValue(Object* value) {  // under the first free tag
    int tag = 0;
    while (valueForTag(tag)) ++tag;
    values_->set(size_t(tag), value);
    return tag;
  }
  Object* valueForTag(int tag) const { return tag >= 0 && tag < numTags() ? values_->get(size_t(tag)) : nullptr; }
  void clearValueForTag(int tag) {
    if (valueForTag(tag)) values_->set(size_t(tag), nullptr);
  }
  int numTags() const { return int(values_->size()); }  // free ones too

 protected:
  void initSelf() override { values_ = ArrayList::newArray(mm(), 8); }

 private:
  Ref<ArrayList> values_;
};

}  // namespace quarlo_model
