/*
 * Duplicates a stack by command and compares the connections of the copy with those of the
 * original. The helpers run the command and translate module ids into places within a stack,
 * because a copy's modules can only be matched by position. One test covers connections and a
 * modulation inside the stack, one the path that is left when an effect is deleted, and one an
 * input fed from another stack. Commands go through send(), while direct changes to modules are
 * made within the engine's domain.
 */
#include "support/application_fixture.h"

namespace quarlo_model {
namespace {

using quarlo_event::ModelEditCommand;

class DuplicatedStack : public ApplicationFixture {
 protected:
  // The new module goes right after the input, so it is found at place 1 and modules added earlier
  // move one place on.
  StandardModule* addModule(const char* refString) {
    Group* stack = session()->getGroup(1);
    send(createCommand(refString, kAfterInput));
    return stack->getModule(1);
  }
  void duplicate() {
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(),
                                                    session()->getGroup(1)->getEntityId(), 0);
    });
  }
  // Zero and negative ids come back unchanged. A positive id that is not in this stack gives -100,
  // which no place can equal, so a copy still pointing into the original stands out.
  static int placeIn(const Group* stack, int moduleId) {
    for (unsigned i = 0; moduleId > 0 && i < stack->getNumModules(); ++i)
      if (int(stack->getModule(i)->getModuleId()) == moduleId) return int(i);
    return moduleId > 0 ? -100 : moduleId;
  }
  // Writes each reference as place.parameter>place.port, in the order of modules and their
  // presets. A module at place 1 whose parameter 83 leads to port 84 of the module at place 2
  // would give "1.83>2.84 ".
  static std::string wiring(const Group* stack) {
    std::string text;
    for (unsigned i = 0; i < stack->getNumModules(); ++i) {
      const StandardModule* module = stack->getModule(i);
      for (unsigned n = 0; n < module->numPresets(); ++n)
        for (const Ref<Object>& item : *module->getModuleMeta()->getParamMetaList()) {
          const auto* meta = as<const ParamMeta>(item.get());
          if (meta->type != kPortRefListParam) continue;
          for (const ParamValue value : *module->getPreset(n)->getParamValueArrayById(meta->paramId)) {
            const PortRef ref = value.asPortRef();
            text += std::to_string(i) + "." + std::to_string(meta->paramId) + ">" +
                    std::to_string(placeIn(stack, ref.moduleId)) + "." + std::to_string(ref.portId) + " ";
          }
        }
    }
    return text;
  }
};

// Every connection within a stack leads to the same place in its copy, in each preset, and so does a modulation.
TEST_F(DuplicatedStack, IsWiredWithinItself) {
  constexpr unsigned kModulatedModule = 120;
  app->createSession("Song");
  run();
  const StandardModule* notes = addModule("Qz05_MonoNote");
  StandardModule* control = addModule("Qz05_CtlSeq");
  {
    const quarlo_base::DomainScope scope(app->getEngine());
    control->setIntParamById(kModulatedModule, int(notes->getModuleId()));
    session()->getGroup(1)->snapshotPreset();
  }
  duplicate();
  ASSERT_EQ(session()->getNumGroups(), 3u);
  const Group *original = session()->getGroup(1), *copy = session()->getGroup(2);
  // Two empty texts would be equal too, so the original must have at least one connection.
  EXPECT_NE(wiring(original).find(">"), std::string::npos);
  EXPECT_EQ(wiring(copy), wiring(original));
  // The modulation is an integer parameter, which wiring() passes over. The note module was added
  // first and pushed to place 2 by the second one.
  EXPECT_EQ(placeIn(copy, copy->getModule(1)->getIntParamById(kModulatedModule)), 2);
}

TEST_F(DuplicatedStack, IsHeardOnWithoutAnEffect) {
  app->createSession("Song");
  run();
  for (const char* type : {"Qz05_MidiFilter", "Qz05_AudioPlayer"}) send(createCommand(type, kBeforeOutput));
  duplicate();
  ASSERT_EQ(session()->getNumGroups(), 3u);
  for (const size_t stack : {1, 2}) {
    const Group* group = session()->getGroup(stack);
    const Port* keys = group->getGroupInModule()->getPort(kMidiPort, kOutputPort, 0);
    // Counting from the output, the player is one place before it and the filter two.
    const size_t output = group->getNumModules() - 1;
    const Port* synth = group->getModule(output - 1)->getPort(kMidiPort, kInputPort, 0);
    EXPECT_FALSE(keys->isConnectedTo(synth));
    send(deleteCommand(group->getModule(output - 2)));
    EXPECT_TRUE(keys->isConnectedTo(synth)) << stack;
  }
}

TEST_F(DuplicatedStack, HearsTheOtherStackInAllItsPresets) {
  app->createSession("Song");
  run();
  StandardModule* synth = addModule("Qz05_AudioPlayer");
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newCreateGroupCmd(mm, String::newFromCString(mm, "Notes"), ui(), dispatcher(),
                                               session()->getEntityId(), -1, kStandardStack, 0);
  });
  send(createCommand("Qz05_MonoNote", kAfterInput, 2));
  Group* other = session()->getGroup(2);
  const Port* notes = other->getModule(1)->getPort(kMidiPort, kOutputPort, 0);
  inEngine([&] {
    // Gives the other stack a second preset, so that the loop at the end has two to switch
    // between.
    other->snapshotPreset();
    synth->addPortRefParam(synth->getPort(kMidiPort, kInputPort, 0)->getPortMeta()->paramId, notes->getPortRef());
    synth->updateConnections();
  });
  duplicate();
  ASSERT_EQ(session()->getNumGroups(), 4u);
  const Port* copy = session()->getGroup(3)->getModule(1)->getPort(kMidiPort, kInputPort, 0);
  // Goes to the second preset and back, as a connection could also be lost on the return.
  for (const unsigned preset : {0, 1, 0}) {
    inEngine([&] { other->setPreset(preset); });
    EXPECT_TRUE(notes->isConnectedTo(copy)) << preset;
  }
}

}  // namespace
}  // namespace quarlo_model
