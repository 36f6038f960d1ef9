/*
 * Plays knobs, buttons and OSC packets into a running program and checks what they do to the mix
 * and the modules, and what is sent back. In most tests a control is linked with learn, raw MIDI
 * bytes or UDP packets follow, and the parameter is read afterwards. Window, dispatcher and engine
 * each work in a domain of their own, so changes travel as messages and commands, and a test has
 * to let the program run before it looks. Two tests flood the program and measure memory, lost
 * events and what the render thread does.
 */
#include <malloc.h>

#include <filesystem>

#include "model/library/class_register.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/sequencers/sequencer.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"
#include "support/controller_fixture.h"
#include "support/realtime_guard.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

// The set-ups that the program finds when it starts: a box with a knob and a button, and a program that sends OSC.
class StoredSetups {
 protected:
  // No program runs yet, so the constructor brings its own memory manager and domain, and only the
  // saved files outlive it. oscPort is a member initializer and thus already has its value when
  // the body reads it.
  StoredSetups() {
    registerClasses();
    quarlo_base::MemoryManager memory;
    quarlo_base::Domain domain(memory, quarlo_base::kUiDomain);
    const quarlo_base::DomainScope scope(domain);
    KaleiFileUtils::saveControllerSpecFile(box(&memory, "Box"));
    ControllerSpec* tablet = newControllerSpec(&memory, 11);
    tablet->name = tablet->uuid = String::newFromCString(&memory, "Tablet");
    tablet->oscPortNum = oscPort;
    KaleiFileUtils::saveControllerSpecFile(tablet);
    // The pool is emptied while the scope and the memory manager behind it still exist; the locals
    // then die in reverse order, the memory last.
    domain.clearAutoreleasePool();
  }
  // Takes the whole folder, so set-ups that a test saved in it go too.
  ~StoredSetups() { std::filesystem::remove_all(KaleiFileUtils::getPathnameForControllerSpecs()); }

  // One string serves as name, uuid and both port names, so a device plugged in under that name
  // matches. Key 1 is controller 21 and key 18 is note 36, the two controls that the tests play.
  static ControllerSpec* box(MemoryManager* mm, const char* name) {
    ControllerSpec* spec = newControllerSpec(mm, 21);
    spec->name = spec->uuid = String::newFromCString(mm, name);
    spec->setMidiInputName(0, spec->name);
    spec->setMidiOutputName(0, spec->name);
    spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(mm, 21, 0));
    spec->setEventMeta(18, MidiEventMeta::newMidiNoteOnMeta(mm, 36, 0));
    return spec;
  }
  // Stored in the Tablet set-up and used by the tests as the port to send to.
  const unsigned oscPort = UdpPeer::freePort();
};

// The order of the bases matters: StoredSetups is built first, so its files are on disk before the
// fixture begins, and is destroyed last.
class Controllers : public StoredSetups, public ControllerFixture {
 protected:
  // The OSC addresses below spell out 437 as text, so a new id has to be changed there as well.
  static constexpr unsigned kVolume = 437, kMute = 58;
  // Sends a command that makes the parameter wait for a control, or undoes that, depending on
  // type. Without a module the mix is the target. The next fitting control that moves is then
  // linked.
  void learn(unsigned type, unsigned paramId = kVolume, StandardModule* module = nullptr) {
    const entityId id = (module ? module : mix())->getEntityId();
    send([&](MemoryManager* mm) { return PropertyCommand::newLearnCmd(mm, type, ui(), id, paramId); });
  }
  // Subscribes the window to the mix's parameter changes and runs once, so that the subscription
  // is in place before the test goes on.
  void showMix() {  // in a window
    const entityId id = mix()->getEntityId();
    {
      const quarlo_base::DomainScope scope(app->getUi());
      app->getUi().subscribeToPropertyChange(ui(), id, kPropChangedParams);
    }
    run();
  }
};

