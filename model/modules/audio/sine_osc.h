#pragma once
#include "model/nodes/sine_osc_node.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// A steady test tone.
class SineOsc final : public ModuleType<SineOsc> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("sosm"), "SineOsc", "SineOsc"}, "SineOsc", "Qz05_SineOsc"};
  enum Param : unsigned { kFrequency = 127, kNoteNumber = 504, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kFrequency, "Frequency", kPfAssignable | kPfNotify, 1, 6000, 220),
                                       floatParam(kNoteNumber, "Note Number", kPfAssignable | kPfNotify, 0, 127, 30),
                                       portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

 private:
  void setFrequency(float hertz);

  Ref<quarlo_node::NodeGraph> graph_;
  quarlo_node::SineOscNode* oscillators_[2] = {};  // held by the graph
  unsigned exits_[2] = {};
};

}  // namespace quarlo_module
