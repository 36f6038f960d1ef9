/*
 * Drives plug-ins that make control voltages from audio outputs, with one module class for several
 * kinds of unit. A constant table describes the kinds; describe() turns each row into module
 * metadata, and newCvInterfaceAu() makes a module from it. In each block the connected control
 * inputs are written to parameters of the unit, the unit renders, and for the AC kind its output
 * is turned into an alternating signal. The order of the inputs in the table links ports to unit
 * parameters, so both sides walk it with the same helper.
 */
#include "model/modules/hosted/cv_interface_au.h"

#include "model/rack/module/class_descriptions.h"

namespace quarlo_module {

namespace {

constexpr CvUnitKind::Input kVoiceInputs[] = {{"Pitch", 5}, {"Gate", 7}, {"Pitch Bend", 8}, {"Detune", 9}};
// One entry stands for 24 inputs: "Ramp 1" sets unit parameter 24 and "Ramp 24" sets 47.
constexpr CvUnitKind::Input kRampInputs[] = {{"Ramp ", 24, 24}};
constexpr CvUnitKind::Input kDcInputs[] = {
    {"Positive L", 0}, {"Symmetric L", 1}, {"Positive R", 5}, {"Symmetric R", 6}};

// The first two rows share a unit and its inputs. They differ in the output mode and in the
// reference string, which must be unique, as the metadata is looked up by it.
constexpr CvUnitKind kCvUnitKinds[] = {
    {"aumu_SWvc_ExSl", "Silent Way Voice Ctlr [DC]", "Silent Way Voice Controller", "aumu_SWvc_ExSl", kVoiceInputs, 8},
    {"aumu_SWvc_ExSl", "Silent Way Voice Ctlr [AC]", "Silent Way Voice Controller", "aumu_SWvc_ExSl_AC", kVoiceInputs,
     8, CvUnitKind::kAc},
    {"aumu_Volt_Motu", "Volta", "Volta", "aumu_Volt_Motu", kRampInputs, 26},
    {"aumf_SWdc_ExSl", "Silent Way DC", "Silent Way DC", "aumf_SWdc_ExSl", kDcInputs, 2},
};

// Visits the inputs in a fixed order, which makes input port n and entry n of cvInParams_ the same
// input. A number is added to the name only where an entry stands for several.
template <class Visit>
void forEachCvInput(const CvUnitKind& kind, Visit visit) {
  for (const CvUnitKind::Input& input : kind.inputs)
    for (unsigned i = 0; i < input.count; ++i)
      visit(input.name + (input.count > 1 ? std::to_string(i + 1) : ""), input.unitParam + i);
}

ModuleMeta* declareCvUnit(const CvUnitKind& kind) {
  using M = CvInterfaceAu;
  // A copy, so that each kind can have its own title and reference while the class declaration
  // stays as it is.
  ModuleDecl decl = M::kClass;
  decl.shortName = decl.title = kind.title;
  decl.refString = kind.refString;
  ModuleMeta* meta = declareModule(decl, M::kParams, M::kPorts);
  // Leads the old ids of the audio ports to the present ones.
  meta->setDeprecatedParamMapForParam(M::kOldAudioIn, M::kAudioIn);
  meta->setDeprecatedParamMapForParam(M::kOldAudioOut, M::kAudioOut);
  // Every audio port needs both a parameter and a port under the same id; it is stereo and hidden.
  const auto declareAudio = [meta](const std::string& name, PortMode mode, unsigned bus, unsigned id) {
    declareParam(meta, portParam(id, name.c_str(), bus, kPfSingleConnection | kPfAllPresets));
    declarePort(meta, PortDecl{name.c_str(), kAudioPort, mode, bus, id, 2}.hidden());
  };

  declareAudio("Audio In", kInputPort, 0, M::kAudioIn);
  unsigned input = 0;
  // Ids and port numbers count up together from kFirstCvIn, whatever the unit calls its own
  // parameters.
  forEachCvInput(kind, [&](const std::string& name, unsigned) {
    declareParam(meta, portParam(M::kFirstCvIn + input, name.c_str(), input));
    declarePort(meta, {name.c_str(), kCvPort, kInputPort, input, M::kFirstCvIn + input});
    ++input;
  });
  // Two channels make a bus, so 8 channels give 4.
  const unsigned buses = kind.numOutputChannels / 2;
  for (unsigned bus = 0; bus < buses; ++bus) {
    // With a thru, bus 0 gets the name "Audio Thru" and bus 1 is output 1; without one, bus 0 is
    // output 1.
    const unsigned number = buses == M::kOutputsWithThru ? bus : bus + 1;
    declareAudio(number ? "Audio/CV Out " + std::to_string(number) : "Audio Thru", kOutputPort, bus,
                 M::kAudioOut + bus);
  }
  // Declared for every kind, though renderUnit reads these three only in AC mode.
  declareParam(meta, floatParam(M::kAcMin, "AC Output Range Min", 0, 0, 1, 0));
  declareParam(meta, floatParam(M::kAcMax, "AC Output Range Max", 0, 0, 1, 1));
  declareParam(meta, intParam(M::kPolarity, "Polarity", 0, 0, 1, 1, M::kBusesWithPolarity));
  meta->setupParamMetaMap();
  return meta;
}

}  // namespace

std::span<const CvUnitKind> cvUnitKinds() { return kCvUnitKinds; }

// Scales the samples in place and flips the sign of every second one. With a range of 0 to 1 and
// no polarity, a steady 0.5 becomes 0.5, -0.5, 0.5 and so on, which averages to zero over each
// pair. With polarity and the same range, -1 to 1 is first mapped to 0 to 1, so that 0 gives 0.5.
void makeAcCarrier(std::span<float> samples, float lowest, float highest, bool bipolar) {
  const float scale = (bipolar ? highest / 2 : highest) - lowest;
  const float offset = bipolar ? (highest + lowest) / 2 : lowest;
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = (samples[i] * scale + offset) * (i % 2 ? -1.f : 1.f);
}

void CvInterfaceAu::describe() {
  const quarlo_base::HeapScope heap;
  for (const CvUnitKind& kind : kCvUnitKinds) {
    // Makes repeated calls harmless: a kind that is already registered is not declared again.
    if (lookupModuleMetaByRef(kind.refString)) continue;
    ModuleMeta* meta = declareCvUnit(kind);
    registerModuleMeta(meta);
    registerClassDescription(kClass.typeCode, meta);
  }
}

CvInterfaceAu* CvInterfaceAu::newCvInterfaceAu(MemoryManager* mm, AudioUnitMeta* unit, const CvUnitKind& kind) {
  // Has to run before the lookup below, which needs the metadata of this kind.
  describe();
  CvInterfaceAu* module = make(mm);
  module->init();
  module->setAuMeta(unit);
  module->initWithMeta(lookupModuleMetaByRef(kind.refString));
  module->outputMode_ = kind.outputMode;
  // Keeps for each input port the unit parameter it drives, in port order.
  module->cvInParams_ = ArrayList::newArray(mm);
  forEachCvInput(kind, [&](const std::string& name, unsigned unitParam) {
    module->cvInParams_->add(ParamMeta::newParamMeta(mm, name, unitParam));
  });
  return module;
}

void CvInterfaceAu::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(cvInParams_);
  f.u32(outputMode_);
}

