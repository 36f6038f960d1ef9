#pragma once
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

// What a type's prototype holds beyond the initial values of its tables: initial values of the description, set before
// any module has it, and values of the prototype.
void adjustDescription(ModuleMeta*);
void adjustPrototype(StandardModule*);

// For the rows of the library that show a type in another guise (LibraryEntry::adjustedBy).
void describeLfo(ModuleMeta&);  // the one-voice form of the double oscillator
void describeIntervalSeq(ModuleMeta&);
void describeVelocitySeq(ModuleMeta&);
void describeModulationSeq(ModuleMeta&);

}  // namespace quarlo_model