// The dispatch exists from the start, made from the stored file, and plugging in or out only
// switches it on and off.
TEST_F(Controllers, AreFoundWhenTheirDeviceAppears) {
  ASSERT_TRUE(dispatch("Box"));
  EXPECT_FALSE(dispatch("Box")->getEnabled());
  plugIn();
  EXPECT_TRUE(dispatch("Box")->getEnabled());
  learn(kMidiLearnForParam);
  play({0x90, 36, 0});  // a button that is let go
  play({0xB2, 21, 0x40});
  play({0xB2, 22, 0x7F});  // not a control of the set-up
  play({0xB2, 21, 0x7F});
  // 127 is the top of a 7-bit control and lands on the top of the volume, 110. Controller 22
  // didn't take the link, though it moved in between.
  EXPECT_FLOAT_EQ(volume(), 110);
  learn(kMidiLearnForParam, kMute);
  int muted = 0;
  // Each press toggles, and neither form of release, a note-off or a note-on with velocity 0, may
  // toggle again, so the expected values are 1, 0, 1.
  for (const uint8_t release : {0x80, 0x90, 0x80}) {  // the press that is learned counts too
    play({0x90, 36, 100});
    play({release, 36, 0});
    EXPECT_EQ(mix()->getIntParamById(kMute), muted = !muted);
  }

  unplug();
  EXPECT_FALSE(dispatch("Box")->getEnabled());
  plugIn();
  // Nothing is learned again here: the link has to survive the unplugging, and takes the volume
  // from 110 to 0.
  play({0xB2, 21, 0});
  EXPECT_FLOAT_EQ(volume(), 0);
}

TEST_F(Controllers, GatesThatTheyDrawAreToBeSaved) {
  send(createCommand("Qz05_GateSeq", kAfterInput, 1));
  // The command must have passed through the engine before the new module can be fetched from its
  // stack.
  run(16);
  plugIn();
  StandardModule* gates = session()->getGroup(1)->getModule(1);
  learn(kMidiLearnForParam, quarlo_module::kSeqStepValueID, gates);
  EXPECT_TRUE(edits({0xB0, 21, 127}));
  EXPECT_EQ(gates->getFloatParamById(quarlo_module::kSeqStepValueID), 1);

  learn(kOscLearnForParam, quarlo_module::kSeqStepValueID, gates);
  // Cleared after learning, so that only the fader's packet can set the flag again.
  session()->setChanged(false);
  UdpPeer().send(oscPort, oscMessage("/1/fader", 0.25f));
  run();
  EXPECT_TRUE(session()->getChanged());
  EXPECT_EQ(gates->getFloatParamById(quarlo_module::kSeqStepValueID), 0.25f);
}

// A learn that still waits is cancelled by an unlearn of the same kind for the same parameter, and
// by no other.
TEST_F(Controllers, UnlearningTakesBackWhatStillWaits) {
  plugIn();
  const float before = volume();
  const auto turn = [&] {
    for (const uint8_t value : {0x20, 0x40}) play({0xB2, 21, value});
  };
  learn(kMidiLearnForParam);
  learn(kMidiUnlearnForParam);
  turn();
  EXPECT_EQ(volume(), before);
  learn(kMidiLearnForParam);
  // Neither of these two fits the waiting MIDI learn for the volume: one is for OSC, the other for
  // the mute. The knob must therefore still get linked.
  learn(kOscUnlearnForParam);
  learn(kMidiUnlearnForParam, kMute);
  turn();
  EXPECT_NE(volume(), before) << "others were taken back";
}

TEST_F(Controllers, GetTheirValuesBack) {
  app->getEngine().getRenderContext()->reflectLearnedParams = true;
  plugIn();
  learn(kMidiLearnForParam);
  play({0xB2, 21, 0x40});
  showMix();
  // Fetches what was sent so far, so that the later call returns only what the command causes.
  midi->sent(lights);
  const entityId id = mix()->getEntityId();
  send([&](MemoryManager* mm) { return ParamChangeCommand::newSetParamCmd(mm, ui(), id, kVolume, 0, 55.f, 0); });
  run(100);
  const auto sent = midi->sent(lights);
  ASSERT_FALSE(sent.empty());
  // 55 is half of 110, hence 63.5 of 127, which goes out as 64 or 0x40. It uses the channel and
  // controller number that the knob itself sent.
  EXPECT_EQ(sent.back().bytes, (std::vector<uint8_t>{0xB2, 21, 0x40}));
}

