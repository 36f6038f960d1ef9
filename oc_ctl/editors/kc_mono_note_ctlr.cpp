/*
 * Runs the panel of a step sequencer, whose rows of steps share one scroll view and one number of
 * columns. createBindings() ties the controls and rows to parameters, sets the colours and asks
 * for the generator names. From then on values arrive in updateParamId() and propertyChanged(),
 * which adapt the panel and pass on to the base class what they don't finish themselves. The run
 * mode values are also collected in runValues_, from which the run mode dialog is filled when it
 * opens. The user's changes to the few views without a parameter are picked out by tag and become
 * events or dialogs.
 */
#include "oc_ctl/editors/kc_mono_note_ctlr.h"

#include "model/base/array_list.h"
#include "model/base/domain.h"
#include "platform/ui/scroll_view.h"
#include "views/decorations.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_matrix_row.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_scroller.h"
#include "views/kv_step_label_row.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"

using namespace mono_note;
using quarlo_model::RowSpec;
using quarlo_model::SliderRowSpec;

namespace {

// For the views that own() sets up in createBindings(). No parameter is bound to them;
// viewChangedIndexIntValueModFlags() tells them apart by these numbers.
enum Tag { SkipAction = -103, SelectAction = -104, MuteAction = -105, EditPlayRecMode = -106, EvolveEdit = -107 };
enum Property : unsigned { kGeneratorNames = 1067, kGenerator = 1068 };

// The action menus count from 1.
constexpr struct {
  int tag;
  const char *outlet, *menu;
  // The chosen item's value is added to this: item 1 of SkipAct sends 5050, item 1 of SelAct 5100.
  // A menu therefore has room for 50 items before its events run into those of the next.
  unsigned eventBase;
} kActionMenus[] = {{SkipAction, "_skipActionMenu", "SkipAct", 5049},
                    {SelectAction, "_selectActionMenu", "SelAct", 5099},
                    {MuteAction, "_muteActionMenu", "MuteAct", 5149}};

// Joins the lanes' tabs with a bar in between: lanes A and B give "A|B", no lanes an empty string.
std::string tabsOf(std::span<const Lane> lanes) {
  std::string tabs;
  for (const Lane& lane : lanes) tabs += (tabs.empty() ? "" : "|") + std::string(lane.tab);
  return tabs;
}

const char* runModeLabel(int mode) {
  static constexpr const char* kLabels[] = {"",      "MANU", "CvPLY", "CvGTE", "CvTOG",
                                            "CvSTP", "PsTr", "MdPl",  "MdGt",  "MdTo"};
  // Mode 3 gives "CvGTE". Null outside 0 to 9, so callers have to test before they use it as text.
  return mode >= 0 && mode < int(std::size(kLabels)) ? kLabels[mode] : nullptr;
}

}  // namespace

// Set-up --------------------------------------------------------------------------------------------------------------

void KCMonoNoteCtlr::createBindings() {
  for (const Control& control : kFirstControls) setup(control);
  setupRows();
  for (const Control& control : mono_note::kControls) setup(control);
  // The bool counts as 0 or 1: without supportsPitchGlide() the last timbre lane gets no tab. The
  // tabs before it keep their numbers, which are the lane numbers that TimbreEditMode carries.
  const std::span<const Lane> timbres(kTimbreLanes, std::size(kTimbreLanes) - !supportsPitchGlide());
  // Named strings, because multi() is handed their c_str(): the pointers must stay valid until the
  // loop below is done.
  const std::string timingTabs = tabsOf(kTimingLanes), timbreTabs = tabsOf(timbres);
  for (const Control& tabs : {multi("_gateTabsMBtn", TimingEditMode, timingTabs.c_str()),
                              multi("_velTabsMBtn", TimbreEditMode, timbreTabs.c_str())}) {
    out<KVMultiButton>(tabs.outlet).setOrientation(1);
    setup(tabs);
  }

  // For a view that no parameter drives: with this editor as its delegate, its changes arrive
  // under the given tag.
  const auto own = [this](const char* outlet, int tag) -> KVView& {
    auto& view = out<KVView>(outlet);
    view.setTag(tag);
    view.setDelegate(this);
    return view;
  };
  own("_editPlayRecModeBtn", EditPlayRecMode);
  out<KVButton>("_editPlayRecModeBtn").setMode(1);
  own("_evolveEditBtn", EvolveEdit);
  out<KVButton>("_evolveEditBtn").setMode(1);
  for (const auto& action : kActionMenus) {
    own(action.outlet, action.tag);
    auto& button = out<KVMenuButton>(action.outlet);
    button.setKVMenu(KVViewManager::instance().getMenu(action.menu));
    button.setMenuMode(1);
  }
  const auto inputModes = std::make_shared<KVMenu>(0, ui::Size{45, 16});
  // numItems() is taken before the item is added, so the items are numbered from 0: Off is 0, RT
  // Rec 1, Thru 4.
  for (const char* title : {"Off", "RT Rec", "ST Rec", "Trans", "Thru"})
    inputModes->addItemWithTitle(title, inputModes->numItems());
  out<KVMenuButton>("_inModeMenu").setKVMenu(inputModes);
  setupLook();
  // Shows the view for mode 0 until the first RateMode value arrives.
  setupForDivMode(0);
  // The answer comes to propertyChanged(), which fills the generator menu and then asks for the
  // current generator.
  getProperty(kGeneratorNames);
  getProperty(1058);
}

