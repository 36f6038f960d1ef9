/*
 * Declares a step sequencer module driven by clock and trigger inputs, with outputs for the gate,
 * a trigger and the step number. The base sequencer's parameters are extended by a gate time and a
 * divide input. gateOf gives the gate length of a step and pulsesOf the number of pulses it is
 * split into, while gateGenerator_ keeps the place within the step between calls.
 */
#pragma once
#include "model/modules/sequencers/gate_generator.h"
#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/step_length.h"

namespace quarlo_module {

// Each step holds the part of it during which the gate is open. An input divides the steps into repeated gates.
class GateSeq final : public ModuleType<GateSeq, Sequencer> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("gseq"), "GateSeq", "GateSeq"}, "Gate Sequencer", "Qz05_GateSeq"};
  // kParams puts these in one list with the parameters of Sequencer, so a new id must not repeat
  // one used there.
  enum Param : unsigned { kGateTime = 31, kDivideIn = 32 };
  static constexpr auto kParams =
      extend(Sequencer::kParams,
             {floatParam(kGateTime, "Gate Time", kPfAssignable, 0, 2, 1).internal("LengthScale"),
              ParamDecl{kDivideIn, "Divide In Port", kPortRefListParam, kPfList, 4, 3, 0, 0},
              portParam(kSeqTriggerOutPortID, "Trigger Out", 1), portParam(kSeqStepOutPortID, "Curr Step Out", 2)});
  static constexpr PortDecl kPorts[] = {kClockIn,
                                        kTriggerIn,
                                        {"Divide In", kCvPort, kInputPort, 3, kDivideIn},
                                        {"Gate Out", kCvPort, kOutputPort, 0, kSeqCtlOutPortID, 1, kGateSignal},
                                        {"Trigger Out", kCvPort, kOutputPort, 1, kSeqTriggerOutPortID, 1, kGateSignal},
                                        {"Step Num Out", kCvPort, kOutputPort, 2, kSeqStepOutPortID, 1, kGateSignal}};

  void autoConnect() override;
  void handleEvent(Event*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;
  void handleOscAssign(unsigned id, unsigned index, float value) override;

  void render(RenderContext*) override;
  const SequencerGrid& gridPages() const override;
  void locateClocks(double beat, const music::LocatedStep&) override;

 private:
  float gateOf(int step) const;  // as "Gate Time" has adjusted it
  // A gate of exactly 1 gets one pulse, whatever divideIn_ holds. The comparison has no tolerance:
  // 0.99 already takes the count that divideCount makes of divideIn_.
  unsigned pulsesOf(float gate) const { return gate == 1 ? 1 : unsigned(music::divideCount(divideIn_)); }

  GateGenerator gateGenerator_;
  float divideIn_ = 0;  // as the last step began
};

}  // namespace quarlo_module
