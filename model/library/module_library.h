#pragma once
#include <array>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/modules/hosted/generic_au_module.h"
#include "platform/mixed_device.h"
#include "platform/settings.h"

namespace quarlo_model {

class AudioUnitInfo;

// What the library must know of a module type to describe it, to make one, and to find it in files.
struct ModuleKind {
  ModuleMeta* (*describe)();
  StandardModule* (*make)(MemoryManager*, const ModuleMeta*);
  quarlo_base::ObjectMeta (*streamed)();
};
// A type that comes in sizes takes them as arguments of its createModuleMeta(): kindOf<AudioSwitch, 4>.
template <class Type, auto... kArguments>
inline constexpr ModuleKind kindOf{[] { return Type::createModuleMeta(kArguments...); },
                                   [](MemoryManager* mm, const ModuleMeta* meta) -> StandardModule* {
                                     Type* module = Type::make(mm);
                                     module->init();
                                     module->initWithMeta(meta);
                                     return module;
                                   },
                                   &Type::newMeta};

enum LibraryFlag : unsigned {
  kHiddenEntry = 1,  // made by the system alone, in no folder
  kOnlyProgram = 2,  // its place is taken by another row inside a plug-in
  kOnlyPlugin = 4,
};

// One type of module. The browser follows the order of the rows.
struct LibraryEntry {
  const char* name;       // in the browser, and of a new module
  const char* refString;  // the type in files; never changes
  const ModuleKind* kind;
  unsigned flags = 0;
  const char* setting = nullptr;  // there only when the user has switched this on
  void (*adjust)(ModuleMeta&) = nullptr;  // what this row's description has otherwise than its type's

  constexpr LibraryEntry adjustedBy(void (*function)(ModuleMeta&)) const {
    LibraryEntry changed = *this;
    changed.adjust = function;
    return changed;
  }
};
struct LibraryCategory {
  const char* name;
  bool standard;  // in the short list too, not only in the full one
  std::span<const LibraryEntry> entries;
};
std::span<const LibraryCategory> libraryCategories();

// Makes the module types known to the streams, as registerClasses() does for all other classes.
void registerModuleClasses(bool plugin);
void describeModuleTypes();  // for windows whose library is in another process

// Every type that a musician can add to a stack, as a prototype: new modules are copies of it. Filled at start-up, then
// only read. Lives in the dispatcher's domain.
class ModuleLibrary {
 public:
  void readLibrary(MemoryManager*, const platform::Settings&, bool plugin);
  void readHostedUnits(MemoryManager*, const AudioUnitInfo&);
  void readMixedDevices(MemoryManager*, std::span<const std::unique_ptr<platform::MixedDevice>>);
  void clear() { prototypes_.clear(), hosted_ = {}, mixed_.clear(); }

  StandardModule* getProtoModByRef(std::string_view refString) const;  // null: unknown
  // A new module of that type, under that name or the library's own; null with a line in the log.
  StandardModule* newModule(std::string_view refString, const char* name = nullptr) const;

  // The browser's tree: "Standard" and "Advanced", each with a folder for each category.
  ArrayList* buildTopLevelProtoList(MemoryManager*) const;
  enum NodeKey : int {
    kNodeName = 0,
    kNodeIsFolder = 1,
    kNodeRefString = 2,
    kNodeChildren = 3,
    kNodePluginName = 4,  // of hosted units
    kNodeManufName = 5
  };

  // There may be thousands of hosted units: in the tree their two folders are empty, and are asked for in parts. Each
  // holds a folder for each maker.
  enum UnitFolder { kAudioUnitSynth, kAudioUnitFx };
  ArrayList* getAuProtoTrees(MemoryManager*, UnitFolder, size_t firstMaker, size_t endMaker) const;
  ArrayList* getAuProtoChunks(MemoryManager*, UnitFolder) const;  // of lists: a maker with 50 units at most

 private:
  struct Maker {
    std::string name;
    std::vector<quarlo_module::GenericAuModule*> units;  // prototypes
  };
  static HashMap* newMakerNode(MemoryManager*, const Maker&, size_t first, size_t end);

  std::map<std::string, Ref<StandardModule>, std::less<>> prototypes_;
  std::array<std::vector<Maker>, 2> hosted_;  // by folder
  std::vector<StandardModule*> mixed_;        // prototypes of other programs
  bool knowsInstruments_ = false;             // false: this process hosts no units
};

}  // namespace quarlo_model
