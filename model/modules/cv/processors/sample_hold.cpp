/*
 * Samples a control signal on each trigger and keeps the last eight samples on eight outputs.
 * render walks the trigger input frame by frame and fills the outputs in runs between triggers,
 * while held_ and lastTrigger_ carry the state to the next pass. A clock or sequencer reset
 * empties the stages.
 */
#include "model/modules/cv/processors/sample_hold.h"

#include <algorithm>
#include <cmath>

#include "model/modules/sequencers/param_ids.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

void SampleHold::handleEvent(Event* event) {
  ModuleType::handleEvent(event);
  if (event->getEventType() == kClockReset || event->getEventType() == kSeqReset) reset();
}

void SampleHold::reset() {
  held_ = {};
  showStages();
}

void SampleHold::showStages() {
  for (unsigned stage = 0; stage < kStages; ++stage) show(kOutValue, stage, held_[stage]);
}

void SampleHold::render(RenderContext* context) {
  const auto output = [&](unsigned stage) { return getMediaBuffer(context, kCvPort, kOutputPort, stage); };
  if (bypassed()) {
    for (unsigned stage = 0; stage < kStages; ++stage) output(stage)->zeroBufferData();
    return;
  }
  const float *in = cvOf(context, kCvIn), *trigger = cvOf(context, kTriggerIn);
  unsigned written = 0;
  const auto holdUntil = [&](unsigned frame) {
    for (unsigned stage = 0; stage < kStages; ++stage)
      std::fill_n(output(stage)->cv() + written, frame - written, held_[stage]);
    written = frame;
  };
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    // A trigger rises from 0: a signal that swings up from below is none.
    const bool wasAtRest = !(std::abs(std::exchange(lastTrigger_, trigger[i])) > 0);
    if (!wasAtRest || !(trigger[i] > 0)) continue;
    // The frames before the trigger need the old values: with a trigger at frame 5, frames 0 to 4
    // are filled before the shift.
    holdUntil(i);
    // Stages of 3, 2, 1 with 5 coming in become 5, 3, 2, and the oldest value drops out.
    std::shift_right(held_.begin(), held_.end(), 1);
    held_[0] = std::isfinite(in[i]) ? in[i] : 0;  // it may be held for good
    showStages();
  }
  holdUntil(context->controlFrames);
}

}  // namespace quarlo_module
