#pragma once
#include "model/nodes/gliding_delay.h"
#include "model/rack/module/module_type.h"

// Modules that move a signal in time, or give it a length.
namespace quarlo_module {

// What is clocked behind it runs early or late.
class ClockOffset final : public ModuleType<ClockOffset> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("coff"), "ClockOffset", "ClockOffset"}, "Clock Offset", "Qz05_ClockOffset"};
  enum Param : unsigned { kOffsetBeats = 104, kClockIn = 211, kClockOut = 336 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kOffsetBeats, "Offset", kPfAssignable, -1, 1, 0),
                                       portParam(kClockIn, "Clock In", 0), portParam(kClockOut, "Clock Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, kClockIn},
                                        {"Clock Out", kClockPort, kOutputPort, 0, kClockOut}};
  void render(RenderContext*) override;
};

// Delays a control signal by note values or by a time, up to ten seconds.
class CvDelay final : public ModuleType<CvDelay> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvdl"), "CvDelay", "CvDelay"}, "CV Delay", "Qz05_CvDelay"};
  enum Param : unsigned { kLength = 16, kUnit = 126, kSlew = 105, kCvIn = 1128, kCvOut = 1192 };
  static constexpr unsigned kSet = kPfAssignable | kPfNotify;
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(kLength, "Delay Length", kSet, 1, 999, 3), intParam(kUnit, "BaseUnit", kSet, 0, 20, 8),
       floatParam(kSlew, "Slew", kSet, 0, 10, 5), portParam(kCvIn, "CV In 1", 0), portParam(kCvOut, "CV Out 1", 0)});
  static constexpr PortDecl kPorts[] = {{"CV In 1", kCvPort, kInputPort, 0, kCvIn},
                                        {"CV Out 1", kCvPort, kOutputPort, 0, kCvOut}};

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void render(RenderContext*) override;

 private:
  void makeLine(const EngineContext&);
  void recalcDelayLength(const RenderContext&);

  Ref<MediaBuffer> line_;
  music::GlidingDelay delay_;
  int maxUnits_ = 0;
  bool lineIsNew_ = false, lengthWasEdited_ = false;
};

// Makes a gate of a note value's length from every so-manieth trigger, at once or after a delay. While it is busy with
// one it hears no others.
class GateGen final : public ModuleType<GateGen> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("ggen"), "GateGen", "GateGen"}, "Gate Generator", "Qz05_GateGen"};
  enum Param : unsigned {
    kRunState = 150,  // only stored
    kDivide = 201,
    kDelay = 545,  // a clock division, as the length
    kDelayOn = 546,
    kLength = 19,
    kClockIn = 28,
    kTriggerIn = 253,
    kGateOut = 254,
  };
  static constexpr unsigned kSet = kPfAssignable | kPfNotify;
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kRunState, "RunState", kPfAllPresets | kPfRunState | kSet, 0, 1, 0),
              intParam(kDivide, "Input Divide", kPfOneBased | kSet, 1, 999, 1),
              intParam(kDelay, "Gate Delay", kPfOneBased | kSet, 0, 18, 6),
              intParam(kDelayOn, "Delay Mode", kPfOneBased | kSet, 0, 1, 0),
              intParam(kLength, "Gate Length", kPfOneBased | kSet, 0, 18, 6), portParam(kClockIn, "Clock In Port", 0),
              portParam(kTriggerIn, "Gate Input", 0), portParam(kGateOut, "Gate Output", 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, kClockIn},
                                        {"Trigger In", kCvPort, kInputPort, 0, kTriggerIn},
                                        {"Gate Out", kCvPort, kOutputPort, 0, kGateOut}};

  void initProductionData() override;
  void autoConnect() override { autoConnectPort(kClockIn, kClockPort, kPlainSignal, kOutputPort); }
  void handleEvent(Event*) override;
  void reset() override { busy_ = false; }
  void render(RenderContext*) override;

 private:
  bool busy_ = false, triggerWasHigh_ = false;
  int triggers_ = 0;  // since the last gate
  double opens_ = 0, closes_ = 0, lastBeat_ = 0;
};

}  // namespace quarlo_module
