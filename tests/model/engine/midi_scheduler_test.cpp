/*
 * Checks the way of MIDI from the engine to a scheduler that sends it in passes of its own. The
 * tests play both sides by hand: play() forwards the notes of an engine pass, runScheduler() sends
 * what is due, and a further run() lets the engine take in what came back. Forwarding must first
 * be switched on with forward(true), and the engine itself turns it off when the scheduler falls
 * behind.
 */
#include "model/engine/midi_scheduler.h"

#include <numeric>

#include "model/runtime/base/values.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "support/engine_fixture.h"

namespace quarlo_model {
namespace {

using quarlo_base::Integer;

TEST(ScheduleCursor, NeverRunsAheadOfTheTime) {
  ScheduleCursor cursor;
  // 300 frames are 37.5 slots of 8. The first block gets 38, up to frame 304, so the second begins
  // 4 frames late and needs only 37 to reach 600. After 100 blocks exactly 3750 have been played.
  EXPECT_EQ(cursor.next(300, 8).controlFrames, 38u);
  const auto second = cursor.next(300, 8);
  EXPECT_EQ(second.controlFrames, 37u);
  EXPECT_EQ(second.offset, 4);
  unsigned played = 75;
  for (int run = 2; run < 100; ++run) played += cursor.next(300, 8).controlFrames;
  EXPECT_EQ(played, 30000u / 8);
}

class MidiSchedulerTest : public EngineFixture {
 protected:
  MidiSchedulerTest() {
    start(48000, 2, 512);
    engine->connectAsPrimaryToDomain(&scheduler, false, true);
    scheduler.setAuHostAudioSettings(48000, 512, 8);
  }
  // The engine must forget the scheduler while both still exist: the member goes right after this
  // body, the engine later with the base class.
  ~MidiSchedulerTest() override { engine->disconnectAsPrimaryFromDomain(&scheduler); }

  void forward(bool on) {
    setProperty(kEngineMidiScheduling, [on](auto* mm) { return Integer::newInteger(mm, on); });
    // The property takes effect in a pass, so the caller finds it applied on return.
    run();
  }
  // An engine's pass in which each of its ports begins or ends a note in one slot.
  void play(unsigned slot, unsigned ports = 1, float velocity = 1, unsigned controlFrames = 64) {
    const DomainScope scope(*engine);
    // The length of the pass is set by hand, as play() goes past the device. 64 slots of 8 frames
    // are the 512 the scheduler was told.
    engine->getRenderContext()->controlFrames = controlFrames;
    auto* endpoint = MidiOutputEndpoint::newEndpoint(&engineMemory, synthOut.get());
    // Each port fills a buffer of its own and uses its number as the channel. All of them go out
    // together in sendForwardedMidi(), as parts of the same pass.
    for (unsigned port = 0; port < ports; ++port) {
      const auto* buffer = MediaBuffer::newBuffer(&engineMemory, kMidiPort, 8, controlFrames);
      addMidiEvent(buffer->midi()[slot], MidiEvent::newNoteOnEvent(&engineMemory, port, 60, velocity));
      engine->forwardMidi(*buffer, endpoint);
    }
    engine->sendForwardedMidi();
    engine->finishPass();
  }
  // Declared before the scheduler, which is built with it and so must also be destroyed before it.
  quarlo_base::MemoryManager schedulerMemory;
  MidiScheduler scheduler{schedulerMemory};
};

TEST_F(MidiSchedulerTest, SendsOneBufferLateAndReturnsTheBuffers) {
  forward(true);
  ASSERT_TRUE(engine->getForwardMidiToScheduler());
  uint64_t now = 1'000'000'000;
  for (unsigned pass = 0; pass < 100; ++pass) {  // five times as many as there are buffers
    play(0);
    play(3);
    midi.sent(synth);
    // 1024 frames cover both engine passes. The first note comes one buffer of 512 late, the
    // second 512 later still plus 24 for slot 3.
    scheduler.runScheduler(now, 1024);
    const auto sent = midi.sent(synth);
    ASSERT_EQ(sent.size(), 2u) << pass;
    EXPECT_NEAR(double(sent[0].hostNs - now), 512 * 1e9 / 48000, 2);
    EXPECT_NEAR(double(sent[1].hostNs - now), (1024 + 24) * 1e9 / 48000, 2);
    // 1024 frames at 48000, in nanoseconds.
    now += 21'333'333;
    run();
  }
  for (int pass = 0; pass < 21; ++pass) play(0);  // the scheduler stands still
  EXPECT_FALSE(engine->getForwardMidiToScheduler());
}

TEST_F(MidiSchedulerTest, TwoPortsPlayAtTheSameTime) {
  forward(true);
  for (unsigned pass = 0; pass < 100; ++pass) {
    play(3, 2);
    scheduler.runScheduler(pass * 10'666'667ull, 512);
    const auto sent = midi.sent(synth);
    ASSERT_EQ(sent.size(), 2u) << pass;
    // If the second port's buffer were taken for the next stretch of time, its note would come 512
    // frames later.
    EXPECT_EQ(sent[0].hostNs, sent[1].hostNs);
    run();
  }
  EXPECT_TRUE(engine->getForwardMidiToScheduler());
}

TEST_F(MidiSchedulerTest, ManyShortBlocksAreNoUnderflow) {
  forward(true);
  // 32 passes of 2 slots are 512 frames together, a single block for the scheduler. More passes
  // than the 21 that ended forwarding above, but no more time than it can send at once.
  for (unsigned pass = 0; pass < 32; ++pass) play(0, 1, 1, 2);
  scheduler.runScheduler(0, 512);
  EXPECT_EQ(midi.sent(synth).size(), 32u);
  EXPECT_TRUE(engine->getForwardMidiToScheduler());
}

TEST_F(MidiSchedulerTest, WhenItIsSwitchedOffNotesEndAndNoneBegins) {
  forward(true);
  // Velocity 0 makes a note-on an end. An end and a beginning are both waiting when forwarding is
  // switched off, and only the end may still go out.
  play(0, 1, 0);
  play(0, 1, 1);
  forward(false);
  scheduler.runScheduler(0, 512);
  const auto sent = midi.sent(synth);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].bytes[2], 0);
}

TEST_F(MidiSchedulerTest, TheEnginePassesOnWhichDeviceKeepsTheTime) {
  for (const int id : {4711, -1}) {  // the second: no change
    setProperty(kSchedulerDevice, [id](auto* mm) { return Integer::newInteger(mm, id); });
    // The setting travels in two steps: the engine's pass hands it on, the scheduler's own pass
    // takes it up.
    run();
    scheduler.runScheduler(0, 512);
    EXPECT_EQ(scheduler.getSchedulingDevice(), 4711u);
  }
}

class WithoutMidiScheduler : public EngineFixture {};

// The property is set to 1, but no scheduler is connected here, so forwarding must stay off.
TEST_F(WithoutMidiScheduler, NothingIsForwardedToNobody) {
  start(48000, 2, 512);
  setProperty(kEngineMidiScheduling, [](auto* mm) { return Integer::newInteger(mm, 1); });
  run();
  EXPECT_FALSE(engine->getForwardMidiToScheduler());
}

}  // namespace
}  // namespace quarlo_model
