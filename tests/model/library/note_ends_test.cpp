// A note that hangs on stage is the worst that can happen. Whatever becomes of a module while a key and the pedal are
// down, what they have begun ends: at each type of the library that gives out or takes MIDI, and at a stack's own input
// and output.
#include "model/library/class_register.h"
#include "model/library/module_library.h"
#include "model/modules/hosted/panel/custom_panel.h"
#include "model/modules/io/osc_in.h"
#include "model/modules/midi/button_box.h"
#include "model/modules/midi/controller_gens.h"
#include "model/modules/midi/midi_to_ctl.h"
#include "model/modules/sequencers/note_sequencer.h"
#include "model/rack/device/midi_direct_port.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/port/patchbay.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/osc_event.h"
#include "support/sound_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using namespace quarlo_module;

// Plays what the test gives it. Its control signal is a gate, a pitch and all else that a module may want.
class Hand final : public ModuleType<Hand> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("hand"), "Hand", "Hand"}, "Hand", "Test_Hand"};
  enum : unsigned { kCvOut = 254, kMidiOut = 188 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kCvOut, "CV", 0), portParam(kMidiOut, "MIDI", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Out", kCvPort, kOutputPort, 0, kCvOut},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};
  void render(RenderContext* context) override {
    std::fill_n(cvOf(context, kCvOut), context->controlFrames, level);
    // The exchange empties the list while it is read, so that each event goes out in one pass
    // only.
    for (const Ref<MidiEvent>& event : std::exchange(events, {})) addMidiEvent(midiOf(context, kMidiOut)[0], event);
  }
  std::vector<Ref<MidiEvent>> events;
  float level = 0;
};

struct MidiType {
  const LibraryEntry* entry;
};
void PrintTo(const MidiType& type, std::ostream* out) { *out << type.entry->refString; }

// Registers the classes itself: GoogleTest asks for the parameters before any fixture exists, and
// the lookup below needs the registered descriptions. Hidden entries and those for the plugin only
// are left out.
std::vector<MidiType> typesWithMidi() {
  registerClasses();
  registerModuleClasses(false);
  const auto hasMidi = [](const ModuleMeta& meta) {
    return std::ranges::any_of(*meta.getPortMetaList(),
                               [](const auto& port) { return as<const PortMeta>(port.get())->portType == kMidiPort; });
  };
  std::vector<MidiType> types;
  for (const LibraryCategory& category : libraryCategories()) {
    for (const LibraryEntry& entry : category.entries) {
      if (entry.flags & (kHiddenEntry | kOnlyPlugin)) continue;
      const ModuleMeta* known = lookupModuleMetaByRef(entry.refString);
      if (hasMidi(known ? *known : *entry.kind->describe())) types.push_back({&entry});
    }
  }
  return types;
}

// Cables a Hand to the MIDI and control inputs of the tried module, and keeps two listeners ready
// for its first MIDI output. A test presses the key, does something to the module or its cables,
// and asks sounds() whether anything is still held.
class EveryNote : public SoundFixture, public testing::WithParamInterface<MidiType> {
 protected:
  EveryNote() : SoundFixture(48000, 64) {
    numPresets = 2;
    hand = add<Hand>(~0u, false);
    const auto& kind = *GetParam().entry->kind;
    const ModuleMeta* known = lookupModuleMetaByRef(GetParam().entry->refString);
    put(tried = kind.make(mm(), known ? known : kind.describe()), ~0u, false);
    for (Listener*& listener : ears) listener = add<Listener>(~0u, false);
    for (const unsigned in : ports(kMidiPort, kInputPort)) cable(hand, Hand::kMidiOut, tried, in);
    for (const unsigned in : ports(kCvPort, kInputPort)) cable(hand, Hand::kCvOut, tried, in);
    // Only the first MIDI output is tried. Without one `out` stays 0, and the tests that listen
    // return at once.
    if (const auto outs = ports(kMidiPort, kOutputPort); !outs.empty()) out = outs[0];
    // A CustomPanel is tried in bypass, since it passes its input on only then. The others start
    // with bypass off.
    tried->setIntParamById(StandardModule::kBypass, passesOnlyBypassed());
    run(true);
    pass();
  }
  // Ports without a parameter are left out, because cables are set through the parameter.
  std::vector<unsigned> ports(PortType type, PortMode mode) const {  // by parameter
    std::vector<unsigned> found;
    for (const Ref<Object>& item : *tried->getModuleMeta()->getPortMetaList())
      if (const auto* port = as<const PortMeta>(item.get());
          port->portType == type && port->portMode == mode && port->paramId)
        found.push_back(port->paramId);
    return found;
  }
  bool passesOnlyBypassed() const { return dynamic_cast<CustomPanel*>(tried); }

