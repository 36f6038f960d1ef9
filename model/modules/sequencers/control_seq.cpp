/*
 * Steps through stored values on a clock or trigger and puts out the current one as a control
 * signal, held or gliding to the next, and then smoothed. render chooses between a constant buffer
 * and work frame by frame; renderFrame first advances the step and then takes its target from the
 * step or the glide. Edits keep the steps within the chosen range and correct a glide that is
 * under way. The finished signal also drives paramMod_, which may still be null before
 * preProdSetup, hence the tests around its use.
 */
#include "model/modules/sequencers/control_seq.h"

#include <algorithm>
#include <cmath>

#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"

namespace quarlo_module {

struct ControlSeq::Buffers {
  const double* clock;
  const float* triggerIn;
  float *cv, *trigger, *stepNumber;
};

// Life ----------------------------------------------------------------------------------------------------------------

void ControlSeq::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.own(paramMod_);
}

void ControlSeq::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  paramMod_ = quarlo_node::ParamModNode::newParamModNode(mm(), nullptr);
  paramMod_->setParentModule(this);
  updateOutputPort();
}

void ControlSeq::initProductionData() {
  ModuleType::initProductionData();
  hearOfNewStacks(*this);
}

void ControlSeq::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  if (paramMod_) forgetTarget(*this, *paramMod_, *module);
}

// The range comes after the steps, and on its way it cuts them.
void ControlSeq::loadParamValuesFromModule(StandardModule* source) {
  ModuleType::loadParamValuesFromModule(source);
  for (int step = 0; step < seqSize(); ++step)
    setStep(kSeqStepValueID, step, source->getParamById(kSeqStepValueID, unsigned(step)));
}

void ControlSeq::autoConnect() {
  autoConnectPort(kSeqClockInPortID, kClockPort, kPlainSignal, kOutputPort);
  if (autoConnectCV_) autoConnectPort(kSeqCtlOutPortID, kCvPort, kPlainSignal, kInputPort);
}

void ControlSeq::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kSeqZeroValues:
      return zeroAllSteps();
    case kSeqRandomize:
      return randomize();
    case kStackAdded:
    case kFindTargetAgain:
      if (paramMod_) updateModulationTargets(*this, *paramMod_);
      return;
  }
  ModuleType::handleEvent(event);
}

// Parameters ----------------------------------------------------------------------------------------------------------

bool ControlSeq::rounds() const { return intValue(kSeqQuantizeFlagID) || intValue(kOutputType) == kIntervalSignal; }

float ControlSeq::stepValue(int step) const { return floatValue(kSeqStepValueID, step); }

// What follows this sequencer finds its output by its kind.
void ControlSeq::updateOutputPort() {
  Port* port = getPortByParamId(kSeqCtlOutPortID);
  if (!port) return;
  const int type = intValue(kOutputType);
  const char* name = type == kIntervalSignal   ? "Interval Out"
                     : type == kVelocitySignal ? "Velocity Out"
                     : type == kDivideSignal   ? "Divide Out"
                                               : "CV Out";
  port->getPortMeta()->portSubType = unsigned(type);
  port->getPortMeta()->name = String::newFromCString(mm(), name);
}

void ControlSeq::setStepRange(float min, float max) {
  // The new limits are stored before the steps, so each step is set while the range it belongs to
  // is already in place.
  setFloatParamById(kSeqMinValueID, min);
  setFloatParamById(kSeqMaxValueID, max);
  for (int step = 0; step < seqSize(); ++step)
    setStep(kSeqStepValueID, step, music::limitValue(stepValue(step), min, max));
}

void ControlSeq::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  constexpr int kCustom = music::kCustomRange;
  switch (id) {
    case kSeqRangeID:
      if (newValue.asInt() == kCustom) {
        setStepRange(floatValue(kModMin), floatValue(kModMax));
      } else {
        updateScaleMode(newValue.asInt());
      }
      return;
    case kSeqStepValueID: {
      // Rounding comes before the difference is taken: 1 changed to 2.6 is stored as 3, and the
      // other selected steps follow by 2, not by 1.6.
      if (rounds()) setStep(kSeqStepValueID, index, std::round(newValue.asFloat()));
      aimGlideAnew();
      const float delta = stepValue(index) - oldValue.asFloat();
      return followSelectedSteps(index, delta, stepValueRange());
    }
    case kSeqInvertID:
      if (newValue.asInt() == 1) invertAllPitches();
      return;
    case kModTargetParam:
      // Choosing a target switches to the custom range, so that kModMin and kModMax limit the
      // steps.
      if (newValue.asInt() && paramMod_) setIntParamById(kSeqRangeID, kCustom);
      break;
    case kOutputType:
      return updateOutputPort();
    case kModMin:
    case kModMax:
      if (intValue(kSeqRangeID) == kCustom) setStepRange(floatValue(kModMin), floatValue(kModMax));
      break;
  }
  // Cases that return above do not reach the modulation node; those that break, and ids without a
  // case, are passed on to it.
  if (paramMod_) paramModWasSet(*this, *paramMod_, id, newValue);
}

