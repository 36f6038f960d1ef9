/*
 * Drives a GrooveClock block by block and checks the position it reaches, the events it tells and
 * the beat buffers it fills. The fixture's run starts or stops the transport, pass renders a
 * block, and passUntil renders on to a given beat. takeClockEvents hands over the events gathered
 * since the last call, so a test drains them before the step it wants to judge. Positions count
 * beats from zero, while the bar and beat parameters count from one.
 */
#include "model/modules/clock/groove_clock.h"

#include <gmock/gmock.h>

#include "model/rack/document/document_events.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

using testing::ElementsAre;
using namespace quarlo_event;

class GrooveClockModule : public SoundFixture {
 protected:
  const double* beats(unsigned port) { return clock->getMediaBuffer(context, kClockPort, kOutputPort, port)->beats(); }
};

TEST_F(GrooveClockModule, TellsBeatsAndBarsAtTheirFrames) {
  run(true);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockStart));
  pass();
  ASSERT_THAT(clockEvents.size(), 2u);
  EXPECT_EQ(clockEvents[0].frame, 0u);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBeat, kClockNewBar));
  passUntil(3.99);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBeat, kClockNewBeat, kClockNewBeat));
  passUntil(4.05);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBeat, kClockNewBar));
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kCurrBar), 2);
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kCurrBeat), 1);
  EXPECT_TRUE(std::equal(beats(0), beats(0) + 64, beats(1))) << "no groove, no difference";
}

// The device asks for blocks that are no whole number of control frames.
TEST_F(GrooveClockModule, KeepsTheDevicesTimeWithAnyBlockSize) {
  run(true);
  // 441 samples are 55.125 control frames of 8 samples, so a clock that dropped the rest of each
  // block would fall behind. 100 s at 120 BPM make the 200 beats.
  for (int i = 0; i < 10000; ++i) pass(441);  // 100 s
  EXPECT_NEAR(clock->getCurrBeat(), 200, 0.001);
}

TEST_F(GrooveClockModule, TellsEachBeatOnceHoweverTheTempoMoves) {
  const auto numBeats = [this] {
    return std::ranges::count(std::exchange(clockEvents, {}), unsigned(kClockNewBeat), &ClockEvent::type);
  };
  for (const float tempo : {61.f, 90.f, 125.f, 128.f, 160.f, 333.3f}) {
    for (const float ramp : {0.f, 0.01f}) {  // BPM a block
      clock->locate(0.0);
      run(true);
      numBeats();
      double beats = 0;
      for (int i = 0; i < 5000; ++i) {
        const float now = tempo + ramp * float(i);
        clock->setFloatParamById(GrooveClock::kTempo, now);
        pass();
        beats += blockSamples / 44100.0 * double(now) / 60;
      }
      EXPECT_NEAR(clock->getCurrBeat(), beats, 1e-6) << tempo;
      // Beat 0 is told as well, hence the 1: at position 3.7 the beats 0, 1, 2 and 3 make four.
      EXPECT_EQ(numBeats(), 1 + long(clock->getCurrBeat())) << tempo;
      run(false);
    }
  }
}

TEST_F(GrooveClockModule, BendsTimeByTheGroove) {
  clock->setFloatParamById(GrooveClock::kGrooveAmount, 100);
  // The offsets delay the second and fourth quarter of the beat by half a quarter, so the fourth
  // begins at 0.875 instead of 0.75. The third then stretches from 0.5 to 0.875: 0.375 of straight
  // time covers 0.25 of grooved time, a slope of 2/3. A straight 0.8 thus reads as 0.7.
  for (unsigned i : {1, 3}) clock->setFloatParamById(GrooveClock::kTimingOffsets, i, 50);
  run(true);
  passUntil(0.8);
  const double straight = beats(1)[10], grooved = beats(0)[10];
  EXPECT_NEAR(grooved, 0.5 + (straight - 0.5) * 2 / 3, 1e-9);
  const double last = beats(0)[63];
  run(false);
  pass();
  EXPECT_NEAR(beats(0)[0], last, 1e-9) << "it stands where it was";
}

