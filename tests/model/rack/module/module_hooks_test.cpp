// What a type can rely on when it overrides the base, or leaves things to it.
#include "model/rack/module/module_type.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/param_change.h"
#include "support/sound_fixture.h"

namespace quarlo_model {
namespace {

// Keeps some of its values outside presets, as samplers do, and writes down what its hooks are told.
class ZoneKeeper final : public ModuleType<ZoneKeeper> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tzon"), "ZoneKeeper", "ZoneKeeper"}, "Zones", "Test_ZoneKeeper"};
  enum Param : unsigned { kLevel = 3, kVoices = 4, kZoneLevel = 5, kCvIn = 83, kCvOut = 84 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kLevel, "Level", kPfAssignable, 0, 1, 0.5f), portParam(kCvIn, "In", 0, kPfSingleConnection),
              portParam(kCvOut, "Out", 0), intParam(kVoices, "Voices", kPfNoPreset, 1, 16, 4),
              floatParam(kZoneLevel, "Zone Level", kPfNoPreset | kPfAssignable, 0, 1, 0, 2)});
  static constexpr PortDecl kPorts[] = {{"In", kCvPort, kInputPort, 0, kCvIn},
                                        {"Out", kCvPort, kOutputPort, 0, kCvOut}};

  // The declaration says two items, but there are five zones. Callers that check an index against
  // this count can reach all five.
  unsigned numParamItems(unsigned id) const override {
    return id == kZoneLevel ? unsigned(zones.size()) : ModuleType::numParamItems(id);
  }
  ParamValue getParamById(unsigned id, unsigned index = 0) const override {
    return id == kVoices ? ParamValue(voices) : ModuleType::getParamById(id, index);
  }
  // Stores the value in the module itself and then calls the base, so that its part of the work is
  // still done. at() throws if the index is not one of the five zones.
  void setParamById(unsigned id, unsigned index, ParamValue value, SetOptions options) override {
    if (id == kVoices) voices = value.asInt();
    if (id == kZoneLevel) zones.at(index) = value.asFloat();
    ModuleType::setParamById(id, index, value, options);
  }
  void setParamChanged(unsigned id, int index, ParamValue value, int64_t refNum) override {
    changed += std::to_string(id) + "." + std::to_string(index) + " ";
    ModuleType::setParamChanged(id, index, value, refNum);
  }
  // Notes the number of connections before and after each step. A first connection reads "+01",
  // and taking it away again reads "-10".
  void portWillBeConnected(Port* own, Port*) override { told += "+" + count(own); }
  void portWasConnected(Port* own, Port* other) override {
    ModuleType::portWasConnected(own, other);
    told += count(own);
  }
  void portWillBeDisconnected(Port* own, Port*) override { told += "-" + count(own); }
  void portWasDisconnected(Port* own, Port*) override { told += count(own); }
  void handleScheduledEvent(Event* event) override { told += std::to_string(event->getEventType()) + " "; }
  // Called from within autoEvolveCheckFlags, so frameInPass already has the frame being checked.
  void evolve(int, unsigned) override { evolvedAt.push_back(frameInPass); }

  // Sends its level out as a constant signal and keeps the first frame of its input, which is how
  // tests see who is connected. The counters are brought up to date once for each call, the flags
  // are checked for each frame.
  void render(RenderContext* context) override {
    std::fill_n(cvOf(context, kCvOut), context->controlFrames, floatValue(kLevel));
    // A call may have no control frames, and then there is no first one to read.
    if (context->controlFrames) heard = cvOf(context, kCvIn)[0];
    autoEvolveCheckCounters(*context);
    for (unsigned i = 0; i < context->controlFrames; ++i) {
      // A split pass is rendered in parts. Adding the offset gives the place in the whole pass,
      // which can be compared with that of an undivided one.
      frameInPass = context->controlFrameOffset + i;
      autoEvolveCheckFlags(*context, i);
    }
  }
  static std::string count(const Port* port) { return std::to_string(port->getNumConnectedPorts()); }

  int voices = 4;
  std::array<float, 5> zones{};
  std::string changed, told;
  float heard = 0;
  unsigned frameInPass = 0;
  std::vector<unsigned> evolvedAt;
};

