// What a module answers and tells, seen from an entity that sends it commands and listens.
#include <gtest/gtest.h>

#include "model/rack/module/module_type.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

// Has one parameter for each case the tests need: a range of 0 to 10, a switch, a level that
// starts between its ends, and a list that begins with 16 items.
class Knobs final : public ModuleType<Knobs> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tknb"), "Knobs", "Knobs", "Knobs", "Test_Knobs"};
  enum Param : unsigned { kTen = 1, kSwitch, kLevel, kSteps };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {
                                          intParam(kTen, "Ten", kPfAssignable, 0, 10, 0),
                                          intParam(kSwitch, "Switch", kPfAssignable, 0, 1, 0),
                                          floatParam(kLevel, "Level", kPfAssignable, 0, 1, 0.2f),
                                          floatParam(kSteps, "Steps", kPfList, 0, 1, 0, 16),
                                      });
  static constexpr std::array<PortDecl, 0> kPorts{};
};

// Stands for the entity at the other end: it keeps the arrays of changes it is sent, so that tests
// can look into them after the call that sent them.
class Listener : public Class<Listener, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("tlis"), "Listener", "Listener"};
  void handleEvent(Event* event) override {
    if (auto* message = dynamic_cast<PropertyChangedMessage*>(event)) {
      // Only values that are arrays count as batches, while the counter below takes in messages
      // with other values too.
      if (auto* batch = dynamic_cast<ParamValueArray*>(message->value.get())) batches.push_back(batch);
      ++properties;
    }
    if (auto* message = dynamic_cast<ParamChangedMessage*>(event)) lastParam = message->value;
  }
  std::vector<Ref<ParamValueArray>> batches;
  int properties = 0;
  ParamValue lastParam;
};

class ModuleEvents : public DomainFixture {
 protected:
  ModuleEvents() {
    // Being static, the type's description is created once for the whole process, not again for
    // each test.
    static const ModuleMeta* meta = Knobs::createModuleMeta();
    EXPECT_TRUE(meta);
    module = Knobs::newModule(mm());
    listener = Listener::make(mm());
    listener->init(0, kPointerEntity);
    domain->setLogLevel(kLogPanic);
  }
  ~ModuleEvents() override {
    // Assignments are shut down while the module is still in the domain. The references are
    // cleared last, since the calls before go through them.
    module->shutdownAllParamMidiOscAssign();
    module->removeFromDomain();
    listener->removeFromDomain();
    module = nullptr;
    listener = nullptr;
  }
  entityId me() const { return listener->getEntityId(); }
  entityId it() const { return module->getEntityId(); }

  Ref<Knobs> module;
  Ref<Listener> listener;
};

TEST_F(ModuleEvents, OneRecordForEachItemHoweverOftenItChanges) {
  for (int i = 1; i <= 3; ++i)
    domain->sendEvent(ParamChangeCommand::newSetParamCmd(mm(), me(), it(), Knobs::kTen, 0, i, 70 + i), it().domain);
  module->notifyChangedParams();
  EXPECT_TRUE(listener->batches.empty()) << "nobody listens yet: the changes are kept";

  domain->subscribeToPropertyChange(me(), it(), kPropChangedParams);
  module->notifyChangedParams();
  ASSERT_EQ(listener->batches.size(), 1u);
  // A record takes four places: parameter id, item index, value and reference number. The three
  // commands carry the values 1 to 3 and the numbers 71 to 73, and only the last pair is left.
  ASSERT_EQ(listener->batches[0]->size(), 4u);
  EXPECT_EQ(listener->batches[0]->get(2).asInt(), 3);
  EXPECT_EQ(listener->batches[0]->get(3).asInt(), 73);
  // Nothing changed since the last call, so no further batch may come, not even an empty one.
  module->notifyChangedParams();
  EXPECT_EQ(listener->batches.size(), 1u);
}

TEST_F(ModuleEvents, ChangesGoOutInBatchesOfAThousandAndNeverPileUp) {
  // Makes 3003 changes to 1001 different items, and the list grows from its 16 items on the way.
  // One record for each item makes 1001 records: 1000 of them fill the first batch with 4000
  // values, and item 1000 is left for the second.
  for (int round = 0; round < 3; ++round)
    for (unsigned step = 0; step < 1001; ++step) module->setFloatParamById(Knobs::kSteps, step, float(round));
  domain->subscribeToPropertyChange(me(), it(), kPropChangedParams);
  module->notifyChangedParams();
  ASSERT_EQ(listener->batches.size(), 2u);
  EXPECT_EQ(listener->batches[0]->size(), 4000u);
  ASSERT_EQ(listener->batches[1]->size(), 4u);
  EXPECT_EQ(listener->batches[1]->get(1).asInt(), 1000);
  // The last round's 2 lies above the declared maximum of 1, so this setter does not limit what it
  // is given.
  EXPECT_FLOAT_EQ(listener->batches[1]->get(2).asFloat(), 2);
}

TEST_F(ModuleEvents, ItemsThatThePresetBeforeLackedAreTold) {
  // Preset 1 is taken while the list still has 16 items. Only then does preset 0 grow to 20.
  module->snapshotPreset(1);
  module->setCurrPreset(0);
  // Zero is the initial value as well, so these items cannot be noticed by their value, only by
  // their absence from the other preset.
  module->setFloatParamById(Knobs::kSteps, 19, 0.f);
  domain->subscribeToPropertyChange(me(), it(), kPropChangedParams);
  module->setCurrPreset(1);
  module->notifyChangedParams();
  // Drops what was told up to and including the change to preset 1. Only the way back counts.
  listener->batches.clear();
  module->setCurrPreset(0);
  module->notifyChangedParams();
  std::vector<int> steps;
  for (const ParamValueArray* batch : listener->batches)
    for (unsigned i = 0; i < batch->size(); i += 4)
      if (batch->get(i).asInt() == Knobs::kSteps) steps.push_back(batch->get(i + 1).asInt());
  // Items 0 to 15 are the same in both presets and are not told again.
  EXPECT_EQ(steps, (std::vector{16, 17, 18, 19}));
}

