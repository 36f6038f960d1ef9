/*
 * Copies parameter commands and derives their undo commands. Both go through the factories in the
 * header, which don't take a preset number, so it is carried over by hand where it matters.
 */
#include "model/runtime/events/param_change.h"

#include <cstdio>

#include "model/runtime/base/string.h"

namespace quarlo_event {

Object* ParamChangeCommand::clone() {
  // The copy gets reference number 0, not that of the original.
  ParamChangeCommand* clone = newParamChangeCmd(mm(), eventType_, source_, target_, paramId, index, value, 0);
  clone->presetNum_ = presetNum_;
  return clone;
}

quarlo_base::String* ParamChangeCommand::getUndoDescription() {
  // Only a set has an old and a new value to show.
  if (eventType_ != kSetParam) return Command::getUndoDescription();
  char text[160];
  std::snprintf(text, sizeof text, "Undo event: %u param: %u index: %u intValue: %d prevValue: %d", eventType_, paramId,
                index, value.intValue, prevValue_.intValue);
  return quarlo_base::String::newFromCString(mm(), text);
}

Command* ParamChangeCommand::getUndoCommand() {
  switch (eventType_) {
    case kSetParam: {
      // The old value becomes the new one: after a change from 0.25 to 0.75, the undo command sets
      // 0.25 in the same preset.
      ParamChangeCommand* undo = newSetParamCmd(mm(), source_, target_, paramId, index, prevValue_, 0);
      undo->presetNum_ = presetNum_;
      return undo;
    }
    // Adding and removing undo each other, with the same port in the value.
    case kAddPortRef:
      return newParamChangeCmd(mm(), kRemovePortRef, source_, target_, paramId, index, value, 0);
    case kRemovePortRef:
      return newParamChangeCmd(mm(), kAddPortRef, source_, target_, paramId, index, value, 0);
    default:
      return Command::getUndoCommand();
  }
}

}  // namespace quarlo_event
