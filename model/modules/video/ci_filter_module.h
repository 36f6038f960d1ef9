#pragma once
#include "model/modules/video/image_unit_meta.h"
#include "model/modules/video/video_module.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// One image filter. Each filter is a module type of its own, with the parameters and ports of filter_params.h.
class CiFilterModule final : public ModuleType<CiFilterModule, VideoModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cifm"), "CiFilterModule", "CiFlt"}, "Core Image Filter", ""};

  static const ModuleMeta* describe(const ImageUnitMeta&);  // once for each reference string
  static CiFilterModule* newModule(MemoryManager*, ImageUnitMeta*);

  void fields(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  std::optional<InsertPorts> insertPorts() const override;

  platform::Picture renderImage(unsigned portId) override;

 private:
  void pushGroup(const ParamMeta& member);
  void pushAllGroups();

  Ref<ImageUnitMeta> unit_;
  std::shared_ptr<platform::ImageFilter> filter_;  // null: this machine has none of that name
  platform::Picture fallback_;                     // for inputs that get none
};

}  // namespace quarlo_module
