// The catalogues that the windows ask for. What leaves is a copy.
#include "model/dispatcher/dispatcher.h"
#include "model/engine/app_engine.h"
#include "model/library/chord_library.h"
#include "model/library/stack_templates.h"

namespace quarlo_model {

namespace {
enum : unsigned {
  kModuleMeta = 6002,  // of the type that the argument names: for the windows of another process
  kPatchbaySpec = 6004,
  kStackTemplateNames = 6009,  // the argument is the stack's type
  kMidiInputs = 6012,
  kMidiOutputs = 6013,
  kModuleTree = 6014,
  kAudioInput = 6019,
  kChordLibrary = 6020,
  kAudioOutputs = 6024,
};

AudioDeviceInfo* infoOf(MemoryManager* mm, const platform::AudioDeviceDesc* device) {
  return device ? AudioDeviceInfo::newDeviceInfo(mm, *device) : nullptr;
}
}  // namespace

Object* Dispatcher::getProperty(unsigned id, Object* arg) {
  const auto list = [this](size_t size, auto elementAt) {
    ArrayList* all = ArrayList::newArray(mm(), size);
    for (size_t i = 0; i < size; ++i) all->add(elementAt(i));
    return all;
  };
  switch (id) {
    case kModuleMeta: {
      const auto* refString = dynamic_cast<String*>(arg);
      const ModuleMeta* meta = refString ? lookupModuleMetaByRef(refString->view()) : nullptr;
      return meta ? const_cast<ModuleMeta*>(meta)->clone() : nullptr;
    }
    case kPatchbaySpec:
      return getMasterPatchbaySpec()->clone();
    case kStackTemplateNames: {
      const auto* type = dynamic_cast<Integer*>(arg);
      const auto names = createTemplateGroupNameList(type ? unsigned(type->getIntValue()) : 0);
      return list(names.size(), [&](size_t i) { return String::newFromCString(mm(), names[i]); });
    }
    case kMidiInputs:
      return MidiEnvironment::sorted(mm(), midi_.getMidiInputEndpointMap())->clone();
    case kMidiOutputs:
      return MidiEnvironment::sorted(mm(), midi_.getMidiOutputEndpointMap())->clone();
    case kModuleTree:
      return library_.buildTopLevelProtoList(mm());
    case kAudioInput:
      return infoOf(mm(), audioDevices_.getInput());
    case kChordLibrary:
      return createChordLibrary(mm());
    case kAudioOutputs: {
      const auto devices = audioDevices_.outputs();
      return list(devices.size(), [&](size_t i) { return infoOf(mm(), devices[i]); });
    }
    case kGeneratorLib:
      return getLibraryByKey(kGeneratorLibrary) ? getLibraryByKey(kGeneratorLibrary)->clone() : nullptr;
    default:
      return KaleiDomain::getProperty(id, arg);
  }
}

}  // namespace quarlo_model
