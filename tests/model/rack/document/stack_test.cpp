/*
 * Drives a stack and its project through their public calls, MIDI, keys and commands, and compares
 * the outcome with short texts. The fixture gives the stack four presets whose letter and volume
 * belong together, so one string shows order, values and the playing preset at once. A subscriber
 * entity collects the announcements, which the tests read after a pass. Other tests cover modules,
 * host parameters, latency and the order of stacks in the project.
 */
#include "model/rack/document/track_edit_events.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/preset.h"
#include "support/project_fixture.h"

using namespace quarlo_model;
using quarlo_event::PresetCommand;

namespace {

// Writes down the properties that stacks and projects announce.
class Subscriber : public Class<Subscriber, quarlo_base::Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("subs"), "Subscriber", "Subscriber"};
  void handleEvent(Event* event) override {
    // A message can match only the branch of its own type; everything else that arrives is
    // ignored.
    if (auto* message = dynamic_cast<quarlo_event::TrackEditedMessage*>(event)) {
      clipId = message->clipId;
      senderId = message->presetId;
    }
    if (auto* message = dynamic_cast<quarlo_event::PropertyChangedMessage*>(event))
      heard += std::to_string(message->propertyId) + " ";
  }
  std::string heard;
  int clipId = 0, senderId = 0;
};

// Presets A to D carry the volumes 0 to 3. If a move or a deletion took a name without its value,
// letter and number would no longer match.
class Stacks : public ProjectFixture {
 protected:
  void SetUp() override {
    stack = addStack("Lead");
    start();
    stack->getPresetDetail(0)->name = String::newFromCString(mm(), "A");
    // Each copy becomes the current preset, so its name and volume can be set through the current
    // number: B gets 1, C gets 2 and D gets 3.
    for (const char* name : {"B", "C", "D"}) {
      stack->dupPreset();
      stack->getPresetDetail(stack->getCurrPresetNum())->name = String::newFromCString(mm(), name);
      witness(stack)->setFloatParamById(Witness::kVolume, float(stack->getCurrPresetNum()));
    }
    // Leaves B playing. Its volume goes in as that of the current preset, while preset 0, which
    // does not play now, needs the call that names a preset.
    stack->setIntProperty(kGroupCurrPreset, 1);
    witness(stack)->setFloatParamById(Witness::kVolume, 1);
    witness(stack)->setParamByIdForPreset(Witness::kVolume, 0, 0, 0.f);
  }
  // Names, the value of each, and the preset that plays.
  std::string presets() {
    std::string text;
    for (unsigned n = 0; n < stack->getNumPresets(); ++n) {
      const PresetDetail* detail = stack->getPresetDetail(n);
      EXPECT_EQ(detail->presetNum, int(n));
      text +=
          detail->name->str() + std::to_string(witness(stack)->getParamByIdForPreset(Witness::kVolume, 0, n).asInt());
      if (n == stack->getCurrPresetNum()) text += "*";
    }
    // The stack keeps a number and the module a preset object; after every reordering both must
    // still mean the same preset.
    EXPECT_EQ(witness(stack)->currPreset(), witness(stack)->getPreset(stack->getCurrPresetNum()));
    return text;
  }
  Group* stack = nullptr;
};

TEST_F(Stacks, PresetsKeepTheirValuesWhereverTheyGo) {
  ASSERT_EQ(presets(), "A0B1*C2D3");
  // The target is the gap in front of a place, counted before the preset leaves. B goes from 1 to
  // the gap before D at 3 and so ends at 2. The star shows that B goes on playing under its new
  // number.
  stack->movePreset(1, 3);
  EXPECT_EQ(presets(), "A0C2B1*D3");
  stack->movePreset(3, 0);
  EXPECT_EQ(presets(), "D3A0C2B1*");
  // There is no place 9, so the call changes nothing.
  stack->movePreset(1, 9);
  EXPECT_EQ(presets(), "D3A0C2B1*");
  // Deleting the playing preset at the end hands over to the new last one, C. Deleting D in front
  // of it then only shifts the numbers, and C plays on.
  EXPECT_TRUE(stack->deletePreset(3));
  EXPECT_EQ(presets(), "D3A0C2*");
  EXPECT_TRUE(stack->deletePreset(0));
  EXPECT_EQ(presets(), "A0C2*");
  EXPECT_TRUE(stack->deletePreset(1));
  // The last preset that is left cannot be deleted.
  EXPECT_FALSE(stack->deletePreset(0));
  EXPECT_EQ(presets(), "A0*");
}