TEST_F(Controllers, OtherProgramsSendOsc) {
  UdpPeer tablet;
  // Hides the fixture's send within this test, which is why the command further down names
  // ControllerFixture.
  const auto send = [&](const std::string& packet) {
    tablet.send(oscPort, packet);
    run();
  };
  {
    const quarlo_base::DomainScope scope(app->getEngine());
    mix()->name = String::newFromCString(mix()->mm(), "Drums");
  }
  send(oscMessage("/Quarlo/SetParam/Drums/437/0", 0.75f));
  EXPECT_FLOAT_EQ(volume(), 0.75f);
  // The value at the end of the address counts instead of the argument 1, and 200.7 is cut to the
  // top of the volume, 110.
  send(oscMessage("/Quarlo/SetParam/Drums/437/0/200.7", 1));
  EXPECT_FLOAT_EQ(volume(), 110);
  // An index, a name and an id that fit nothing. The volume has to stay at 110, which is checked
  // after the release.
  for (const char* unused :
       {"/Quarlo/SetParam/Drums/437/9", "/Quarlo/SetParam/Bass/437/0", "/Quarlo/SetParam/Drums/9/0"})
    send(oscMessage(unused, 1));
  send(oscMessage("/Quarlo/SetParam/Drums/437/0", 0));  // a release
  EXPECT_FLOAT_EQ(volume(), 110);

  std::string name;
  {
    const quarlo_base::DomainScope scope(app->getEngine());
    name = session()->getGroup(1)->nameText();
    session()->getGroup(1)->dupPreset();
  }
  ASSERT_EQ(session()->getGroup(1)->getCurrPresetNum(), 1u);
  // Addresses count presets from 1: with two presets, 0 and 3 hit nothing and 1 selects the one
  // with index 0.
  for (const char* preset : {"0", "3", "1"}) send(oscMessage("/Quarlo/SetPreset/" + name + "/" + preset, 1));
  EXPECT_EQ(session()->getGroup(1)->getCurrPresetNum(), 0u);

  learn(kOscLearnForParam);
  send(oscMessage("/1/fader", 1));
  send(oscMessage("/1/fader", 0.5f));
  // A learned fader sends a share of the range, so 0.5 gives 55, whereas the direct address above
  // took 0.75 as the volume itself.
  EXPECT_FLOAT_EQ(volume(), 55);

  showMix();
  run(100);
  // Empties the tablet's socket of earlier packets, so that the next one read is the answer to the
  // command.
  while (!tablet.receive().empty()) {
  }
  const entityId id = mix()->getEntityId();
  ControllerFixture::send(
      [&](MemoryManager* mm) { return ParamChangeCommand::newSetParamCmd(mm, ui(), id, kVolume, 0, 27.5f, 0); });
  run(100);
  // 27.5 of 110 is 0.25, and it comes back under the address that was learned.
  EXPECT_EQ(tablet.receive(), oscMessage("/1/fader", 0.25f));
}

TEST_F(Controllers, OscReachesTheStepsThatASequenceHasGrownBy) {
  constexpr unsigned kValue = quarlo_module::kSeqStepValueID, kStep = 40;
  const UdpPeer tablet;
  send(createCommand("Qz05_MonoNote", kAfterInput));
  run(16);
  StandardModule* sequence = session()->getGroup(1)->getModule(1);
  // Setting step 40 makes the sequence longer first; the packet must then reach a step that wasn't
  // there when the module was made.
  inEngine([&] {
    sequence->name = String::newFromCString(sequence->mm(), "Notes");
    sequence->setFloatParamById(kValue, kStep, 1);
  });
  tablet.send(oscPort, oscMessage("/Quarlo/SetParam/Notes/" + std::to_string(kValue) + "/40", 5));
  run();
  EXPECT_EQ(sequence->getFloatParamById(kValue, kStep), 5);
}

