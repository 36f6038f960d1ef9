/*
 * Checks how modules are wired, unwired and rewired, with small test modules that have little more
 * than ports. A connection exists twice: as references in the parameter lists of both ends, kept
 * for each preset, and as a live link between two ports. The tests change one side and check that
 * the other end, the other presets and the live ports follow. Later fixtures lay cables between
 * two stacks and to the engine, and a table of cases describes what becomes of the cables when an
 * effect is added, moved or deleted.
 */
#include <set>

#include "model/media/midi/note_tracker.h"
#include "model/rack/module/module_type.h"
#include "model/rack/port/bus_port.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/events/param_change.h"
#include "support/project_fixture.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

using namespace std::string_view_literals;

class Clock final : public ModuleType<Clock> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tclk"), "TestClock", "TestClock", "Clock", "Test_Clock"};
  enum Param : unsigned { kClockOut = 336 };
  static constexpr auto kParams = extend(StandardModule::kParams, {portParam(kClockOut, "Clock", 0)});
  // The last number names the parameter whose list holds the references of this port; the same
  // pairing is used in all the modules below.
  static constexpr PortDecl kPorts[] = {{"Clock", kClockPort, kOutputPort, 0, kClockOut}};
};

class Sequencer final : public ModuleType<Sequencer> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tseq"), "TestSeq", "TestSeq", "Sequencer", "Test_Sequencer"};
  enum Param : unsigned { kClockIn = 28, kMidiOut = 188 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kClockIn, "Clock In", 0), portParam(kMidiOut, "MIDI", 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, kClockIn},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};
  // Each port looks for the opposite direction: the clock input for an output, the MIDI output for
  // an input.
  void autoConnect() override {
    autoConnectPort(kClockIn, kClockPort, 0, kOutputPort);
    autoConnectPort(kMidiOut, kMidiPort, 0, kInputPort);
  }
};

class Synth final : public ModuleType<Synth> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tsyn"), "TestSynth", "TestSynth", "Synth", "Test_Synth"};
  enum Param : unsigned { kRemoteIn = 190, kMidiIn = 191, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kMidiIn, "MIDI", 0), portParam(kAudioOut, "Audio", 0)});
  // The hidden input comes first and has number 0, so a search that simply took the first MIDI
  // input would connect to the wrong one.
  static constexpr PortDecl kPorts[] = {{"Remote In", kMidiPort, kInputPort, 0, kRemoteIn, 1, 0, kPortHidden},
                                        {"MIDI In", kMidiPort, kInputPort, 1, kMidiIn},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};
};

class Effect final : public ModuleType<Effect> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tefx"), "TestEffect", "TestEffect", "Effect", "Test_Effect"};
  enum Param : unsigned { kAudioIn = 192, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kAudioIn, "Audio In", 0), portParam(kAudioOut, "Audio", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};
  // Names the two lists that lead through the module. With them it can be put into an existing
  // cable and taken out again.
  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kAudioIn, kAudioOut}; }
};

class Mixer final : public ModuleType<Mixer> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tmix"), "TestMixer", "TestMixer", "Mixer", "Test_Mixer"};
  enum Param : unsigned { kAudioIn = 192, kOneOnly = 300 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {portParam(kAudioIn, "Audio In", 0), portParam(kOneOnly, "One Only", 1, kPfSingleConnection)});
  // The second input allows a single connection, so its list behaves differently from that of the
  // first.
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"One Only", kAudioPort, kInputPort, 1, kOneOnly, 2}};
  // Can be switched by a test, which has to do so before the module is put into the stack.
  bool moduleIsStatic() const override { return isStatic; }
  bool isStatic = false;
};

