// The module library as the musician sees it. A new module type gets a row here with kindOf<Type>, and with that
// is in the browser, in files and in templates.
#include "model/library/module_library.h"
#include "model/library/prototype_settings.h"
#include "model/modules/audio/audio_envelope.h"
#include "model/modules/audio/audio_mixer.h"
#include "model/modules/audio/cv_to_audio.h"
#include "model/modules/audio/effects/audio_feedback.h"
#include "model/modules/audio/effects/filters.h"
#include "model/modules/audio/effects/levels.h"
#include "model/modules/audio/effects/mono_extract.h"
#include "model/modules/audio/effects/plain_delays.h"
#include "model/modules/audio/effects/ring_mod.h"
#include "model/modules/audio/effects/synced_delays.h"
#include "model/modules/audio/env_follower.h"
#include "model/modules/audio/oscillator/wave_oscil.h"
#include "model/modules/audio/sine_osc.h"
#include "model/modules/audio/switches/audio_switch.h"
#include "model/modules/audio/switches/cv_switches.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/cv/dual_lfo.h"
#include "model/modules/cv/processors/cv_switch.h"
#include "model/modules/cv/processors/mixer_scope.h"
#include "model/modules/cv/processors/operators.h"
#include "model/modules/cv/processors/param_mod.h"
#include "model/modules/cv/processors/sample_hold.h"
#include "model/modules/cv/processors/signal_shapers.h"
#include "model/modules/cv/processors/time_shifters.h"
#include "model/modules/cv/sources/envelope.h"
#include "model/modules/cv/sources/fader_box.h"
#include "model/modules/cv/sources/triple_xy.h"
#include "model/modules/hosted/panel/custom_panel.h"
#include "model/modules/hosted/wrapped_effects.h"
#include "model/modules/io/audio_endpoints.h"
#include "model/modules/io/cv_endpoints.h"
#include "model/modules/io/midi_endpoints.h"
#include "model/modules/io/osc_in.h"
#include "model/modules/io/text_modules.h"
#include "model/modules/midi/button_box.h"
#include "model/modules/midi/controller_gens.h"
#include "model/modules/midi/inserts/midi_filters.h"
#include "model/modules/midi/inserts/note_processor.h"
#include "model/modules/midi/inserts/quantizers.h"
#include "model/modules/midi/keyboard.h"
#include "model/modules/midi/midi_switch.h"
#include "model/modules/midi/midi_to_ctl.h"
#include "model/modules/midi/note_gen.h"
#include "model/modules/midi/prog_change.h"
#include "model/modules/samplers/live/sample_kit.h"
#include "model/modules/samplers/players/audio_player.h"
#include "model/modules/samplers/players/audio_sampler.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/modules/sequencers/chord/chord_seq.h"
#include "model/modules/sequencers/control_seq.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/gate/gate_seq.h"
#include "model/modules/sequencers/matrix/matrix_seq.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/phrase/phrase_seq.h"
#include "model/modules/sequencers/poly/grid_seq.h"
#include "model/modules/sequencers/poly/poly_note.h"
#include "model/rack/stack_io/kau_group_in.h"
#include "model/rack/stack_io/kau_group_out.h"
#include "model/rack/stack_io/placeholder.h"