class ModuleHooks : public SoundFixture {
 protected:
  // As the musician does it, at the output's end.
  void wire(ZoneKeeper* from, ZoneKeeper* to, unsigned how = kAddPortRef) {
    // The event names the module as both sender and receiver and is handed over directly, so the
    // connection is in place when wire() returns, without a pass.
    const entityId it = from->getEntityId();
    from->handleEvent(ParamChangeCommand::newParamChangeCmd(mm(), how, it, it, ZoneKeeper::kCvOut, 0,
                                                            to->portOf(ZoneKeeper::kCvIn)->getPortRef(), 1));
  }
  void turn(unsigned controller, float value) {
    domain->getNotificationManager().notifyEventLocal(MidiEvent::newCcEvent(mm(), 0, controller, value),
                                                      domain->getEntityId());
  }
  ZoneKeeper* zones = add<ZoneKeeper>();
};

TEST_F(ModuleHooks, ASingleInputLetsGoOfItsFormerSourceAtOnce) {
  ZoneKeeper *second = add<ZoneKeeper>(), *target = add<ZoneKeeper>();
  second->setFloatParamById(ZoneKeeper::kLevel, 0.25f);
  wire(zones, target);
  wire(second, target);
  pass();
  // The second source sends 0.25. The first alone would give 0.5, and both added up 0.75.
  EXPECT_EQ(target->heard, 0.25f);
  EXPECT_FALSE(zones->isConnected(ZoneKeeper::kCvOut));
}

TEST_F(ModuleHooks, BothEndsHearOfAConnectionAndTellTheirLists) {
  ZoneKeeper* target = add<ZoneKeeper>();
  // Forgets what was noted while the module was being set up.
  zones->changed.clear();
  wire(zones, target);
  EXPECT_EQ(zones->changed, "84.0 ");
  wire(zones, target, kRemovePortRef);
  // Each end is asked for its own port's count, and both go from 0 to 1 and back.
  EXPECT_EQ(zones->told, "+01-10");
  EXPECT_EQ(target->told, "+01-10");
}

TEST_F(ModuleHooks, ValuesOutsidePresetsAreLoadedResetAndTold) {
  ZoneKeeper* other = add<ZoneKeeper>();
  other->voices = 9;
  zones->loadModuleSettings(other);
  EXPECT_EQ(zones->voices, 9);

  const auto* all = dynamic_cast<ParamValueArray*>(zones->olh_getAllParamsChangedMsg(domain.get())->value.get());
  std::string told;
  // Records have four places and begin with the parameter's id, so every fourth value is read.
  // Besides one inherited from the base, the level and the voices appear, but neither the ports
  // nor kZoneLevel.
  for (size_t i = 0; i < all->size(); i += 4) told += std::to_string(all->get(i).asInt()) + " ";
  EXPECT_EQ(told, "109 3 4 ") << "the type tells of its zones itself";

  zones->setAllParamsToDefault();
  EXPECT_EQ(zones->voices, 4);
}

TEST_F(ModuleHooks, LearnedControllersReachAndFollowItemsOutsidePresets) {
  zones->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), 0, 20, 0), ZoneKeeper::kZoneLevel, 1);
  // Item 4 exists only by the count that numParamItems gives, as the declaration ends at item 1.
  zones->learnMidiAssignForParam(MidiEvent::newCcEvent(mm(), 0, 21, 0), ZoneKeeper::kZoneLevel, 4);
  turn(21, 1);
  EXPECT_EQ(zones->zones, (std::array<float, 5>{0, 0, 0, 0, 1}));

  zones->zones = {};
  // An answer of -1 drops an assignment, others move it. Item 1 loses its controller and item 4
  // becomes item 3, so controller 20 does nothing below and controller 21 reaches zone 3.
  zones->renumberAssignments(ZoneKeeper::kZoneLevel, [](unsigned i) { return i == 1 ? -1 : int(i) - 1; });
  turn(20, 1);
  turn(21, 1);
  EXPECT_EQ(zones->zones, (std::array<float, 5>{0, 0, 0, 1, 0}));
}

