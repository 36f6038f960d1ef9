/*
 * Bundles parameter values into single objects that can be streamed and cloned. The factories
 * assign the values to public members, and fields() streams them in the order of their numbers,
 * which fixes the layout. Neither class has an equals() of its own.
 */
#pragma once
#include "model/runtime/base/class.h"

namespace quarlo_model {

using quarlo_primitive::ParamValue;

// Two or three parameter values as one object, for lists, maps and streams.
class ParamValuePair : public quarlo_base::Class<ParamValuePair, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("pvpr"), "ParamValuePair", "PVA "};
  static ParamValuePair* newPair(quarlo_base::MemoryManager* mm, ParamValue value1, ParamValue value2) {
    ParamValuePair* pair = make(mm);
    pair->value1 = value1;
    pair->value2 = value2;
    return pair;
  }
  void fields(quarlo_base::Fields& f) override {
    f.segment();
    f.value(value1);
    f.value(value2);
    f.requiredSoFar();
  }
  quarlo_base::Object* clone() override { return copy(); }

  // A plain ParamValue retains nothing, and an object value stored here has to be retained, hence
  // HeldValue.
  quarlo_base::HeldValue value1, value2;
};

// Not derived from ParamValuePair and with its own type code, so it can't stand in where a pair is
// expected.
class ParamValueTriple : public quarlo_base::Class<ParamValueTriple, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("pvtr"), "ParamValueTriple", "PVA "};
  static ParamValueTriple* newPair(quarlo_base::MemoryManager* mm, ParamValue value1, ParamValue value2,
                                   ParamValue value3) {
    ParamValueTriple* triple = make(mm);
    triple->value1 = value1;
    triple->value2 = value2;
    triple->value3 = value3;
    return triple;
  }
  void fields(quarlo_base::Fields& f) override {
    f.segment();
    f.value(value1);
    f.value(value2);
    f.value(value3);
    f.requiredSoFar();
  }
  quarlo_base::Object* clone() override { return copy(); }

  quarlo_base::HeldValue value1, value2, value3;
};

}  // namespace quarlo_model
