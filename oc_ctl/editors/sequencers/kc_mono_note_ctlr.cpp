#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"

#include <algorithm>

#include "model/rack/module/param_meta.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/module_ids.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/view_images.h"

using namespace mono_note;
using namespace quarlo_event;
using namespace sequencer;
using quarlo_model::RowSpec;
using quarlo_model::SliderRowSpec;

namespace {

constexpr int kEvolveEdit = -107;  // a tag

std::string tabsOf(std::span<const Lane> lanes) {
  std::string tabs;
  for (const Lane& lane : lanes) tabs += (tabs.empty() ? "" : "|") + std::string(lane.tab);
  return tabs;
}

}  // namespace

// Set-up --------------------------------------------------------------------------------------------------------------

void KCMonoNoteCtlr::createBindings() {
  setupControls(kRateControls);
  setupRows();
  setupControls(mono_note::kControls);
  const std::span<const Lane> timbres(kTimbreLanes, std::size(kTimbreLanes) - !supportsPitchGlide());
  const std::string timingTabs = tabsOf(kTimingLanes), timbreTabs = tabsOf(timbres);
  for (const Control& tabs : {multi("_gateTabsMBtn", kNsTimingEditModeID, timingTabs.c_str()),
                              multi("_velTabsMBtn", kNsTimbreEditModeID, timbreTabs.c_str())}) {
    out<KVMultiButton>(tabs.outlet).setOrientation(KVView::Vertical);
    setup(tabs);
  }
  const auto inputModes = std::make_shared<KVMenu>(0, ui::Size{45, 16});
  for (const char* title : {"Off", "RT Rec", "ST Rec", "Trans", "Thru"})
    inputModes->addItemWithTitle(title, inputModes->numItems());
  out<KVMenuButton>("_inModeMenu").setKVMenu(inputModes);
  setupLook();
  getProperty(kPropGeneratorSupportedAlgs);
  getProperty(kPropAutoEvolveEnabled);
}

void KCMonoNoteCtlr::setupRows() {
  setupRow("_stepLabelRow", kSeqStepValueID, SliderRowSpec::newSpec(mm()), {skips(), start(), end(), now(), cursor()});
  if (has("_pitchRow"))
    setupRow("_pitchRow", kSeqStepValueID, SliderRowSpec::newSpec(mm()),
             {skips(), start(), end(), now(), range(), labels(),
              rowValue<&KVSliderRow2::setBaseNoteNumTag>(kNsBaseNoteNumID), stripes()});
  timing_.create(*this, out<KVSliderRow2>("_gateRow").ref<KVSliderRow2>(), kTimingLanes);
  setupRowValues(out<KVRow>("_gateRow"), timing_.spec(), {skips(), start(), end(), now(), stripes()});
  timbre_.create(*this, out<KVSliderRow2>("_controlRow").ref<KVSliderRow2>(), kTimbreLanes);
  setupRowValues(out<KVRow>("_controlRow"), timbre_.spec(), {skips(), start(), end(), now(), stripes()});
  setupRow("_skipRow", kSeqStepSkipValueID, RowSpec::newSpec(mm()), {start(), end()});
  setupRow("_muteRow", kNsMuteStepID, RowSpec::newSpec(mm()), {start(), end()});
  setupRow("_selRow", kSeqStepSelectID, RowSpec::newSpec(mm()), {start(), end()});
  setTimingEditMode(kEditGates);
}

void KCMonoNoteCtlr::setupLook() {
  const ui::Color ground = paletteColor("k3MnBg1");
  setupSteps({.ground = ground,
              .row = ground,
              .row2 = paletteColor("k3MnBg3"),
              .border = paletteColor("k3MnBorder"),
              .value = paletteColor("k3MnFg1"),
              .detail1 = paletteColor("k3MnDet1"),
              .detail2 = paletteColor("k3MnDet2")});
  for (const char* outlet : {"_gateTabsMBtn", "_velTabsMBtn"}) {
    KVView& tabs = setupFlat(outlet, ground);
    tabs.setTextColor(paletteColor("Gray7Clr"));
    tabs.setFontAttrs(KVViewManager::instance().getFontAttrs("SuperGray8"));
  }
  const std::pair<const char*, int> pictures[] = {{"_invertBtn", imageNamed("InvertSymbol")},
                                                  {"_zeroAllPitchBtn", imageNamed("NullSymbol")}};
  for (const auto& [outlet, image] : pictures) {
    setupFlat(outlet, bodyColor());
    out<KVButton>(outlet).setOnImageId(image);
    out<KVButton>(outlet).setOffImageId(image);
  }
  setupEditButton("_evolveEditBtn", kEvolveEdit, "Choose how the sequence evolves");
}