  // A key and the pedal, and what else makes a type play.
  void press(bool down) {
    hand->level = down;
    // Note and pedal go down together and come up together, so a module may have to end both.
    hand->events = {MidiEvent::newMidiEvent(mm(), down ? kNoteOn : kNoteOff, 0, 64, 0.5f),
                    MidiEvent::newCcEvent(mm(), 0, midi::kSustainPedal, float(down))};
    // A sequencer also takes the events as if played on it. It gets copies, as the Hand still
    // sends its own through the cable.
    if (auto* sequencer = dynamic_cast<NoteSequencer*>(tried)) {
      sequencer->setIntParamById(kSeqMidiInputModeID, kInputThru);
      sequencer->setIntParamById(kSeqRunStateID, down);
      for (const Ref<MidiEvent>& event : hand->events) sequencer->addPerfCtlrEvent(cloneOf(event.get()));
    } else if (dynamic_cast<ButtonBox*>(tried)) {
      tried->setIntParamById(ButtonBox::kMessage, 0, ButtonBox::kSendsNote);
      tried->setIntParamById(ButtonBox::kState, 0, down);
    } else if (dynamic_cast<OscIn*>(tried)) {
      // The address has to be set before the first event arrives under it. It then stays for the
      // release.
      if (down) tried->setProperty(OscIn::kPropOscAddress, 0, String::newFromCString(mm(), "/m"), nullptr);
      for (const Ref<MidiEvent>& event : hand->events)
        domain->getNotificationManager().notifyEventLocal(
            OscEvent::newOscEvent(mm(), String::newFromCString(mm(), "/m"), cloneOf(event.get())),
            domain->getEntityId());
    } else if (dynamic_cast<CcGen*>(tried)) {
      // The controller it generates is made the sustain pedal, so that its output is something
      // that can be left held.
      tried->setIntParamById(CcGen::kController, 0, midi::kSustainPedal);
      tried->setIntParamById(ControllerGen::kScaleMode, 0, ControllerGen::kFromZero);
      tried->setIntParamById(ControllerGen::kMute, 0, 0);
    }
    wait();
  }
  void wait() {  // some look at their controls now and then
    for (int i = 0; i < 80; ++i) pass();
  }
  void lead(int listener) {  // -1: nowhere
    // The old cable is cleared first, so that one listener at most is connected. The connections
    // are updated once, after both changes.
    tried->clearPortRefList(out);
    if (listener >= 0) cable(tried, out, ears[listener], 191);
    tried->updateConnections(out);
  }
  // Takes what this listener has heard since the last call and follows it in its tracker. A note
  // stays in the tracker from call to call until its end is heard, so a call also matters where
  // its result is not used.
  bool sounds(int listener) {
    for (const Listener::Heard& heard : std::exchange(ears[listener]->heard, {}))
      held[listener].track(MidiEvent::newMidiEvent(mm(), heard.type, heard.channel, heard.data2, heard.data3));
    return !held[listener].isEmpty();
  }
  // Types keep their mutes under different parameters, so these are found by the name shown, and
  // each of their items is set. A type without such a name is left as it is.
  void setNamed(const char* name, int value) {
    for (const ParamMeta* meta : tried->getModuleMeta()->paramMetas())
      for (unsigned i = 0;
           meta->displayName && meta->displayName->view() == name && i < tried->numParamItems(meta->paramId); ++i)
        tried->setIntParamById(meta->paramId, i, value);
  }

