/*
 * Shifts clocks and control signals in time and makes gates from triggers. ClockOffset only adds
 * beats to the clock. CvDelay writes into a ten-second line made during setup, and fits its length
 * to the unit and tempo on each pass that is not bypassed. GateGen measures in beats of its clock
 * input, so its gates follow the tempo, and it keeps its state between passes.
 */
#include "model/modules/cv/processors/time_shifters.h"

#include <algorithm>
#include <cmath>

#include "model/modules/sequencers/step_length.h"
#include "model/music/delay_units.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

void ClockOffset::render(RenderContext* context) {
  if (bypassed()) return bufferOf(context, kClockOut)->zeroBufferData();
  const double* in = beatsOf(context, kClockIn);
  double* out = beatsOf(context, kClockOut);
  const double offset = floatValue(kOffsetBeats);
  for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = in[i] + offset;
}

// CV delay ------------------------------------------------------------------------------------------------------------

void CvDelay::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.own(line_);
}

void CvDelay::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  makeLine(*context);
}

void CvDelay::reinitializeBuffers(EngineContext* context) {
  ModuleType::reinitializeBuffers(context);
  makeLine(*context);
}

void CvDelay::makeLine(const EngineContext& context) {
  constexpr unsigned kSeconds = 10;
  // The quotient is the number of control frames a second: 44100 / 64 rounds up to 690, which
  // gives a line of 6900.
  const unsigned frames = unsigned(std::ceil(context.sampleRate / context.controlRate)) * kSeconds;
  // A line of the right size keeps its contents. Only a new one makes the next pass reset the
  // delay.
  if (line_ && line_->getRawNumElements() == frames) return;
  line_ = MediaBuffer::newBuffer(mm(), kCvPort, sizeof(float), frames);
  lineIsNew_ = true;
}

void CvDelay::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  lengthWasEdited_ |= id == kLength || id == kUnit;
}

Object* CvDelay::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropMaxDelayLength) return ModuleType::getProperty(id, index, arg);
  return maxUnits_ ? Integer::newInteger(mm(), maxUnits_) : nullptr;  // the first pass tells it
}

// Only an edit lowers the stored length: one slow bar must not cut it for good.
void CvDelay::recalcDelayLength(const RenderContext& context) {
  const double unit =
      music::framesPerDelayUnit(intValue(kUnit), context.sampleRate / context.controlRate, context.tempo);
  const music::DelayFit fit = music::fitDelay(intValue(kLength), unit, line_->getRawNumElements());
  if (std::exchange(maxUnits_, fit.maxUnits) != fit.maxUnits)
    notifyProperty(kPropMaxDelayLength, Integer::newInteger(mm(), maxUnits_));
  if (std::exchange(lengthWasEdited_, false)) show(kLength, std::min(intValue(kLength), maxUnits_));
  delay_.setLength(fit.frames);
  if (std::exchange(lineIsNew_, false)) delay_.reset(line_->getRawNumElements());
}

void CvDelay::render(RenderContext* context) {
  const float* in = cvOf(context, kCvIn);
  float* out = cvOf(context, kCvOut);
  const unsigned frames = context->controlFrames;
  // Bypassed, it passes the input on undelayed instead of falling silent, and it does the same
  // while there is no line.
  if (bypassed() || !line_) return void(std::copy_n(in, frames, out));
  recalcDelayLength(*context);
  for (unsigned i = 0; i < frames; ++i) out[i] = std::isfinite(in[i]) ? in[i] : 0;  // it would circle for ever
  delay_.renderCv(out, out, line_->cv(), line_->getRawNumElements(), frames);
}

// Gate generator ------------------------------------------------------------------------------------------------------

void GateGen::initProductionData() {
  ModuleType::initProductionData();
  subscribeToEngineEvents({kMidiPanic, kClockStop});
}

void GateGen::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  // If the beats stand still, beat never reaches closes_ and the gate would stay open, so a stop
  // has to close it. These events do not go on to the base class.
  if (type == kMidiPanic || type == kClockStop || type == kClockToStart || type == kClockReset) return reset();
  ModuleType::handleEvent(event);
}

void GateGen::render(RenderContext* context) {
  if (bypassed()) return bufferOf(context, kGateOut)->zeroBufferData();
  const double* beats = beatsOf(context, kClockIn);
  const float* trigger = cvOf(context, kTriggerIn);
  float* out = cvOf(context, kGateOut);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    const double beat = beats[i];
    if (!(beat >= std::exchange(lastBeat_, beat))) busy_ = false;  // its end would lie far ahead
    // The trigger state is updated even while busy, so a trigger still held when the gate ends
    // counts only after it has dropped and risen again.
    const bool high = trigger[i] > 0, rises = !std::exchange(triggerWasHigh_, high) && high;
    // The count comes last in the test, so triggers during a gate are not counted. With kDivide at
    // 3 the third one starts a gate.
    if (rises && !busy_ && ++triggers_ >= intValue(kDivide)) {
      triggers_ = 0;
      busy_ = true;
      // At beat 4, with a delay of half a beat and a length of one, the gate is busy at once but
      // open only from 4.5 up to, and not including, 5.5.
      opens_ = beat + (intValue(kDelayOn) == 1 ? music::beatsForClockDiv(intValue(kDelay)) : 0);
      closes_ = opens_ + music::beatsForClockDiv(intValue(kLength));
    }
    busy_ &= beat < closes_;
    out[i] = busy_ && beat >= opens_;
  }
}

}  // namespace quarlo_module
