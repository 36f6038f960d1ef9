/*
 * Builds the mono-note sequencer's panel in two stages. setupMonoNote does the part that relatives
 * can share, with their own timing lanes; createBindings then adds the pitch row, the glide
 * controls and the colours.
 */
#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"

#include "oc_ctl/editors/sequencers/mono_note_controls.h"
#include "views/kv_menu_button.h"
#include "views/palette.h"

using namespace mono_note;

void KCMonoNoteCtlr::setupMonoNote(std::span<const Lane> timingLanes) {
  // The number of tabs comes from the standard table, so a table passed in must have at least as
  // many lanes; extra ones get no tab.
  setupNoteSequencer(timingLanes, kTimingLanes.size());
  setupControls({mono_note::kControls});
  setupLaneRow(timbre_, "_controlRow", kTimbreLanes);
  // Without pitch glide the subtraction takes off 1, and the last lane loses its tab, so the glide
  // lane must stay last in the table.
  setupTabs("_velTabsMBtn", kNsTimbreEditModeID, {kTimbreLanes, std::size(kTimbreLanes) - !supportsPitchGlide()});
  out<KVMenuButton>("_inModeMenu").setKVMenu(midiInModeMenu());
  out<KVView>("_rndBtn").setMainColor(ui::Color{1, 0, 0});
}

void KCMonoNoteCtlr::createBindings() {
  setupMonoNote(kTimingLanes);
  setupControls({kPitchRowControls, kGlideControls});
  setupRow("_pitchRow", kSeqStepValueID, quarlo_model::SliderRowSpec::newSpec(mm()),
           {skips(), start(), end(), now(), range(), labels(),
            rowValue<&KVSliderRow2::setBaseNoteNumTag>(kNsBaseNoteNumID), stripes()});
  setupLook({.ground = paletteColor("k3MnBg1"),
             .row = paletteColor("k3MnBg1"),
             .row2 = paletteColor("k3MnBg3"),
             .border = paletteColor("k3MnBorder"),
             .value = paletteColor("k3MnFg1"),
             .detail1 = paletteColor("k3MnDet1"),
             .detail2 = paletteColor("k3MnDet2")});
}

void KCMonoNoteCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  if (id == kNsTimbreEditModeID) setTimbreEditMode(unsigned(value.asInt()));
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}
