/*
 * Copies one of four inputs to the output; the choice is read from its parameter before the block,
 * may move at each frame, and is put back afterwards, so the next block goes on from there.
 */
#include "model/modules/cv/processors/cv_switch.h"

#include "model/modules/sequencers/param_ids.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

void CvSwitch::handleEvent(Event* event) {
  ModuleType::handleEvent(event);
  if (event->getEventType() == kClockReset || event->getEventType() == kSeqReset) reset();
}

void CvSwitch::reset() {
  clock_.resetTimer(true);
  // A reset returns to the first input in clock mode; in the other modes the choice stays.
  if (intValue(kMode) == music::SwitchSelector::kClock) show(kChoice, 0);
}

void CvSwitch::render(RenderContext* context) {
  const float* const inputs[] = {cvOf(context, kInA), cvOf(context, kInB), cvOf(context, kInC), cvOf(context, kInD)};
  const float *trigger = cvOf(context, kTriggerIn), *program = cvOf(context, kProgramIn);
  const double* beats = beatsOf(context, kClockIn);
  float* out = cvOf(context, kCvOut);
  const music::SwitchSelector::Settings settings{int(std::size(inputs)), intValue(kMode), intValue(kBeatLength),
                                                 intValue(kProgRange)};
  int choice = intValue(kChoice);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    clock_.readClock(beats[i]);
    choice = selector_.next(settings, choice, clock_.isNewBeat(), trigger[i], program[i]);
    // The choice is used as an index without a check, so next() has to return 0 to 3.
    out[i] = inputs[choice][i];
  }
  show(kChoice, choice);
}

}  // namespace quarlo_module