// What the panel shows ------------------------------------------------------------------------------------------------

void KCMonoNoteCtlr::setTimingEditMode(unsigned mode) {
  timing_.show(mode);
  auto& row = out<KVSliderRow2>("_gateRow");
  row.drawGateLabels(mode == kEditGates);
  if (mode > kEditDivides) return;
  const bool musical = mode == kEditStepLengths && out<KVMenuButton>("_stepLengthModeMenu").selectedItemTag() == 0;
  row.setLabelMode(musical ? KVSliderRow2::Divisions : KVSliderRow2::Numeric);
}

void KCMonoNoteCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  const int number = value.asInt();
  if (id == kNsTimingEditModeID) setTimingEditMode(unsigned(number));
  if (id == kNsTimbreEditModeID) setTimbreEditMode(unsigned(number));
  if (id == kNsStepLengthModeID && timing_.shown() == kEditStepLengths)
    out<KVSliderRow2>("_gateRow").setLabelMode(number ? KVSliderRow2::Numeric : KVSliderRow2::Divisions);
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

void KCMonoNoteCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == kPropGeneratorSupportedAlgs) {
    const auto* names = dynamic_cast<const quarlo_base::ArrayList*>(change.value.get());
    if (!names || !has("_genAlgMenuBtn")) return;
    if (tagOf("_genAlgMenuBtn") == 0) {
      setup(menu("_genAlgMenuBtn", property(kPropGeneratorAlgIndex), nullptr));
      updateViewFromBinding(out<KVMenuButton>("_genAlgMenuBtn").ref<KVView>());
      out<KVMenuButton>("_genAlgMenuBtn").setBackgroundColor(bodyColor());
    }
    out<KVMenuButton>("_genAlgMenuBtn").setKVMenu(buildMenuFromAlgNames(*names));
    return getProperty(kPropGeneratorAlgIndex);
  }
  if (change.propertyId == kPropGeneratorAlgIndex && has("_genAlgMenuBtn")) {
    out<KVMenuButton>("_genAlgMenuBtn").selectItemWithTag(intOf(change.value));
    return;
  }
  ModuleEditor::propertyChanged(change);
}

void KCMonoNoteCtlr::animate(int blinkPhase) {
  auto& record = out<KVButton>("_recBtn");
  const bool plays = out<KVMultiButton>("_playStopMBtn").intValue() == 1;
  if (blinkPhase >= 0 && record.intValue() && plays)
    record.setOnIconType(blinkPhase ? Icon::RedRecord : Icon::Record);
  else if (!plays && record.onIconType() != Icon::RedRecord)
    record.setOnIconType(Icon::RedRecord);
  ModuleEditor::animate(blinkPhase);
}

// The user ------------------------------------------------------------------------------------------------------------

void KCMonoNoteCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag == kEvolveEdit && value == 0) editEvolveSettings();
  ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

int KCMonoNoteCtlr::numIndexedItemsToDisplayForParamMeta(const quarlo_model::ParamMeta& meta) const {
  constexpr unsigned kLanes[] = {kSeqStepValueID,  kSeqStepSkipValueID,
                                 kSeqStepSelectID, kMnAftertouchID,
                                 kNsRandomJumpID,  kMnCc1ID,
                                 kMnCc2ID,         kMnCc3ID,
                                 kNsVelocityID,    kNsStepLenID,
                                 kNsDivideID,      kNsStepRepeatID,
                                 kNsMuteStepID,    kNsGrooveID,
                                 kMnPitchGlideID,  kNsProbabilityID};
  return std::ranges::find(kLanes, meta.paramId) == std::end(kLanes)
             ? ModuleEditor::numIndexedItemsToDisplayForParamMeta(meta)
             : numSteps();
}

bool KCMonoNoteCtlr::moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) {
  const size_t point = path.rfind('.');
  std::string extension = point == std::string::npos ? "" : path.substr(point + 1);
  for (char& c : extension) c = char(std::toupper(static_cast<unsigned char>(c)));
  return extension == "MID";
}
