#pragma once
#include "model/rack/module/param_meta.h"

namespace quarlo_model {

// A parameter that a plug-in shows to its host, and the module's parameter behind it.
class AuParamMeta : public Class<AuParamMeta, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("aprm"), "AuParamMeta", "AuParamMeta"};
  static AuParamMeta* newAuParamMeta(MemoryManager* mm, unsigned moduleId, unsigned auParamId, unsigned paramIndex,
                                     ParamMeta* meta) {
    AuParamMeta* param = make(mm);
    param->moduleId = moduleId;
    param->auParamId = auParamId;
    param->paramIndex = paramIndex;
    param->meta_ = cloneOf(meta);  // the description belongs to all threads
    return param;
  }
  void fields(Fields& f) override { f.own(meta_); }
  const ParamMeta* getKaleidorumParamMeta() const { return meta_; }

  unsigned moduleId = 0;
  unsigned auParamId = 0;  // the host's number: the place in the stack's list
  unsigned paramIndex = 0;

 private:
  Ref<ParamMeta> meta_;
};

}  // namespace quarlo_model
