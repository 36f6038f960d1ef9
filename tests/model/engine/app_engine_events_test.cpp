/*
 * Drives the engine with commands, messages and MIDI, and checks its answers, its model lock and
 * its output. The hub stands at the dispatcher's end: it answers offline commands itself while its
 * works flag is set, and otherwise keeps them in its waiting list until a test finishes them. As
 * long as such a command is out, the engine holds its model lock and puts off changes to the
 * model. Sent events take effect when passes are run, whereas direct calls on the model are mostly
 * made inside the engine's domain.
 */
#include <fstream>

#include "model/runtime/base/values.h"
#include "model/runtime/events/param_change.h"
#include "support/engine_fixture.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::EntityRef;
using quarlo_base::Float;
using quarlo_base::Integer;
using quarlo_module::TestTone;

class AppEngineEventsTest : public EngineFixture {
 protected:
  AppEngineEventsTest() { start(); }
  // The window is named as the sender, so the results of a save are looked for in what the window
  // received, although the hub does the work.
  OfflineCommand* offline(MemoryManager* mm, unsigned type, Object* arg, entityId entity) {
    return OfflineCommand::newOfflineCmd(mm, window.getEntityId(), engine->getEntityId(), engine->getEntityId(), type,
                                         arg, EntityRef::newEntityRef(mm, entity));
  }
  void setLevel(float level) {
    send([&](auto* mm) {
      return ParamChangeCommand::newSetParamCmd(mm, hub.getEntityId(), module(1, 1)->getEntityId(), TestTone::kLevel, 0,
                                                level, 0);
    });
  }
  // Reads the module directly, so it shows what the engine has applied and not what was merely
  // sent.
  float level() { return module(1, 1)->getFloatParamById(TestTone::kLevel); }
  long told(const auto& window, unsigned what) { return std::ranges::count(window, what); }
  // The news is a list whose order counts: the new endpoint, a map that is empty here, and the
  // full patchbay spec that is to follow. The ports are specified as inputs of the device with ids
  // from 1 up, and the tests find them as output ports of the patchbay, from which modules read.
  void tellOfPads(uint32_t pads, unsigned ports) {  // a new device, with so many ports in the patchbay
    send([&](auto* mm) {
      const Ref<PatchbaySpec> next = spec(2);
      for (unsigned id = 1; id <= ports; ++id) {
        PortSpec* port = PortSpec::newPortSpec(mm);
        port->name = port->deviceName = String::newFromCString(mm, "Pads");
        port->portType = kMidiPort;
        port->portMode = kInputPort;
        port->portId = id;
        next->addPortSpec(port);
      }
      ArrayList* news = ArrayList::newArray(mm);
      news->add(endpoint("Pads", pads, 79));
      news->add(HashMap::newHashMap(mm));
      news->add(next);
      return PropertyChangedMessage::newMsg(mm, hub.getEntityId(), engine->getEntityId(), kMidiEnvironment, nullptr,
                                            news);
    });
  }
};

