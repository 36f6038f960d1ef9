/*
 * Two effects that set the level of a sound, one by fader, pan and mute, the other by a control
 * signal. Each puts its node into the graph in addNodes, and passes on its parameters in process
 * just before the node renders with the sound buffer. Volumes reach the nodes in millimetres, with
 * no conversion here. PanVol also steps in one level higher, in render, to decide what a bypass
 * does.
 */
#pragma once
#include "model/modules/audio/effects/audio_effect.h"
#include "model/nodes/pan_vol_node.h"
#include "model/nodes/vca_node.h"

// Volumes are the travel of a fader in millimetres.
namespace quarlo_module {

// One channel strip. Bypass silences it, as it does a mixer.
class PanVol final : public ModuleType<PanVol, AudioEffect> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("pvol"), "PanVol", "PanVol"}, "PanVol", "Qz05_PanVol"};
  // This kAudioIn hides the one from AudioEffect, so inside the class the name means 1000. The
  // parameter, the port and insertPorts all have to use this one.
  enum Param : unsigned { kVolume = 437, kPan = 209, kMute = 381, kAudioIn = 1000 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kVolume, "Volume", kPfControl, 0, 110, 100), floatParam(kPan, "Pan", kPfControl, -1, 1, 0),
              intParam(kMute, "Mute", kPfControl, 0, 1, 0), portParam(kAudioIn, "Audio In", 0),
              portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2}, AudioEffect::kPorts[1]};

  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kAudioIn, kAudioOut}; }
  void render(RenderContext* context) override {
    // A bypass skips the base class's render altogether, so the output has to be filled here:
    // nothing else would write to it.
    bypassed() ? audioOf(context, kAudioOut)->zeroBufferData() : AudioEffect::render(context);
  }

 protected:
  void addNodes(EngineContext*) override {
    using quarlo_node::PanVolNode;
    // It gets no buffer of its own, because process hands it the sound to render into.
    strip_ = PanVolNode::newPanVolNode(mm(), graph_, addSoundNode(), nullptr);
    strip_->setPanMode(PanVolNode::kStereoSource);
    // The sound buffer holds the input already, so the result has to take its place: added to it,
    // the dry signal would be heard as well.
    strip_->setOutputMode(PanVolNode::kReplaceOutput);
  }
  void process(RenderContext* context, MediaBufferAudio& sound) override {
    strip_->setLevels(limitedValue(kVolume), limitedValue(kPan), intValue(kMute));
    strip_->render(context, &sound);
  }

 private:
  quarlo_node::PanVolNode* strip_ = nullptr;
};

// The sound times a control signal: silent while none is connected.
class CvAmp final : public ModuleType<CvAmp, AudioEffect> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvca"), "CvAmp", "VCA"}, "VCA", "Qz05_CvAmp"};
  enum Param : unsigned { kAmount = 420, kBaseVolume = 436, kLevelIn = 253 };
  // The fader travels to 120 mm here and to 110 mm in PanVol; both start at 100.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kAmount, "Amount", kPfControl, 0, 1, 1),
              floatParam(kBaseVolume, "BaseVolume", kPfControl, 0, 120, 100), portParam(kAudioIn, "Audio In", 0),
              portParam(kLevelIn, "CV In", 0), portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {
      AudioEffect::kPorts[0], {"CV Level In", kCvPort, kInputPort, 0, kLevelIn}, AudioEffect::kPorts[1]};

 protected:
  void addNodes(EngineContext*) override {
    // The amplifier takes this node as its level input, so it has to exist first.
    level_ = quarlo_node::InputNode::newInputNode(mm(), graph_);
    vca_ = quarlo_node::VcaNode::newVcaNode(mm(), graph_, addSoundNode(), level_);
  }
  void process(RenderContext* context, MediaBufferAudio& sound) override {
    // Set before the amplifier renders, since that is when the level is read.
    level_->setMediaBuffer(bufferOf(context, kLevelIn));
    vca_->setCvAmount(limitedValue(kAmount));
    vca_->setVolumeInMM(limitedValue(kBaseVolume));
    vca_->render(context, &sound);
  }

 private:
  quarlo_node::InputNode* level_ = nullptr;
  quarlo_node::VcaNode* vca_ = nullptr;
};

}  // namespace quarlo_module
