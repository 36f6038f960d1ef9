/*
 * Declares the values and ports of the envelope and the hooks that carry changes to its node. The
 * tables are constants, and a port shares its id with a port parameter; by that id render() finds
 * the buffer. addNodes() makes the nodes, and updateNode() then hands them the values.
 */
#pragma once
#include "model/modules/audio/node_module.h"
#include "model/nodes/envelope_node.h"

namespace quarlo_module {

// A control signal triggers an amplitude envelope, which comes out as audio.
class AudioEnvelope final : public ModuleType<AudioEnvelope, NodeModule> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("aenv"), "AudioEnvelope", "AudioEnvelope"}, "AudioEnvelope", "Qz05_AudioEnvelope", "AudioEnvelope"};
  // The order follows the stages of the envelope, not the numbers. Code refers to a parameter by
  // its id, so the entries of kParams can stand in another order than these.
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
  // On this scale 0 is one second and a negative value is less. Attack begins at its lower limit,
  // the shortest it can be, and sustain at full level.
  static constexpr auto kParams =  // times in decibels of a second
      extend(StandardModule::kParams, {floatParam(kAttack, "Attack", kPfControl, -35, 10, -35),
                                       floatParam(kHoldTime, "Hold Time", kPfControl, -35, 10, -20),
                                       floatParam(kDecay, "Decay", kPfControl, -35, 10, -20),
                                       floatParam(kSustain, "Sustain", kPfControl, 0, 1, 1),
                                       floatParam(kRelease, "Release", kPfControl, -35, 10, -20),
                                       floatParam(kReleaseCurve, "Release Curve", kPfAssignable, 0, 1, 1),
                                       portParam(kTrigIn, "CV Trig In", 0), portParam(kAudioOut, "AR Env Out", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Trig", kCvPort, kInputPort, 0, kTrigIn},
                                        {"AR Env Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  // Both hooks let the base class go first and then pass on all five envelope values, whichever
  // one has changed.
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;
  void render(RenderContext*) override;

 private:
  void addNodes(EngineContext*) override;
  void updateNode();

  // Null until addNodes() has run, so code that uses them asks for graph_ first.
  quarlo_node::InputNode* trigger_ = nullptr;
  quarlo_node::EnvelopeNode* envelope_ = nullptr;
};

}  // namespace quarlo_module
