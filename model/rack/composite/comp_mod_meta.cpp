/*
 * Builds the description of a composite module: the modules inside, the parameters it shows and
 * the links between the two. Copying a parameter from an inner module adds both a description
 * under the public id and a mapping back to the inner one. The finished descriptions are then
 * added to the composite's own ModuleMeta.
 */
#include "model/rack/composite/comp_mod_meta.h"

#include "model/rack/binding/binding.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

using quarlo_base::ParamValueRef;

CompParamMapping* CompParamMapping::newParamMapping(MemoryManager* mm, unsigned pubParamId, unsigned subModTag,
                                                    unsigned subParamId) {
  CompParamMapping* mapping = make(mm);
  mapping->pubParamId = pubParamId;
  mapping->subModTag = subModTag;
  mapping->subParamId = subParamId;
  return mapping;
}

SubModMeta* SubModMeta::newSubModMeta(MemoryManager* mm, const char* name, const char* refString, unsigned tag) {
  SubModMeta* meta = make(mm);
  meta->name = String::newFromCString(mm, name);
  meta->refString = String::newFromCString(mm, refString);
  meta->tag = tag;
  return meta;
}

void SubModMeta::fields(Fields& f) {
  f.segment();
  f.ref(name);
  f.ref(refString);
  f.ref(paramValues_);
  f.u32(flags);
  f.u32(tag);
  f.requiredSoFar();
}

void SubModMeta::setValueForParamId(int paramId, ParamValue value) {
  paramValues_->put(Integer::newInteger(mm(), paramId), ParamValueRef::newParamValueRef(mm(), value));
}

// An absent entry gives a default ParamValue, so it reads the same as a stored integer 0.
ParamValue SubModMeta::getValueForParamId(int paramId) const {
  const auto* value = paramValues_->get<ParamValueRef>(paramId);
  return value ? value->getParamValue() : ParamValue();
}

CompModMeta* CompModMeta::newCompModMeta(MemoryManager* mm, const char* displayName, const char* refString) {
  CompModMeta* meta = make(mm);
  meta->displayName = String::newFromCString(mm, displayName);
  meta->refString = String::newFromCString(mm, refString);
  return meta;
}

void CompModMeta::initSelf() {
  subModMetaList = ArrayList::newArray(mm(), 8);
  paramMetaList = ArrayList::newArray(mm(), 8);
  paramMappings = HashMap::newHashMap(mm());
  uiBindings = HashMap::newHashMap(mm());
}

void CompModMeta::wasRead() {
  // One missing container is enough to replace all four with empty ones, so the other methods can
  // use them without null checks.
  if (!subModMetaList || !paramMetaList || !paramMappings || !uiBindings) initSelf();  // a damaged file
}

void CompModMeta::fields(Fields& f) {
  f.segment();
  f.ref(displayName);
  f.ref(internalName);
  f.ref(refString);
  f.ref(interfaceBuilderFilename);
  f.ref(controllerClassName);
  f.ref(subModMetaList);
  f.ref(paramMetaList);
  f.ref(paramMappings);
  f.ref(uiBindings);
  f.u32(flags);
  f.requiredSoFar();
}

void CompModMeta::addParamMapping(unsigned pubParamId, unsigned subModTag, unsigned subParamId) {
  // One public parameter may drive several inner ones, so mappings gather under its id: public 3
  // can lead to parameter 1 of module 10 and to parameter 2 of module 11.
  paramMappings->putMulti(Integer::newInteger(mm(), int(pubParamId)),
                          CompParamMapping::newParamMapping(mm(), pubParamId, subModTag, subParamId));
}

void CompModMeta::copyParamFromModuleMeta(unsigned pubParamId, unsigned subParamId, const ModuleMeta& subModule,
                                          unsigned subModTag) {
  ParamMeta* source = subModule.getParamMetaForParamId(subParamId);
  // An unknown inner parameter adds neither a description nor a mapping, so the two stay in step.
  if (!source) return;
  // The clone keeps the new id and flag out of the inner module's own description.
  auto* meta = cloneOf(source);
  meta->paramId = pubParamId;
  meta->flags |= kPfFromSubModule;
  paramMetaList->add(meta);
  addParamMapping(pubParamId, subModTag, subParamId);
}

// Call this after the parameters have been added, as it passes on the list as it stands.
void CompModMeta::addParamMetaToModuleMeta(ModuleMeta* moduleMeta) const {
  moduleMeta->paramMetaList->addAll(paramMetaList);
}

// Uses put where the mappings use putMulti: a tag stands for one binding.
void CompModMeta::addUiBinding(int tag, Binding* binding) { uiBindings->put(Integer::newInteger(mm(), tag), binding); }

}  // namespace quarlo_model
