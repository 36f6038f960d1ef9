/*
 * Sends MIDI and OSC messages to saved controller setups and checks how the master clock reacts.
 * The MIDI test first ties transport controls to messages with learn(), then plays a sequence in
 * which the state carries over from one message to the next. The OSC test sends packets from a UDP
 * peer to the port named in the setup.
 */
#include "model/remote/transport_ctlr_spec.h"

#include "model/modules/clock/groove_clock.h"
#include "support/controller_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class TransportControllers : public ControllerFixture {
 protected:
  StandardModule* clock() { return session()->getMasterClock(); }
  bool isRunning() { return dynamic_cast<MasterClock*>(clock())->isRunning(); }
};

TEST_F(TransportControllers, ButtonsRunTheClock) {
  plugIn();
  save([&](MemoryManager* mm) {
    ControllerSpec* spec = newSetup(mm, 9, "Box");
    learn(spec, TransportCtlrSpec::kStop, kProgramChange, 3);
    learn(spec, TransportCtlrSpec::kPlay, kControlChange, 20);
    learn(spec, TransportCtlrSpec::kRecord, kControlChange, 21);
    learn(spec, TransportCtlrSpec::kRewind, kNoteOn, 36);
    learn(spec, TransportCtlrSpec::kGroove, kControlChange, 22);
    return spec;
  });
  // The rows depend on their order. Releasing record ends the recording while the clock runs on. A
  // program change has no release, so its messages count as on and off in turn: the first stops
  // the clock, the second changes nothing, the third stops it again.
  const struct {
    std::vector<uint8_t> message;
    bool runs, records;
  } presses[] = {
      {{0xB0, 20, 127}, true, false}, {{0xB0, 20, 0}, true, false},  // the release
      {{0xB0, 21, 127}, true, true},  {{0xB0, 21, 0}, true, false}, {{0xC0, 3}, false, false},
      {{0xB0, 20, 127}, true, false}, {{0xC0, 3}, true, false},  // off in turn
      {{0xC0, 3}, false, false},
  };
  for (const auto& press : presses) {
    play(press.message);
    EXPECT_EQ(isRunning(), press.runs) << &press - presses;
    EXPECT_EQ(clock()->getIntParamById(quarlo_module::GrooveClock::kRecord), press.records) << &press - presses;
  }
  play({0x90, 36, 100});
  EXPECT_EQ(dynamic_cast<MasterClock*>(clock())->getCurrBeat(), 0);
  // A groove value of 64 out of 127 gives 100 * 64 / 127, about 50.39.
  EXPECT_TRUE(edits({0xB0, 22, 64}));
  EXPECT_NEAR(clock()->getFloatParamById(quarlo_module::GrooveClock::kGrooveAmount), 100 * 64 / 127.0, 1e-3);
}

TEST_F(TransportControllers, OtherProgramsSendOsc) {
  const UdpPeer tablet;
  const unsigned port = UdpPeer::freePort();
  save([&](MemoryManager* mm) {
    ControllerSpec* spec = newSetup(mm, 13, "Tablet");
    spec->oscPortNum = port;
    spec->setupOscParamDefault(TransportCtlrSpec::kPlay, "/play");
    return spec;
  });
  // The setup gives play the address "/play"; this other address must not start the clock.
  tablet.send(port, oscMessage("/stop", 1));
  run();
  EXPECT_FALSE(isRunning());
  tablet.send(port, oscMessage("/play", 1));
  run();
  EXPECT_TRUE(isRunning());
}

}  // namespace
}  // namespace quarlo_model
