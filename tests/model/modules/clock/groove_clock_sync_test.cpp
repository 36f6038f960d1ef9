#include <algorithm>

#include "model/modules/clock/sync_source.h"
#include "model/rack/device/midi_direct_port.h"
#include "platform/settings.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

class ClockSync : public SoundFixture, public SyncSource {
 protected:
  ClockSync() {
    context->syncSource = this;
    MidiDirectPort* keys = port(kOutputPort, 3);
    keys->setMidiInputEndpoint(MidiEndpoint::newEndpoint(mm()));
    port(kInputPort, 4)->setMidiOutputEndpoint(MidiOutputEndpoint::newEndpoint(mm(), way.get()));
  }
  music::SyncFollower& followSync(const MidiEndpoint* endpoint) override {
    source = endpoint;
    return follower;
  }
  MidiDirectPort* port(PortMode mode, unsigned id) {
    Ref<PortMeta> meta = PortMeta::newPortMeta(mm());
    meta->portType = kMidiPort;
    meta->portMode = mode;
    meta->portId = id;
    MidiDirectPort* port = MidiDirectPort::newMidiDirectPort(mm(), meta, kEnginePatchbay, engine, context);
    engine->addPort(port);
    return port;
  }
  void connect(unsigned paramId, PortMode mode, int portId) {
    clock->addPortRefParam(paramId, PortRef{kMidiPort, mode, int16_t(portId), kEnginePatchbay});
    clock->updateConnections(paramId);
  }
  void arrive(uint64_t ns, std::initializer_list<uint8_t> bytes) {
    follower.bytesArrived(ns, {bytes.begin(), bytes.size()});
  }

  platform::LocalMidi midi;
  const uint32_t synth = midi.addDestination("Synth");
  const std::unique_ptr<platform::MidiOut> way = midi.openOutput(synth);
  music::SyncFollower follower;
  const MidiEndpoint* source = nullptr;
};

TEST_F(ClockSync, FollowsAnotherProgramWithJitter) {
  clock->setIntParamById(423, 1);
  connect(191, kOutputPort, 3);
  ASSERT_NE(source, nullptr);
  EXPECT_EQ(clock->getIntParamById(422), 1);
  clock->setIntParamById(150, 1);
  EXPECT_FALSE(clock->isRunning()) << "who leads decides";

  const unsigned seed = std::random_device{}();
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  constexpr double kTick = 60e9 / 100 / 24;  // 100 BPM
  arrive(1, {0xFA});
  double next = 1e6, last = 0;
  int backwards = 0;
  while (frames < 60000) {
    for (const double end = double(context->passHostTime); next < end; next += kTick)
      arrive(uint64_t(next + double(random() % 1'000'000)), {0xF8});
    pass();
    backwards += clock->getCurrBeat() < last;
    last = clock->getCurrBeat();
  }
  EXPECT_TRUE(clock->isRunning());
  EXPECT_EQ(backwards, 0);
  EXPECT_NEAR(clock->getFloatParamById(245), 100, 0.5);
  EXPECT_NEAR(clock->getCurrBeat(), double(context->passHostTime) / 6e8, 0.03);

  arrive(context->passHostTime, {0xFC});
  pass();
  EXPECT_FALSE(clock->isRunning());
  arrive(context->passHostTime, {0xF2, 8, 0});
  pass();
  EXPECT_EQ(clock->getCurrBeat(), 2);

  clock->currPreset()->setParamById(245, 600.f);
  clock->clearPortRefList(191);
  clock->updateConnections(191);
  EXPECT_EQ(source, nullptr);
  EXPECT_EQ(clock->getIntParamById(422), 0);
  EXPECT_EQ(clock->getFloatParamById(245), 120);
}

TEST_F(ClockSync, LeadsOtherPrograms) {
  connect(188, kInputPort, 4);
  context->passHostTime = 1'000'000'000;
  run(true);
  passUntil(2.001);
  run(false);
  const auto sent = midi.sent(synth);
  const auto count = [&](uint8_t status) {
    return std::ranges::count_if(sent, [&](const auto& message) { return message.bytes[0] == status; });
  };
  EXPECT_EQ(count(0xFA), 1);
  EXPECT_EQ(count(0xFC), 1);
  EXPECT_NEAR(double(count(0xF8)), 49, 1);
}

TEST_F(ClockSync, NewProjectsTakeOverTheSettings) {
  platform::Settings().set({{"MidiSyncOut1", 4}, {"SmpteFormat", 1}});
  const quarlo_base::Ref<GrooveClock> second = GrooveClock::newModule(mm());
  stack->masterClock = second;
  put(second);
  EXPECT_TRUE(second->isPortConnected(kMidiPort, kOutputPort, 0));
  EXPECT_EQ(second->getIntParamById(372), 1);
  stack->masterClock = clock;
  platform::Settings().remove("MidiSyncOut1");
  platform::Settings().remove("SmpteFormat");
}

}  // namespace
}  // namespace quarlo_module
