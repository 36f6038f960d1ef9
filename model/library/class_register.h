#pragma once
#include <span>

#include "model/runtime/base/class.h"

namespace quarlo_model {

// Makes all streamable classes known to the streams, the module types of the library too. Once, before the domains
// start.
void registerClasses(bool plugin = false);

std::span<const quarlo_base::ObjectMeta> streamableClasses();

}  // namespace quarlo_model
