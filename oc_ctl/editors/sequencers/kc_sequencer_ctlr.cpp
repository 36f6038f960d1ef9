/*
 * Builds the shared part of a step sequencer's panel and keeps it in line with the model. Set-up
 * gives each row fresh tags, binds them to parameters and lists the row in rows_; setupSteps()
 * then colours the listed rows, so it has to run after them. Values come in through
 * updateParamId(), which changes signs, cursor and size, and keeps in runValues_ what the run-mode
 * dialog opens with. What the user does on views without a binding comes in by tag, and sends a
 * command or opens that dialog.
 */
#include "oc_ctl/editors/sequencers/kc_sequencer_ctlr.h"

#include "model/modules/sequencers/run_mode.h"
#include "model/modules/sequencers/step_length.h"
#include "model/modules/sequencers/step_zone.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "platform/ui/scroll_view.h"
#include "views/fonts.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_matrix_row.h"
#include "views/kv_menu_button.h"
#include "views/kv_scroller.h"
#include "views/kv_step_label_row.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"

using namespace sequencer;

namespace {

// For views that own() registers. The tag is all that tells them apart in
// viewChangedIndexIntValueModFlags(), so none of these may equal a tag from takeTag().
enum Tag { SkipAction = -103, SelectAction = -104, MuteAction = -105, EditPlayRecMode = -106, EditRunMode = -109 };

// The action menus count from 1.
constexpr struct {
  int tag;
  const char *outlet, *menu, *step;
  // Item n of a menu sends firstEvent + n - 1, so the events of one menu must be consecutive and
  // in the order of its items: the third item of the mute menu sends kSeqEditMutes + 2.
  unsigned firstEvent;
} kActionMenus[] = {{SkipAction, "_skipActionMenu", "SkipAct", "Skip", kSeqEditSkips},
                    {SelectAction, "_selectActionMenu", "SelAct", "Select", kSeqEditSelection},
                    {MuteAction, "_muteActionMenu", "MuteAct", "Mute", kSeqEditMutes}};

// The mode is the index into the table: 2 gives "CvPLY". A mode outside it, such as -1 or 10,
// gives null, and the caller then leaves the sign's text alone.
const char* runModeLabel(int mode) {
  constexpr const char* kLabels[] = {"", "MANU", "CvPLY", "CvGTE", "CvTOG", "CvSTP", "PsTr", "MdPl", "MdGt", "MdTo"};
  return mode >= 0 && mode < int(std::size(kLabels)) ? kLabels[mode] : nullptr;
}

}  // namespace

// Set-up --------------------------------------------------------------------------------------------------------------

KVView& KCSequencerCtlr::own(const char* outlet, int tag) {
  auto& view = out<KVView>(outlet);
  view.setTag(tag);
  // With no binding in between, the view reports straight to this editor.
  view.setDelegate(this);
  return view;
}

// Labels are set up as the tables give them; every other kind passes through body() first.
void KCSequencerCtlr::setupControls(std::initializer_list<std::span<const Control>> tables) {
  for (const std::span<const Control> table : tables)
    for (const Control& control : table) setup(control.kind == Control::Label ? control : control.body());
}

void KCSequencerCtlr::setupRow(const char* outlet, int paramId, ViewSpec* spec,
                               std::initializer_list<RowValue> values) {
  setupRow(out<KVRow>(outlet), paramId, spec, values);
}

void KCSequencerCtlr::setupRow(KVRow& row, int paramId, ViewSpec* spec, std::initializer_list<RowValue> values) {
  row.setTag(takeTag());
  // The binding is made under the row's tag, so the row must have its tag by now.
  bindParam(row.tag(), unsigned(paramId), kEveryIndex, spec);
  setupRowValues(row, spec, values);
}

