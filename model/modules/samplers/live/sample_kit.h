#pragma once
#include "model/modules/samplers/live/multi_sampler.h"

namespace quarlo_module {

// A live sampler for drums: each part is one zone with a buffer of its own, at the same index. It records nothing.
class SampleKit final : public ModuleType<SampleKit, MultiSampler> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("skit"), "SampleKit", "SampleKit"}, "Sample Kit", "Qz05_SampleKit"};
  static constexpr unsigned kMaxParts = 32;
  static constexpr auto kParams = SamplerTables::forKit(
      extend(extend(extend(StandardModule::kParams, SamplerTables::kOfModule), SamplerTables::kOfPorts),
             SamplerTables::kOfRecords));
  static constexpr auto kPorts = std::span(MultiSampler::kPorts).subspan<kAudioPorts>();  // without the inputs

  void handleEvent(Event*) override;
  bool gr_SupportsGridRemote(GridSurface*) const override { return false; }

 protected:
  unsigned maxZones() const override { return kMaxParts; }
  const char* zoneNamePrefix() const override { return "Part "; }
};

}  // namespace quarlo_module
