/*
 * Tests modules that make control signals or notes from the clock: a step sequencer, a pair of
 * LFOs and a note generator. The fixture's clock runs at 120 BPM, and a test renders up to a beat,
 * then reads the last block through cv or the messages that a listener heard. The modules also act
 * on one another, by cables or by naming a target module, parameter and item whose value they then
 * write.
 */
#include <gmock/gmock.h>

#include "model/modules/cv/dual_lfo.h"
#include "model/modules/midi/note_gen.h"
#include "model/modules/sequencers/control_seq.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

using testing::ElementsAre;

class Generators : public SoundFixture {
 protected:
  static void SetUpTestSuite() {
    // This function hides the one of the base class, so it has to call it; the module types are
    // registered before a test can add them.
    SoundFixture::SetUpTestSuite();
    ControlSeq::createModuleMeta();
    DualLfo::createModuleMeta();
    NoteGen::createModuleMeta();
  }
  const float* cv(StandardModule* module, unsigned port) {
    return module->getMediaBuffer(context, kCvPort, kOutputPort, port)->cv();
  }
};

TEST_F(Generators, StepsComeOutAsAControlSignal) {
  auto* seq = add<ControlSeq>();
  for (unsigned i = 0; i < 16; ++i) seq->setFloatParamById(kSeqStepValueID, i, float(i));
  run(true);
  int triggers = 0;
  while (clock->getCurrBeat() < 0.99) {
    pass();
    // A trigger lasts a single control frame, so counting the ones counts the steps: four
    // sixteenths in the first beat, the last of them holding the value 3.
    for (unsigned i = 0; i < 64; ++i) triggers += cv(seq, 2)[i] == 1;
  }
  EXPECT_EQ(triggers, 4);
  EXPECT_EQ(cv(seq, 0)[63], 3);
  EXPECT_EQ(cv(seq, 3)[63], 3);
  seq->setIntParamById(kSeqQuantizeFlagID, 1);
  seq->setFloatParamById(kSeqStepValueID, 5, 2.6f);
  EXPECT_EQ(seq->getFloatParamById(kSeqStepValueID, 5), 3);
}

TEST_F(Generators, GlidesArriveWithTheNextStep) {
  auto* seq = add<ControlSeq>();
  seq->setIntParamById(ControlSeq::kInterpolation, 2);
  seq->setIntParamById(kSeqClockDivModeID, 12);
  seq->setFloatParamById(kSeqStepValueID, 1, 8);
  pass();  // a new rate counts from the next beat, or at once while the clock stands
  run(true);
  passUntil(0.5);
  // At this rate a step lasts one beat, so the glide from 0 to 8 follows 8 times the position and
  // passes 4 at half a beat.
  EXPECT_NEAR(cv(seq, 0)[63], 8 * clock->getCurrBeat(), 0.02);
  seq->setFloatParamById(kSeqStepValueID, 0, -8);  // an edit in mid-step
  passUntil(0.99);
  EXPECT_NEAR(cv(seq, 0)[63], 8, 0.2);
}

TEST_F(Generators, AModulatedParameterBringsItsRange) {
  auto* lfo = add<DualLfo>();
  auto* seq = add<ControlSeq>();
  seq->setIntParamById(kModTargetModule, int(lfo->getModuleId()));
  seq->setIntParamById(kModTargetParam, DualLfo::kPulseWidth);  // 1 to 99
  EXPECT_EQ(seq->getIntParamById(kSeqRangeID), 999);
  EXPECT_EQ(seq->getFloatParamById(kSeqMinValueID), 1);
  EXPECT_EQ(seq->getFloatParamById(kSeqMaxValueID), 99);
  // The step was 0, which lies below the new minimum, and was raised to 1.
  EXPECT_EQ(seq->getFloatParamById(kSeqStepValueID, 0), 1);
  seq->setFloatParamById(kSeqStepValueID, 0, 40);
  run(true);
  for (int i = 0; i < 12; ++i) pass();
  EXPECT_EQ(lfo->getFloatParamById(DualLfo::kPulseWidth), 40);
}

