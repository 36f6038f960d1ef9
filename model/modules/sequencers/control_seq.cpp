#include "model/modules/sequencers/control_seq.h"

#include <algorithm>
#include <cmath>

#include "model/modules/clock/clock_position.h"
#include "model/modules/cv/param_modulation.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"

namespace quarlo_module {

namespace {
constexpr unsigned kCsStepInterpModeOF = offsetOf(ControlSeq::kParams, 175),
                   kCsSeqSlewOF = offsetOf(ControlSeq::kParams, 105),
                   kCsOutputTypeOF = offsetOf(ControlSeq::kParams, 216);
}

struct ControlSeq::Buffers {
  const double* clock;
  const float* triggerIn;
  float *cv, *trigger, *stepNumber;
};

// Life ----------------------------------------------------------------------------------------------------------------

void ControlSeq::initSelf() {
  ModuleType::initSelf();
  stepTimer_.setTimerFired(0.25);
}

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
  const entityId session = getGroup() ? getGroup()->getSessionEid() : entityId();
  if (Domain* domain = getDomain(); domain && session != entityId())
    domain->subscribeToEvent(getEntityId(), session, kStackAdded);
}

void ControlSeq::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  if (paramMod_) paramMod_->moduleWillBeDeleted(module);
}

void ControlSeq::autoConnect() { autoConnectPort(kSeqClockInPortID, kClockPort, 0, kOutputPort); }

void ControlSeq::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kZeroAllSteps:
      return zeroAllSteps();
    case kRandomize:
      return randomize();
    case kStackAdded:
    case kFindTargetAgain:
      if (paramMod_) updateModulationTargets(*this, *paramMod_);
      return;
  }
  ModuleType::handleEvent(event);
}

// Parameters ----------------------------------------------------------------------------------------------------------

bool ControlSeq::rounds() const {
  return getIntParamByOffset(kSeqQuantizeFlagOF) || getIntParamByOffset(kCsOutputTypeOF) == kIntervals;
}

float ControlSeq::stepValue(int step) const { return getIndexedFloatParamByOffset(kSeqStepValueOF, unsigned(step)); }

// What follows this sequencer finds its output by its kind.
void ControlSeq::updateOutputPort() {
  Port* port = getPortByParamId(kSeqCtlOutPortID);
  if (!port) return;
  const int type = getIntParamById(216);
  const char* name = type == kIntervals    ? "Interval Out"
                     : type == kVelocities ? "Velocity Out"
                     : type == kDivides    ? "Divide Out"
                                           : "CV Out";
  port->getPortMeta()->portSubType = unsigned(type);
  port->getPortMeta()->name = String::newFromCString(mm(), name);
}

void ControlSeq::setStepRange(float min, float max) {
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
        setStepRange(getFloatParamById(331), getFloatParamById(332));
      } else {
        updateScaleMode(newValue.asInt());
      }
      return;
    case kSeqStepValueID: {
      if (rounds()) setStep(kSeqStepValueID, index, std::round(newValue.asFloat()));
      aimGlideAnew();
      const float delta = stepValue(index) - oldValue.asFloat();
      return updateAllSelectedSteps(kSeqStepValueID, index, delta, getFloatParamById(kSeqMinValueID),
                                    getFloatParamById(kSeqMaxValueID));
    }
    case kSeqInvertID:
      if (newValue.asInt() == 1) invertAllPitches();
      return;
    case 121:
      if (newValue.asInt() && paramMod_) setIntParamById(kSeqRangeID, kCustom);
      break;
    case 216:
      return updateOutputPort();
    case 331:
    case 332:
      if (getIntParamById(kSeqRangeID) == kCustom) setStepRange(getFloatParamById(331), getFloatParamById(332));
      break;
  }
  if (paramMod_) paramModWasSet(*this, *paramMod_, id, newValue);
}

void ControlSeq::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  if (paramMod_) updateModulationTargets(*this, *paramMod_);
}

void ControlSeq::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                         float* max) const {
  ModuleType::getMinMaxValuesForParam(id, index, meta, min, max);
  if (id != kSeqStepValueID) return;
  *min = getFloatParamById(kSeqMinValueID);
  *max = getFloatParamById(kSeqMaxValueID);
}

void ControlSeq::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleMidiCcAssign(id, index, value);
  const float min = getFloatParamById(kSeqMinValueID), scaled = min + (getFloatParamById(kSeqMaxValueID) - min) * value;
  setParamById(id, index, rounds() ? std::round(scaled) : scaled, {.refNum = 0, .fromController = true});
  if (getGroup()) getGroup()->setSessionChanged();
}

void ControlSeq::handleOscAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStepValueID) return ModuleType::handleOscAssign(id, index, value);
  const float min = getFloatParamById(kSeqMinValueID);
  setParamById(id, index, min + (getFloatParamById(kSeqMaxValueID) - min) * value,
               {.refNum = 0, .fromController = true});
}

void ControlSeq::zeroAllSteps() {
  const int range = getIntParamById(kSeqRangeID);
  const float min = getFloatParamById(331);
  float zero = range == 3 || (range >= 6 && range <= 9) ? 1 : 0;
  if (range == music::kCustomRange) zero = min < 0 && getFloatParamById(332) > 0 ? 0 : min;
  setAllStepValues(kSeqStepValueID, zero);
}

// Rendering -----------------------------------------------------------------------------------------------------------

