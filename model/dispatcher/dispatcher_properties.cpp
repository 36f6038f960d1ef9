// The catalogues that the windows ask for. What leaves is a copy.
#include "model/dispatcher/dispatcher.h"
#include "model/engine/app_engine.h"
#include "model/library/stack_templates.h"
#include "model/rack/libraries/chord_library.h"
#include "model/remote/remote_dispatch.h"
#include "model/runtime/events/dispatcher_ids.h"

namespace quarlo_model {

// Ids not dealt with here go to KaleiDomain. So does kPatchbaySpec while patchbaySpec_ is still
// null, and kSchedulerDevice when its value is no Integer.
void Dispatcher::setProperty(unsigned id, int index, Object* value, Object* arg) {
  if (id == kPatchbaySpec && patchbaySpec_) return handleMidiEnvironmentChanged();  // its editor has written the file
  if (const auto* device = dynamic_cast<Integer*>(value); device && id == kSchedulerDevice) {
    getUserPrefs()->schedulingDeviceId = device->getIntValue();
    return;
  }
  if (id != kEngineMidiScheduling && id != kSchedulerAutoAdjust && id != kSchedulerFineAdjust)
    return KaleiDomain::setProperty(id, index, value, arg);
  // A null value ends the request here, since the loop below clones it for each receiver.
  if (!value) return;
  // The range is half open: kFirstPluginUiDomain itself gets nothing. Each connected domain is
  // sent a clone of its own, so that no two of them share the object.
  for (unsigned domain = quarlo_base::kFirstPluginRenderDomain; domain < quarlo_base::kFirstPluginUiDomain; ++domain)
    if (getConnection(domain))
      sendCommand(quarlo_event::PropertyCommand::newSetPropertyCmd(
          mm(), getEntityId(), quarlo_primitive::domainEntity(domain), id, nullptr, value->clone()));
}

Object* Dispatcher::getProperty(unsigned id, int index, Object* arg) {
  // Calls elementAt once for each index from 0 to size - 1, so the list keeps the order of its
  // source.
  const auto list = [this](size_t size, auto elementAt) {
    ArrayList* all = ArrayList::newArray(mm(), size);
    for (size_t i = 0; i < size; ++i) all->add(elementAt(i));
    return all;
  };
  switch (id) {
    case kModuleMeta: {
      // An arg that is no String and a reference that is not found both give null. The const_cast
      // is there only for the call of clone(); the catalogue's own entry does not leave.
      const auto* refString = dynamic_cast<String*>(arg);
      const ModuleMeta* meta = refString ? lookupModuleMetaByRef(refString->view()) : nullptr;
      return meta ? const_cast<ModuleMeta*>(meta)->clone() : nullptr;
    }
    case kPatchbaySpec:
      return getMasterPatchbaySpec()->clone();
    case kStackTemplateNames: {
      const auto names = createTemplateGroupNameList(unsigned(integerOr(arg, 0)));
      return list(names.size(), [&](size_t i) { return String::newFromCString(mm(), names[i]); });
    }
    case kMidiInputs:
      return MidiEnvironment::sorted(mm(), midi_.getMidiInputEndpointMap())->clone();
    case kMidiOutputs:
      return MidiEnvironment::sorted(mm(), midi_.getMidiOutputEndpointMap())->clone();
    case kModuleTree:
      return library_.buildTopLevelProtoList(mm());
    case kAuSynthTrees:
    case kAuEffectTrees: {
      // The trees go out three makers at a time, and arg says which portion: 2 gives first = 6 and
      // asks for 6 to 9. No arg means portion 0. A negative one is raised to 0 before the cast,
      // which would otherwise turn it into a huge size_t.
      constexpr size_t kMakers = 3;
      const auto* chunk = dynamic_cast<Integer*>(arg);
      const size_t first = kMakers * size_t(chunk ? std::max(chunk->getIntValue(), 0) : 0);
      return library_.getAuProtoTrees(
          mm(), id == kAuSynthTrees ? ModuleLibrary::kAudioUnitSynth : ModuleLibrary::kAudioUnitFx, first,
          first + kMakers);
    }
    case kAudioInput:
      return newInfoFor(mm(), audioDevices_.getInput());
    case kChordLibrary:
      return createChordLibrary(mm());
    case kAudioOutputs: {
      const auto devices = audioDevices_.outputs();
      return list(devices.size(), [&](size_t i) { return newInfoFor(mm(), devices[i]); });
    }
    case kActiveOscPorts: {
      // Port 1000 is left out and 1001 is listed, provided the remote is enabled. Two remotes on
      // the same port put it in the list twice.
      constexpr unsigned kReservedPorts = 1000;
      ArrayList* ports = ArrayList::newArray(mm(), 16);
      for (size_t i = 0; i < remotes_.size(); ++i) {
        const unsigned port = remotes_.get(i)->getControllerSpec()->oscPortNum;
        if (remotes_.get(i)->getEnabled() && port > kReservedPorts) ports->add(Integer::newInteger(mm(), int(port)));
      }
      return ports;
    }
    case kGeneratorLib:
      return cloneOf(getLibraryByKey(kGeneratorLibrary));
    default:
      return KaleiDomain::getProperty(id, index, arg);
  }
}

}  // namespace quarlo_model
