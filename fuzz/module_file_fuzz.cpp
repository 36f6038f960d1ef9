// A module's file, of any type: it is added to a stack, given to that module again as its settings, and played.
#include "program.h"
#include "text_damage.h"

using namespace quarlo_model;
using quarlo_event::ModelEditCommand;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Program& program = Program::forNextInput();
  const std::string path = Program::fileWith("Song.kmod", data, size);
  if (!program.session()) program.createProject();
  const StandardModule* module = program.addModuleBy([&](MemoryManager* mm, entityId stack) {
    return ModelEditCommand::newLoadModuleCmd(mm, String::newFromCString(mm, path), program.ui(), program.dispatcher(),
                                              stack, 0);
  });
  if (!module) return 0;
  program.send([&](MemoryManager* mm) {
    return ModelEditCommand::newLoadModuleSettingsCmd(mm, String::newFromCString(mm, path), program.ui(),
                                                      program.dispatcher(), module->getEntityId());
  });
  Dice dice(data, size);
  program.play(dice);
  program.edit(dice);
  program.closeProject();
  return 0;
}
