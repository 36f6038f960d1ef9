/*
 * Compares what the editors' controls and the preset lists show with what the engine holds, and
 * gives back a text for each place where they differ. The walk starts in disagreements, which
 * pairs the rack's groups with the session's, compares their presets and then goes through the
 * bindings of the current group's editors. A binding leads to a view, the view is read as a
 * number, and that number is held against the engine's value with some slack. What can't be read
 * is passed over, so an empty map means that no difference was found, not that everything was
 * compared.
 */
#include "oc_ctl/support/agreement.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "model/library/module_library.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/rack/document/group.h"
#include "model/rack/document/session.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/domain.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_matrix_row.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/kv_slider_row2.h"

using namespace quarlo_model;

namespace {

using Found = std::map<std::string, std::string>;

// None where the view has no way to show the engine's value, or is of a kind that can't be read here.
std::optional<float> valueShownBy(KVView& view, int index, float engine) {
  // A value outside the control's range gives none, so the control isn't blamed for stopping at
  // its end: an engine value of 12 on a knob from 0 to 10 counts as no disagreement.
  const auto inRange = [&](auto& control) -> std::optional<float> {
    if (engine < control.minValue() || engine > control.maxValue()) return {};
    return control.floatValue();
  };
  if (auto* knob = dynamic_cast<KVKnob*>(&view)) return inRange(*knob);
  // A slider on the rounded or the truncated value agrees, which is told by handing back the
  // engine's own number. For 2.7 both 3 and 2 pass, while 2.5 goes on to the range test and is
  // reported as it stands.
  if (auto* slider = dynamic_cast<KVSlider*>(&view))  // some show whole numbers only
    return slider->floatValue() == std::round(engine) || slider->floatValue() == std::trunc(engine) ? engine
                                                                                                    : inRange(*slider);
  if (auto* box = dynamic_cast<KVNumberBox*>(&view)) return inRange(*box);
  // A toggle knows only on and off, so an engine value other than 0 counts as on: 5 agrees with a
  // button at 1 and gives 5 back, while a button at 0 gives 0. Disabled buttons and those of other
  // modes aren't read here.
  if (auto* button = dynamic_cast<KVButton*>(&view); button && button->mode() == KVButton::Toggle && button->enabled())
    return button->intValue() == (engine != 0) ? engine : float(button->intValue());
  // An empty title means that the menu has no item for this value, so its selection says nothing
  // about it. The lookup drops the fraction: 3.9 asks for item 3.
  if (auto* menu = dynamic_cast<KVMenuButton*>(&view); menu && !menu->stringValueForIntValue(int(engine)).empty())
    return float(menu->selectedItemTag());
  if (auto* segments = dynamic_cast<KVMultiButton*>(&view)) return float(segments->selectedValue());
  // Only the rows use the index, as their column; one past the last column falls through to none.
  if (auto* row = dynamic_cast<KVSliderRow2*>(&view); row && index < row->numCols()) return row->stepValueAt(index);
  if (auto* row = dynamic_cast<KVMatrixRow*>(&view); row && index < row->numCols())
    return float(row->intStepValueAt(index));
  return {};
}

// Handles one property binding, whose owner may be the module or the group around it. The owner is
// found by comparing entity ids, and a binding to some other entity is left out, as is one for
// every index, which has no single value to compare.
void compareProperty(KCModuleCtlr& editor, const PropertyBinding& binding, StandardModule& module, Found& found) {
  const auto view =
      std::static_pointer_cast<KVView>(binding.getViewSpec() ? binding.getViewSpec()->getView() : nullptr);
  quarlo_base::Entity* owner = &module;
  if (binding.getModelEid() != owner->getEntityId()) owner = module.getGroup();
  if (!view || binding.getModelEid() != owner->getEntityId() || binding.getPropertyIndex() == kEveryIndex) return;
  // Stays in place until the function returns, so that the property is read in the module's
  // domain.
  const quarlo_base::DomainScope inEngine(*module.getDomain());
  const Object* value = owner->getProperty(binding.getPropertyId(), binding.getPropertyIndex(), nullptr);
  // NAN is the answer for a value that is no number; a plain 0 could not be told from a real zero.
  const float engine = floatOf(value, NAN);
  if (std::isnan(engine)) return;  // a text, or a port
  if (const auto shown = valueShownBy(*view, 0, engine); shown && std::abs(*shown - engine) > 1e-4f)
    found[editor.moduleName() + ", property " + std::to_string(binding.getPropertyId())] =
        "shows " + std::to_string(*shown) + " for " + std::to_string(engine);
}

// The step that plays, and whether one does: no settings, but the lights must come to rest where the engine does.
bool isShownState(const ParamMeta& meta) {
  return meta.paramId == quarlo_module::kSeqCurrStepID || meta.paramId == quarlo_module::kSeqRunStateID;
}

// Takes an editor's bindings one by one. Property bindings go to compareProperty; parameter
// bindings are compared here, step by step where one row shows all the steps of an indexed
// parameter.
void compareControls(KCModuleCtlr& editor, StandardModule& module, Found& found) {
  for (const auto& [tag, binding] : editor.bindings()) {
    if (const auto* property = dynamic_cast<const PropertyBinding*>(binding.get()))
      compareProperty(editor, *property, module, found);
    // For a binding of another kind param is null, then meta and view too, and the test below
    // skips it. That test must ask for the view first, since only a view guarantees that meta may
    // be dereferenced.
    const auto* param = dynamic_cast<const ParamBinding*>(binding.get());
    const ParamMeta* meta = param ? editor.paramMetaForParamId(int(param->getParamId())) : nullptr;
    const auto view =
        meta && param->getViewSpec() ? std::static_pointer_cast<KVView>(param->getViewSpec()->getView()) : nullptr;
    if (!view || !(isSetting(*meta) || isShownState(*meta))) continue;
    const auto* row = dynamic_cast<const KVRow*>(view.get());
    const bool everyStep = param->getParamIndex() == kEveryIndex && row && meta->isIndexed();
    // A negative index starts at 0. A binding to index 3 makes the loop run once, for 3; a row
    // that shows every step goes on to its last column.
    const int first = std::max(param->getParamIndex(), 0);
    for (int index = first; index < (everyStep ? row->numCols() : first + 1); ++index) {
      const float engine = module.getFloatParamById(meta->paramId, unsigned(index));
      // What a view shows under its further tags can't be read: the editor's own knowledge stands in for it.
      const auto shown =
          view->tag() == tag ? valueShownBy(*view, index, engine) : editor.knownValue(meta->paramId, index).asFloat();
      // Whole-number parameters may differ by a fraction but not by a full step: 2 or 3 agrees
      // with 2.6, but 4 doesn't agree with 3. For the others the slack grows with the value:
      // 0.0001 up to 1, but 2 at 20000.
      const float slack = meta->type == kIntParam ? 0.999f : 1e-4f * std::max(1.f, std::abs(engine));
      if (shown && std::abs(*shown - engine) > slack)
        found[editor.moduleName() + " " + std::to_string(editor.moduleId()) + ", " + textOf(meta->displayName) + " " +
              std::to_string(index)] = "shows " + std::to_string(*shown) + " for " + std::to_string(engine);
    }
  }
}

void comparePresets(KCGroupCtlr& stack, Group& group, Found& found) {
  // Puts the compared fields into one text, so that a single comparison covers them and the report
  // shows both sides in full. A missing preset becomes "none" and can be compared like the rest.
  const auto describe = [](const PresetDetail* detail) {
    if (!detail) return std::string("none");
    std::string text = textOf(detail->name);
    for (const int number : {detail->presetId, detail->rating, detail->keyAssn, detail->playCount, detail->loopCount,
                             int(detail->loopFlags), detail->lengthInBeats, detail->midiAssnType})
      text += " " + std::to_string(number);
    return text;
  };
  // Goes to the end of the longer list, so that a preset known to one side only is found too: with
  // 3 against 4, n = 3 is still compared.
  for (int n = 0; n < std::max(stack.numPresets(), int(group.getNumPresets())); ++n)
    if (const std::string shown = describe(stack.presetDetailAtIndex(n)),
        own = describe(group.getPresetDetail(size_t(n)));
        shown != own)
      found[stack.groupName() + ", preset " + std::to_string(n)] = "shows " + shown + " for " + own;
  if (stack.currPresetNum() != int(group.getCurrPresetNum()))
    found[stack.groupName() + ", playing preset"] =
        "knows " + std::to_string(stack.currPresetNum()) + " for " + std::to_string(group.getCurrPresetNum());
}

}  // namespace