  Hand* hand;
  // Null once a test has deleted the module.
  StandardModule* tried;
  Listener* ears[2];
  // One for each listener, since a note has to end where it began.
  NoteTracker held[2];
  unsigned out = 0;
};

TEST_P(EveryNote, EndsWhenItsCableGoes) {
  if (!out) return;
  const std::pair<const char*, std::function<void()>> deeds[] = {
      {"pulled", [&] { lead(-1); }},
      {"led elsewhere", [&] { lead(1); }},
      {"a preset with other cables",
       [&] {
         // Only preset 1 loses the cables of this output. Preset 0 keeps them, so the change of
         // preset is what cuts the note off.
         tried->clearPortRefListForPreset(out, 1);
         stack->setPreset(1);
       }},
      {"deleted", [&] { remove(std::exchange(tried, nullptr)); }}};
  int played = 0;
  for (const auto& [name, perform] : deeds) {
    // The deed before may have left the stack at preset 1 or the cable at the other listener.
    stack->setPreset(0);
    lead(0);
    press(true);
    // Counts the rounds in which something was really held, or a silent module would pass for one
    // that ends its notes.
    played += sounds(0);
    perform();
    pass();
    EXPECT_FALSE(sounds(0)) << name;
    // The deed that deletes the module comes last, as nothing is left to let go of.
    if (!tried) break;
    press(false);
    // After the cable was led elsewhere the second listener may have a note too, and that must end
    // with the key.
    EXPECT_FALSE(sounds(0) || sounds(1)) << name;
  }
  constexpr const char* kHoldNothing[] = {"Qz05_NrpnGen", "Qz05_ProgChange", "Qz05_FaderBox", "Qz05_GrvClk",
                                          "Qz05_PhraseSeq"};
  // Each of the four deeds must have had something to end, except at the types listed, which must
  // have had nothing in any round.
  EXPECT_EQ(played, std::ranges::count(kHoldNothing, std::string_view(GetParam().entry->refString)) ? 0 : 4);
}

// The key goes up unheard.
TEST_P(EveryNote, EndsWhenItsModuleFallsSilent) {
  if (!out) return;
  // Each deed is switched on with true and off again with false. For a CustomPanel the second one
  // turns bypass off and then on again, as that is what silences it.
  const std::pair<const char*, std::function<void(bool)>> deeds[] = {
      {"muted",
       [&](bool on) {
         setNamed("Mute", on);
         setNamed("Main Mute", on);
       }},
      {"bypassed", [&](bool on) { tried->setIntParamById(StandardModule::kBypass, on != passesOnlyBypassed()); }},
      {"the stack bypassed", [&](bool on) { stack->setIntProperty(kGroupBypass, on); }}};
  lead(0);
  for (const auto& [name, perform] : deeds) {
    press(true);
    // Called for the tracker's sake: it has to know of the note, or a missing end would not show
    // below.
    sounds(0);
    perform(true);
    press(false);
    perform(false);
    wait();
    EXPECT_FALSE(sounds(0)) << name;
  }
}

TEST_P(EveryNote, EndsWhenItsSourceGoes) {
  const auto inputs = ports(kMidiPort, kInputPort);
  const std::string_view ref = GetParam().entry->refString;
  if (inputs.empty() || ref == "Qz05_GrvClk" || ref == "Qz05_WaveOscil") return;  // these two hear no notes
  press(true);
  hand->clearPortRefList(Hand::kMidiOut);
  hand->updateConnections(Hand::kMidiOut);
  // The cable was cleared at the Hand's end, so no note off will arrive. Each input has to
  // remember that until the module's next pass has dealt with it.
  for (const unsigned in : inputs) EXPECT_TRUE(tried->getPortByParamId(in)->hasLostNotes());
  pass();
  for (const unsigned in : inputs) EXPECT_FALSE(tried->getPortByParamId(in)->hasLostNotes()) << "it has heard the end";
  // Here the result can be seen as well: the gate must be back at 0 although the key was never let
  // go.
  if (dynamic_cast<MidiToCtl*>(tried))
    EXPECT_EQ(tried->getMediaBuffer(context, kCvPort, kOutputPort, 1)->cv()[0], 0) << "the gate";
}