void CvInterfaceAu::copyFrom(Object* object) {
  ModuleType::copyFrom(object);
  const auto* source = as<const CvInterfaceAu>(object);
  // A deep copy, so that the two modules do not share a list; a missing list stays missing.
  cvInParams_ = source->cvInParams_ ? source->cvInParams_->deepCopy() : nullptr;
  outputMode_ = source->outputMode_;
}

Object* CvInterfaceAu::getProperty(unsigned id, int index, Object* arg) {
  if (id == kPropOutputMode) return Integer::newInteger(mm(), int(outputMode_));
  if (id != kPropNumOutputBusses) return ModuleType::getProperty(id, index, arg);
  // Counts ids upwards from kAudioOut until one has no port, which works because declareCvUnit
  // gives them out without gaps.
  unsigned buses = 0;  // of the module, which has them also without its unit
  while (getModuleMeta()->getPortMetaForParamId(kAudioOut + buses)) ++buses;
  return Integer::newInteger(mm(), int(buses));
}

void CvInterfaceAu::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  messages->add(
      olh_makePropertyChangedMsg(domain, ui, kPropOutputMode, nullptr, getProperty(kPropOutputMode, 0, nullptr)));
  ModuleType::olh_addAllPropertiesForUi(domain, ui, messages);
}

void CvInterfaceAu::autoConnect() {
  if (unit()) autoConnectPort(kMidiIn, kMidiPort, kPlainSignal, kOutputPort);
}

// A unit with many inputs ramps by itself to the end of the block; the others take its beginning.
void CvInterfaceAu::followCvInputs(RenderContext* context) {
  constexpr size_t kMostUnramped = 20;
  // Without frames there is no value to read, and controlFrames - 1 would wrap around.
  if (!cvInParams_ || !context->controlFrames) return;
  // The 24 ramp inputs exceed the limit and read the last frame, 31 in a block of 32; kinds with
  // four inputs read frame 0.
  const unsigned slot = cvInParams_->size() > kMostUnramped ? context->controlFrames - 1 : 0;
  // Inputs with no connection are passed over, so the unit keeps the value it has for them.
  for (unsigned input = 0; input < getNumPorts(kCvPort, kInputPort); ++input)
    if (const auto* param = cvInParams_->get<ParamMeta>(input); param && isPortConnected(kCvPort, kInputPort, input))
      unit()->setParam(param->paramId, getMediaBuffer(context, kCvPort, kInputPort, input)->cv()[slot]);
}

void CvInterfaceAu::renderUnit(RenderContext* context) {
  // The control inputs come after the preset, so their values are the later ones, and before the
  // unit renders, so they count in this block.
  followOwnPreset();
  followCvInputs(context);
  ModuleType::renderUnit(context);
  // Everything below changes finished output and is meant for the AC kind alone.
  if (outputMode_ != CvUnitKind::kAc) return;
  const float lowest = music::limitValue(getFloatParamById(kAcMin), 0, 1);
  const float highest = music::limitValue(getFloatParamById(kAcMax), 0, 1);
  // The module and the unit can differ in their number of buses, so only those that both have are
  // converted.
  const size_t buses = std::min<size_t>(getNumPorts(kAudioPort, kOutputPort), unit()->facts().outputs.size());
  for (unsigned bus = 0; bus < buses; ++bus) {
    const MediaBufferAudio* port = getAudioBuffer(context, kOutputPort, bus);
    // Buses past the last polarity parameter count as unipolar.
    const bool bipolar = bus < kBusesWithPolarity && getIntParamById(kPolarity, bus);
    for (unsigned c = 0; port && c < port->getNumChannels(); ++c)
      makeAcCarrier({port->channel(c), context->audioFrames}, lowest, highest, bipolar);
  }
}

}  // namespace quarlo_module