// One of the four flags is enough to rule a parameter out. Lists of port references are ruled out
// by type, and the next preset by its id, whatever its flags say.
bool isSetting(const ParamMeta& meta) {
  return meta.type != kPortRefListParam && !(meta.flags & (kPfStatus | kPfAction | kPfRunState | kPfNoPreset)) &&
         meta.paramId != quarlo_module::GroupOut::kNextPreset;
}

Found disagreements(KCRackCtlr& rack, Session& session) {
  Found found;
  for (int i = 0; i < rack.numGroups(); ++i) {
    KCGroupCtlr& stack = *rack.groups()[size_t(i)];
    Group* group = session.getGroup(unsigned(i));
    // Groups are paired by position, so the ids must match as well. Without this check a changed
    // order would compare the presets of two different groups and bury the real cause under false
    // differences.
    if (!group || group->getEntityId() != stack.groupEid()) {
      found[stack.groupName()] = "stands elsewhere in the engine";
      continue;
    }
    comparePresets(stack, *group, found);
    if (&stack != rack.currGroupCtlr()) continue;  // the others catch up when they are shown
    // Goes by the engine's modules and looks up the editor for each; a module without one has no
    // controls to compare.
    for (size_t place = 0; place < group->getNumModules(); ++place)
      if (const auto editor = stack.stackCtlr().getModuleCtlrForModId(group->getModule(place)->getEntityId().id))
        compareControls(*editor, *group->getModule(place), found);
  }
  return found;
}

// Keeps the library's order, category by category. Hidden entries and those with a setting are
// left out, and a string listed twice comes twice.
std::vector<std::string> offeredModuleTypes() {
  std::vector<std::string> types;
  for (const LibraryCategory& category : libraryCategories())
    for (const LibraryEntry& entry : category.entries)
      if (!(entry.flags & kHiddenEntry) && !entry.setting) types.push_back(entry.refString);
  return types;
}
