#include "model/rack/composite/composite_mod.h"

namespace quarlo_module {

ModuleMeta* CompositeMod::createModuleMeta(MemoryManager* mm, CompModMeta* composite) {
  const auto copyOf = [](const Ref<String>& text) { return text ? static_cast<String*>(text->clone()) : nullptr; };
  ModuleMeta* meta = ModuleMeta::newModuleMeta(mm);
  meta->moduleTitle = String::newFromCString(mm, "999 Composite Module");
  meta->shortName = copyOf(composite->displayName);
  meta->refString = copyOf(composite->refString);
  meta->interfaceBuilderFilename = composite->interfaceBuilderFilename;
  meta->controllerClassName = composite->controllerClassName ? copyOf(composite->controllerClassName)
                                                             : String::newFromCString(mm, "KCCompositeModCtlr");
  meta->compModMeta = composite;
  composite->addParamMetaToModuleMeta(meta);
  meta->setupParamMetaMap();
  return meta;
}

Object* CompositeMod::clone() {
  CompositeMod* clone = make(mm());
  clone->init();
  clone->copyFrom(this);
  return clone;
}

Object* CompositeMod::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropUiBindings) return StandardModule::getProperty(id, index, arg);
  const auto* composite = dynamic_cast<CompModMeta*>(getModuleMeta()->compModMeta.get());
  return composite ? composite->uiBindings->clone() : nullptr;
}

}  // namespace quarlo_module
