/*
 * Describes a source of control signals to the rack in constant tables and keeps its running
 * state. The tables list parameters and ports, and render() finds its buffers by the port ids
 * named there. Settings live in the parameters and are read anew for each rendered block. The
 * members keep what must last between blocks: phases, last outputs, the scope's timer and the
 * marks that events and parameter changes leave for render().
 */
#pragma once
#include <array>

#include "model/media/clock_watcher.h"
#include "model/modules/cv/param_modulation.h"
#include "model/nodes/lfo_voice.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Two slow oscillators, free or locked to the beat, and their sum or product. The first can drive a parameter of
// another module. The library has it with one voice too.
class DualLfo final : public ModuleType<DualLfo> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("dlfo"), "DualLfo", "DualLfo"}, "Dual LFO", "Qz05_DualLfo"};
  enum Param : unsigned {
    kWaveform = 124,
    kPulseWidth = 125,
    kHardSync = 17,
    kBaseUnit = 126,
    kFrequency = 127,
    kStartPhase = 128,
    kRectify = 102,
    kInvert = 29,
    kLevel = 112,
    kMute = 58,
    kMixOp = 129,
    kScopeInput = 117,
    kReset = 130,
    kResetVoice = 425,
    kOutputValue = 12,
    kTimeValue = 329,
    kClockIn = 28,
    kOutA = 225,
    kOutB = 226,
    kOutMix = 227,
    kRunMode = 143,
    kRunState = 150,
    kLockToClock = 552,
  };
  // The command's argument is an Integer with the voice, counted from 0; without one,
  // handleEvent() does nothing more.
  enum Command : unsigned { kResetOneVoice = 1705 };
  // kWithTransport, the default, ties the run state to the transport in both directions; kOnItsOwn
  // leaves it to kRunState alone.
  enum RunMode { kWithTransport, kOnItsOwn };
  enum MixOp { kAdd, kMultiply };
  static constexpr unsigned kSet = kPfAssignable | kPfNotify, kAction = kPfAction | kSet;
  // After the flags come the least, the greatest and the default value, then the number of items
  // where there are several: Level goes from 0 to 1, starts at 0.5 and has two items, read by
  // voice number. ScopeInput starts at 2, which is the mix. The kMod ids come from
  // param_modulation.h, whose helpers read and write these rows.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(kWaveform, "Waveform", kPfAssignable, 0, 4, 3, 2),
                                       floatParam(kPulseWidth, "PulseWidth", kPfAssignable, 1, 99, 50, 2),
                                       intParam(kHardSync, "HardSync", kPfAssignable, 0, 32, 0, 2),
                                       intParam(kBaseUnit, "BaseUnit", kSet, 0, 4, 2, 2),
                                       floatParam(kFrequency, "Frequency / Period", kSet, 0.01f, 100, 16, 2),
                                       floatParam(kStartPhase, "StartPhase", kSet, 0, 360, 0, 2),
                                       intParam(kRectify, "Rectify", kPfAssignable, 0, 1, 0, 2),
                                       intParam(kInvert, "Invert", kPfAssignable, 0, 1, 0, 2),
                                       floatParam(kLevel, "Level", kPfAssignable, 0, 1, 0.5f, 2),
                                       intParam(kMute, "Mute", kPfAssignable, 0, 1, 0, 2),
                                       intParam(kMixOp, "MixOp", kPfAssignable, 0, 1, 0),
                                       intParam(kScopeInput, "ScopeInput", 0, 0, 2, 2),
                                       intParam(kReset, "Reset", kAction, 0, 1, 0),
                                       intParam(kResetVoice, "Reset Voice", kAction, 0, 1, 0, 2),
                                       floatParam(kOutputValue, "Output Value", 0, -1, 1, 0),
                                       floatParam(kTimeValue, "Time Value", 0, 0, 10000, 0),
                                       portParam(kClockIn, "Clock In Port", 0),
                                       portParam(kOutA, "Ctl Out Port", 0),
                                       portParam(kOutB, "Ctl Out Port", 1),
                                       portParam(kOutMix, "Ctl Out Port", 2),
                                       floatParam(kModMin, "Ouput Min Value", kSet, -99999, 99999, -1),
                                       floatParam(kModMax, "Output Max Value", kSet, -99999, 99999, 1),
                                       intParam(kRunMode, "RunMode", kSet, 0, 1, 0),
                                       intParam(kRunState, "RunState", kPfAllPresets | kPfRunState | kSet, 0, 1, 0),
                                       intParam(kModTargetModule, "ModuleId", kPfNotify, 0, 10000, 0),
                                       intParam(kModTargetParam, "ParamId", kPfNotify, 0, 10000, 0),
                                       intParam(kModTargetIndex, "ParamIndex", kSet, 1, 128, 1),
                                       intParam(kModMute, "Mute Param Mod", kSet, 0, 1, 0),
                                       intParam(kModDataRate, "Data Rate", kPfNotify, 0, 2, 0),
                                       intParam(kLockToClock, "Lock Lfo To Clock", 0, 0, 1, 0)});
  // The last entry of a row is the id by which render() asks for the port's buffer.
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, kClockIn},
                                        {"LFO Out A", kCvPort, kOutputPort, 0, kOutA},
                                        {"LFO Out B", kCvPort, kOutputPort, 1, kOutB},
                                        {"LFO Out Mix", kCvPort, kOutputPort, 2, kOutMix}};
  // Must agree with the item counts in kParams. The outputs rest on it too: voices 0 and 1 write
  // to slots 0 and 1, and slot 2 is the mix, so a third voice would write into the mix.
  static constexpr unsigned kMaxVoices = 2;

  void fields(Fields&) override;
  void copyFrom(Object* source) override;
  void fileWasLoaded() override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void moduleWillBeDeleted(StandardModule*) override;
  void autoConnect() override { autoConnectPort(kClockIn, kClockPort, kPlainSignal, kOutputPort); }
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWillBeSet(unsigned n) override;
  void presetWasSet(unsigned n) override;
  void reset() override;
  void resetVoice(unsigned voice);
  void render(RenderContext*) override;

 private:
  // Each voice reads the beat through a watcher of its own. lastOutput fills the buffers while the
  // module is paused, so a stop holds the level and does not drop to 0.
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

  // Either 1 or 2: set to 1 if the waveform has a single item, stored in the file, and taken over
  // by copyFrom().
  uint32_t numVoices_ = kMaxVoices;
  // running_ may differ from kRunState for some blocks while the master clock starts or stops.
  // recalcNeeded_ begins as true so that the first render works out the increments.
  bool running_ = false, recalcNeeded_ = true;
  bool hasRun_ = false;  // in this preset; until then it has no value for its target
  std::array<Voice, kMaxVoices> voices_;
  float scopeTimer_ = 0;  // ms
  // Null at first, so the code for events, parameters and rendering tests it before use.
  Ref<quarlo_node::ParamModNode> paramMod_;
};

}  // namespace quarlo_module
