// What both the windows and the engine remember stays the same in both.
#include <random>

#include "model/modules/clock/groove_clock.h"
#include "model/modules/midi/button_box.h"
#include "model/rack/module/module_meta.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/agreement.h"
#include "oc_ctl/support/studio.h"
#include "views/kv_button.h"
#include "views/kv_item_picker.h"
#include "views/kv_knob.h"
#include "views/kv_list_item.h"
#include "views/kv_slider.h"
#include "views/kv_slider_row2.h"

using namespace quarlo_model;
using quarlo_module::ButtonBox, quarlo_module::GrooveClock;

namespace {

// Windows and engine are two sides here: the hand works on the panels of stack(), while project()
// and group() read what the engine holds. A test takes a snapshot with storedValues(), acts, and
// compares with expectSame().
class WindowsAndEngine : public Studio {
 protected:
  WindowsAndEngine() { startProgram(); }
  // Asked from the engine on each call, so after reopen() the helpers work with the session that
  // is loaded then.
  Session& project() { return *application->getEngine().getSession(0); }
  Group& group() { return *project().getGroup(1); }
  // Gives 0 to count - 1, so count must not be 0. Each call advances the one generator; an added
  // or removed call changes the whole random walk that follows.
  size_t upTo(size_t count) { return random() % count; }
  void flush() {
    program->finishPass();
    settle();
  }
  void saveAs(const std::string& path) {
    // The path must be given before the dialog opens, because saveProjectAs() asks for it at once.
    hand.nameFileInDialog(path);
    program->saveProjectAs();
    flush();
  }
  void reopen(const std::string& path) {
    program->openProject(path);
    for (int i = 0; i < 4; ++i) flush();
  }
  void addPresets(int count) {
    // Each click copies a preset, and the copy becomes the current one: from a single preset, a
    // count of 2 leaves three, with number 2 playing.
    for (int i = 0; i < count; ++i) hand.click(stack().groupPresetCtlr().out<ui::View>("_dupPresetBtn"));
  }
  ui::Point placeOfPreset(int preset, double fromRight = 120) {
    const ui::Rect row = picker().itemRect(preset);
    // The distance from the right edge decides what a press does: at 120 it chooses the preset, at
    // 4 it only takes hold of the row for dragging.
    return {row.maxX() - fromRight, row.midY()};
  }
  void dragPreset(int from, int to) { hand.drop(picker(), placeOfPreset(from, 4), picker(), placeOfPreset(to)); }
  KVItemPicker& picker() { return stack().groupPresetCtlr().picker(); }
  void turn(KVView& control, double by) {
    const ui::Point at{double(upTo(size_t(control.frame().w))), control.frame().h / 2};
    ui::View& all = *session().window().contentView();
    // Where another view covers the control, or it is scrolled out of sight, nothing is pressed.
    // Callers can't count on a change and have to check for one themselves.
    if (all.hitTest(all.fromWindow(control.toWindow(at))) != &control) return;
    hand.press(control, at);
    // Both axes move by the same amount, so a control that follows just one of them still
    // responds.
    hand.moveTo(control, at + ui::Point{by, by});
    hand.release();
  }

