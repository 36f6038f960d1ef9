// Each page of the sequencers, from a pad to a value or a sound.
#include <gmock/gmock.h>

#include "model/modules/sequencers/chord/chord_seq.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/poly/note_set_sequencer.h"
#include "support/grid_fixture.h"

namespace quarlo_module {
namespace {

// Works through the pages of the note, value, chord and drum sequencers: a scene button picks the
// page, a tap writes a step, and the test reads both the parameter and the colours back. On most
// step pages a column is a step and a row its value, counted from the bottom. Section buttons move
// the view on by eight steps, and writing beyond the end makes the sequence longer. With the
// transport running, the play page is checked by the notes that leave or by the steps that it
// changes.
class PadPages : public GridFixture {
 protected:
  // Both pads lie in one column, so they speak of the same step; the first must still be down when
  // the second is tapped.
  void tapWhileHolding(int heldRow, int row, int column) {
    pads->press(heldRow, column);
    pads->tap(row, column);
    pads->release(heldRow, column);
  }
};

TEST_F(PadPages, MonoNoteIntervals) {
  StandardModule& mono = edit("Qz05_MonoNote");
  // Rows count up the major scale from the bottom: row 4 is 5 semitones and row 3 is 7. Holding
  // one and tapping the other gives the 6 between them.
  tapWhileHolding(4, 3, 1);
  EXPECT_EQ(mono.getFloatParamById(kSeqStepValueID, 1), 6);
  EXPECT_THAT(pads->column(1), testing::HasSubstr("g"));
  pads->tap(0, 6);
  EXPECT_EQ(pads->row(0) + pads->row(7), "AAAAAAGAr...r...");
  // Row 6 is the second note of the scale, 2 semitones, here two octaves up: 24 + 2 = 26.
  pads->tap(6, 2);
  EXPECT_EQ(mono.getFloatParamById(kSeqStepValueID, 2), 26);
  EXPECT_EQ(mono.getIntParamById(kSeqRangeID), 2);
  EXPECT_TRUE(session()->getChanged());

  pads->scene(kPlay);  // that note has no key
  setRunning(true);
  // After 2.2 steps the sequencer is inside step 2, the one with the value 26.
  wait(2.2 * kStepMs);
  EXPECT_EQ(pads->picture(), ".gg.ggg. YYYYYYYY .gg.ggg. YYYYYYY. .gg.ggg. YYYYYYY. .gg.ggg. YYYYYYY.");
}

TEST_F(PadPages, LanesOfNoteSequencers) {
  StandardModule& mono = edit("Qz05_MonoNote", PadDevice::Push);
  // The order counts: another press of the same scene button goes to the next lane of that page,
  // so gate length comes before step length.
  const struct {
    int scene, row;  // the scene button goes on from the case before
    unsigned lane;
    float value;
    const char* shown;
  } cases[] = {{kGate, 1, kNsGateLenID, 0.9f, ".ggggggg"},        {kGate, 5, kNsStepLenID, 7, ".....A.."},
               {kVelocity, 7, kNsVelocityID, 0.125f, ".......r"}, {kVelocity, 5, kNsGrooveID, -0.25f, "....GG.."},
               {kDivide, 3, kNsDivideID, 5, "...aRrAa"},          {kDivide, 5, kNsStepRepeatID, 3, ".....rGg"},
               {kJump, 6, kNsRandomJumpID, 0.25f, "......aa"},    {kJump, 4, kNsProbabilityID, 0.5f, "....gggg"},
               {kJump, 0, kMnPitchGlideID, 1, "YYYYYYYY"}};
  for (const auto& c : cases) {
    pads->scene(c.scene);
    pads->tap(c.row, 2);
    EXPECT_EQ(mono.getFloatParamById(c.lane, 2), c.value) << c.lane;
    EXPECT_EQ(pads->column(2), c.shown) << c.lane;
  }
  EXPECT_EQ(mono.getIntParamById(kNsTimbreEditModeID), 7) << "the panel follows";

  pads->scene(kVelocity);  // the one that it showed last
  // Two sections on, column 0 is step 16, so knob 1 below turns step 17 and the sequence has to
  // grow to 32.
  for (int i = 0; i < 2; ++i) pads->button(PadDevice::SectionOn);
  pads->turn(1, true);
  EXPECT_EQ(mono.getIntParamById(kSeqSizeID), 32);
  EXPECT_FLOAT_EQ(mono.getFloatParamById(kNsGrooveID, 17), 0.02f);
  pads->scene(kVelocity);
  // The bottom pad is 1/8; tapping it again when it already holds that value gives 0.
  for (const float velocity : {0.125f, 0.f}) {
    pads->tap(7, 0);
    EXPECT_EQ(mono.getFloatParamById(kNsVelocityID, 16), velocity);
  }
}

TEST_F(PadPages, StartEndAndControls) {
  StandardModule& mono = edit("Qz05_MonoNote");
  pads->scene(kStartEnd);
  // On this page the pads count steps in reading order: the held one is 2 * 8 + 4 = 20, which
  // becomes the end.
  pads->press(2, 4);
  pads->tap(0, 1);
  pads->release(2, 4);
  pads->tap(4, 3);
  EXPECT_EQ(pads->picture(), ".G...... ........ ....R... ........ ...A.... ........ ........ ........");
  EXPECT_EQ(mono.getIntParamById(kSeqSizeID), 32);
  EXPECT_EQ(mono.getIntParamById(kSeqEndStepID), 20);

  pads->scene(kControls);
  for (const auto& [row, column] : {std::pair{0, 1}, {2, 3}, {5, 1}, {6, 2}}) pads->tap(row, column);
  EXPECT_EQ(pads->picture(), "gRaar... aaaaaaaa aaaRaaaa rgggraaY ........ .R...... .gR.ggg. aaaaaaaa");
  EXPECT_EQ(mono.getIntParamById(kSeqClockDivModeID), 10);
  // The key at row 6, column 2 is D sharp, 3 semitones above C: 36 + 3 = 39.
  EXPECT_EQ(mono.getIntParamById(kNsBaseNoteNumID), 39);
  pads->scene(kControls);
  pads->tap(5, 4);
  // Row 5 is the octave below zero; its fifth white key is G, so 7 - 12 = -5.
  EXPECT_EQ(mono.getIntParamById(kNsSemitoneOffsetID), -5);
  EXPECT_EQ(pads->row(5) + pads->scenes(), "YYYYRYY....R....");
}

TEST_F(PadPages, AHeldPadAdjustsFinely) {
  StandardModule& velocities = edit("Qz05_VelSeq", PadDevice::Classic);
  pads->heard();
  pads->press(1, 0);
  // This wait and the one with 310 lie on either side of the moment when a hold opens the fine
  // values. The shorter one must leave the normal page.
  wait(290 - 16 * kPassMs);
  pads->release(1, 0);
  wait(60);
  const std::string page = pads->picture();
  EXPECT_EQ(pads->column(0), ".A......");
  EXPECT_EQ(pads->heard().find("3E"), std::string::npos) << "no funnel so far";

  pads->press(1, 0);
  wait(310 - 16 * kPassMs + 8);
  pads->tap(3, 4);
  // Row 1 stands for 7/8; the fine pad takes off three 64ths: 0.875 - 0.046875 = 0.828125.
  EXPECT_EQ(velocities.getFloatParamById(kSeqStepValueID, 0), 0.828125f);
  EXPECT_EQ(pads->picture(), ".YYY.... AYYY.... .YYY.... ..YYR... ..YY.... ...Y.... ...Y.... ...Y....");
  pads->release(1, 0);
  EXPECT_EQ(pads->picture(), page);

  for (int i = 0; i < 2; ++i) pads->tap(4, 1);
  EXPECT_EQ(velocities.getFloatParamById(kSeqStepValueID, 1), 0.5f);
  EXPECT_EQ(pads->column(1), "...aa...");
}

TEST_F(PadPages, IntervalsGatesAndRows) {
  const struct {
    const char* type;
    int row;
    unsigned lane;
    float value;
    const char* shown;
  } cases[] = {{"Qz05_PtchSeq", 3, kSeqStepValueID, 7, "A..G...."},
               {"Qz05_GateSeq", 1, kSeqStepValueID, 0.9f, ".ggggggg"},
               {"Qz05_GridSeq", 7, kPnPitchBitmap2ID, 1 << 28, "A......G"},
               {"Qz05_MatrixSeq", 5, kPnPitchBitmap1ID, 4, ".....G.."}};
  pads = &connect(PadDevice::X);
  for (const auto& c : cases) {
    StandardModule& module = addModule(c.type);
    set(module, c.lane, 7,
        module.getModuleMeta()->getParamMetaForParamId(c.lane)->type == kIntParam ? ParamValue(0) : ParamValue(0.f));
    pads->tap(0, 0);
    pads->tap(c.row, 7);
    EXPECT_EQ(module.getFloatParamById(c.lane, 7), c.value) << c.type;
    EXPECT_EQ(pads->column(7), c.shown) << c.type;
    // Frees the place in the grid, so that the tap on the first pad picks the next module.
    removeModule();
  }
}

TEST_F(PadPages, PolyNote) {
  auto& poly = as<NoteSetSequencer>(edit("Qz05_PolyNote"));
  inEngine([&] { poly.clearSequence(); });
  for (int i = 0; i < 2; ++i) pads->button(PadDevice::SectionOn);
  pads->tap(7, 0);
  EXPECT_EQ(poly.seqSize(), 32);
  tapWhileHolding(3, 4, 0);
  pads->button(PadDevice::PartBack);
  pads->tap(7, 0);
  // Each word holds 32 notes: bit 28 of the second is 60, bits 2 and 8 of the third are 66 and 72.
  // 66 is the note between the held and the tapped pad; 60 and 72 are the bottom pad before and
  // after PartBack.
  EXPECT_EQ(poly.notesOf(16), (music::NoteSet{{0, 1u << 28, 1u << 2 | 1u << 8, 0}}));
  EXPECT_EQ(pads->column(0), "A..r...Y");

  // Step 2 gets the same notes, so the eraser has something to remove as the transport passes.
  inEngine([&] { poly.setNotes(2, poly.notesOf(16)); });
  pads->scene(kPlay);
  setRunning(true);
  // Drops the notes heard so far, so the check below sees only what comes after the eraser is
  // pressed.
  notes();
  pads->press(0, 0);
  wait(3 * kStepMs);
  EXPECT_TRUE(poly.notesOf(2).empty());
  EXPECT_THAT(notes(), testing::IsEmpty()) << "the eraser sounds nothing";
}

TEST_F(PadPages, DrumSeq) {
  auto& drums = as<DrumSeq>(edit("Qz05_DrumSeq"));
  inEngine([&] { drums.clearSequence(); });
  pads->button(PadDevice::SectionOn);
  // All four upper rows are steps of one track: row 3, column 1 is step 3 * 8 + 1 = 25.
  pads->tap(3, 1);
  EXPECT_EQ(drums.seqSize(), 32);
  EXPECT_EQ(drums.hitOf(1, 25), 1);
  EXPECT_EQ(pads->row(3) + pads->top(), ".a......G..G..G.");

  pads->scene(kEdit);
  // Here row 0 picks the track and the seven rows below are velocities: row 3 is 5/7, about 0.71,
  // and row 7 is 1/7.
  pads->tap(0, 1);
  pads->tap(3, 2);
  EXPECT_EQ(drums.hitOf(1, 2), 0.71f);
  EXPECT_EQ(pads->row(0) + pads->column(2), "aGaaaaaaa..RRRRR");
  for (const float velocity : {0.14f, 0.f}) {
    pads->tap(7, 3);
    EXPECT_EQ(drums.hitOf(1, 3), velocity);
  }

  for (int i = 0; i < 2; ++i) pads->scene(kControls);  // no keyboard lies behind them
  // Row 7 holds tracks 8 to 15, so column 2 is track 10.
  pads->tap(7, 2);
  EXPECT_EQ(drums.getIntParamById(DrumSeq::kTrackMute, 10), 1);
  EXPECT_EQ(pads->row(7), "ggRggggg");

  pads->scene(kPlay);
  setRunning(true);
  pads->tap(2, 0);
  EXPECT_EQ(drums.hitOf(0, 0), 0.75f);
  // Held while three steps go by, this pad clears the hit that track 1 has on step 2.
  pads->press(7, 1);
  wait(3 * kStepMs);
  EXPECT_EQ(drums.hitOf(1, 2), 0);
  // Leaving the play page must also end recording.
  pads->scene(kGate);
  EXPECT_EQ(drums.getIntParamById(kSeqRecOnID), 0);
}

TEST_F(PadPages, TheDisplayNamesTheStepsOfADrumLane) {
  edit("Qz05_DrumSeq", PadDevice::Push);
  pads->scene(kGate);
  pads->button(PadDevice::SectionOn);
  EXPECT_THAT(pads->display(2), testing::EndsWith("GATE             9 - 16"));
}

TEST_F(PadPages, NoKeyOutlastsThePlayPage) {
  pads = &connect(PadDevice::Mk2);
  for (const char* type : {"Qz05_PolyNote", "Qz05_GridSeq", "Qz05_DrumSeq"}) {
    addModule(type);
    pads->tap(0, 0);
    pads->scene(kPlay);
    setRunning(true);
    // None of these pads is released, so only the change of page can end their notes.
    for (int column = 0; column < 6; ++column) pads->press(3, column), wait(20);
    pads->scene(kGate);
    wait(2 * kStepMs);
    std::map<int, int> sounding;
    // The last message for a note decides; a note-on with velocity 0 counts as off.
    for (const auto& note : notes()) sounding[note[1]] = note[0] >= 0x90 && note[2];
    EXPECT_GE(sounding.size(), 2u) << type;
    EXPECT_LE(std::ranges::count(sounding, 1, &std::pair<const int, int>::second), 1) << type << ": only a step's own";
    setRunning(false);
    removeModule();
    notes();
  }
}

TEST_F(PadPages, ChordSeq) {
  StandardModule& chords = edit("Qz05_ChordSeq");
  EXPECT_EQ(pads->row(0), "gaaraAg.");
  // The column serves twice, as the pad and as the step. Taps in row 0, column 7 hit no part and
  // leave 0, and row 1 on the type page lies above the last type, so the 4 stays.
  const struct {
    int part, row, column;
    unsigned lane;
    int value;
  } cases[] = {{0, 1, 1, ChordSeq::kDegree, 6},    {0, 0, 7, ChordSeq::kDegree, 0},
               {1, 3, 2, ChordSeq::kType, 4},      {1, 1, 2, ChordSeq::kType, 4},
               {4, 0, 7, ChordSeq::kInversion, 0}, {6, 7, 3, ChordSeq::kOctaveOffset, -3}};
  for (const auto& c : cases) {
    pads->tap(0, c.part);
    pads->tap(c.row, c.column);
    EXPECT_EQ(chords.getIntParamById(c.lane, unsigned(c.column)), c.value) << c.part << " " << c.row;
  }
  EXPECT_EQ(pads->column(3) + pads->column(4), "r......Ga...G...");

  pads->scene(kDivide);
  pads->tap(2, 0);
  EXPECT_EQ(chords.getFloatParamById(ChordSeq::kArpStepValue, 0), 0.5f);
  EXPECT_EQ(pads->column(0), "..AA....");
  set(chords, ChordSeq::kArpMode, 0, int(ChordSeq::kGateDivide));
  EXPECT_EQ(pads->column(0), ".......a");
}

}  // namespace
}  // namespace quarlo_module
