/*
 * Declares two modules that pass a pair of control channels straight through, one for each
 * direction across the edge of a stack. The base holds the parameter ids, the shared rows and the
 * only render; the derived types add just their parameter and port tables. CvIn hides its input
 * ports and CvOut its output ports, yet both keep all four, because render addresses inputs and
 * outputs by the same channel index in either type.
 */
#pragma once
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Where two control signals enter or leave a stack beside its input and output.
class CvEndpointModule : public Declared<CvEndpointModule, Class<CvEndpointModule, StandardModule>> {
 public:
  static constexpr ClassInfo kClass{typeCode("cvep"), "CvEndpointModule", "CvEndpointModule"};
  enum Param : unsigned {
    kCvIn1 = 337,
    kCvIn2 = 338,
    kCvOut1 = 351,
    kCvOut2 = 352,
    kActivity = 496,
    kMute1 = 58,
    kMute2 = 41,
  };
  void preProdSetup(EngineContext*) override;
  void render(RenderContext*) override;

 protected:
  static constexpr unsigned kOne = kPfAllPresets | kPfSingleConnection,
                            kMix = kPfAllPresets | kPfAssignable | kPfNotify;
  // The last argument gives one element to each channel, since render writes the row at index 0
  // and index 1.
  static constexpr ParamDecl kActivityRow = floatParam(kActivity, "CV Activity", kPfKeep, 0, 1, 0, 2);
  // A mute of 0 lets the channel pass, so with these defaults both channels are open. render reads
  // the value as a plain yes or no.
  static constexpr ParamDecl kMute1Row = intParam(kMute1, "Mute CV 1", kMix, 0, 1, 0);
  static constexpr ParamDecl kMute2Row = intParam(kMute2, "Mute CV 2", kMix, 0, 1, 0);

 private:
  // Index k here must be the same channel as port index k and element k of kActivity, because
  // render uses one counter for all three.
  std::array<unsigned, 2> muteOffsets_{};  // by channel; the two types have their rows in different places
};

class CvIn final : public ModuleType<CvIn, CvEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvin"), "CvIn", "CvIn"}, "CV Input", "Qz05_CvIn"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {kActivityRow, portParam(kCvIn1, "CV 1 Out", 0, kOne), portParam(kCvIn2, "CV 2 Out", 1, kPfAllPresets),
       portParam(kCvOut1, "CV1 Dest Port", 0), portParam(kCvOut2, "CV2 Dest Port", 1, kOne), kMute1Row, kMute2Row});
  // The port index, not the place in this table, ties a port to its channel: 0 goes with kMute1
  // and 1 with kMute2.
  static constexpr PortDecl kPorts[] = {busPort("CV 1 In", kCvPort, kInputPort, 0, kCvIn1).hidden(),
                                        busPort("CV 2 In", kCvPort, kInputPort, 1, kCvIn2).hidden(),
                                        busPort("CV 1 Out", kCvPort, kOutputPort, 0, kCvOut1),
                                        busPort("CV 2 Out", kCvPort, kOutputPort, 1, kCvOut2)};
};

class CvOut final : public ModuleType<CvOut, CvEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvot"), "CvOut", "CvOut"}, "CV Output", "Qz05_CvOut"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {portParam(kCvIn1, "CV 1 In", 0), portParam(kCvIn2, "CV 2 In", 1), portParam(kCvOut1, "CV1 Dest Port", 0, kOne),
       portParam(kCvOut2, "CV2 Dest Port", 1, kOne), kActivityRow, kMute1Row, kMute2Row});
  static constexpr PortDecl kPorts[] = {busPort("CV 1 In", kCvPort, kInputPort, 0, kCvIn1),
                                        busPort("CV 2 In", kCvPort, kInputPort, 1, kCvIn2),
                                        busPort("CV 1 Out", kCvPort, kOutputPort, 0, kCvOut1).hidden(),
                                        busPort("CV 2 Out", kCvPort, kOutputPort, 1, kCvOut2).hidden()};
};

}  // namespace quarlo_module