// A row listens under several tags: its own for the main value, and one more for each RowValue,
// all with the same spec. Call it once for a row, since a second call would list the row twice in
// rows_ and repeat the work of setSeqSize().
void KCSequencerCtlr::setupRowValues(KVRow& row, ViewSpec* spec, std::initializer_list<RowValue> values) {
  rows_.push_back(&row);
  for (const RowValue& value : values) {
    const int tag = takeTag();
    value.setTag(row, tag);
    bindParam(tag, unsigned(value.paramId), value.index, spec);
  }
}

// A panel may lack some of these rows; those are skipped. Each row that is there gets a spec of
// its own, and follows the first and last step.
void KCSequencerCtlr::setupMarkRows() {
  const std::pair<const char*, int> marks[] = {
      {"_skipRow", kSeqStepSkipValueID}, {"_muteRow", kNsMuteStepID}, {"_selRow", kSeqStepSelectID}};
  for (const auto& [outlet, lane] : marks)
    if (has(outlet)) setupRow(outlet, lane, quarlo_model::RowSpec::newSpec(mm()), {start(), end()});
}

KVView& KCSequencerCtlr::setupFlat(const char* outlet, ui::Color background) {
  auto& view = out<KVView>(outlet);
  view.setViewStyle(KVView::Flat);
  view.setDrawBorder(false);
  view.setBackgroundColor(background);
  view.setBorderColor(background);
  return view;
}

void KCSequencerCtlr::setupGreySign(const char* outlet) {
  const ui::Color grey = paletteColor("Gray5Clr");
  // The background is that of the panel's body, so that only the sign itself stands out.
  KVView& view = setupFlat(outlet, bodyColor());
  view.setMainColor(grey);
  view.setTextColor(grey);
  view.setDetail1Color(grey);
  view.setDetail2Color(dynamic_cast<KVButton*>(&view) ? paletteColor("k3Gray45") : grey);
}

// Does nothing where the panel lacks the outlet. setupFlat() comes first, as it sets the style
// that the corners are added to.
void KCSequencerCtlr::setupPill(const char* outlet) {
  constexpr float kRadius = 7;
  if (!has(outlet)) return;
  KVView& pill = setupFlat(outlet, paletteColor("Gray1p6Clr"));
  pill.setCorners(Corners::all(Corner::Rounded));
  pill.setCornerRadius(kRadius);
  pill.setFontAttrs(namedFont("KTinyWhiteLabelFont"));
  pill.setTextColor(paletteColor("VeryLightTextColor"));
}

// Momentary, because the editor opens the dialog on value 1 only. Both icons are the same, so the
// button looks alike pressed or not.
void KCSequencerCtlr::setupEditButton(const char* outlet, int tag, const char* toolTip) {
  own(outlet, tag);
  auto& edit = out<KVButton>(outlet);
  edit.setMode(KVButton::Momentary);
  setupPill(outlet);
  edit.setDetail1Color(paletteColor("VeryLightTextColor"));
  edit.setDetail2Color(paletteColor("VeryLightTextColor"));
  edit.setOnIconType(Icon::Edit);
  edit.setOffIconType(Icon::Edit);
  edit.setToolTip(toolTip);
}

