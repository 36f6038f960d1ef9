#pragma once
#include <utility>

#include "model/runtime/base/object.h"
#include "model/runtime/primitive/param_value.h"

namespace quarlo_base {

// A parameter value that is stored: it holds a reference when the value is an object.
struct HeldValue : quarlo_primitive::ParamValue {
  HeldValue() = default;
  HeldValue(const ParamValue& v) : ParamValue(v) { retainObject(); }
  HeldValue(const HeldValue& v) : ParamValue(v) {
    if (tag == kObject && copiedRefsStartEmpty) object = nullptr;
    retainObject();
  }
  ~HeldValue() { releaseObject(); }
  HeldValue& operator=(const HeldValue& v) { return *this = static_cast<const ParamValue&>(v); }
  HeldValue& operator=(const ParamValue& v) {
    HeldValue old(v);
    std::swap(static_cast<ParamValue&>(*this), static_cast<ParamValue&>(old));
    return *this;
  }

 private:
  void retainObject() {
    if (tag == kObject && object) object->retain();
  }
  void releaseObject() {
    if (tag == kObject && object) object->release();
  }
};

}  // namespace quarlo_base
