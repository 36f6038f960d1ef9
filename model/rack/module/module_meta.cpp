/*
 * Holds the tables that describe module types and the registry that finds them. A description is
 * filled row by row or read from a file; setupParamMetaMap() then derives the offsets, the sorted
 * index and the randomization pairs from the parameter list, and lookups by parameter id rely on
 * that index. Finished descriptions go into one registry for the process, where they are found by
 * reference string or by class, under a single mutex.
 */
#include "model/rack/module/module_meta.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>

#include "model/rack/module/class_descriptions.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

void ModuleMeta::initSelf() {
  paramMetaList = Ref<ArrayList>::adopt(ArrayList::newArray(mm(), kRetained, 16));
  portMetaList = Ref<ArrayList>::adopt(ArrayList::newArray(mm(), kRetained, 8));
}

void ModuleMeta::fields(Fields& f) {
  f.segment();
  f.ref(moduleTitle);
  f.ref(shortName);
  f.ref(refString);
  f.ref(interfaceBuilderFilename);
  f.ref(controllerClassName);
  f.ref(paramMetaList);
  f.ref(portMetaList);
  f.requiredSoFar();
  f.u32(flags);
  f.ref(compModMeta);
  f.ref(routingIBFilename);
  f.ref(routingCtlrClassName);
  f.ref(deprecatedParams_);
  // Later code goes through both lists without a check, beginning with setupParamMetaMap(), which
  // wasRead() calls.
  if (f.reading() && (!paramMetaList || !portMetaList)) initSelf();
}

void ModuleMeta::subObjects(Fields& f) {
  f.ref(moduleTitle);
  f.ref(shortName);
  f.ref(refString);
  f.ref(interfaceBuilderFilename);
  f.ref(controllerClassName);
  f.ref(paramMetaList);
  f.ref(portMetaList);
  f.ref(compModMeta);
  f.ref(routingIBFilename);
  f.ref(routingCtlrClassName);
  f.ref(deprecatedParams_);
}

Object* ModuleMeta::clone() {
  ModuleMeta* clone = copy();
  // The index holds plain pointers to rows, so it is built anew from the list that the clone has.
  clone->setupParamMetaMap();
  return clone;
}

// The port and its list of connections share one id. The list is found through the index, so
// setupParamMetaMap() must have run before; it runs again afterwards because the index would still
// point to the removed row.
void ModuleMeta::removePort(unsigned paramId) {
  if (const PortMeta* port = getPortMetaForParamId(paramId)) portMetaList->remove(port);
  if (const ParamMeta* list = getParamMetaForParamId(paramId)) paramMetaList->remove(list);
  setupParamMetaMap();
}

void ModuleMeta::setupParamMetaMap() {
  byId_.clear();
  randomizationPairs_.clear();
  numPresetParams_ = 0;
  for (const Ref<Object>& item : *paramMetaList) {
    auto* meta = dynamic_cast<ParamMeta*>(item.get());
    if (!meta) continue;
    // Only parameters that presets store use up a number: of three rows with the middle one marked
    // kPfNoPreset, the offsets are 0, -1 and 1, and numPresetParams_ ends at 2.
    meta->offset = meta->has(kPfNoPreset) ? -1 : int(numPresetParams_++);
    byId_.emplace_back(meta->paramId, meta);
    if (!meta->has(kPfRandomize)) continue;
    // A parameter without indexed items still gives one pair, with index 0; one with 4 items gives
    // the indices 0 to 3.
    for (uint32_t i = 0; i < std::max(1u, meta->numIndexedItems); ++i)
      randomizationPairs_.push_back({meta->paramId, i});
  }
  // Must be stable: rows with the same id stay in the order of their declaration, and
  // getParamMetaForParamId() counts on that to find the last one.
  std::stable_sort(byId_.begin(), byId_.end(), [](auto& a, auto& b) { return a.first < b.first; });
}

ParamMeta* ModuleMeta::getParamMetaForParamId(unsigned paramId) const {
  // Lands just behind the last entry with this id. With the ids 3, 5, 5, 9 a search for 5 stops at
  // the 9, and the entry before it is the second 5. At the very beginning there is no entry
  // before, so that is tested first.
  const auto after =
      std::upper_bound(byId_.begin(), byId_.end(), paramId, [](unsigned id, auto& e) { return id < e.first; });
  return after != byId_.begin() && std::prev(after)->first == paramId ? std::prev(after)->second
                                                                      : nullptr;  // the last declared
}

