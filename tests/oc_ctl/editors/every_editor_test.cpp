// What every panel must get right: its tables, its interface file and its module's description fit together.
#include <algorithm>
#include <set>

#include "oc_ctl/editors/editor_classes.h"
#include "support/editor_fixture.h"
#include "views/kv_audio_meter.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_midi_meter.h"
#include "views/kv_multi_button.h"
#include "views/kv_scroller.h"
#include "views/kv_waveform.h"

using namespace quarlo_model;

namespace {

// Used to demand the run state flag whichever control shows this parameter.
constexpr unsigned kRunStateParam = 150;  // of all types

// Pairs each registered module type with the editor class that its description names, and leaves
// out types without one or with another prefix. The list is built once, at the first call. That
// call comes while the tests are being registered, before any fixture exists, so the library has
// to be described in here.
const std::vector<const ModuleMeta*>& modulesWithPanels() {
  static const auto found = [] {
    describeLibrary();
    std::vector<const ModuleMeta*> metas;
    for (const ModuleMeta* meta : registeredModuleMetas())
      for (const EditorClass& editor : editorClasses())
        if (textOf(meta->controllerClassName) == editor.name && textOf(meta->refString).starts_with("Qz05_"))
          metas.push_back(meta);
    return metas;
  }();
  return found;
}

// The next test passes by a type that has none.
TEST(EditorClasses, EveryRowOfTheLibraryHasOne) {
  describeLibrary();
  for (const LibraryCategory& category : libraryCategories())
    for (const LibraryEntry& entry : category.entries)
      EXPECT_TRUE(std::ranges::any_of(modulesWithPanels(), [&](const ModuleMeta* meta) {
        return meta->refString->equals(entry.refString);
      })) << entry.name;
}

// Controls that offer less than their parameter takes, or more than a controller sweeps, on purpose.
constexpr struct {
  // The display name alone is compared, so a row holds for each module type that has a parameter
  // of this name.
  const char* param;
  float min, max;
} kOwnRanges[] = {
    // A box takes any number that is typed; the declared range is what a turn of a controller covers.
    {"CustomMinValue", -99999, 99999},
    {"CustomMaxValue", -99999, 99999},
    {"Scale", -99999, 99999},
    {"Offset", -99999, 99999},
    {"Input", -9999999, 9999999},
    {"Input A", -9999999, 9999999},
    {"Input B", -9999999, 9999999},
    {"Condition CV", -9999999, 9999999},
    {"IfTrue CV", -9999999, 9999999},
    {"IfFalse CV", -9999999, 9999999},
    {"Output", -9999999, 9999999},
    {"Targ Value", -1000, 1000},
    {"Input Divide", 1, 9999},
    {"PitchDefault", 0, 1000},
    {"VelocityDefault", 0, 1000},
    // Bank select is a controller like others.
    {"ControllerNum", 0, 127},
    // They follow the target that is modulated.
    {"ParamIndex", 1, 1},
    {"Min/Base Value", 0, 1},
    {"Max Value", 0, 1},
    // They are only shown.
    {"CurrBeat", 0, 99999},
    {"CurrBar", 0, 99999},
    // The useful part, in fine steps.
    {"Attack", 0, 60},
    {"Hold Time", 0, 60},
    {"Decay", 0, 60},
    {"Release", 0, 60},
    {"Frequency / Period", 1, 100},
    {"LFO Freq/Period", 1, 50},
    {"Loop End (%)", 0.01f, 100},
    {"Base Note Number", 1, 127},
    {"Vel Scale", 0, 1},
    {"Timbre Offset Amt", 0, 1},
    {"PitchRandom", 0, 100},
    {"VelocityOffset", -1, 1},
    {"VelocityRandom", 0, 1},
    {"PitchAttack", 1, 100},
    {"PitchDecay", 1, 100},
    {"VelocityAttack", 1, 100},
    {"VelocityDecay", 1, 100},
    {"Cutoff", 0, 127},
    {"Delay Length", 1, 999},
    {"Large Size", 0.005f, 0.15f},
    {"Small Brightness", 0.1f, 1},
    {"Modulation Rate", 0, 2},
    {"Polyphony", 0, 4},
    {"Master Volume", 0, 110},
};

// Passes if both ends match the declared range, or both match one row of the table. The comparison
// is exact: for "Cutoff" the row allows 0 to 127, but 0 to 126 would have to be the declared
// range.
bool isRangeOf(const ParamMeta& param, float min, float max) {
  return (min == param.getMinValueAsFloat() && max == param.getMaxValueAsFloat()) ||
         std::ranges::any_of(kOwnRanges, [&](const auto& own) {
           return param.displayName->equals(own.param) && min == own.min && max == own.max;
         });
}

// Copes with null, which a binding without a view passes in: both casts then give null and the
// answer is false. Segmented buttons are known by the text of their segment for 1, others by the
// icon of their on state.
bool isPlayOrRecordButton(const KVView* control) {
  if (const auto* segments = dynamic_cast<const KVMultiButton*>(control))
    return segments->stringValueForIntValue(1) == "Play";
  const auto* button = dynamic_cast<const KVButton*>(control);
  return button && (button->onIconType() == Icon::Play || button->onIconType() == Icon::RedRecord);
}

// Runs once for each module type, which arrives as the test's parameter.
class EveryEditor : public EditorFixture, public testing::WithParamInterface<const ModuleMeta*> {};

TEST_P(EveryEditor, FitsItsModuleAndItsFile) {
  const ModuleMeta& meta = *GetParam();
  addModule(textOf(meta.refString), "Name");
  show();
  for (const auto& [tag, binding] : editor->bindings()) {
    // A binding may have no view at all, which is fine. One that has a view description must have
    // found its control.
    const ViewSpec* spec = binding->getViewSpec();
    EXPECT_TRUE(!spec || spec->getView()) << "tag " << tag << " has no control in the interface file";
    const auto* control = spec ? static_cast<const KVView*>(spec->getView().get()) : nullptr;
    const std::string menu = control && control->contextualMenu() ? control->contextualMenu()->menuKey() : "";
    // A menu for parameter details acts on the binding with the tag it names, so that tag must
    // exist in this editor.
    if (menu.ends_with("ParamDetailMenu"))
      EXPECT_TRUE(editor->bindings().contains(control->paramTagForCtxMenu())) << "a menu without effect, tag " << tag;
    // What follows compares with parameter descriptions, which bindings to properties and events
    // don't have.
    if (binding->getType() != Binding::kParam) continue;
    const auto& param = as<const ParamBinding>(*binding);
    const ParamMeta* known = meta.getParamMetaForParamId(param.getParamId());
    if (!known) {
      // A panel may bind the bypass although its module has none, provided that the button is
      // hidden.
      const bool hiddenBypass =
          param.getParamId() == quarlo_module::StandardModule::kBypass && editor->out<KVView>("_bypassBtn").hidden();
      EXPECT_TRUE(hiddenBypass) << "no parameter " << param.getParamId();
    } else if (param.getParamIndex() > 0) {
      // Elements count from 0, so with 16 of them the last is 15. Element 0 is not checked,
      // because a parameter without elements may declare a count of 0.
      EXPECT_LT(unsigned(param.getParamIndex()), known->numIndexedItems) << param.getParamId();
    }
    if (known && known->has(kPfAction))
      EXPECT_NE(menu, "ParamDetailMenu") << textOf(known->displayName) << " has no value to copy to all presets";
    // Else undo, a reset or stored settings would start and stop the song.
    if (known && (known->paramId == kRunStateParam || isPlayOrRecordButton(control)))
      EXPECT_TRUE(known->isRunState()) << textOf(known->displayName);
    // Controls without a range, and the hidden bypass without a description, have nothing to
    // compare.
    if (const auto* range = dynamic_cast<const RangeSpec*>(spec); range && known)
      EXPECT_TRUE(isRangeOf(*known, range->minValue, range->maxValue))
          << textOf(known->displayName) << ": the control goes from " << range->minValue << " to " << range->maxValue
          << ", the parameter from " << known->getMinValueAsFloat() << " to " << known->getMaxValueAsFloat();
  }
  // What nobody set up does nothing: it belongs into no interface file.
  for (const auto& file : editor->files()) {
    for (const auto& [outlet, view] : file.outlets()) {
      // Outlets that are no controls give null here and are passed over below, like the scrollers,
      // waveforms and meters, which need no binding of their own.
      const auto* control = dynamic_cast<const KVView*>(view.get());
      if (outlet == "_noteNameRow" || outlet == "_chordRow" || outlet == "_cloudView") continue;  // only shown
      if (!control || dynamic_cast<const KVScroller*>(control) || dynamic_cast<const KVWaveform*>(control) ||
          dynamic_cast<const KVAudioMeter*>(control) || dynamic_cast<const KVMidiMeter*>(control))
        continue;
      const bool decoration =
          outlet.find("Block") != std::string::npos || outlet.ends_with("Bevel") || outlet == "_labelView";
      // A tag of 0 means that no binding has claimed the control, which is allowed for blocks,
      // bevels and the few outlets named here.
      EXPECT_TRUE(control->tag() != 0 || decoration || outlet == "_genAlgMenuBtn") << outlet;
    }
  }
  // The values of a new module reach the panel.
  std::vector<Change> values;
  for (const auto& item : *meta.paramMetaList) {
    const auto* param = as<const ParamMeta>(item.get());
    // Lists of ports and quiet parameters are left out of the reports.
    if (param->type == kPortRefListParam || param->has(kPfQuiet)) continue;
    // A parameter that declares 0 elements still has one value, hence at least one round with
    // index 0.
    for (int i = 0; i < int(std::max(param->numIndexedItems, 1u)); ++i)
      values.push_back({int(param->paramId), i, param->initialValue});
  }
  report(values);
  // Run before and after the details are opened, so both forms of the panel are laid out with the
  // initial values in place.
  stack->animate(1);
  editor->setDetailVisible(true);
  stack->animate(1);
  savePicture(textOf(meta.refString), editor->panel());
}

// The first five characters are the prefix "Qz05_", which modulesWithPanels() guarantees, so
// "Qz05_Lfo" gives the name "Lfo". The names must differ from each other, as the test library
// demands.
INSTANTIATE_TEST_SUITE_P(Library, EveryEditor, testing::ValuesIn(modulesWithPanels()),
                         [](const auto& info) { return textOf(info.param->refString).substr(5); });

}  // namespace
