/*
 * Glides three XY pads towards their targets and writes each coordinate to an output of its own.
 * Edits, presets and OSC messages change the parameters; the glides in x_ and y_ hold the
 * positions in between. Render lets each axis follow its target and then shows where it stopped.
 * The two axes of a pad share a glide time and are restarted together, which keeps the movement of
 * the pad in step.
 */
#include "model/modules/cv/sources/triple_xy.h"

#include "model/modules/clock/clock_position.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_module {

void TripleXY::initProductionData() {
  NamedItems::initProductionData();
  for (unsigned pad = 0; pad < kPads; ++pad) {
    // Without this the glides would not start from the stored positions.
    x_[pad].place(floatValue(kCurrX, pad));
    y_[pad].place(floatValue(kCurrY, pad));
  }
}

void TripleXY::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  NamedItems::paramWasSet(id, index, oldValue, newValue);
  const bool moves = id == kCurrX || id == kCurrY || id == kTargX || id == kTargY || id == kGlideBeats;
  // The cast also turns negative indices away, before they reach the arrays.
  if (!moves || unsigned(index) >= kPads) return;
  // Placed before the restart below, so that the glide sets off from the new position.
  if (id == kCurrX) x_[index].place(newValue.asFloat());
  if (id == kCurrY) y_[index].place(newValue.asFloat());
  x_[index].setOffAgain();  // both, so that they arrive together
  y_[index].setOffAgain();
}

void TripleXY::presetWasSet(unsigned n) {
  NamedItems::presetWasSet(n);
  // All pads restart, as a preset can change any target.
  for (music::Glide& axis : x_) axis.setOffAgain();
  for (music::Glide& axis : y_) axis.setOffAgain();
}

// Two numbers at the address of one coordinate move the other one too.
void TripleXY::handleOscEvent(OscEvent* event) {
  // Other formats keep the usual handling, one value for each assignment.
  if (event->getArgFormat() != OscEvent::kTwoNumbers) return NamedItems::handleOscEvent(event);
  for (const ParamDetail* detail : assignmentsFor(event)) {
    if (detail->paramId != kTargX && detail->paramId != kTargY) continue;
    // The first number belongs to the assigned coordinate. If that is kTargY, the first sets Y and
    // the second X.
    handleOscAssign(detail->paramId, detail->index, event->getNumericArgument1());
    handleOscAssign(detail->paramId == kTargX ? kTargY : kTargX, detail->index, event->getNumericArgument2());
  }
}

void TripleXY::render(RenderContext* context) {
  const double beatsPerFrame = music::beatsPerFrame(context->tempo, context->msPerControlFrame);
  const bool stands = bypassed();
  // Puts the ports in pad order, so that the loop can index them.
  float* const outX[] = {cvOf(context, kOutX1), cvOf(context, kOutX2), cvOf(context, kOutX3)};
  float* const outY[] = {cvOf(context, kOutY1), cvOf(context, kOutY2), cvOf(context, kOutY3)};
  for (unsigned pad = 0; pad < kPads; ++pad) {
    const auto move = [&](music::Glide& axis, float target, float* out) {
      axis.follow(target, floatValue(kGlideBeats, pad), beatsPerFrame);
      // A bypassed pad repeats its position, so the output holds its level.
      for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = stands ? axis.position() : axis.next();
      return axis.position();
    };
    // The last position of the block becomes the shown value.
    show(kCurrX, pad, move(x_[pad], floatValue(kTargX, pad), outX[pad]));
    show(kCurrY, pad, move(y_[pad], floatValue(kTargY, pad), outY[pad]));
  }
}

}  // namespace quarlo_module
