#pragma once
#include "model/modules/audio/node_module.h"
#include "model/nodes/env_follower_node.h"

namespace quarlo_module {

// The amplitude of a stereo signal as a control signal.
class EnvFollower final : public ModuleType<EnvFollower, NodeModule> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("evfm"), "EnvFollower", "EnvFollow"}, "Envelope Follower", "Qz05_EnvFollower", "EnvFollower"};
  enum Param : unsigned { kAttack = 266, kRelease = 270, kAudioIn = 192, kCvOut = 254 };
  // Milliseconds, at audio rate: the follower runs once a control frame, so it takes that many times longer.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kAttack, "Attack", kPfControl, 0, 100, 10),
                                       floatParam(kRelease, "Release", kPfControl, 0, 300, 10),
                                       portParam(kAudioIn, "Audio Src Port", 0), portParam(kCvOut, "CV Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};

  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;
  void render(RenderContext*) override;

 private:
  void addNodes(EngineContext*) override;
  void updateNodeParams();

  unsigned entries_[2] = {};  // node ids
  quarlo_node::EnvFollowerNode* follower_ = nullptr;
  quarlo_node::OutputNode* exit_ = nullptr;
};

}  // namespace quarlo_module