TEST_F(Controllers, ATakenOscPortIsToldOnce) {
  // Holds its port for the whole test, so that the new set-up can't open it.
  const UdpPeer other;
  save([&](MemoryManager* mm) {
    ControllerSpec* spec = newSetup(mm, 11, "Phone");
    spec->oscPortNum = other.port();
    return spec;
  });
  plugIn();
  // The kind of a log message is kLogLine plus its level, so only user errors are counted.
  constexpr unsigned kUserError = kLogLine + unsigned(quarlo_base::kLogUserError);
  ASSERT_EQ(count(kUserError), 1u);
  const std::string text = as<String>(find<StandardMessage>(kUserError)->getValue())->str();
  EXPECT_NE(text.find(std::to_string(other.port())), text.npos) << text;
}

// Anybody in the network may send, faster than the engine takes.
TEST_F(Controllers, AFloodOfOscFillsNoMemory) {
  constexpr int kMegabyte = 1 << 20;
  const UdpPeer tablet;
  // One packet holds 1000 messages, so 600 packets bring 600,000, while the loop runs the
  // dispatcher and never the engine.
  const std::string flood = oscBundle(std::vector<std::string>(1000, oscMessage("/Quarlo/SetParam/Drums/437/0", 0.5f)));
  // Large blocks are mapped on their own and are missing from uordblks, so hblkhd is added.
  const auto used = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
  const size_t before = used();
  for (int i = 0; i < 600; ++i) {
    tablet.send(oscPort, flood);
    app->getDispatcher().pass(0);
  }
  EXPECT_LT((used() - before) / kMegabyte, 60u);
  // Works off what the flood left before the mix gets the name Drums; the single 0.75 then shows
  // that packets are still taken.
  run(800);
  inEngine([&] { mix()->name = String::newFromCString(mix()->mm(), "Drums"); });
  tablet.send(oscPort, oscMessage("/Quarlo/SetParam/Drums/437/0", 0.75f));
  run();
  EXPECT_FLOAT_EQ(volume(), 0.75f);
}

// Counts what the render thread may not do.
struct GuardedThread final : platform::AudioClient {
  explicit GuardedThread(platform::AudioClient& engine) : engine(engine) {}
  void render(const platform::AudioBlock& block) noexcept override {
    if (!faults) return engine.render(block);
    const RealtimeScope realtime(*faults);
    engine.render(block);
  }
  platform::AudioClient& engine;
  // While null, render passes straight through; once set, each render of the engine is watched.
  RealtimeFaults* faults = nullptr;
};

// What reaches the engine.
class Listener : public Class<Listener, quarlo_base::Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("lstn"), "Listener", "Listener"};
  void handleEvent(Event*) override { ++heard; }
  unsigned heard = 0;
};

// An engine takes few events a pass, and the dispatcher has many passes meanwhile: what comes in each must neither
// queue up nor get lost.
TEST_F(Controllers, AFloodOfMovementsPilesUpNowhere) {
  plugIn();
  learn(kMidiLearnForParam);
  play({0xB2, 21, 1});
  const UdpPeer tablet;
  Listener* listener;
  {
    Engine& engine = app->getEngine();
    const quarlo_base::DomainScope scope(engine);
    listener = Listener::make(engine.mm());
    listener->init(-1, quarlo_primitive::kRemoteEntity);
    // The events are made only for their hash, which depends on channel and controller or on the
    // address but not on the value, so the listener hears every movement of either control.
    for (const Event* event : std::initializer_list<Event*>{MidiEvent::newCcEvent(engine.mm(), 2, 21, 0),
                                                            OscEvent::newOscEvent(engine.mm(), "/1/fader", 0.f)})
      engine.getNotificationManager().subscribe(listener->getEntityId(), engine.getEntityId(), event->hash());
  }
  showMix();
  forget();

  // 200 × 40 gives 8000 turns with one message of each sort, and the engine renders in every
  // fortieth turn. The first 20 renders may still allocate, because the guard starts at turn 800.
  constexpr unsigned kPasses = 200, kMeanwhile = 40, kWarm = 20;
  RealtimeFaults faults;
  GuardedThread thread(app->getEngine());
  device = std::make_unique<platform::ManualAudio>(thread, 2, 2, 48000);
  for (unsigned i = 0; i < kPasses * kMeanwhile; ++i) {
    midi->play(source, std::vector<uint8_t>{0xB2, 21, uint8_t(i % 128)});
    tablet.send(oscPort, oscMessage("/1/fader", 0.5f));
    app->getDispatcher().pass(0);
    if (i % kMeanwhile) continue;
    if (i == kWarm * kMeanwhile) thread.faults = &faults;
    device->run(64);
    app->pass();
  }
  run(4);
  // The device belongs to the fixture and outlives the local thread object, so it is replaced by
  // one that calls the engine directly.
  device = std::make_unique<platform::ManualAudio>(app->getEngine(), 2, 2, 48000);
  EXPECT_EQ(faults.total(), 0);
  EXPECT_EQ(listener->heard, 2 * kPasses * kMeanwhile);
  // The last turn is 7999, whose remainder by 128 is 63, and 63 × 110 / 127 is about 54.57.
  EXPECT_NEAR(volume(), (kPasses * kMeanwhile - 1) % 128 * 110 / 127.0, 1e-3);
  EXPECT_LT(told.size(), 20u) << "the windows hear of the latest value, some 30 times a second";
}

