/*
 * Checks how the master clock follows and leads other MIDI gear. Bytes sent from the studio's keys
 * at given host times make the clock follow, and what it sends to the studio's synth is counted by
 * status byte. Other tests cover the choice between sample time and the computer's time, and the
 * settings new sessions start with. Passes advance both the frames and the host time, so results
 * are compared with time worked out from them.
 */
#include <algorithm>

#include "platform/settings.h"
#include "support/sound_fixture.h"
#include "support/test_seed.h"

namespace quarlo_module {
namespace {

class ClockSync : public SoundFixture {
 protected:
  // Settings outlive a test, so the keys written below are removed, or a later session would start
  // connected.
  void TearDown() override {
    for (const char* key : {"MidiSyncOut1", "MidiSyncOut4", "SyncModeOut2", "SmpteFormat"})
      platform::Settings().remove(key);
  }
  static void connect(GrooveClock* clock, unsigned paramId) {  // to the studio's keys, or to its synth
    // The patchbay is seen from the other side: what the clock receives comes from an output port,
    // and what it sends goes to an input port.
    const PortMode mode = paramId == GrooveClock::kSyncIn ? kOutputPort : kInputPort;
    clock->addPortRefParam(paramId, PortRef{kMidiPort, mode, 0, kEnginePatchbay});
    clock->updateConnections(paramId);
  }
  void arrive(uint64_t ns, std::initializer_list<uint8_t> bytes) {
    studio.midi.play(studio.keys, {bytes.begin(), bytes.size()}, ns);
  }
};

TEST_F(ClockSync, FollowsAnotherProgramWithJitter) {
  clock->setIntParamById(GrooveClock::kSyncEnable, 1);
  connect(clock, GrooveClock::kSyncIn);
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kExtSyncStatus), 1);
  clock->setIntParamById(GrooveClock::kRunState, 1);
  EXPECT_FALSE(clock->isRunning()) << "who leads decides";

  const unsigned seed = testSeed();
  // Printed when a check fails, so that the same jitter can be played again.
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  // 24 ticks a beat at 100 beats a minute are 25 ms apart.
  constexpr double kTick = 60e9 / 100 / 24;  // 100 BPM
  const uint64_t begin = hostNs;
  arrive(begin, {0xFA});
  double next = double(begin) + 1e6, last = 0;
  int backwards = 0;
  while (frames < 60000) {
    // Sends the ticks due before the current host time, each up to 1 ms late. next itself advances
    // without the jitter, so the lateness does not add up.
    for (const double end = double(hostNs); next < end; next += kTick)
      arrive(uint64_t(next + double(random() % 1'000'000)), {0xF8});
    pass();
    backwards += clock->getCurrBeat() < last;
    last = clock->getCurrBeat();
  }
  EXPECT_TRUE(clock->isRunning());
  EXPECT_EQ(backwards, 0);
  EXPECT_NEAR(clock->getFloatParamById(GrooveClock::kTempo), 100, 0.5);
  // A beat at 100 lasts 6e8 ns.
  EXPECT_NEAR(clock->getCurrBeat(), double(hostNs - begin) / 6e8, 0.03);
  // Beat 0 is told too: at beat 2.3 there have been three events.
  EXPECT_EQ(std::ranges::count(clockEvents, unsigned(quarlo_event::kClockNewBeat), &ClockEvent::type),
            1 + int(clock->getCurrBeat()));

  arrive(hostNs, {0xFC});
  pass();
  EXPECT_FALSE(clock->isRunning());
  // A song position of 8 sixteenths is beat 2.
  arrive(hostNs, {0xF2, 8, 0});
  pass();
  EXPECT_EQ(clock->getCurrBeat(), 2);

  // 600 is left in the preset while the clock still follows. Once the cable is gone the clock must
  // lead at 120 and not pick up that value.
  clock->currPreset()->setParamById(GrooveClock::kTempo, 600.f);
  clock->clearPortRefList(GrooveClock::kSyncIn);
  clock->updateConnections(GrooveClock::kSyncIn);
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kExtSyncStatus), 0);
  EXPECT_EQ(clock->getFloatParamById(GrooveClock::kTempo), 120);
}

TEST_F(ClockSync, SwitchingReceptionOffAlwaysLeavesTheClockUsable) {
  // The state is set without any device behind it, as a project saved while following would have
  // it.
  clock->setIntParamById(GrooveClock::kExtSyncStatus, GrooveClock::kFollowsMidiClock);
  const Ref<GrooveClock> opened = fromFile(clock);
  EXPECT_EQ(opened->getIntParamById(GrooveClock::kExtSyncStatus), GrooveClock::kLeads) << "until it finds its device";
  opened->removeFromDomain();
  clock->setFloatParamById(GrooveClock::kTempo, 600);
  clock->setIntParamById(GrooveClock::kSyncEnable, 0);
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kExtSyncStatus), GrooveClock::kLeads);
  EXPECT_EQ(clock->getFloatParamById(GrooveClock::kTempo), 120);
}

