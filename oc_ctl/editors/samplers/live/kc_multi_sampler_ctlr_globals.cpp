// What can stand in place of the zones' columns: one parameter of all zones as a row, and the key map.
#include "oc_ctl/editors/facets.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_multi_button.h"
#include "views/kv_slider_row2.h"
#include "views/palette.h"

using namespace quarlo_model;
using quarlo_module::SamplerIds;

namespace {

// Which of them a type has, and in which order, the module says: globalZoneParam.
struct GlobalParam {
  unsigned id;
  const char* title;
  float min = 1, max = 0;  // the wrong way round: as the module declares it
};
// An entry without numbers keeps min 1 above max 0, which tells setupGlobalParam to ask for the
// range; only the speed carries its own, 0.25 to 4. Titles may repeat, as "Attack" does, since
// entries are looked up by id.
constexpr GlobalParam kGlobalParams[] = {
    {SamplerIds::kZoneVolume, "Volume"},       {SamplerIds::kZonePan, "Pan"},
    {SamplerIds::kIntervalOffset, "Note"},     {SamplerIds::kOctaveOffset, "Octave"},
    {SamplerIds::kDetune, "Detune"},           {SamplerIds::kSampleStart, "Sample Start"},
    {SamplerIds::kLoopStart, "Loop Start"},    {SamplerIds::kLoopEnd, "Loop End"},
    {SamplerIds::kSpeed, "Speed", 0.25f, 4},   {SamplerIds::kCrossFade, "X-Fade"},
    {SamplerIds::kFilterCutoff, "Cutoff"},     {SamplerIds::kFilterResonance, "Resonance"},
    {SamplerIds::kFilterEnvAmount, "Env Amt"}, {SamplerIds::kEnv2Attack, "Attack"},
    {SamplerIds::kEnv2HoldTime, "Hold"},       {SamplerIds::kEnv2Decay, "Decay"},
    {SamplerIds::kEnv2Sustain, "Sustain"},     {SamplerIds::kEnv2Release, "Release"},
    {SamplerIds::kEnv1Attack, "Attack"},       {SamplerIds::kEnv1HoldTime, "Hold"},
    {SamplerIds::kEnv1Decay, "Decay"},         {SamplerIds::kEnv1Sustain, "Sustain"},
    {SamplerIds::kEnv1Release, "Release"},     {SamplerIds::kVelocitySense, "Vel.Sens."},
    {SamplerIds::kLfoFrequency, "LFO Speed"},  {SamplerIds::kModAmount1, "Mod Amt 1"},
    {SamplerIds::kModAmount2, "Mod Amt 2"},
};

// Gives a pointer into the constant table, so it stays valid. The null also ends the loop that
// fills the buttons in setupGlobalParam.
const GlobalParam* globalParamWithId(unsigned id) {  // null: there is none
  const auto found = std::ranges::find(kGlobalParams, id, &GlobalParam::id);
  return found == std::end(kGlobalParams) ? nullptr : found;
}

// Set up once without a zone; showCurrentZoneInKeymap then goes through the same table to point
// each box at the current zone.
constexpr Control kKeymapBoxes[] = {
    whole("kmMinNoteNumNumBox", SamplerIds::kMinNote).noteNames().allowNoteNames().body(),
    whole("kmMaxNoteNumNumBox", SamplerIds::kMaxNote).noteNames().allowNoteNames().body(),
    real("kmMinVelocityNumBox", SamplerIds::kMinVelocity).body(),
    real("kmMaxVelocityNumBox", SamplerIds::kMaxVelocity).body(),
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
  // Both pieces take the frame and resize mask of the zone list, so that the three panels share
  // one place. They start hidden, and showZonePanel brings one forward.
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
  // Comes last, as it needs the buttons and the row: it fills globalParamsMBtn, set up above with
  // no titles, and gives the row its range and parameter.
  setupGlobalParam();
}

// The base class goes first, because setupGlobalParam reads the choice back through knownValue and
// not from the value passed here. A sample kit stops after that, as it does in updateGlobalsRow
// and showCurrentZoneInKeymap.
void KCMultiSamplerCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
  if (isSampleKit()) return;
  if (id == kZonesOrGlobals) {
    // A number that is neither ZoneList nor Globals counts as Keymap, so one of the three panels
    // is shown whatever arrives.
    showZonePanel(value.asInt() == ZoneList ? ZoneList : value.asInt() == Globals ? Globals : Keymap);
    if (ignoreTag && currZonePanel_ == Keymap) out<KVKeymap>("keymap").leaveInactiveZone();
  }
  if (id == kGlobalParamType || id == kGlobalParam) setupGlobalParam();
  // The boxes show the current zone alone; a limit taken from another zone would restrict them
  // wrongly.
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
  // The type picks the list of parameters, and kGlobalParam is a position in that list, not a
  // parameter id. Both are read afresh here, so the method can run after a change of either.
  const unsigned type = unsigned(knownValue(kGlobalParamType).asInt());
  auto& buttons = out<KVMultiButton>("globalParamsMBtn");
  buttons.removeAllItems();
  // The number of titles added so far is the next position to ask for: after two titles, position
  // 2. The first id that is not in kGlobalParams ends the list, so a parameter the module offers
  // needs an entry there, or it and those behind it stay out.
  while (const GlobalParam* offered = globalParamWithId(globalZoneParam(type, unsigned(buttons.numItems()))))
    buttons.addItem(offered->title);
  buttons.setFrameSize({kSegmentWidth * buttons.numItems(), buttons.frame().h});
  buttons.setIntValue(knownValue(kGlobalParam).asInt());