music::ValueRange ControlSeq::customRange(const Preset& preset) const {
  return {preset.getParamById(kModMin).asFloat(), preset.getParamById(kModMax).asFloat()};
}

void ControlSeq::paramWasStored(Preset& preset, unsigned id) {
  // The two limits count as part of the range, so storing one is reported under the range's id.
  ModuleType::paramWasStored(preset, id == kModMin || id == kModMax ? unsigned(kSeqRangeID) : id);
}

void ControlSeq::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  if (paramMod_) updateModulationTargets(*this, *paramMod_);
}

void ControlSeq::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                         float* max) const {
  ModuleType::getMinMaxValuesForParam(id, index, meta, min, max);
  if (id != kSeqStepValueID) return;
  *min = floatValue(kSeqMinValueID);
  *max = floatValue(kSeqMaxValueID);
}

void ControlSeq::handleOscAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleOscAssign(id, index, value);
  setFromRange(id, index, value, floatValue(kSeqMinValueID), floatValue(kSeqMaxValueID));
}

void ControlSeq::zeroAllSteps() {
  const int range = intValue(kSeqRangeID);
  const float min = floatValue(kModMin);
  // A built-in range that starts above 0 gives its lowest value. A custom one gives 0 if that lies
  // inside, and else its minimum: 2 for 2 to 8, -8 for -8 to -2.
  float zero = std::max(0.f, music::rangeForScaleMode(range).min);
  if (range == music::kCustomRange) zero = min < 0 && floatValue(kModMax) > 0 ? 0 : min;
  setAllStepValues(kSeqStepValueID, zero);
}

// Rendering -----------------------------------------------------------------------------------------------------------

void ControlSeq::aimGlideAnew() {
  // The length is a divisor below, so 0 has to leave here.
  if (!engineContext_ || stepTimer_.getTimerLength() == 0) return;
  // Gives the glide new ends in the middle of a step, with the part that has passed as 0 to 1, so
  // the edit takes effect without waiting for the next step.
  glide_.editStep(stepValue(currStep()), stepValue(run_.nextStep), beatsPerStep(),
                  std::clamp(stepTimer_.getTimerValue() / stepTimer_.getTimerLength(), 0.0, 1.0));
}

void ControlSeq::locateClocks(double beat, const music::LocatedStep& at) {
  ModuleType::locateClocks(beat, at);
  // The start is put back by the offset: at beat 10.25, a quarter beat into the step, it is beat
  // 10, and the glide is already on its way.
  glide_.startStep(stepValue(at.step), stepValue(run_.nextStep), at.length, beat - at.offset);
}

void ControlSeq::render(RenderContext* context) {
  const unsigned frames = context->controlFrames;
  const Buffers b{beatsOf(context, kSeqClockInPortID), cvOf(context, kSeqTriggerInPortID),
                  cvOf(context, kSeqCtlOutPortID), cvOf(context, kSeqTriggerOutPortID),
                  cvOf(context, kSeqStepOutPortID)};
  const auto hold = [&](float value) {
    std::fill_n(b.cv, frames, value);
    std::fill_n(b.trigger, frames, 0.f);
    std::fill_n(b.stepNumber, frames, float(currStep()));
  };
  // Bypass leaves before beginSteps, so the steps stand still and no modulation is rendered.
  if (bypassed()) return hold(rounds() ? std::round(stepValue(currStep())) : stepValue(currStep()));
  beginSteps(context);
  if (context->transportRunning) {
    const float slew = music::slewCoefficient(floatValue(kSlew));
    for (unsigned i = 0; i < frames; ++i) renderFrame(context, b, i, slew);
  } else {
    rememberTrigger(context, b.triggerIn);
    hold(stepValue(currStep()));
  }
  // Comes last because it reads the finished signal from b.cv.
  if (paramMod_) paramMod_->renderFloatPM(context, b.cv);
}

void ControlSeq::renderFrame(RenderContext* context, const Buffers& b, unsigned i, float slew) {
  const bool isNew = runEvenSteps(context, i, b.clock[i], b.triggerIn[i]);
  const int step = currStep();
  // High for the one frame in which a step starts, unless that step is already over.
  b.trigger[i] = isNew && !stepIsOver();
  b.stepNumber[i] = float(step);
  if (!running_) {
    // The value goes out unsmoothed, and output_ keeps its last state for when the steps run
    // again.
    b.cv[i] = stepValue(step);
    return;
  }
  float target = 0;
  switch (intValue(kInterpolation)) {
    case kUnset:
    case kSteps:
      target = stepValue(step);
      break;
    case kGlides:
      // The glide gets its start beat and length once for each step; after that valueAt needs just
      // the clock.
      if (isNew) glide_.startStep(stepValue(step), stepValue(run_.nextStep), beatsPerStep(), b.clock[i]);
      target = glide_.valueAt(b.clock[i]);
      break;
  }
  // A coefficient of 0 reaches the target at once. With 0.9, an output of 0 and a target of 1, it
  // goes to 0.1 and then 0.19, closing a tenth of the gap each frame.
  output_ = float(slew * output_ + (1.0 - slew) * target);
  b.cv[i] = output_;
}

}  // namespace quarlo_module