TEST_F(ClockSync, OnlyTheMasterFollowsAndConnectsItself) {
  auto* slave = add<GrooveClock>();
  EXPECT_TRUE(clock->isConnected(GrooveClock::kGrooveOut));
  EXPECT_FALSE(slave->isConnected(GrooveClock::kGrooveOut));
  for (GrooveClock* each : {clock, slave}) {
    each->setIntParamById(GrooveClock::kSyncEnable, 1);
    connect(each, GrooveClock::kSyncIn);
  }
  EXPECT_EQ(slave->getIntParamById(GrooveClock::kExtSyncStatus), GrooveClock::kLeads);
  // Removing the second clock must not end the reception of the first, which still has to start
  // from the bytes below.
  remove(slave);
  arrive(hostNs, {0xFA});
  arrive(hostNs, {0xF8});
  pass();
  EXPECT_TRUE(clock->isRunning());
}

// The device is a thousandth slow, and its blocks come up to a millisecond late.
TEST_F(ClockSync, APreferenceChoosesTheComputersTime) {
  // Set after the fixture's clock was made: the results below show that one counting samples and
  // the second following host time.
  domain->getUserPrefs()->caClockMode = 0;
  auto* second = as<GrooveClock>(studio.addSessionWithClock<GrooveClock>()->getMasterClock());
  run(true);
  second->start();
  const uint64_t begin = hostNs;
  const double blockNs = 512 / 44100.0 * 1.001e9;
  constexpr int kBlocks = 2000;
  for (int i = 0; i < kBlocks; ++i) {
    const double before = second->getCurrBeat();
    // Block times grow by 1.001 of the nominal length, plus 0 to 999 µs of lateness that looks
    // random but is the same in every run.
    hostNs = begin + uint64_t(i * blockNs) + unsigned(i) * 7919 % 1000 * 1000;
    pass();
    ASSERT_GT(second->getCurrBeat(), before);
  }
  // 2000 blocks are 46.440 beats by samples and 46.486 by the slower device's time. The gap of
  // 0.046 is far more than either tolerance, so a clock on the wrong time fails.
  EXPECT_NEAR(clock->getCurrBeat(), kBlocks * 512 / 44100.0 * 2, 0.001);
  EXPECT_NEAR(second->getCurrBeat(), kBlocks * blockNs * 2e-9, 0.003);
}

TEST_F(ClockSync, LeadsOtherPrograms) {
  connect(clock, GrooveClock::kSyncOut1);
  run(true);
  passUntil(2.001);
  run(false);
  const auto sent = studio.midi.sent(studio.synth);
  const auto count = [&](uint8_t status) {
    return std::ranges::count_if(sent, [&](const auto& message) { return message.bytes[0] == status; });
  };
  EXPECT_EQ(count(0xFA), 1);
  EXPECT_EQ(count(0xFC), 1);
  // Two beats of 24 ticks and the one at beat 0 make 49; where the last pass ends can shift that
  // by one.
  EXPECT_NEAR(double(count(0xF8)), 49, 1);
}

TEST_F(ClockSync, TheSecondPairOfOutputsHasItsOwnMode) {
  clock->setIntParamById(GrooveClock::kSyncModeOut2, GrooveClock::kTimeCodeMode);
  connect(clock, GrooveClock::kSyncOut4);
  run(true);
  passUntil(2);
  run(false);
  const auto sent = studio.midi.sent(studio.synth);
  const auto count = [&](uint8_t status) {
    return std::ranges::count_if(sent, [&](const auto& message) { return message.bytes[0] == status; });
  };
  // Two beats at 120 are one second, and 30 frames of four messages each make 120.
  EXPECT_NEAR(double(count(0xF1)), 120, 3) << "a second of quarter frames";
  EXPECT_EQ(count(0xF8), 0);
}

TEST_F(ClockSync, WhoFollowsStopsWhenTheClockGoes) {
  connect(clock, GrooveClock::kSyncOut1);
  run(true);
  passUntil(1);
  // The clock is taken down while still running, and without a stop message the other programs
  // would play on.
  clock->deInitProductionData();
  EXPECT_EQ(std::ranges::count_if(studio.midi.sent(studio.synth), [](const auto& m) { return m.bytes[0] == 0xFC; }), 1);
}

TEST_F(ClockSync, NewProjectsTakeOverTheSettings) {
  // Written before the session is made, because its clock takes them over when it is created.
  platform::Settings().set({{"MidiSyncOut1", 0}, {"SyncModeOut2", 1}, {"SmpteFormat", 1}});
  StandardModule* second = studio.addSessionWithClock<GrooveClock>()->getMasterClock();
  EXPECT_TRUE(second->isPortConnected(kMidiPort, kOutputPort, 0));
  EXPECT_EQ(second->getIntParamById(GrooveClock::kSyncModeOut2), GrooveClock::kTimeCodeMode);
  EXPECT_EQ(second->getIntParamById(GrooveClock::kSmpteFormat), 1);
}

}  // namespace
}  // namespace quarlo_module
