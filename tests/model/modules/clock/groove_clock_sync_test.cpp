#include <algorithm>

#include "platform/settings.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

class ClockSync : public SoundFixture {
 protected:
  void TearDown() override {
    for (const char* key : {"MidiSyncOut1", "SmpteFormat"}) platform::Settings().remove(key);
  }
  static void connect(GrooveClock* clock, unsigned paramId) {  // to the studio's keys, or to its synth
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

  const unsigned seed = std::random_device{}();
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  constexpr double kTick = 60e9 / 100 / 24;  // 100 BPM
  const uint64_t begin = hostNs;
  arrive(begin, {0xFA});
  double next = double(begin) + 1e6, last = 0;
  int backwards = 0;
  while (frames < 60000) {
    for (const double end = double(hostNs); next < end; next += kTick)
      arrive(uint64_t(next + double(random() % 1'000'000)), {0xF8});
    pass();
    backwards += clock->getCurrBeat() < last;
    last = clock->getCurrBeat();
  }
  EXPECT_TRUE(clock->isRunning());
  EXPECT_EQ(backwards, 0);
  EXPECT_NEAR(clock->getFloatParamById(GrooveClock::kTempo), 100, 0.5);
  EXPECT_NEAR(clock->getCurrBeat(), double(hostNs - begin) / 6e8, 0.03);

  arrive(hostNs, {0xFC});
  pass();
  EXPECT_FALSE(clock->isRunning());
  arrive(hostNs, {0xF2, 8, 0});
  pass();
  EXPECT_EQ(clock->getCurrBeat(), 2);

  clock->currPreset()->setParamById(GrooveClock::kTempo, 600.f);
  clock->clearPortRefList(GrooveClock::kSyncIn);
  clock->updateConnections(GrooveClock::kSyncIn);
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kExtSyncStatus), 0);
  EXPECT_EQ(clock->getFloatParamById(GrooveClock::kTempo), 120);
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
  EXPECT_NEAR(double(count(0xF8)), 49, 1);
}

TEST_F(ClockSync, NewProjectsTakeOverTheSettings) {
  platform::Settings().set({{"MidiSyncOut1", 0}, {"SmpteFormat", 1}});
  StandardModule* second = studio.addSessionWithClock<GrooveClock>()->getMasterClock();
  EXPECT_TRUE(second->isPortConnected(kMidiPort, kOutputPort, 0));
  EXPECT_EQ(second->getIntParamById(GrooveClock::kSmpteFormat), 1);
}

}  // namespace
}  // namespace quarlo_module