// Gives the rows their tags and binds them. whole() is for a row that shows one parameter across
// its steps. The gate and control rows show several lanes in turn, so timing_ and timbre_ bind
// their values, and further() adds just the marks.
void KCMonoNoteCtlr::setupRows() {
  // A parameter that a row shows besides its main values: how the row learns the tag, and what
  // that tag is bound to. Index -1 goes with parameters that have a value per step, such as
  // StepSkip, and 0 with single ones, such as StartStep.
  struct Extra {
    void (*set)(KVView&, int tag);
    int paramId, index;
  };
  // Turns a setter into a plain function pointer, so that setters of KVRow and of KVSliderRow2 fit
  // the same table. The cast isn't checked: range, labels and base may be listed only for a row
  // that is a KVSliderRow2, as _pitchRow is.
  constexpr auto of = []<class Row, void (Row::*kSet)(int)>() {
    return +[](KVView& view, int tag) { (static_cast<Row&>(view).*kSet)(tag); };
  };
  const Extra skip{of.operator()<KVRow, &KVRow::setSkipStepTag>(), StepSkip, -1},
      start{of.operator()<KVRow, &KVRow::setStartStepTag>(), StartStep, 0},
      end{of.operator()<KVRow, &KVRow::setEndStepTag>(), EndStep, 0},
      now{of.operator()<KVRow, &KVRow::setCurrStepTag>(), CurrStep, 0},
      cursor{of.operator()<KVRow, &KVRow::setCursorTag>(), Cursor, 0},
      stripes{of.operator()<KVRow, &KVRow::setStripePatternTag>(), StripePattern, 0},
      range{of.operator()<KVSliderRow2, &KVSliderRow2::setRangeModeTag>(), Range, 0},
      labels{of.operator()<KVSliderRow2, &KVSliderRow2::setLabelModeTag>(), LabelMode, 0},
      base{of.operator()<KVSliderRow2, &KVSliderRow2::setBaseNoteNumTag>(), BaseNote, 0};
  const auto further = [this](KVRow& row, quarlo_model::ViewSpec* spec, std::initializer_list<Extra> extras) {
    // A starting size; setSeqSize() replaces it when SeqSize arrives.
    row.setNumColsNumRows(16, 1);
    for (const Extra& extra : extras) {
      // The same mark has a tag of its own in each row. That is how viewIsChanging() can tell the
      // end step of the label row from that of another row.
      const int tag = takeTag();
      extra.set(row, tag);
      bindParam(tag, unsigned(extra.paramId), extra.index, spec);
    }
  };
  const auto whole = [&](const char* outlet, int paramId, quarlo_model::ViewSpec* spec,
                         std::initializer_list<Extra> extras) {
    auto& row = out<KVRow>(outlet);
    row.setTag(takeTag());
    bindParam(row.tag(), unsigned(paramId), -1, spec);
    further(row, spec, extras);
  };
  whole("_stepLabelRow", StepValue, SliderRowSpec::newSpec(mm()), {skip, start, end, now, cursor});
  if (has("_pitchRow"))
    whole("_pitchRow", StepValue, SliderRowSpec::newSpec(mm()), {skip, start, end, now, range, labels, base, stripes});
  timing_.create(*this, out<KVSliderRow2>("_gateRow").ref<KVSliderRow2>(), kTimingLanes);
  // Has to follow create(), as the marks are bound with the spec that timing_ holds by then. The
  // same goes for timbre_ below.
  further(out<KVRow>("_gateRow"), timing_.spec(), {skip, start, end, now, stripes});
  timbre_.create(*this, out<KVSliderRow2>("_controlRow").ref<KVSliderRow2>(), kTimbreLanes);
  further(out<KVRow>("_controlRow"), timbre_.spec(), {skip, start, end, now, stripes});
  for (const auto& [outlet, paramId] :
       {std::pair{"_skipRow", StepSkip}, {"_muteRow", MuteStep}, {"_selRow", StepSelect}})
    whole(outlet, paramId, RowSpec::newSpec(mm()), {start, end});
  // Needs timing_ set up above. The gate lane shows until TimingEditMode says otherwise.
  setTimingEditMode(GateLane);
}

