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
  enum Param : unsigned {
    kAttack = 266,
    kHoldTime = 269,
    kDecay = 267,
    kSustain = 268,
    kRelease = 270,
    kReleaseCurve = 274,
    kTrigIn = 253,
    kAudioOut = 193,
  };
  static constexpr unsigned kTime = kPfAssignable | kPfNotify;
  static constexpr auto kParams =  // times in decibels of a second
      extend(StandardModule::kParams,
             {floatParam(kAttack, "Attack", kTime, -35, 10, -35),
              floatParam(kHoldTime, "Hold Time", kTime, -35, 10, -20), floatParam(kDecay, "Decay", kTime, -35, 10, -20),
              floatParam(kSustain, "Sustain", kTime, 0, 1, 1), floatParam(kRelease, "Release", kTime, -35, 10, -20),
              floatParam(kReleaseCurve, "Release Curve", kPfAssignable, 0, 1, 1), portParam(kTrigIn, "CV Trig In", 0),
              portParam(kAudioOut, "AR Env Out", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Trig", kCvPort, kInputPort, 0, kTrigIn},
                                        {"AR Env Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;
  void render(RenderContext*) override;

 private:
  void updateNode();

  Ref<quarlo_node::NodeGraph> graph_;
  quarlo_node::InputNode* trigger_ = nullptr;  // these two: held by the graph
  quarlo_node::EnvelopeNode* envelope_ = nullptr;
};

}  // namespace quarlo_module