TEST_F(ModuleHooks, EmptyPlacesInAFileBecomeCopiesOfTheFirstPreset) {
  zones->setFloatParamById(ZoneKeeper::kLevel, 0.9f);
  // Going straight to preset 3 leaves places 1 and 2 without values of their own. After reading
  // they have the 0.9 of the first preset, not the 0.1 of the current one.
  zones->setCurrPreset(3);
  zones->setFloatParamById(ZoneKeeper::kLevel, 0.1f);
  const Ref<ZoneKeeper> read = fromFile(zones);
  for (int time = 0; time < 2; ++time) {  // told twice, it loses nothing
    std::vector<float> levels;
    for (unsigned n = 0; n < read->numPresets(); ++n)
      levels.push_back(read->getParamByIdForPreset(ZoneKeeper::kLevel, 0, n).asFloat());
    EXPECT_EQ(levels, (std::vector{0.9f, 0.9f, 0.9f, 0.1f}));
    read->fileWasLoaded();
  }
  read->removeFromDomain();
}

TEST_F(ModuleHooks, FilesHaveTheTwoPresetsOfInitialValues) {
  quarlo_base::BinaryObjectOutputStream out;
  out.writeObject(zones);
  const std::string bytes(out.bytes().begin(), out.bytes().end());
  int named = 0;
  // The search goes on one byte after each hit, so it ends at the last one and counts each once.
  for (size_t at = 0; (at = bytes.find(ZoneKeeper::kClass.refString, at)) != bytes.npos; ++at) ++named;
  EXPECT_EQ(named, 4) << "by the module, its one preset, and those two";
}

TEST_F(ModuleHooks, AFirstMoveIsRecordedAlthoughTheModelWasHeld) {
  pass();
  context->rtaRecState = kRtaRecording;
  // While the memory manager is held, the move cannot add a track, as the check below shows. It
  // has to be kept until the hold has ended and a pass can record it.
  mm()->hold();
  zones->handleMidiCcAssign(ZoneKeeper::kLevel, 0, 1);
  EXPECT_FALSE(zones->currPreset()->hasRtaTracks());
  mm()->endHold();
  pass();
  EXPECT_TRUE(zones->currPreset()->getRtaTrack(ZoneKeeper::kLevel, 0));
}

TEST_F(ModuleHooks, PropertiesOfModulesAnswerThroughEntity) {
  Entity* entity = zones;
  entity->setIntProperty(kPropModuleSize, 3);
  EXPECT_EQ(Integer::cast(entity->getProperty(kPropModuleSize, 0, nullptr))->getIntValue(), 3);
}

TEST_F(ModuleHooks, ScheduledEventsComeOnceAtTheirFrame) {
  zones->allocEventBuffers(context);
  // Two events share frame 5 and must come in the order they were scheduled, although a later one
  // is due before them at frame 3. The fourth lies beyond the frames processed and stays away.
  for (const auto& [type, frame] : {std::pair(1u, 5u), {2u, 3u}, {3u, 5u}, {4u, 9999u}})
    zones->scheduleEvent(Command::newCmd(mm(), {}, {}, type, 0), frame);
  // Frame 5 is processed twice, but its events come only the first time.
  for (unsigned frame : {3, 4, 5, 5}) zones->processScheduledEvents(frame);
  EXPECT_EQ(zones->told, "2 1 3 ");
}

