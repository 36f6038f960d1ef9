#pragma once
#include "model/rack/libraries/generator_library.h"

namespace quarlo_module {

using namespace quarlo_model;

GeneratorLib* setupGeneratorLibrary(MemoryManager*);  // what the product comes with

}  // namespace quarlo_module
