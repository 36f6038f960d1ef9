/*
 * Three delay effects over two kinds of delay node. PlainDelay binds a node type to the function
 * that makes it and leaves the rendering to PerChannelEffect; the final classes add their
 * declarations. VarDelay alone has settings, which it gives to a node in updateNode.
 */
#pragma once
#include "model/modules/audio/effects/audio_effect.h"
#include "model/nodes/comb_delay_nodes.h"

// Delays that older projects hold. The library doesn't offer them, and they are wired by hand.
namespace quarlo_module {

// kNewNode is the address of the node's factory function, so another kind of delay needs just a
// node type and its factory.
template <class DelayNode, auto kNewNode>
class PlainDelay : public PerChannelEffect<DelayNode, kNewNode> {
 public:
  // AudioEffect is spelled out because the base class depends on the template's arguments, and the
  // compiler doesn't look for bare names in such a base.
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {portParam(AudioEffect::kAudioIn, "Audio Src Port", 0), portParam(AudioEffect::kAudioOut, "Audio Out", 0)});
  void autoConnect() override {}
};
using CombDelay = PlainDelay<quarlo_node::SimpleDelayNode, &quarlo_node::SimpleDelayNode::newSimpleDelayNode>;
using AdjustableDelay = PlainDelay<quarlo_node::VarDelayNode, &quarlo_node::VarDelayNode::newVarDelayNode>;

// Echoes after about a second.
class SimpleDelay final : public ModuleType<SimpleDelay, CombDelay> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("sdlm"), "SimpleDelay", "SimpleAudioDelay"}, "Simple Audio Delay", "Qz05_SimpleDelay"};
};

// The same, on audio too, under another code.
class MidiDelay final : public ModuleType<MidiDelay, CombDelay> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("mddl"), "MidiDelay", "SimpleMidiDelay"}, "Simple Audio Delay", "Qz05_MidiDelay"};
};

// Up to a second, with feedback and a mix.
class VarDelay final : public ModuleType<VarDelay, AdjustableDelay> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("vdlm"), "VarDelay", "VarAudioDelay"}, "Variable Audio Delay", "Qz05_VarDelay"};
  enum Param : unsigned { kLengthInMs = 417, kFeedback = 418, kWetDryMix = 419 };
  // This list replaces the one of PlainDelay and doesn't extend it, so the two ports have to be
  // named again.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kLengthInMs, "LengthInMs", kPfControl, 0, 1000, 200),
                                       floatParam(kFeedback, "Feedback", kPfControl, 0, 100, 25),
                                       floatParam(kWetDryMix, "WetDryMix", kPfControl, 0, 100, 50),
                                       portParam(kAudioIn, "Audio Src Port", 0), portParam(kAudioOut, "Audio Out", 0)});

 protected:
  void updateNode(quarlo_node::VarDelayNode& node) override {
    // The length stays in milliseconds, while the two percentages below become ratios: a feedback
    // of 25 is passed on as 0.25.
    node.setLengthInMs(limitedValue(kLengthInMs));
    node.setFeedback(ratioOfPercent(limitedValue(kFeedback)));
    node.setWetDryMix(ratioOfPercent(limitedValue(kWetDryMix)));
  }
};

}  // namespace quarlo_module
