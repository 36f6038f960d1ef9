#pragma once
#include "platform/units/lv2/lv2_bundle.h"

namespace platform {

// Loads the plug-in's bundle and its code into this process, and makes an instance in its default state. Its facts and
// states bear `id`, which may be of the kind that it once had. Null: it won't.
std::shared_ptr<Unit> openLv2Unit(const Lv2Plugin&, const UnitId& id, const UnitTerms&);

}  // namespace platform
