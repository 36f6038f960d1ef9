#pragma once
#include "model/base/class.h"
#include "model/base/namespaces.h"

namespace quarlo_model {

// Finds the ports that connections name, for the modules of a stack or for a whole engine.
class Patchbay : public Class<Patchbay, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("pbay"), "Patchbay", "Patchbay"};
};

}  // namespace quarlo_model
