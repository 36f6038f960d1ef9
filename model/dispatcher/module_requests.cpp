// Modules are made from the library's prototypes, and read from files.
#include <algorithm>

#include "model/dispatcher/document_reader.h"
#include "model/dispatcher/entity_handover.h"
#include "model/modules/cv/param_modulation.h"
#include "model/rack/stack_io/placeholder.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_module::GenericAuModule;

namespace {

std::string_view text(const Object* o) {
  const auto* string = dynamic_cast<const String*>(o);
  return string ? string->view() : std::string_view();
}

void appendToName(StandardModule* module, const Object* suffix) {
  if (!text(suffix).empty())
    module->name = String::newFromCString(module->mm(), module->nameText() + std::string(text(suffix)));
}

// Units whose buses the user is never asked for, and those where it always matters.
bool skipIoCheckingForAu(const ComponentId& unit) {
  static constexpr uint32_t kMakers[] = {0x474F5357, 0x48704E6F, 0x4D656C64, 0x4E565461, 0x50694D61, 0x53434155};
  return std::ranges::count(kMakers, unit.manufacturer);
}
bool choosesBusses(const Dispatcher& dispatcher, const StandardModule& module) {
  const auto* hosted = dynamic_cast<const GenericAuModule*>(&module);
  if (!hosted) return dispatcher.customIoConfigs;
  if (hosted->hasFixedPorts()) return false;
  return dispatcher.customIoConfigs || hosted->getAuMeta()->component.manufacturer == typeCode("ExSl");
}

const ArrayList* ioConfigsOf(Dispatcher& dispatcher, StandardModule& module) {
  const auto* hosted = dynamic_cast<GenericAuModule*>(&module);
  if (!hosted) return module.getCustomIoConfigList();
  const AudioUnitMeta* cached = dispatcher.getAudioUnits().getCachedMeta(*hosted->getAuMeta());
  return cached ? cached->ioConfigList.get() : nullptr;
}

// Back to whoever asked for the module, who sends the same command again with the answer.
void askUser(Dispatcher& dispatcher, ModelEditCommand* command, uint32_t question, Object* choices) {
  command->setArg3(choices);
  command->setFlags((command->getFlags() & kMecNoAutoConnect) | question);
  dispatcher.reply(command, command->getEventType());
}

bool createModuleCheckAuNeedsIoConfig(Dispatcher& dispatcher, const GenericAuModule& prototype) {
  const AudioUnitMeta& unit = *prototype.getAuMeta();
  if (!choosesBusses(dispatcher, prototype) || skipIoCheckingForAu(unit.component)) return false;
  const AudioUnitMeta* cached = dispatcher.getAudioUnits().getCachedMeta(unit);
  return !cached || cached->version < unit.version;
}

// Lays out the ports of a new module. False: the user has to choose first.
bool setIoConfig(Dispatcher& dispatcher, StandardModule* module, ModelEditCommand* command) {
  if (!choosesBusses(dispatcher, *module)) return true;
  Object* config = command->getFlags() & kMecIoConfigChosen ? command->getArg3() : nullptr;
  if (!config && !module->ioConfig) {  // a module from a file may have its own
    const ArrayList* configs = ioConfigsOf(dispatcher, *module);
    if (configs && configs->size() > 1) {
      askUser(dispatcher, command, kMecIoConfigList, const_cast<ArrayList*>(configs)->clone());
      return false;
    }
    config = configs ? configs->get(0) : nullptr;
  }
  if (!dynamic_cast<ModuleIoConfig*>(config)) return true;
  module->ioConfig = config->clone();
  module->fileWasLoaded();  // with its own description, as a module of a project that has one
  return true;
}

// With as many presets as the stack has, and the same one current.
void prepAndAddModule(Dispatcher& dispatcher, StandardModule* module, ModelEditCommand* command) {
  const auto* presets = dynamic_cast<ArrayList*>(command->getArg2());
  const auto number = [presets](size_t i, int otherwise) {
    return unsigned(std::max(integerOr(presets ? presets->get(i) : nullptr, otherwise), otherwise));
  };
  module->setCurrPreset(0);
  module->setMinNumPresets(number(0, 1));
  module->setCurrPreset(std::min(number(1, 0), module->numPresets() - 1));
  sendToEngine(dispatcher, module, command);
}

void addNewModule(Dispatcher& dispatcher, StandardModule* module, ModelEditCommand* command) {
  if (!setIoConfig(dispatcher, module, command)) return module->removeFromDomain();
  prepAndAddModule(dispatcher, module, command);
}

void createModule(Dispatcher& dispatcher, ModelEditCommand* command) {
  const auto* hosted =
      dynamic_cast<GenericAuModule*>(dispatcher.getLibrary().getProtoModByRef(text(command->getItemName())));
  if (hosted && command->getFlags() & kMecIoConfigsLoaded) {
    auto* chosen = dynamic_cast<ArrayList*>(command->getArg3());
    dispatcher.getAudioUnits().cacheIoConfigList(*hosted->getAuMeta(), cloneOf(chosen));
  } else if (hosted && !(command->getFlags() & kMecIoConfigChosen) &&
             createModuleCheckAuNeedsIoConfig(dispatcher, *hosted)) {
    auto* unit = cloneOf(hosted->getAuMeta());
    unit->ioConfigList = dispatcher.getAudioUnits().buildIoConfigList(dispatcher.mm(), *unit);
    return askUser(dispatcher, command, kMecChooseIoConfig, unit);
  }
  const NewScope scope(dispatcher, command->getParentEid().scope);
  StandardModule* module = dispatcher.getLibrary().newModule(text(command->getItemName()));
  if (!module) return;
  appendToName(module, command->getArg());
  addNewModule(dispatcher, module, command);
}

// A module from a file leaves its old connections behind, and a new one (autoconnect) what it moved in the old stack.
StandardModule* readFor(Dispatcher& dispatcher, ModelEditCommand* command, bool autoconnect) {
  StandardModule* module = readModule(dispatcher, std::string(text(command->getItemName())));
  if (!module) return nullptr;
  const unsigned oldScope = module->getEntityId().scope;
  moveToScope(module, command->getParentEid().scope);
  dispatcher.getDirectory().freeScope(oldScope);
  module->clearPortRefsForAllPresets();
  module->setIsAutoRouted(false);
  using quarlo_module::kModTargetModule;
  if (autoconnect && module->getModuleMeta()->getParamMetaForParamId(kModTargetModule))
    for (unsigned n = 0; n < module->numPresets(); ++n) module->setParamByIdForPreset(kModTargetModule, 0, n, 0);
  module->setNeedsAutoconnect(autoconnect);
  return module;
}

void importModule(Dispatcher& dispatcher, ModelEditCommand* command) {
  StandardModule* module = readFor(dispatcher, command, true);
  if (!module) return;
  command->setIndex(quarlo_module::kWhereItBelongs);
  command->setFlags(0);
  command->setRefNum(0);
  prepAndAddModule(dispatcher, module, command);
}

void loadModuleFromPresetFile(Dispatcher& dispatcher, ModelEditCommand* command) {
  StandardModule* module = readFor(dispatcher, command, true);
  if (!module) {
    return dispatcher.error("Dispatch, could not load module from: %s\n",
                            std::string(text(command->getItemName())).c_str());
  }
  appendToName(module, command->getArg3());
  addNewModule(dispatcher, module, command);
}

// To the module that takes its settings over.
void loadModuleSettings(Dispatcher& dispatcher, ModelEditCommand* command) {
  StandardModule* module = readFor(dispatcher, command, false);
  if (!module) return;
  module->removeFromDomain();
  command->setEntity(module);
  command->setTargetEid(command->getParentEid());
  dispatcher.sendCommand(command);
}

// Settings that lie elsewhere are written into the library, as if their module were here: songs may play the sounds of
// those that they replace. Who asked hears of it as of an export.
void exportStoredModule(Dispatcher& dispatcher, ModelEditCommand* command) {
  const Ref<StandardModule> module = readModule(dispatcher, std::string(text(command->getArg())));
  const bool stored = module && module->olh_exportModule(&dispatcher, std::string(text(command->getItemName())), false);
  if (module) {
    const unsigned scope = module->getEntityId().scope;
    module->removeFromDomain();
    dispatcher.getDirectory().freeScope(scope);
  }
  dispatcher.reply(command, stored ? kOlExportModuleDone : kOlExportModule);
}

// The windows ask for the hosted units when somebody opens their folder.
void buildAndSendAuProtoChunks(Dispatcher& dispatcher, Event* request) {
  const bool synths = request->getEventType() == kGetAuSynths;
  const auto* command = dynamic_cast<Command*>(request);
  const auto* message = dynamic_cast<Message*>(request);
  const entityId asker = command ? command->getSourceEid() : message ? message->getSourceEid() : entityId();
  const ArrayList* chunks = dispatcher.getLibrary().getAuProtoChunks(
      dispatcher.mm(), synths ? ModuleLibrary::kAudioUnitSynth : ModuleLibrary::kAudioUnitFx);
  for (size_t i = 0; i < chunks->size(); ++i)
    dispatcher.sendMessage(PropertyChangedMessage::newMsg(dispatcher.mm(), dispatcher.getEntityId(), asker,
                                                          synths ? kAuSynthChunk : kAuEffectChunk, nullptr,
                                                          chunks->get(i)));
}

void enableCustomIoConfigs(Dispatcher& dispatcher, Event*) { dispatcher.customIoConfigs = true; }

}  // namespace

std::span<const Route> moduleRoutes() {
  static constexpr Route kRoutes[] = {
      route<ModelEditCommand, createModule>(kCreateModule),
      route<ModelEditCommand, exportStoredModule>(kExportModule),
      route<ModelEditCommand, importModule>(kImportModule),
      route<ModelEditCommand, loadModuleFromPresetFile>(kLoadModule),
      route<ModelEditCommand, loadModuleSettings>(kLoadModuleSettings),
      route<Event, buildAndSendAuProtoChunks>(kGetAuSynths),
      route<Event, buildAndSendAuProtoChunks>(kGetAuEffects),
      route<Event, enableCustomIoConfigs>(kEnableCustomIoConfigs),
  };
  return kRoutes;
}

}  // namespace quarlo_model
