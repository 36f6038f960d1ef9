/*
 * Gives a command whose subclass overrides none of the undo methods its fallback answers: an empty
 * description, no undo command, and previous values that are reported through error() and not
 * kept.
 */
#include "model/runtime/base/event.h"

#include "model/runtime/base/string.h"

namespace quarlo_base {

String* Command::getUndoDescription() { return String::newFromCString(getMemoryManager(), ""); }

Command* Command::getUndoCommand() {
  error("Command.getUndoCommand, SUBCLASS SHOULD IMPLEMENT!\n");
  return nullptr;
}

void Command::setPrevValue(ParamValue) { error("Command.setPrevValue, SUBCLASS SHOULD IMPLEMENT!\n"); }

void Command::setPrevValue(Object*) { error("Command.setPrevValue (object), SUBCLASS SHOULD IMPLEMENT!\n"); }

}  // namespace quarlo_base
