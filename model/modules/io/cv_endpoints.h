#pragma once
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Where two control signals enter or leave a stack beside its input and output.
class CvEndpointModule : public Class<CvEndpointModule, StandardModule> {
 public:
  static constexpr ClassInfo kClass{typeCode("cvep"), "CvEndpointModule", "CvEndpointModule"};
  void fields(Fields&) override;
  void render(RenderContext*) override;

 protected:
  static constexpr unsigned kOne = kPfAllPresets | kPfSingleConnection,
                            kMix = kPfAllPresets | kPfAssignable | kPfNotify;
  static constexpr ParamDecl kActivity = floatParam(496, "CV Activity", kPfKeep, 0, 1, 0, 2);
  static constexpr ParamDecl kMute1 = intParam(58, "Mute CV 1", kMix, 0, 1, 0);
  static constexpr ParamDecl kMute2 = intParam(41, "Mute CV 2", kMix, 0, 1, 0);
};

class CvIn final : public ModuleType<CvIn, CvEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvin"), "CvIn", "CvIn"}, "CV Input", "Qz05_CvIn"};
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {kActivity, portParam(337, "CV 1 Out", 0, kOne), portParam(338, "CV 2 Out", 1, kPfAllPresets),
              portParam(351, "CV1 Dest Port", 0), portParam(352, "CV2 Dest Port", 1, kOne), kMute1, kMute2});
  static constexpr PortDecl kPorts[] = {busPort("CV 1 In", kCvPort, kInputPort, 0, 337, kPortHidden),
                                        busPort("CV 2 In", kCvPort, kInputPort, 1, 338, kPortHidden),
                                        busPort("CV 1 Out", kCvPort, kOutputPort, 0, 351),
                                        busPort("CV 2 Out", kCvPort, kOutputPort, 1, 352)};
};

class CvOut final : public ModuleType<CvOut, CvEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvot"), "CvOut", "CvOut"}, "CV Output", "Qz05_CvOut"};
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {portParam(337, "CV 1 In", 0), portParam(338, "CV 2 In", 1), portParam(351, "CV1 Dest Port", 0, kOne),
              portParam(352, "CV2 Dest Port", 1, kOne), kActivity, kMute1, kMute2});
  static constexpr PortDecl kPorts[] = {busPort("CV 1 In", kCvPort, kInputPort, 0, 337),
                                        busPort("CV 2 In", kCvPort, kInputPort, 1, 338),
                                        busPort("CV 1 Out", kCvPort, kOutputPort, 0, 351, kPortHidden),
                                        busPort("CV 2 Out", kCvPort, kOutputPort, 1, 352, kPortHidden)};
};

}  // namespace quarlo_module
