/*
 * Walks the members of a port description in one fixed order, with flags and origin after the
 * required ones.
 */
#include "model/rack/module/port_meta.h"

namespace quarlo_model {

void PortMeta::fields(Fields& f) {
  f.segment();
  f.ref(name);
  f.u32(portType);
  f.u32(portSubType);
  f.u32(portMode);
  f.u32(portId);
  f.u32(paramId);
  f.u32(numChannels);
  f.s32(patchbayLevel);
  f.requiredSoFar();
  f.u32(flags);
  f.f32(originX);
  f.f32(originY);
}

}  // namespace quarlo_model
