#pragma once
#include <string_view>
#include <vector>

#include "model/library/module_library.h"
#include "model/rack/document/session.h"

namespace quarlo_model {

// What new stacks are made from: not empty ones, but slots that show the musician what goes where. The names of the
// templates for one type of stack, sorted.
std::vector<std::string_view> createTemplateGroupNameList(unsigned stackType);

// A new stack from the template of that name; without one the default stack. Its entities take the default scope.
Group* createGroupFromTemplate(MemoryManager*, const ModuleLibrary&, std::string_view name, unsigned stackType,
                               std::string_view templateName = {});

// The only stack of a plug-in; with the sampler, a keyboard and modulators for it stand before it.
Group* createKalAuGroup(MemoryManager*, const ModuleLibrary&);
Group* createVelmoraGroup(MemoryManager*, const ModuleLibrary&);

// A new project: the clock's stack, and one for the musician.
Session* createDefaultSession(MemoryManager*, const ModuleLibrary&, std::string_view name,
                              std::string_view templateName);

}  // namespace quarlo_model