// Looks the rows up anew at each call and leaves out those the panel hasn't got, such as _pitchRow
// in an editor without pitch.
std::vector<KVRow*> KCMonoNoteCtlr::rows() {
  std::vector<KVRow*> all;
  for (const char* outlet :
       {"_stepLabelRow", "_pitchRow", "_gateRow", "_controlRow", "_skipRow", "_muteRow", "_selRow"})
    if (has(outlet)) all.push_back(&out<KVRow>(outlet));
  return all;
}

void KCMonoNoteCtlr::setupLook() {
  const ui::Color body = bodyColor(), ground = paletteColor("k3MnBg1"), grey = paletteColor("Gray5Clr"),
                  light = paletteColor("VeryLightTextColor"), border = paletteColor("k3MnBorder");
  for (KVRow* row : rows()) {
    row->setMainColor(paletteColor("k3MnFg1"));
    row->setBackgroundColor(ground);
    row->setDetail1Color(paletteColor("k3MnDet1"));
    row->setBorderColor(border);
    row->setGutterWidth(0);
    // The colours above are for all rows. A slider row adds to them, while a matrix row replaces
    // its first detail colour and gutter width, so this has to come after.
    if (auto* bars = dynamic_cast<KVSliderRow2*>(row)) {
      bars->setBackground2Color(paletteColor("k3MnBg3"));
      bars->setDetail2Color(paletteColor("k3MnDet2"));
      bars->setDrawVertStripes(true);
    } else if (dynamic_cast<KVMatrixRow*>(row)) {
      row->setDetail1Color(border);
      row->setDetail2Color(border);
      row->setRedrawOnSetCurrStep(false);
      row->setGutterWidth(1);
    }
  }
  // The two tables differ in length, so the loop runs over pointers to their first elements, and
  // the count is found again by comparing the pointer.
  for (const auto* controls : {&kFirstControls[0], &mono_note::kControls[0]}) {
    const size_t count = controls == kFirstControls ? std::size(kFirstControls) : std::size(mono_note::kControls);
    for (const Control& control : std::span(controls, count))
      if (control.kind != Control::Label && has(control.outlet)) out<KVView>(control.outlet).setBackgroundColor(body);
  }

  // The border takes the background colour too, so the view blends into what is behind it.
  const auto flat = [&](const char* outlet, ui::Color background) -> KVView& {
    auto& view = out<KVView>(outlet);
    view.setViewStyle(0);
    view.setDrawBorder(false);
    view.setBackgroundColor(background);
    view.setBorderColor(background);
    return view;
  };
  for (const char* outlet : {"_gateTabsMBtn", "_velTabsMBtn"}) {
    KVView& tabs = flat(outlet, ground);
    tabs.setTextColor(paletteColor("Gray7Clr"));
    tabs.setFontAttrs(KVViewManager::instance().getFontAttrs("SuperGray8"));
  }
  for (const char* outlet : {"_muteLbl", "_skipLbl", "_selLbl"}) out<KVLabel>(outlet).setTextColor(grey);
  for (const char* outlet : {"_skipActionMenu", "_selectActionMenu", "_muteActionMenu", "_skipClearBtn",
                             "_selectClearBtn", "_muteClearBtn"}) {
    KVView& view = flat(outlet, body);
    view.setMainColor(grey);
    view.setTextColor(grey);
    view.setDetail1Color(grey);
    view.setDetail2Color(grey);
  }
  // The same picture for on and off, so the button keeps its look in both states.
  const std::pair<const char*, int> pictures[] = {{"_invertBtn", 103}, {"_zeroAllPitchBtn", 104}};
  for (const auto& [outlet, image] : pictures) {
    flat(outlet, body);
    out<KVButton>(outlet).setOnImageId(image);
    out<KVButton>(outlet).setOffImageId(image);
  }
  for (const char* outlet : {"_resetBtn", "_recBtn", "_playStopMBtn", "_rndBtn"})
    out<KVView>(outlet).setDetail1Color(light);
  for (const char* outlet : {"_recModeValueLbl", "_playModeValueLbl"}) {
    auto& sign = out<KVLabel>(outlet);
    sign.setTag(takeTag());
    sign.setDrawBackground(true);
    sign.setViewStyle(0);
    sign.setDrawBorder(false);
    sign.setBackgroundColor(paletteColor("KaleiLightBlueClr"));
    sign.setTextColor(light);
    sign.setFontAttrKey("KTinyWhiteLabelFont");
    sign.setJustification(KVLabel::Centred);
    // Hidden until updateParamId() gets RecOn or a RunMode other than 0. showRecordCursor() reads
    // this state of the record sign to know whether recording is on.
    sign.setHidden(true);
  }
  out<KVLabel>("_recModeValueLbl").setStringValue("STEP");
  for (const auto& [outlet, toolTip] :
       {std::pair{"_editPlayRecModeBtn", "Customize recording and playback modes for the sequencer"},
        {"_evolveEditBtn", "Choose how the sequence evolves"}}) {
    auto& edit = out<KVButton>(outlet);
    edit.setBackgroundColor(paletteColor("Gray1p6Clr"));
    edit.setDetail1Color(light);
    edit.setDetail2Color(light);
    edit.setOnIconType(int(Icon::Edit));
    edit.setOffIconType(int(Icon::Edit));
    edit.setToolTip(toolTip);
  }

  auto& scroller = out<KVScroller>("_horizScroller");
  const auto area = out<ui::ScrollView>("_seqScrollView").ref<ui::ScrollView>();
  area->setBackgroundColor(ground);
  area->setDrawsBackground(true);
  scroller.setOrientation(KVView::Horizontal);
  scroller.setDrawBorder(false);
  scroller.setMainColor(paletteColor("KaleiLightBlueClr"));
  scroller.setBackgroundColor(paletteColor("k3MnBg3"));
  scroller.setupForScrollView(area);
}