INSTANTIATE_TEST_SUITE_P(Library, EveryNote, testing::ValuesIn(typesWithMidi()),
                         [](const auto& info) { return std::string(info.param.entry->refString); });

// From the keys through the stack to the synth.
class NotesOfAStack : public SoundFixture {
 protected:
  NotesOfAStack() : SoundFixture(48000, 64) {
    through();
    run(true);
  }
  // As the dispatcher tells of it: the port stays, for when the keyboard is back.
  void plugIn(bool keys, bool synth = true) {
    // The hub speaks for the dispatcher, so the message is made in its domain and from its memory.
    // The list holds the keys, the synth and the specification in this order, and an empty map
    // stands for a device that is not there.
    const quarlo_base::DomainScope scope(studio.hub);
    MemoryManager* mm = &studio.hubMemory;
    ArrayList* news = ArrayList::newArray(mm, 3);
    news->add(keys ? studio.endpoint("Keys", studio.keys, 77) : HashMap::newHashMap(mm));
    news->add(synth ? studio.endpoint("Synth", studio.synth, 78, studio.synthOut.get()) : HashMap::newHashMap(mm));
    news->add(studio.spec(2));
    studio.hub.sendMessage(PropertyChangedMessage::newMsg(mm, studio.hub.getEntityId(), domain->getEntityId(),
                                                          kMidiEnvironment, nullptr, news));
    studio.hub.finishPass();
  }
  StandardModule& in() { return *stack->getGroupInModule(); }
  StandardModule& out() { return *stack->getGroupOutModule(); }
  // Leads the first MIDI port of the patchbay through the stack's input to its output. The input
  // is cleared first, since the tests call this again while the cable may still be there.
  void through() {
    in().clearPortRefList(GroupIn::kMidiIn);
    wire(&in(), GroupIn::kMidiIn, domain->getPatchbay()->getPort(kMidiPort, kOutputPort, 0));
    cable(&in(), GroupIn::kMidiOut, &out(), GroupOut::kMidiIn);
  }
  void press(bool down) {
    // In MIDI, 0x90 and 0x80 are note on and note off on the first channel, here for note 64. 0xB0
    // with 64 is the sustain pedal, down at 127 and up at 0.
    const uint8_t note[] = {uint8_t(down ? 0x90 : 0x80), 64, 100}, pedal[] = {0xB0, 64, uint8_t(down ? 127 : 0)};
    // In this list the arrays turn into pointers, so the length of 3 bytes has to be given again.
    for (const auto& message : {note, pedal}) studio.midi.play(studio.keys, {message, 3});
    for (int i = 0; i < 3; ++i) pass();
  }
  // Follows what the synth was sent since it was last asked. Messages that cannot be turned into
  // an event are passed over.
  bool sounds() {
    for (const platform::TimedMidi& message : studio.midi.sent(studio.synth)) {
      MidiEvent* event = MidiEvent::newBlankEvent(mm());
      if (event->fillFromMidiData({message.bytes.data(), 3})) held.track(event);
    }
    return !held.isEmpty();
  }
  NoteTracker held;
};