class ConnectionsTest : public StackFixture {
 protected:
  // Runs once before the first test of the suite, as the modules need their descriptions before
  // any of them is made.
  static void SetUpTestSuite() {
    Clock::createModuleMeta();
    Sequencer::createModuleMeta();
    Synth::createModuleMeta();
    Effect::createModuleMeta();
    Mixer::createModuleMeta();
  }
  // The references of a list in one preset as "module.port", "-" for an empty place.
  static std::string refs(StandardModule* module, unsigned paramId, unsigned preset = 0) {
    // Every place ends in a blank, so a list with a gap reads like "4.0 - 6.0 ". The gap matters,
    // because the others must not move up.
    std::string text;
    for (const ParamValue value : *module->getPreset(preset)->getParamValueArrayById(paramId)) {
      const PortRef ref = value.asPortRef();
      text += namesPort(ref) ? std::to_string(ref.moduleId) + "." + std::to_string(ref.portId) + " " : "- ";
    }
    return text;
  }
  // Ends in a blank as well, so that expected lists can be put together from several of these.
  static std::string refTo(StandardModule* module, unsigned port = 0) {
    return std::to_string(module->getModuleId()) + "." + std::to_string(port) + " ";
  }
};

TEST_F(ConnectionsTest, ModulesFindTheirNeighbours) {
  numPresets = 3;
  Clock* clock = add<Clock>();
  Synth* synth = add<Synth>();
  // Goes in between the clock and the synth, so it has a partner for each of its two ports. Both
  // ends must name each other in all three presets, not just in the current one.
  Sequencer* sequencer = add<Sequencer>(1);
  for (unsigned preset = 0; preset < 3; ++preset) {
    EXPECT_EQ(refs(sequencer, Sequencer::kClockIn, preset), refTo(clock));
    EXPECT_EQ(refs(clock, Clock::kClockOut, preset), refTo(sequencer));
    EXPECT_EQ(refs(sequencer, Sequencer::kMidiOut, preset), refTo(synth, 1)) << "not the hidden one";
  }
  EXPECT_TRUE(sequencer->getPort(kMidiPort, kOutputPort, 0)->isConnectedTo(synth->getPort(kMidiPort, kInputPort, 1)));
}

TEST_F(ConnectionsTest, AnEffectComesAndGoesWithoutATrace) {
  numPresets = 2;
  Synth* synth = add<Synth>();
  Mixer* mixer = add<Mixer>();
  synth->autoConnectPort(Synth::kAudioOut, kAudioPort, 0, kInputPort);
  EXPECT_EQ(refs(synth, Synth::kAudioOut, 1), refTo(mixer));
  // Placed between synth and mixer, the effect takes over their cable: synth to effect and effect
  // to mixer, in both presets. The direct link has to go, or the synth would be heard twice.
  Effect* effect = add<Effect>(1);
  for (unsigned preset = 0; preset < 2; ++preset) {
    EXPECT_EQ(refs(synth, Synth::kAudioOut, preset), refTo(effect));
    EXPECT_EQ(refs(effect, Effect::kAudioIn, preset), refTo(synth));
    EXPECT_EQ(refs(effect, Effect::kAudioOut, preset), refTo(mixer));
    EXPECT_EQ(refs(mixer, Mixer::kAudioIn, preset), refTo(effect));
  }
  EXPECT_FALSE(synth->getPort(kAudioPort, kOutputPort, 0)->isConnectedTo(mixer->getPort(kAudioPort, kInputPort, 0)));
  // Index 1 is the effect. Its source and its target are joined again, in the lists as well as in
  // the live ports.
  remove(1);
  for (unsigned preset = 0; preset < 2; ++preset) {
    EXPECT_EQ(refs(synth, Synth::kAudioOut, preset), refTo(mixer));
    EXPECT_EQ(refs(mixer, Mixer::kAudioIn, preset), refTo(synth));
  }
  EXPECT_TRUE(synth->getPort(kAudioPort, kOutputPort, 0)->isConnectedTo(mixer->getPort(kAudioPort, kInputPort, 0)));
}

