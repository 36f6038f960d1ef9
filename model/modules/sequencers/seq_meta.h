/*
 * Keeps a list of parameter descriptions that is stored and cloned with the object, and makes the
 * list when the first one is added.
 */
#pragma once
#include "model/rack/module/param_meta.h"
#include "model/runtime/base/array_list.h"

namespace quarlo_model {

// The descriptions of a sequencer's lanes, in their order.
class SeqMeta : public Class<SeqMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("seqm"), "SeqMeta", "SeqMeta"};
  static SeqMeta* newSeqMeta(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.ref(paramMetas_);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  // A list that was never made counts as empty: the size is 0, and a lookup answers null.
  size_t numParamMetas() const { return paramMetas_ ? paramMetas_->size() : 0; }
  ParamMeta* getParamMeta(size_t index) const { return paramMetas_ ? paramMetas_->get<ParamMeta>(index) : nullptr; }
  void addParamMeta(ParamMeta* meta) {
    // The list may be missing, also after setParamMetaList() was given null.
    if (!paramMetas_) initSelf();
    paramMetas_->add(meta);
  }
  void setParamMetaList(ArrayList* list) { paramMetas_ = list; }

 protected:
  void initSelf() override { paramMetas_ = ArrayList::newArray(mm(), 12); }

 private:
  Ref<ArrayList> paramMetas_;
};

}  // namespace quarlo_model
