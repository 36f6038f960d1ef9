/*
 * Walks the members of a parameter description in one fixed order; perStep is left out.
 */
#include "model/rack/module/param_meta.h"

namespace quarlo_model {

void ParamMeta::fields(Fields& f) {
  f.segment();
  f.ref(displayName);
  f.ref(internalName);
  f.u32(paramId);
  f.u32(flags);
  f.u32(type);
  f.u32(subType);
  f.u32(numIndexedItems);
  f.u32(leadParamId);
  f.value(minValue);
  f.value(maxValue);
  f.value(initialValue);
  f.s32(offset);
  f.requiredSoFar();
  f.u32(extraFlags);
  f.ref(paramGroupName);
  f.s32(probabilityOfRnd);
}

// The three strings are the references among the members that fields() lists with ref().
void ParamMeta::subObjects(Fields& f) {
  f.ref(displayName);
  f.ref(internalName);
  f.ref(paramGroupName);
}

}  // namespace quarlo_model
