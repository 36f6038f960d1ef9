// Chords, beats and arpeggios: made in the panels, heard at the stack's MIDI output.
#include <gmock/gmock.h>

#include <fstream>
#include <set>

#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/matrix/matrix_seq.h"
#include "model/modules/sequencers/poly/note_set_sequencer.h"
#include "model/runtime/notes.h"
#include "oc_ctl/editors/sequencers/chord/kc_chord_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/poly/kc_grid_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/poly/kc_poly_note_ctlr.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/text_field.h"
#include "support/other_programs.h"
#include "support/record_canvas.h"
#include "views/kv_button.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_seq_view.h"
#include "views/kv_slider_row2.h"

namespace {

using namespace quarlo_module;
using testing::ElementsAre;

// Adds to the studio a way to reach the engine's modules, to drop files on a panel and to turn the
// MIDI that was sent into text that tests can compare by time.
class SequencerPanels : public Studio {
 protected:
  // Goes from the panel to its module by the module id, in group 1 of session 0. A panel of this
  // type has to be open, since the pointers are followed unchecked.
  template <class Type = NoteSequencer>
  Type& moduleOf(const std::string& type) {
    const auto* project = application->getEngine().getSession(0);
    return *as<Type>(project->getGroup(1)->getModuleByModId(unsigned(editor(type)->moduleId())));
  }
  // Hides the method of Studio, so the tests here start with a window of 1280 by 1050.
  void startProgram(const std::string& project = {}) {
    Studio::startProgram(project);
    session().window().setSize({1280, 1050});
  }
  // Follows the two steps of a real drag: the body has to answer Link when the file enters, and
  // then has to accept it. The settling lets the import finish before the caller looks at the
  // result.
  void drop(KCModuleCtlr& panel, const std::string& path) {
    ui::Pasteboard files;
    files.files = {path};
    const ui::DragInfo drag{files, {}, nullptr};
    auto& body = panel.out<KVModuleBgView>("_bodyView");
    EXPECT_EQ(body.draggingEntered(drag), ui::DragOp::Link);
    EXPECT_TRUE(body.performDragOperation(drag));
    settle();
  }

