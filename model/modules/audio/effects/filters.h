/*
 * Two filter effects, each a thin shell around one node that does the filtering. addNodes makes
 * that node in the module's graph and keeps a plain pointer, since the graph holds the node.
 * process then hands the node the present parameter values and lets it render with the sound
 * buffer it was given. The values are read again on each call, so the classes keep no state but
 * those pointers, and addNodes has to come before process.
 */
#pragma once
#include "model/modules/audio/effects/audio_effect.h"
#include "model/nodes/filters/filter_nodes.h"

namespace quarlo_module {

// A resonant low-pass. Cutoffs are note numbers. Its level input is there for the projects that have it wired; it moves
// nothing.
class LpFilter final : public ModuleType<LpFilter, AudioEffect> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("lpfl"), "LpFilter", "LpFilter"}, "LpFilter", "Qz05_LpFilter"};
  enum Param : unsigned { kCutoff = 434, kResonance = 435, kLevelIn = 438 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kCutoff, "Cutoff", kPfControl, 0, 128, 60),
              floatParam(kResonance, "Resonance", kPfControl, 0, 1, 0), portParam(kAudioIn, "Audio Src Port", 0),
              portParam(kLevelIn, "SR Level In", 0), portParam(kAudioOut, "Audio Out", 0)});
  // The base class's two ports keep their order around the extra one. The last field of a port is
  // the id of the portParam that goes with it, so both lists must change together.
  static constexpr PortDecl kPorts[] = {
      AudioEffect::kPorts[0], {"SR Level In", kLevelPort, kInputPort, 0, kLevelIn}, AudioEffect::kPorts[1]};

  void autoConnect() override {}  // it is wired by hand

 protected:
  void addNodes(EngineContext*) override {
    filter_ = quarlo_node::LpFilterNode::newLpFilterNode(mm(), graph_, addSoundNode());
  }
  void process(RenderContext* context, MediaBufferAudio& sound) override {
    filter_->setCutoff(floatValue(kCutoff));
    filter_->setResonance(floatValue(kResonance));
    filter_->render(context, &sound);
  }

 private:
  quarlo_node::LpFilterNode* filter_ = nullptr;
};

// Low-, high- or band-pass, with a cutoff that a control signal can move.
class MultiFilter final : public ModuleType<MultiFilter, AudioEffect> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("mufl"), "MultiFilter", "MultiFilter"}, "MultiFilter", "Qz05_MultiFilter"};
  // The cutoff and the resonance have the same ids as in LpFilter, but the cutoff ends at 120 here
  // and at 128 there.
  enum Param : unsigned { kCutoff = 434, kResonance = 435, kMode = 554, kCutoffAdjust = 555, kAdjustIn = 507 };
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {floatParam(kCutoff, "Cutoff", kPfControl, 0, 120, 60), floatParam(kResonance, "Resonance", kPfControl, 0, 1, 0),
       intParam(kMode, "Mode", kPfControl, 1, 3, 1),
       floatParam(kCutoffAdjust, "Cutoff Adjust Amt", kPfControl, 0, 60, 0), portParam(kAudioIn, "Audio Src Port", 0),
       portParam(kAdjustIn, "Cutoff Adjust", 0), portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {
      AudioEffect::kPorts[0], {"Cutoff Adjust", kCvPort, kInputPort, 0, kAdjustIn}, AudioEffect::kPorts[1]};

 protected:
  void addNodes(EngineContext*) override {
    // Made before the filter, which takes it as its control input.
    adjust_ = quarlo_node::InputNode::newInputNode(mm(), graph_);
    filter_ = quarlo_node::MultiFilterNode::newMultiFilterNode(mm(), graph_, addSoundNode(), adjust_, nullptr);
  }
  void process(RenderContext* context, MediaBufferAudio& sound) override {
    // The filter reads the control signal through this node, so the node must have the buffer
    // before the filter renders.
    adjust_->setMediaBuffer(bufferOf(context, kAdjustIn));
    filter_->setCutoff(floatValue(kCutoff));
    filter_->setResonance(floatValue(kResonance));
    // The mode goes to the node as it is declared, counted from 1 and not from 0.
    filter_->setFilterMode(unsigned(intValue(kMode)));
    filter_->setCutoffAdjustAmt(limitedValue(kCutoffAdjust));
    filter_->render(context, &sound);
  }

 private:
  quarlo_node::InputNode* adjust_ = nullptr;
  quarlo_node::MultiFilterNode* filter_ = nullptr;
};

}  // namespace quarlo_module
