/*
 * Runs the window for a module's evolve settings. The rows can't be laid out at once, because
 * their menus depend on what the module supports: init asks for that list, and propertyChanged
 * builds the rows when it arrives. Each show asks for the current settings again, and the answers
 * fill the rows dimension by dimension. A row's menu and number box are bound to properties of the
 * module, so the user's choices need no separate step to be applied.
 */
#include "oc_ctl/editors/sequencers/kc_evolve_edit_ctlr.h"

#include <algorithm>

#include "model/rack/libraries/transformations.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/primitive/param_value_array.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "views/decorations.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/palette.h"

using namespace quarlo_model;

namespace {

constexpr Control kControls[] = {
    label("xLabel", "X", Just::Left),
    label("yLabel", "Y", Just::Left),
    label("zLabel", "Z", Just::Left),
    label("transXLabel", "Transformation", Just::Left),
    label("transYLabel", "Transformation", Just::Left),
    label("transZLabel", "Transformation", Just::Left),
    label("probXLabel", "Probability"),
    label("probYLabel", "Probability"),
    label("probZLabel", "Probability"),
    label("autoXLabel", "Auto Evolve X"),
    label("autoYLabel", "Auto Evolve Y"),
    label("autoZLabel", "Auto Evolve Z"),
    menu("autoXMenuBtn", property(kPropAutoEvolveAmounts), "EvolvePeriod"),
    menu("autoYMenuBtn", property(kPropAutoEvolveAmounts + 1), "EvolvePeriod"),
    menu("autoZMenuBtn", property(kPropAutoEvolveAmounts + 2), "EvolvePeriod"),
};

struct NamedTransformation {
  int number;
  const char* name;
};
// The order here doesn't affect the menu, which follows the module's own list; this table only
// supplies titles.
constexpr NamedTransformation kTransformations[] = {
    {kEvoNone, "None"},
    {kEvoSwapPitches, "Swap Two Pitch Values"},
    {kEvoMovePitchBy1, "Move a Pitch by 1"},
    {kEvoMovePitchBy2, "Move a Pitch by 2"},
    {kEvoMovePitchBy3, "Move a Pitch by 3"},
    {kEvoMovePitchBy4, "Move a Pitch by 4"},
    {kEvoMovePitchBy5, "Move a Pitch by 5"},
    {kEvoMovePitchBy6, "Move a Pitch by 6"},
    {kEvoMovePitchBy7, "Move a Pitch by 7"},
    {kEvoMovePitchByOctave, "Move a Pitch by an Octave"},
    {kEvoToggleMiddleNote, "Add a Note in the Middle Octaves"},
    {kEvoToggleAnyNote, "Add a Note in Any Octave"},
    {kEvoRemoveNote, "Remove a Note"},
    {kEvoChordChangeDegree, "Change Degree"},
    {kEvoChordChangeType, "Change Chord Type"},
    {kEvoChordChangeInversion, "Change Inversion"},
    {kEvoChordChangeSpacing, "Change Spacing"},
    {kEvoChordChangeOctave, "Change Octave"},
    {kEvoSwapGates, "Swap Two Gates"},
    {kEvoMoveGateABit, "Move a Gate a Little"},
    {kEvoMoveGateSome, "Move a Gate a Lot"},
    {kEvoSwapVelocities, "Swap Two Velocities"},
    {kEvoMoveVelocityABit, "Change One Velocity Step A Bit"},
    {kEvoMoveVelocitySome, "Change One Velocity Step Some"},
    {kEvoDrumSeqSwapAllTracks, "Swap Two Steps For All Tracks"},
    {kEvoDrumSeqSwapOneTrack, "Swap Two Steps For One Track"},
    {kEvoDrumSeqAddHit, "Add One Hit On A Track"},
    {kEvoDrumSeqRemoveHit, "Remove One Hit On A Track"},
    {kEvoDrumSeqChangeAllTracksSome, "Change Velocity Some For All Tracks"},
    {kEvoDrumSeqChangeAllTracksABit, "Change Velocity A Bit For All Tracks"},
};

// A number that the table lacks still gets a title made from the number itself, so a
// transformation that the module supports stays selectable even without an entry here.
std::string nameForEvoTrans(int number) {
  const auto found = std::ranges::find(kTransformations, number, &NamedTransformation::number);
  return found == std::end(kTransformations) ? "Transformation " + std::to_string(number) : found->name;
}

}  // namespace

void KCEvolveEditCtlr::init() {
  KCBindingDialog::init();
  for (const Control& control : kControls) setup(control);
  for (const char* outlet : {"xLabel", "yLabel", "zLabel"}) out<KVLabel>(outlet).setFontAttrKey("GroupName");
  updateViewsFromBindings();
  // Asked last, when the fixed controls are in place; the answer leads to layoutEditControls.
  getProperty(kPropSupportedEvoTransformations);
}

