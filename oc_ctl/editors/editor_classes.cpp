/*
 * Turns the name of an editor class into a new editor object. A constant table pairs names with
 * functions that construct the matching class, and makeEditor searches it and calls the function
 * it finds. The concrete editor types meet only in this table; callers get a pointer to their
 * common base, KCModuleCtlr. A class that has no row cannot be made by name, even if its header is
 * included above.
 */
#include "oc_ctl/editors/editor_classes.h"

#include <algorithm>
#include <string_view>

#include "oc_ctl/editors/audio/delay_editors.h"
#include "oc_ctl/editors/audio/effect_editors.h"
#include "oc_ctl/editors/audio/kc_wave_oscil_ctlr.h"
#include "oc_ctl/editors/audio/small_editors.h"
#include "oc_ctl/editors/audio/switch_editors.h"
#include "oc_ctl/editors/clock/kc_groove_clock_ctlr.h"
#include "oc_ctl/editors/cv/kc_dual_lfo_ctlr.h"
#include "oc_ctl/editors/cv/kc_envelope_ctlr.h"
#include "oc_ctl/editors/cv/kc_lfo_ctlr.h"
#include "oc_ctl/editors/cv/kc_param_mod_ctlr.h"
#include "oc_ctl/editors/cv/operator_editors.h"
#include "oc_ctl/editors/cv/pad_editors.h"
#include "oc_ctl/editors/cv/processor_editors.h"
#include "oc_ctl/editors/hosted/kc_cv_interface_au_ctlr.h"
#include "oc_ctl/editors/hosted/kc_dls_synth_ctlr.h"
#include "oc_ctl/editors/hosted/kc_generic_au_ctlr.h"
#include "oc_ctl/editors/hosted/kc_rewire_module_ctlr.h"
#include "oc_ctl/editors/hosted/panel/kc_custom_panel_ctlr.h"
#include "oc_ctl/editors/hosted/wrapped_effect_editors.h"
#include "oc_ctl/editors/io/kc_endpoint_ctlrs.h"
#include "oc_ctl/editors/io/kc_osc_in_ctlr.h"
#include "oc_ctl/editors/io/text_editors.h"
#include "oc_ctl/editors/kc_placeholder_ctlr.h"
#include "oc_ctl/editors/midi/generator_editors.h"
#include "oc_ctl/editors/midi/kc_button_box_ctlr.h"
#include "oc_ctl/editors/midi/kc_keyboard_ctlr.h"
#include "oc_ctl/editors/midi/kc_note_gen_ctlr.h"
#include "oc_ctl/editors/midi/processor_editors.h"
#include "oc_ctl/editors/midi/quantizer_editors.h"
#include "oc_ctl/editors/samplers/live/kc_sample_kit_ctlr.h"
#include "oc_ctl/editors/samplers/players/kc_audio_player_ctlr.h"
#include "oc_ctl/editors/samplers/players/kc_drum_kit_ctlr.h"
#include "oc_ctl/editors/samplers/players/small_sampler_editors.h"
#include "oc_ctl/editors/sequencers/chord/kc_chord_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/drum/kc_drum_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/gate/kc_gate_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/kc_control_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/kc_mono_note_ctlr.h"
#include "oc_ctl/editors/sequencers/matrix/kc_matrix_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/phrase/kc_phrase_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/poly/kc_grid_seq_ctlr.h"
#include "oc_ctl/editors/sequencers/poly/kc_poly_note_ctlr.h"
#include "oc_ctl/stack_io/kc_group_in_ctlr.h"
#include "oc_ctl/stack_io/kc_group_out_ctlr.h"

