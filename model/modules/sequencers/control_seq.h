/*
 * Declares a sequencer module whose steps hold numbers and whose output is a signal between a
 * minimum and a maximum, with a trigger and the step number on two more ports. The parameter table
 * and the port list describe it to the rest of the program, and the overrides hook it into events,
 * presets and editing. Playing goes through render and its helper for a single frame, renderFrame.
 * The glide, the last output and the modulation node are members because they have to outlast one
 * render call.
 */
#pragma once
#include "model/modules/cv/param_modulation.h"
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
  // These numbers are ids, not positions: kInterpolation (175) stands before kSlew (105) in the
  // table below. Sort neither by the other.
  enum Param : unsigned {
    kInterpolation = 175,
    kOutputType = 216,
    kSlew = 105,
    kStepCurve = 278,
  };
  // Adds to the parameters of Sequencer. The defaults span -12 to 12, while the limits of both
  // ends are -99999 and 99999, so code that scales by the range has to cope with very wide ones,
  // and with a minimum above the maximum, which the two separate entries don't rule out.
  static constexpr auto kParams = extend(
      Sequencer::kParams,
      {intParam(kSeqRangeID, "Range", kSet | kPfOneBased, 0, 5, 0).internal("MainScaleMode"),
       floatParam(kSeqMinValueID, "SeqMinValue", kPfKeep, -99999, 99999, -12),
       floatParam(kSeqMaxValueID, "SeqMaxValue", kPfKeep, -99999, 99999, 12),
       intParam(kSeqInvertID, "Invert", kAction | kPfRandomize, 0, 1, 0),
       intParam(kInterpolation, "Step Interp Mode", kSet | kPfOneBased, 0, 1, 0),
       intParam(kOutputType, "CtlOutSubtype", kPfNotify, 0, 3, 0), floatParam(kSlew, "Slew", kSet, 0, 1, 0),
       floatLane(kStepCurve, "StepCurveValue", kLane | kPfOneBased, -1, 1, 0),
       portParam(kSeqTriggerOutPortID, "Trigger Out", 2), portParam(kSeqStepOutPortID, "Curr Step Out", 3),
       floatParam(kModMin, "CustomMinValue", kSet, -1000, 1000, -1),
       floatParam(kModMax, "CustomMaxValue", kSet, -1000, 1000, 1), intParam(kSeqLabelModeID, "Label Mode", 0, 0, 2, 0),
       intParam(kModTargetModule, "ModuleId", kPfNotify, 0, 10000, 0),
       intParam(kModTargetParam, "ParamId", kPfNotify, 0, 10000, 0),
       intParam(kModTargetIndex, "ParamIndex", kSet, 1, 128, 1), intParam(kModMute, "Mute Param Mod", kSet, 0, 1, 0),
       intParam(kModDataRate, "Data Rate", kPfNotify, 0, 2, 0)});
  // Trigger Out has the number 2 and Step Num Out the number 3 both here and in their portParam
  // entries above, so change the two places together.
  static constexpr PortDecl kPorts[] = {kClockIn,
                                        kTriggerIn,
                                        {"CV Out", kCvPort, kOutputPort, 0, kSeqCtlOutPortID},
                                        {"Trigger Out", kCvPort, kOutputPort, 2, kSeqTriggerOutPortID},
                                        {"Step Num Out", kCvPort, kOutputPort, 3, kSeqStepOutPortID}};
  // The values follow from the order: kUnset is 0, kSteps 1 and kGlides 2. A name put in between
  // would shift those behind it.
  enum Interpolation : int { kUnset, kSteps, kGlides };

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void moduleWillBeDeleted(StandardModule*) override;
  void loadParamValuesFromModule(StandardModule* source) override;
  void handleEvent(Event*) override;
  void autoConnect() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void paramWasStored(Preset&, unsigned id) override;
  void presetWasSet(unsigned n) override;
  void handleOscAssign(unsigned id, unsigned index, float value) override;
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;

  void render(RenderContext*) override;
  void locateClocks(double beat, const music::LocatedStep&) override;

  const SequencerGrid& gridPages() const override;
  bool gr_needsGridButtonTimer() const override { return true; }
  bool gr_CurrModeSupportsFineAdjust(GridSurface*) const override;

  void zeroAllSteps();
  // Only stores the choice; no port is connected by this call.
  void setAutoConnectCV(bool connects) { autoConnectCV_ = connects; }

 private:
  // Declared without its members, which is enough to pass it by reference. The definition must
  // come before the body of renderFrame.
  struct Buffers;
  void renderFrame(RenderContext*, const Buffers&, unsigned frame, float slew);
  void setStepRange(float min, float max);
  music::ValueRange customRange(const Preset&) const override;
  bool rounds() const;
  float stepValue(int step) const;
  void aimGlideAnew();
  void updateOutputPort();

  bool autoConnectCV_ = false;
  music::StepGlide glide_;
  float output_ = 0;  // the last one, which a slewed output starts from
  // Has no initial value here, so code that uses it must reckon with an empty reference.
  Ref<quarlo_node::ParamModNode> paramMod_;
};

}  // namespace quarlo_module