TEST_F(Generators, AnLfoMovesNothingBeforeItRuns) {
  numPresets = 2;
  auto* lfo = add<DualLfo>();
  const auto tempo = [&](unsigned preset, bool plays) {
    run(plays);
    lfo->setCurrPreset(preset);
    for (int i = 0; i < 12; ++i) pass();
    return clock->getFloatParamById(GrooveClock::kTempo);
  };
  lfo->setCurrPreset(1);
  lfo->setIntParamById(kModTargetModule, int(clock->getModuleId()));
  lfo->setIntParamById(kModTargetParam, GrooveClock::kTempo);
  // The order of the four calls matters: the third checks that having run in preset 0, which has
  // no target, does not let a stopped LFO write once preset 1 is chosen.
  EXPECT_EQ(tempo(1, false), 120);
  EXPECT_EQ(tempo(0, true), 120);
  EXPECT_EQ(tempo(1, false), 120) << "it ran in another preset";
  EXPECT_NE(tempo(1, true), 120);
}

TEST_F(Generators, AnLfoMovesTheItemThatItNamesAlsoOfItsNextTarget) {
  auto* lfo = add<DualLfo>();
  // Items are counted from one here, so 3 is the step with index 2. The index is set once, before
  // there is a target, and must survive the removal of the first sequencer.
  lfo->setIntParamById(kModTargetIndex, 3);
  run(true);
  for (int again = 0; again < 2; ++again) {
    auto* seq = add<ControlSeq>();
    lfo->setIntParamById(kModTargetModule, int(seq->getModuleId()));
    lfo->setIntParamById(kModTargetParam, int(kSeqStepValueID));
    for (int i = 0; i < 12; ++i) pass();
    EXPECT_EQ(seq->getFloatParamById(kSeqStepValueID, 0), 0);
    EXPECT_NE(seq->getFloatParamById(kSeqStepValueID, 2), 0);
    remove(seq);
  }
}

TEST_F(Generators, LfosStayWithTheBeat) {
  auto* lfo = add<DualLfo>();
  lfo->setFloatParamById(DualLfo::kFrequency, 0, 4);
  lfo->setFloatParamById(DualLfo::kLevel, 0, 1);
  run(true);
  passUntil(1);
  EXPECT_NEAR(cv(lfo, 0)[63], 1, 0.03) << "the top of a triangle, a beat into four";
  passUntil(2);
  EXPECT_NEAR(cv(lfo, 0)[63], 0, 0.04);
  // The phase comes from the clock's position and is not counted up, so a jump to beat 3 of 4
  // shows the bottom of the triangle within the next block.
  clock->locate(3.0);
  pass();
  EXPECT_NEAR(cv(lfo, 0)[63], -1, 0.04) << "at once";
  lfo->setIntParamById(DualLfo::kHardSync, 0, 4);
  lfo->setFloatParamById(DualLfo::kStartPhase, 0, 270);
  for (int i = 0; i < 800; ++i) {
    pass();
    for (unsigned port = 0; port < 3; ++port)
      for (unsigned f = 0; f < 64; ++f) ASSERT_LE(std::fabs(cv(lfo, port)[f]), 1.0001f);
  }
  const float held = cv(lfo, 0)[63];
  run(false);
  pass();
  pass();
  EXPECT_EQ(cv(lfo, 0)[0], held);
}

TEST_F(Generators, SampleAndHoldTakesTwoValuesInACycle) {
  // Control frames in a beat at 120 BPM: 22,050 samples of 8 to a frame, or 2756.25.
  constexpr double kFramesInBeat = 44100 / 2. / 8;
  constexpr int kCycles = 8;
  const struct {
    music::LfoUnit unit;
    float frequency, beatsInCycle, pulseWidth;
    int hardSync, barsInLoop;
  } cases[] = {{music::kBeats, 1, 1, 50, 0, 0},
               {music::kBeats, 4, 4, 90, 0, 1},
               {music::kBeats, 4, 4, 50, 4, 0},
               {music::kHertz, 2, 1, 75, 0, 0},
               {music::kSixteenths, 1, 0.25f, 10, 0, 0}};
  auto* lfo = add<DualLfo>();
  lfo->setIntParamById(DualLfo::kWaveform, 0, music::kLfoSampleAndHold);
  for (const auto& c : cases) {
    lfo->setIntParamById(DualLfo::kBaseUnit, 0, c.unit);
    lfo->setFloatParamById(DualLfo::kFrequency, 0, c.frequency);
    lfo->setFloatParamById(DualLfo::kPulseWidth, 0, c.pulseWidth);
    lfo->setIntParamById(DualLfo::kHardSync, 0, c.hardSync);
    clock->setProperty(GrooveClock::kTransLoopMode, 0, Integer::newInteger(mm(), c.barsInLoop > 0), nullptr);
    clock->setProperty(GrooveClock::kTransLoopEnd, 0, Integer::newInteger(mm(), c.barsInLoop + 1), nullptr);
    clock->locate(0);
    run(true);
    int changes = -1;  // the first value is the one that it has held
    float held = NAN;
    // The extra 0.05 lets the change at the end of the eighth cycle be counted, but not the one
    // after it. In the shortest case a cycle is 689 frames: the window closes at 5,547, the last
    // block ends at 5,568, and the next change would come at 5,581.
    for (const double end = double(frames) + (kCycles + 0.05) * c.beatsInCycle * kFramesInBeat; double(frames) < end;) {
      pass();
      for (unsigned i = 0; i < context->controlFrames; ++i) changes += std::exchange(held, cv(lfo, 0)[i]) != held;
    }
    run(false);
    EXPECT_EQ(changes, 2 * kCycles) << "case " << &c - cases;
  }
}

