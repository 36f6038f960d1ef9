/*
 * Turns a CompModMeta into a playable module built from copies of library prototypes.
 * createSubModules fills subModules_ in the dispatcher from the description in the module meta.
 * After that, the production calls and removeFromDomain pass each step on to the list's members,
 * all through forEachSubModule. Until the list is made it is null, and each of these calls then
 * affects the composite alone.
 */
#include "model/rack/composite/composite_mod.h"

#include "model/runtime/base/domain.h"

namespace quarlo_module {

ModuleMeta* CompositeMod::createModuleMeta(MemoryManager* mm, CompModMeta* composite) {
  ModuleMeta* meta = ModuleMeta::newModuleMeta(mm);
  meta->moduleTitle = String::newFromCString(mm, "999 Composite Module");
  // These strings are cloned so that the meta has its own, while the interface file name below is
  // handed over as it is.
  meta->shortName = cloneOf(composite->displayName);
  meta->refString = cloneOf(composite->refString);
  meta->interfaceBuilderFilename = composite->interfaceBuilderFilename;
  meta->controllerClassName = composite->controllerClassName ? cloneOf(composite->controllerClassName)
                                                             : String::newFromCString(mm, "KCCompositeModCtlr");
  meta->compModMeta = composite;
  // The composite's parameters go in first, and the map is set up once they are in the meta.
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
  // The caller gets a clone, so changing it leaves the shared description as it was. Null means
  // that the meta holds no CompModMeta.
  return composite ? composite->uiBindings->clone() : nullptr;
}

template <class Visit>
void CompositeMod::forEachSubModule(Visit visit) const {
  // The list is tested in the loop condition, so a null list means no visits, not a crash.
  for (size_t i = 0; subModules_ && i < subModules_->size(); ++i) visit(subModules_->get<StandardModule>(i));
}

void CompositeMod::createSubModules(EngineContext* context, const FindPrototype& findPrototype) {
  // Modules of an earlier call leave their domain before the list that holds them is replaced.
  forEachSubModule([](StandardModule* module) { module->removeFromDomain(); });
  subModules_ = ArrayList::newArray(mm());
  if (getDomainId() != quarlo_base::kDispatcherDomain)
    return error("StandardMod.preProdSetup: curr domain is not the Dispatcher!\n");
  auto* described = dynamic_cast<CompModMeta*>(getModuleMeta()->compModMeta.get());
  if (!described) return;
  // The module takes a clone of the description for itself, while the loop below goes on reading
  // the original.
  setCompModMeta(described->clone());

  quarlo_base::Directory& directory = getDomain()->getDirectory();
  // The new scope is the default until the pop at the end. The loop must therefore not return
  // early, or the scope would stay in place for later callers.
  directory.pushDefaultScope(directory.allocNewScope());
  for (size_t i = 0; i < described->subModMetaList->size(); ++i) {
    const auto* sub = described->subModMetaList->get<SubModMeta>(i);
    if (!sub || !sub->refString) continue;
    StandardModule* prototype = findPrototype(sub->refString->view());
    // An unknown reference costs only its own entry. The list can be shorter than the description,
    // so find sub-modules by tag, not by the description's index.
    if (!prototype) {
      error("StdMod, no proto module for ref: %s\n", sub->refString->getCString());
      continue;
    }
    auto* module = cloneOf(prototype);
    module->tag = int32_t(sub->tag);
    subModules_->add(module);
    module->preProdSetup(context);
  }
  directory.popDefaultScope();
}

StandardModule* CompositeMod::getSubModuleByTag(int wanted) const {
  StandardModule* found = nullptr;
  // The walk does not stop at a match, so the last one wins: with tags 3, 5, 3, asking for 3 gives
  // the third module.
  forEachSubModule([&](StandardModule* module) { found = module->tag == wanted ? module : found; });
  return found;
}

void CompositeMod::initProductionData() {
  StandardModule::initProductionData();
  forEachSubModule([this](StandardModule* module) {
    // Group and engine context are set before the sub-module's own initProductionData, which can
    // then rely on them.
    module->setGroup(getGroup());
    module->setEngineContext(getEngineContext());
    module->initProductionData();
    module->setInRenderLoop(true);
    module->setMinNumPresets(numPresets());  // as many as the stack has
    module->setCurrPreset(currPresetNum());
  });
}

void CompositeMod::deInitProductionData() {
  StandardModule::deInitProductionData();
  forEachSubModule([](StandardModule* module) { module->deInitProductionData(); });
}

void CompositeMod::removeFromDomain() {
  // Sub-modules leave first, while the composite itself is still in the domain.
  forEachSubModule([](StandardModule* module) { module->removeFromDomain(); });
  StandardModule::removeFromDomain();
}

}  // namespace quarlo_module
