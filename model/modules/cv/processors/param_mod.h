/*
 * Declares a module with two independent voices, each pairing one control input with one parameter
 * elsewhere in the project. The choices live in the per-voice parameters, while voices_ holds what
 * was resolved from them and what was last sent, so it can be rebuilt from the parameters at any
 * time.
 */
#pragma once
#include "model/modules/cv/param_modulation.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Two control signals, each of which moves a parameter of another module of the project.
class ParamMod final : public ModuleType<ParamMod> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("pmod"), "ParamMod", "ParamMod"}, "Param Mod", "Qz05_ParamMod"};
  enum Param : unsigned {
    kMin = 63,  // as the target shows it, and so the next two
    kMax = 64,
    kOutValue = 271,
    kMute = 58,
    kAutoScale = 176,  // -1 to 1 covers the range
    kCvIn1 = 83,
    kCvIn2 = 84,
  };
  static constexpr unsigned kVoices = 2, kSet = kPfAssignable | kPfNotify;
  // kMute starts at 1, so a voice writes nothing until it is unmuted. Parameters with kVoices
  // values are read with the same index as voices_.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kModTargetModule, "ModuleId", kPfNotify, 0, 10000, 0, kVoices),
              intParam(kModTargetParam, "ParamId", kPfNotify, 0, 10000, 0, kVoices),
              intParam(kModTargetIndex, "ParamIndex", kSet, 1, 128, 1, kVoices),
              floatParam(kMin, "Min/Base Value", kSet, -99999, 99999, 0, kVoices),
              floatParam(kMax, "Max Value", kSet, -99999, 99999, 1, kVoices),
              intParam(kMute, "Mute", kPfAssignable, 0, 1, 1, kVoices), intParam(kModDataRate, "Data Rate", 0, 0, 2, 0),
              intParam(kAutoScale, "AutoScale", kPfNotify, 0, 1, 1, kVoices),
              floatParam(kOutValue, "Out Value", kPfKeep, -1000, 1000, 0, kVoices), portParam(kCvIn1, "Ctl Port 1", 0),
              portParam(kCvIn2, "Ctl Port 2", 1)});
  static constexpr PortDecl kPorts[] = {{"CV In 1", kCvPort, kInputPort, 0, kCvIn1},
                                        {"CV In 2", kCvPort, kInputPort, 1, kCvIn2}};

  void initProductionData() override;
  void moduleWillBeDeleted(StandardModule*) override;
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

 private:
  struct Voice {
    unsigned moduleId = 0, paramId = 0;  // of the target, once it was found; else 0
    // Stops growing once it reaches the interval of the data rate. An unchanged value does not set
    // it back, so the next change goes out at once.
    float rateTimer = 0;                 // ms since it last wrote
    // As the target stores it, so without the amount that shownFrom adds for display.
    float lastValue = 0;
    bool forceSend = false;
  };
  StandardModule* findModule(unsigned id) const;
  // Gives an empty target when no module is set, and drops an id that no longer leads to a module.
  ModulatedParam targetOf(unsigned voice);
  void setupTargetParam(unsigned voice);
  void takeRangeOfTarget(unsigned voice);
  void updateModulationTargets();
  void renderVoice(const RenderContext&, unsigned voice, const float* cv);

  Voice voices_[kVoices];
};

}  // namespace quarlo_module
