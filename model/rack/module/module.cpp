/*
 * Turns to the module's stack for what the module can't settle alone, and builds and splits
 * reference strings made of a type's string, a colon and a module's id.
 */
#include "model/rack/module/module.h"

#include <charconv>

#include "model/rack/module/module_stack.h"

namespace quarlo_model {

Patchbay* Module::getPatchbay() const {
  return getLocalPatchbay() ? getLocalPatchbay() : group_ ? group_->getPatchbay() : nullptr;
}

void Module::setSessionChanged() {
  if (group_) group_->setSessionChanged();
}

String* Module::CreateCustomRefString(MemoryManager* mm, const String* refString, int moduleId) {
  return String::newFromCString(mm, refString->str() + ":" + std::to_string(moduleId));
}

String* Module::GetBaseForCustomRefString(const String* refString) {
  // The last colon divides, so "Qz05_Bend:12" gives "Qz05_Bend".
  const int colon = refString->lastIndexOf(":");
  return colon < 0 ? nullptr : refString->substring(0, size_t(colon));
}

int Module::GetSubtypeIdForCustomRefString(const String* refString) {
  const int colon = refString->lastIndexOf(":");
  if (colon < 0) return -1;
  const std::string_view digits = refString->view().substr(size_t(colon) + 1);
  // Stays 0 if no digit follows the colon, so -1 only ever means that there was no colon.
  int number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return number;
}

std::string Module::createExtraDataKey() const { return "ModId" + std::to_string(getModuleId()) + "\n"; }

}  // namespace quarlo_model
