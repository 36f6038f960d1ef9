#pragma once
#include <array>

#include "model/media/clock_watcher.h"
#include "model/modules/cv/param_mod_node.h"
#include "model/nodes/lfo_voice.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Two slow oscillators, free or locked to the beat, and their sum or product. The first can drive a parameter of
// another module. The library has it with one voice too.
class DualLfo final : public ModuleType<DualLfo> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("dlfo"), "DualLfo", "DualLfo"}, "Dual LFO", "Qz05_DualLfo"};
  static constexpr unsigned kSet = kPfAssignable | kPfNotify, kAction = kPfAction | kSet;
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(124, "Waveform", kPfAssignable, 0, 4, 3, 2),
                                       floatParam(125, "PulseWidth", kPfAssignable, 1, 99, 50, 2),
                                       intParam(17, "HardSync", kPfAssignable, 0, 32, 0, 2),
                                       intParam(126, "BaseUnit", kSet, 0, 4, 2, 2),
                                       floatParam(127, "Frequency / Period", kSet, 0.01f, 100, 16, 2),
                                       floatParam(128, "StartPhase", kSet, 0, 360, 0, 2),
                                       intParam(102, "Rectify", kPfAssignable, 0, 1, 0, 2),
                                       intParam(29, "Invert", kPfAssignable, 0, 1, 0, 2),
                                       floatParam(112, "Level", kPfAssignable, 0, 1, 0.5f, 2),
                                       intParam(58, "Mute", kPfAssignable, 0, 1, 0, 2),
                                       intParam(129, "MixOp", kPfAssignable, 0, 1, 0),
                                       intParam(117, "ScopeInput", 0, 0, 2, 2),
                                       intParam(130, "Reset", kAction, 0, 1, 0),
                                       intParam(425, "Reset Voice", kAction, 0, 1, 0, 2),
                                       floatParam(12, "Output Value", 0, -1, 1, 0),
                                       floatParam(329, "Time Value", 0, 0, 10000, 0),
                                       portParam(28, "Clock In Port", 0),
                                       portParam(225, "Ctl Out Port", 0),
                                       portParam(226, "Ctl Out Port", 1),
                                       portParam(227, "Ctl Out Port", 2),
                                       floatParam(331, "Ouput Min Value", kSet, -99999, 99999, -1),
                                       floatParam(332, "Output Max Value", kSet, -99999, 99999, 1),
                                       intParam(143, "RunMode", kSet, 0, 1, 0),
                                       intParam(150, "RunState", kPfAllPresets | kSet, 0, 1, 0),
                                       intParam(120, "ModuleId", kPfNotify, 0, 10000, 0),
                                       intParam(121, "ParamId", kPfNotify, 0, 10000, 0),
                                       intParam(123, "ParamIndex", kSet, 1, 128, 1),
                                       intParam(381, "Mute Param Mod", kSet, 0, 1, 0),
                                       intParam(65, "Data Rate", kPfNotify, 0, 2, 0),
                                       intParam(552, "Lock Lfo To Clock", 0, 0, 1, 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, 28},
                                        {"LFO Out A", kCvPort, kOutputPort, 0, 225},
                                        {"LFO Out B", kCvPort, kOutputPort, 1, 226},
                                        {"LFO Out Mix", kCvPort, kOutputPort, 2, 227}};
  static constexpr unsigned kMaxVoices = 2;

  void fields(Fields&) override;
  void copyFrom(Object* source) override;
  void fileWasLoaded() override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void moduleWillBeDeleted(StandardModule*) override;
  void autoConnect() override { autoConnectPort(28, kClockPort, 0, kOutputPort); }
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWillBeSet(unsigned n) override;
  void presetWasSet(unsigned n) override;
  void reset() override;
  void resetVoice(unsigned voice);
  void render(RenderContext*) override;

 private:
  struct Voice {
    music::LfoVoice lfo;
    quarlo_model::ClockWatcher clock;
    float lastOutput = 0;
  };
  using Outputs = std::array<float*, 3>;
  music::LfoSettings settings(unsigned voice) const;
  void recalcValueIncrements(const RenderContext&);
  void followTransport(const RenderContext&);
  void renderVoices(RenderContext&, const double* beats, const Outputs&);
  float mix(float a, float b) const;
  void showScope(const Outputs&, unsigned frame, double beat);

  uint32_t numVoices_ = kMaxVoices;
  bool running_ = false, recalcNeeded_ = true;
  std::array<Voice, kMaxVoices> voices_;
  float scopeTimer_ = 0;  // ms
  Ref<quarlo_node::ParamModNode> paramMod_;
};

}  // namespace quarlo_module
