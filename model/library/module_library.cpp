#include "model/library/module_library.h"

#include <vector>

#include "model/module/class_descriptions.h"

namespace quarlo_model {

using quarlo_base::HeapScope;
using quarlo_base::Integer;

namespace {

template <class Visit>
void forEachKind(bool plugin, Visit visit) {
  for (const LibraryCategory& category : libraryCategories())
    for (const LibraryEntry& entry : category.entries)
      if (entry.kind && !(entry.flags & (plugin ? kOnlyProgram : kOnlyPlugin))) visit(entry);
}

// The description is made once for the process. Types that come under several names have one for each.
const ModuleMeta* describe(const LibraryEntry& entry) {
  static std::map<std::string, std::pair<const ModuleKind*, const ModuleMeta*>, std::less<>>& described =
      *new std::map<std::string, std::pair<const ModuleKind*, const ModuleMeta*>, std::less<>>;
  auto& [kind, known] = described[entry.refString];
  if (kind == entry.kind && lookupModuleMetaByRef(entry.refString) == known) return known;

  const HeapScope heap;
  ModuleMeta* meta = entry.kind->describe();
  if (!meta->refString->equals(entry.refString)) {
    meta = static_cast<ModuleMeta*>(meta->clone());
    meta->refString = String::newFromCString(nullptr, entry.refString);
  }
  adjustDescription(meta);
  registerModuleMeta(meta);
  registerClassDescription(entry.kind->streamed().info->typeCode, meta);
  kind = entry.kind;
  return known = meta;
}

HashMap* newNode(MemoryManager* mm, const char* name, bool folder) {
  HashMap* node = HashMap::newHashMap(mm, 4);
  const auto put = [&](int key, Object* value) { node->put(Integer::newInteger(mm, key), value); };
  put(ModuleLibrary::kNodeName, String::newFromCString(mm, name));
  put(ModuleLibrary::kNodeIsFolder, Integer::newInteger(mm, folder));
  if (folder) put(ModuleLibrary::kNodeChildren, ArrayList::newArray(mm, 10));
  return node;
}

void addChild(HashMap* folder, HashMap* child) { folder->get<ArrayList>(ModuleLibrary::kNodeChildren)->add(child); }

}  // namespace

void registerModuleClasses(bool plugin) {
  std::vector<quarlo_base::ObjectMeta> classes;
  forEachKind(plugin, [&](const LibraryEntry& entry) { classes.push_back(entry.kind->streamed()); });
  quarlo_base::addObjectMetas(classes);
}

void ModuleLibrary::readLibrary(MemoryManager* mm, const platform::Settings& settings, bool plugin) {
  forEachKind(plugin, [&](const LibraryEntry& entry) {
    const ModuleMeta* meta = describe(entry);  // projects may hold the type although the library doesn't offer it now
    if (entry.setting && !settings.flag(entry.setting).value_or(false)) return;
    StandardModule* prototype = entry.kind->make(mm, meta);
    prototype->name = String::newFromCString(mm, entry.name);
    adjustPrototype(prototype);
    prototypes_[entry.refString] = prototype;
  });
}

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
  auto* module = static_cast<StandardModule*>(prototype->clone());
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
      HashMap* folder = newNode(mm, category.name, true);
      addChild(root, folder);
      for (const LibraryEntry& entry : category.entries) {
        if (entry.flags & kHiddenEntry || !getProtoModByRef(entry.refString)) continue;
        HashMap* node = newNode(mm, entry.name, false);
        node->put(Integer::newInteger(mm, kNodeRefString), String::newFromCString(mm, entry.refString));
        addChild(folder, node);
      }
    }
  }
  return top;
}

}  // namespace quarlo_model
