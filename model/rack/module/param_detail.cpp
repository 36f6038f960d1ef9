/*
 * Turns the stored assignments of a parameter item into event hashes through
 * Event::eventHashFor().
 */
#include "model/rack/module/param_detail.h"

#include "model/runtime/base/event.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_model {

uint32_t ParamDetail::getEventHash() const {
  if (!hasMidiAssignment()) {
    error("ParamDetail.getEventHash UNEXPECTED ASSN TYPE!!\n");
    return 0;
  }
  return Event::eventHashFor(midiAssnType == kNoteAssignment ? kNoteOn : kControlChange, midiAssnChannel, midiAssnNum);
}

uint32_t ParamDetail::getOscEventHash() const {
  // Without an address the hash is still formed, over 0, so it is no sign of a missing assignment.
  return Event::eventHashFor(kOscEvent, 0, int(oscAssignAddr ? oscAssignAddr->hash() : 0));
}

}  // namespace quarlo_model
