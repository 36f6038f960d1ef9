// What a newcomer does on the first evening, from the first note to the next day.
#include <algorithm>
#include <set>

#include "platform/ui/outline_view.h"
#include "views/kv_item_picker.h"
#include "views/kv_knob.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider_row2.h"
#include "oc_ctl/support/studio.h"

namespace {

// Plays through one long session in which a section builds on what the section before left behind,
// so their order can't be changed. The mouse and keys drive the views, and the outcome is read
// from the controls and from the MIDI that was sent. At the end the project is saved and opened in
// a program started anew.
class Walk : public Studio {
 protected:
  ui::OutlineView& library() { return *allIn<ui::OutlineView>(*session().window().contentView()).at(0); }
  std::vector<std::vector<uint8_t>> heard() {  // the notes that began since the last call
    std::vector<std::vector<uint8_t>> notes;
    for (const auto& sent : midi->sent(midi->destinations()[0].address))
      if (sent.bytes[0] == 0x90) notes.push_back(sent.bytes);
    return notes;
  }
  void turn(KVKnob& knob, double pixels) {
    hand.press(knob, Hand::middle(knob));
    // Five equal moves make one drag: -30 pixels go by way of -6, -12, -18 and -24. A negative
    // distance lowers the value.
    for (int i = 1; i <= 5; ++i) hand.moveTo(knob, Hand::middle(knob) + ui::Point{0, pixels * i / 5});
    hand.release();
  }
  // The library's row of that number, from the top.
  ui::Point row(int number) { return {60, library().frame().h - 20 * number - 10}; }
};

TEST_F(Walk, AFirstEvening) {
  startProgram();
  ASSERT_TRUE(program->sessionCtlr());
  EXPECT_TRUE(session().window().visible());
  EXPECT_EQ(stack().groupName(), "Stack 1");
  savePicture("01-start");

  // A sequencer takes the place of the hint that asks for one.
  const auto* hint = editor("Qz05_Placeholder");
  ASSERT_TRUE(hint);
  // Row 1 is the second row: rows are 20 pixels high, so its middle lies 30 below the top. The
  // hint is replaced by the drop and isn't used after it.
  hand.drop(library(), row(1), *hint->bodyView(), {300, 50});
  auto* const sequencer = editor("Qz05_MonoNote");
  ASSERT_TRUE(sequencer);
  EXPECT_EQ(stack().stackCtlr().positionOf(sequencer->moduleEid()), 1);
  EXPECT_EQ(stack().stackCtlr().numModules(), 5);
  const auto& gates = sequencer->out<KVSliderRow2>("_gateRow");
  // Steps 0, 4, 8 and 12 have a gate. With sixteenths as steps, that is one note per beat.
  for (int step = 0; step < 16; ++step) EXPECT_EQ(gates.stepValueAt(step), step % 4 ? 0 : 0.5f) << step;
  EXPECT_EQ(sequencer->out<KVMenuButton>("_clockDivMenu").selectedItemTitle(), "16th");
  EXPECT_GT(sequencer->out<KVMenuButton>("_genAlgMenuBtn").numItems(), 1);
  savePicture("02-sequencer");

  // Play: the steps run, and a beat is a note.
  auto& transport = session().transportCtlr();
  auto& play = transport.out<KVMultiButton>("_transMBtn");
  // Called only to clear what was sent before the start, so the notes counted below come from
  // playing.
  heard();
  hand.click(play, {play.frame().w * 0.75, 10});
  run(1.2);
  auto notes = heard();
  ASSERT_GE(notes.size(), 3u);
  // A note-on for key 60 at velocity 64; the pitches are still untouched, so all notes are alike.
  for (const auto& note : notes) EXPECT_EQ(note, (std::vector<uint8_t>{0x90, 60, 64}));
  EXPECT_GE(transport.out<KVNumberBox>("_beatValueNumBox").intValue(), 3);
  savePicture("03-playing");

  // A melody, drawn in one line while it plays.
  auto& pitches = sequencer->out<KVSliderRow2>("_pitchRow");
  const auto at = [&](int step, double height) {
    const ui::Rect column = pitches.columnRect(step);
    return ui::Point{column.x + column.w / 2, column.h * height};
  };
  // The line runs over steps 4 to 12 at one height, so these get the same interval. Of them 4, 8
  // and 12 have gates and can be heard.
  hand.press(pitches, at(4, 0.8));
  for (int step = 5; step <= 12; ++step) hand.moveTo(pitches, at(step, 0.8));
  hand.release();
  const int interval = int(pitches.stepValueAt(4));
  EXPECT_GT(interval, 3);
  EXPECT_EQ(pitches.stepValueAt(12), interval);
  run(0.5);
  // Drops the notes from before and during the drawing. The time that follows is long enough for
  // the pattern to come to a drawn step, which sounds at 60 plus the interval; step 0 still plays
  // 60.
  heard();
  run(2.1);
  std::vector<uint8_t> pitchesHeard;
  for (const auto& note : heard()) pitchesHeard.push_back(note[1]);
  EXPECT_NE(std::ranges::find(pitchesHeard, 60 + interval), pitchesHeard.end());
  savePicture("04-melody");

  // An LFO that turns a knob.
  auto& gateAdjust = sequencer->out<KVKnob>("_gateAdjKnob");
  // The answer has to be ready before the menu item brings up the dialog.
  hand.pressInDialog("OK");
  hand.chooseInContextualMenu(gateAdjust, "Add Modulation ...");
  settle();
  auto* const lfo = editor("Qz05_Lfo");
  ASSERT_TRUE(lfo);
  EXPECT_EQ(stack().stackCtlr().positionOf(lfo->moduleEid()), 1) << "rendered before what it moves";
  EXPECT_EQ(lfo->out<KVMenuButton>("_module1Menu").selectedItemTitle(), "MonoNote");
  EXPECT_EQ(lfo->out<KVMenuButton>("_param1Menu").selectedItemTitle(), "Gate Adjust");
  // Eight looks at the knob, 0.15 seconds apart. A knob at rest would leave a single value in the
  // set.
  std::set<float> turned;
  for (int i = 0; i < 8; ++i) {
    run(0.15);
    turned.insert(gateAdjust.floatValue());
  }
  EXPECT_GT(turned.size(), 4u) << "the knob moves by itself";
  savePicture("05-modulation");

  // Another preset, changed in time.
  auto& presets = stack().groupPresetCtlr();
  hand.click(presets.out<ui::View>("_dupPresetBtn"));
  ASSERT_EQ(stack().numPresets(), 2);
  EXPECT_EQ(stack().currPresetNum(), 1);
  auto& velocity = sequencer->out<KVKnob>("_velocityAdjKnob");
  const float before = velocity.floatValue();
  // Only the new preset, number 1, gets the lower velocity. Preset 0 keeps the old one, which
  // tells the two apart below.
  turn(velocity, -30);
  const float after = velocity.floatValue();
  EXPECT_LT(after, before);
  EXPECT_EQ(presets.out<KVMenuButton>("_presetSyncModeMenu").selectedItemTitle(), "BAR");
  auto& picker = presets.picker();
  // In "BAR" mode the click only asks for the change. The value holds at first and must have
  // switched after 2.1 seconds.
  hand.click(picker, ui::Point{100, picker.itemRect(0).y + 15});
  EXPECT_FLOAT_EQ(velocity.floatValue(), after) << "the bar isn't over";
  run(2.1);
  EXPECT_FLOAT_EQ(velocity.floatValue(), before);
  savePicture("06-presets");
  hand.click(picker, ui::Point{100, picker.itemRect(1).y + 15});
  run(2.1);
  EXPECT_FLOAT_EQ(velocity.floatValue(), after);

  // What a gesture did is taken back at once.
  turn(velocity, 20);
  // The five moves of turn() are one gesture, so a single Ctrl+Z takes all of them back. The redo
  // then leaves the later value to be saved.
  const float later = velocity.floatValue();
  EXPECT_GT(later, after);
  hand.key(session().window(), "Ctrl+Z");
  EXPECT_FLOAT_EQ(velocity.floatValue(), after);
  hand.key(session().window(), "Ctrl+Shift+Z");
  EXPECT_FLOAT_EQ(velocity.floatValue(), later);

  // Saved, ended, and the next day all is there.
  const std::string song = folder.path() + "/Song.kmp";
  EXPECT_TRUE(session().edited());
  // The file name is given in advance, for the dialog that the shortcut opens.
  hand.nameFileInDialog(song);
  hand.key(session().window(), "Ctrl+Shift+S");
  settle();
  EXPECT_EQ(program->projectPath(), song);
  EXPECT_FALSE(session().edited());
  EXPECT_EQ(session().window().title(), "Song");
  hand.click(play, {play.frame().w * 0.25, 10});
  bool ended = false;
  // Set before quit(), so the end can't be missed. The loop then allows up to a second for it.
  program->ended = [&] { ended = true; };
  program->quit();
  for (int i = 0; i < 10 && !ended; ++i) run(0.1);
  EXPECT_TRUE(ended);
  endProgram();

  // Controllers and views of the first program are not used from here on; the panels are looked up
  // anew.
  startProgram(song);
  ASSERT_TRUE(program->sessionCtlr());
  settle();
  EXPECT_EQ(session().name(), "Song");
  EXPECT_EQ(stack().numPresets(), 2);
  EXPECT_EQ(stack().currPresetNum(), 1);
  auto* const again = editor("Qz05_MonoNote");
  ASSERT_TRUE(again);
  // Step 8 lies in the middle of the drawn line.
  EXPECT_EQ(again->out<KVSliderRow2>("_pitchRow").stepValueAt(8), interval);
  EXPECT_FLOAT_EQ(again->out<KVKnob>("_velocityAdjKnob").floatValue(), later);
  ASSERT_TRUE(editor("Qz05_Lfo"));
  EXPECT_EQ(editor("Qz05_Lfo")->out<KVMenuButton>("_param1Menu").selectedItemTitle(), "Gate Adjust");
  // Opening a project must not count as an edit.
  EXPECT_FALSE(session().edited());
  savePicture("07-the-next-day");
  session().window().setSize({1500, 950});
  savePicture("08-a-larger-window");
}

}  // namespace