int ModuleMeta::getOffsetForParamId(unsigned paramId) const {
  const ParamMeta* meta = getParamMetaForParamId(paramId);
  if (!meta)
    warn("ModuleMeta.getOffsetForParamId, invalid paramId: %u, refStr: %s\n", paramId,
         refString ? refString->getCString() : "");
  return meta ? meta->offset : -1;
}

ParamMeta* ModuleMeta::getParamMetaByOffset(unsigned offset) const {
  // Takes the offset as a place in the list, which agrees only while no parameter kept out of
  // presets stands before it. A mismatch is logged and the row is still returned.
  auto* meta = paramMetaList->get<ParamMeta>(offset);
  if (meta && meta->offset != int(offset))
    error("ModuleMeta.getParamMetaByOffset: %u invalid offset! (should be: %d), paramId: %u\n", offset, meta->offset,
          meta->paramId);
  return meta;
}

PortMeta* ModuleMeta::getPortMetaForParamId(unsigned paramId) const {
  for (const Ref<Object>& item : *portMetaList)
    if (auto* port = dynamic_cast<PortMeta*>(item.get()); port && port->paramId == paramId) return port;
  return nullptr;
}

// Counts hidden ports too, unlike offersPort().
unsigned ModuleMeta::numPortsOfTypeAndMode(PortType type, PortMode mode) const {
  return unsigned(std::count_if(portMetaList->begin(), portMetaList->end(), [&](const Ref<Object>& item) {
    auto* port = dynamic_cast<PortMeta*>(item.get());
    return port && port->portType == type && port->portMode == mode;
  }));
}

bool ModuleMeta::offersPort(PortType type, PortMode mode) const {
  for (const PortMeta* port : portMetaList->as<PortMeta>())
    if (port->portType == type && port->portMode == mode && !(port->flags & kPortHidden)) return true;
  return false;
}

void ModuleMeta::setDeprecatedParamMapForParam(int oldId, int newId) {
  if (!deprecatedParams_) deprecatedParams_ = HashMap::newHashMap(mm());
  deprecatedParams_->put(Integer::newInteger(mm(), oldId), Integer::newInteger(mm(), newId));
}

int ModuleMeta::getDeprecatedParamMapForParam(int oldId) const {
  // The map is made with the first replacement, so a type without any has none.
  const Integer* newId = deprecatedParams_ ? deprecatedParams_->get<Integer>(oldId) : nullptr;
  return newId ? newId->getIntValue() : -1;
}

namespace {
// The mutex guards all three containers. Entries of byClass are plain pointers and don't keep a
// description alive.
struct Registry {
  std::mutex mutex;
  std::map<std::string, Ref<ModuleMeta>, std::less<>> byRefString;
  std::vector<Ref<ModuleMeta>> replaced;  // modules may still use them
  std::multimap<uint32_t, const ModuleMeta*> byClass;
};
Registry& registry() {
  static Registry* instance = new Registry;  // never destroyed: presets point into it until the very end
  return *instance;
}
}  // namespace

void registerModuleMeta(ModuleMeta* meta) {
  Registry& r = registry();
  const std::lock_guard lock(r.mutex);
  Ref<ModuleMeta>& place = r.byRefString[meta->getRefString()->str()];
  // Lookups hand out plain pointers, so a description that loses its place is kept here rather
  // than released. Registering the same one again changes nothing.
  if (place && place != meta) r.replaced.push_back(place);
  place = meta;
}

const ModuleMeta* lookupModuleMetaByRef(std::string_view refString) {
  Registry& r = registry();
  const std::lock_guard lock(r.mutex);
  const auto found = r.byRefString.find(refString);
  return found == r.byRefString.end() ? nullptr : found->second.get();
}

std::vector<const ModuleMeta*> registeredModuleMetas() {
  Registry& r = registry();
  const std::lock_guard lock(r.mutex);
  std::vector<const ModuleMeta*> all;
  for (const auto& [name, meta] : r.byRefString) all.push_back(meta.get());
  return all;
}

void registerClassDescription(uint32_t typeCode, const ModuleMeta* meta) {
  Registry& r = registry();
  const std::lock_guard lock(r.mutex);
  r.byClass.emplace(typeCode, meta);
}

const ModuleMeta* descriptionForClass(uint32_t typeCode, const ModuleMeta* named) {
  Registry& r = registry();
  const std::lock_guard lock(r.mutex);
  const auto [first, last] = r.byClass.equal_range(typeCode);
  // The named description stands if the class has none registered or if it is one of them.
  // Otherwise the one registered first for the class takes its place, as a multimap keeps equal
  // keys in the order of insertion.
  if (first == last || std::any_of(first, last, [&](const auto& entry) { return entry.second == named; })) return named;
  return first->second;
}

}  // namespace quarlo_model
