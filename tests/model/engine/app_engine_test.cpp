/*
 * Drives the engine pass by pass on the fixture's device and compares sound, beat and MIDI times
 * with exact numbers. Tests call start() before they add a project, then change properties or
 * module parameters and let passes run before they look at the result. The last two tests watch
 * what a pass asks of the system, in memory, locks and system calls, instead of how it sounds.
 */
#include <cmath>
#include <set>

#include "model/runtime/base/values.h"
#include "model/runtime/primitive/boxes.h"
#include "support/child_process.h"
#include "support/engine_fixture.h"
#include "support/system_calls.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::Float;
using quarlo_base::Integer;
using quarlo_base::PortRefObject;
using quarlo_module::TestClock;
using quarlo_module::TestTone;

class AppEngineTest : public EngineFixture {
 protected:
  // Takes just the last sample of the latest block: the level a run ended with, not what happened
  // on the way there.
  float heard(unsigned channel = 0) { return device->output(channel).back(); }
  void setNumber(unsigned id, float value) {
    setProperty(id, [&](auto* mm) { return Float::newFloat(mm, value); });
  }
  void setFlag(unsigned id, int value) {
    setProperty(id, [&](auto* mm) { return Integer::newInteger(mm, value); });
  }
};

TEST_F(AppEngineTest, AStackSoundsOnTheDevice) {
  start();
  run();
  EXPECT_EQ(heard(), 0);  // an engine without projects plays silence, not what the device's buffers held
  addSession<TestTone>();
  run(50);
  EXPECT_NEAR(heard(0), 0.5f, 1e-3);
  EXPECT_NEAR(heard(1), 0.5f, 1e-3);

  setNumber(kMainVolume, 0);
  run(50);
  EXPECT_NEAR(heard(), 0, 1e-3);
  // The volume goes back up before the mute is set, so the silence below must come from the mute.
  setNumber(kMainVolume, 100);
  setFlag(kMainMute, 1);
  run(50);
  EXPECT_NEAR(heard(), 0, 1e-3);
}

// The setting of the main outputs, and a pair of channels that the user has switched off.
TEST_F(AppEngineTest, TheMixPlaysOnTheChosenOutputs) {
  // Six outputs make the pairs 0/1, 2/3 and 4/5, counted from 0, so this switches off channels 2
  // and 3.
  disabledPair = 1;
  start(48000, 6);
  addSession<TestTone>();
  const auto playOn = [&](int port) {
    setProperty(kMainOut, [&](auto* mm) { return PortRefObject::newPortRefObject(mm, {2, 0, int16_t(port), -1}); });
    run(50);
    std::set<unsigned> channels;
    for (unsigned c = 0; c < 6; ++c)
      if (heard(c) > 0.4f) channels.insert(c);
    return channels;
  };
  EXPECT_EQ(playOn(0), (std::set<unsigned>{0, 1}));
  EXPECT_EQ(playOn(4), (std::set<unsigned>{4, 5}));
  EXPECT_EQ(playOn(2), (std::set<unsigned>{}));
}

// The project's tempo must not depend on the preferred rate or on the device's blocks.
TEST_F(AppEngineTest, TempoHoldsWhateverTheDeviceAsksFor) {
  start(48000);  // the preference says 44100
  addSession<TestTone>();
  clock()->start(engine->getRenderContext());
  for (const unsigned frames : {64u, 300u, 441u, 5000u, 256u}) {
    // One pass with the new block length comes first, so that the change itself is not part of
    // what is measured.
    run(1, frames);
    const double begin = clock()->beat;
    // About a minute, rounded down to whole passes: 441 frames give 6530 passes or 2879730 frames.
    // A beat lasts 24000 frames, so 119.98875 beats are due.
    const unsigned passes = 60 * 48000 / frames;
    for (unsigned i = 0; i < passes; ++i) device->run(frames);
    EXPECT_NEAR(clock()->beat - begin, double(passes) * frames / 24000, 1e-6) << frames;
    for (const float sample : device->output(0)) ASSERT_NEAR(sample, 0.5f, 1e-3) << frames;
  }
  // The last blocks had 256 frames, yet the length stays at the longest one asked for.
  EXPECT_EQ(engine->getRenderContext()->audioBufferLength, 5000u);
  device->setRate(96000);
  run(1);
  EXPECT_EQ(engine->getRenderContext()->sampleRate, 96000);
  EXPECT_NEAR(heard(), 0.5f, 1e-3);
}

// A project is on its way, prepared for short blocks, when the device asks for long ones.
TEST_F(AppEngineTest, WhatWasPreparedForAnotherDeviceIsPreparedAgain) {
  start();
  sendSession<TestClock, TestTone>();
  run(50, 4096);
  for (const float sample : device->output(0)) ASSERT_NEAR(sample, 0.5f, 1e-3);
}

TEST_F(AppEngineTest, MidiLeavesAtItsFrameAndArrivesInTheNextPass) {
  start();
  addSession<TestTone>();
  module(1, 1)->setIntParamById(TestTone::kFrame, 3);
  // Reading also empties the list, so only the note of the coming pass is counted below.
  midi.sent(synth);
  const uint64_t begin = device->next().hostNs;
  run();
  const auto sent = midi.sent(synth);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].bytes, (std::vector<uint8_t>{0x90, 60, 127}));
  EXPECT_NEAR(double(sent[0].hostNs - begin), 24 * 1e9 / 48000, 10);  // slot 3 begins with frame 24

  const uint8_t note[] = {0x91, 64, 100}, clockTick[] = {0xf8};
  midi.play(keys, note);
  midi.play(keys, clockTick);
  run();
  // The same buffer is looked at after both passes: the first fills it, the second has no new
  // input and must leave it empty.
  const MediaBuffer* in = engine->getPatchbay()->getPort(kMidiPort, kOutputPort, 0)->getOwnBuffer();
  ASSERT_TRUE(in->midi()[0]);
  EXPECT_EQ(in->midi()[0]->getNoteNum(), 64);
  run();
  EXPECT_TRUE(in->isEmpty());
}

TEST_F(AppEngineTest, AWarmPassTakesNoMemoryAndWaitsForNobody) {
  start();
  addSession<TestTone>();
  module(1, 1)->setIntParamById(TestTone::kFrame, 3);
  clock()->start(engine->getRenderContext());
  // Warms up: what is allocated once at the beginning must not count as a fault.
  run(1000);
  RealtimeFaults faults;
  audioThread.faults = &faults;
  const uint8_t note[] = {0x91, 64, 100};
  for (unsigned pass = 0; pass < 1000; ++pass) {
    midi.play(keys, note);
    run();
    midi.sent(synth);
  }
  EXPECT_EQ(faults.total(), 0) << faults.allocations << " allocations, " << faults.frees << " frees, " << faults.locks
                               << " locks";
}

TEST_F(AppEngineTest, APassCallsNothingThatEntersTheSystem) {
#ifdef SANITIZED
  GTEST_SKIP() << "sanitizers call the system themselves";
#endif
  start();
  addSession<TestTone>();
  module(1, 1)->setIntParamById(TestTone::kFrame, 3);
  run(500);
  // The ban on system calls cannot be lifted again, so it is put on a child that inherits the warm
  // engine, and the test program itself goes on.
  ChildProcess passes([this] {
    forbidSystemCalls();
    for (unsigned i = 0; i < 100; ++i) device->run(64);
    // Leaves by the bare system call, because a normal exit would run handlers that may make other
    // calls.
    syscall(SYS_exit_group, 0);
  });
  EXPECT_TRUE(passes.succeeds());
}

}  // namespace
}  // namespace quarlo_model
