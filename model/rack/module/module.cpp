#include "model/rack/module/module.h"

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
  const int colon = refString->lastIndexOf(":");
  return colon < 0 ? nullptr : refString->substring(0, size_t(colon));
}

}  // namespace quarlo_model
