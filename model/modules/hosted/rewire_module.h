#pragma once
#include "model/rack/module/module_type.h"
#include "platform/mixed_device.h"

namespace quarlo_module {

using namespace quarlo_model;

// Another program that plays as a device inside this one: a stereo output for each pair of its channels. Without it the
// module keeps its place and its connections.
class ReWireModule final : public ModuleType<ReWireModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("rwmm"), "ReWireModule", "ReWireModule"}, "Rewire Device", ""};
  enum ModuleError : int { kNoError, kDeviceIsMissing };

  static ReWireModule* newModule(MemoryManager*, const std::string& deviceName, unsigned numChannels);
  static std::string deviceNameOf(std::string_view refString);

  void wasRead() override;
  void preProdSetup(EngineContext*) override;
  void render(RenderContext*) override;

 private:
  static const ModuleMeta* describe(const std::string& refString, unsigned numChannels);

  platform::MixedDevice* device_ = nullptr;  // the dispatcher's; null: there is none
};

inline constexpr unsigned kRpBypassOF = offsetOf(ReWireModule::kParams, StandardModule::kBypass);

}  // namespace quarlo_module
