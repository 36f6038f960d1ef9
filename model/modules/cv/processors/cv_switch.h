/*
 * Describes a four-way switch to the rack and holds what it needs between blocks. The current
 * choice is itself a parameter, so it can be set from outside as well as by render(). The selector
 * and the clock watcher live as long as the module, so what they keep carries over from one block
 * to the next.
 */
#pragma once
#include "model/media/clock_watcher.h"
#include "model/music/switch_selector.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Passes one of four control signals on, chosen by the beat, by triggers or by a fifth signal. It has no bypass.
class CvSwitch final : public ModuleType<CvSwitch> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvsw"), "CvSwitch", "CvSwitch"}, "CV Switch", "Qz05_CvSwitch"};
  enum Param : unsigned {
    kMode = 178,
    kBeatLength = 179,
    kProgRange = 180,
    kChoice = 181,
    kClockIn = 28,
    kTriggerIn = 253,
    kProgramIn = 62,
    kInA = 337,
    kInB = 338,
    kInC = 339,
    kInD = 340,
    kCvOut = 254,
  };
  // Switch Value is stored as 0 to 3, the index that render() uses, but is marked as one-based: a
  // modulator that drives it sees 1 to 4.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kMode, "Switch Mode", 0, 0, 2, 0), intParam(kBeatLength, "Beat Length", 0, 1, 1000, 4),
              intParam(kProgRange, "Prog Range", 0, 0, 2, 0),
              intParam(kChoice, "Switch Value", kPfAssignable | kPfOneBased, 0, 3, 0),
              portParam(kClockIn, "Clock In Port", 0), portParam(kTriggerIn, "Trig In", 0),
              portParam(kProgramIn, "CV Prog In", 1), portParam(kInA, "CV In A", 2), portParam(kInB, "CV In B", 3),
              portParam(kInC, "CV In C", 4), portParam(kInD, "CV In D", 5), portParam(kCvOut, "CV Out", 0)});
  // Clock and control inputs are counted apart, so Clock In and Trig In both have number 0.
  static constexpr PortDecl kPorts[] = {
      {"Clock In", kClockPort, kInputPort, 0, kClockIn},  {"Trig In", kCvPort, kInputPort, 0, kTriggerIn},
      {"CV Prog In", kCvPort, kInputPort, 1, kProgramIn}, {"CV In A", kCvPort, kInputPort, 2, kInA},
      {"CV In B", kCvPort, kInputPort, 3, kInB},          {"CV In C", kCvPort, kInputPort, 4, kInC},
      {"CV In D", kCvPort, kInputPort, 5, kInD},          {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};

  void autoConnect() override { autoConnectPort(kClockIn, kClockPort, kPlainSignal, kOutputPort); }
  void handleEvent(Event*) override;
  void reset() override;
  void render(RenderContext*) override;

 private:
  music::SwitchSelector selector_;
  // Has to read the beat in each frame before isNewBeat() is asked.
  ClockWatcher clock_;
};

}  // namespace quarlo_module