TEST_F(ConnectionsTest, AnEffectThatTheMusicianHasWiredLeavesTheChainOpen) {
  Synth* synth = add<Synth>();
  add<Mixer>();
  Effect* effect = add<Effect>(1);
  effect->updateAutoRoutedFlagOnParamChange(StandardModule::kBypass);
  EXPECT_TRUE(effect->getIsAutoRouted()) << "only its way through counts";
  // The audio output is one of the insert ports, so this change counts as wiring by hand. The
  // removal then builds no bridge to the mixer, and the synth keeps only an empty place.
  effect->updateAutoRoutedFlagOnParamChange(Effect::kAudioOut);
  remove(1);
  EXPECT_EQ(refs(synth, Synth::kAudioOut), "- ");
}

TEST_F(ConnectionsTest, ListsKeepTheirPlaces) {
  Mixer* mixer = add<Mixer>();
  Synth* synths[5];
  for (Synth*& synth : synths) synth = add<Synth>();
  const auto ref = [&](int i) { return synths[i]->getPort(kAudioPort, kOutputPort, 0)->getPortRef(); };
  for (int i : {0, 1, 2}) mixer->addPortRefParam(Mixer::kAudioIn, ref(i));
  // This reference is in the list already, and the next one names a module that does not exist.
  // Neither may take up a place.
  mixer->addPortRefParam(Mixer::kAudioIn, ref(1));
  mixer->addPortRefParam(Mixer::kAudioIn, PortRef{kAudioPort, kOutputPort, 0, -999});
  // The middle place becomes empty and the third synth stays in the third, so the list reads 0,
  // gap, 2.
  mixer->removePortRefParam(Mixer::kAudioIn, ref(1));
  EXPECT_EQ(refs(mixer, Mixer::kAudioIn), refTo(synths[0]) + "- " + refTo(synths[2]));
  EXPECT_EQ(refs(synths[1], Synth::kAudioOut), "- ") << "the other end forgets it, too";
  // Now the first two places are empty. Synth 3 goes into the second of them, which gives gap, 3,
  // 2.
  mixer->removePortRefParam(Mixer::kAudioIn, ref(0));
  mixer->addPortRefParam(Mixer::kAudioIn, ref(3));  // takes the last empty place
  EXPECT_EQ(refs(mixer, Mixer::kAudioIn), "- " + refTo(synths[3]) + refTo(synths[2]));
  // Empties the places of this list only and leaves the other ends alone, which shows in the last
  // check.
  mixer->adjustForPbayPortsRemoval(Mixer::kAudioIn);
  EXPECT_EQ(refs(mixer, Mixer::kAudioIn), "- - - ");

  mixer->addPortRefParam(Mixer::kOneOnly, ref(3));
  // The list has room for one connection, so synth 4 replaces synth 3, and synth 3 forgets this
  // input.
  mixer->addPortRefParam(Mixer::kOneOnly, ref(4));
  EXPECT_EQ(refs(mixer, Mixer::kOneOnly), refTo(synths[4]));
  EXPECT_EQ(refs(synths[3], Synth::kAudioOut), refTo(mixer) + "- ") << "of the list above, which was only adjusted";
}

TEST_F(ConnectionsTest, ConnectionsFollowThePreset) {
  numPresets = 2;
  Mixer* mixer = add<Mixer>();
  Synth *a = add<Synth>(), *b = add<Synth>();
  const auto select = [&](unsigned preset) {
    // All modules change to the preset before any of them updates its connections. In a single
    // loop a module would compare its list with that of a partner still in the old preset.
    for (const auto& item : *stack->modules) as<StandardModule>(item.get())->setCurrPreset(preset);
    for (const auto& item : *stack->modules) as<StandardModule>(item.get())->updateConnections();
  };
  Port *in = mixer->getPort(kAudioPort, kInputPort, 0), *fromA = a->getPort(kAudioPort, kOutputPort, 0),
       *fromB = b->getPort(kAudioPort, kOutputPort, 0);
  // The cable from a belongs to preset 0 and the one from b to preset 1, so each choice must make
  // one link and break the other.
  mixer->addPortRefParamForPreset(Mixer::kAudioIn, fromA->getPortRef(), 0, true);
  mixer->addPortRefParamForPreset(Mixer::kAudioIn, fromB->getPortRef(), 1, true);
  select(1);
  EXPECT_TRUE(!in->isConnectedTo(fromA) && in->isConnectedTo(fromB));
  select(0);
  EXPECT_TRUE(in->isConnectedTo(fromA) && !in->isConnectedTo(fromB));
  // Preset 0 is current, so its routing is the one that is copied, and preset 1 loses its cable
  // from b.
  mixer->copyAllRoutingsToAllPresets();
  select(1);
  EXPECT_TRUE(in->isConnectedTo(fromA) && !in->isConnectedTo(fromB));
}

