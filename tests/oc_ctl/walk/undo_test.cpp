// Undo gives back what was there: in the panels of the real sequencers, control by control.
#include <random>

#include "model/modules/sequencers/sequencer.h"
#include "model/rack/stack_io/group_out.h"
#include "oc_ctl/support/agreement.h"
#include "oc_ctl/support/studio.h"
#include "support/test_seed.h"
#include "views/kv_button.h"
#include "views/kv_gridded_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_slider.h"

using namespace quarlo_model;
using namespace quarlo_module;

namespace {

// Compares snapshots of a module's settings around an edit: valuesOf() reads them, differences()
// names those that don't match, and pass() gives the program and the engine time between an edit
// and the reading. The tests edit through the panel, then expect undo to bring the earlier
// snapshot back and redo the later one. A snapshot covers only the current preset, so tests about
// several presets switch between them to read.
class UndoneEdits : public Studio {
 protected:
  using Values = std::map<std::string, std::vector<float>>;

  Group& group() { return *application->getEngine().getSession(0)->getGroup(1); }
  StandardModule& moduleOf(KCModuleCtlr& panel) { return *group().getModuleByModId(unsigned(panel.moduleId())); }
  static Values valuesOf(const StandardModule& module) {
    Values values;
    for (const ParamMeta* meta : module.getModuleMeta()->paramMetas())
      if (isSetting(*meta))
        for (unsigned i = 0; i < module.currPreset()->getNumItems(meta->paramId); ++i)
          values[textOf(meta->displayName) + " " + std::to_string(meta->paramId)].push_back(
              module.getFloatParamById(meta->paramId, i));
    return values;
  }
  // An empty result means that all values of a are found in b. Floats are compared exactly, so
  // undo has to restore the very value and not one close to it. Names that only b has are not
  // reported, which suits two snapshots of one module.
  static std::string differences(const Values& a, const Values& b) {
    std::string names;
    for (const auto& [name, values] : a)
      if (!b.contains(name) || b.at(name) != values) names += name + "; ";
    return names;
  }
  void pass() {
    program->finishPass();
    run(0.05);
  }
  // Gives 0 to count - 1, so count must not be 0.
  size_t upTo(size_t count) { return random() % count; }
  std::mt19937 random{testSeed()};
};

// The parameter is the type name of the sequencer, which the tests hand to addModule().
class SequencerUndo : public UndoneEdits, public testing::WithParamInterface<const char*> {
 protected:
  // All lanes are filled, some steps selected.
  void fill(Sequencer& module) {
    // The writes below go to the module itself and not through the panel, so the engine's domain
    // is held until the function returns.
    const quarlo_base::DomainScope inEngine(application->getEngine());
    // The length comes first, so that the 32 steps written below belong to the pattern. Tests that
    // shorten it to 4 or 8 then have something to lose.
    module.setIntParamById(kSeqSizeID, 32);
    for (const ParamMeta* meta : module.getModuleMeta()->paramMetas()) {
      if (!meta->perStep || meta->has(kPfKeep)) continue;
      for (unsigned step = 0; step < 32; ++step) {
        // The share runs in eighths from 0 to 7/8, and the range is cut to -10 to 10. For a range
        // of 0 to 127 that leaves 0 to 10: a share of 3/8 gives 3.75, which an integer parameter
        // gets as 4.
        const float share = float(upTo(8)) / 8, min = std::max(meta->getMinValueAsFloat(), -10.f),
                    max = std::min(meta->getMaxValueAsFloat(), 10.f);
        const float value = min + share * (max - min);
        module.setParamById(meta->paramId, step,
                            meta->type == kIntParam ? ParamValue(int(std::round(value))) : ParamValue(value));
      }
    }
    // Selects steps 1, 6, 11, 16, 21, 26 and 31. This comes after the lanes, so the random values
    // can't overwrite the selection.
    for (unsigned step = 0; step < 32; ++step) module.setIntParamById(kSeqStepSelectID, step, step % 5 == 1);
  }
  // Another value than it has, as the view would send it.
  static ParamValue otherValue(KVView& view, const ParamMeta& meta, float now) {
    // A menu may have gaps between its tags, so a value is taken from its items and not computed.
    // Without a menu, or with no other tag in it, the range of the parameter decides.
    if (auto* menu = dynamic_cast<KVMenuButton*>(&view); menu && menu->getKVMenu()) {
      for (unsigned i = 0; i < unsigned(menu->getKVMenu()->numItems()); ++i)
        if (const int tag = menu->getKVMenu()->itemAtIndex(int(i))->tag(); float(tag) != now) return tag;
    }
    const float min = meta.getMinValueAsFloat(), max = meta.getMaxValueAsFloat();
    if (meta.type == kIntParam) return int(now) + 1 <= int(max) ? int(now) + 1 : int(min);
    // A quarter of the range further, or back to the minimum if that goes too far: in 0 to 100, 60
    // becomes 85, but 80 would become 105 and so becomes 0.
    return now + 0.25f * (max - min) <= max ? now + 0.25f * (max - min) : min;
  }
};

TEST_P(SequencerUndo, SlowEveryControlIsTakenBackWhole) {
  startProgram();
  KCModuleCtlr& panel = addModule(GetParam());
  auto& module = as<Sequencer>(moduleOf(panel));
  fill(module);
  pass();
  unsigned numTried = 0, numOrders = 0;
  std::vector<int> tags;
  // The tags are copied first, so the loop doesn't walk the panel's own bindings while edits and
  // undo run.
  for (const auto& [tag, binding] : panel.bindings()) tags.push_back(tag);
  for (const int tag : tags) {
    const Ref<Binding> binding = panel.bindingForTag(tag);
    const ViewSpec* spec = binding->getViewSpec();
    const auto view = spec ? std::static_pointer_cast<KVView>(spec->getView()) : nullptr;
    // Passes over bindings without a view, those whose view carries another tag, and those not
    // marked as undoable.
    if (!view || view->tag() != tag || !spec->undoable) continue;
    const auto* param = dynamic_cast<const ParamBinding*>(binding.get());
    const ParamMeta* meta = param ? module.getModuleMeta()->getParamMetaForParamId(param->getParamId()) : nullptr;
    // A binding that names a step is an order, such as a button that changes the pattern. It needs
    // no parameter; the others need one that is a setting.
    const bool isOrder = !spec->step.empty();
    if (!isOrder && (!meta || !isSetting(*meta) || !(view->undoFlags() & KVView::Undoable))) continue;
    if (const auto* button = dynamic_cast<KVButton*>(view.get()); !isOrder && button && button->mode() == 1) continue;

    // A negative index means that the item chooses the step. Step 6 is one of those fill()
    // selected, so an edit that spreads over the selection is covered too.
    const int item = param && param->getParamIndex() < 0 && meta->isIndexed() ? 6 : 0;
    const Values before = valuesOf(module);
    // Opens a new undo step. Without it the edit could join the one before, and a single undo
    // would take back both.
    ui::App::newGesture();
    if (isOrder) {
      // An order is sent as a press and a release.
      panel.viewChangedIntValue(tag, 1);
      panel.viewChangedIntValue(tag, 0);
      ++numOrders;
    } else {
      const float now = module.getFloatParamById(meta->paramId, param->indexFor(unsigned(item)));
      const ParamValue value = otherValue(*view, *meta, now);
      value.tag == ParamValue::kFloat ? panel.viewChangedIndexFloatValueModFlags(tag, item, value.asFloat(), 0)
                                      : panel.viewChangedIndexIntValueModFlags(tag, item, value.asInt(), 0);
    }
    pass();
    // The title is read before the undo, while the edit is still the step that would be undone.
    const std::string what = rack().undoList().undoTitle() + " (" + (meta ? textOf(meta->displayName) : "event") + ")";
    const Values after = valuesOf(module);
    rack().undo();
    pass();
    EXPECT_EQ(differences(before, valuesOf(module)), "") << what;
    rack().redo();
    pass();
    EXPECT_EQ(differences(after, valuesOf(module)), "") << "again: " << what;
    // The second undo puts the filled pattern back for the next control. Otherwise an order that
    // empties lanes would leave the later ones nothing to change.
    rack().undo();
    pass();
    ++numTried;
  }
  // Guards against a loop that skips nearly everything and passes without testing. Orders count in
  // both numbers.
  EXPECT_GT(numTried, 25u);
  EXPECT_GT(numOrders, 5u);
}

TEST_P(SequencerUndo, APatternComesBackInThePresetThatHadIt) {
  startProgram();
  KCModuleCtlr& panel = addModule(GetParam());
  auto& module = as<Sequencer>(moduleOf(panel));
  fill(module);
  // The copy becomes the current preset, number 1, and the edit below belongs to it alone.
  stack().dupPreset();
  pass();
  const Values whole = valuesOf(module);
  ui::App::newGesture();
  panel.viewChangedIntValue(panel.tagOf("_seqSizeMenu"), 4);
  pass();
  const Values cut = valuesOf(module);
  stack().setPreset(0);
  pass();
  const Values other = valuesOf(module);
  // Undo and redo both happen while preset 0 plays. Preset 0 must stay as it is, and only the
  // switch to preset 1 shows the pattern that came back. The round ends on preset 0, so the redo
  // starts from there as well.
  for (const Values* expected : {&whole, &cut}) {
    expected == &whole ? rack().undo() : rack().redo();
    pass();
    EXPECT_EQ(differences(other, valuesOf(module)), "") << "of the preset that plays";
    stack().setPreset(1);
    pass();
    EXPECT_EQ(differences(*expected, valuesOf(module)), "");
    stack().setPreset(0);
    pass();
  }
}

TEST_P(SequencerUndo, WhatIsCopiedToAllPresetsIsTakenBackThere) {
  startProgram();
  KCModuleCtlr& panel = addModule(GetParam());
  auto& module = as<Sequencer>(moduleOf(panel));
  fill(module);
  stack().dupPreset();
  pass();
  // Filled again after the copy, so that the two presets differ and copying has something to
  // overwrite.
  fill(module);
  ui::App::newGesture();
  panel.viewChangedIntValue(panel.tagOf("_seqSizeMenu"), 8);
  pass();
  // Reads preset 0 and returns to preset 1, so the edits that follow still start from the preset
  // that is copied.
  const auto ofFirstPreset = [&] {
    stack().setPreset(0);
    pass();
    const Values values = valuesOf(module);
    stack().setPreset(1);
    pass();
    return values;
  };
  const Values own = ofFirstPreset(), source = valuesOf(module);
  // First all parameters are copied, then the pattern's length alone.
  for (const bool all : {true, false}) {
    constexpr int kCopyValueToAllPresets = 6;  // in the contextual menu
    ui::App::newGesture();
    if (all)
      hand.choose(panel.out<KVMenuButton>("_detailMenu"), "Copy Params to All Presets");
    else
      panel.viewChangedIndexContextualMenuKeyMenuItemTag(panel.tagOf("_seqSizeMenu"), 0, "", kCopyValueToAllPresets);
    pass();
    const Values copied = ofFirstPreset();
    // If the copy had changed nothing, the undo checks below would pass without meaning.
    EXPECT_NE(differences(own, copied), "");
    // Undo, redo, undo: the first preset ends with its own values, from which the second kind of
    // copy starts.
    for (const Values* expected : {&own, &copied, &own}) {
      expected == &copied ? rack().redo() : rack().undo();
      pass();
      EXPECT_EQ(differences(*expected, ofFirstPreset()), "");
      EXPECT_EQ(differences(source, valuesOf(module)), "") << "where the copy came from";
    }
  }
}

TEST_P(SequencerUndo, LoadedSettingsGiveTheOwnPatternBack) {
  startProgram();
  KCModuleCtlr& panel = addModule(GetParam());
  auto& module = as<Sequencer>(moduleOf(panel));
  fill(module);
  pass();
  // The file holds the first pattern. The module then gets a second one of 8 steps, so that
  // loading replaces values and length alike.
  panel.startExportPresetToPath(folder / "Stored.kmod");
  pass();
  fill(module);
  ui::App::newGesture();
  panel.viewChangedIntValue(panel.tagOf("_seqSizeMenu"), 8);
  pass();
  const Values own = valuesOf(module);
  ui::App::newGesture();
  panel.loadModuleSettings(folder / "Stored.kmod");
  pass();
  const Values loaded = valuesOf(module);
  EXPECT_NE(differences(own, loaded), "");
  // One undo has to take back the whole load, though it touches many parameters at once.
  for (const Values* expected : {&own, &loaded}) {
    expected == &own ? rack().undo() : rack().redo();
    pass();
    EXPECT_EQ(differences(*expected, valuesOf(module)), "");
  }
}
// A type added here needs a "_seqSizeMenu", a "_detailMenu", and enough undoable controls and
// orders for the minimum counts in the first test.
INSTANTIATE_TEST_SUITE_P(Types, SequencerUndo,
                         testing::Values("Qz05_MonoNote", "Qz05_PolyNote", "Qz05_GridSeq", "Qz05_ChordSeq",
                                         "Qz05_DrumSeq", "Qz05_MatrixSeq", "Qz05_CtlSeq", "Qz05_ModSeq",
                                         "Qz05_GateSeq"));

TEST_F(UndoneEdits, SlowADragOverAPadIsAStepAndSoIsTheModulesReset) {
  startProgram();
  for (const char* type : {"Qz05_TripleXY", "Qz05_Envelope"}) {
    SCOPED_TRACE(type);
    KCModuleCtlr& panel = addModule(type);
    const StandardModule& module = moduleOf(panel);
    const Values fresh = valuesOf(module);
    // Expects one step with the given name that changed something, and leaves the module redone,
    // so the next check builds on the edit.
    const auto isTakenBack = [&](const Values& before, const std::string& step) {
      const Values after = valuesOf(module);
      EXPECT_NE(differences(before, after), "");
      EXPECT_EQ(rack().undoList().undoTitle(), panel.moduleName() + " : " + step);
      rack().undo();
      pass();
      EXPECT_EQ(differences(before, valuesOf(module)), "");
      rack().redo();
      pass();
      EXPECT_EQ(differences(after, valuesOf(module)), "");
    };
    auto& pad = *allIn<KVGriddedView>(*static_cast<KCController&>(panel).bodyView()).front();
    // Tries a drag from further right until one changes a value. A press beside the handles
    // changes nothing and leaves the search going. The two moves of a drag must make one step, as
    // a single undo has to lead back to the fresh values.
    for (double x = 0.1; x < 1 && differences(fresh, valuesOf(module)).empty(); x += 0.02) {  // an envelope has handles
      hand.press(pad, {pad.frame().w * x, pad.frame().h * 0.9});
      for (const double y : {0.7, 0.5}) hand.moveTo(pad, {pad.frame().w * (x + 0.1), pad.frame().h * y});
      hand.release();
      pass();
    }
    // The step's name is cut out of the title behind the module's name and " : ": for a name of 8
    // letters, from position 11 on. So for the drag only the module's part of the title is really
    // tested.
    isTakenBack(fresh, rack().undoList().undoTitle().substr(panel.moduleName().size() + 3));
    const Values changed = valuesOf(module);
    hand.choose(panel.out<KVMenuButton>("_detailMenu"), "Reset All Param Values");
    pass();
    isTakenBack(changed, "Reset");
    stack().deleteModule(panel.moduleEid());  // the next one is in sight
    pass();
  }
}

// What plays or records is neither an edit nor a setting.
TEST_F(UndoneEdits, NoStepStartsOrStopsPlayingOrRecording) {
  startProgram();
  KCModuleCtlr& panel = addModule("Qz05_MonoNote");
  StandardModule& module = moduleOf(panel);
  const auto press = [&](const char* button, int value) {
    ui::App::newGesture();
    panel.viewChangedIntValue(panel.tagOf(button), value);
    pass();
  };
  press("_seqSizeMenu", 4);
  EXPECT_EQ(module.getIntParamById(kSeqSizeID), 4);
  press("_playStopMBtn", 1);
  for (const int on : {1, 0}) press("_recBtn", on);
  // Play and record were pressed after the length was changed, yet one undo reaches the length: 4
  // goes back to 16. The sequencer keeps running, since undo doesn't touch the run state.
  rack().undo();
  pass();
  EXPECT_EQ(module.getIntParamById(kSeqSizeID), 16);
  EXPECT_EQ(module.getIntParamById(kSeqRunStateID), 1);
  EXPECT_EQ(module.getIntParamById(kSeqRecOnID), 0);

  for (const InputMode mode : {kInputRealtimeRec, kInputOff}) press("_inModeMenu", mode);
  // Two steps back and two forward pass through the real-time recording mode again. Recording
  // itself must stay off at every stop.
  for (const bool back : {true, true, false, false}) {
    back ? rack().undo() : rack().redo();
    pass();
    EXPECT_EQ(module.getIntParamById(kSeqRecOnID), 0) << "the next notes would overwrite the take";
  }
}

TEST_F(UndoneEdits, AnLfosSettingsLeaveTheSongAlone) {
  startProgram();
  // The song has to run first, or the check below couldn't tell whether loading or resetting stops
  // it.
  hand.key(session().window(), "Space");
  const std::string stored = folder / "Lfo.kmod";
  for (const char* type : {"Qz05_Lfo", "Qz05_DualLfo"}) {
    KCModuleCtlr& panel = addModule(type);
    panel.startExportPresetToPath(stored);
    pass();
    panel.loadModuleSettings(stored);
    pass();
    hand.choose(panel.out<KVMenuButton>("_detailMenu"), "Reset All Param Values");
    pass();
    EXPECT_TRUE(application->getEngine().getRenderContext()->transportRunning) << type;
    stack().deleteModule(panel.moduleEid());
    pass();
  }
}

// A level is one for all presets, so it goes back in all of them.
TEST_F(UndoneEdits, AFaderGoesBackAfterAChangeOfPreset) {
  startProgram();
  KCModuleCtlr& panel = *editor("Qz05_GroupOut");
  StandardModule& output = moduleOf(panel);
  // Makes three presets, with the last one current.
  for (int i = 0; i < 2; ++i) stack().dupPreset();
  pass();
  const int fader = panel.tagOf("_volumeSlider");
  const float level = output.getFloatParamById(GroupOut::kVolume);
  ui::App::newGesture();
  panel.viewChangedFloatValue(fader, 60);
  pass();
  stack().setPreset(0);
  pass();
  rack().undo();
  pass();
  // The undo happens in preset 0, although the fader was moved in preset 2, so all three are
  // checked.
  for (unsigned n = 0; n < output.numPresets(); ++n)
    EXPECT_EQ(output.getParamByIdForPreset(GroupOut::kVolume, 0, n).asFloat(), level) << n;
  rack().redo();
  pass();
  EXPECT_EQ(output.getFloatParamById(GroupOut::kVolume), 60);

  ui::App::newGesture();
  // Going to the default is a step of its own, and its undo leads to 60 and not to the level
  // before that.
  panel.setDefaultValueForView(fader);
  pass();
  EXPECT_NE(output.getFloatParamById(GroupOut::kVolume), 60);
  rack().undo();
  pass();
  EXPECT_EQ(output.getFloatParamById(GroupOut::kVolume), 60);

  ui::App::newGesture();
  // The arrangement goes on while the hand moves, and comes by where it began.
  for (const auto& [position, preset] : {std::pair{70.f, 1}, {80.f, 0}, {60.f, 1}, {80.f, 2}}) {
    panel.viewChangedFloatValue(fader, position);
    pass();
    stack().setPreset(preset);
    pass();
  }
  rack().undo();
  pass();
  EXPECT_EQ(output.getFloatParamById(GroupOut::kVolume), 60);
  rack().redo();
  pass();
  EXPECT_EQ(output.getFloatParamById(GroupOut::kVolume), 80);
}

}  // namespace