  // Note-ons and note-offs by the control frame, counted from the first.
  using Heard = std::multimap<int, std::string>;
  // Keys are times and values are messages as hexadecimal text, such as "90 3C 40". A multimap
  // keeps the notes of a chord side by side under one key, in the order in which they were sent.
  Heard heard() {
    Heard notes;
    uint64_t first = 0;
    for (const auto& [hostNs, bytes] : midi->sent(midi->destinations()[0].address)) {
      // Status bytes from 0xA0 up are not notes: controllers, pitch bend, clock and the like are
      // passed over.
      if (bytes[0] >= 0xa0) continue;
      // Set while nothing has been kept yet, so frame 0 is the first note and not some skipped
      // message before it.
      if (notes.empty()) first = hostNs;
      char text[16];
      std::snprintf(text, sizeof text, "%02X %02X %02X", bytes[0], bytes[1], bytes[2]);
      // A control frame is eight samples, hence 8e9 for nanoseconds. With a sample rate of 44100,
      // half a second gives 2756.25, which is rounded to 2756.
      notes.emplace(int(std::lround(double(hostNs - first) * kSampleRate / 8e9)), text);
    }
    return notes;
  }
  Heard playFor(double seconds) {
    // The result is dropped: notes sent before this run would otherwise become frame 0 of it.
    heard();
    hand.key(session().window(), "Space");
    run(seconds);
    // Read before the second Space, so that messages caused by the stopping are not among the
    // notes returned.
    const Heard notes = heard();
    hand.key(session().window(), "Space");
    return notes;
  }
  // A note-on starts with '9' on whatever channel. From "90 3C 40" the text after the third
  // character is "3C 40"; stoi reads it in base 16 up to the space and gives 60.
  static std::vector<int> notesOf(const Heard& heard) {  // as they begin
    std::vector<int> notes;
    for (const auto& [frame, bytes] : heard)
      if (bytes[0] == '9') notes.push_back(std::stoi(bytes.substr(3), nullptr, 16));
    return notes;
  }
  // Joins the messages that lie at most two frames from the wanted one, which leaves room for
  // rounding. An empty text means that nothing was sent there.
  static std::string at(const Heard& notes, int frame) {
    std::string text;
    for (const auto& [when, bytes] : notes)
      if (std::abs(when - frame) <= 2) text += (text.empty() ? "" : ", ") + bytes;
    return text;
  }
};

// Runs its tests for two module types that hold chords but are drawn by different panels; the
// parameter is the type's name.
class NoteGrids : public SequencerPanels, public testing::WithParamInterface<const char*> {
 protected:
  // Clicks the middle of a note's cell, near the left edge and so in the first step. A
  // KCPolyNoteCtlr splits the pitches into rows of 32: note 60 is in row 1, cell 28, at 28.5/32 of
  // the height. The other panel has one view for 128 notes, where the same note is at 60.5/128.
  void clickNote(KCModuleCtlr& panel, int note) {
    if (auto* poly = dynamic_cast<KCPolyNoteCtlr*>(&panel)) {
      const KVMatrixRow& row = poly->pitchMatrixRow(note / 32);
      return hand.click(row, {10, row.frame().h * (note % 32 + 0.5) / 32});
    }
    const KVNoteView& roll = as<KCGridSeqCtlr>(panel).noteView();
    hand.click(roll, {10, roll.frame().h * (note + 0.5) / 128});
  }
};

TEST_P(NoteGrids, AChordIsDrawnPlayedKeptAndExported) {
  const std::string type = GetParam();
  startProgram();
  KCModuleCtlr& panel = addModule(type);
  // Each word holds 32 pitches as bits, the first of these two notes 32 to 63 and the second 64 to
  // 95. Notes 60 and 63 are bits 28 and 31, 0x90000000, which is -1879048192 as a signed number.
  // Notes 64 and 67 are bits 0 and 3, which make 9.
  const auto words = [&] {
    return std::pair(moduleOf(type).getIntParamById(kPnPitchBitmap2ID),
                     moduleOf(type).getIntParamById(kPnPitchBitmap3ID));
  };
  // Note 62 would be bit 30 of the first word. The values expected below lack that bit, so they
  // also prove that this click drew nothing.
  if (panel.has("_editModeMBtn")) {
    clickNote(panel, 62);  // only selects
    const auto& modes = panel.out<KVMultiButton>("_editModeMBtn");
    for (int twice = 0; twice < 2; ++twice) hand.click(modes, {modes.frame().w * 0.75, 5});
  }
  for (const int note : {60, 63, 64, 67}) clickNote(panel, note);
  EXPECT_EQ(words(), std::pair(-1879048192, 9));
  hand.key(session().window(), "Ctrl+Z");
  // Undo takes back the last click alone: without note 67 the second word falls from 9 to 1.
  EXPECT_EQ(words(), std::pair(-1879048192, 1));
  hand.key(session().window(), "Ctrl+Shift+Z");
  savePicture(type);
  // The generate button may be seen exactly when there is a menu of algorithms for it.
  EXPECT_EQ(panel.out<KVButton>("_generateBtn").hidden(), !panel.out<KVMenuButton>("_genAlgMenuBtn").getKVMenu());
  hand.click(panel.out<KVButton>("_showTimingAndVelocity"));
  savePicture(type + "-no-lanes");
  auto& sizes = panel.out<KVMenuButton>("_modSizeMenu");
  // The size is changed while the lanes are hidden, and they are shown again afterwards. The panel
  // has to come out at the height of the new size, which is checked after opening.
  hand.choose(sizes, sizes.getKVMenu()->itemAtIndex(1)->title());
  hand.click(panel.out<KVButton>("_showTimingAndVelocity"));
  savePicture(type + "-taller");

  saveAndOpen();
  EXPECT_EQ(words(), std::pair(-1879048192, 9));
  // 670 is the size between the 514 of "Small" and the 826 of "Large". It was saved with the
  // project.
  EXPECT_EQ(editor(type)->bodyView()->frame().h, 670);
  const Heard notes = playFor(0.3);
  EXPECT_EQ(at(notes, 0), "90 3C 40, 90 3F 40, 90 40 40, 90 43 40");
  // The notes end after half a step: four steps take 2756 frames, as the drum loop below shows, so
  // one takes 689 and its half is about 345.
  EXPECT_EQ(at(notes, 345), "80 3C 40, 80 3F 40, 80 40 40, 80 43 40");

  if (!isInstalled("midicsv")) return;
  const std::string path = folder.path() + "/Chord.mid";
  editor(type)->setProperty(NoteSequencer::kExportPath, nullptr,
                            quarlo_base::String::newFromCString(editor(type)->mm(), path));
  // The property merely asks for the export; the program has to get its turn before the file can
  // be read.
  program->finishPass();
  settle();
  // Holds tick, note number and whether it is a note-on. The vectors are compared in order, so the
  // file must list the four note-ons at tick 0 and then the four note-offs at tick 120, both from
  // the lowest note up.
  std::vector<std::tuple<int, int, bool>> expected, written;
  for (const int tick : {0, 120})
    for (const int note : {60, 63, 64, 67}) expected.push_back({tick, note, tick == 0});
  for (const NoteInFile& note : notesByMidicsv(path)) written.push_back({note.tick, note.number, note.on});
  EXPECT_EQ(written, expected);
}

TEST_P(NoteGrids, TheNamesStayBesideTheNotesInEveryHeight) {
  startProgram();
  KCModuleCtlr& panel = addModule(GetParam());
  auto& sizes = panel.out<KVMenuButton>("_modSizeMenu");
  // After every change of height the column of names has to show the same vertical stretch as the
  // notes, or a name would stand beside the wrong pitch. Horizontal position is left out of the
  // comparison.
  for (const auto& [title, height] : {std::pair{"Large", 826}, {"X-Lg", 982}, {"Small", 514}}) {
    hand.choose(sizes, title);
    savePicture(std::string(GetParam()) + "-" + title);
    EXPECT_EQ(panel.bodyView()->frame().h, height);
    const ui::Rect notes = panel.out<ui::ScrollView>("_pitchScrollView").documentVisibleRect(),
                   names = panel.out<ui::ScrollView>("_noteNameScrollView").documentVisibleRect();
    EXPECT_EQ(std::pair(names.y, names.h), std::pair(notes.y, notes.h)) << title;
  }
}

INSTANTIATE_TEST_SUITE_P(Both, NoteGrids, testing::Values("Qz05_PolyNote", "Qz05_GridSeq"));

TEST_F(SequencerPanels, ADrumLoopFindsItsTracks) {
  if (!isInstalled("midicsv")) GTEST_SKIP() << "needs the package midicsv";
  const std::string path = folder.path() + "/Beat.mid";
  std::ofstream csv(path + ".csv");
  // The header says format 0, one track and 96 ticks to a quarter, so a sixteenth is 24 ticks and
  // the 16 steps end at 384.
  csv << "0, 0, Header, 0, 1, 96\n1, 0, Start_track\n";
  // For every step the note-ons come first and the note-offs 24 ticks later, at the tick where the
  // next step begins, so time never runs backwards in the list. Note 42 plays on all 16 steps, 36
  // on steps 0, 4, 8 and 12, and 38 on steps 4 and 12.
  for (int step = 0; step < 16; ++step)
    for (const bool on : {true, false})
      for (const auto& [note, velocity, plays] :
           {std::tuple{42, 64, true}, {36, 127, step % 4 == 0}, {38, 100, step % 8 == 4}})
        if (plays)
          csv << "1, " << 24 * (step + !on) << (on ? ", Note_on_c" : ", Note_off_c") << ", 0, " << note << ", "
              << velocity << "\n";
  // The flush is needed because csvmidi reads the file as another process while this stream is
  // still open.
  csv << "1, 384, End_track\n0, 0, End_of_file\n" << std::flush;
  ASSERT_EQ(std::system(("csvmidi '" + path + ".csv' '" + path + "'").c_str()), 0);

  startProgram();
  KCModuleCtlr& panel = addModule("Qz05_DrumSeq");
  drop(panel, path);
  savePicture("drums");
  hand.choose(panel.out<KVMenuButton>("_modSizeMenu"), "16");
  // The answer has to be prepared before the label is edited below, since it is that edit which
  // opens the dialog.
  hand.inNextDialog([&](ui::Window& window) {
    firstIn<ui::TextField>(*window.contentView(), [](auto& field) { return field.editable(); })->setText("Cowbell");
    hand.pressInDialog("OK");
  });
  panel.editViewItem(panel.out<KVLabel>("_track12Label"));
  settle();

  saveAndOpen();
  KCModuleCtlr& opened = *editor("Qz05_DrumSeq");
  savePicture("drums-16");
  EXPECT_EQ(opened.bodyView()->frame().h, 1210);
  EXPECT_EQ(opened.out<KVLabel>("_track12Label").stringValue(), "Cowbell");
  // Velocities become values from 0 to 1. Note 36 was written with 127, which is 1; note 42 is
  // found on track 5, and its 64 gives 64/127, about 0.504.
  EXPECT_NEAR(opened.out<KVSliderRow2>("_track1Row").stepValueAt(4), 1, 1e-5);
  EXPECT_NEAR(opened.out<KVSliderRow2>("_track5Row").stepValueAt(3), 0.5, 0.01);
  // Track 2 has taken note 38, which the two menus show as 3 octaves of 12 and 2 semitones.
  EXPECT_EQ(opened.out<KVMenuButton>("_baseNote2Menu").intValue(), 2);
  EXPECT_EQ(opened.out<KVMenuButton>("_baseOctave2Menu").intValue(), 3);
  const Heard notes = playFor(2.1);
  // One pass has 16 + 4 + 2 = 22 hits. It lasts about 11025 frames, so the limit of 11000 leaves
  // out the second pass, which begins within the 2.1 seconds.
  EXPECT_EQ(std::ranges::count_if(notes, [](const auto& note) { return note.first < 11000 && note.second[0] == '9'; }),
            22);
  // Step 4 is the first where all three sounds meet: 24, 26 and 2A are notes 36, 38 and 42, and
  // 7F, 64 and 40 their velocities 127, 100 and 64. The absence of note-offs shows that step 3 had
  // ended earlier.
  EXPECT_EQ(at(notes, 2756), "90 24 7F, 90 26 64, 90 2A 40");
}

TEST_F(SequencerPanels, ChordsSoundAsTheirMenusAndLabelsSay) {
  startProgram();
  auto& panel = as<KCChordSeqCtlr>(addModule("Qz05_ChordSeq"));
  const auto choose = [&](int step, const char* menu, const char* title) {
    hand.choose(panel.stepCtlr(step).menu(menu), title);
  };
  const auto typeOf = [&](int step) { return panel.stepCtlr(step).menu("_chordNameMenu").selectedItemTitle(); };
  // A label begins with the distance from note 60, and stoi stops at the first character that is
  // no digit: "11 : B3" becomes 71. Voices that are not in use have an empty label and are left
  // out.
  const auto labelsOf = [&](int step) {
    std::vector<int> notes;
    for (int voice = 0; voice < KCChordStepCtlr::kVoices; ++voice)
      if (const std::string text = panel.stepCtlr(step).voiceLabel(voice).stringValue(); !text.empty())
        notes.push_back(60 + std::stoi(text));
    std::ranges::sort(notes);
    return notes;
  };
  // A tenth of a second is over before the second step, so just step 0 is heard. Sorting makes the
  // result comparable with labelsOf, whatever order the voices were sent in.
  const auto firstChord = [&] {
    std::vector<int> notes = notesOf(playFor(0.1));
    std::ranges::sort(notes);
    return notes;
  };

  hand.choose(panel.out<KVMenuButton>("_quantizeMenu"), "Major");
  std::vector<std::string> types;
  for (const char* degree : {"I", "II", "III", "IV", "V", "VI", "VII"}) {
    // The count of types found so far is also the step, so the seven degrees go to steps 0 to 6.
    // They stay there, and step 1 keeps its II for the test of sus4 below.
    choose(int(types.size()), "_chordBaseMenu", degree);
    types.push_back(typeOf(int(types.size())));
  }
  // These are the triads that a major scale has on its seven degrees; the types were not chosen,
  // they follow from the quantizing.
  EXPECT_THAT(types, ElementsAre("Maj", "Min", "Min", "Maj", "Maj", "Min", "Dim"));

  choose(0, "_chordBaseMenu", "V");
  choose(0, "_chordFamilyMenu", "7ths");
  EXPECT_EQ(typeOf(0), "Dom7");
  EXPECT_THAT(firstChord(), ElementsAre(67, 71, 74, 77));
  choose(0, "_inversionMenu", "1");
  choose(0, "_spacingMenu", "1");
  // The first inversion lifts the lowest note, 67, by an octave to 79, and the spacing lifts the
  // top by another to 91.
  EXPECT_THAT(firstChord(), ElementsAre(71, 74, 77, 91));
  EXPECT_THAT(labelsOf(0), ElementsAre(71, 74, 77, 91));
  savePicture("chords");

  // Step 1 still has degree II, so sus4 gives 62, 67 and 69. Shifting left must bring the whole
  // chord to step 0, with its type and its notes.
  choose(1, "_chordNameMenu", "sus4");
  hand.click(panel.out<KVButton>("_shiftLeftBtn"));
  EXPECT_EQ(typeOf(0), "sus4");
  EXPECT_THAT(firstChord(), ElementsAre(62, 67, 69));

  // Evolving may leave step 0 as it was, so it is repeated until the type changes, at most 30
  // times. The checks after it hold for either outcome: sound and labels agree, and the notes are
  // those of sus4 exactly if the type still says so.
  for (int i = 0; i < 30 && typeOf(0) == "sus4"; ++i) hand.click(panel.out<KVButton>("_evolveXBtn"));
  EXPECT_EQ(firstChord(), labelsOf(0));
  EXPECT_EQ(typeOf(0) == "sus4", labelsOf(0) == (std::vector{62, 67, 69}));
  hand.click(panel.out<KVButton>("_zeroAllPitchBtn"));
  EXPECT_EQ(typeOf(0), "Maj");
  EXPECT_THAT(labelsOf(0), ElementsAre(60, 64, 67));
  EXPECT_THAT(firstChord(), ElementsAre(60, 64, 67));

  const std::string natural = panel.stepCtlr(0).voiceLabel(0).stringValue();
  // A shift by one semitone has to reach the sound and the label alike, hence the comparison with
  // the text kept before.
  hand.choose(panel.out<KVMenuButton>("_semitoneMenu"), "1");
  EXPECT_THAT(firstChord(), ElementsAre(61, 65, 68));
  EXPECT_NE(panel.stepCtlr(0).voiceLabel(0).stringValue(), natural);
}

TEST_F(SequencerPanels, AStepsLabelIsTheNoteThatSounds) {
  startProgram();
  KCModuleCtlr& panel = addModule("Qz05_MonoNote");
  panel.setParam(int(KVSliderRow2::NoteNames), kSeqLabelModeID);
  // Sound and label have to turn a fraction into the same semitone. Rounding takes -3.4 to -3
  // where rounding down gives -4, and the last value, a hair below -7, would even become -8.
  for (const float interval : {3.4f, -3.4f, -7.0000005f}) {  // such come from Randomize, and from moving those
    panel.setParam(interval, kSeqStepValueID);
    settle();
    const auto notes = notesOf(playFor(0.1));
    ASSERT_EQ(notes.size(), 1u);
    // The first text that the row draws is the label of step 0, the step that was just heard.
    EXPECT_EQ(ui::RecordCanvas::of(panel.out<KVSliderRow2>("_pitchRow")).texts().at(0),
              quarlo_model::K2NoteNameFromNum(notes[0]))
        << interval;
  }
}

TEST_F(SequencerPanels, IntervalsAreHeardInTimeWhicheverModuleIsAddedFirst) {
  startProgram();
  const char *const intervals = "Qz05_PtchSeq", *const notes = "Qz05_MonoNote", *const clock = "Qz05_GrvClk";
  const auto placeOf = [&](const char* type) { return stack().stackCtlr().positionOf(editor(type)->moduleEid()); };
  // The pair is tried in both orders because the modules' places in the stack decide whether an
  // interval reaches its note within the same step.
  for (const auto& order : {std::pair{intervals, notes}, {notes, intervals}}) {
    for (const char* type : {order.first, order.second}) addModule(type);
    // Names output 0 of the interval module as a control voltage source; the command below plugs
    // it into the pitch input of the note module.
    const quarlo_primitive::PortRef source{quarlo_primitive::kCvPort, quarlo_primitive::kOutputPort, 0,
                                           int16_t(editor(intervals)->moduleId())};
    program->sendCommand(quarlo_event::ParamChangeCommand::newParamChangeCmd(program->mm(), quarlo_event::kAddPortRef,
                                                                             program->eid(), editor(notes)->moduleEid(),
                                                                             kMnPitchInPortID, 0, source, 0));
    for (unsigned step = 0; step < 4; ++step) {
      // Intervals of 0, 2, 4 and 6 make every step different, so an interval that came one step
      // late would show as a wrong list. The half-length gates keep the four notes apart.
      editor(intervals)->setParam(float(2 * step), kSeqStepValueID, step);
      editor(notes)->setParam(0.5f, kNsGateLenID, step);
    }
    settle();
    EXPECT_THAT(notesOf(playFor(0.4)), ElementsAre(60, 62, 64, 66)) << order.first << " first";
    // Both modules go, so the second order starts without them.
    for (const char* type : {intervals, notes}) stack().deleteModule(editor(type)->moduleEid());
    settle();
  }
  for (const char* type : {notes, clock, intervals}) addModule(type);
  // Positions count along the stack, so the interval module has to stand after the clock.
  EXPECT_GT(placeOf(intervals), placeOf(clock)) << "whose beat it takes";
}

TEST_F(SequencerPanels, APresetPlaysItsLengthAlsoWhereAControlSequencerStandsAboveTheNotes) {
  startProgram();
  for (const char* type : {"Qz05_MonoNote", "Qz05_GateSeq"}) addModule(type);
  // The copy becomes the current preset, number 1, so that going back to 0 is a real change.
  stack().dupPreset();
  stack().setPresetSyncMode(quarlo_model::kGroupPresetSyncPresetLen);
  hand.key(session().window(), "Space");
  // Asked for while playing, the change has to wait for the end of the preset: after 1.5 seconds
  // number 1 still plays, and after 2.5 seconds the two-second bar is over.
  stack().setPreset(0);
  run(1.5);
  EXPECT_EQ(stack().currPresetNum(), 1);
  run(1);  // the bar is over
  EXPECT_EQ(stack().currPresetNum(), 0);
}

TEST_F(SequencerPanels, SlowALongRowOfChordsShowsWhatEachPresetHolds) {
  const std::string type = "Qz05_ChordSeq";
  const auto panel = [&]() -> KCChordSeqCtlr& { return as<KCChordSeqCtlr>(*editor(type)); };
  // Sums up a step's panel as one text: the titles of four menus and the label of the first voice.
  const auto shown = [&](int step) {
    KCChordStepCtlr& views = panel().stepCtlr(step);
    std::string text;
    for (const char* menu : {"_chordBaseMenu", "_chordFamilyMenu", "_chordNameMenu", "_inversionMenu"})
      text += views.menu(menu).selectedItemTitle() + " ";
    return text + views.voiceLabel(0).stringValue();
  };
  startProgram();
  addModule(type);
  // Taken before anything is chosen, it stands for an untouched step. Preset 0 keeps this state,
  // since the choices are made after the preset has been duplicated.
  const std::string plain = shown(1);
  hand.click(stack().groupPresetCtlr().out<ui::View>("_dupPresetBtn"));
  hand.choose(panel().out<KVMenuButton>("_quantizeMenu"), "Major");
  for (const auto& [menu, title] :
       {std::pair{"_chordBaseMenu", "V"}, {"_chordFamilyMenu", "7ths"}, {"_inversionMenu", "1"}})
    hand.choose(panel().stepCtlr(1).menu(menu), title);
  // The first inversion of the seventh chord on V starts 11 semitones above note 60, on 71, which
  // the label calls B3.
  const std::string chosen = "V 7ths Dom7 1 11 : B3";
  EXPECT_EQ(shown(1), chosen);

  // An end step of 15 makes 16 steps, counted from 0. Doubling copies them behind themselves, so
  // step 17 has to equal step 1, while step 40 comes from the later growth to 64 and is plain.
  panel().setParam(15, kSeqEndStepID);
  for (const int pressed : {1, 0}) panel().setParam(pressed, kSeqDoubleSeqID);
  settle();
  ASSERT_EQ(moduleOf(type).getIntParamById(kSeqSizeID), 32);
  EXPECT_EQ(shown(17), chosen) << "doubled";
  hand.choose(panel().out<KVMenuButton>("_seqSizeMenu"), "64");
  EXPECT_EQ(shown(40), plain) << "grown";
  saveAndOpen();
  EXPECT_EQ(shown(17), chosen) << "opened";

  // The project is now saved and opened with the plain preset current. The longer preset has to
  // keep its later steps although it is not the one on show.
  stack().setPreset(0);
  settle();
  saveAndOpen("Short");
  EXPECT_EQ(shown(1), plain);
  stack().setPreset(1);
  settle();
  EXPECT_EQ(shown(1), chosen) << "another preset";
  EXPECT_EQ(shown(17), chosen) << "another preset";
  savePicture("chords-long");
  hand.choose(panel().out<KVMenuButton>("_keyMenu"), "D");
  // The number counts from the key and stays 11, while the name follows the sound: 71 + 2 = 73,
  // Db4.
  EXPECT_EQ(shown(17), "V 7ths Dom7 1 11 : Db4");
}

TEST_F(SequencerPanels, TheArpeggiatorShowsTheKeysThatAreHeld) {
  startProgram();
  KCModuleCtlr& panel = addModule("Qz05_MatrixArp");
  hand.choose(editor("Qz05_GroupIn")->out<KVMenuButton>("_midiInMenu"), "Keys");
  hand.key(session().window(), "Space");
  // The keys are pressed out of order and never released. The panel has to show them sorted, from
  // the lowest in row 1.
  for (const uint8_t key : {67, 60, 64}) play({0x90, key, 100});
  run(0.5);
  savePicture("arpeggiator");
  // Three keys fill three rows, so the rows after the third are muted.
  for (int row = 1; row <= MatrixSeq::kRows; ++row)
    EXPECT_EQ(panel.out<KVButton>("_mute" + std::to_string(row) + "Btn").intValue(), row > 3) << row;
  for (const auto& [outlet, note] :
       {std::pair{"_baseNote1NumBox", 60}, {"_baseNote2NumBox", 64}, {"_baseNote3NumBox", 67}})
    EXPECT_EQ(panel.out<KVNumberBox>(outlet).intValue(), note);
  // Steps count from 0, so three held notes end at step 2.
  EXPECT_EQ(panel.out<KVRow>("_pitchMatrixRow").endStep(), 2);
}

TEST_F(SequencerPanels, ThePhraseIsOnlyDrawn) {
  // The setting is written before the start, so that the program finds it when it comes up.
  platform::Settings(folder.path() + "/settings").set("EnablePhraseSeq", true);
  startProgram();
  addModule("Qz05_PhraseSeq");
  savePicture("phrase");
  EXPECT_TRUE(playFor(0.5).empty());
}

TEST_F(SequencerPanels, SlowSongsOfOthersBringOnlyTheirOwnNotes) {
  std::vector<std::string> songs = platform::filesBelow("/usr/share/games/openttd/baseset");
  std::erase_if(songs, [](const std::string& path) { return !path.ends_with(".mid"); });
  if (songs.empty() || !isInstalled("midicsv")) GTEST_SKIP() << "needs the packages openttd-openmsx and midicsv";
  startProgram();
  const char* const types[] = {"Qz05_PolyNote", "Qz05_GridSeq", "Qz05_DrumSeq"};
  for (const char* type : types) addModule(type);
  int arrived = 0;
  for (const std::string& song : songs) {
    // Takes the numbers of all notes in the song; whatever a module holds after the import must be
    // among them.
    std::set<int> listed;
    for (const NoteInFile& note : notesByMidicsv(song)) listed.insert(note.number);
    for (const char* type : types) {
      // Pressing and letting go of clear empties the module, or notes of the previous song would
      // be checked against this one's list.
      for (const int pressed : {1, 0}) editor(type)->setParam(pressed, kSeqClearSeqID);
      drop(*editor(type), song);
      NoteSequencer& module = moduleOf(type);
      const auto check = [&](int note) {
        EXPECT_TRUE(listed.contains(note)) << song << " " << type << " " << note;
        ++arrived;
      };
      for (int step = 0; step < module.getIntParamById(kSeqSizeID); ++step) {
        // The two casts tell the kinds apart: a note set sequencer gives the pitches of a step
        // directly, while a drum sequencer gives hits by track, each of which stands for that
        // track's note.
        if (const auto* sets = dynamic_cast<NoteSetSequencer*>(&module)) sets->notesOf(step).forEach(check);
        if (const auto* drums = dynamic_cast<DrumSeq*>(&module))
          for (int track = 0; track < drums->getNumActiveTracks(); ++track)
            if (drums->hitOf(track, step) > 0) check(drums->getNoteNumForTrack(track));
      }
    }
  }
  RecordProperty("notes", arrived);
  // Without this the test would also pass if no import had brought a single note.
  EXPECT_GT(arrived, 0);
}

}  // namespace