TEST_F(ConnectionsTest, AStaticModuleIsWiredInAllPresetsOfItsPartner) {
  numPresets = 3;
  Mixer *one = Mixer::newModule(mm()), *two = Mixer::newModule(mm());
  // The flag is set before the modules go into the stack, so they are static from the start.
  one->isStatic = two->isStatic = true;
  put(one);
  put(two);
  Synth* synth = add<Synth>();
  one->addPortRefParam(Mixer::kAudioIn, synth->getPort(kAudioPort, kOutputPort, 0)->getPortRef());
  // Preset 0 is current, yet the synth names the static mixer in preset 2 as well. Taking the
  // cable away has to clear all of them in the same way.
  EXPECT_EQ(refs(synth, Synth::kAudioOut, 2), refTo(one));
  one->removePortRefParam(Mixer::kAudioIn, synth->getPort(kAudioPort, kOutputPort, 0)->getPortRef());
  EXPECT_EQ(refs(synth, Synth::kAudioOut, 2), "- ");
}

// The window keeps only the number of an edit.
TEST_F(ConnectionsTest, EditsAreUndoneByTheirNumber) {
  Mixer* mixer = add<Mixer>();
  const PortRef ref = add<Synth>()->getPort(kAudioPort, kOutputPort, 0)->getPortRef();
  const entityId it = mixer->getEntityId();
  const auto send = [&](Command* command) {
    // Undo and redo below carry no port or list, only this 70, so the module must have kept what
    // the edit with that number did.
    command->setUndoRefNum(70);
    mixer->handleEvent(command);
    return refs(mixer, Mixer::kAudioIn);
  };
  using quarlo_event::ParamChangeCommand;
  const std::string wired = refTo(module(1));
  EXPECT_EQ(
      send(ParamChangeCommand::newParamChangeCmd(mm(), quarlo_event::kAddPortRef, it, it, Mixer::kAudioIn, 0, ref, 1)),
      wired);
  // The second round shows that an undo and a redo do not use up what was kept.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(send(Command::newCmd(mm(), it, it, quarlo_event::kProxyUndo, 1)), "- ");
    EXPECT_EQ(send(Command::newCmd(mm(), it, it, quarlo_event::kProxyRedo, 1)), wired);
  }
}

// Two ends of cables for audio and notes. Its name is a letter.
class Link final : public ModuleType<Link> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tlnk"), "TestLink", "TestLink", "Link", "Test_Link"};
  enum Param : unsigned { kMidiOut = 188, kMidiIn = 191, kAudioIn = 192, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kAudioIn, "Audio In", 0), portParam(kAudioOut, "Audio", 0),
                                       portParam(kMidiIn, "MIDI In", 0), portParam(kMidiOut, "MIDI", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2},
                                        {"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};
  // The same tests run for audio and for notes; these two turn the type into the list of that
  // type.
  static unsigned out(PortType type) { return type == kAudioPort ? kAudioOut : kMidiOut; }
  static unsigned in(PortType type) { return type == kAudioPort ? kAudioIn : kMidiIn; }
  // Only an effect can be put into a cable, and only for the type that the test has chosen.
  std::optional<InsertPorts> insertPorts() const override {
    return isEffect ? std::optional(InsertPorts{in(type), out(type), type}) : std::nullopt;
  }
  void render(RenderContext* context) override {
    for (const MidiEvent* event = midiOf(context, kMidiIn)[0]; event; event = event->getNextEvent()) heard.track(event);
    // The event is taken out of next as it is sent, so it goes out in one pass and not again in
    // the following ones.
    if (const Ref<MidiEvent> event = std::exchange(next, nullptr)) addMidiEvent(midiOf(context, kMidiOut)[0], event);
  }
  PortType type = kAudioPort;
  bool isEffect = false;
  Ref<MidiEvent> next;
  // Empty once every note that arrived has been let go, so a lost note-off shows here.
  NoteTracker heard;
};

