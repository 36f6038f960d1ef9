/*
 * Turns the rows of the library table into descriptions and prototypes, and serves new modules and
 * browser trees from them. readLibrary() describes each row that fits the process and keeps a
 * prototype under its ref string; readHostedUnits() and readMixedDevices() add audio units and
 * ReWire devices to the same map and skip what is already in it. newModule() copies from this map,
 * and the tree functions only read what the three readers left. The readers therefore have to run
 * first, with readLibrary() ahead of the others if the table's rows are to win over units with the
 * same ref string.
 */
#include "model/library/module_library.h"

#include "model/library/audio_unit_info.h"
#include "model/library/prototype_settings.h"
#include "model/modules/hosted/cv_interface_au.h"
#include "model/modules/hosted/dls_synth.h"
#include "model/modules/hosted/rewire_module.h"
#include "model/modules/video/ci_filter_module.h"
#include "model/rack/composite/composite_mod.h"
#include "model/rack/module/class_descriptions.h"

namespace quarlo_model {

using quarlo_base::HeapScope;
using quarlo_base::Integer;
using quarlo_module::CvInterfaceAu;
using quarlo_module::DlsSynth;
using quarlo_module::GenericAuModule;
using quarlo_module::ReWireModule;

namespace {

// Visits the rows in table order and leaves out those meant for the other kind of process. With
// plugin = true, rows with kOnlyProgram are skipped, so of the two rows for Qz05_GroupIn only the
// one with KAuGroupIn is visited.
template <class Visit>
void forEachKind(bool plugin, Visit visit) {
  for (const LibraryCategory& category : libraryCategories())
    for (const LibraryEntry& entry : category.entries)
      if (!(entry.flags & (plugin ? kOnlyProgram : kOnlyPlugin))) visit(entry);
}

// The description is made once for the process. Types that come under several names have one for each.
const ModuleMeta* describe(const LibraryEntry& entry) {
  // Allocated once and never freed, so the descriptions stay valid even while static objects are
  // being destroyed.
  static auto& described = *new std::map<std::string, std::pair<const ModuleKind*, ModuleMeta*>, std::less<>>;
  auto& [kind, known] = described[entry.refString];
  // The kind is compared too because a ref string can stand for two types, as Qz05_GroupIn does.
  // The lookup catches the case that another description has since been registered under this
  // name; then it is made again.
  if (kind == entry.kind && lookupModuleMetaByRef(entry.refString) == known) return known;

  const HeapScope heap;
  ModuleMeta* meta = entry.kind->describe();
  if (!meta->refString->equals(entry.refString)) {
    // Describing has registered the type anew under its own name, which may be another row's.
    if (const auto own = described.find(meta->refString->view()); own != described.end() && own->second.second)
      registerModuleMeta(own->second.second);
    // Only the copy is renamed, as the object from describe() may still be registered under its
    // own name. Rows like Qz05_MatrixSeq and Qz05_MatrixArp share one createModuleMeta(), so at
    // least one of them comes through here.
    meta = cloneOf(meta);
    meta->refString = String::newFromCString(nullptr, entry.refString);
  }
  // The order matters: adjustDescription() picks its values by ref string, so the renaming must be
  // done, and it works on the parameters as the row's own function left them. Registering comes
  // last, when the description is complete.
  if (entry.adjust) entry.adjust(*meta);
  adjustDescription(meta);
  registerModuleMeta(meta);
  registerClassDescription(entry.kind->streamed().info->typeCode, meta);
  kind = entry.kind;
  return known = meta;
}

// A node is a map with NodeKey numbers as keys. A folder has its list of children from the start,
// even when it stays empty, and addChild() relies on that: it must not be given a leaf.
HashMap* newNode(MemoryManager* mm, const char* name, bool folder) {
  HashMap* node = HashMap::newHashMap(mm, 4);
  const auto put = [&](int key, Object* value) { node->put(Integer::newInteger(mm, key), value); };
  put(ModuleLibrary::kNodeName, String::newFromCString(mm, name));
  put(ModuleLibrary::kNodeIsFolder, Integer::newInteger(mm, folder));
  if (folder) put(ModuleLibrary::kNodeChildren, ArrayList::newArray(mm, 10));
  return node;
}

void addChild(HashMap* folder, HashMap* child) { folder->get<ArrayList>(ModuleLibrary::kNodeChildren)->add(child); }

HashMap* newEntryNode(MemoryManager* mm, const StandardModule& prototype) {
  HashMap* node = newNode(mm, prototype.nameText(), false);
  node->put(Integer::newInteger(mm, ModuleLibrary::kNodeRefString), prototype.getRefString()->clone());
  return node;
}

// A few units are offered as a module type of their own, one of them twice.
std::vector<GenericAuModule*> newPrototypesOf(MemoryManager* mm, AudioUnitMeta* unit) {
  std::vector<GenericAuModule*> prototypes;
  const auto add = [&](GenericAuModule* prototype, std::string_view name) {
    prototype->name = String::newFromCString(mm, name);
    prototypes.push_back(prototype);
  };
  // The checks don't exclude each other, so one unit can give several prototypes. Each matching CV
  // kind gets its own copy of the unit's description, while the other two makers take the unit
  // itself.
  if (unit->unitId() == platform::BankSynth::kId) add(DlsSynth::newDlsSynth(mm, unit), DlsSynth::kClass.title);
  for (const quarlo_module::CvUnitKind& kind : quarlo_module::cvUnitKinds())
    if (unit->getRefString()->equals(kind.unitRefString))
      add(CvInterfaceAu::newCvInterfaceAu(mm, cloneOf(unit), kind), kind.libraryName);
  // The general module is only the fallback, for a unit that none of the special types claimed.
  if (prototypes.empty()) add(GenericAuModule::newModule(mm, unit), unit->pluginName->view());
  return prototypes;
}

}  // namespace

// Types with several rows come into the list several times, ControlSeq four times for example. The
// six types added by hand have no row in the table; another type without a row would have to be
// added here as well.
void registerModuleClasses(bool plugin) {
  std::vector<quarlo_base::ObjectMeta> classes;
  forEachKind(plugin, [&](const LibraryEntry& entry) { classes.push_back(entry.kind->streamed()); });
  classes.push_back(GenericAuModule::newMeta());
  classes.push_back(DlsSynth::newMeta());
  classes.push_back(CvInterfaceAu::newMeta());
  classes.push_back(ReWireModule::newMeta());
  classes.push_back(quarlo_module::CiFilterModule::newMeta());
  classes.push_back(quarlo_module::CompositeMod::newMeta());
  quarlo_base::addObjectMetas(classes);
}

// Makes descriptions but no prototypes, and takes the program's rows, not those for plug-ins.
void describeModuleTypes() { forEachKind(false, describe); }

void ModuleLibrary::readLibrary(MemoryManager* mm, const platform::Settings& settings, bool plugin) {
  DlsSynth::describe();
  CvInterfaceAu::describe();
  forEachKind(plugin, [&](const LibraryEntry& entry) {
    const ModuleMeta* meta = describe(entry);  // projects may hold the type although the library doesn't offer it now
    // A setting that was never stored counts as off.
    if (entry.setting && !settings.flag(entry.setting).value_or(false)) return;
    StandardModule* prototype = entry.kind->make(mm, meta);
    prototype->name = String::newFromCString(mm, entry.name);
    adjustPrototype(prototype);
    prototypes_[entry.refString] = prototype;
  });
}

// Returns the prototype itself, which the map keeps alive: a change to it would show in every
// module copied later.
StandardModule* ModuleLibrary::getProtoModByRef(std::string_view refString) const {
  const auto found = prototypes_.find(refString);
  return found == prototypes_.end() ? nullptr : found->second.get();
}

StandardModule* ModuleLibrary::newModule(std::string_view refString, const char* name) const {
  StandardModule* prototype = getProtoModByRef(refString);
  if (!prototype) {
    quarlo_base::print("Dispatch, no proto module for ref: %s\n", std::string(refString).c_str());
    return nullptr;
  }
  // The copy brings along the name and the start values that readLibrary() gave the prototype.
  auto* module = cloneOf(prototype);
  if (name) module->name = String::newFromCString(module->mm(), name);
  return module;
}

ArrayList* ModuleLibrary::buildTopLevelProtoList(MemoryManager* mm) const {
  ArrayList* top = ArrayList::newArray(mm, 2);
  for (const bool standard : {true, false}) {
    HashMap* root = newNode(mm, standard ? "Standard" : "Advanced", true);
    top->add(root);
    for (const LibraryCategory& category : libraryCategories()) {
      if (standard && !category.standard) continue;
      // Only "Standard" drops this folder when no list of instruments was read; "Advanced" keeps
      // it, empty.
      if (standard && !knowsInstruments_ && std::string_view(category.name) == "AudioUnit Synth") continue;
      HashMap* folder = newNode(mm, category.name, true);
      addChild(root, folder);
      for (const LibraryEntry& entry : category.entries) {
        // Null for hidden rows and for those whose setting is off, so neither gets a node.
        const StandardModule* prototype = entry.flags & kHiddenEntry ? nullptr : getProtoModByRef(entry.refString);
        if (prototype) addChild(folder, newEntryNode(mm, *prototype));
      }
      if (!standard && std::string_view(category.name) == "Audio Synths")
        for (const StandardModule* prototype : mixed_) addChild(folder, newEntryNode(mm, *prototype));
    }
  }
  return top;
}

void ModuleLibrary::readMixedDevices(MemoryManager* mm,
                                     std::span<const std::unique_ptr<platform::MixedDevice>> devices) {
  for (const auto& device : devices) {
    // This finds an earlier device only as long as ReWireModule builds its ref string as "RW_"
    // plus the name, since the prototype is stored under its own ref string below.
    if (getProtoModByRef("RW_" + device->name())) continue;
    StandardModule* prototype = ReWireModule::newModule(mm, device->name(), device->numChannels());
    prototype->name = String::newFromCString(mm, "ReWire : " + device->name());
    prototypes_[prototype->getRefString()->str()] = prototype;
    mixed_.push_back(prototype);
  }
}

// Hosted units --------------------------------------------------------------------------------------------------------

void ModuleLibrary::readHostedUnits(MemoryManager* mm, const AudioUnitInfo& info) {
  const auto read = [&](const ArrayList* units, UnitFolder folder) {
    for (size_t i = 0; units && i < units->size(); ++i) {
      auto* unit = cloneOf(units->get<AudioUnitMeta>(i));
      if (prototypes_.contains(AudioUnitMeta::getRefStringForCompDesc(unit->component))) continue;
      unit->flags = folder == kAudioUnitSynth ? AudioUnitMeta::kInstrument : AudioUnitMeta::kEffect;
      if (unit->component.type == platform::kMusicEffectUnit) unit->flags |= AudioUnitMeta::kMidiEffect;

      std::vector<Maker>& makers = hosted_[folder];  // the list is sorted by them
      const std::string maker = unit->manufName->str();
      // Only the last maker is compared. Units of makers A, A, B, A would give three folders, the
      // last a second one for A.
      if (makers.empty() || makers.back().name != maker) makers.push_back({maker, {}});
      for (GenericAuModule* prototype : newPrototypesOf(mm, unit)) {
        prototypes_[prototype->getRefString()->str()] = prototype;
        makers.back().units.push_back(prototype);
      }
    }
  };
  // Tests whether there is a list, not whether it has units: an empty list still counts as known.
  knowsInstruments_ = info.getInstruments();
  read(info.getInstruments(), kAudioUnitSynth);
  read(info.getEffects(), kAudioUnitFx);
}

HashMap* ModuleLibrary::newMakerNode(MemoryManager* mm, const Maker& maker, size_t first, size_t end) {
  HashMap* folder = newNode(mm, maker.name.c_str(), true);
  for (size_t i = first; i < std::min(end, maker.units.size()); ++i) {
    HashMap* node = newEntryNode(mm, *maker.units[i]);
    addChild(folder, node);
    if (maker.units[i]->getTypeCode() != GenericAuModule::kClass.typeCode) continue;  // it gets no folders of presets
    const AudioUnitMeta& unit = *maker.units[i]->getAuMeta();
    node->put(Integer::newInteger(mm, kNodePluginName), unit.pluginName->clone());
    node->put(Integer::newInteger(mm, kNodeManufName), unit.manufName->clone());
  }
  return folder;
}

ArrayList* ModuleLibrary::getAuProtoTrees(MemoryManager* mm, UnitFolder folder, size_t first, size_t end) const {
  const std::vector<Maker>& makers = hosted_[folder];
  ArrayList* list = ArrayList::newArray(mm, 4);
  for (size_t i = first; i < std::min(end, makers.size()); ++i) list->add(newMakerNode(mm, makers[i], 0, ~size_t(0)));
  return list;
}

ArrayList* ModuleLibrary::getAuProtoChunks(MemoryManager* mm, UnitFolder folder) const {
  constexpr size_t kUnitsInMessage = 50;
  ArrayList* chunks = ArrayList::newArray(mm);
  for (const Maker& maker : hosted_[folder]) {
    // A maker with 120 units gives three lists, with units 0 to 49, 50 to 99 and 100 to 119, each
    // in a folder with the maker's name.
    for (size_t first = 0; first < maker.units.size(); first += kUnitsInMessage) {
      ArrayList* chunk = ArrayList::newArray(mm, 1);
      chunk->add(newMakerNode(mm, maker, first, first + kUnitsInMessage));
      chunks->add(chunk);
    }
  }
  return chunks;
}

}  // namespace quarlo_model