namespace quarlo_model {

using namespace quarlo_module;

namespace {

// MatrixSeq and MatrixArpeggiator are one C++ type under two ref strings. The ref string alone
// tells them apart: describe() makes a description for each, and the tables in
// prototype_settings.cpp give Qz05_MatrixArp other start values, such as end step 11. PhraseSeq
// has no flags but names a setting, so its type is described in any case, while its prototype is
// made only when "EnablePhraseSeq" is on.
constexpr LibraryEntry kNoteSequencers[] = {
    {"MonoNote", "Qz05_MonoNote", &kindOf<MonoNote>},
    {"PolyNote", "Qz05_PolyNote", &kindOf<PolyNote>},
    {"GridSeq", "Qz05_GridSeq", &kindOf<GridSeq>},
    {"ChordSeq", "Qz05_ChordSeq", &kindOf<ChordSeq>},
    {"DrumSeq", "Qz05_DrumSeq", &kindOf<DrumSeq>},
    {"MatrixSeq", "Qz05_MatrixSeq", &kindOf<MatrixSeq>},
    {"MatrixArpeggiator", "Qz05_MatrixArp", &kindOf<MatrixSeq>},
    {"PhraseSeq", "Qz05_PhraseSeq", &kindOf<PhraseSeq>, 0, "EnablePhraseSeq"},
};

// Four of these five rows make a ControlSeq. LibraryEntry is spelled out where adjustedBy()
// follows, as a bare braced list has no member to call; the call returns a changed copy, which
// keeps the table constexpr. The adjust functions of the interval and velocity rows set the kind
// of the output port, while the matching ControlSeq::kOutputType value comes from kSettings, so
// the two have to be changed together. The plain ControlSeq row is in no folder, yet newModule()
// can still make one.
constexpr LibraryEntry kCvSequencers[] = {
    LibraryEntry{"IntervalSeq", "Qz05_PtchSeq", &kindOf<ControlSeq>}.adjustedBy(describeIntervalSeq),
    {"GateSeq", "Qz05_GateSeq", &kindOf<GateSeq>},
    LibraryEntry{"VelocitySeq", "Qz05_VelSeq", &kindOf<ControlSeq>}.adjustedBy(describeVelocitySeq),
    {"ControlSeq", "Qz05_CtlSeq", &kindOf<ControlSeq>, kHiddenEntry},
    LibraryEntry{"ModulationSeq", "Qz05_ModSeq", &kindOf<ControlSeq>}.adjustedBy(describeModulationSeq),
};

// LFO and Dual LFO both make a DualLfo; describeLfo() cuts the description of the first down to
// one item for each parameter and one visible output. The folder follows from the array a row
// stands in, not from the directory of its header: ButtonBox comes from the midi directory and is
// offered here.
constexpr LibraryEntry kCvGenerators[] = {
    LibraryEntry{"LFO", "Qz05_Lfo", &kindOf<DualLfo>}.adjustedBy(describeLfo),
    {"Dual LFO", "Qz05_DualLfo", &kindOf<DualLfo>},
    {"Envelope", "Qz05_Envelope", &kindOf<Envelope>},
    {"Triple XY", "Qz05_TripleXY", &kindOf<TripleXY>},
    {"FaderBox", "Qz05_FaderBox", &kindOf<FaderBox>},
    {"ButtonBox", "Qz05_ButtonBox", &kindOf<ButtonBox>},
    {"GrooveClock", "Qz05_GrvClk", &kindOf<GrooveClock>},
};

// A number after the type goes to createModuleMeta(), so kindOf<CvSwitch2, 2> and
// kindOf<CvSwitch2, 8> are two constants with different addresses, and each needs its own ref
// string. The StackIn and StackMix rows come in pairs with the same ref string: a file that names
// Qz05_GroupIn gets GroupIn in the program and KAuGroupIn in a plug-in. The flags of a pair must
// exclude each other, since the prototype map has one place for a ref string and the later row
// would replace the earlier one.
constexpr LibraryEntry kCvProcessors[] = {
    {"ParamMod", "Qz05_ParamMod", &kindOf<ParamMod>},
    {"Scale & Offset", "Qz05_ScaleOffset", &kindOf<ScaleOffset>},
    {"CV Mixer & Scope", "Qz05_MixerScope", &kindOf<MixerScope>},
    {"SignalProc", "Qz05_SigProc", &kindOf<SignalProc>},
    {"S&H Shift Register", "Qz05_SampleHold", &kindOf<SampleHold>},
    {"CV Switch 2x1", "Qz05_CvSwitch2", &kindOf<CvSwitch2, 2>},
    {"CV Switch 4x1", "Qz05_CvSwitch", &kindOf<CvSwitch>},
    {"CV Switch 8x1", "Qz05_CvSwitch8", &kindOf<CvSwitch2, 8>},
    {"CV Switch 1x2", "Qz05_CvSwitchOut2", &kindOf<CvSwitchOut, 2>},
    {"CV Switch 1x4", "Qz05_CvSwitchOut4", &kindOf<CvSwitchOut, 4>},
    {"CV Switch 1x8", "Qz05_CvSwitchOut8", &kindOf<CvSwitchOut, 8>},
    {"Gate Generator", "Qz05_GateGen", &kindOf<GateGen>},
    {"Unary Op", "Qz05_UnaryOp", &kindOf<UnaryOp>},
    {"Binary Op", "Qz05_BinaryOp", &kindOf<BinaryOp>},
    {"Ternary Conditional", "Qz05_TernaryCond", &kindOf<TernaryCond>},
    {"CV Delay", "Qz05_CvDelay", &kindOf<CvDelay>},
    {"Clock Offset", "Qz05_ClockOffset", &kindOf<ClockOffset>},
    {"CV To Audio", "Qz05_CvToAudio", &kindOf<CvToAudio>},
    {"StackIn", "Qz05_GroupIn", &kindOf<GroupIn>, kHiddenEntry | kOnlyProgram},
    {"StackIn", "Qz05_GroupIn", &kindOf<KAuGroupIn>, kHiddenEntry | kOnlyPlugin},
    {"StackMix", "Qz05_GroupOut", &kindOf<GroupOut>, kHiddenEntry | kOnlyProgram},
    {"StackMix", "Qz05_GroupOut", &kindOf<KAuGroupOut>, kHiddenEntry | kOnlyPlugin},
    {"Placeholder", "Qz05_Placeholder", &kindOf<Placeholder>, kHiddenEntry},
};

// Two rows share a line here, and the browser's order is left to right, then down: NoteGen, CC
// Gen, NRPN Gen, PitchBender and so on. With neither flags nor settings, these rows get a
// prototype in the program and in a plug-in alike.
constexpr LibraryEntry kMidiGenerators[] = {
    {"NoteGen", "Qz05_NoteGen", &kindOf<NoteGen>},          {"CC Gen", "Qz05_CcGen", &kindOf<CcGen>},
    {"NRPN Gen", "Qz05_NrpnGen", &kindOf<NrpnGen>},         {"PitchBender", "Qz05_PitchBender", &kindOf<PitchBender>},
    {"ProgChange", "Qz05_ProgChange", &kindOf<ProgChange>}, {"Keyboard", "Qz05_Keyboard", &kindOf<Keyboard>},
};

// The name shown and the ref string are independent: "Custom Scale" is Qz05_ProgQuantizer in
// files. A name can be reworded without touching saved projects, but a changed ref string would
// leave the type in them unknown to the library. NoteCloud gets a prototype like its neighbours
// and is only kept out of the folder.
constexpr LibraryEntry kMidiProcessors[] = {
    {"NoteProcessor", "Qz05_NoteProcessor", &kindOf<NoteProcessor>},
    {"NoteQuantizer", "Qz05_NoteQuantizer", &kindOf<NoteQuantizer>},
    {"Custom Scale", "Qz05_ProgQuantizer", &kindOf<ProgQuantizer>},
    {"Pelgram Scale Quantizer", "Qz05_PelgScale", &kindOf<PelgScale>},
    {"MIDI Filter", "Qz05_MidiFilter", &kindOf<MidiFilter>},
    {"Note Filter", "Qz05_NoteFilter", &kindOf<NoteFilter>},
    {"MIDI Switch", "Qz05_MidiSwitch", &kindOf<MidiSwitch>},
    {"MIDI To CV", "Qz05_MidiToCtl", &kindOf<MidiToCtl>},
    {"NoteCloud", "Qz05_NoteCloud", &kindOf<NoteCloud>, kHiddenEntry},
};

// The ref string is a key and need not match the type's name: Qz05_LiveSampler is made by
// MultiSampler. Oscillator has a prototype only with "EnableAudioPlugs2" switched on. In the
// "Advanced" tree the folder of these rows also takes the ReWire devices, after the last row.
constexpr LibraryEntry kAudioSynths[] = {
    {"V E L M O R A", "Qz05_LiveSampler", &kindOf<MultiSampler>},
    {"SampleKit", "Qz05_SampleKit", &kindOf<SampleKit>},
    {"Sample Synth", "Qz05_AudioPlayer", &kindOf<AudioPlayer>},
    {"Oscillator", "Qz05_WaveOscil", &kindOf<WaveOscil>, 0, "EnableAudioPlugs2"},
    {"Drum Kit", "Qz05_DrumKit", &kindOf<DrumKit>},
    {"Audio Sample", "Qz05_AudioSampler", &kindOf<AudioSampler>, kHiddenEntry},
    {"Audio Recorder", "Qz05_AudioRecorder", &kindOf<AudioRecorder>, kHiddenEntry},
};

// Names may repeat, ref strings may not: two hidden rows are called "Simple Audio Delay" and stay
// apart as Qz05_SimpleDelay and Qz05_MidiDelay. One setting can govern several rows, as
// "EnableExtras" does for Lp Filter and Sine Osc. A hosted unit whose ref string equals that of a
// prototype made from these rows is passed over by readHostedUnits(), provided that readLibrary()
// ran before.
constexpr LibraryEntry kAudioProcessors[] = {
    {"Mono Extraction", "Qz05_MonoEx", &kindOf<MonoExtract>},
    {"Audio Feedback Assist", "Qz05_AudioFbk", &kindOf<AudioFeedback>},
    {"Envelope Follower", "Qz05_EnvFollower", &kindOf<EnvFollower>},
    {"Pan & Volume", "Qz05_PanVol", &kindOf<PanVol>},
    {"MultiMode Filter", "Qz05_MultiFilter", &kindOf<MultiFilter>},
    {"Audio Mixer", "Qz05_AudioMixer", &kindOf<AudioMixer>},
    {"VCA", "Qz05_CvAmp", &kindOf<CvAmp>},
    {"Audio Switch 2x1", "Qz05_AudioSwitch2", &kindOf<AudioSwitch, 2>},
    {"Audio Switch 4x1", "Qz05_AudioSwitch4", &kindOf<AudioSwitch, 4>},
    {"Audio Switch 8x1", "Qz05_AudioSwitch8", &kindOf<AudioSwitch, 8>},
    {"Lp Filter", "Qz05_LpFilter", &kindOf<LpFilter>, 0, "EnableExtras"},
    {"Audio Delay", "Qz05_AudioDelay", &kindOf<AudioDelay>},
    {"Ping Pong Delay", "Qz05_PingPong", &kindOf<PingPong>},
    {"Ring Mod", "Qz05_RingMod", &kindOf<RingMod>},
    {"Sine Osc", "Qz05_SineOsc", &kindOf<SineOsc>, 0, "EnableExtras"},
    {"Reverb", "Qz05_Cu_aufx_mrev_appl", &kindOf<ReverbAu>},
    {"Pitch Shifter", "Qz05_Cu_aufx_tmpt_appl", &kindOf<PitchAu>},
    {"Dynamics", "Qz05_Cu_aufx_dcmp_appl", &kindOf<DynamicsAu>},
    {"AudioEnvelope", "Qz05_AudioEnvelope", &kindOf<AudioEnvelope>, kHiddenEntry},
    {"Simple Audio Delay", "Qz05_SimpleDelay", &kindOf<SimpleDelay>, kHiddenEntry},
    {"Simple Audio Delay", "Qz05_MidiDelay", &kindOf<MidiDelay>, kHiddenEntry},
    {"Variable Audio Delay", "Qz05_VarDelay", &kindOf<VarDelay>, kHiddenEntry},
};

// Inputs and outputs are ordinary module types to the library: they are described, copied from
// prototypes and found by ref string like the others. Their category isn't a standard one, so the
// browser has them under "Advanced" alone.
constexpr LibraryEntry kDevices[] = {
    {"MIDI In", "Qz05_MidiIn", &kindOf<MidiIn>},    {"MIDI Out", "Qz05_MidiOut", &kindOf<MidiOut>},
    {"Audio In", "Qz05_AudioIn", &kindOf<AudioIn>}, {"Audio Out", "Qz05_AudioOut", &kindOf<AudioOut>},
    {"CV In", "Qz05_CvIn", &kindOf<CvIn>},          {"CV Out", "Qz05_CvOut", &kindOf<CvOut>},
    {"Osc In", "Qz05_OscIn", &kindOf<OscIn>},
};

// While "EnableCustomPanel" is off or not set, Custom Panel has no prototype: it is missing from
// the folder, and newModule() returns null for Qz05_CustomPanel. Its description is registered all
// the same.
constexpr LibraryEntry kMiscellaneous[] = {
    {"Stack Info", "Qz05_StackInfoMod", &kindOf<StackInfoMod>},
    {"Commentary", "Qz05_CommentMod", &kindOf<CommentMod>},
    {"Custom Panel", "Qz05_CustomPanel", &kindOf<CustomPanel>, 0, "EnableCustomPanel"},
};

// The flag marks six of the twelve categories as standard; "Advanced" lists all twelve.
// buildTopLevelProtoList() compares the names "AudioUnit Synth" and "Audio Synths" literally, so
// renaming either here without changing it there would switch off its special treatment. The order
// of the rows is the order of the folders.
constexpr LibraryCategory kCategories[] = {
    {"Note Sequencer", true, kNoteSequencers},
    {"CV Sequencer", false, kCvSequencers},
    {"CV Gen", false, kCvGenerators},
    {"CV Processing", false, kCvProcessors},
    {"MIDI Gen", false, kMidiGenerators},
    {"MIDI Processing", false, kMidiProcessors},
    {"Audio Synths", true, kAudioSynths},
    {"Audio Processing", true, kAudioProcessors},
    {"AudioUnit Synth", true, {}},  // hosted units: filled from what is installed
    {"AudioUnit FX", true, {}},
    {"Input/Output", false, kDevices},
    {"Miscellaneous", true, kMiscellaneous},
};

}  // namespace

// The span points to constants with static storage, so callers may keep it for the life of the
// process. Both the walk that describes the types and the one that builds the browser's tree start
// here.
std::span<const LibraryCategory> libraryCategories() { return kCategories; }

}  // namespace quarlo_model
