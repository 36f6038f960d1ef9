// The looper, played by real bytes from pedals.
#include "model/remote/foot_ctlr_spec.h"

#include "model/media/files/kalei_file_utils.h"
#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/remote_events.h"
#include "support/sampler_fixture.h"
#include "support/udp_peer.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

// Records a constant level into the looper and presses pedals as MIDI bytes. The level tells later
// which take is heard, and every step settles before the next, so tests can read parameters at
// once.
class FootControllers : public SamplerFixture {
 protected:
  using Foot = VelmoraFootCtlrSpec;
  using Bytes = std::vector<uint8_t>;
  // Shared by the table of pedals and by played, which needs a pedal that sets a value in whatever
  // module is current.
  static constexpr uint8_t kFeedbackPedal = 1;

  // Builds the set-up in the window's domain and sends it to the dispatcher as an edited one. The
  // name is always Pedals, the name of the source in plugIn, so a second call replaces the first
  // set-up.
  void saveSetup(const std::function<ControllerSpec*(MemoryManager*)>& make) {
    {
      quarlo_base::Domain& window = app->getUi();
      const quarlo_base::DomainScope scope(window);
      ControllerSpec* spec = make(window.mm());
      spec->name = spec->uuid = String::newFromCString(window.mm(), "Pedals");
      spec->setMidiInputName(0, spec->name);
      window.sendMessage(
          StandardMessage::newStandardMsg(window.mm(), kRmUpdateRunningCtlrSpec, ui(), dispatcher(), nullptr, spec));
      window.finishPass();
    }
    settle();
  }
  // Notes, controllers and program changes are mixed on purpose, since they differ in how a
  // release looks: a program change has none. Program 11 is left out, and a test below relies on
  // that.
  void setUpPedals() {
    saveSetup([](MemoryManager* mm) {
      const struct {
        int key;
        unsigned type;
        int number;
      } learned[] = {{Foot::kRecord, kControlChange, 0x50},  {Foot::kUndo, kProgramChange, 5},
                     {Foot::kRedo, kControlChange, 0x51},    {Foot::kNextModule, kNoteOn, 0x3C},
                     {Foot::kNextBuffer, kNoteOn, 0x3D},     {Foot::kOverdub, kNoteOn, 0x3E},
                     {Foot::kMultiply, kProgramChange, 6},   {Foot::kReplace, kProgramChange, 7},
                     {Foot::kHalfSpeed, kProgramChange, 8},  {Foot::kReverse, kProgramChange, 9},
                     {Foot::kClear, kProgramChange, 10},     {Foot::kFeedback, kControlChange, kFeedbackPedal},
                     {Foot::kInputLevel, kControlChange, 2}, {Foot::kCutoff, kControlChange, 3}};
      ControllerSpec* spec = newControllerSpec(mm, kFootSetup);
      for (const auto& pedal : learned)
        spec->setEventMeta(pedal.key, MidiEventMeta::newMidiEventMeta(mm, pedal.type, pedal.number));
      return spec;
    });
  }
  // Keeps the source's number, which step needs; a test must call this before it presses anything.
  void plugIn() {
    pedals_ = midi->addSource("Pedals");
    settle();
  }
  void beginWithPedals() {
    beginLooper(5);
    set(kRecBeatSync, 0, 0);
    plugIn();
    setUpPedals();
  }
  void step(const Bytes& message) {
    midi->play(pedals_, message);
    settle();
  }
  // Records while the pedal is held: a quarter of a second, after which the release ends the take.
  // The input keeps its level for another twentieth, so silence can't slip into the end of the
  // loop.
  void take(float level) {
    feed(level);
    step({0xB0, 0x50, 0x7F});
    EXPECT_EQ(get(kRecOn), 1);
    play(kRate / 4);
    step({0xB0, 0x50, 0x00});
    play(kRate / 20);
    feed(0);
  }
  // Reads the frame at kRate / 8, the middle of a take of kRate / 4 frames, far from both of its
  // edges.
  float loopLevel() {
    play(kRate / 10);
    return audioOf(0).at(kRate / 8);
  }

