// What the library's modules start with, beyond the initial values of their types' tables.
#include "model/library/prototype_settings.h"

#include "model/modules/cv/dual_lfo.h"
#include "model/modules/sequencers/sequencer.h"

namespace quarlo_model {
namespace {

enum ParamId : unsigned {
  kClockDiv = 19,
  kEndStep = 15,
  kRange = 18,
  kStepValue = 21,
  kBaseNote = 36,
  kBaseOctave = 37,
  kBaseNoteNumber = 54,
  kLevel = 112,
  kWaveform = 124,
  kFrequency = 127,
  kPlayMode = 143,
  kStepInterpMode = 175,
  kCtlOutSubtype = 216,
  kGateLen = 238,
  kQuantize = 330,
  kLabelMode = 384,
  kMinNoteNum = 404,
  kMaxNoteNum = 405,
  kMidiTranspose = 410,
  kStepLengthMode = 433,
  kRecVelocity = 492,
  kTriggerQuantize = 501,
};

// One value for `count` items of a parameter, each `step` after the one before.
struct Setting {
  const char* refString;
  unsigned paramId;
  float value;
  unsigned first = 0, count = 1, step = 1;
  bool initial = false;  // of every new preset too
};

constexpr Setting kSettings[] = {
    {"Qz05_MonoNote", kGateLen, 0.5f, 0, 4, 4},
    {"Qz05_MonoNote", kStepLengthMode, 0},
    {"Qz05_MonoNote", kTriggerQuantize, 1},
    {"Qz05_PolyNote", kStepLengthMode, 0},
    {"Qz05_PolyNote", kTriggerQuantize, 1},
    {"Qz05_PolyNote", kGateLen, 0.5f, 0, 16, 1, true},
    {"Qz05_PolyNote", kBaseOctave, 4, 0, 1, 1, true},
    {"Qz05_GridSeq", kStepLengthMode, 0},
    {"Qz05_GridSeq", kTriggerQuantize, 1},
    {"Qz05_GridSeq", kGateLen, 0.5f, 0, 16, 1, true},
    {"Qz05_GridSeq", kBaseOctave, 4, 0, 1, 1, true},
    {"Qz05_ChordSeq", kStepLengthMode, 0},
    {"Qz05_ChordSeq", kTriggerQuantize, 1},
    {"Qz05_ChordSeq", kEndStep, 7},
    {"Qz05_ChordSeq", kClockDiv, 16},
    {"Qz05_ChordSeq", kGateLen, 0.9f, 0, 16, 1, true},
    {"Qz05_DrumSeq", kGateLen, 0.5f, 0, 4, 4},
    {"Qz05_DrumSeq", kStepLengthMode, 0},
    {"Qz05_DrumSeq", kTriggerQuantize, 1},
    {"Qz05_DrumSeq", kRecVelocity, 1},
    {"Qz05_MatrixSeq", kGateLen, 0.5f, 0, 4, 4},
    {"Qz05_MatrixSeq", kStepLengthMode, 0},
    {"Qz05_MatrixSeq", kTriggerQuantize, 1},
    {"Qz05_MatrixSeq", kBaseOctave, 4, 0, 1, 1, true},
    {"Qz05_MatrixArp", kStepLengthMode, 0},
    {"Qz05_MatrixArp", kTriggerQuantize, 1},
    {"Qz05_MatrixArp", kBaseOctave, 4, 0, 1, 1, true},
    {"Qz05_MatrixArp", kEndStep, 11},
    {"Qz05_MatrixArp", kMidiTranspose, 6},
    {"Qz05_MatrixArp", kPlayMode, 8},
    {"Qz05_PtchSeq", kCtlOutSubtype, 1},
    {"Qz05_PtchSeq", kLabelMode, 2},
    {"Qz05_PtchSeq", kTriggerQuantize, 1},
    {"Qz05_PtchSeq", kQuantize, 1},
    {"Qz05_GateSeq", kStepValue, 0.5f, 0, 4, 4},
    {"Qz05_GateSeq", kTriggerQuantize, 1},
    {"Qz05_VelSeq", kCtlOutSubtype, 4},
    {"Qz05_VelSeq", kRange, 5},
    {"Qz05_VelSeq", kTriggerQuantize, 1},
    {"Qz05_ModSeq", kRange, 4},
    {"Qz05_ModSeq", kStepInterpMode, 2},
    {"Qz05_ModSeq", kTriggerQuantize, 1},
    {"Qz05_Lfo", kLevel, 1, 0, 1, 1, true},
    {"Qz05_DualLfo", kFrequency, 32, 0},
    {"Qz05_DualLfo", kFrequency, 4, 1},
    {"Qz05_DualLfo", kWaveform, 0, 1},
};

// A value for each item, from the first on.
struct ItemSettings {
  const char* refString;
  unsigned paramId;
  std::array<float, 12> values;
  unsigned count = 8;
};
constexpr std::array<float, 12> kKeysFromC4 = {60, 61, 62, 63, 64, 65, 66, 67, 68, 69, 70, 71};
constexpr std::array<float, 12> kDrumPads = {36, 40, 45, 48, 42, 46, 49, 56};
constexpr std::array<float, 12> kRisingRows = {1, 2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048};  // a bit for each
constexpr ItemSettings kItemSettings[] = {
    {"Qz05_MatrixArp", quarlo_module::kPnPitchBitmap1ID, kRisingRows, 12},
    {"Qz05_DrumSeq", kBaseNote, {0, 4, 9, 0, 6, 10, 1, 8}},
    {"Qz05_DrumSeq", kBaseOctave, {3, 3, 3, 4, 3, 3, 4, 4}},
    {"Qz05_MatrixSeq", kBaseNoteNumber, kKeysFromC4, 12},
    {"Qz05_MatrixArp", kBaseNoteNumber, kKeysFromC4, 12},
    {"Qz05_DrumKit", kMinNoteNum, kDrumPads},
    {"Qz05_DrumKit", kMaxNoteNum, kDrumPads},
};

ParamValue valueOf(const ParamMeta& meta, float value) {
  return meta.type == kIntParam ? ParamValue(int(value)) : ParamValue(value);
}

// What follows a sequencer finds its output by its kind; the module itself names it so for other kinds.
void describeOutput(ModuleMeta& meta, unsigned subType, const char* name) {
  PortMeta* out = meta.getPortMetaForParamId(quarlo_module::kSeqCtlOutPortID);
  out->portSubType = subType;
  out->name = String::newFromCString(nullptr, name);
}

}  // namespace

void describeLfo(ModuleMeta& meta) {
  using Lfo = quarlo_module::DualLfo;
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
  for (const unsigned unused : {Lfo::kOutB, Lfo::kOutMix})
    if (PortMeta* port = meta.getPortMetaForParamId(unused)) port->flags = kPortHidden;
}

void describeIntervalSeq(ModuleMeta& meta) { describeOutput(meta, 1, "Interval Out"); }
void describeVelocitySeq(ModuleMeta& meta) { describeOutput(meta, 4, "Velocity Out"); }
void describeModulationSeq(ModuleMeta& meta) {
  meta.controllerClassName = String::newFromCString(nullptr, "KCModulationSeqCtlr");
}

void adjustDescription(ModuleMeta* meta) {
  const std::string_view refString = meta->refString->view();
  for (const Setting& setting : kSettings)
    if (setting.initial && refString == setting.refString)
      if (ParamMeta* param = meta->getParamMetaForParamId(setting.paramId))
        param->initialValue = valueOf(*param, setting.value);
  meta->setupParamMetaMap();
}

void adjustPrototype(StandardModule* module) {
  const auto set = [module](const char* refString, unsigned id, unsigned index, float value) {
    if (!module->getRefString()->equals(refString)) return;
    if (const ParamMeta* param = module->getModuleMeta()->getParamMetaForParamId(id))
      module->setParamById(id, index, valueOf(*param, value));
  };
  for (const Setting& setting : kSettings)
    for (unsigned i = 0; i < setting.count; ++i)
      set(setting.refString, setting.paramId, setting.first + i * setting.step, setting.value);
  for (const ItemSettings& setting : kItemSettings)
    for (unsigned i = 0; i < setting.count; ++i) set(setting.refString, setting.paramId, i, setting.values[i]);
  if (auto* sequencer = dynamic_cast<quarlo_module::Sequencer*>(module)) sequencer->calcBeatsPerStep();
}

}  // namespace quarlo_model