// At 120 BPM a beat is 2756.25 control frames long. Wherever the passes are split, nothing moves.
TEST_F(ModuleHooks, SplitPassesBendNeitherTheClockNorEvolution) {
  zones->setProperty(kPropAutoEvolveAmounts, 0, Integer::newInteger(mm(), 2), nullptr);
  zones->setProperty(kPropAutoEvolveEnabled, 0, Integer::newInteger(mm(), 1), nullptr);
  const auto play = [&](unsigned splitAt) {
    // Both the module and the clock start afresh, so that runs differ in nothing but the split.
    zones->reset();
    clock->reset();
    run(true);
    for (int i = 0; i < 350; ++i) {
      splitNext = splitAt;
      if (splitAt) session->getGroup(0)->queueSetPreset(0, splitAt);  // the clock's stack too
      pass();
    }
    // Read before the stop, so that the two passes' worth of work around it cannot change the
    // result.
    const double beat = clock->getCurrBeat();
    run(false);
    pass();
    // Takes the frames out and leaves an empty list, or the next run would add to them.
    return std::pair(beat, std::exchange(zones->evolvedAt, {}));
  };
  const auto [beat, evolvedAt] = play(0);
  ASSERT_EQ(evolvedAt.size(), 4u);
  // The second evolution's own frame becomes the first after a split in one run and the last
  // before it in another. These are the places where an event could be lost or come twice. Frame 1
  // makes a very short first part.
  for (const unsigned splitAt : {1u, evolvedAt[1], evolvedAt[1] + 1, 63u}) {
    const auto [splitBeat, splitEvolvedAt] = play(splitAt);
    // Adding up the time in more parts may round differently, so the beat has a small tolerance.
    // Evolution has to hit the same frames exactly.
    EXPECT_NEAR(splitBeat, beat, 1e-9) << splitAt;
    EXPECT_EQ(splitEvolvedAt, evolvedAt) << splitAt;
  }
}

TEST(AmendedTables, KeepTheirPlaces) {
  // A function changes single fields and keeps the rest, here the initial 0.5. A declaration
  // instead replaces the whole entry with the same id.
  constexpr auto wider = amend(ZoneKeeper::kParams, ZoneKeeper::kLevel, [](ParamDecl& p) { p.numIndexedItems = 16; });
  constexpr auto other = amend(ZoneKeeper::kParams, {intParam(ZoneKeeper::kLevel, "Step", 0, 0, 9, 7)});
  // The place in the table must stay the same, so that whatever finds a parameter by its offset
  // still finds it after amending. All of this is checked while compiling.
  constexpr unsigned offset = offsetOf(ZoneKeeper::kParams, ZoneKeeper::kLevel);
  static_assert(wider[offset].numIndexedItems == 16 && wider[offset].initialValue == 0.5f);
  static_assert(offsetOf(other, ZoneKeeper::kLevel) == offset && other[offset].initialValue == 7);
}

TEST_F(ModuleHooks, WhatIsNotThereCountsAsZero) {
  domain->setLogLevel(quarlo_base::kLogPanic);
  ParamMeta* list = ParamMeta::newParamMeta(mm());
  list->type = kPortRefListParam;
  list->minValue = 3;  // its port's id
  // For a list of ports this field does not describe a range, so the answer as a number is 0 and
  // not 3.
  EXPECT_EQ(list->getMinValueAsFloat(), 0);
  EXPECT_EQ(ParamDetail::newDetail(mm(), 1, 0, 0)->getEventHash(), 0u);
  // The number is taken from the third part of the text. Without such a part the answer is -1,
  // which differs from a subtype of 0.
  EXPECT_EQ(Module::GetSubtypeIdForCustomRefString(String::newFromCString(mm(), "a:b:12")), 12);
  EXPECT_EQ(Module::GetSubtypeIdForCustomRefString(String::newFromCString(mm(), "a")), -1);
}

}  // namespace
}  // namespace quarlo_model