// The first answer must not let the engine change what the dispatcher still reads for the second.
TEST_F(AppEngineEventsTest, TheModelIsHeldUntilTheLastOfflineCommandIsBack) {
  Session* session = addSession<TestTone>();
  run(20);
  // From here the hub keeps commands instead of answering them, so the test decides when each
  // comes back.
  hub.works = false;
  for (int i = 0; i < 2; ++i)
    send([&](auto* mm) { return offline(mm, kOlGenRtaReport, nullptr, session->getEntityId()); });
  run(4);
  EXPECT_EQ(hub.waiting.size(), 1u) << "the second waits while the first is out";
  EXPECT_EQ(engine->getModelLock(), 1u);
  {  // a module asks for another while it renders
    // Sent by the engine itself, this command does not queue behind the one that is out, and the
    // lock rises to 2.
    const DomainScope scope(*engine);
    OfflineCommand* second = offline(&engineMemory, kOlGenRtaReport, nullptr, session->getEntityId());
    engine->sendCommand(second);
  }
  // The change has to wait behind the lock. The level stays at 0.5 through the first answer, which
  // only takes the lock from 2 to 1, and becomes 0.25 once the lock is 0.
  setLevel(0.25f);
  run(4);
  EXPECT_EQ(engine->getModelLock(), 2u);
  EXPECT_EQ(level(), 0.5f);
  const auto answer = [&] {
    const DomainScope scope(hub);
    hub.finish(hub.waiting.front());
    hub.waiting.erase(hub.waiting.begin());
    hub.finishPass();
  };
  answer();
  run(4);
  EXPECT_EQ(engine->getModelLock(), 1u);
  EXPECT_EQ(level(), 0.5f);
  // The second command sent at the start is still queued in the engine and goes out after this
  // answer. The hub must work again by then, or the lock would be taken and not given back.
  hub.works = true;
  answer();
  run(8);
  EXPECT_EQ(engine->getModelLock(), 0u);
  EXPECT_EQ(level(), 0.25f);
  EXPECT_FALSE(engineMemory.isHeld());
}

TEST_F(AppEngineEventsTest, ALostParentLeavesTheEngineAnswering) {
  Session* session = addSession<TestTone>();
  // An id that belongs to no entity, used as the parent of a new module and as the subject of an
  // offline command. Neither may leave the lock held, which the level set afterwards proves by
  // arriving.
  const entityId gone{2, 77, 3, 9};
  send([&](auto* mm) {
    TestTone* orphan = TestTone::newModule(mm);
    orphan->removeFromDomain();
    return ModelEditCommand::newAddEntityCmd(mm, orphan, hub.getEntityId(), engine->getEntityId(), gone, 0);
  });
  send([&](auto* mm) { return offline(mm, kOlGenRtaReport, nullptr, gone); });
  setLevel(0.125f);
  run(10);
  EXPECT_EQ(engine->getModelLock(), 0u);
  EXPECT_EQ(level(), 0.125f);
  EXPECT_EQ(session->getNumGroups(), 2u);
}

TEST_F(AppEngineEventsTest, SavesOnRequestAndReportsToTheWindow) {
  ScratchFolder folder;
  // What the window received is cleared before each save, so the counts below concern one save
  // alone. No session is named in the command.
  const auto save = [&](const std::string& path) {
    window.received.clear();
    send([&](auto* mm) { return offline(mm, kOlSaveSession, String::newFromCString(mm, path), {}); });
    run(8);
  };
  // The type of the answer tells the outcome: kOlSaveSessionDone for success, and the unchanged
  // kOlSaveSession for failure, as here and with the folder that does not exist.
  save(folder / "none.kmp");  // without a project
  EXPECT_EQ(told(window.received, kOlSaveSession), 1);

  Session* session = addSession<TestTone>();
  session->setChanged(true);
  save(folder / "song.kmp");
  EXPECT_EQ(told(window.received, kOlSaveSessionDone), 1);
  EXPECT_FALSE(session->getChanged());
  EXPECT_TRUE(std::ifstream(folder / "song.kmp").good());
  save("/nowhere/song.kmp");
  EXPECT_EQ(told(window.received, kOlSaveSession), 1) << "a failure comes back as it was sent";
  EXPECT_EQ(engine->getModelLock(), 0u);

  hub.received.clear();
  // The same work asked for by an edit command from the hub, which is told kSessionSaved in
  // return.
  send([&](auto* mm) {
    return ModelEditCommand::newSaveSessionCmd(mm, String::newFromCString(mm, folder / "other.kmp"), hub.getEntityId(),
                                               engine->getEntityId(), session->getEntityId(), 0);
  });
  run(8);
  EXPECT_TRUE(std::ifstream(folder / "other.kmp").good());
  EXPECT_EQ(told(hub.received, kSessionSaved), 1);
}