// Expects the rows to be listed and the controls to be set up. Most outlets are looked up with
// has() first, since panels differ; the two signs, the edit button, the scroller and its area are
// taken without asking, so each panel must have them.
void KCSequencerCtlr::setupSteps(const Look& look) {
  for (KVRow* row : rows()) {
    row->setMainColor(look.value);
    row->setBackgroundColor(look.row);
    row->setDetail1Color(look.detail1);
    row->setBorderColor(look.border);
    row->setGutterWidth(0);
    // The order of the cases matters: a slider row is taken here however many rows it has, and a
    // matrix row reaches the last case only if it has a single row.
    if (auto* bars = dynamic_cast<KVSliderRow2*>(row)) {
      bars->setBackground2Color(look.row2);
      bars->setDetail2Color(look.detail2);
      bars->setDrawVertStripes(true);
    } else if (row->numRows() > 1) {
      row->setBackground2Color(look.row2);
      row->setDrawVertStripes(true);
    } else if (dynamic_cast<KVMatrixRow*>(row)) {
      // Replaces the detail colour that every row was given above, as the gutter of 1 below
      // replaces the 0.
      row->setDetail1Color(look.border);
      row->setDetail2Color(look.border);
      row->setRedrawOnSetCurrStep(false);
      row->setGutterWidth(1);
    }
  }
  const ui::Color grey = paletteColor("Gray5Clr"), light = paletteColor("VeryLightTextColor");
  for (const auto& action : kActionMenus) {
    if (!has(action.outlet)) continue;
    own(action.outlet, action.tag);
    auto& button = out<KVMenuButton>(action.outlet);
    button.setKVMenu(KVViewManager::instance().getMenu(action.menu));
    button.setMenuMode(KVMenuButton::Gear);
  }
  for (const char* outlet :
       {"_skipActionMenu", "_selectActionMenu", "_muteActionMenu", "_skipClearBtn", "_selectClearBtn", "_muteClearBtn"})
    if (has(outlet)) setupGreySign(outlet);
  for (const char* outlet : {"_muteLbl", "_skipLbl", "_selLbl", "_selectLbl"})
    if (has(outlet)) out<KVLabel>(outlet).setTextColor(grey);
  for (const char* outlet : {"_resetBtn", "_recBtn", "_playStopMBtn", "_rndBtn"}) {
    if (!has(outlet)) continue;
    out<KVView>(outlet).setDetail1Color(light);
    out<KVView>(outlet).setDetail2Color(light);
  }
  for (const char* outlet : {"_resetBtn", "_recBtn"})
    if (has(outlet)) out<KVView>(outlet).setDrawBorder(false);

  // Both signs start hidden. The first appears when kSeqRecOnID comes as 1, the second when
  // kSeqRunModeID comes as anything but 0; the texts set below stand until a mode arrives.
  for (const char* outlet : {"_recModeValueLbl", "_playModeValueLbl"}) {
    auto& sign = out<KVLabel>(outlet);
    sign.setTag(takeTag());
    sign.setDrawBackground(true);
    sign.setViewStyle(KVView::Flat);
    sign.setDrawBorder(false);
    sign.setCorners(Corners::all(Corner::Rounded));
    sign.setBackgroundColor(paletteColor("KaleiLightBlueClr"));
    sign.setTextColor(light);
    sign.setFontAttrKey("KTinyWhiteLabelFont");
    sign.setJustification(KVLabel::Centred);
    sign.setHidden(true);
  }
  out<KVLabel>("_recModeValueLbl").setStringValue("STEP");
  out<KVLabel>("_playModeValueLbl").setStringValue("NORM");
  setupEditButton("_editPlayRecModeBtn", EditPlayRecMode, "Customize recording and playback modes for the sequencer");
  if (has("_editRunModeBtn")) {
    // The control is made without a target. own() follows, so that the button ends up with the tag
    // that opens the dialog.
    setup(push("_editRunModeBtn", {}, "Edit Run Mode").body());
    own("_editRunModeBtn", EditRunMode).setLabel("Edit Run Mode");
    out<KVButton>("_editRunModeBtn").setMode(KVButton::Momentary);
  }

  auto& scroller = out<KVScroller>("_horizScroller");
  const auto area = out<ui::ScrollView>("_seqScrollView").ref<ui::ScrollView>();
  area->setBackgroundColor(look.ground);
  area->setDrawsBackground(true);
  scroller.setOrientation(KVView::Horizontal);
  scroller.setDrawBorder(false);
  scroller.setMainColor(paletteColor("KaleiLightBlueClr"));
  scroller.setBackgroundColor(look.row2);
  scroller.setupForScrollView(area);
  // A starting state: the rate controls are those of the table until kSeqExpertDivModeID reports
  // another mode.
  setupForDivMode(music::kRateByTable);
  resizeSeqScrollViewNumCols(numSteps());
}

// What the panel shows ------------------------------------------------------------------------------------------------

