/*
 * Sends the undo of a redo back as a message of its own, and hashes key presses by key code.
 */
#include "model/runtime/events/standard.h"

#include "model/runtime/base/values.h"

namespace quarlo_event {

Command* StandardCommand::getUndoCommand() {
  // A kProxyRedo is answered by a kProxyUndo under the same undoRefNum.
  if (eventType_ != kProxyRedo) return Command::getUndoCommand();
  StandardCommand* undo = newStandardCmd(mm(), source_, target_, kProxyUndo);
  undo->setUndoRefNum(undoRefNum_);
  return undo;
}

uint32_t StandardMessage::hash() const {
  const auto* key = eventType_ == kKeyPressed ? dynamic_cast<const quarlo_base::Integer*>(value_.get()) : nullptr;
  return key ? eventHashFor(kKeyPressed, 0, key->getIntValue()) : Message::hash();
}

}  // namespace quarlo_event
