#pragma once
#include "model/nodes/env_follower_node.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// The amplitude of a stereo signal as a control signal.
class EnvFollower final : public ModuleType<EnvFollower> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("evfm"), "EnvFollower", "EnvFollow"}, "Envelope Follower", "Qz05_EnvFollower", "EnvFollower"};
  enum Param : unsigned { kAttack = 266, kRelease = 270, kAudioIn = 192, kCvOut = 254 };
  // Milliseconds, at audio rate: the follower runs once a control frame, so it takes that many times longer.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kAttack, "Attack", kPfAssignable | kPfNotify, 0, 100, 10),
                                       floatParam(kRelease, "Release", kPfAssignable | kPfNotify, 0, 300, 10),
                                       portParam(kAudioIn, "Audio Src Port", 0), portParam(kCvOut, "CV Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;
  void render(RenderContext*) override;

 private:
  void updateNodeParams();

  Ref<quarlo_node::NodeGraph> graph_;
  unsigned entries_[2] = {};  // node ids
  quarlo_node::EnvFollowerNode* follower_ = nullptr;
  quarlo_node::OutputNode* exit_ = nullptr;
};

}  // namespace quarlo_module
