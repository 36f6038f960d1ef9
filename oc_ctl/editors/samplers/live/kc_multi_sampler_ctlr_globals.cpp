// What can stand in place of the zones' columns: one parameter of all zones as a row, and the key map.
#include "oc_ctl/editors/facets.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_multi_button.h"
#include "views/kv_slider_row2.h"
#include "views/palette.h"

using quarlo_module::SamplerIds;

namespace {

// Which of them a type has, and in which order, the module says: globalZoneParam.
struct GlobalParam {
  unsigned id;
  const char* title;
  float min, max;
  bool whole = false;
};
constexpr GlobalParam kGlobalParams[] = {
    {SamplerIds::kZoneVolume, "Volume", 0, 120},
    {SamplerIds::kZonePan, "Pan", -1, 1},
    {SamplerIds::kIntervalOffset, "Note", -12, 12, true},
    {SamplerIds::kOctaveOffset, "Octave", -4, 4, true},
    {SamplerIds::kDetune, "Detune", -100, 100},
    {SamplerIds::kSampleStart, "Sample Start", 0, 100},
    {SamplerIds::kLoopStart, "Loop Start", 0, 100},
    {SamplerIds::kLoopEnd, "Loop End", 0, 100},
    {SamplerIds::kSpeed, "Speed", 0.25f, 4},
    {SamplerIds::kCrossFade, "X-Fade", 0, 1},
    {SamplerIds::kFilterCutoff, "Cutoff", 10, 127},
    {SamplerIds::kFilterResonance, "Resonance", 0, 1},
    {SamplerIds::kFilterEnvAmount, "Env Amt", -60, 60},
    {SamplerIds::kEnv2Attack, "Attack", -40, 10},
    {SamplerIds::kEnv2HoldTime, "Hold", -40, 10},
    {SamplerIds::kEnv2Decay, "Decay", -40, 10},
    {SamplerIds::kEnv2Sustain, "Sustain", 0, 1},
    {SamplerIds::kEnv2Release, "Release", -40, 10},
    {SamplerIds::kEnv1Attack, "Attack", -40, 10},
    {SamplerIds::kEnv1HoldTime, "Hold", -40, 10},
    {SamplerIds::kEnv1Decay, "Decay", -40, 10},
    {SamplerIds::kEnv1Sustain, "Sustain", 0, 1},
    {SamplerIds::kEnv1Release, "Release", -40, 10},
    {SamplerIds::kVelocitySense, "Vel.Sens.", 0, 1},
    {SamplerIds::kLfoFrequency, "LFO Speed", 0.01f, 100},
    {SamplerIds::kModAmount1, "Mod Amt 1", -1, 1},
    {SamplerIds::kModAmount2, "Mod Amt 2", -1, 1},
};

const GlobalParam* globalParamWithId(unsigned id) {  // null: there is none
  const auto found = std::ranges::find(kGlobalParams, id, &GlobalParam::id);
  return found == std::end(kGlobalParams) ? nullptr : found;
}

constexpr Control kKeymapBoxes[] = {
    whole("kmMinNoteNumNumBox", SamplerIds::kMinNote, 0, 127).noteNames().allowNoteNames().body(),
    whole("kmMaxNoteNumNumBox", SamplerIds::kMaxNote, 0, 127).noteNames().allowNoteNames().body(),
    real("kmMinVelocityNumBox", SamplerIds::kMinVelocity, 0, 1).body(),
    real("kmMaxVelocityNumBox", SamplerIds::kMaxVelocity, 0, 1).body(),
};

}  // namespace

