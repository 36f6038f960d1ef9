// Modules are made from the library's prototypes, and read from files.
#include "model/dispatcher/document_reader.h"
#include "model/dispatcher/entity_handover.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

std::string_view text(const Object* o) {
  const auto* string = dynamic_cast<const String*>(o);
  return string ? string->view() : std::string_view();
}

void appendToName(StandardModule* module, const Object* suffix) {
  if (!text(suffix).empty())
    module->name = String::newFromCString(module->mm(), module->nameText() + std::string(text(suffix)));
}

// With as many presets as the stack has, and the same one current.
void addNewModule(Dispatcher& dispatcher, StandardModule* module, ModelEditCommand* command) {
  const auto* presets = dynamic_cast<ArrayList*>(command->getArg2());
  const auto number = [presets](size_t i, int otherwise) {
    const auto* integer = presets ? presets->get<Integer>(i) : nullptr;
    return unsigned(std::max(integer ? integer->getIntValue() : otherwise, otherwise));
  };
  module->setCurrPreset(0);
  module->setMinNumPresets(number(0, 1));
  module->setCurrPreset(std::min(number(1, 0), module->numPresets() - 1));
  sendToEngine(dispatcher, module, command);
}

void createModule(Dispatcher& dispatcher, ModelEditCommand* command) {
  const NewScope scope(dispatcher, command->getParentEid().scope);
  StandardModule* module = dispatcher.getLibrary().newModule(text(command->getItemName()));
  if (!module) return;
  appendToName(module, command->getArg());
  addNewModule(dispatcher, module, command);
}

// A module from a file leaves its old connections behind.
StandardModule* readFor(Dispatcher& dispatcher, ModelEditCommand* command, bool autoconnect) {
  StandardModule* module = readModule(dispatcher, std::string(text(command->getItemName())));
  if (!module) return nullptr;
  const unsigned oldScope = module->getEntityId().scope;
  moveToScope(module, command->getParentEid().scope);
  dispatcher.getDirectory().freeScope(oldScope);
  module->clearPortRefsForAllPresets();
  module->setNeedsAutoconnect(autoconnect);
  return module;
}

void importModule(Dispatcher& dispatcher, ModelEditCommand* command) {
  StandardModule* module = readFor(dispatcher, command, true);
  if (!module) return;
  command->setIndex(-1);
  command->setFlags(0);
  command->setRefNum(0);
  addNewModule(dispatcher, module, command);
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

}  // namespace

std::span<const Route> moduleRoutes() {
  static constexpr Route kRoutes[] = {
      route<ModelEditCommand, createModule>(kCreateModule),
      route<ModelEditCommand, importModule>(kImportModule),
      route<ModelEditCommand, loadModuleFromPresetFile>(kLoadModule),
      route<ModelEditCommand, loadModuleSettings>(kLoadModuleSettings),
  };
  return kRoutes;
}

}  // namespace quarlo_model