TEST_F(GrooveClockModule, LoopsTheTransportInTheFrameOfItsBar) {
  clock->setProperty(GrooveClock::kTransLoopMode, 0, Integer::newInteger(mm(), 1), nullptr);
  // The end names the first bar that is not played: bars 1 to 4 hold 16 beats, so the jump falls
  // at beat 16.
  clock->setProperty(GrooveClock::kTransLoopEnd, 0, Integer::newInteger(mm(), 5), nullptr);
  run(true);
  passUntil(15.99);
  takeClockEvents();
  pass();
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBeat, kClockNewBar, kClockLocate, kClockNewBeat, kClockNewBar));
  EXPECT_LT(clock->getCurrBeat(), 0.1);
  passUntil(2.5);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBeat, kClockNewBeat))
      << "the loop is no jump that has to be told";
}

TEST_F(GrooveClockModule, StopsAndReturnsToTheStart) {
  clock->setResetOnStop(true);
  run(true);
  passUntil(2.5);
  takeClockEvents();
  command(clock, kClockStopAtPass);
  pass();
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockStop, kClockNewBar, kClockLocate, kClockReset));
  EXPECT_FALSE(context->transportRunning) << "what follows the clock must not play on in this pass";
  EXPECT_EQ(clock->getCurrBeat(), 0);
  pass();
  EXPECT_THAT(takeClockEvents(), ElementsAre());
  EXPECT_EQ(beats(0)[63], 0);
}

TEST_F(GrooveClockModule, LocatesOnCommandAndTellsEveryJump) {
  run(true);
  pass();
  takeClockEvents();
  domain->sendMessage(StandardMessage::newStandardMsg(mm(), kClockLocateToBar, {}, clock->getEntityId(), nullptr,
                                                      Float::newFloat(mm(), 3)));
  EXPECT_EQ(clock->getCurrBeat(), 8);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBar, kClockLocate));
  EXPECT_EQ(clock->getIntParamById(GrooveClock::kCurrBar), 3);
}

TEST_F(GrooveClockModule, ASlaveFollowsTheMaster) {
  auto* slave = add<GrooveClock>();
  run(true);
  EXPECT_TRUE(slave->isRunning());
  pass();
  // One start from run plus a beat and a bar from the first pass make three; a slave that told its
  // own would raise the count.
  EXPECT_EQ(clockEvents.size(), 3u) << "only the master speaks";
  run(false);
  EXPECT_FALSE(slave->isRunning());
}

TEST_F(GrooveClockModule, ASlaveJoinsTheMasterInTheMiddleOfASong) {
  run(true);
  passUntil(5.3);
  auto* slave = add<GrooveClock>();
  pass();
  EXPECT_NEAR(slave->getCurrBeat(), clock->getCurrBeat(), 1e-6);
  // The group is bypassed for 1.2 beats and then plays for 1.2 more. The slave then counts anew
  // from a beat of the master, so the two positions differ by a whole number and the slave's stays
  // small.
  for (const int off : {1, 0}) {
    stack->setProperty(quarlo_model::kGroupBypass, 0, Integer::newInteger(mm(), off), nullptr);
    passUntil(clock->getCurrBeat() + 1.2);
  }
  const double behind = clock->getCurrBeat() - slave->getCurrBeat();
  EXPECT_NEAR(behind, std::round(behind), 1e-6) << "a reset leaves it on the beat";
  EXPECT_LT(slave->getCurrBeat(), 2.2);
  const auto beginsAnew = [&] {
    slave->reset();
    pass();
    return slave->getCurrBeat() < 0.03;
  };
  slave->setIntParamById(GrooveClock::kLockToMaster, 0);
  EXPECT_TRUE(beginsAnew());
  slave->setIntParamById(GrooveClock::kLockToMaster, 1);
  passUntil(clock->getCurrBeat() + 0.5);
  run(false);
  pass();
  slave->setIntParamById(GrooveClock::kRunState, 1);
  EXPECT_TRUE(beginsAnew()) << "it runs alone";
}

TEST_F(GrooveClockModule, ASlaveThatIsResetShortlyBeforeABeatBeginsOnIt) {
  run(true);
  pass();
  auto* slave = add<GrooveClock>();
  // The difference names the master's beat at which the slave counts zero: a reset at 4.1 goes
  // back to beat 4, one at 6.9 goes on to beat 7.
  for (const auto& [place, begins] : {std::pair(4.1, 4), {6.9, 7}}) {
    passUntil(place);
    slave->reset();
    passUntil(place + 1);
    EXPECT_NEAR(clock->getCurrBeat() - slave->getCurrBeat(), begins, 1e-6);
  }
}

