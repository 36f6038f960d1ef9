/*
 * Puts a ParamValue or a PortRef into an object, so that it can go where an Object is expected.
 * The factories fill a new box, fields() streams its content, and equals() compares boxes by class
 * and content rather than by address.
 */
#pragma once
#include "model/runtime/base/class.h"
#include "model/runtime/base/held_value.h"

namespace quarlo_base {

// A parameter value as an object, for collections and properties.
class ParamValueRef : public Class<ParamValueRef, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("pvrf"), "ParamValueRef", "ParamValue"};
  static ParamValueRef* newParamValueRef(MemoryManager* mm, quarlo_primitive::ParamValue value) {
    ParamValueRef* box = make(mm);
    box->value_ = value;
    return box;
  }
  void fields(Fields& f) override {
    f.segment();
    f.value(value_);
    f.requiredSoFar();
  }
  bool equals(const Object* other) const override {
    // The class is compared before the cast, so the cast meets nothing but a ParamValueRef. The
    // tag counts as well: integer 1 and float 1.0 are not equal.
    return other && &other->classInfo() == &kClass && as<const ParamValueRef>(other)->value_ == value_;
  }
  void print() const override { quarlo_base::print("ParamValueRef"); }

  quarlo_primitive::ParamValue getParamValue() const { return value_; }
  void setParamValue(quarlo_primitive::ParamValue value) { value_ = value; }

 private:
  HeldValue value_;
};

// The name of a port as an object.
class PortRefObject : public Class<PortRefObject, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ptrf"), "PortRefObject", "PortRefObj"};
  static PortRefObject* newPortRefObject(MemoryManager* mm, quarlo_primitive::PortRef ref) {
    PortRefObject* box = make(mm);
    box->ref_ = ref;
    return box;
  }
  void fields(Fields& f) override {
    f.segment();
    f.as32(ref_.portType);
    f.as32(ref_.portMode);
    f.as32(ref_.portId);
    f.as32(ref_.moduleId);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }
  bool equals(const Object* other) const override {
    return other && &other->classInfo() == &kClass && as<const PortRefObject>(other)->ref_ == ref_;
  }
  uint32_t hash() const override {
    // Built from the same four members that equals() compares, so equal boxes hash alike. Type 1,
    // mode 1, port 2, module 3 give 30211. Different ports can share a hash, as port 100 of module
    // 0 and port 0 of module 1 do; equals() tells them apart.
    return uint32_t(ref_.moduleId * 10000 + ref_.portId * 100 + ref_.portType * 10 + ref_.portMode);
  }
  void print() const override {
    quarlo_base::print("PortRefObject[%d.%d.%d.%d]", ref_.portType, ref_.portMode, ref_.portId, ref_.moduleId);
  }

  quarlo_primitive::PortRef getPortRef() const { return ref_; }
  // This changes the hash, so a box must not be altered while it is a key in a hash table.
  void setPortRef(quarlo_primitive::PortRef ref) { ref_ = ref; }

 private:
  quarlo_primitive::PortRef ref_;
};

}  // namespace quarlo_base