void KCSequencerCtlr::setSeqSize(int columns) {
  // Only columns change; each row keeps its number of rows. When 16 steps become 32, the values of
  // steps 16 to 31 came while the row had 16 columns, so the known values of all its tags are
  // shown again once it has grown.
  for (KVRow* row : rows()) {
    row->setNumColsNumRows(columns, row->numRows());
    // New steps are reported before the size.
    for (int i = 0; i < row->getNumTags(); ++i) showKnownValues(row->getTagAtIndex(i));
  }
  forceReloadMappingData();
}

void KCSequencerCtlr::resizeSeqScrollViewNumCols(int columns) {
  auto& area = out<ui::ScrollView>("_seqScrollView");
  const auto& steps = area.documentView();
  // The content is as wide as all columns together, with the cell width that the label row gives
  // for this size: 32 columns of 20 make 640. The height stays that of the area.
  steps->setFrameSize({columns * out<KVRow>("_stepLabelRow").cellWidthForSeqOfSize(columns), area.frame().h});
  area.scrollTo({area.documentVisibleRect().x, 0});
  // Comes after the new frame and position, which the scroller has to reflect.
  out<KVScroller>("_horizScroller").updateForScrolledView();
  steps->setNeedsDisplay();
}

// Where the sequencer follows the host, it has nothing to start or stop.
void KCSequencerCtlr::updateTransControlsForRunMode(int mode) {
  // Without the play button the other two spread out: reset covers 5 to 40 and record 45 to 80,
  // against 3 to 23 and 24 to 44 beside it. Only x and width change, and a missing button is
  // skipped.
  const bool follows = mode == music::kPlayNormal;
  const auto place = [this](const char* outlet, double x, double width) {
    if (const auto view = find(outlet)) view->setFrame({x, view->frame().y, width, view->frame().h});
  };
  place("_resetBtn", follows ? 5 : 3, follows ? 35 : 20);
  place("_recBtn", follows ? 45 : 24, follows ? 35 : 20);
  out<KVView>("_playStopMBtn").setHidden(follows);
}

int KCSequencerCtlr::numSteps() const {
  // The size has no field of its own: it is the column count of the label row, and 0 where there
  // is no such row.
  const auto numbers = std::dynamic_pointer_cast<KVRow>(find("_stepLabelRow"));
  return numbers ? numbers->numCols() : 0;
}

void KCSequencerCtlr::setupForDivMode(int mode) {
  static constexpr std::pair<const char*, int> kShownIn[] = {{"_clockDivMenu", music::kRateByTable},
                                                             {"_divNmrMenu", music::kRateByFraction},
                                                             {"_divDnrMenu", music::kRateByFraction},
                                                             {"_percentNumBox", music::kRateByPercent},
                                                             {"_speedNumBox", music::kRateBySpeed}};
  // An unknown mode leaves the shown controls as they are; going on would hide all of them. The
  // test relies on kRateByTable being the lowest mode and kRateBySpeed the highest.
  // kRateByFraction shows two menus at once.
  if (mode < music::kRateByTable || mode > music::kRateBySpeed) return;
  for (const auto& [outlet, itsMode] : kShownIn) out<KVView>(outlet).setHidden(itsMode != mode);
}

void KCSequencerCtlr::showRecordCursor() {
  // Whether recording is on is read from the sign, not from a field, so the sign must be shown or
  // hidden before this is called. The cursor also needs a mode that showsCursorIn() accepts, by
  // default step recording.
  const bool records = !out<KVLabel>("_recModeValueLbl").hidden();
  out<KVStepLabelRow>("_stepLabelRow").setShowCursor(records && showsCursorIn(runValues_.recMode));
}

