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
  for (unsigned i = 0; i < 16; ++i) seq->setFloatParamById(21, i, float(i));
  run(true);
  int triggers = 0;
  while (clock->getCurrBeat() < 0.99) {
    pass();
    for (unsigned i = 0; i < 64; ++i) triggers += cv(seq, 2)[i] == 1;
  }
  EXPECT_EQ(triggers, 4);
  EXPECT_EQ(cv(seq, 0)[63], 3);
  EXPECT_EQ(cv(seq, 3)[63], 3);
  seq->setIntParamById(330, 1);
  seq->setFloatParamById(21, 5, 2.6f);
  EXPECT_EQ(seq->getFloatParamById(21, 5), 3);
}

TEST_F(Generators, GlidesArriveWithTheNextStep) {
  auto* seq = add<ControlSeq>();
  seq->setIntParamById(175, 2);
  seq->setIntParamById(19, 12);
  seq->setFloatParamById(21, 1, 8);
  pass();  // a new rate counts from the next beat, or at once while the clock stands
  run(true);
  passUntil(0.5);
  EXPECT_NEAR(cv(seq, 0)[63], 8 * clock->getCurrBeat(), 0.02);
  seq->setFloatParamById(21, 0, -8);  // an edit in mid-step
  passUntil(0.99);
  EXPECT_NEAR(cv(seq, 0)[63], 8, 0.2);
}

TEST_F(Generators, AModulatedParameterBringsItsRange) {
  auto* lfo = add<DualLfo>();
  auto* seq = add<ControlSeq>();
  seq->setIntParamById(120, int(lfo->getModuleId()));
  seq->setIntParamById(121, 125);  // pulse width: 1 to 99
  EXPECT_EQ(seq->getIntParamById(18), 999);
  EXPECT_EQ(seq->getFloatParamById(24), 1);
  EXPECT_EQ(seq->getFloatParamById(25), 99);
  EXPECT_EQ(seq->getFloatParamById(21, 0), 1);
  seq->setFloatParamById(21, 0, 40);
  run(true);
  for (int i = 0; i < 12; ++i) pass();
  EXPECT_EQ(lfo->getFloatParamById(125), 40);
}

TEST_F(Generators, LfosStayWithTheBeat) {
  auto* lfo = add<DualLfo>();
  lfo->setFloatParamById(127, 0, 4);
  lfo->setFloatParamById(112, 0, 1);
  run(true);
  passUntil(1);
  EXPECT_NEAR(cv(lfo, 0)[63], 1, 0.03) << "the top of a triangle, a beat into four";
  passUntil(2);
  EXPECT_NEAR(cv(lfo, 0)[63], 0, 0.04);
  clock->locate(3.0);
  pass();
  EXPECT_NEAR(cv(lfo, 0)[63], -1, 0.04) << "at once";
  lfo->setIntParamById(17, 0, 4);
  lfo->setFloatParamById(128, 0, 270);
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

TEST_F(Generators, ControlSignalsBecomeNotes) {
  auto* intervals = add<ControlSeq>();
  auto* gates = add<ControlSeq>();
  auto* notes = add<NoteGen>();
  auto* listener = add<Listener>(~0u, false);
  wire(intervals, 185, notes, kCvPort, 0);
  wire(gates, 185, notes, kCvPort, 1);
  wire(notes, 188, listener, kMidiPort);
  listeners.push_back(listener);
  intervals->setFloatParamById(21, 1, 2);
  gates->setFloatParamById(21, 0, 1);
  gates->setFloatParamById(21, 1, 1);
  run(true);
  passUntil(0.9);
  std::vector<std::pair<unsigned, int>> events;
  for (const auto& event : listener->heard) events.push_back({event.type, int(event.data2)});
  using Event = std::pair<unsigned, int>;
  EXPECT_THAT(events, ElementsAre(Event{kNoteOn, 60}, Event{kNoteOn, 62}, Event{kNoteOff, 60}, Event{kNoteOff, 62}));
  EXPECT_EQ(listener->heard[1].frame, listener->heard[2].frame);

  notes->setIntParamById(56, 1);
  intervals->setFloatParamById(21, 0, 1);
  listener->heard.clear();
  passUntil(4.05);
  ASSERT_FALSE(listener->heard.empty());
  EXPECT_EQ(listener->heard[0].data2, 62) << "in the major scale";
  listener->heard.clear();
  remove(3);
  pass();
  EXPECT_EQ(listener->take(kNoteOff).size(), 1u) << "a module that leaves ends its note";
}

TEST_F(Generators, SurviveDamagedNumbers) {
  auto* lfo = add<DualLfo>();
  auto* seq = add<ControlSeq>();
  for (unsigned id : {124, 17, 126}) lfo->setIntParamById(id, 0, -77);
  for (unsigned id : {125, 127, 128}) lfo->setFloatParamById(id, 0, std::nanf(""));
  lfo->setFloatParamById(127, 1, 0);
  seq->currPreset()->setParamById(165, 1e-30f);
  seq->setIntParamById(17, 4);
  run(true);
  passUntil(1);
  clock->locate(5.0);
  seq->locate(5);
  pass();
}

}  // namespace
}  // namespace quarlo_module