namespace {

// Makes the table row for one editor class. The lambda captures nothing, so it converts to the
// plain function pointer that EditorClass holds, and the whole row can be built at compile time.
// Editor has to offer a static kDecl and a constructor that takes these six arguments in this
// order.
template <class Editor>
constexpr EditorClass editor() {
  // The key comes from the class's own declaration, so there is no second spelling of it here.
  // Changing className there changes the name under which makeEditor finds the class.
  return {Editor::kDecl.className,
          [](std::string name, std::string title, std::string ref, entityId module, std::string nibFile,
             KCStackCtlr* stack) -> std::shared_ptr<KCModuleCtlr> {
            // The strings arrive by value and are moved on, so they are not copied again on the
            // way to the constructor. The stack is handed over as a plain pointer, and this
            // function takes no ownership of it.
            return ui::make<Editor>(std::move(name), std::move(title), std::move(ref), module, std::move(nibFile),
                                    stack);
          }};
}

// To add one: its table and interface file, and a line here.
constexpr EditorClass kEditors[] = {
    // MIDI and texts
    editor<KCCcGenCtlr>(),
    editor<KCNrpnGenCtlr>(),
    editor<KCPitchBenderCtlr>(),
    editor<KCProgChangeCtlr>(),
    editor<KCMidiToCtlCtlr>(),
    editor<KCKeyboardCtlr>(),
    editor<KCButtonBoxCtlr>(),
    editor<KCNoteProcessorCtlr>(),
    editor<KCNoteCloudCtlr>(),
    editor<KCNoteQuantizerCtlr>(),
    editor<KCProgQuantizerCtlr>(),
    editor<KCPelgScaleCtlr>(),
    editor<KCMidiFilterCtlr>(),
    editor<KCNoteFilterCtlr>(),
    editor<KCMidiSwitchCtlr>(),
    editor<KCCommentModCtlr>(),
    editor<KCStackInfoModCtlr>(),
    editor<KCCustomPanelCtlr>(),
    editor<KCReWireModuleCtlr>(),

    // Control signals
    editor<KCEnvelopeCtlr>(),
    editor<KCTripleXYCtlr>(),
    editor<KCFaderBoxCtlr>(),
    editor<KCParamModCtlr>(),
    editor<KCScaleOffsetCtlr>(),
    editor<KCSignalProcCtlr>(),
    editor<KCMixerScopeCtlr>(),
    editor<KCSampleHoldCtlr>(),
    editor<KCCvSwitchCtlr>(),
    editor<KCGateGenCtlr>(),
    editor<KCUnaryOpCtlr>(),
    editor<KCBinaryOpCtlr>(),
    editor<KCTernaryCondCtlr>(),
    editor<KCCvDelayCtlr>(),
    editor<KCClockOffsetCtlr>(),

    editor<KCPolyNoteCtlr>(),
    editor<KCGridSeqCtlr>(),
    editor<KCChordSeqCtlr>(),
    editor<KCDrumSeqCtlr>(),
    editor<KCMatrixSeqCtlr>(),
    editor<KCGateSeqCtlr>(),
    editor<KCPhraseSeqCtlr>(),
    editor<KCMonoNoteCtlr>(),
    editor<KCLfoCtlr>(),
    editor<KCControlSeqCtlr>(),
    editor<KCModulationSeqCtlr>(),
    editor<KCNoteGenCtlr>(),
    editor<KCDualLfoCtlr>(),
    editor<KCEnvFollowerCtlr>(),
    editor<KCDlsSynthCtlr>(),
    editor<KCCvInterfaceAuCtlr>(),
    editor<KCGenericAuCtlr>(),
    editor<KCCustomAuCtlr>(),
    editor<KCDynamicsAuCtlr>(),
    editor<KCPitchAuCtlr>(),
    editor<KCReverbAuCtlr>(),
    editor<KCSineOscCtlr>(),
    editor<KCAudioEnvelopeCtlr>(),
    editor<KCMidiInCtlr>(),
    editor<KCMidiOutCtlr>(),
    editor<KCAudioInCtlr>(),
    editor<KCAudioOutCtlr>(),
    editor<KCCvInCtlr>(),
    editor<KCCvOutCtlr>(),
    editor<KCOscInCtlr>(),
    editor<KCGrooveClockCtlr>(),
    editor<KCPlaceholderCtlr>(),
    editor<KCBlankCtlr>(),
    editor<KCGroupInCtlr>(),
    editor<KCGroupOutCtlr>(),
    // Sound
    editor<KCLpFilterCtlr>(),
    editor<KCMultiFilterCtlr>(),
    editor<KCRingModCtlr>(),
    editor<KCPanVolCtlr>(),
    editor<KCCvAmpCtlr>(),
    editor<KCAudioFeedbackCtlr>(),
    editor<KCMonoExtractCtlr>(),
    editor<KCCvToAudioCtlr>(),
    editor<KCAudioMixerCtlr>(),
    editor<KCAudioDelayCtlr>(),
    editor<KCPingPongCtlr>(),
    editor<KCSimpleDelayCtlr>(),
    editor<KCMidiDelayCtlr>(),
    editor<KCVarDelayCtlr>(),
    editor<KCAudioSwitchCtlr>(),
    editor<KCCvSwitch2Ctlr>(),
    editor<KCCvSwitchOutCtlr>(),
    editor<KCWaveOscilCtlr>(),
    editor<KCMultiSamplerCtlr>(),
    editor<KCSampleKitCtlr>(),
    editor<KCAudioPlayerCtlr>(),
    editor<KCAudioSamplerCtlr>(),
    editor<KCAudioRecorderCtlr>(),
    editor<KCDrumKitCtlr>(),
};

}  // namespace

// The span looks into the constant table, so it stays valid for the whole run and costs no copy.
// It lists the classes in the order of the rows, which carries no other meaning.
std::span<const EditorClass> editorClasses() { return kEditors; }

// Searches from the first row, so if two rows had the same name the later one would never be
// reached. The search only reads className; the other strings are taken over and end with the call
// when no row matches.
std::shared_ptr<KCModuleCtlr> makeEditor(const std::string& className, std::string moduleName, std::string title,
                                         std::string refString, entityId module, std::string nibFile,
                                         KCStackCtlr* stack) {
  // The projection wraps the stored name in a string_view so that the characters are compared and
  // not the addresses. The match is on the whole name and on case: KCCvSwitchCtlr does not find
  // KCCvSwitch2Ctlr, which has a row of its own.
  const auto found = std::ranges::find(kEditors, std::string_view(className),
                                       [](const EditorClass& editor) { return std::string_view(editor.name); });
  // Must come before found is used, since the end of the array is not a row. Callers have to be
  // ready for null when a name is unknown.
  if (found == std::end(kEditors)) return nullptr;
  // The function pointer was fixed when the row was made, so this call constructs the class named
  // in that row.
  return found->make(std::move(moduleName), std::move(title), std::move(refString), module, std::move(nibFile), stack);
}
