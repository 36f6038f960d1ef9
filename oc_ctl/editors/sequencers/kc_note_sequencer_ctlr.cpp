/*
 * Gives the panels of note sequencers what they share: a timing row that switches between lanes,
 * menus for the generator and the module size, and the controls for evolving. Set-up binds the
 * views and asks the module for its properties; the answers return through propertyChanged, which
 * finishes the generator menu. Parameter changes pass through updateParamId, which switches lanes
 * and labels, and the user's actions come in by view tag. What isn't handled here goes on to
 * KCSequencerCtlr.
 */
#include "oc_ctl/editors/sequencers/kc_note_sequencer_ctlr.h"

#include <algorithm>

#include "model/media/files/file_utils.h"
#include "model/runtime/base/array_list.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/view_images.h"

using namespace quarlo_event;
using namespace sequencer;

namespace {
// Identifies the evolve button in viewChangedIndexIntValueModFlags, so no other view may have this
// tag.
constexpr int kEvolveEdit = -107;  // a tag
}

// Set-up --------------------------------------------------------------------------------------------------------------

void KCNoteSequencerCtlr::setupNoteSequencer(std::span<const Lane> timingLanes, size_t numTabs) {
  setupControls({kRateControls, kStepControls, kNoteSequencerControls});
  setupRow("_stepLabelRow", kSeqStepValueID, quarlo_model::SliderRowSpec::newSpec(mm()),
           {skips(), start(), end(), now(), cursor()});
  setupLaneRow(timing_, "_gateRow", timingLanes);
  // Only the first numTabs lanes get a tab, though the row knows them all; numTabs must not exceed
  // the size of the table.
  setupTabs("_gateTabsMBtn", kNsTimingEditModeID, timingLanes.first(numTabs));
  setupMarkRows();
  // Gives the row a lane to show until the module reports its own edit mode. The lanes must have
  // been created by then.
  setTimingEditMode(kEditGates);
  setupEditButton("_evolveEditBtn", kEvolveEdit, "Choose how the sequence evolves");
  setupPill("_evolveAutoBtn");
  if (has("_genAlgMenuBtn")) out<KVMenuButton>("_genAlgMenuBtn").setBackgroundColor(bodyColor());
  // The generator menu stays unbound until the list of algorithms arrives in propertyChanged.
  getProperty(kPropGeneratorSupportedAlgs);
  getProperty(kPropAutoEvolveEnabled);
}

void KCNoteSequencerCtlr::setupLaneRow(LaneSwitch& lanes, const char* outlet, std::span<const Lane> table) {
  auto& row = out<KVSliderRow2>(outlet);
  // Must come before the next line, which uses the spec that belongs to these lanes.
  lanes.create(*this, row.ref<KVSliderRow2>(), table);
  setupRowValues(row, lanes.spec(), {skips(), start(), end(), now(), stripes()});
}

void KCNoteSequencerCtlr::setupTabs(const char* outlet, unsigned paramId, std::span<const Lane> lanes) {
  out<KVMultiButton>(outlet).setOrientation(KVView::Vertical);
  // The captions are made from the lane table itself, so tabs and lanes keep the same order.
  setup(multi(outlet, paramId, LaneSwitch::tabsOf(lanes).c_str()));
}

void KCNoteSequencerCtlr::setupModuleSizeMenu(const char* caption, const char* menuKey) {
  setup(label("_modSizeLbl", caption));
  setup(menu("_modSizeMenu", property(kPropModuleSize), menuKey).body());
}

KCSequencerCtlr::Look KCNoteSequencerCtlr::slateLook() {
  const ui::Color base = ui::Color::hsb(0.6166667f, 0.31f, 0.26f), lilac = ui::Color::hsb(0.7056f, 0.2f, 0.52f);
  return {.ground = base,
          .row = base,
          .row2 = darker(base, 0.1f),
          .border = darker(base, 0.3f),
          .value = ui::Color::hsb(0.1f, 0.56f, 0.73f),
          .detail1 = lilac,
          .detail2 = darker(lilac, 0.3f)};
}

// Colours the steps and then the controls that only some panels have; each of those is looked up
// first, so a panel may leave it out.
void KCNoteSequencerCtlr::setupLook(const Look& look) {
  setupSteps(look);
  for (const char* outlet : {"_gateTabsMBtn", "_velTabsMBtn"}) {
    if (!has(outlet)) continue;
    KVView& tabs = setupFlat(outlet, look.ground);
    tabs.setTextColor(paletteColor("Gray7Clr"));
    tabs.setFontAttrs(KVViewManager::instance().getFontAttrs("SuperGray8"));
  }
  const std::pair<const char*, int> pictures[] = {{"_invertBtn", imageNamed("InvertSymbol")},
                                                  {"_zeroAllPitchBtn", imageNamed("NullSymbol")}};
  for (const auto& [outlet, image] : pictures) {
    if (!has(outlet)) continue;
    setupGreySign(outlet);
    // The same picture for on and off, so the sign doesn't change when pressed.
    out<KVButton>(outlet).setOnImageId(image);
    out<KVButton>(outlet).setOffImageId(image);
  }
}

// What the panel shows ------------------------------------------------------------------------------------------------