// Asks for the settings and the auto evolve amounts of each dimension every time, as they may have
// changed while the window was closed.
void KCEvolveEditCtlr::show() {
  for (unsigned d = 0; d < kDimensions; ++d) {
    getProperty(kPropEvolveSettings + d);
    getProperty(kPropAutoEvolveAmounts + d);
  }
  KCDialog::show();
}

void KCEvolveEditCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  const unsigned id = change.propertyId;
  if (id == kPropSupportedEvoTransformations) {
    const auto* numbers = dynamic_cast<const ParamValueArray*>(change.value.get());
    // The rows are built once. A later list is ignored, since building again would add a second
    // set of views and bindings on top of the first.
    if (!numbers || !rows_.empty()) return;
    // One menu serves all the rows. The tag of each item is the transformation's number, which is
    // also the value that a row holds.
    const auto menu = std::make_shared<KVMenu>(0, ui::Size{190, 16});
    for (unsigned i = 0; i < numbers->size(); ++i)
      menu->addItemWithTitle(nameForEvoTrans(numbers->get(i).asInt()), numbers->get(i).asInt());
    // From here on rows_ is filled, and settings that arrive can be shown.
    layoutEditControls(menu);
  } else if (id >= kPropEvolveSettings && id < kPropEvolveSettings + kDimensions) {
    // The settings have one property for each dimension, in sequence, so the distance from the
    // first is the dimension: kPropEvolveSettings + 2 fills the rows of the third block.
    updateWithSettings(change.value, int(id - kPropEvolveSettings));
  } else {
    KCBindingCtlr::propertyChanged(change);
  }
}

void KCEvolveEditCtlr::layoutEditControls(const ui::Ref<KVMenu>& transformations) {
  constexpr double kTop = 250, kRowHeight = 30;
  // One name for each dimension, so kDimensions must not exceed three, or the loop would read past
  // the end.
  const char* blocks[] = {"xBlock", "yBlock", "zBlock"};
  for (int d = 0; d < kDimensions; ++d) {
    auto& block = out<KVBlock>(blocks[d]);
    // Ties a new view to one element of a property: the dimension chooses the property and the row
    // the index in it. For dimension 1 and row 2 of the probabilities that is
    // kPropEvolveProbabilities + 1, index 2. The view needs its tag first, because the binding is
    // made with it.
    const auto bind = [&](KVView& view, unsigned firstProperty, int row, ViewSpec* spec) {
      view.setTag(takeTag());
      auto* binding =
          PropertyBinding::newBinding(mm(), eid(), view.tag(), modelEid(), firstProperty + unsigned(d), row);
      binding->setViewSpec(spec);
      addBinding(binding);
      block.addSubview(view.ref<ui::View>());
      updateViewFromBinding(view.ref<KVView>());
    };
    for (int i = 0; i < kRows; ++i) {
      // Rows go down from 250 in steps of 30, so the eighth, with i = 7, lies at 40.
      const double y = kTop - kRowHeight * i;
      const auto number = ui::make<KVLabel>(ui::Rect{5, y, 15, 18});
      number->setStringValue(std::to_string(i + 1));
      number->setJustification(KVLabel::Left);
      block.addSubview(number);
      const auto menu = ui::make<KVMenuButton>(ui::Rect{20, y, 190, 18});
      menu->setKVMenu(transformations);
      bind(*menu, kPropEvolveTransformations, i, MenuSpec::newSpec(mm()));
      const auto box = ui::make<KVNumberBox>(ui::Rect{215, y, 30, 18});
      box->setValueYOffset(3);
      box->setPrecision(0);
      bind(*box, kPropEvolveProbabilities, i, NumberBoxSpec::newSpec(mm(), KVView::Whole, 0, 100));
      // The order of these additions matters: updateWithSettings finds a row by its position.
      rows_.push_back({menu, box});
    }
    dress(block);
    // Puts the default values in the new rows until settings arrive.
    updateWithSettings(nullptr, d);
  }
}

// Fills the rows of one dimension from a list of pairs, the transformation first and its
// probability second. With null, or with an object that is not a list, each row falls back to
// transformation 0 and the default probability.
void KCEvolveEditCtlr::updateWithSettings(const quarlo_base::Object* settings, int dimension) {
  // Settings may come before the module has told what it supports; there is nothing to fill then.
  if (rows_.empty()) return;
  const auto* list = dynamic_cast<const quarlo_base::ArrayList*>(settings);
  for (int i = 0; i < kRows; ++i) {
    // Each dimension takes kRows entries in a run: dimension 1, row 2 is entry 1 * 8 + 2 = 10.
    const Row& row = rows_[size_t(dimension * kRows + i)];
    const auto* pair = list ? dynamic_cast<const ParamValuePair*>(list->get(size_t(i))) : nullptr;
    row.transformation->setIntValue(pair ? pair->value1.asInt() : 0);
    row.probability->setIntValue(pair ? pair->value2.asInt() : AutoEvolve::kDefaultProbability);
  }
}
