/*
 * Looks up which modules and hosted units may fill a placeholder, in static tables, so the
 * returned reference stays valid for the whole run.
 */
#include "model/rack/stack_io/placeholder.h"

namespace quarlo_module {

const HintSlot& hintSlot(uint32_t placeholderType) {
  using Texts = const std::string_view[];
  static constexpr Texts kSequencers = {"Qz05_MonoNote", "Qz05_PolyNote",  "Qz05_DrumSeq",
                                        "Qz05_ChordSeq", "Qz05_MatrixSeq", "Qz05_MatrixArp"};
  static constexpr Texts kInstruments = {"Qz05_AudioPlayer", "Qz05_DrumKit", "Qz05_LiveSampler", "Qz05_SampleKit",
                                         "Qz05_DlsSynth"};
  static constexpr Texts kEffects = {
      "Qz05_RingMod",          "Qz05_PanVol",   "Qz05_MultiFilter",       "Qz05_AudioMixer",
      "Qz05_AudioDelay",       "Qz05_PingPong", "Qz05_Cu_aufx_mrev_appl", "Qz05_Cu_aufx_tmpt_appl",
      "Qz05_Cu_aufx_dcmp_appl"};
  static constexpr Texts kInstrumentUnits = {"aumu_"}, kEffectUnits = {"aufx_", "aumf_"};
  static constexpr HintSlot kSlots[] = {
      {}, {kSequencers, {}}, {kInstruments, kInstrumentUnits}, {kEffects, kEffectUnits}};
  // Types 0 to 3 index the table directly. A higher one, say 7, falls back to entry 0, whose empty
  // lists make takes() refuse whatever it is asked.
  return kSlots[placeholderType <= kEffectSlot ? placeholderType : 0];  // a file may name any
}

}  // namespace quarlo_module
