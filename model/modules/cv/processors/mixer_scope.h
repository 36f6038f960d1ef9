/*
 * Describes a mixer for three control signals, with a tap for a scope, in tables of parameters and
 * ports. The levels, switches and operators are parameters that render() reads once for each
 * block. What the scope shows passes through the output value parameter, and the timer is the one
 * thing the module itself keeps between blocks.
 */
#pragma once
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Adds or multiplies three control signals, and shows one point of that, or a fourth signal, on a scope.
class MixerScope final : public ModuleType<MixerScope> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mixs"), "MixerScope", "MixerScope"}, "Mixer Scope", "Qz05_MixerScope"};
  enum Param : unsigned {
    kLevel = 112,
    kMute = 58,
    kSolo = 113,
    kMixOpA = 115,  // of A and B
    kMixOpB = 116,  // of that and C
    kScopeInput = 117,
    kScopeRange = 118,  // the panel's, as the next
    kScopeSpeed = 119,
    kOutputValue = 12,
    kInA = 83,
    kInB = 84,
    kInC = 85,
    kAuxIn = 86,
    kCvOut = 254,
  };
  // The values of both operator parameters; each starts at 0 and so adds.
  enum MixOp : int { kAdd, kMultiply };
  // The number of items for level, mute and solo. render() names its three inputs one by one, so a
  // larger number alone adds no input.
  static constexpr unsigned kInputs = 3;
  // ScopeInput follows the order of the points in render(): 0 to 2 are the inputs, 3 is A with B,
  // 4, the default, is the output, and 5 is the fourth signal.
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {floatParam(kLevel, "Level", kPfAssignable, 0, 1, 1, kInputs),
       intParam(kMute, "Mute", kPfAssignable, 0, 1, 0, kInputs),
       intParam(kSolo, "Solo", kPfAssignable, 0, 1, 0, kInputs), intParam(kMixOpA, "Mix Op A", kPfAssignable, 0, 1, 0),
       intParam(kMixOpB, "Mix Op B", kPfAssignable, 0, 1, 0), intParam(kScopeInput, "ScopeInput", 0, 0, 5, 4),
       intParam(kScopeRange, "Range Coarse", 0, 1, 200, 1), intParam(kScopeSpeed, "Speed", 0, 10, 100, 20, kInputs),
       floatParam(kOutputValue, "Output Value", 0, -1, 1, 0), portParam(kInA, "CV Port A", 0),
       portParam(kInB, "CV Port B", 1), portParam(kInC, "CV Port C", 2), portParam(kAuxIn, "CV Aux Port", 3),
       portParam(kCvOut, "Ctl Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"CV In A", kCvPort, kInputPort, 0, kInA},
                                        {"CV In B", kCvPort, kInputPort, 1, kInB},
                                        {"CV In C", kCvPort, kInputPort, 2, kInC},
                                        {"CV Aux In", kCvPort, kInputPort, 3, kAuxIn},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};
  void render(RenderContext*) override;

 private:
  // Kept between blocks, as an interval can span several of them.
  float scopeTimer_ = 0;  // ms
};

}  // namespace quarlo_module