// What the panel shows ------------------------------------------------------------------------------------------------

void KCMonoNoteCtlr::setTimingEditMode(unsigned mode) {
  // The lane changes first; the labels are then made to fit it.
  timing_.show(mode);
  auto& row = out<KVSliderRow2>("_gateRow");
  row.drawGateLabels(mode == GateLane);
  // Lanes beyond DivideLane leave the label mode as it was.
  if (mode > DivideLane) return;
  // Step lengths read as divisions while the menu stands at item 0. Any other lane up to
  // DivideLane, and step lengths with another item chosen, read as numbers.
  const bool musical = mode == StepLengthLane && out<KVMenuButton>("_stepLengthModeMenu").selectedItemTag() == 0;
  row.setLabelMode(musical ? KVSliderRow2::Divisions : KVSliderRow2::Numeric);
}

void KCMonoNoteCtlr::setSeqSize(int columns) {
  // A size of 0 or less would leave rows without columns, so the old size stays.
  if (columns < 1) return;
  for (KVRow* row : rows()) row->setNumColsNumRows(columns, 1);
  auto& area = out<ui::ScrollView>("_seqScrollView");
  const auto& steps = area.documentView();
  // The width of a cell depends on the number of columns, so it is asked for with the new one: 32
  // columns of width 20 would make the steps 640 wide.
  steps->setFrameSize({columns * out<KVRow>("_gateRow").cellWidthForSeqOfSize(columns), steps->frame().h});
  area.scrollTo({0, 0});
  // Comes after the new size and position, which the scroller has to take over.
  out<KVScroller>("_horizScroller").updateForScrolledView();
  steps->setNeedsDisplay();
}

