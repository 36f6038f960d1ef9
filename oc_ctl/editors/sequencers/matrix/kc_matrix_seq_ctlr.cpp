/*
 * Sets up the matrix panel from a table of controls and one row of cells that is twelve high. The
 * shared note-sequencer set-up runs first, since the matrix takes its number of columns from the
 * step labels; the colours come last, when all rows are listed. Base-note boxes and row labels
 * take turns, and the panel starts with the boxes.
 */
#include "oc_ctl/editors/sequencers/matrix/kc_matrix_seq_ctlr.h"

#include "model/modules/sequencers/matrix/matrix_seq.h"
#include "views/kv_multi_button.h"
#include "views/kv_view_manager.h"

using namespace sequencer;

namespace {

// An outlet with # stands for one control per matrix row, numbered from 1: _mute1Btn, _mute2Btn
// and so on up to MatrixSeq::kRows.
constexpr Control kMatrixControls[] = {
    push("_zeroAllPitchBtn", event(kSeqZeroPitches)).step("Clear").tip("Clear all cells"),
    push("_zeroAllGateBtn", event(kSeqZeroGates), "Zero All").step(),
    push("_normAllVelocityBtn", event(kSeqNormalizeTimbre), "Norm Vel").step(),
    toggle("_inverseBtn", MatrixSeq::kInverse, "inverse"),
    toggle("_retrogradeBtn", MatrixSeq::kRetrograde, "retrograde"),
    label("_selLbl", "Sel.", Just::Left),
    label("_keyLbl", "Key"),
    menu("_keyMenu", kNsBasePitchNoteID, "pitchBase"),
    menu("_quantizeMenu", kMnQuantizeModeID, "Quant"),
    label("_octaveLbl", "Octave"),
    multi("_baseOctaveMBtn", kNsBasePitchOctaveID, "+4|+3|+2|+1|0|-1|-2|-3|-4"),
    toggle("_muteBtn", kNsMainMuteID, "Mute"),
    label("_midiChannelLbl", "MIDI Channel"),
    menu("_midiChannelMenu", kMnMidiChannelID, "1to16"),
    label("_legatoModeLbl", "Legato"),
    menu("_legatoModeMenu", kMnLegatoModeID, "onOff"),
    label("_labelModelLbl", "Row Labels"),
    multi("_labelModeMBtn", property(MatrixSeq::kRowLabelMode), "Note Names|User Labels"),
    label("_midiTransLbl", "MIDI Transpose:"),
    menu("_arpModeMenu", kSeqMidiTransposeID, "midiArpMode"),
    toggle("_mute#Btn", MatrixSeq::kRowMute, "M").times(MatrixSeq::kRows),
    whole("_baseNote#NumBox", kNsBaseNoteNumID, 1, 127).noteNames().allowNoteNames().times(MatrixSeq::kRows),
    label("_row#Label", "lbl", Just::Left).editable().times(MatrixSeq::kRows),
};

}  // namespace

void KCMatrixSeqCtlr::createBindings() {
  setupNoteSequencer(kStepLanes, std::size(kStepLanes));
  auto& octaves = out<KVMultiButton>("_baseOctaveMBtn");
  // Orientation and order are set before setupControls() hands over the captions, which run from
  // +4 down to -4.
  octaves.setOrientation(KVView::Vertical);
  octaves.setOrdering(KVMultiButton::FromLast);
  setupControls({kCommandControls, kMatrixControls});
  setupFlat("_baseOctaveMBtn", slateLook().ground).setFontAttrs(KVViewManager::instance().getFontAttrs("SuperGray8"));
  // Gives the matrix its full height before it is bound. Later changes of size keep that height,
  // as setSeqSize() passes numRows() back.
  out<KVRow>("_pitchMatrixRow").setNumColsNumRows(numSteps(), MatrixSeq::kRows);
  setupRow("_pitchMatrixRow", kPnPitchBitmap1ID, RowSpec::newSpec(mm()), {skips(), start(), end(), now(), stripes()});
  // Runs after setupControls(), so that the flat look is the one that stays.
  for (int row = 1; row <= MatrixSeq::kRows; ++row)
    for (const std::string& outlet :
         {"_mute" + std::to_string(row) + "Btn", "_baseNote" + std::to_string(row) + "NumBox"})
      setupFlat(outlet.c_str(), slateLook().ground);
  setupLook(slateLook());
  showBaseNoteBoxes();
}

// Both views of a row are switched together, so one of them is always hidden and the other shown.
void KCMatrixSeqCtlr::setBaseNoteBoxesShown(bool shown) {
  for (int row = 1; row <= MatrixSeq::kRows; ++row) {
    out<KVView>("_baseNote" + std::to_string(row) + "NumBox").setHidden(!shown);
    out<KVView>("_row" + std::to_string(row) + "Label").setHidden(shown);
  }
}