TEST_F(AppEngineEventsTest, SavesAChangedProjectByItselfOnceTheTransportStands) {
  Session* session = addSession<TestTone>();
  clock()->start(engine->getRenderContext());
  session->setChanged(true);
  // Keeps the automatic save in the waiting list, where it can be inspected.
  hub.works = false;
  // 300 seconds at 48000 frames are 14.4 million frames, or 3515 whole blocks of 4096. Two more
  // bring it to 3517 blocks, just past five minutes.
  const unsigned fiveMinutes = 300 * 48000 / 4096 + 2;
  run(1, 4096);
  for (unsigned i = 0; i < fiveMinutes; ++i) device->run(4096);
  run(2);
  EXPECT_TRUE(hub.waiting.empty()) << "it plays";
  // The time has run out long before, so stopping is all that was missing and the save goes out
  // within three passes.
  clock()->clock.stop({engine->getRenderContext()->sampleTime, 0, 48000});
  run(3);
  ASSERT_EQ(hub.waiting.size(), 1u);
  EXPECT_EQ(hub.waiting[0]->getEventType(), unsigned(kOlAutoSaveSession));
}

TEST_F(AppEngineEventsTest, ClosesAllProjectsAtTheEnd) {
  addSession<TestTone>();
  addSession<TestTone>();
  EXPECT_EQ(engine->getNumSessions(), 2u);
  send([&](auto* mm) { return Command::newCmd(mm, hub.getEntityId(), engine->getEntityId(), kShutdown, 0); });
  run(4);
  EXPECT_EQ(engine->getNumSessions(), 0u);
  EXPECT_EQ(told(hub.received, kShutdown), 1);
  // The last sample is zero, so the output has gone silent and does not hold a remnant of the
  // tone.
  EXPECT_EQ(device->output(0).back(), 0);
}

// A device comes, and one goes with messages of it still waiting.
TEST_F(AppEngineEventsTest, FollowsMidiDevices) {
  const uint32_t pads = midi.addSource("Pads");
  const uint8_t note[] = {0x90, 60, 100};
  // Played before the news of the device is sent, so this note is still waiting when the patchbay
  // is replaced.
  midi.play(keys, note);
  tellOfPads(pads, 1);
  run(2);
  midi.play(pads, note);
  run();
  const Port* port = engine->getPatchbay()->getPort(kMidiPort, kOutputPort, 1);
  ASSERT_TRUE(port);
  EXPECT_EQ(port->getPortMeta()->paramId, 9301u);
  EXPECT_TRUE(port->getOwnBuffer()->midi()[0]);
}

TEST_F(AppEngineEventsTest, ManyDevicesLeaveTheBusesAlone) {
  // Output port 100 is a bus. With 100 device ports announced, the last would claim the same id,
  // so the bus is compared by address to show that it was neither replaced nor rebuilt.
  const auto bus = [this] { return engine->getPatchbay()->ports().get(kMidiPort, kOutputPort, 100); };
  const Port* const before = bus();
  const uint32_t pads = midi.addSource("Pads");
  tellOfPads(pads, 100);
  run(2);
  EXPECT_TRUE(engine->getPatchbay()->getPort(kMidiPort, kOutputPort, 99));
  EXPECT_EQ(bus(), before);
}