  // Nothing is chosen when the known position lies beyond the list of this type, as can happen
  // after a change from a longer list to a shorter one. The row then keeps its former range and
  // binding.
  const GlobalParam* chosen = globalParamWithId(globalZoneParam(type, unsigned(knownValue(kGlobalParam).asInt())));
  const ParamMeta* meta = chosen ? paramMetaForParamId(int(chosen->id)) : nullptr;
  if (!meta) return;
  float min = chosen->min, max = chosen->max;
  // True for the default 1 and 0, so the module's range replaces them; 0.25 and 4 stay as they
  // are.
  if (min > max) getMinMaxValuesForParamId(int(chosen->id), 0, min, max);
  auto& row = out<KVSliderRow2>("globalsRow");
  row.setMinValueMaxValueQuantizeNeedsDisplay(min, max, meta->type == kIntParam, true);
  // The row must be bound to the new parameter before its values are shown, or it would show those
  // of the former one.
  setBindingParam(row.tag(), chosen->id, kEveryIndex);
  showKnownValues(row.tag());
}

void KCMultiSamplerCtlr::updateGlobalsRow() {
  if (isSampleKit()) return;
  auto& row = out<KVSliderRow2>("globalsRow");
  // One column for each zone, and one even when there are no zones yet. Steps count from 0, so
  // five zones give five columns and an end step of 4.
  row.setNumColsNumRows(std::max(numZones(), 1), 1);
  row.setEndStep(row.numCols() - 1);
  showKnownValues(row.tag());
}

// A row reports floats, and a zone would keep them as such.
void KCMultiSamplerCtlr::viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {
  // Null for a binding of another kind, which leaves the report to the base class unchanged.
  const auto* binding = dynamic_cast<const ParamBinding*>(bindingForTag(tag));
  const bool isGlobal = binding && globalParamWithId(binding->getParamId());
  const ParamMeta* meta = isGlobal ? paramMetaForParamId(int(binding->getParamId())) : nullptr;
  // Rounded and not cut off, so 2.6 becomes 3 and not 2. The integer then takes the path of
  // integer controls.
  if (meta && meta->type == kIntParam)
    return viewChangedIndexIntValueModFlags(tag, index, int(std::lround(value)), modFlags);
  KCModuleCtlr::viewChangedIndexFloatValueModFlags(tag, index, value, modFlags);
}

// The key map ---------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::keymapChanged() {
  // listsChanged comes here for a kit as well, so the view is looked up and passed over if there
  // is none.
  if (const auto keymap = find("keymap")) keymap->setNeedsDisplay();
}

void KCMultiSamplerCtlr::showCurrentZoneInKeymap() {
  const KCZoneCtlr* zone = ctlrForZoneNum(currZoneIndex_);
  // Before the first zone has come there is nothing to show, and the boxes keep their binding.
  if (!zone || isSampleKit()) return;
  out<KVKeymap>("keymap").setCurrZone(currZoneIndex_, false);
  out<KVLabel>("kmZoneNameLbl").setStringValue(zone->name());
  for (const Control& box : kKeymapBoxes) {
    // The index goes in first, as showKnownValues works by tag and would otherwise show the zone
    // the box was bound to before.
    setBindingIndex(tagOf(box.outlet), currZoneIndex_);
    showKnownValues(tagOf(box.outlet));
  }
}
