/*
 * Ties a parameter table, a gate input and a control signal output to a music::Ahdsr, which keeps
 * the running envelope from one render call to the next. What the user sets lives in parameters,
 * and settings() turns it into the form that the envelope takes. A time can come in two ways: as a
 * parameter value in seconds, or from a controller as a share of a shorter span that depends on
 * kRange. The modulation of another module has a node of its own, paramMod_, and the kMod
 * parameters, whose ids are not in the enum of this class.
 */
#pragma once
#include "model/modules/cv/param_modulation.h"
#include "model/music/ahdsr.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// A gate becomes an envelope of five stages: a control signal, and the movement of a parameter of another module.
class Envelope final : public ModuleType<Envelope> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("benv"), "Envelope", "Envelope"}, "AHDSR Envelope", "Qz05_Envelope"};
  // The numbers identify parameters and follow no order of stages: Hold has 269, after Sustain.
  // kGateIn and kCvOut are ids too, and kPorts uses them to tie each port to its parameter.
  enum Param : unsigned {
    kAttack = 266,  // seconds, as all times
    kDecay = 267,
    kSustain = 268,
    kHold = 269,
    kRelease = 270,
    kAttackCurve = 272,
    kDecayCurve = 273,
    kReleaseCurve = 274,
    kRange = 275,
    kTimeMode = 276,  // only stored, as the next
    kMode = 277,
    kGateIn = 52,
    kCvOut = 254,
    kCurrValue = 382,
    kCurrTime = 329,
    kCurrStage = 383,
    kReset = 130,
    kRunState = 150,
  };
  enum Command : unsigned { kTrigger = 5018 };
  enum Range : int { kLowRange, kMediumRange, kHighRange, kExponentialRange };
  // Indexed by Range, so the order must match the enum. The default kRange of 1 picks 10 seconds,
  // although the parameter itself takes up to 1000.
  static constexpr float kLongestTime[] = {1, 10, 100, 50};  // on a knob or controller, by range

  // Shared by parameters that can be assigned to a controller and also notify; those with only one
  // of the two name their flag directly.
  static constexpr unsigned kSet = kPfAssignable | kPfNotify;
  // Adds to the table of StandardModule, so the common parameters stay. kCurrStage runs from 0 to
  // 5, six values for five stages. kModMin and kModMax start at 0 and 1, the same span as
  // kCurrValue.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kAttack, "Attack", kSet, 0, 1000, 0.5f),
                                       floatParam(kAttackCurve, "Attack Curve", kSet, -1, 1, 0.4f),
                                       floatParam(kHold, "Hold Time", kPfAssignable, 0, 1000, 0.5f),
                                       floatParam(kDecay, "Decay", kSet, 0, 1000, 0.5f),
                                       floatParam(kDecayCurve, "Decay Curve", kSet, -1, 1, 0.4f),
                                       floatParam(kSustain, "Sustain", kPfAssignable, 0, 1, 0.5f),
                                       floatParam(kRelease, "Release", kSet, 0, 1000, 0.5f),
                                       floatParam(kReleaseCurve, "Release Curve", kSet, -1, 1, 0.4f),
                                       intParam(kRange, "Env Range", 0, 0, 2, 1),
                                       intParam(kTimeMode, "Time Mode", kPfAssignable, 0, 1, 0),
                                       intParam(kMode, "Env Mode", kPfAssignable, 0, 1, 0),
                                       portParam(kGateIn, "Gate In", 0),
                                       portParam(kCvOut, "Ctl Dest Port", 0),
                                       floatParam(kModMin, "Ouput Min Value", kPfKeep, -99999, 99999, 0),
                                       floatParam(kModMax, "Output Max Value", kPfKeep, -99999, 99999, 1),
                                       floatParam(kCurrValue, "Curr Value", 0, 0, 1, 0),
                                       floatParam(kCurrTime, "Time Value", 0, 0, 1, 0),
                                       intParam(kCurrStage, "Curr Env Stage", 0, 0, 5, 0),
                                       intParam(kReset, "Reset", kPfAction | kSet, 0, 1, 0),
                                       intParam(kRunState, "RunState", kPfAllPresets | kPfRunState | kSet, 0, 1, 0),
                                       intParam(kModTargetModule, "ModuleId", kPfNotify, 0, 10000, 0),
                                       intParam(kModTargetParam, "ParamId", kPfNotify, 0, 10000, 0),
                                       intParam(kModTargetIndex, "ParamIndex", kSet, 1, 128, 1),
                                       intParam(kModMute, "Mute Param Mod", kSet, 0, 1, 0),
                                       intParam(kModDataRate, "Data Rate", kPfNotify, 0, 2, 0)});
  static constexpr PortDecl kPorts[] = {{"Gate In", kCvPort, kInputPort, 0, kGateIn},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void moduleWillBeDeleted(StandardModule*) override;
  void autoConnect() override;
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void handleMidiCcAssign(unsigned id, unsigned index, float value) override;
  void handleOscAssign(unsigned id, unsigned index, float value) override;
  void render(RenderContext*) override;

 private:
  // The result lets a caller treat any other parameter in another way.
  bool setTimeFromController(unsigned id, float share);  // false: it is no time
  // Const, so gathering the settings leaves the envelope and the gate state as they are.
  music::Ahdsr::Settings settings(const RenderContext&) const;

  music::Ahdsr envelope_;
  // A member, since a gate can stay high across the border of two blocks.
  bool gateWasHigh_ = false;
  float scopeTimer_ = 0;  // ms
  Ref<quarlo_node::ParamModNode> paramMod_;
};

}  // namespace quarlo_module