TEST_F(Generators, ControlSignalsBecomeNotes) {
  auto* intervals = add<ControlSeq>();
  auto* gates = add<ControlSeq>();
  auto* notes = add<NoteGen>();
  auto* listener = add<Listener>(~0u, false);
  wire(intervals, kSeqCtlOutPortID, notes, kCvPort, 0);
  wire(gates, kSeqCtlOutPortID, notes, kCvPort, 1);
  wire(notes, NoteGen::kMidiOut, listener, kMidiPort);
  listeners.push_back(listener);
  intervals->setFloatParamById(kSeqStepValueID, 1, 2);
  gates->setFloatParamById(kSeqStepValueID, 0, 1);
  gates->setFloatParamById(kSeqStepValueID, 1, 1);
  run(true);
  passUntil(0.9);
  std::vector<std::pair<unsigned, int>> events;
  for (const auto& event : listener->heard) events.push_back({event.type, int(event.data2)});
  using Event = std::pair<unsigned, int>;
  // The gate stays open from the first step to the second, so the new note begins before the old
  // one ends, both in the same frame. The third step closes the gate and ends 62.
  EXPECT_THAT(events, ElementsAre(Event{kNoteOn, 60}, Event{kNoteOn, 62}, Event{kNoteOff, 60}, Event{kNoteOff, 62}));
  EXPECT_EQ(listener->heard[1].frame, listener->heard[2].frame);

  notes->setIntParamById(NoteGen::kQuantizeMode, 1);
  // An interval of 1 now means one degree of the scale, from 60 to 62. Step 0 comes round again at
  // beat 4, after sixteen steps.
  intervals->setFloatParamById(kSeqStepValueID, 0, 1);
  listener->heard.clear();
  passUntil(4.05);
  ASSERT_FALSE(listener->heard.empty());
  EXPECT_EQ(listener->heard[0].data2, 62) << "in the major scale";
  listener->heard.clear();
  // The note that began at beat 4 still sounds, so its end can only come from the removal.
  remove(3);
  pass();
  EXPECT_EQ(listener->take(kNoteOff).size(), 1u) << "a module that leaves ends its note";
}

// Nothing is compared here; the blocks only have to be rendered without a crash or a hang. With
// 1e-30 beats to a step, beat 1 would be step 1e30, far more than an integer holds.
TEST_F(Generators, SurviveDamagedNumbers) {
  auto* lfo = add<DualLfo>();
  auto* seq = add<ControlSeq>();
  for (unsigned id : {DualLfo::kWaveform, DualLfo::kHardSync, DualLfo::kBaseUnit}) lfo->setIntParamById(id, 0, -77);
  for (unsigned id : {DualLfo::kPulseWidth, DualLfo::kFrequency, DualLfo::kStartPhase})
    lfo->setFloatParamById(id, 0, std::nanf(""));
  lfo->setFloatParamById(DualLfo::kFrequency, 1, 0);
  seq->currPreset()->setParamById(kSeqBeatsPerStepID, 1e-30f);
  seq->setIntParamById(kSeqHardSyncID, 4);
  run(true);
  passUntil(1);
  clock->locate(5.0);
  seq->locate(5);
  pass();
}

}  // namespace
}  // namespace quarlo_module