  // Inserts a module at the given place of a stack and returns it, after settling, since the
  // command only takes effect in the engine.
  StandardModule* add(const char* type, unsigned stackIndex, int place) {
    post(createCommand(type, place, stackIndex));
    settle();
    return stack(stackIndex)->getModule(size_t(place));
  }
  void addStack() {
    post([&](MemoryManager* mm) {
      return ModelEditCommand::newCreateGroupCmd(mm, String::newFromCString(mm, "More"), ui(), dispatcher(),
                                                 session()->getEntityId(), -1, kStandardStack, 0);
    });
    settle();
  }
  // Finds the current module by its effect: the feedback pedal sends a value not used before, and
  // the sampler that now has it is the one. The first call sends 1, which is 1 / 1.27 or 0.787
  // percent; neighbouring values lie 0.787 apart, so the tolerance of 0.01 can't confuse them.
  // Returns null when no sampler reacts.
  StandardModule* played() {  // the one that a pedal reaches
    step({0xB0, kFeedbackPedal, ++position_});
    for (unsigned s = 0; stack(s); ++s)
      for (size_t i = 0; i < stack(s)->getNumModules(); ++i)
        if (auto* module = dynamic_cast<MultiSampler*>(stack(s)->getModule(i));
            module && std::abs(module->getFloatParamById(kFeedback) - position_ / 1.27f) < 0.01f)
          return module;
    return nullptr;
  }
  StandardModule* next() {
    step({0x90, 0x3C, 0x7F});
    step({0x80, 0x3C, 0x00});
    return played();
  }

 private:
  uint32_t pedals_ = 0;
  uint8_t position_ = 0;
};

TEST_F(FootControllers, RecordWhileHeldAndUndoAtEveryPress) {
  beginWithPedals();
  take(0.125f);
  EXPECT_EQ(get(kRecOn), 0);
  EXPECT_NEAR(std::ranges::max(listen(kRate / 4)), 0.125, 0.001) << "the loop plays";
  take(0.25f);
  take(0.5f);
  // A new take replaces the loop; adding up would give 0.875.
  EXPECT_EQ(loopLevel(), 0.5f);
  for (const float level : {0.25f, 0.125f}) {
    // Each program change counts as a press of its own, so two of them lead from 0.5 back to 0.25
    // and 0.125.
    step({0xC0, 0x05});
    EXPECT_EQ(loopLevel(), level);
  }
  step({0xB0, 0x51, 100});  // a pedal that doesn't reach the top
  // The release must not redo a second time, which would bring back 0.5.
  step({0xB0, 0x51, 0});
  EXPECT_EQ(loopLevel(), 0.25f);
}

TEST_F(FootControllers, EachPedalReachesItsParameter) {
  beginWithPedals();
  take(0.25f);
  step({0x90, 0x3D, 0x7F});  // the only buffer again, and its loop zone
  // From here on the rendering is watched for faults, until the steps are done.
  guarded = true;
  // The order matters, as each row builds on those before. Controller 2 at 64 gives 64 / 127 or
  // 50.39 percent, and its repetition shows that the feedback didn't move. Programs 6 to 9 toggle,
  // the note for overdub follows its velocity. Program 11 has no pedal, so the loop still plays,
  // until program 10 clears it.
  const struct {
    Bytes message;
    unsigned id;
    float value;
  } steps[] = {{{0xB0, 2, 64}, kInputLevel, 50.39f},
               {{0xB0, 2, 64}, kFeedback, 100},
               {{0xB0, 3, 64}, kFilterCutoff, 64},
               {{0x90, 0x3E, 1}, kOverdub, 1},
               {{0x90, 0x3E, 0}, kOverdub, 0},
               {{0xC0, 6}, kMultiply, 1},
               {{0xC0, 6}, kMultiply, 0},
               {{0xC0, 7}, kReplace, 1},
               {{0xC0, 7}, kReplace, 0},
               {{0xC0, 8}, kOctaveOffset, -1},
               {{0xC0, 9}, kDirection, 1},
               {{0xC0, 8}, kOctaveOffset, 0},
               {{0xC0, 11}, kPlay, 1},
               {{0xC0, 10}, kPlay, 0}};
  for (const auto& one : steps) {
    step(one.message);
    // Zone parameters are read at index 1, the loop's zone chosen above, the others at 0. The
    // number printed on failure is the row of the table.
    EXPECT_NEAR(get(one.id, isZoneParam(one.id) ? 1 : 0), one.value, 0.01) << &one - steps;
    play(kRate / 2);
  }
  guarded = false;
  EXPECT_EQ(faults.total(), 0);

  command(kAddBuffer);
  settle();
  step({0x90, 0x3D, 0x7F});
  // The release, though it has a velocity, must not step on to yet another buffer.
  step({0x80, 0x3D, 0x40});
  EXPECT_EQ(sampler()->currentBuffer(), 1);
}

TEST_F(FootControllers, APedalThatWasLearnedTwicePlaysTheLoop) {
  beginWithPedals();
  saveSetup([](MemoryManager* mm) {
    ControllerSpec* spec = newControllerSpec(mm, kFootSetup);
    // Controller 3 now stands for two keys. One movement must still set the cutoff to 64, read
    // here at index 0, without the buffer pedal having been pressed before.
    for (const int key : {Foot::kNextBuffer, Foot::kCutoff})
      spec->setEventMeta(key, MidiEventMeta::newMidiCcMeta(mm, 3, 0));
    return spec;
  });
  step({0xB0, 3, 64});
  EXPECT_NEAR(get(kFilterCutoff, 0), 64, 0.01);
}

