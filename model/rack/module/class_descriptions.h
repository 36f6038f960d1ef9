#pragma once
#include "model/rack/module/module_meta.h"

namespace quarlo_model {

// Which descriptions belong to which module class: its code relies on the parameters and ports that they list. A class
// may come under several names.
void registerClassDescription(uint32_t typeCode, const ModuleMeta*);

// The one that a file names, unless it is damaged and names none, or that of another class.
const ModuleMeta* descriptionForClass(uint32_t typeCode, const ModuleMeta* named);

}  // namespace quarlo_model