void KCMultiSamplerCtlr::setupGlobalsAndKeymap() {
  static constexpr Facet kBounds[] = {facet<&KVKeymap::setTagFor, KVKeymap::MinVel>(kMinVelocity),
                                      facet<&KVKeymap::setTagFor, KVKeymap::MaxVel>(kMaxVelocity),
                                      facet<&KVKeymap::setTagFor, KVKeymap::MinNoteNum>(kMinNote),
                                      facet<&KVKeymap::setTagFor, KVKeymap::MaxNoteNum>(kMaxNote)};
  static constexpr Control kControls[] = {
      multi("zonesGlobalsMBtn", kZonesOrGlobals, "Zones|GPrm|KMap").body().noUndo(),
      multi("globalParamTypesMBtn", kGlobalParamType, "Mix|Tune|Sample|Filter|Amp|Mod").body().noUndo(),
      multi("globalParamsMBtn", kGlobalParam, "").body().noUndo(),
      shows<quarlo_model::SliderRowSpec>("globalsRow", param(kZoneVolume, kEveryIndex)),
      shows<quarlo_model::KeymapViewSpec>("keymap", kBounds, kEveryIndex),
      label("kmZoneNameLbl", "Z1", Just::Left),
  };
  for (const auto& [file, outlet] : {std::pair("MSampGlobalsProto", "globalsBox"), {"MSampKeymapProto", "keymapBox"}}) {
    const auto piece = load(file).find(outlet);
    piece->setFrame(zoneListView().frame());
    piece->setResizeMask(zoneListView().resizeMask());
    piece->setHidden(true);
    bodyView()->addSubview(piece);
  }
  for (const Control& control : kControls) setup(control);
  for (const Control& control : kKeymapBoxes) setup(control);
  setupAction(push("kmPrevZoneBtn", {}, "Prev"), PrevZoneTag);
  setupAction(push("kmNextZoneBtn", {}, "Next"), NextZoneTag);

  auto& row = out<KVSliderRow2>("globalsRow");
  row.setRangeMode(KVSliderRow2::CustomRange);
  row.setDrawVertStripes(true);
  row.setMainColor(paletteColor("SelClr"));
  row.setLedOffColor(paletteColor("SelClr"));
  row.setBackgroundColor(paletteColor("SamplerBg2"));
  row.setBackground2Color(paletteColor("SamplerBg1"));
  row.setBorderColor(paletteColor("SamplerBg2"));
  setupGlobalParam();
}

void KCMultiSamplerCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
  if (isSampleKit()) return;
  if (id == kZonesOrGlobals) {
    showZonePanel(value.asInt() == ZoneList ? ZoneList : value.asInt() == Globals ? Globals : Keymap);
    if (ignoreTag && currZonePanel_ == Keymap) out<KVKeymap>("keymap").leaveInactiveZone();
  }
  if (id == kGlobalParamType || id == kGlobalParam) setupGlobalParam();
  if (index == currZoneIndex_) limitKeyRangeBoxes(*this, "km", unsigned(id), value.asFloat());
}

void KCMultiSamplerCtlr::showZonePanel(ZonePanel panel) {
  currZonePanel_ = panel;
  zoneListView().setHidden(panel != ZoneList);
  find("globalsBox")->setHidden(panel != Globals);
  find("keymapBox")->setHidden(panel != Keymap);
}

// The row -------------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::setupGlobalParam() {
  constexpr double kSegmentWidth = 64;
  const unsigned type = unsigned(knownValue(kGlobalParamType).asInt());
  auto& buttons = out<KVMultiButton>("globalParamsMBtn");
  buttons.removeAllItems();
  while (const GlobalParam* offered = globalParamWithId(globalZoneParam(type, unsigned(buttons.numItems()))))
    buttons.addItem(offered->title);
  buttons.setFrameSize({kSegmentWidth * buttons.numItems(), buttons.frame().h});
  buttons.setIntValue(knownValue(kGlobalParam).asInt());

  const GlobalParam* chosen = globalParamWithId(globalZoneParam(type, unsigned(knownValue(kGlobalParam).asInt())));
  if (!chosen) return;
  auto& row = out<KVSliderRow2>("globalsRow");
  row.setMinValueMaxValueQuantizeNeedsDisplay(chosen->min, chosen->max, chosen->whole, true);
  setBindingParam(row.tag(), chosen->id, kEveryIndex);
  showKnownValues(row.tag());
}

void KCMultiSamplerCtlr::updateGlobalsRow() {
  if (isSampleKit()) return;
  auto& row = out<KVSliderRow2>("globalsRow");
  row.setNumColsNumRows(std::max(numZones(), 1), 1);
  row.setEndStep(row.numCols() - 1);
  showKnownValues(row.tag());
}

// A row reports floats, and a zone would keep them as such.
void KCMultiSamplerCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  const auto* binding = dynamic_cast<const ParamBinding*>(bindingForTag(tag));
  const GlobalParam* global = binding ? globalParamWithId(binding->getParamId()) : nullptr;
  if (global && global->whole) return viewChangedIndexIntValueModFlags(tag, index, int(std::lround(value)), modFlags);
  KCModuleCtlr::viewChangedIndexFloatValueModFlags(tag, index, value, modFlags);
}

// The key map ---------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::keymapChanged() {
  if (const auto keymap = find("keymap")) keymap->setNeedsDisplay();
}

void KCMultiSamplerCtlr::showCurrentZoneInKeymap() {
  const KCZoneCtlr* zone = ctlrForZoneNum(currZoneIndex_);
  if (!zone || isSampleKit()) return;
  out<KVKeymap>("keymap").setCurrZone(currZoneIndex_, false);
  out<KVLabel>("kmZoneNameLbl").setStringValue(zone->name());
  for (const Control& box : kKeymapBoxes) {
    setBindingIndex(tagOf(box.outlet), currZoneIndex_);
    showKnownValues(tagOf(box.outlet));
  }
}