class JoinedStacks : public ProjectFixture {
 protected:
  JoinedStacks() { Link::createModuleMeta(); }
  Link* add(Group* stack, const char* name) {
    Link* link = Link::newModule(mm());
    link->name = String::newFromCString(mm(), name);
    // One before the end, since the output module has to stay last.
    stack->addModule(link, int(stack->getNumModules()) - 1);
    return link;
  }
  template <class Type = Port>
  Type* addEnginePort(PortType type, PortMode mode, unsigned id) {
    // Builds a port of the engine itself, which belongs to no module; letterOf() recognises the
    // main mix by that.
    Ref<PortMeta> meta = PortMeta::newPortMeta(mm());
    meta->portType = type;
    meta->portMode = mode;
    meta->portId = id;
    meta->numChannels = 2;
    Type* port = Type::make(mm());
    port->init(meta, kEnginePatchbay, engine, context, nullptr);
    engine->addPort(port);
    return port;
  }
  Group *stack = addStack("Lead"), *other = addStack("Other");
};

TEST_F(JoinedStacks, KeepNoNoteWhenOneIsMoved) {
  auto* bus = addEnginePort<BusPort>(kMidiPort, kInputPort, kFirstBusPort);
  auto* fromBus = addEnginePort<BusPort>(kMidiPort, kOutputPort, kFirstBusPort);
  // The two halves of a bus must know each other: what is written to the input comes out of the
  // output.
  bus->setSiblingPort(fromBus);
  fromBus->setSiblingPort(bus);
  Link *hand = add(stack, "a"), *synth = add(other, "b");
  start();
  hand->addPortRefParam(Link::kMidiOut, bus->getPortRef());
  synth->addPortRefParam(Link::kMidiIn, fromBus->getPortRef());
  hand->updateConnections();
  synth->updateConnections();
  for (int round = 0; round < 4; ++round) {
    hand->next = MidiEvent::newNoteOnEvent(mm(), 0, 60, 1);
    // Two passes give the note time to cross the bus whichever of the two stacks is rendered
    // first.
    for (int i = 0; i < 2; ++i) render();
    ASSERT_FALSE(synth->heard.isEmpty());
    hand->next = MidiEvent::newNoteOffEvent(mm(), 0, 60, 1);
    render();
    // Even rounds put the first stack behind the other, odd rounds bring it back to place 1. Each
    // move falls between sending the note-off and hearing it, where a change of order could lose
    // it.
    round % 2 ? session->moveGroup(2, 1) : session->moveGroup(1, 3);
    for (int i = 0; i < 2; ++i) render();
    EXPECT_TRUE(synth->heard.isEmpty()) << round;
  }
}

// Their presets have nothing to do with each other.
TEST_F(JoinedStacks, AreJoinedInAllPresetsOrInNone) {
  Link *hand = add(stack, "a"), *synth = add(other, "b");
  start();
  for (int n = 0; n < 2; ++n) stack->snapshotPreset();
  // Steps through the three presets of the first stack while the other stays in its own. A cable
  // that is kept in only some presets would read like "x--".
  const auto wired = [&] {
    std::string text;
    for (const unsigned n : {0, 1, 2}) {
      stack->setPreset(n);
      text +=
          hand->getPort(kMidiPort, kOutputPort, 0)->isConnectedTo(synth->getPort(kMidiPort, kInputPort, 0)) ? "x" : "-";
    }
    return text;
  };
  // The same cable seen from its two ends, each with its list and the port it has to name.
  const struct End {
    Link* link;
    unsigned list;
    PortRef other;
  } ends[] = {{hand, Link::kMidiOut, synth->getPort(kMidiPort, kInputPort, 0)->getPortRef()},
              {synth, Link::kMidiIn, hand->getPort(kMidiPort, kOutputPort, 0)->getPortRef()}};
  // All four pairs are tried: laid from either end and taken away from either end. Only the end
  // that was edited updates its connections, so the other must follow by itself.
  for (const End& from : ends)
    for (const End& at : ends) {
      from.link->addPortRefParam(from.list, from.other);
      from.link->updateConnections(from.list);
      EXPECT_EQ(wired(), "xxx") << from.link->nameText();
      at.link->removePortRefParam(at.list, at.other);
      at.link->updateConnections(at.list);
      EXPECT_EQ(wired(), "---") << from.link->nameText() << at.link->nameText();
    }
}

