#pragma once
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// What a controller shows, for the windows: where it is, and the parameters below its knobs with their values.
class RemoteStatus : public Class<RemoteStatus, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("rsta"), "RemoteStatus", "RemoteStatus"};
  void fields(Fields& f) override {
    f.segment();
    f.ref(paramStatus_);
    f.u32(currGroupId);
    f.u32(currModuleId);
    f.u32(currPageIndex);
    f.u32(pageSize);
    f.s32(currSectionIndex);
  }
  void wasRead() override {
    if (!paramStatus_) initSelf();
  }
  Object* clone() override { return copy(); }

  struct Param {
    int paramId = -1;
    int element = 0;
    ParamValue value;  // the stored value's 32 bits; the parameter's own type says what they are
  };
  void clearParamStatus() { paramStatus_->clear(); }
  void addParamStatus(int paramId, int element, ParamValue value) {
    for (const ParamValue& item : {ParamValue(paramId), ParamValue(element), value}) paramStatus_->add(item);
  }
  size_t getNumParams() const { return paramStatus_->size() / 3; }
  Param getParamStatus(size_t i) const {
    if (i >= getNumParams()) return {};
    return {paramStatus_->get(3 * i).asInt(), paramStatus_->get(3 * i + 1).asInt(),
            ParamValue(paramStatus_->get(3 * i + 2).intValue)};
  }

  uint32_t currGroupId = 0, currModuleId = 0, currPageIndex = 0, pageSize = 0;
  int32_t currSectionIndex = 0;  // negative: the page has no sections

 protected:
  void initSelf() override { paramStatus_ = ParamValueArray::newArray(mm(), 24); }

 private:
  Ref<ParamValueArray> paramStatus_;
};

}  // namespace quarlo_model