void KCMonoNoteCtlr::setupForDivMode(int mode) {
  // A view shows if its number is the current mode: mode 1 shows two views, the others one.
  static constexpr std::pair<const char*, int> kShownIn[] = {
      {"_clockDivMenu", 0}, {"_divNmrMenu", 1}, {"_divDnrMenu", 1}, {"_percentNumBox", 2}, {"_speedNumBox", 3}};
  // Any other mode would match no entry and hide all five views, so the last choice stays.
  if (mode < 0 || mode > 3) return;
  for (const auto& [outlet, itsMode] : kShownIn) out<KVView>(outlet).setHidden(itsMode != mode);
}

void KCMonoNoteCtlr::showRecordCursor() {
  // The cursor needs both: recording on, told by the sign, and recMode 0, which the sign calls
  // STEP. Either value may arrive last, so the RecMode and RecOn cases both end up here, after
  // storing theirs.
  const bool records = !out<KVLabel>("_recModeValueLbl").hidden();
  out<KVStepLabelRow>("_stepLabelRow").setShowCursor(records && runValues_.recMode == 0);
}

void KCMonoNoteCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  const int number = value.asInt();
  // Kept up to date for editRunMode(), which hands the whole set to the dialog.
  KCModRunModeCtlr::Values& run = runValues_;
  switch (id) {
    case RecMode:
      run.recMode = number;
      out<KVLabel>("_recModeValueLbl").setStringValue(number ? "RT" : "STEP");
      showRecordCursor();
      break;
    case RecOn:
      out<KVLabel>("_recModeValueLbl").setHidden(number != 1);
      showRecordCursor();
      break;
    case RunMode: {
      run.runMode = number;
      auto& sign = out<KVLabel>("_playModeValueLbl");
      sign.setHidden(number == 0);
      // An unknown mode shows the sign with the text it had before.
      if (const char* text = runModeLabel(number)) sign.setStringValue(text);
      break;
    }
    case RateMode:
      setupForDivMode(number);
      break;
    case SeqSize:
      setSeqSize(number);
      break;
    case TimingEditMode:
      setTimingEditMode(unsigned(number));
      break;
    case TimbreEditMode:
      setTimbreEditMode(unsigned(number));
      break;
    case StepLengthMode:
      // The gate row is shared by the timing lanes, so the label mode may change only while step
      // lengths are on show. For a later switch to that lane setTimingEditMode() reads the menu.
      if (timing_.shown() == StepLengthLane)
        out<KVSliderRow2>("_gateRow").setLabelMode(number ? KVSliderRow2::Numeric : KVSliderRow2::Divisions);
      break;
    case MidiTranspose:
      run.midiTranspose = number;
      break;
    case LoopMode:
      run.loopMode = number;
      break;
    case AutoReset:
      run.autoReset = number;
      break;
    case RecVelocity:
      run.recVelocity = number;
      break;
    case ModWheelAsGate:
      run.useMod = number;
      break;
    case PitchWheelForCursor:
      run.usePitch = number;
      break;
    case TriggerQuantize:
      run.triggerQuantize = number;
      break;
  }
  // Also for the ids handled above: the switch adds to what the base class does with a value and
  // doesn't replace it.
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

void KCMonoNoteCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == kGeneratorNames) {
    const auto* names = dynamic_cast<const quarlo_base::ArrayList*>(change.value.get());
    if (!names || !has("_genAlgMenuBtn")) return;
    // Tag 0 means the button isn't set up yet. The first list of names binds it to kGenerator and
    // colours it, since setupLook() has run by then; later lists just exchange the menu.
    if (tagOf("_genAlgMenuBtn") == 0) {
      setup(menu("_genAlgMenuBtn", property(kGenerator), nullptr));
      updateViewFromBinding(out<KVMenuButton>("_genAlgMenuBtn").ref<KVView>());
      out<KVMenuButton>("_genAlgMenuBtn").setBackgroundColor(bodyColor());
    }
    out<KVMenuButton>("_genAlgMenuBtn").setKVMenu(buildMenuFromAlgNames(*names));
    // Asked for once the new menu is in place, because the answer selects one of its items by tag.
    return getProperty(kGenerator);
  }
  if (change.propertyId == kGenerator && has("_genAlgMenuBtn")) {
    out<KVMenuButton>("_genAlgMenuBtn").selectItemWithTag(intOf(change.value));
    return;
  }
  ModuleEditor::propertyChanged(change);
}