TEST_F(Stacks, CopiesNeverGiveAnIdTwice) {
  // A block consists of two events, its beginning and its end, and both must be in the copy.
  stack->getPresetTimeline()->addPresetBlock(stack->getPresetDetail(3)->presetId, 0, 8, false);
  const Ref<Group> copy = cloneOf(stack);
  EXPECT_EQ(copy->getPresetTimeline()->getEvents()->size(), 2u);
  copy->snapshotPreset();
  std::set<int> ids;
  for (unsigned n = 0; n < copy->getNumPresets(); ++n) ids.insert(copy->getPresetDetail(n)->presetId);
  // Four copied presets and the new snapshot make five. A copy that started counting ids afresh
  // would give one of them twice, and the set would be smaller.
  EXPECT_EQ(ids.size(), 5u);
  copy->removeFromDomain();
}

TEST_F(Stacks, ModulesMoveAndLeave) {
  for (int i = 0; i < 2; ++i) stack->addModule(Witness::newModule(mm()), 2);
  const auto order = [this](entityId id) { return stack->getIndexForModule(stack->getModuleByModId(id.id)); };
  const entityId first = stack->getModule(1)->getEntityId();
  // As with presets, the target is a gap counted before the module leaves: from 1 to the gap at 3
  // means index 2 in the end.
  stack->moveModule(first, 1, 3);
  EXPECT_EQ(order(first), 2);
  stack->moveModule(first, 2, 0);
  EXPECT_EQ(order(first), 0);
  stack->deleteModule(first, true);
  EXPECT_EQ(stack->getNumModules(), 4u);

  const entityId clockId = clock->getEntityId();  // a project without its clock goes on
  session->getGroup(0)->deleteModule(clockId, false);
  EXPECT_FALSE(session->getMasterClock());
  stack->setArrangeMode(kArrangement);
  render();
}

TEST_F(Stacks, AnEditedPresetKeepsItsClips) {
  stack->getPresetDetail(1)->midiClip = MidiClip::newMidiClip(mm(), 4);
  stack->getPresetDetail(1)->keyAssn = 65;
  auto* edited = cloneOf(stack->getPresetDetail(1));
  edited->rating = 5;
  // The last argument is the number of the preset that the edited detail is for. The clip set
  // above must still be there afterwards.
  stack->setProperty(kGroupPresetDetail, 0, edited, Integer::newInteger(mm(), 1));
  EXPECT_EQ(stack->getPresetDetail(1)->rating, 5);
  EXPECT_TRUE(stack->getPresetDetail(1)->midiClip);

  auto* other = cloneOf(stack->getPresetDetail(2));
  other->keyAssn = 65;  // a key chooses one preset
  stack->setProperty(kGroupPresetDetail, 0, other, Integer::newInteger(mm(), 2));
  // Key 65 now belongs to preset 2, so preset 1 has lost it and falls back to 0, which means no
  // key.
  EXPECT_EQ(stack->getPresetDetail(1)->keyAssn, 0);
  context->transportRunning = false;
  stack->handleKeyEvent(65);
  EXPECT_EQ(stack->getCurrPresetNum(), 2u);
}

TEST_F(Stacks, ProgramChangesChoosePresets) {
  context->transportRunning = false;
  stack->setProperty(kGroupPresetAutoAssign, 0, Integer::newInteger(mm(), 1), nullptr);
  for (unsigned n = 0; n < 4; ++n) {
    // With automatic assignment, program 1 chooses preset 0 and program 4 chooses preset 3.
    // Program 127 has no preset behind it and leaves the choice as it was.
    stack->handleMidiEvent(MidiEvent::newProgChangeEvent(mm(), 0, n + 1));
    EXPECT_EQ(stack->getCurrPresetNum(), n);
  }
  stack->handleMidiEvent(MidiEvent::newProgChangeEvent(mm(), 0, 127));
  EXPECT_EQ(stack->getCurrPresetNum(), 3u);

  stack->handleEvent(
      quarlo_event::PropertyCommand::newLearnCmd(mm(), quarlo_event::kMidiLearnForPreset, {}, stack->getEntityId(), 1));
  stack->handleMidiEvent(MidiEvent::newCcEvent(mm(), 0, 7, 1));       // not learned: waits on
  stack->handleMidiEvent(MidiEvent::newNoteOnEvent(mm(), 3, 62, 0));  // nor is a key that is let go
  // The first of these notes is there to be learned, the second to choose preset 1; the check
  // comes after both.
  stack->handleMidiEvent(MidiEvent::newNoteOnEvent(mm(), 3, 60, 1));
  stack->handleMidiEvent(MidiEvent::newNoteOnEvent(mm(), 3, 60, 1));
  EXPECT_EQ(stack->getCurrPresetNum(), 1u);
  // Program 3 moves on to preset 2, so that a note 60 with velocity 0 would show if it chose
  // preset 1 again.
  stack->handleMidiEvent(MidiEvent::newProgChangeEvent(mm(), 0, 3));
  stack->handleMidiEvent(MidiEvent::newNoteOnEvent(mm(), 3, 60, 0));
  EXPECT_EQ(stack->getCurrPresetNum(), 2u);
}