TEST_F(GrooveClockModule, StopEndsWhatIsRecordedOfAKnob) {
  StandardModule* mixer = stack->getGroupOutModule();
  for (const double stop : {3.7, 0.4}) {  // the second would be rounded to no length
    run(true);
    clock->setIntParamById(GrooveClock::kRtaRecord, 1);
    passUntil(stop - 0.2);
    mixer->handleMidiCcAssign(GroupOut::kPan, 0, 1);
    const ParamValue recorded = mixer->getParamById(GroupOut::kPan);
    passUntil(stop);
    run(false);
    pass();
    EXPECT_EQ(clock->getIntParamById(GrooveClock::kRtaRecord), 0);
    // The knob is turned away while the clock rests, so only the playback of the recorded track
    // can bring the old value back. Deleting the track and locating to 0 at the end keeps the
    // first round out of the second.
    mixer->setFloatParamById(GroupOut::kPan, 0);
    run(true);
    passUntil(stop + 4);
    EXPECT_EQ(mixer->getParamById(GroupOut::kPan), recorded) << "it plays";
    run(false);
    clock->locate(0.0);
    mixer->deleteRtaParamTrack(GroupOut::kPan, 0);
  }
}

TEST_F(GrooveClockModule, FollowsAHost) {
  clock->setTempoAndBeat(100, 9.5, context, kClockHostRuns);
  EXPECT_TRUE(clock->isRunning()) << "it joins a host that plays already";
  clock->setTempoAndBeat(100, 9.5, context, kClockStop);
  takeClockEvents();
  clock->setTempoAndBeat(100, 10, context, kClockStart);
  takeClockEvents();
  // Half a beat onward is ordinary progress and tells nothing, whereas the step back from 10.5 to
  // 2 below counts as a jump.
  clock->setTempoAndBeat(100, 10.5, context, kClockHostRuns);
  EXPECT_THAT(takeClockEvents(), ElementsAre());
  clock->setTempoAndBeat(100, 2, context, kClockHostRuns);
  EXPECT_THAT(takeClockEvents(), ElementsAre(kClockNewBar, kClockLocate));
  EXPECT_EQ(clock->getFloatParamById(GrooveClock::kTempo), 100);
}

TEST_F(GrooveClockModule, TakesOverOlderProjects) {
  // The scale is a factor and the amount a percentage: 0.5 comes back from the file as 50.
  clock->setFloatParamById(GrooveClock::kGrooveScale, 0.5f);
  run(true);
  clock->setProperty(GrooveClock::kTransLoopEnd, 0, Integer::newInteger(mm(), 9), nullptr);
  const Ref<GrooveClock> copy = fromFile(clock);
  ASSERT_TRUE(copy);
  EXPECT_EQ(as<Integer>(copy->getProperty(GrooveClock::kTransLoopEnd, 0, nullptr))->getIntValue(), 9);
  EXPECT_EQ(copy->getFloatParamById(GrooveClock::kGrooveAmount), 50);
  EXPECT_EQ(copy->getIntParamById(GrooveClock::kRunState), 0);
  EXPECT_FALSE(copy->isRunning());
  copy->removeFromDomain();
}

TEST_F(GrooveClockModule, AProjectThatWasSavedWhileItPlayedRestsAtItsStart) {
  run(true);
  passUntil(10.5);
  clock->setIntParamById(GrooveClock::kRtaRecord, 1);
  const Ref<GrooveClock> copy = fromFile(clock);
  ASSERT_TRUE(copy);
  for (const auto& [id, value] : {std::pair(GrooveClock::kRunState, 0),
                                  {GrooveClock::kRtaRecord, 0},
                                  {GrooveClock::kCurrBar, 1},
                                  {GrooveClock::kCurrBeat, 1},
                                  {GrooveClock::kRawBeat, 0}})
    EXPECT_EQ(copy->getParamById(id).asFloat(), float(value)) << id;
  copy->removeFromDomain();
}

// No value is expected here: the test passes if the blocks are rendered without a crash or an
// endless loop. Zero beats to a bar invite a division by zero, and NaN fails each ordered
// comparison, so a plain range check can let it through.
TEST_F(GrooveClockModule, SurvivesDamagedNumbers) {
  for (int length : {0, 9, -5}) clock->setIntParamById(GrooveClock::kGrooveLength, length);
  clock->setIntParamById(GrooveClock::kBeatsPerBar, 0);
  clock->setFloatParamById(GrooveClock::kTempo, std::nanf(""));
  run(true);
  pass();
  clock->setFloatParamById(GrooveClock::kTempo, 1e30f);
  pass();
  clock->locate(std::nan(""));
  pass();
}

}  // namespace
}  // namespace quarlo_module
