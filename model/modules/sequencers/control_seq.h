#pragma once
#include "model/media/clock_watcher.h"
#include "model/modules/cv/param_mod_node.h"
#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/step_glide.h"

namespace quarlo_module {

// Steps that hold numbers: they come out as a control signal, and can drive a parameter of another module. The library
// has it as several types: for intervals, velocities, modulation.
class ControlSeq final : public ModuleType<ControlSeq, Sequencer> {
 public:
  static constexpr ModuleDecl kClass =
      ModuleDecl{{typeCode("cseq"), "ControlSeq", "CtlSeq"}, "CV Sequencer", "Qz05_CtlSeq", "CtlSeq"}.editedBy(
          "ControlSeq");
  static constexpr auto kParams = extend(
      Sequencer::kParams,
      {intParam(kSeqRangeID, "Range", kSet | kPfOneBased, 0, 5, 0).internal("MainScaleMode"),
       floatParam(kSeqMinValueID, "SeqMinValue", kPfKeep, -99999, 99999, -12),
       floatParam(kSeqMaxValueID, "SeqMaxValue", kPfKeep, -99999, 99999, 12),
       intParam(kSeqInvertID, "Invert", kAction | kPfRandomize, 0, 1, 0),
       intParam(175, "Step Interp Mode", kSet | kPfOneBased, 0, 1, 0),
       intParam(216, "CtlOutSubtype", kPfNotify, 0, 3, 0), floatParam(105, "Slew", kSet, 0, 1, 0),
       floatParam(278, "StepCurveValue", kLane | kPfOneBased, -1, 1, 0, kFirstSteps), portParam(431, "Trigger Out", 2),
       portParam(432, "Curr Step Out", 3), floatParam(331, "CustomMinValue", kSet, -1000, 1000, -1),
       floatParam(332, "CustomMaxValue", kSet, -1000, 1000, 1), intParam(kSeqLabelModeID, "Label Mode", 0, 0, 2, 0),
       intParam(120, "ModuleId", kPfNotify, 0, 10000, 0), intParam(121, "ParamId", kPfNotify, 0, 10000, 0),
       intParam(123, "ParamIndex", kSet, 1, 128, 1), intParam(381, "Mute Param Mod", kSet, 0, 1, 0),
       intParam(65, "Data Rate", kPfNotify, 0, 2, 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, kSeqClockInPortID},
                                        {"Trigger In", kCvPort, kInputPort, 1, kSeqTriggerInPortID},
                                        {"CV Out", kCvPort, kOutputPort, 0, kSeqCtlOutPortID},
                                        {"Trigger Out", kCvPort, kOutputPort, 2, 431},
                                        {"Step Num Out", kCvPort, kOutputPort, 3, 432}};
  enum OutputType : int { kIntervals = 1, kVelocities = 4, kDivides = 5 };  // "CtlOutSubtype", and the port's sub type
  enum Command : unsigned { kZeroAllSteps = 5010, kRandomize = 2012 };

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void moduleWillBeDeleted(StandardModule*) override;
  void handleEvent(Event*) override;
  void autoConnect() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void handleMidiCcAssign(unsigned id, unsigned index, float value) override;
  void handleOscAssign(unsigned id, unsigned index, float value) override;
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;

  using Sequencer::resetSeq;
  void resetSeq(bool resetPosition, bool notesOff, bool restartGate) override;
  void locateClocks(float beat, float stepLength, float position, bool onStepStart) override;
  void render(RenderContext*) override;

  void zeroAllSteps();

 protected:
  void initSelf() override;

 private:
  struct Buffers;
  void renderFrame(RenderContext*, const Buffers&, unsigned frame, float slew);
  int updateRunState(const RenderContext&, int playMode, int requested);
  void setStepRange(float min, float max);
  bool rounds() const;
  float stepValue(int step) const;
  void aimGlideAnew();
  void updateOutputPort();

  quarlo_model::ClockWatcher stepTimer_;
  music::StepGlide glide_;
  float output_ = 0;  // the last one, which a slewed output starts from
  Ref<quarlo_node::ParamModNode> paramMod_;
};

}  // namespace quarlo_module
