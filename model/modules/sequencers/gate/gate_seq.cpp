/*
 * Plays a row of gate lengths as a gate signal, together with a trigger and the step number. A
 * step's value says how much of the step the gate stays open, after kGateTime has adjusted it.
 * Both locateClocks and render load gateGenerator_ with a step; render then feeds it the clock in
 * each frame and reads the gate back. The edits above the playing code keep to the range from 0 to
 * 1.
 */
#include "model/modules/sequencers/gate/gate_seq.h"

namespace quarlo_module {

void GateSeq::autoConnect() {
  autoConnectPort(kSeqClockInPortID, kClockPort, kPlainSignal, kOutputPort);
  autoConnectPort(kDivideIn, kCvPort, kDivideSignal, kOutputPort);
}

void GateSeq::handleEvent(Event* event) {
  // The three cases return, so the base class doesn't see these events.
  switch (event->getEventType()) {
    case kSeqRandomize:
      return randomize();
    case kSeqZeroGates:
      return setAllStepValues(kSeqStepValueID, 0.f);
    case kSeqNormalizeTiming:
      // Half of the step, before kGateTime is applied.
      return setAllStepValues(kSeqStepValueID, 0.5f);
  }
  ModuleType::handleEvent(event);
}

void GateSeq::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // Hands on the difference, so the selected steps move by the same amount rather than taking on
  // the same value: 0.25 to 0.5 passes 0.25.
  if (id == kSeqStepValueID) followSelectedSteps(index, newValue.asFloat() - oldValue.asFloat(), {0, 1});
}

void GateSeq::randomizeParam(unsigned id, unsigned index, RandomNumber* generator) {
  id == kSeqStepValueID ? randomizeGate(id, index, generator) : ModuleType::randomizeParam(id, index, generator);
}

void GateSeq::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                      float* max) const {
  // Step values have a fixed range whatever the meta data says; other parameters are left to the
  // base class.
  if (id != kSeqStepValueID) return ModuleType::getMinMaxValuesForParam(id, index, meta, min, max);
  *min = 0;
  *max = 1;
}

void GateSeq::handleOscAssign(unsigned id, unsigned index, float value) {
  // Step values from OSC take the same way as those from MIDI controllers.
  id == kSeqStepValueID ? handleMidiCcAssign(id, index, value) : ModuleType::handleOscAssign(id, index, value);
}

// Playing -------------------------------------------------------------------------------------------------------------

float GateSeq::gateOf(int step) const {
  return music::adjustedGate(floatValue(kSeqStepValueID, step), floatValue(kGateTime));
}

void GateSeq::locateClocks(double beat, const music::LocatedStep& at) {
  ModuleType::locateClocks(beat, at);
  const float gate = gateOf(at.step);
  // Play may begin inside a step, so the generator also gets the offset into it. With a length of
  // 0.25 and a gate of 0.5, the open part is 0.125 long.
  gateGenerator_.reset(at.length, gate * at.length, pulsesOf(gate), gate, at.offset);
}

void GateSeq::render(RenderContext* context) {
  const unsigned frames = context->controlFrames;
  float *gateOut = cvOf(context, kSeqCtlOutPortID), *triggerOut = cvOf(context, kSeqTriggerOutPortID),
        *stepOut = cvOf(context, kSeqStepOutPortID);
  const float *trigger = cvOf(context, kSeqTriggerInPortID), *divide = cvOf(context, kDivideIn);
  if (!bypassed()) beginSteps(context);
  if (bypassed() || !context->transportRunning) {
    // The trigger input is followed even while nothing plays, so its last level is known when
    // playing resumes.
    rememberTrigger(context, trigger);
    std::fill_n(gateOut, frames, 0.f);
    std::fill_n(triggerOut, frames, 0.f);
    // The step number is still given out while gate and trigger are at 0.
    std::fill_n(stepOut, frames, float(currStep()));
    return;
  }
  const double* clock = beatsOf(context, kSeqClockInPortID);
  for (unsigned i = 0; i < frames; ++i) {
    // The generator reads this frame's clock before a new step can reset it; keep this order,
    // since reset starts from the position already read.
    gateGenerator_.readClock(clock[i]);
    const bool isNew = runEvenSteps(context, i, clock[i], trigger[i]);
    if (isNew) {
      // Sampled only as a step begins, so a change at the input during a step waits for the next
      // one.
      divideIn_ = divide[i];
      // A new step that is already over gets a gate of 0 and so stays closed.
      const float gate = stepIsOver() ? 0 : gateOf(currStep());
      const GateSpan span = gateSpan();
      gateGenerator_.reset(span.length, gate * span.length, pulsesOf(gate), gate, span.elapsed);
    }
    // Kept at 0 during the preroll and while not running, whatever the generator holds.
    gateOut[i] = running_ && !stepTimer_.isInPreroll() ? gateGenerator_.getGateValue() : 0;
    // True becomes 1, so the trigger is one frame long and comes once for each new step that isn't
    // over.
    triggerOut[i] = isNew && !stepIsOver();
    stepOut[i] = float(currStep());
  }
}

}  // namespace quarlo_module
