#pragma once
#include "model/modules/audio/switches/switch_module.h"

// They switch hard, from one control frame to the next. Under Bypass the first port is the chosen one.
namespace quarlo_module {

// One of several control signals.
class CvSwitch2 final : public ModuleType<CvSwitch2, SwitchModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvs2"), "CvSwitch2", "CvSwitch2"}, "CV Switch", "Qz05_CvSwitch"};
  enum : unsigned { kFirstInput = 1128, kCvOut = 254 };
  static ModuleMeta* createModuleMeta(unsigned size) { return describe(kClass, kParams, {kInputs, kOutput}, size); }
  void fields(Fields& f) override {
    ModuleType::fields(f);
    sizeField(f);
  }
  void render(RenderContext*) override;

 private:
  static constexpr Ports kInputs{{"CV In", kCvPort, kInputPort, 2, kFirstInput}, nullptr};
  static constexpr Ports kOutput{{"CV Out", kCvPort, kOutputPort, 0, kCvOut}, "CV Out"};
};

// A control signal to one of several outputs; the others carry 0.
class CvSwitchOut final : public ModuleType<CvSwitchOut, SwitchModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvso"), "CvSwitchOut", "CvSwitchOut"}, "CV Switch", "Qz05_CvSwitchOut"};
  enum : unsigned { kCvIn = 1128, kFirstOutput = 1192 };
  static ModuleMeta* createModuleMeta(unsigned size) { return describe(kClass, kParams, {kInput, kOutputs}, size); }
  void fields(Fields& f) override {
    ModuleType::fields(f);
    sizeField(f);
  }
  void render(RenderContext*) override;

 private:
  static constexpr Ports kInput{{"Cv In", kCvPort, kInputPort, 2, kCvIn}, "CV In"};
  static constexpr Ports kOutputs{{"CV Out", kCvPort, kOutputPort, 0, kFirstOutput}, nullptr};
};

}  // namespace quarlo_module