// What is done to the effect f, and to the cables: "af" leads from a to f. The stack is "i", its input, the letters in
// their order (w has no sound) and "o", its output. x and y stand in another stack, and m is the main mix.
struct EffectCase {
  const char *name, *stack, *cables;
  // Counts the letters from 0, before the effect leaves its place.
  int to;  // in front of which letter it goes, or one of these
  // Negative, so that they cannot be taken for a place among the letters.
  enum Deed { kDeleted = -1, kAdded = -2 };
  const char* after;
};
// GoogleTest finds this by the type of its argument and prints the name of a case instead of its
// bytes.
void PrintTo(const EffectCase& c, std::ostream* out) { *out << c.name; }

class MovedEffects : public JoinedStacks, public testing::WithParamInterface<std::tuple<EffectCase, PortType>> {
 protected:
  void add(Group* stack, char letter) {
    // The witness has none of the ports that end() looks for, so no cable can lead to it.
    if (letter == 'w') return stack->addModule(Witness::newModule(mm()), int(stack->getNumModules()) - 1);
    Link* link = JoinedStacks::add(stack, std::string(1, letter).c_str());
    // These are set after the module has joined its stack. While it is being added it is no effect
    // yet and offers no insert ports, so the cables are left to the test.
    link->type = std::get<PortType>(GetParam());
    // The letters f, g and h are effects; a, b, c, x and y are instruments.
    link->isEffect = letter >= 'f' && letter <= 'h';
    link->setIsAutoRouted(link->isEffect);
  }
  char letterOf(const Port& port) const {
    const StandardModule* module = port.getModule();
    // A port without a module can only be the mix. The input and output modules are recognised by
    // identity, all others by the first letter of their name.
    return !module                                ? 'm'
           : module == stack->getGroupInModule()  ? 'i'
           : module == stack->getGroupOutModule() ? 'o'
                                                  : *module->nameText();
  }
  // Finds the port of a letter in either stack, or null if the case does not use it. The mode
  // serves as a truth value here, which works only as long as kInputPort is zero. The mix has an
  // input only, whatever mode is asked for.
  Port* end(char letter, PortMode mode) const {
    const PortType type = std::get<PortType>(GetParam());
    if (letter == 'm') return engine->getPort(type, kInputPort, kMix);
    for (const Group* group : {stack, other})
      for (size_t i = 0; i < group->getNumModules(); ++i)
        if (Port* port = group->getModule(i)->getPortByParamId(mode ? Link::out(type) : Link::in(type));
            port && letterOf(*port) == letter)
          return port;
    return nullptr;
  }
  // Reads the live links, not the lists, by following each output until it has no further partner.
  // The set puts the cables in alphabetical order, so the table has to write them in that order,
  // and it reveals a cable that was laid twice.
  std::string cables() const {
    std::set<std::string> found;
    for (const char letter : "iabcfghxy"sv)
      if (const Port* from = end(letter, kOutputPort))
        for (unsigned i = 0; const Port* to = from->getConnectedPort(i); ++i)
          EXPECT_TRUE(found.insert({letter, letterOf(*to)}).second) << "twice";
    std::string text;
    for (const std::string& cable : found) text += (text.empty() ? "" : " ") + cable;
    return text;
  }
  static constexpr unsigned kMix = 5;
};

