#pragma once
#include "model/nodes/envelope_node.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// A control signal triggers an amplitude envelope, which comes out as audio.
class AudioEnvelope final : public ModuleType<AudioEnvelope> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("aenv"), "AudioEnvelope", "AudioEnvelope"}, "AudioEnvelope", "Qz05_AudioEnvelope", "AudioEnvelope"};
  static constexpr unsigned kTime = kPfAssignable | kPfNotify;
  static constexpr auto kParams =  // times in decibels of a second
      extend(StandardModule::kParams,
             {floatParam(266, "Attack", kTime, -35, 10, -35), floatParam(269, "Hold Time", kTime, -35, 10, -20),
              floatParam(267, "Decay", kTime, -35, 10, -20), floatParam(268, "Sustain", kTime, 0, 1, 1),
              floatParam(270, "Release", kTime, -35, 10, -20), floatParam(274, "Release Curve", kPfAssignable, 0, 1, 1),
              portParam(253, "CV Trig In", 0), portParam(193, "AR Env Out", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Trig", kCvPort, kInputPort, 0, 253},
                                        {"AR Env Out", kAudioPort, kOutputPort, 0, 193, 2}};

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;
  void render(RenderContext*) override;

 private:
  void updateNode(unsigned paramId);

  Ref<quarlo_node::NodeGraph> graph_;
  quarlo_node::InputNode* trigger_ = nullptr;  // these two: held by the graph
  quarlo_node::EnvelopeNode* envelope_ = nullptr;
};

}  // namespace quarlo_module