void KCMonoNoteCtlr::animate(int blinkPhase) {
  auto& record = out<KVButton>("_recBtn");
  const bool plays = out<KVMultiButton>("_playStopMBtn").intValue() == 1;
  // While recording and playing the icon alternates with the phase: Record at 0, RedRecord at any
  // higher one. A negative phase changes nothing here. Once playing stops the icon goes back to
  // RedRecord, and the comparison keeps it from being set again on each call.
  if (blinkPhase >= 0 && record.intValue() && plays)
    record.setOnIconType(int(blinkPhase ? Icon::RedRecord : Icon::Record));
  else if (!plays && record.onIconType() != int(Icon::RedRecord))
    record.setOnIconType(int(Icon::RedRecord));
  ModuleEditor::animate(blinkPhase);
}

// The user ------------------------------------------------------------------------------------------------------------

void KCMonoNoteCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  for (const auto& action : kActionMenus)
    if (tag == action.tag) sendEvent(action.eventBase + unsigned(value));
  // The two buttons act on different values, the run mode dialog on 1 and the evolve settings on
  // 0.
  if (tag == EditPlayRecMode && value == 1) editRunMode();
  if (tag == EvolveEdit && value == 0) editEvolveSettings();
  ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

void KCMonoNoteCtlr::viewIsChanging(int tag, int, int, unsigned) {
  auto& numbers = out<KVStepLabelRow>("_stepLabelRow");
  // Keeps the start or end mark in view as it is moved, which matters when the sequence is wider
  // than the panel. Other tags match neither and scroll nothing.
  if (tag == numbers.endStepTag()) numbers.scrollToVisible(numbers.endStepRect());
  if (tag == numbers.startStepTag()) numbers.scrollToVisible(numbers.startStepRect());
}

void KCMonoNoteCtlr::editRunMode() {
  // Made at the first call and kept. The values are set each time, since runValues_ may have
  // changed since the last; tweakRunModeCtlr() runs after that, so its changes aren't overwritten.
  if (!runModeCtlr_) runModeCtlr_ = ui::make<KCModRunModeCtlr>(moduleName(), moduleEid(), this, refString());
  runModeCtlr_->setValues(runValues_);
  tweakRunModeCtlr(*runModeCtlr_);
  runModeCtlr_->runModal();
}

void KCMonoNoteCtlr::getMinMaxValuesForParamId(int id, int index, float& min, float& max) {
  // The limits are those the pitch row has at the moment. Without that row the base class answers
  // for StepValue as well.
  if (id == StepValue && has("_pitchRow")) {
    min = out<KVSliderRow2>("_pitchRow").minValue();
    max = out<KVSliderRow2>("_pitchRow").maxValue();
  } else if (id == StartStep || id == EndStep) {
    min = 0;
    // Steps count from 0, so 16 columns allow 0 to 15. The label row's columns follow SeqSize.
    max = float(out<KVRow>("_stepLabelRow").numCols() - 1);
  } else {
    ModuleEditor::getMinMaxValuesForParamId(id, index, min, max);
  }
}

bool KCMonoNoteCtlr::moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) {
  // Takes what follows the last point, in capitals: "song.mid" gives MID and is accepted,
  // "song.midi" isn't, and a path without a point gives an empty extension and is refused.
  const size_t point = path.rfind('.');
  std::string extension = point == std::string::npos ? "" : path.substr(point + 1);
  // toupper() is undefined for negative values other than EOF, which a plain char beyond ASCII can
  // be; hence the cast.
  for (char& c : extension) c = char(std::toupper(static_cast<unsigned char>(c)));
  return extension == "MID";
}