  // Of the stack: by module, preset and parameter. Presets go by their ids, wherever they stand.
  std::map<std::string, float> storedValues() {
    std::map<std::string, float> values;
    for (size_t place = 0; place < group().getNumModules(); ++place) {
      const StandardModule* module = group().getModule(place);
      // The loop also ends at the first preset that a module lacks, so one with fewer presets than
      // its group is read as far as it goes.
      for (unsigned n = 0; n < group().getNumPresets() && module->getPreset(n); ++n)
        forEachSetting(*module, [&](const ParamMeta& meta, unsigned index) {
          // A preset that is dragged elsewhere keeps its id and with it its key. Static modules
          // have no such presets and go by plain number.
          const int preset = module->moduleIsStatic() ? int(n) : group().getPresetDetail(n)->presetId;
          // The parameter id and index keep settings with equal display names apart. Parameter 12
          // named Level, at index 0 in preset 3 of a module M, becomes "M, preset 3, Level 12 0".
          values[textOf(module->name) + ", preset " + std::to_string(preset) + ", " + textOf(meta.displayName) + " " +
                 std::to_string(meta.paramId) + " " + std::to_string(index)] =
              module->getParamByIdForPreset(meta.paramId, index, n).asFloat();
        });
    }
    return values;
  }
  // What a musician can set: with a control of the panel, or from outside.
  void forEachSetting(const StandardModule& module, const std::function<void(const ParamMeta&, unsigned)>& visit) {
    // This may be null for a module without a panel; then only assignable parameters are visited.
    const auto panel = stack().stackCtlr().getModuleCtlrForModId(module.getEntityId().id);
    const auto sets = [](const Ref<Binding>& binding) {
      // A binding without a view spec counts as a slider row, and so as a control that sets
      // something. Labels, meters and LEDs only show a value.
      const auto kind = binding->getViewSpec() ? binding->getViewSpec()->getSpecKind() : ViewSpec::kSliderRow;
      return kind != ViewSpec::kLabel && kind != ViewSpec::kMeter && kind != ViewSpec::kLed;
    };
    for (const auto& item : *module.getModuleMeta()->paramMetaList) {
      const auto& meta = as<const ParamMeta>(*item);
      const bool hasControl = panel && std::ranges::any_of(panel->bindingListForParamId(meta.paramId), sets);
      if (!isSetting(meta) || !(hasControl || meta.has(kPfAssignable))) continue;
      // A parameter that states 0 items is still visited once, and one with 16 only for its first
      // 8, which keeps the maps small.
      for (unsigned index = 0; index < std::clamp(meta.numIndexedItems, 1u, 8u); ++index) visit(meta, index);
    }
  }
  static void expectSame(const std::map<std::string, float>& before, const std::map<std::string, float>& after) {
    // Keys that are missing afterwards are skipped below, so a lost or added setting is reported
    // by this comparison of sizes.
    EXPECT_EQ(before.size(), after.size());
    for (const auto& [place, value] : before)
      if (after.contains(place)) {
        // The tolerance grows with the value: 0.000001 up to 1, but 0.00012 for a value of 120.
        EXPECT_NEAR(after.at(place), value, 1e-6f * std::max(1.f, std::abs(value))) << place;  // as files write it
      }
  }
  // A fixed seed makes each run take the same steps, so a failure can be repeated.
  std::mt19937 random{18};
};

TEST_F(WindowsAndEngine, AnEditBeforeTheBarIsUndoneInThePresetThatPlayed) {
  auto& level = addModule("Qz05_Lfo").out<KVKnob>("_levelAKnob");
  addPresets(1);
  turn(level, -30);
  const auto before = storedValues();
  // With the transport running, a newly chosen preset has to wait for the bar. That opens the gap
  // in which the shown and the playing preset differ.
  hand.key(session().window(), "Space");
  hand.click(picker(), placeOfPreset(0));
  ASSERT_EQ(stack().currPresetNum(), 1) << "it waits for the bar";
  EXPECT_EQ(stack().shownPresetNum(), 0);
  turn(level, -30);
  // Long enough for the bar to pass and the waiting preset to take over.
  run(2);
  ASSERT_EQ(stack().currPresetNum(), 0);
  // Makes sure that the second turn really changed something; otherwise the comparison after the
  // undo would prove nothing.
  ASSERT_NE(storedValues(), before);
  hand.key(session().window(), "Ctrl+Z");
  // The snapshot covers both presets, so the undo has to reach the one that was edited although
  // another plays by now.
  expectSame(before, storedValues());
}

TEST_F(WindowsAndEngine, ThePresetThatPlaysStaysSelectedWhileOthersAreMoved) {
  addPresets(3);
  // Four presets stand as 0 1 2 3, with 3 playing. This gives 2 0 1 3, and the playing one keeps
  // its place; the next drag gives 2 3 0 1 and moves it to place 1.
  dragPreset(2, 0);
  EXPECT_EQ(picker().selectedItem(), 3);
  dragPreset(3, 1);
  EXPECT_EQ(picker().selectedItem(), 1);
  hand.click(picker(), placeOfPreset(0, 4));  // only held
  EXPECT_EQ(picker().selectedItem(), 1);
  EXPECT_TRUE(disagreements(rack(), project()).empty());

  // Stepping starts from the new place of the playing preset: from 1 to 2 and back. A place
  // remembered from before the drags would lead elsewhere.
  hand.key(session().window(), "Ctrl+PgDown");
  EXPECT_EQ(stack().currPresetNum(), 2);
  hand.key(session().window(), "Ctrl+PgUp");
  EXPECT_EQ(stack().currPresetNum(), 1);
}

TEST_F(WindowsAndEngine, AStackThatTakesAStateShowsThePresetThatPlays) {
  addPresets(2);
  settle();
  ASSERT_EQ(stack().currPresetNum(), 2);
  {
    // The change is made in the engine's domain, and the scope ends before settle() lets the
    // windows follow.
    const quarlo_base::DomainScope inEngine(application->getEngine());
    // The group takes over a copy of its own state, so nothing should look different afterwards,
    // including which preset plays.
    group().copyFrom(group().clone());
  }
  settle();
  EXPECT_EQ(stack().currPresetNum(), 2);
}

TEST_F(WindowsAndEngine, ACopyOfAPresetKeepsItsPlayCount) {
  stack().pickerPlayCountChanged(4, 0, 0);
  addPresets(1);
  // The answer is arranged before the menu command, since the dialog opens within it. Confirming
  // it untouched must leave the count of 4 alone.
  hand.pressInDialog("OK");
  program->menuChosen(kEditPreset);
  flush();
  EXPECT_EQ(stack().presetDetailAtIndex(1)->playCount, 4);
  EXPECT_EQ(group().getPresetDetail(1)->playCount, 4);
}

TEST_F(WindowsAndEngine, ALatchedTempoAdjustmentIsThereAfterOpening) {
  // The clock's panel belongs to the stack at place 0, which has to be shown before editor() can
  // find it.
  rack().showGroupAt(0);
  flush();
  // The test relies on the latch being on from the start and never switches it on itself.
  ASSERT_TRUE(editor("Qz05_GrvClk")->out<KVButton>("_fineLatchBtn").intValue());
  // The range comes first, so that the adjustment of 20 lies within it.
  editor("Qz05_GrvClk")->setParam(30, GrooveClock::kAdjustRange);
  editor("Qz05_GrvClk")->setParam(20.f, GrooveClock::kBpmAdjust);
  saveAs(folder.path() + "/Song.kmp");
  reopen(folder.path() + "/Song.kmp");
  // Looks the clock up on each call, because opening the project again puts another session in
  // place.
  const auto adjustment = [&] { return project().getMasterClock()->getFloatParamById(GrooveClock::kBpmAdjust); };
  EXPECT_EQ(adjustment(), 20);
  rack().showGroupAt(0);
  flush();
  EXPECT_EQ(editor("Qz05_GrvClk")->out<KVSlider>("_fineAdjustSlider").floatValue(), 20);
  hand.click(editor("Qz05_GrvClk")->out<KVButton>("_fineLatchBtn"));
  EXPECT_EQ(adjustment(), 0) << "without the latch it springs back";
}

TEST_F(WindowsAndEngine, EachStackHasAColourThatComesBackWithIt) {
  const ui::Color own = stack().groupColor();
  EXPECT_NE(own, rack().groups()[0]->groupColor());
  // Giving a new stack its colour must not count as an edit of the project.
  EXPECT_FALSE(session().edited());
  auto& power = editor("Qz05_GroupIn")->out<KVButton>("_groupOnOffBtn");
  hand.click(power);
  EXPECT_NE(stack().groupColor(), own);
  hand.click(power);
  EXPECT_EQ(stack().groupColor(), own);

  // Two clicks switched the stack off and on again. Undo takes back the second, so the button
  // returns to 1, the state in which the colour differs from the stack's own.
  hand.key(session().window(), "Ctrl+Z");  // of a property
  EXPECT_EQ(power.intValue(), 1);
  EXPECT_NE(stack().groupColor(), own);
}

TEST_F(WindowsAndEngine, TheHistoryGoesToAnyStep) {
  auto& level = addModule("Qz05_Lfo").out<KVKnob>("_levelAKnob");
  // Entry 0 is the level before the first turn and entry i the level after i turns, which matches
  // the rows of the history one to one.
  std::vector<float> levels{level.floatValue()};
  for (int i = 0; i < 3; ++i) {
    turn(level, -10);
    levels.push_back(level.floatValue());
  }
  program->menuChosen(kUndoHistory);
  ui::Window& history = *hand.window("Undo History");
  // The order mixes jumps both ways: back from the end, forward over two steps, back to the very
  // beginning and forward again.
  for (const size_t step : {1, 3, 0, 2}) {
    // The rows are collected anew for each jump, so that no pointer to a row from before the last
    // click is used.
    const auto rows = allIn<KVListItem>(*history.contentView());
    ASSERT_EQ(rows.size(), levels.size());
    hand.click(*rows[step]->ref<KVListItem>());
    settle();
    EXPECT_EQ(level.floatValue(), levels[step]);
  }
  savePicture(history, "undo-history");
}

TEST_F(WindowsAndEngine, SlowUndoOfTwoHundredEditsGivesTheProjectBack) {
  // Only visible knobs and sliders with a positive tag are gathered, as the random walk can turn
  // nothing else.
  std::vector<KVView*> controls;
  for (const char* type : {"Qz05_MonoNote", "Qz05_Lfo"})
    for (KVView* view : allIn<KVView>(*addModule(type).bodyView()))
      if (view->tag() > 0 && !view->hiddenOrInHidden() &&
          (dynamic_cast<KVKnob*>(view) || dynamic_cast<KVSlider*>(view) || dynamic_cast<KVSliderRow2*>(view)))
        controls.push_back(view);
  addPresets(3);
  const auto before = storedValues();
  hand.key(session().window(), "Space");
  // Not each try adds a step: a turn may meet a covered control or leave the value as it was. The
  // loop therefore counts the steps in the list, and the limit on tries ends a walk that gets
  // nowhere.
  for (int tries = 0; rack().undoList().numSteps() < UndoList::kMostSteps; ++tries) {
    ASSERT_LT(tries, 2000);
    // In one round of ten a preset is chosen and in one of ten a preset is dragged; a control is
    // turned in each.
    const size_t what = upTo(10);
    if (what == 0) hand.click(picker(), placeOfPreset(int(upTo(4))));
    if (what == 1) dragPreset(int(upTo(4)), int(upTo(4)));
    KVView& control = *controls[upTo(controls.size())];
    // Without this, turn() would skip the controls below the visible part of the column.
    control.scrollToVisible(control.bounds());
    turn(control, double(upTo(60)) - 30);
  }
  EXPECT_NE(storedValues(), before);
  while (rack().undoList().canUndo()) {
    rack().undo();
    // The engine plays on a little between the steps, so each undo has to arrive while it is
    // running.
    program->finishPass();
    run(0.03);
  }
  hand.key(session().window(), "Space");
  expectSame(before, storedValues());
}

TEST_F(WindowsAndEngine, SlowOpeningAndSavingChangesNoValueOfAnyModuleType) {
  const std::string song = folder.path() + "/Song.kmp";
  for (const std::string& type : offeredModuleTypes()) {
    SCOPED_TRACE(type);
    KCModuleCtlr& panel = addModule(type);
    forEachSetting(*group().getModuleByModId(unsigned(panel.moduleId())), [&](const ParamMeta& meta, unsigned index) {
      if (type == ButtonBox::kClass.refString && meta.paramId == ButtonBox::kState) return;  // a momentary one is let go
      const float share = float(1 + upTo(100)) / 100;
      // The share runs from 0.01 to 1, so the minimum itself is not drawn. In a range from -1 to
      // 1, a share of 0.25 gives -0.5.
      const float value = std::lerp(meta.getMinValueAsFloat(), meta.getMaxValueAsFloat(), share);
      if (meta.type == kFloatParam) return panel.setParam(value, meta.paramId, index);
      // Next to the initial one: far from it, whole numbers are often sizes, ids or modes that nothing offers.
      const int initial = meta.initialValue.asInt();
      // An initial value at the maximum wraps to the minimum: in a range from 0 to 3, an initial 1
      // becomes 2 and an initial 3 becomes 0.
      panel.setParam(initial < meta.maxValue.asInt() ? initial + 1 : meta.minValue.asInt(), meta.paramId, index);
    });
    flush();
    const auto before = storedValues();
    // The first type gives the project its path; the later ones are saved over the same song.
    program->projectPath().empty() ? saveAs(song) : program->saveProject();
    flush();
    for (int round = 0; round < 2; ++round) {  // the second shows what the first has saved
      reopen(song);
      expectSame(before, storedValues());
      program->saveProject();
      flush();
    }
    for (const auto& [place, what] : disagreements(rack(), project())) ADD_FAILURE() << place << " " << what;
    // The projects opened since have replaced the panel that addModule() returned, so the
    // controller is looked up again. Removing the module lets the next type start from the same
    // stack.
    stack().deleteModule(editor(type)->moduleEid());
    flush();
  }
}

}  // namespace