TEST_P(MovedEffects, LeaveNobodyUnheard) {
  const auto& [how, type] = GetParam();
  addEnginePort(type, kInputPort, kMix);
  for (const char letter : std::string_view(how.stack)) add(stack, letter);
  for (const char letter : {'x', 'y'}) add(other, letter);
  start();
  // A cable takes two letters and a blank. The last one has no blank, so the step is 2 there and
  // ends on the terminating zero instead of beyond it.
  for (const char* cable = how.cables; *cable; cable += cable[2] ? 3 : 2) {
    StandardModule* from = end(cable[0], kOutputPort)->getModule();
    from->addPortRefParam(Link::out(type), end(cable[1], kInputPort)->getPortRef());
    from->updateConnections(Link::out(type));
  }
  // Makes sure that the case starts from exactly its own cables and that setting up the stacks has
  // laid no others.
  ASSERT_EQ(cables(), how.cables);
  StandardModule* effect = end('f', kInputPort)->getModule();
  // For "abfg" and 4 the target is 6, the place of the output; f leaves index 4 and so lands at 5,
  // behind g.
  const int first = 2;  // after the input and the witness
  if (how.to == EffectCase::kDeleted)
    stack->deleteModule(effect->getEntityId(), false);
  else if (how.to == EffectCase::kAdded)
    effect->autoConnect();
  else
    stack->moveModule(effect->getEntityId(), stack->getIndexForModule(effect), first + how.to);
  EXPECT_EQ(cables(), how.after);
}

// On deletion each source of f is joined to each of its targets: a and y to m, o and x make six
// cables. One that exists already is not doubled, and a module is not joined to itself, so "af fa
// fo" leaves just "ao". On a move the old place is bridged in the same way, and f is put in behind
// or before its new neighbour, as "af bf fg go" becomes "ag bg fo gf". Unlike on deletion, cables
// to other stacks and the mix stay with a moved effect, and so does its own feedback.
constexpr EffectCase kEffectCases[] = {
    {"OneOfAChainGoes", "afg", "af fg go", EffectCase::kDeleted, "ag go"},
    {"TwoGoThroughOne", "abf", "af bf fo", EffectCase::kDeleted, "ao bo"},
    {"OnePlaysToTwo", "afgh", "af fg fh go ho", EffectCase::kDeleted, "ag ah go ho"},
    {"OneIsAlsoHeardPastIt", "af", "af ao fo", EffectCase::kDeleted, "ao"},
    {"OneHearsItself", "af", "af fa fo", EffectCase::kDeleted, "ao"},
    {"OtherStacksAndTheMix", "af", "af fm fo fx yf", EffectCase::kDeleted, "am ao ax ym yo yx"},
    {"BelowTheNext", "abfg", "af bf fg go", 4, "ag bg fo gf"},
    {"AboveTheOneBefore", "agf", "ag fo gf", 1, "af fg go"},
    {"BelowAnInstrumentThatItPlays", "fcg", "fc fg go if", 3, "fo gf ic ig"},
    {"WithItsOwnFeedback", "afg", "af ff fg go", 3, "ag ff fo gf"},
    {"PastWhatHasNoSound", "abfw", "af ao bf fo", 4, "af ao bf fo"},
    {"BelowAnInstrumentBelowItsEffect", "gaf", "ag go", EffectCase::kAdded, "af fg go"},
    {"CablesToOtherStacksStay", "afg", "af fg fm fx go yf", 3, "ag fm fo fx gf yf"},
};
// Thirteen cases with two port types make 26 tests.
INSTANTIATE_TEST_SUITE_P(Cases, MovedEffects,
                         testing::Combine(testing::ValuesIn(kEffectCases), testing::Values(kAudioPort, kMidiPort)),
                         [](const auto& info) {
                           // Names must differ within the suite, so the type is added to that of
                           // the case, as in OneOfAChainGoesAudio.
                           return std::get<0>(info.param).name +
                                  std::string(std::get<1>(info.param) == kAudioPort ? "Audio" : "Notes");
                         });

}  // namespace
}  // namespace quarlo_model