void ControlSeq::resetSeq(bool resetPosition, bool notesOff, bool restartGate) {
  ModuleType::resetSeq(resetPosition, notesOff, restartGate);
  stepTimer_.resetTimer(true);
}

void ControlSeq::locateClocks(float beat, float stepLength, float position, bool onStepStart) {
  ModuleType::locateClocks(beat, stepLength, position, onStepStart);
  stepTimer_.locate(beat, stepLength, position, onStepStart);
}

void ControlSeq::aimGlideAnew() {
  if (!engineContext_ || stepTimer_.getTimerLength() == 0) return;
  glide_.editStep(stepValue(currStep()), stepValue(run_.nextStep), beatsPerStep(),
                  std::clamp(stepTimer_.getTimerValue() / stepTimer_.getTimerLength(), 0.0, 1.0));
}

void ControlSeq::render(RenderContext* context) {
  const unsigned frames = context->controlFrames;
  const auto cv = [&](PortMode mode, unsigned id) { return getMediaBuffer(context, kCvPort, mode, id)->cv(); };
  const Buffers b{getMediaBuffer(context, kClockPort, kInputPort, 0)->beats(), cv(kInputPort, 1), cv(kOutputPort, 0),
                  cv(kOutputPort, 2), cv(kOutputPort, 3)};
  const auto hold = [&] {
    const int step = getIntParamByOffset(kSeqCurrStepOF);
    std::fill_n(b.cv, frames, stepValue(step));
    std::fill_n(b.trigger, frames, 0.f);
    std::fill_n(b.stepNumber, frames, float(step));
  };
  if (getIntParamByOffset(kSeqBypassOF)) {
    const float value = stepValue(getIntParamByOffset(kSeqCurrStepOF));
    std::fill_n(b.cv, frames, rounds() ? std::round(value) : value);
    return;
  }
  shiftSomeAsNeeded();
  if (!context->transportRunning && beatsPerStepDirty_) calcBeatsPerStep();
  checkAutoRunMode(context);
  if (context->transportRunning) {
    const float slew = music::slewCoefficient(getFloatParamByOffset(kCsSeqSlewOF));
    for (unsigned i = 0; i < frames; ++i) renderFrame(context, b, i, slew);
  } else {
    if (getIntParamByOffset(kSeqRunModeOF) >= music::kTriggerPlay && frames)
      prevTriggerValue_ = b.triggerIn[frames - 1];
    hold();
  }
  if (paramMod_) paramMod_->renderFloatPM(context, b.cv);
}

int ControlSeq::updateRunState(const RenderContext& context, int playMode, int requested) {
  if (playMode == music::kTriggerStep && stepTimer_.getTimerFired() && !triggerStarted_ && running_) {
    setIntParamById(kSeqRunStateID, 0);
    requested = 0;
  }
  const music::RunState state{0, running_, pendingRunState_};
  if (playMode == music::kPlayNormal) {
    if (!state.startsOnBar(stepTimer_.isNewBeat(), context.newBar)) return requested;
    resetSeq();
    setIntParamById(kSeqRunStateID, 1);
    pendingRunState_ = music::kStartedOnBar;
    return running_ = 1;
  }
  if (getIntParamByOffset(kSeqTriggerQuantizeOF) && !stepTimer_.isNewBeat()) return requested;
  if (requested && !running_) resetSeq(getIntParamByOffset(kSeqAutoResetOF), true, true);
  running_ = requested;
  return requested;
}

void ControlSeq::renderFrame(RenderContext* context, const Buffers& b, unsigned i, float slew) {
  stepTimer_.readClock(b.clock[i]);
  const int playMode = getIntParamByOffset(kSeqRunModeOF);
  int requested = getIntParamByOffset(kSeqRunStateOF);
  if (playMode >= music::kTriggerPlay) requested = checkTriggerInput(playMode, b.triggerIn[i], requested);
  updateRunState(*context, playMode, requested);

  bool isNew = false;
  if (running_ || triggerStarted_) {
    if (stepTimer_.isNewBeat()) {
      if (music::isHardSyncBeat(stepTimer_.getCurrBeatInt(), getIntParamByOffset(kSeqHardSyncOF))) resetSeq();
      if (beatsPerStepDirty_) {
        calcBeatsPerStep();
        if (stepTimer_.getTimerValue() > 1) stepTimer_.setTimerFired(0);
      }
    }
    isNew = stepTimer_.getTimerFired() || triggerStarted_;
    if (isNew) {
      seqRunStep();
      stepTimer_.resetTimerNewTime(beatsPerStep());
    }
  }
  const int step = getIntParamByOffset(kSeqCurrStepOF);
  if (isNew) updateRemotesForNewStep(unsigned(step));
  b.trigger[i] = isNew;
  b.stepNumber[i] = float(step);
  if (!running_ && !triggerStarted_) {
    b.cv[i] = stepValue(step);
    return;
  }
  float target = 0;
  switch (getIntParamByOffset(kCsStepInterpModeOF)) {
    case 0:
    case 1:
      target = stepValue(step);
      break;
    case 2:
      if (isNew) glide_.startStep(stepValue(step), stepValue(run_.nextStep), beatsPerStep(), b.clock[i]);
      target = glide_.valueAt(b.clock[i]);
      break;
  }
  output_ = float(slew * output_ + (1.0 - slew) * target);
  b.cv[i] = output_;
}

}  // namespace quarlo_module