TEST_F(NotesOfAStack, EndWhateverBecomesOfIt) {
  const std::pair<const char*, std::function<void()>> deeds[] = {
      {"the input muted", [&] { in().setIntParamById(GroupIn::kMidiMute, 1); }},
      {"the output muted", [&] { out().setIntParamById(GroupOut::kMidiMute, 1); }},
      {"the stack muted", [&] { out().setIntParamById(GroupOut::kMute, 1); }},
      {"no input chosen",
       [&] {
         in().clearPortRefList(GroupIn::kMidiIn);
         in().updateConnections(GroupIn::kMidiIn);
       }},
      {"the device taken away", [&] { plugIn(false); }},
      {"the stack switched off", [&] { stack->setIntProperty(kGroupBypass, 1); }},
      {"the stack deleted", [&] { session->deleteGroup(stack->getEntityId(), false); }}};
  for (const auto& [name, perform] : deeds) {
    press(true);
    ASSERT_TRUE(sounds()) << name;
    perform();
    pass();
    pass();
    EXPECT_FALSE(sounds()) << name;
    // With the stack deleted there is nothing to restore, and it must not be used again. This deed
    // therefore has to be the last.
    if (session->getNumGroups() < 2) break;
    // Undoes all the deeds, whichever was done, so that each round begins alike. The key is let go
    // with the device back but before the mutes are lifted.
    stack->setIntProperty(kGroupBypass, 0);
    plugIn(true);
    pass();
    press(false);
    in().setIntParamById(GroupIn::kMidiMute, 0);
    out().setIntParamById(GroupOut::kMidiMute, 0);
    out().setIntParamById(GroupOut::kMute, 0);
    through();
  }
}

// What a module played last must not be heard with each pass from then on.
TEST_F(NotesOfAStack, EndWithTheStackThatPlaysThemToADevice) {
  auto* hand = add<Hand>(~0u, false);
  // Goes to the device directly, past the output module of the stack.
  wire(hand, Hand::kMidiOut, domain->getPatchbay()->getPort(kMidiPort, kInputPort, 0));
  hand->events = {MidiEvent::newNoteOnEvent(mm(), 0, 64, 0.5f)};
  pass();
  ASSERT_TRUE(sounds());
  stack->setIntProperty(kGroupBypass, 1);
  for (int i = 0; i < 3; ++i) pass();
  EXPECT_FALSE(sounds());
  // What was sent until now has been taken by sounds(). From here on nothing at all may follow,
  // not even another note off.
  for (int i = 0; i < 3; ++i) pass();
  EXPECT_TRUE(studio.midi.sent(studio.synth).empty());
}

TEST_F(NotesOfAStack, BeginWhereThoseOfAnotherPlayerEnd) {
  Hand* const hands[] = {add<Hand>(~0u, false), add<Hand>(~0u, false)};
  auto* ear = add<Listener>(~0u, false);
  for (Hand* hand : hands) cable(hand, Hand::kMidiOut, ear, Listener::kMidiIn);
  // Both players take a turn at being first, because the order of the cables stays the same and
  // might hide a wrong order of events.
  for (const int first : {0, 1}) {
    Hand &one = *hands[first], &other = *hands[1 - first];
    one.events = {MidiEvent::newNoteOnEvent(mm(), 0, 64, 0.5f)};
    pass();
    one.events = {MidiEvent::newNoteOffEvent(mm(), 0, 64, 0.5f)};
    // One player's note off and the other's note on, for the same note, fall into one pass.
    other.events = {MidiEvent::newNoteOnEvent(mm(), 0, 64, 0.5f)};
    pass();
    // The note on has to be heard last, or the end of the first note would cut off the second.
    EXPECT_EQ(ear->heard.back().type, kNoteOn) << first;
    other.events = {MidiEvent::newNoteOffEvent(mm(), 0, 64, 0.5f)};
    pass();
    // Two notes were begun, so two ends must arrive: none may be swallowed where the notes meet.
    EXPECT_EQ(ear->take(kNoteOff).size(), 2u);
  }
}

