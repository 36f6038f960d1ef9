#pragma once
#include <cstdint>

#include "model/runtime/primitive/port_ref.h"

namespace quarlo_base {
class Object;
}

namespace quarlo_primitive {

constexpr int32_t clampToInt(double v) {
  return v > -2147483648.0 ? (v < 2147483647.0 ? int32_t(v) : INT32_MAX) : INT32_MIN;
}

// A parameter's value: a small tagged union, copied by value. Whoever stores an object value retains it.
struct ParamValue {
  enum Tag : int16_t { kFloat = 0, kInteger = 1, kPortRef = 2, kObject = 3 };

  Tag tag = kInteger;
  uint8_t portType = 0, portMode = 0;
  union {
    int32_t intValue;
    float floatValue;
    struct {
      int16_t portId, moduleId;
    };
    quarlo_base::Object* object = nullptr;
  };

  constexpr ParamValue() = default;
  constexpr ParamValue(float v) : tag(kFloat) { setBits(__builtin_bit_cast(int32_t, v)); }
  constexpr ParamValue(int32_t v) { setBits(v); }
  constexpr ParamValue(PortRef p) : tag(kPortRef), portType(uint8_t(p.portType)), portMode(uint8_t(p.portMode)) {
    setBits(int32_t(uint32_t(uint16_t(p.moduleId)) << 16 | uint16_t(p.portId)));
  }
  explicit ParamValue(quarlo_base::Object* o) : tag(kObject) { object = o; }

  // The number in either form, rounded towards zero as an integer; 0 for the other kinds.
  float asFloat() const { return tag == kFloat ? floatValue : tag == kInteger ? float(intValue) : 0.f; }
  int32_t asInt() const { return tag == kInteger ? intValue : tag == kFloat ? clampToInt(floatValue) : 0; }
  PortRef asPortRef() const { return tag == kPortRef ? PortRef{portType, portMode, portId, moduleId} : PortRef{}; }

  bool operator==(const ParamValue& o) const {
    return tag == o.tag && portType == o.portType && portMode == o.portMode && intValue == o.intValue;
  }

 private:
  constexpr void setBits(int32_t bits) {
    object = nullptr;  // the unused half is zero, in memory and in files
    intValue = bits;
  }
};
static_assert(sizeof(ParamValue) == 16);

}  // namespace quarlo_primitive
