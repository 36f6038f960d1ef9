#pragma once
#include "model/module/module_type.h"
#include "model/nodes/env_follower_node.h"

namespace quarlo_module {

using namespace quarlo_model;

// The amplitude of a stereo signal as a control signal.
class EnvFollower final : public ModuleType<EnvFollower> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("evfm"), "EnvFollower", "EnvFollow"}, "Envelope Follower", "Qz05_EnvFollower", "EnvFollower"};
  // Milliseconds, at audio rate: the follower runs once a control frame, so it takes that many times longer.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(266, "Attack", kPfAssignable | kPfNotify, 0, 100, 10),
                                       floatParam(270, "Release", kPfAssignable | kPfNotify, 0, 300, 10),
                                       portParam(192, "Audio Src Port", 0), portParam(254, "CV Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, 192, 2},
                                        {"CV Out", kCvPort, kOutputPort, 0, 254}};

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