// Handles what concerns the whole panel, then passes every parameter on to the base class,
// including those handled here. Cases that only store a number feed the dialog that editRunMode()
// opens.
void KCSequencerCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  const int number = value.asInt();
  KCModRunModeCtlr::Values& run = runValues_;
  switch (id) {
    case kSeqRecModeID:
      run.recMode = number;
      out<KVLabel>("_recModeValueLbl").setStringValue(number ? "RT" : "STEP");
      showRecordCursor();
      break;
    case kSeqRecOnID:
      out<KVLabel>("_recModeValueLbl").setHidden(number != 1);
      showRecordCursor();
      break;
    case kSeqRunModeID: {
      run.runMode = number;
      auto& sign = out<KVLabel>("_playModeValueLbl");
      sign.setHidden(number == 0);
      if (const char* text = runModeLabel(number)) sign.setStringValue(text);
      // Only an Audio Unit rearranges its transport buttons by run mode.
      if (mainCtlr()->isAudioUnit()) updateTransControlsForRunMode(number);
      break;
    }
    case kSeqExpertDivModeID:
      setupForDivMode(number);
      break;
    case kSeqSizeID:
      // A size out of range is dropped, and one that the panel already has costs no rebuilding.
      if (number < 1 || number > music::StepZone::kMaxSize || number == numSteps()) break;
      // The rows grow first, then the area that holds them.
      setSeqSize(number);
      resizeSeqScrollViewNumCols(number);
      break;
    case kSeqMidiTransposeID:
      run.midiTranspose = number;
      break;
    case kSeqLoopModeID:
      run.loopMode = number;
      break;
    case kSeqAutoResetID:
      run.autoReset = number;
      break;
    case kNsRecVelocityID:
      run.recVelocity = number;
      break;
    case kNsRecModWheelAsGateID:
      run.useMod = number;
      break;
    case kSeqUsePitchWheelForCursorID:
      run.usePitch = number;
      break;
    case kSeqTriggerQuantizeID:
      run.triggerQuantize = number;
      break;
  }
  KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
}

// The user ------------------------------------------------------------------------------------------------------------

void KCSequencerCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  // The menus have no binding, so the choice is turned into a command for the model here.
  for (const auto& action : kActionMenus)
    if (tag == action.tag)
      sendOrder(quarlo_base::Command::newCmd(mm(), eid(), modelEid(), action.firstEvent + unsigned(value - 1), 0),
                action.step);
  // Answers the press, not the release. Both buttons open the same dialog.
  if ((tag == EditPlayRecMode || tag == EditRunMode) && value == 1) editRunMode();
  KCModuleCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

// While the first or last step is being moved, the label row scrolls so that its mark stays in
// view, even beyond the visible part.
void KCSequencerCtlr::viewIsChanging(int tag, int, int, unsigned) {
  auto& numbers = out<KVStepLabelRow>("_stepLabelRow");
  if (tag == numbers.endStepTag()) numbers.scrollToVisible(numbers.endStepRect());
  if (tag == numbers.startStepTag()) numbers.scrollToVisible(numbers.startStepRect());
}

void KCSequencerCtlr::editRunMode() {
  // Made at the first call and kept. The values are handed over at each opening, as they may have
  // changed since, and before the panel adapts the dialog to itself.
  if (!runModeCtlr_) runModeCtlr_ = ui::make<KCModRunModeCtlr>(moduleName(), moduleEid(), this, refString());
  runModeCtlr_->setRunMode(runValues_);
  tweakRunModeCtlr(*runModeCtlr_);
  runModeCtlr_->runModal();
}

// The main value takes its limits from the slider row as it stands, so they follow the range
// shown. First and last step count from 0: 16 steps give 0 to 15. Everything else is left to the
// base class.
void KCSequencerCtlr::getMinMaxValuesForParamId(int id, int index, float& min, float& max) {
  if (id == kSeqStepValueID && has(valueRow())) {
    min = out<KVSliderRow2>(valueRow()).minValue();
    max = out<KVSliderRow2>(valueRow()).maxValue();
  } else if (id == kSeqStartStepID || id == kSeqEndStepID) {
    min = 0;
    max = float(numSteps() - 1);
  } else {
    KCModuleCtlr::getMinMaxValuesForParamId(id, index, min, max);
  }
}