TEST_F(AppEngineEventsTest, WhateverBecomesOfAStackItsNotesEnd) {
  const auto closeAll = [this] { engine->handleEvent(Message::newMsg(&engineMemory, {}, {}, kPanelShutdown, 0)); };
  // Each case ends the stack's path to the synth in another way. In the stack, module 1 is the
  // tone that plays the note and module 2 is the group's output.
  const std::pair<const char*, std::function<void(Group*)>> cases[] = {
      {"muted", [](Group* stack) { stack->getModule(2)->setIntParamById(quarlo_module::GroupOut::kMute, 1); }},
      {"bypassed", [&](Group* stack) { stack->setProperty(2010, 0, Integer::newInteger(&engineMemory, 1), nullptr); }},
      {"its source deleted", [](Group* stack) { stack->deleteModule(stack->getModule(1)->getEntityId(), false); }},
      {"its cable pulled",
       [](Group* stack) {
         stack->getModule(2)->clearPortRefList(quarlo_module::GroupOut::kMidiOut);
         stack->getModule(2)->updateConnections(quarlo_module::GroupOut::kMidiOut);
       }},
      {"deleted", [&](Group* stack) { engine->getSession(0)->deleteGroup(stack->getEntityId(), false); }},
      {"the project closed", [&](Group*) { closeAll(); }},
  };
  for (const auto& [what, happens] : cases) {
    Session* session = addSession<TestTone>();
    module(1, 1)->setIntParamById(TestTone::kFrame, 3);  // plays a note
    run();
    // Fetches the note's beginning and drops it, so that the call after the change returns just
    // what came later.
    midi.sent(synth);
    {
      const DomainScope scope(*engine);
      // Stops further notes in the same scope as the change, so the one message expected
      // afterwards is the note off, status 0x80.
      module(1, 1)->setIntParamById(TestTone::kFrame, -1);
      happens(session->getGroup(1));
    }
    run(2);
    const auto sent = midi.sent(synth);
    ASSERT_EQ(sent.size(), 1u) << what;
    EXPECT_EQ(sent[0].bytes[0], 0x80) << what;
    const DomainScope scope(*engine);
    // Every case adds its own session, so this one is closed before the next, and module(1, 1)
    // then means the new one.
    closeAll();
  }
}

TEST_F(AppEngineEventsTest, TheWindowHearsWhetherTooManyTracksPlay) {
  addSession<TestTone>();
  {
    const DomainScope scope(*engine);
    Preset* preset = module(1, 1)->getPreset(0);
    // Records one change of the level, so one track plays: allowing 1 is enough and allowing 0 is
    // too few.
    preset->rtaRecordParamChange(1, 1, 1, TestTone::kLevel, 0, 0.5f);
    preset->rtaEndRecordings(2);
    clock()->start(engine->getRenderContext());
  }
  {
    const DomainScope scope(window);
    window.subscribeToPropertyChange(window.getEntityId(), engine->getEntityId(), kEngineRtaOverload);
    window.finishPass();
  }
  for (const unsigned allowed : {1u, 0u, 1u}) {
    engine->getRenderContext()->maxRtaTracksAllowed = allowed;
    run(4);
    EXPECT_EQ(engine->getRenderContext()->rtaOverload, allowed == 0);
  }
  // The first value leaves the flag as it was. Only the steps from 1 to 0 and back to 1 change it,
  // which makes two messages for three values.
  EXPECT_EQ(told(window.properties, kEngineRtaOverload), 2);
}

TEST_F(AppEngineEventsTest, AHostLeadsTheClocks) {
  addSession<TestTone>();
  std::vector<float> left(512), right(512);
  float* const out[] = {left.data(), right.data()};
  std::vector<unsigned> controlFrames;
  uint64_t now = 1'000'000'000;
  for (const bool playing : {false, true, true, false, false}) {
    engine->renderForHost({0, 0, 100, playing}, out, 50, now += 1'000'000);
    controlFrames.push_back(engine->getRenderContext()->controlFrames);
  }
  // There is one control frame for 8 audio frames, and the remainder of a block is carried over.
  // Blocks of 50 frames end at 50, 100, 150, 200 and 250, which is 6, 12, 18, 25 and 31 control
  // frames in total, so the fourth block gets 7.
  EXPECT_EQ(controlFrames, (std::vector{6u, 6u, 6u, 7u, 6u}));
  const std::vector<unsigned> events(clock()->hostEvents.begin(), clock()->hostEvents.end());
  // One event for each block: the blocks where playing begins and ends give other values than
  // those where it stays as it was.
  EXPECT_EQ(events, (std::vector{7010u, 7001u, 7009u, 7002u, 7010u}));
  // Frame 49 is the last one asked for. The tone fills it even though the host stands still in
  // this block.
  EXPECT_GT(left[49], 0.4f);
}

}  // namespace
}  // namespace quarlo_model
