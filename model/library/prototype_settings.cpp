// What the library's modules start with, beyond the initial values of their types' tables.
#include "model/library/prototype_settings.h"

#include "model/modules/cv/dual_lfo.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/modules/sequencers/control_seq.h"
#include "model/modules/sequencers/matrix/matrix_seq.h"
#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/step_edits.h"
#include "model/modules/sequencers/step_length.h"

namespace quarlo_model {

using namespace quarlo_module;

namespace {

// One value for `count` items of a parameter, each `step` after the one before.
struct Setting {
  const char* refString;
  unsigned paramId;
  float value;
  // {0, 4, 4} stands for the items 0, 4, 8 and 12.
  unsigned first = 0, count = 1, step = 1;
  // Goes into the parameter's one initialValue, which has no index, so it suits only parameters
  // that start with the same value in all items.
  bool initial = false;  // of every new preset too
};

// Rows are found by ref string, not by C++ type, so Qz05_MatrixSeq and Qz05_MatrixArp each need
// their own. They are applied from top to bottom: if two rows set the same item, the later one
// wins.
constexpr Setting kSettings[] = {
    {"Qz05_MonoNote", kNsGateLenID, 0.5f, 0, 4, 4},
    {"Qz05_MonoNote", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_MonoNote", kSeqTriggerQuantizeID, 1},
    {"Qz05_PolyNote", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_PolyNote", kSeqTriggerQuantizeID, 1},
    {"Qz05_PolyNote", kNsGateLenID, 0.5f, 0, 16, 1, true},
    {"Qz05_PolyNote", kNsBasePitchOctaveID, 4, 0, 1, 1, true},
    {"Qz05_GridSeq", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_GridSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_GridSeq", kNsGateLenID, 0.5f, 0, 16, 1, true},
    {"Qz05_GridSeq", kNsBasePitchOctaveID, 4, 0, 1, 1, true},
    {"Qz05_ChordSeq", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_ChordSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_ChordSeq", kSeqEndStepID, 7},
    {"Qz05_ChordSeq", kSeqClockDivModeID, music::kFourBeatsDiv},
    {"Qz05_ChordSeq", kNsGateLenID, 0.9f, 0, 16, 1, true},
    {"Qz05_DrumSeq", kNsGateLenID, 0.5f, 0, 4, 4},
    {"Qz05_DrumSeq", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_DrumSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_DrumSeq", kNsRecVelocityID, 1},
    {"Qz05_MatrixSeq", kNsGateLenID, 0.5f, 0, 4, 4},
    {"Qz05_MatrixSeq", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_MatrixSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_MatrixSeq", kNsBasePitchOctaveID, 4, 0, 1, 1, true},
    {"Qz05_MatrixArp", kNsStepLengthModeID, kStepLengthByTable},
    {"Qz05_MatrixArp", kSeqTriggerQuantizeID, 1},
    {"Qz05_MatrixArp", kNsBasePitchOctaveID, 4, 0, 1, 1, true},
    {"Qz05_MatrixArp", kSeqEndStepID, 11},
    {"Qz05_MatrixArp", kSeqMidiTransposeID, MatrixSeq::kSortedChordWithEnd},
    {"Qz05_MatrixArp", kSeqRunModeID, music::kMidiGated},
    {"Qz05_PtchSeq", ControlSeq::kOutputType, kIntervalSignal},
    {"Qz05_PtchSeq", kSeqLabelModeID, 2},
    {"Qz05_PtchSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_PtchSeq", kSeqQuantizeFlagID, 1},
    {"Qz05_GateSeq", kSeqStepValueID, 0.5f, 0, 4, 4},
    {"Qz05_GateSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_VelSeq", ControlSeq::kOutputType, kVelocitySignal},
    {"Qz05_VelSeq", kSeqRangeID, music::kUnipolarRange},
    {"Qz05_VelSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_ModSeq", kSeqRangeID, music::kBipolarRange},
    {"Qz05_ModSeq", ControlSeq::kInterpolation, ControlSeq::kGlides},
    {"Qz05_ModSeq", kSeqTriggerQuantizeID, 1},
    {"Qz05_Lfo", DualLfo::kLevel, 1, 0, 1, 1, true},
    {"Qz05_DualLfo", DualLfo::kFrequency, 32, 0},
    {"Qz05_DualLfo", DualLfo::kFrequency, 4, 1},
    {"Qz05_DualLfo", DualLfo::kWaveform, music::kLfoSine, 1},
};

// A value for each item, from the first on.
struct ItemSettings {
  const char* refString;
  unsigned paramId;
  std::array<float, 12> values;
  // At most 12, the size of `values`. Shorter lists are filled up with zeros, and the count keeps
  // these from being applied: kDrumPads has eight numbers and uses the default of 8.
  unsigned count = 8;
};
constexpr std::array<float, 12> kKeysFromC4 = {60, 61, 62, 63, 64, 65, 66, 67, 68, 69, 70, 71};
constexpr std::array<float, 12> kDrumPads = {36, 40, 45, 48, 42, 46, 49, 56};
// Item n gets 2 to the power of n, up to 2048 for item 11. Whole numbers of this size are exact in
// a float, so valueOf() loses nothing when it makes an int of them.
constexpr std::array<float, 12> kRisingRows = {1, 2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048};  // a bit for each
// The two DrumSeq rows belong together and match kDrumPads: 12 * octave + note gives 12 * 3 + 0 =
// 36 for the first item and 12 * 4 + 8 = 56 for the eighth. DrumKit gets the same list as lowest
// and highest note, so each item covers a single note. A change to one list has to be carried over
// to the others.
constexpr ItemSettings kItemSettings[] = {
    {"Qz05_MatrixArp", kPnPitchBitmap1ID, kRisingRows, 12},
    {"Qz05_DrumSeq", kNsBasePitchNoteID, {0, 4, 9, 0, 6, 10, 1, 8}},
    {"Qz05_DrumSeq", kNsBasePitchOctaveID, {3, 3, 3, 4, 3, 3, 4, 4}},
    {"Qz05_MatrixSeq", kNsBaseNoteNumID, kKeysFromC4, 12},
    {"Qz05_MatrixArp", kNsBaseNoteNumID, kKeysFromC4, 12},
    {"Qz05_DrumKit", DrumKit::kMinNote, kDrumPads},
    {"Qz05_DrumKit", DrumKit::kMaxNote, kDrumPads},
};

// The cast cuts off fractions, so 0.5 would become 0 in an integer parameter.
ParamValue valueOf(const ParamMeta& meta, float value) {
  return meta.type == kIntParam ? ParamValue(int(value)) : ParamValue(value);
}

// What follows a sequencer finds its output by its kind; the module itself names it so for other kinds.
void describeOutput(ModuleMeta& meta, PortSubType subType, const char* name) {
  PortMeta* out = meta.getPortMetaForParamId(kSeqCtlOutPortID);
  out->portSubType = subType;
  out->name = String::newFromCString(nullptr, name);
}

}  // namespace

// Only the description is narrowed; the module behind it is still a full DualLfo. Each parameter
// listed here gets a single item, and ids that the description lacks are passed over.
void describeLfo(ModuleMeta& meta) {
  using Lfo = DualLfo;
  const auto text = [](const char* s) { return String::newFromCString(nullptr, s); };
  meta.moduleTitle = text("LFO");
  meta.shortName = text("LFO");
  meta.interfaceBuilderFilename = text("LfoProto");
  meta.controllerClassName = text("KCLfoCtlr");
  for (const unsigned perVoice :
       {Lfo::kWaveform, Lfo::kPulseWidth, Lfo::kHardSync, Lfo::kBaseUnit, Lfo::kFrequency, Lfo::kStartPhase,
        Lfo::kRectify, Lfo::kInvert, Lfo::kLevel, Lfo::kMute, Lfo::kResetVoice})
    if (ParamMeta* param = meta.getParamMetaForParamId(perVoice)) param->numIndexedItems = 1;
  if (PortMeta* out = meta.getPortMetaForParamId(Lfo::kOutA)) out->name = text("LFO Out");
  // The ports stay in the description under their ids and are merely hidden. The assignment
  // replaces whatever flags they had.
  for (const unsigned unused : {Lfo::kOutB, Lfo::kOutMix})
    if (PortMeta* port = meta.getPortMetaForParamId(unused)) port->flags = kPortHidden;
}

void describeIntervalSeq(ModuleMeta& meta) { describeOutput(meta, kIntervalSignal, "Interval Out"); }
void describeVelocitySeq(ModuleMeta& meta) { describeOutput(meta, kVelocitySignal, "Velocity Out"); }
// Leaves the output port as the type describes it and only changes the controller class.
void describeModulationSeq(ModuleMeta& meta) {
  meta.controllerClassName = String::newFromCString(nullptr, "KCModulationSeqCtlr");
}

// Goes over kSettings twice: first for the initial values, then for the list of settings that
// adjustPrototype() applies. A row marked `initial` takes part in both.
void adjustDescription(ModuleMeta* meta) {
  const std::string_view refString = meta->refString->view();
  for (const Setting& setting : kSettings)
    if (setting.initial && refString == setting.refString)
      if (ParamMeta* param = meta->getParamMetaForParamId(setting.paramId))
        param->initialValue = valueOf(*param, setting.value);
  meta->setupParamMetaMap();

  // Without this, a description that already carries settings, such as a copy or one adjusted
  // before, would hold them twice.
  meta->settings.clear();
  // Rows of other types and parameters that the description lacks are dropped without a message,
  // so a wrong id in the tables shows only as a missing start value.
  const auto set = [&](const char* type, unsigned id, unsigned index, float value) {
    const ParamMeta* param = refString == type ? meta->getParamMetaForParamId(id) : nullptr;
    if (param) meta->settings.push_back({id, index, valueOf(*param, value)});
  };
  for (const Setting& setting : kSettings)
    for (unsigned i = 0; i < setting.count; ++i)
      set(setting.refString, setting.paramId, setting.first + i * setting.step, setting.value);
  for (const ItemSettings& setting : kItemSettings)
    for (unsigned i = 0; i < setting.count; ++i) set(setting.refString, setting.paramId, i, setting.values[i]);
}

// Reads the settings from the module's description, not from the tables, so adjustDescription()
// must have run on it before.
void adjustPrototype(StandardModule* module) {
  for (const auto& [id, index, value] : module->getModuleMeta()->settings) module->setParamById(id, index, value);
  // Comes after the settings because they can change the clock division, as for Qz05_ChordSeq. For
  // modules that aren't sequencers the cast gives null and nothing happens.
  if (auto* sequencer = dynamic_cast<Sequencer*>(module)) sequencer->calcBeatsPerStep();
}

}  // namespace quarlo_model