void KCNoteSequencerCtlr::setBodyHeight(double height) {
  // Without a change of height there is nothing to lay out again.
  if (height == bodyView()->frame().h) return;
  bodyView()->setFrameSize({bodyView()->frame().w, height});
  // The scroll view must follow the new body height, though the number of columns stays the same.
  resizeSeqScrollViewNumCols(numSteps());
  // The other modules in the stack have to move to make room or close the gap.
  if (parentStackCtlr()) parentStackCtlr()->layoutModules(nullptr);
}

void KCNoteSequencerCtlr::setTimingEditMode(unsigned mode) {
  timing_.show(mode);
  // Gate labels suit just the gate lane; the other lanes share this row and must not have them.
  out<KVSliderRow2>("_gateRow").drawGateLabels(mode == kEditGates);
  showStepLengthLabels();
}

// The labels are note divisions only while the step length lane is shown and lengths come from the
// table. Otherwise they are plain numbers, so both the lane and the length mode have a say here.
void KCNoteSequencerCtlr::showStepLengthLabels() {
  const bool musical =
      timing_.shown() == kEditStepLengths && knownValue(kNsStepLengthModeID).asInt() == kStepLengthByTable;
  out<KVSliderRow2>("_gateRow").setLabelMode(musical ? KVSliderRow2::Divisions : KVSliderRow2::Numeric);
}

void KCNoteSequencerCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  if (id == kNsTimingEditModeID) setTimingEditMode(unsigned(value.asInt()));
  if (id == kNsStepLengthModeID) showStepLengthLabels();
  KCSequencerCtlr::updateParamId(id, index, value, ignoreTag);
}

void KCNoteSequencerCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == kPropGeneratorSupportedAlgs) {
    const auto* names = dynamic_cast<const quarlo_base::ArrayList*>(change.value.get());
    // An answer that is no list, or a panel without the menu, ends here.
    if (!names || !has("_genAlgMenuBtn")) return;
    // A tag of 0 means that the button isn't bound yet. It is bound on the first list only; later
    // lists just replace the menu.
    if (tagOf("_genAlgMenuBtn") == 0) {
      setup(menu("_genAlgMenuBtn", property(kPropGeneratorAlgIndex), nullptr));
      updateViewFromBinding(out<KVMenuButton>("_genAlgMenuBtn").ref<KVView>());
    }
    out<KVMenuButton>("_genAlgMenuBtn").setKVMenu(buildMenuFromAlgNames(*names));
    // Asked after the menu is in place, because the answer selects an item in it by tag.
    return getProperty(kPropGeneratorAlgIndex);
  }
  if (change.propertyId == kPropGeneratorAlgIndex && has("_genAlgMenuBtn")) {
    out<KVMenuButton>("_genAlgMenuBtn").selectItemWithTag(intOf(change.value));
    return;
  }
  // Lets the panel adapt to the new size before the base class handles the same message.
  if (change.propertyId == kPropModuleSize) setModuleSize(intOf(change.value));
  KCSequencerCtlr::propertyChanged(change);
}

// Blinks the record button while the sequencer plays with recording on: phase 0 shows the plain
// icon, a higher phase the red one. When it stops, the red icon is put back, and only if it isn't
// there already. A negative phase leaves the icon of a playing sequencer alone.
void KCNoteSequencerCtlr::animate(int blinkPhase) {
  auto& record = *recBtn_;
  const bool plays = playStopBtn_->intValue() == 1;
  if (blinkPhase >= 0 && record.intValue() && plays)
    record.setOnIconType(blinkPhase ? Icon::RedRecord : Icon::Record);
  else if (!plays && record.onIconType() != Icon::RedRecord)
    record.setOnIconType(Icon::RedRecord);
  KCSequencerCtlr::animate(blinkPhase);
}

// The user ------------------------------------------------------------------------------------------------------------

void KCNoteSequencerCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag == kEvolveEdit && value == 0) editEvolveSettings();
  // Resizes the panel at once, without waiting for the module to report its new size; the base
  // class then gets the change as usual.
  if (has("_modSizeMenu") && tag == tagOf("_modSizeMenu")) setModuleSize(value);
  KCSequencerCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

// Tells which parameters hold one value for each step. numIndexedItemsToDisplayForParamMeta relies
// on it, so a lane parameter missing from this list would not get its count from the number of
// steps. A subclass with other lanes overrides it.
bool KCNoteSequencerCtlr::isMappedByStep(unsigned id) const {
  constexpr unsigned kLanes[] = {kSeqStepValueID,  kSeqStepSkipValueID,
                                 kSeqStepSelectID, kMnAftertouchID,
                                 kNsRandomJumpID,  kMnCc1ID,
                                 kMnCc2ID,         kMnCc3ID,
                                 kNsVelocityID,    kNsStepLenID,
                                 kNsDivideID,      kNsStepRepeatID,
                                 kNsMuteStepID,    kNsGrooveID,
                                 kMnPitchGlideID,  kNsProbabilityID};
  return std::ranges::find(kLanes, id) != std::end(kLanes);
}

int KCNoteSequencerCtlr::numIndexedItemsToDisplayForParamMeta(const quarlo_model::ParamMeta& meta) const {
  return isMappedByStep(meta.paramId) ? numSteps() : KCSequencerCtlr::numIndexedItemsToDisplayForParamMeta(meta);
}

// Judges by the path alone and doesn't look at the view it was dropped on.
bool KCNoteSequencerCtlr::moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) {
  return quarlo_model::FileUtils::isMidiFile(path);
}