// A pad may end its note as it strikes it. The hand has let go while its cable was the only one.
TEST_F(NotesOfAStack, EndInTheFrameWhereTheyBegan) {
  Hand *const hand = add<Hand>(~0u, false), *const pad = add<Hand>(~0u, false);
  auto* ear = add<Listener>(~0u, false);
  // Sends the events in one pass, in the order given, and adds a pass without new ones.
  const auto play = [&](Hand* player, std::initializer_list<unsigned> types) {
    for (const unsigned type : types) player->events.push_back(MidiEvent::newMidiEvent(mm(), type, 0, 64, 0.5f));
    pass();
    pass();
  };
  for (Hand* player : {hand, pad}) cable(player, Hand::kMidiOut, ear, Listener::kMidiIn);
  play(hand, {kNoteOn});
  pad->clearPortRefList(Hand::kMidiOut);
  pad->updateConnections(Hand::kMidiOut);
  pass();
  play(hand, {kNoteOff});
  // By now the ear must have forgotten the hand's note. If it still took it for held, the pad's
  // own note off might not be the last thing heard.
  cable(pad, Hand::kMidiOut, ear, Listener::kMidiIn);
  play(pad, {kNoteOn, kNoteOff});
  EXPECT_EQ(ear->heard.back().type, kNoteOff);
}

// It has its power from elsewhere, and plays on.
TEST_F(NotesOfAStack, EndWhenTheSynthIsBack) {
  press(true);
  ASSERT_TRUE(sounds());
  // Only the synth goes away. What is sent to it meanwhile is thrown away below without being
  // tracked, so `held` still has the note, just as the synth does. The end must therefore be sent
  // once more after its return.
  plugIn(true, false);
  press(false);
  studio.midi.sent(studio.synth);  // nobody hears it
  plugIn(true);
  pass();
  EXPECT_FALSE(sounds());
}

TEST_F(NotesOfAStack, EndWithItsSoundAndItsGates) {
  const Patchbay& patchbay = *domain->getPatchbay();
  wire(add<TestTone>(~0u, false), TestTone::kAudioOut, patchbay.getPort(kAudioPort, kInputPort, 0));
  auto* hand = add<Hand>(~0u, false);
  wire(hand, Hand::kCvOut, patchbay.getPort(kCvPort, kInputPort, kFirstBusPort));
  hand->level = 1;
  // The first round finds sound and gate present and then bypasses the stack. The second must find
  // both at zero, so neither the output nor the bus may keep its last content.
  for (const float level : {1, 0}) {
    pass();
    pass();
    EXPECT_EQ(output[0][5] != 0, level != 0);
    EXPECT_EQ(patchbay.getPort(kCvPort, kOutputPort, kFirstBusPort)->getMediaBuffer(context)->cv()[0], level)
        << "on a bus";
    stack->setIntProperty(kGroupBypass, 1);
  }
}

// A pad that never says when it is let go.
TEST_F(NotesOfAStack, EndHoweverOftenAPadWasStruck) {
  auto* gate = add<MidiToCtl>();
  const uint8_t strike[] = {0x90, 64, 100};
  // The comma joins both calls into the body of the loop, so that each strike gets a pass of its
  // own.
  for (int i = 0; i < 20; ++i) studio.midi.play(studio.keys, strike), pass();
  EXPECT_GT(gate->getMediaBuffer(context, kCvPort, kOutputPort, 1)->cv()[0], 0);
  in().setIntParamById(GroupIn::kMidiMute, 1);
  // Drops what was sent for the strikes, so that the count below is of the ending alone.
  studio.midi.sent(studio.synth);
  pass();
  EXPECT_EQ(gate->getMediaBuffer(context, kCvPort, kOutputPort, 1)->cv()[0], 0);
  // Twenty strikes without a release must not lead to twenty note offs.
  EXPECT_LE(studio.midi.sent(studio.synth).size(), 4u) << "a cable carries one in a millisecond";
}

TEST_F(NotesOfAStack, EndByAnAllNotesOffOfTheDevice) {
  auto* gate = add<MidiToCtl>();
  press(true);
  EXPECT_EQ(gate->getMediaBuffer(context, kCvPort, kOutputPort, 1)->cv()[0], 1);
  // Controller 123 is All Notes Off in MIDI.
  const uint8_t allOff[] = {0xB0, 123, 0};
  studio.midi.play(studio.keys, allOff);
  pass();
  pass();
  // The gate has to fall although neither the key nor the pedal was let go.
  EXPECT_EQ(gate->getMediaBuffer(context, kCvPort, kOutputPort, 1)->cv()[0], 0);
}

}  // namespace
}  // namespace quarlo_model