TEST_F(Controllers, SetupsComeAndGoWhileTheyRun) {
  plugIn("Knobs");
  // The device is already there when its set-up arrives, and the dispatch must find it all the
  // same.
  tell(kRmUpdateRunningCtlrSpec, [&](StandardMessage* m) { m->setValue(box(app->getUi().mm(), "Knobs")); });
  ASSERT_TRUE(dispatch("Knobs"));
  EXPECT_EQ(dispatch("Knobs")->getNumRemoteManagers(), 1u);
  learn(kMidiLearnForParam);
  play({0xB0, 21, 0x7F});
  play({0xB0, 21, 0});
  EXPECT_FLOAT_EQ(volume(), 0);

  // Edited: another control.
  tell(kRmUpdateRunningCtlrSpec, [&](StandardMessage* m) {
    ControllerSpec* spec = box(app->getUi().mm(), "Knobs");
    spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(app->getUi().mm(), 50, 0));
    m->setValue(spec);
  });
  // Still one manager: the edited set-up replaces the running one of the same name. Controller 21
  // no longer belongs to it, so the volume stays at 0.
  EXPECT_EQ(dispatch("Knobs")->getNumRemoteManagers(), 1u);
  play({0xB0, 21, 0x7F});
  EXPECT_FLOAT_EQ(volume(), 0);

  const size_t managers = app->getEngine().getRemotes().size();
  // Deleting has to remove both halves, the dispatch and the engine's manager, and close the OSC
  // port.
  tell(kRmDeleteRemoteCtlr,
       [&](StandardMessage* m) { m->setArg(String::newFromCString(app->getUi().mm(), "Tablet")); });
  EXPECT_FALSE(dispatch("Tablet"));
  EXPECT_EQ(app->getEngine().getRemotes().size(), managers - 1);
  const UdpPeer other;
  EXPECT_FALSE(app->getDispatcher().getOscServers().getOscToolAtPort(oscPort));
}

// A set-up works through a dispatch on the dispatcher's side and a manager on the engine's, so
// each offered kind must be able to make both, even with no device present.
TEST_F(ControllerFixture, EveryKindOfSetUpThatIsOfferedHasBothHalves) {
  Dispatcher& hub = app->getDispatcher();
  const quarlo_base::DomainScope scope(hub);
  const auto* noDevices = quarlo_base::HashMap::newHashMap(hub.mm(), 1);
  for (const SetupType& type : setupTypes()) {
    if (!type.isOffered) continue;
    SCOPED_TRACE(type.name);
    ControllerSpec* spec = newControllerSpec(hub.mm(), type.type);
    ASSERT_TRUE(spec);
    spec->oscPortNum = UdpPeer::freePort();
    spec->setupForRemoteControl();
    RemoteDispatch* dispatch = spec->createRemoteDispatch(false, noDevices, noDevices);
    RemoteManager* manager = spec->createRemoteManager(false);
    ASSERT_TRUE(dispatch && manager);
    dispatch->prepareForNewControllerSpec();  // closes its port
    dispatch->removeFromDomain();
    manager->removeFromDomain();
  }
}

}  // namespace
}  // namespace quarlo_model