TEST_F(FootControllers, NextModuleGoesRightRoundAndPassesKits) {
  begin();
  StandardModule* second = sampler();
  setUpPedals();
  plugIn();  // only now
  // Inserted at place 1, ahead of the sampler that begin made, so the order is earlier, second,
  // third, with the kit skipped.
  StandardModule* earlier = add(MultiSampler::kClass.refString, 1, 1);
  addStack();
  add(quarlo_module::SampleKit::kClass.refString, 2, 1);
  StandardModule* third = add(MultiSampler::kClass.refString, 2, 2);
  EXPECT_EQ(played(), second);
  // Starts at second, goes on to third in the next stack, wraps round to earlier and comes back.
  for (StandardModule* expected : {third, earlier, second, third}) EXPECT_EQ(next(), expected);

  post(deleteCommand(third));
  settle();
  // Deleting the current module moves the pedals on to the next sampler, and after the last one
  // that is the first.
  EXPECT_EQ(played(), earlier);
}

TEST_F(FootControllers, FindTheSamplerOfEachProject) {
  plugIn();
  setUpPedals();
  // There is no project yet, so the press must simply find nothing.
  EXPECT_EQ(next(), nullptr);
  begin();
  EXPECT_EQ(played(), sampler());
  save(folder / "Song.kmp");
  close();
  EXPECT_EQ(next(), nullptr);
  open(folder / "Song.kmp");
  // Without this check, two null pointers would compare equal on the last line.
  ASSERT_TRUE(sampler());
  EXPECT_EQ(played(), sampler());
}

TEST_F(FootControllers, OfPluginsTheOneWithASamplerIsPlayed) {
  begin();
  addStack();
  std::vector<Ref<RemoteManager>> managers;
  inEngine([&] {
    // Stack 2 comes first, so managers[0] has a stack without a sampler and managers[1] the one
    // that begin filled. That is why index 1 is current at first.
    for (unsigned stackIndex : {2, 1}) {
      managers.emplace_back(newControllerSpec(app->getEngine().mm(), kFootSetup)->createRemoteManager(true));
      managers.back()->addGroup(stack(stackIndex));
    }
  });
  Ref<RemoteDispatch> shared;
  {
    const quarlo_base::DomainScope scope(app->getDispatcher());
    MemoryManager* mm = app->getDispatcher().mm();
    const HashMap* noPorts = HashMap::newHashMap(mm);
    shared = newControllerSpec(mm, kFootSetup)->createRemoteDispatch(true, noPorts, noPorts);
    for (const auto& manager : managers) shared->registerRemoteManager(manager->getEntityId());
  }
  settle();
  EXPECT_EQ(shared->getCurrManagerIndex(), 1u);
  const StandardModule* newer = add(MultiSampler::kClass.refString, 2, 1);
  EXPECT_EQ(managers[0]->getCurrModule(), newer);
  // A sampler added to the other stack takes the pedals over.
  EXPECT_EQ(shared->getCurrManagerIndex(), 0u);

  inEngine([&] {
    // The exchange empties the vector, and the temporary lets go of the managers at the end of the
    // loop, still inside the engine's domain. The dispatch below is given up in the same way in
    // its own.
    for (const auto& manager : std::exchange(managers, {})) manager->shutdown();
  });
  const quarlo_base::DomainScope scope(app->getDispatcher());
  std::exchange(shared, nullptr)->shutdown();
}

TEST_F(FootControllers, AStoredSetUpActsOnOsc) {
  begin();
  const UdpPeer tablet;
  const unsigned port = UdpPeer::freePort();
  // Written to a file and read back before use, so the port and the address of the feedback
  // control have to survive storage.
  saveSetup([&](MemoryManager* mm) {
    ControllerSpec* spec = Foot::newCtlrSpec(mm, kOscEvent);
    spec->name = String::newFromCString(mm, "Pedals");
    spec->oscPortNum = port;
    KaleiFileUtils::writeControllerSpecFile(spec, folder / "Pedals.qcs");
    return KaleiFileUtils::readControllerSpecFile(mm, folder / "Pedals.qcs");
  });
  // A fader's 0.25 is 25 percent, and a value far beyond 1 is held at 100.
  for (const auto& [sent, feedback] : {std::pair(0.25f, 25.f), {1e30f, 100.f}}) {
    tablet.send(port, oscMessage("/1/FeedbackLvl", sent));
    settle();
    EXPECT_EQ(get(kFeedback), feedback);
  }
}

}  // namespace
}  // namespace quarlo_model
