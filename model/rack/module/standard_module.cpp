/*
 * Takes a module through its life: made new or read from a file, copied, prepared for the engine,
 * and taken out again. A new one gets its description and first preset in initWithMeta(); one that
 * was read is repaired in wasRead(), then laid out in fileWasLoaded(). The presets depend on the
 * description that getModuleMeta() answers, the custom one before the shared one, so a change of
 * it has to reach all of them. currPreset_ is a bare pointer into presets_ and must be looked up
 * again whenever that list is replaced.
 */
#include "model/rack/module/standard_module.h"

#include <atomic>

#include "model/rack/module/class_descriptions.h"
#include "model/runtime/base/domain.h"
#include "platform/host_time.h"

namespace quarlo_model {

namespace {
// What stands in for a type that this build doesn't know: no parameters, no ports, and presets kept as they were read.
const ModuleMeta* blankModuleMeta() {
  // Built at the first call and shared by all later ones, since modules keep a bare pointer to it.
  static const ModuleMeta* blank = [] {
    const HeapScope heap;
    return declareModule(ModuleDecl{typeCode("blnk"), "Blank", "Unknown", "000 Unknown", "Qz05_Blank"}, {}, {});
  }();
  return blank;
}
}  // namespace

void StandardModule::initSelf() {
  presets_ = ArrayList::newArray(mm(), 64);
  paramDetailMap_ = HashMap::newHashMap(mm());
  linkedRemotes_ = HashMap::newHashMap(mm());
}

void StandardModule::initWithMeta(const ModuleMeta* meta) {
  setSharedModuleMeta(meta);
  refString_ = cloneOf(meta->getRefString());
  name = cloneOf(meta->getModuleTitle());
  initPresetData();
  initStaticAndDefaultPresets();
}

// Reading and writing run through the same calls, so their order is the layout in the file: moving
// or dropping one shifts what follows. The reserved entries hold places whose content isn't kept.
void StandardModule::fields(Fields& f) {
  Module::fields(f);
  f.segment();
  Ref<Object> reserved;
  f.ref(staticPreset_);
  f.ref(defaultPreset_);
  f.u32(currPresetNum_);
  f.ref(presets_);
  bool presetChanged = std::atomic_ref(presetChanged_).load(std::memory_order_relaxed);  // saved while it renders
  f.as32(presetChanged);
  // Assigned only on reading, so that saving never writes to a flag that the render code may be
  // changing.
  if (f.reading()) presetChanged_ = presetChanged;
  f.ref(reserved);
  f.ref(refString_);
  f.requiredSoFar();
  f.ref(paramDetailMap_);
  f.u32(moduleSize_);
  f.ref(compModMeta_);
  f.ref(reserved);
  f.s32(moduleError_);
  f.u32(needsAutoconnect_, 0);
  f.u32(isAutoRouted_);
  f.u32(minimized_);
  f.ref(pathName_);
  f.ref(customModuleMeta_);
  for (auto& settings : evolveSettings_) f.ref(settings);
  for (auto& amount : autoEvolve_.amounts) f.s32(amount);
  f.u32(autoEvolveEnabled_);
  f.ref(generatorAlgName_);
  f.ref(linkedRemotes_);
  for (auto& path : ownPaths_) f.own(path);
  f.own(randomNumberGenerator_);
  f.own(remoteInfos_);
  f.own(eventBuffers_);
  ports_.fields(f);
}

void StandardModule::subObjects(Fields& f) {
  Module::subObjects(f);
  f.ref(staticPreset_);
  f.ref(defaultPreset_);
  f.ref(presets_);
  f.ref(refString_);
  f.ref(paramDetailMap_);
  f.ref(pathName_);
  f.ref(customModuleMeta_);
  for (auto& settings : evolveSettings_) f.ref(settings);
  f.ref(generatorAlgName_);
  f.ref(linkedRemotes_);
  f.ref(compModMeta_);
  fields(f);  // what a type adds; nothing is written twice
}

void StandardModule::wasRead() {
  if (!paramDetailMap_) paramDetailMap_ = HashMap::newHashMap(mm());
  if (!linkedRemotes_) linkedRemotes_ = HashMap::newHashMap(mm());
  // The lookups below call view() on it, so it can't stay null.
  if (!refString_) refString_ = String::newFromCString(mm(), "");

  customModuleMeta_ = nullptr;  // a damaged one would lead anywhere: fileWasLoaded() makes it anew
  // Tries the reference itself, then the one that a custom reference is based on. The type code
  // has its say after that, and the blank description comes last, so the shared description is
  // never null from here on.
  const ModuleMeta* meta = lookupModuleMetaByRef(refString_->view());
  if (const String* base = meta ? nullptr : GetBaseForCustomRefString(refString_))
    meta = lookupModuleMetaByRef(base->view());
  if (!meta) warn("StandardModule: no mod meta for ref: %s\n", refString_->getCString());
  meta = descriptionForClass(getTypeCode(), meta);
  setSharedModuleMeta(meta ? meta : blankModuleMeta());

  const Ref<ArrayList> read = presets_;  // a damaged file may list anything, and one list for several modules
  presets_ = ArrayList::newArray(mm(), 64);
  // Null entries are taken along to keep the numbers: of A, null, C, preset 2 is still C.
  // fileWasLoaded() fills the gaps.
  for (size_t n = 0; read && n < read->size(); ++n) presets_->add(read->get<Preset>(n));
  prevPresetNum_ = currPresetNum_;
  currPreset_ = getPreset(currPresetNum_);
  if (currPreset_) return;
  warn("StdModule.initFromStream, NULL PRESET -- HAD TO RESET\n");
  // The saved number leads to no preset, such as 7 in a list of four: the module falls back to 0.
  // If that is empty too, it gets a copy of the first preset there is, or a new one.
  currPresetNum_ = prevPresetNum_ = 0;
  if (!getPreset(0))
    presets_->set(0, firstNonNullPreset() ? firstNonNullPreset()->clone() : Preset::newPreset(mm(), getModuleMeta()));
  currPreset_ = getPreset(0);
}

void StandardModule::fileWasLoaded() {
  const Ref<ModuleMeta> oldMeta = customModuleMeta_;  // presets that are laid out point to it
  if (ioConfig) {
    // The custom reference joins the shared one with this module's id. It replaces refString_ only
    // if the type really makes a description for it; otherwise the shared description stays in
    // force.
    String* customRef = CreateCustomRefString(mm(), sharedModuleMeta_->getRefString(), int(getModuleId()));
    if (ModuleMeta* custom = createCustomModuleMeta(ioConfig, customRef)) {
      customModuleMeta_ = custom;
      refString_ = customRef;
    }
  }
  if (moduleIsStatic()) {  // whatever else a file has would never be played
    // Holds the preset while clear() lets go of the list's reference; currPreset_ alone wouldn't
    // keep it alive.
    const Ref<Preset> only = currPreset_;
    presets_->clear();
    presets_->add(only);
    currPresetNum_ = prevPresetNum_ = 0;
  }
  for (Preset* preset : {staticPreset_.get(), defaultPreset_.get()})
    if (preset) preset->fileWasLoaded(getModuleMeta());
  for (unsigned n = 0; n < numPresets(); ++n) {
    // There is one to clone, because wasRead() has made sure of a current preset.
    if (!getPreset(n)) presets_->set(n, firstNonNullPreset()->clone());
    getPreset(n)->fileWasLoaded(getModuleMeta());
  }
  currPreset_ = getPreset(currPresetNum_);
}

// Nearly all of a project's objects lie in its presets: to end them at once would take several blocks' time.
void StandardModule::deInit() {
  // Without a current memory manager the list simply ends with the other members.
  if (MemoryManager* here = quarlo_base::currentMemory; here && presets_) here->releaseGradually(presets_);
}

void StandardModule::setDomain(Domain* domain) {
  Module::setDomain(domain);
  engineContext_ = nullptr;  // that of the other side; whoever takes the module in sets its own
}

void StandardModule::unsetDomain(Domain* domain) {
  engineContext_ = nullptr;
  Module::unsetDomain(domain);
}

void StandardModule::setCustomModuleMeta(ModuleMeta* meta) {
  const Ref<ModuleMeta> old = customModuleMeta_;  // the presets point to it until now
  // Has to come before the next two steps, which work with what getModuleMeta() answers. Null
  // brings the shared description back.
  customModuleMeta_ = meta;
  if (staticPreset_ || defaultPreset_) initStaticAndDefaultPresets();
  setPresetsModuleMeta();
}

void StandardModule::setPresetsModuleMeta() {
  for (Preset* preset : {staticPreset_.get(), defaultPreset_.get()})
    if (preset) preset->setModuleMeta(getModuleMeta());
  forEachPreset([this](Preset* preset) { preset->setModuleMeta(getModuleMeta()); });
}

void StandardModule::copyFrom(Object* object) {
  const auto* source = as<const StandardModule>(object);
  ioConfig = cloneOf(source->ioConfig);
  copyTextsFrom(source);
  sharedModuleMeta_ = source->sharedModuleMeta_;
  customModuleMeta_ = cloneOf(source->customModuleMeta_);
  refString_ = cloneOf(source->refString_);
  presets_ = cloneOf(source->presets_);
  staticPreset_ = cloneOf(source->staticPreset_);
  defaultPreset_ = cloneOf(source->defaultPreset_);
  // Comes after both the descriptions and the presets are copied: the presets must point to this
  // module's own clone of the custom description, not to the source's, which may go away first.
  setPresetsModuleMeta();
  // Read once, and the pointer is then taken from the copied list, so number and preset agree even
  // if the source moves on meanwhile.
  currPresetNum_ = quarlo_base::currentValue(source->currPresetNum_);  // the source may be playing
  currPreset_ = getPreset(currPresetNum_);
  paramDetailMap_ = cloneOf(source->paramDetailMap_);
  moduleSize_ = source->moduleSize_;
  moduleError_ = source->moduleError_;
  needsAutoconnect_ = source->needsAutoconnect_;
  isAutoRouted_ = source->isAutoRouted_;
  pathName_ = cloneOf(source->pathName_);
}

void StandardModule::preProdSetup(EngineContext* context) {
  engineContext_ = context;
  preparedFor_ = context->getSizes();
  initPorts(context);
  // A generator that was read from a file, or made by an earlier call, goes on with its sequence;
  // only a new one is seeded from the clock.
  if (randomNumberGenerator_) return;
  randomNumberGenerator_ = RandomNumber::newRandomNumber(mm());
  randomNumberGenerator_->setSeed(unsigned(platform::hostTime()));
}

void StandardModule::initProductionData() {
  setupParamMidiOscAssign();
  // A name that came from the file is kept; the first algorithm is only the default.
  if (!generatorAlgName_) selectGeneratorAlg(0);
}

void StandardModule::reinitializeBuffers(EngineContext* context) {
  // Goes through the virtual setter, so a type's override learns of the context before buffers are
  // made.
  setEngineContext(context);
  preparedFor_ = context->getSizes();
  if (Patchbay* own = getLocalPatchbay()) own->reinitializeBuffers(context);
  // Only types that have made these lists get them again.
  if (eventBuffers_) allocEventBuffers(context);
  ports_.forEach([&](Port& port) { port.reinitializeBuffers(context); });
}

void StandardModule::willBeDeleted() {
  // Asked first, while the context and the current preset are still as they were in play. A module
  // without an engine has nobody to tell.
  if (engineContext_ && currPreset_->hasRtaTracks()) engineContext_->rtaReportUpdateNeeded = true;
  willBeMoved();
  // The port lists name the neighbours, so the chain is closed before they are cleared: A, this, B
  // becomes A, B. The live connections are taken down last.
  if (const std::optional<InsertPorts> ports = insertPorts(); ports && getIsAutoRouted())  // it closes the chain
    disconnectPortsAsInsertFX(ports->inParamId, ports->outParamId, true);
  clearPortRefsForAllPresets();
  shutdownConnections();
  setInRenderLoop(false);
}

void StandardModule::reset() { autoEvolve_.reset(); }

}  // namespace quarlo_model