TEST_F(Stacks, AnnounceWhatChanges) {
  const Ref<Subscriber> window = Subscriber::make(mm());
  window->init(0, 5);
  for (unsigned id : {2010, 4003, 2004, 3302})
    domain->subscribeToPropertyChange(window->getEntityId(), stack->getEntityId(), id);
  stack->setProperty(kGroupBypass, 0, Integer::newInteger(mm(), 1), nullptr);
  pass();
  // Taking the text also empties it, so the next check hears only what its own change announces.
  EXPECT_EQ(std::exchange(window->heard, ""), "2010 4003 ");
  stack->setProperty(kGroupEnableTrack, 0, Integer::newInteger(mm(), 5), nullptr);
  pass();
  EXPECT_EQ(std::exchange(window->heard, ""), "3302 ");
  EXPECT_EQ(stack->getArrangeMode(), kArrangement);
  stack->setArrangeMode(kLive);

  auto* insert = quarlo_event::TrackEditCommand::newInsertPresetClipCmd(mm(), window->getEntityId(),
                                                                        stack->getEntityId(), -5, 1, 0, 4);
  stack->handleEvent(insert);
  pass();
  // The -5 from the command comes back in the message, so a sender can tell its own insertion and
  // learn the id that the new block was given.
  EXPECT_EQ(window->senderId, -5);
  EXPECT_TRUE(stack->getPresetTimeline()->getTimelineEventById(window->clipId));
  window->removeFromDomain();
}

TEST_F(Stacks, ShowParametersToAHost) {
  EXPECT_EQ(stack->getNumAuParams(), 0u);
  stack->buildAuParamMap();
  ASSERT_EQ(stack->getNumAuParams(), 5u);
  // The ids of a host's parameters begin at 1, so with five of them 0 and 6 are already outside.
  // Setting those does nothing and reading them gives 0.
  stack->setAuParamValue(1, 0.5f);
  // Id 4 leads to the element 2 of a list of whole numbers, where 7.9 is cut to 7 and not rounded
  // to 8.
  stack->setAuParamValue(4, 7.9f);
  EXPECT_EQ(stack->getAuParamValue(1), 0.5f);
  EXPECT_EQ(witness(stack)->getIntParamById(Witness::kSteps, 2), 7);
  for (unsigned id : {0u, 6u, 99u}) {
    stack->setAuParamValue(id, 1);
    EXPECT_EQ(stack->getAuParamValue(id), 0);
  }
}

TEST_F(Stacks, LineUpWithTheSlowest) {
  Group* slow = addStack("Slow");
  slow->preProdSetup(context);
  witness(slow)->latencyMs = 10;
  witness(stack)->latencyMs = 4;
  session->updateAllTrackDelays();
  // The result is the 4 ms of the stack itself, neither the 10 of the slowest nor the 6 between
  // them.
  EXPECT_EQ(stack->getTotalTrackDelayMs(), 4);
}

TEST_F(Stacks, OfAProjectStayInOrder) {
  for (const char* name : {"2", "3"}) addStack(name);
  const auto order = [this] {
    std::string text;
    for (unsigned i = 0; i < session->getNumGroups(); ++i) text += session->getGroup(i)->name->view().substr(0, 1);
    return text;
  };
  ASSERT_EQ(order(), "CL23");
  // Here, too, the target is a gap counted before the stack leaves: L goes from 1 to the gap at 3
  // and lands at 2.
  session->moveGroup(1, 3);
  EXPECT_EQ(order(), "C2L3");
  session->moveGroup(3, 1);
  EXPECT_EQ(order(), "C32L");
  // The clock stack cannot leave place 0, nothing can go in front of it, and places outside the
  // project are ignored.
  for (const auto& [from, to] : {std::pair(0, 2), {2, 0}, {9, 1}, {1, 9}}) session->moveGroup(from, to);
  EXPECT_EQ(order(), "C32L");
  // Despite the name, the answer is one past the last stack of that type: with four stacks the
  // last standard one is at 3 and the result is 4.
  EXPECT_EQ(session->indexOfLastGroupOfType(kStandardStack), 4u);
  EXPECT_EQ(session->indexOfLastGroupOfType(kClockStack), 1u);
  // An empty id matches no stack, so only the second call deletes one.
  session->deleteGroup({}, true);
  session->deleteGroup(stack->getEntityId(), true);
  EXPECT_EQ(order(), "C32");
}

}  // namespace