TEST_F(ModuleEvents, LearnsControllersNotesAndAddresses) {
  const auto play = [&](Event* event) {
    domain->getNotificationManager().notifyEventLocal(event, domain->getEntityId());
  };
  // Knobs::kSwitch is only used as a number here: it is 2, like the first number of the events
  // played below.
  module->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), Knobs::kSwitch, 7, 0.f), Knobs::kTen, 0);
  // The controller's value is spread over the range of the parameter: 64 / 127 of 10 is about
  // 5.04, which becomes 5.
  play(MidiEvent::newCcEvent(mm(), 2, 7, 64 / 127.f));
  EXPECT_EQ(module->getIntParamById(Knobs::kTen), 5);
  module->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), Knobs::kSwitch, 8, 0.f), Knobs::kTen, 0);
  // If controller 7 were still assigned, its full value would take the parameter to 10.
  play(MidiEvent::newCcEvent(mm(), 2, 7, 1));
  EXPECT_EQ(module->getIntParamById(Knobs::kTen), 5) << "the former controller lets go";

  module->learnMidiAssignForParam(MidiEvent::newNoteOnEvent(mm(), 0, 60, 1), Knobs::kSwitch, 0);
  // One note may drive two parameters. A value standing at one end goes to the other, so the
  // switch turns from 0 to 1 and back, while the level's 0.2 lies between the ends and goes to 0.
  module->learnMidiAssignForParam(MidiEvent::newNoteOnEvent(mm(), 0, 60, 1), Knobs::kLevel, 0);
  play(MidiEvent::newNoteOnEvent(mm(), 0, 60, 1));
  EXPECT_EQ(module->getIntParamById(Knobs::kSwitch), 1);
  EXPECT_FLOAT_EQ(module->getFloatParamById(Knobs::kLevel), 0);  // the nearer end
  play(MidiEvent::newNoteOnEvent(mm(), 0, 60, 1));
  EXPECT_EQ(module->getIntParamById(Knobs::kSwitch), 0);

  OscEvent* fader = OscEvent::newOscEvent(mm(), "/fader", 0.f);
  module->learnOscAssignForParam(fader, Knobs::kSteps, 12);
  ParamValueArray* values = ParamValueArray::newArray(mm());
  // The values are laid on the learned item and those after it: item 12 gets 0.1 and item 15 gets
  // 0.4. All eight would run on to item 19, past the 16 items the list has by declaration.
  for (int i = 1; i <= 8; ++i) values->add(i / 10.f);
  play(OscEvent::newOscEvent(mm(), String::newFromCString(mm(), "/fader"), values));
  EXPECT_FLOAT_EQ(module->getFloatParamById(Knobs::kSteps, 11), 0);
  EXPECT_FLOAT_EQ(module->getFloatParamById(Knobs::kSteps, 15), 0.4f);
  play(OscEvent::newOscEvent(mm(), "/fader", 1e30f));
  EXPECT_FLOAT_EQ(module->getFloatParamById(Knobs::kSteps, 12), 1) << "no peer moves a value out of its range";
  for (unsigned step = 16; step < 32; ++step) module->setFloatParamById(Knobs::kSteps, step, 0);  // a longer sequence
  // Of these three, only item 20 exists. Index 32 is one past the end of the lengthened list, and
  // kTen has no second item.
  module->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), Knobs::kSwitch, 9, 0.f), Knobs::kSteps, 20);
  module->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), Knobs::kSwitch, 9, 0.f), Knobs::kSteps, 32);
  module->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), Knobs::kSwitch, 9, 0.f), Knobs::kTen, 1);
  play(MidiEvent::newCcEvent(mm(), 2, 9, 1));
  EXPECT_FLOAT_EQ(module->getFloatParamById(Knobs::kSteps, 20), 1);
  // An assignment beyond the end must not make the list longer, and one to index 1 must not move
  // the parameter's only item.
  EXPECT_EQ(module->currPreset()->getNumItems(Knobs::kSteps), 32u);
  EXPECT_EQ(module->getIntParamById(Knobs::kTen), 5);
  module->unlearnOscAssignForParam(Knobs::kSteps, 12);
  play(OscEvent::newOscEvent(mm(), "/fader", 0.5f));
  // The item keeps the 1 it had, as the 0.5 no longer reaches it.
  EXPECT_FLOAT_EQ(module->getFloatParamById(Knobs::kSteps, 12), 1);
}

TEST_F(ModuleEvents, AutomaticEvolutionBeginsWithEveryBar) {
  const auto set = [&](int value) {
    module->setProperty(kPropAutoEvolveEnabled, 0, Integer::newInteger(mm(), value), nullptr);
  };
  const auto amount = [&] {
    return Integer::cast(module->getProperty(kPropAutoEvolveAmounts + 1, 0, nullptr))->getIntValue();
  };
  set(1);
  EXPECT_EQ(amount(), 100);
  // An amount that was set survives switching off and on again. Otherwise the second switching on
  // would bring back the 100.
  module->setProperty(kPropAutoEvolveAmounts + 1, 0, Integer::newInteger(mm(), 4), nullptr);
  set(0);
  set(1);
  EXPECT_EQ(amount(), 4);
}

}  // namespace
}  // namespace quarlo_model
