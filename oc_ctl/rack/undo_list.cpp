/*
 * Keeps the user's edits as steps and hands back the commands that undo or redo one; sending them
 * is up to the caller. add drops the undone steps, opens a new step when the gesture number
 * changes, and lets mergeInto fold an edit into an earlier one of the same step. position_ divides
 * the done steps from the undone ones, and undo and redo move it by one.
 */
#include "oc_ctl/rack/undo_list.h"

#include "model/runtime/events/param_change.h"

using quarlo_event::kProxyRedo;
using quarlo_event::ParamChangeCommand;
using quarlo_event::PropertyCommand;

namespace {

bool sameValue(const ParamChangeCommand& a, const ParamChangeCommand& b) {
  return a.getTargetEid() == b.getTargetEid() && a.getEventType() == b.getEventType() && a.paramId == b.paramId &&
         a.index == b.index;
}

bool sameValue(const PropertyCommand& a, const PropertyCommand& b) {
  return a.getTargetEid() == b.getTargetEid() && a.propertyId == b.propertyId && intOf(a.getArg()) == intOf(b.getArg());
}

// What is sent is given away; the step keeps its own.
quarlo_base::Command* copyToSend(quarlo_base::Command& command) {
  const auto* set = dynamic_cast<const PropertyCommand*>(&command);
  if (!set) return cloneOf(&command);
  auto* copy = PropertyCommand::newSetPropertyCmd(command.mm(), set->getSourceEid(), set->getTargetEid(),
                                                  set->propertyId, set->getArg()->clone(), set->getValue()->clone());
  copy->setIndex(set->getIndex());
  return copy;
}

// A later change of the same value in the same gesture only moves the end of the earlier one. What a module keeps, it
// has merged itself.
bool mergeInto(UndoableEdit& earlier, const UndoableEdit& later) {
  if (earlier.command->getEventType() == kProxyRedo && later.command->getEventType() == kProxyRedo)
    return earlier.command->getTargetEid() == later.command->getTargetEid() &&
           earlier.command->getUndoRefNum() == later.command->getUndoRefNum();
  auto* firstParam = dynamic_cast<ParamChangeCommand*>(earlier.command.get());
  const auto* nextParam = dynamic_cast<const ParamChangeCommand*>(later.command.get());
  if (firstParam && nextParam && sameValue(*firstParam, *nextParam)) {
    // Only the value for redo moves; revert stays that of the first change. After 10 to 20 and 20
    // to 35, redo sends 35.
    firstParam->value = nextParam->value;
    return true;
  }
  const auto* firstProperty = dynamic_cast<const PropertyCommand*>(earlier.command.get());
  const auto* nextProperty = dynamic_cast<const PropertyCommand*>(later.command.get());
  if (!firstProperty || !nextProperty || !sameValue(*firstProperty, *nextProperty)) return false;
  earlier.command = later.command;
  return true;
}

}  // namespace

void UndoList::add(const UndoableEdit& edit, const std::string& description, uint64_t gesture) {
  // Cuts off what was undone: of 5 steps with position_ at 3, steps 3 and 4 go.
  steps_.resize(position_);
  if (steps_.empty() || steps_.back().gesture != gesture) {
    // The oldest step makes room for the new one, so the list never grows beyond kMostSteps.
    if (steps_.size() == kMostSteps) steps_.erase(steps_.begin());
    steps_.push_back({description, gesture, {}});
    position_ = steps_.size();
  }
  auto& edits = steps_.back().edits;
  for (UndoableEdit& earlier : edits)
    if (mergeInto(earlier, edit)) return;
  edits.push_back(edit);
}

void UndoList::flush() {
  steps_.clear();
  position_ = 0;
}

UndoList::Commands UndoList::undo() {
  Commands reverts;
  if (!canUndo()) return reverts;
  const auto& done = steps_[--position_].edits;
  // Backwards, so that an edit which built on an earlier one is reverted before it. Without a
  // revert the command supplies its own, and a null one is left out.
  for (auto edit = done.rbegin(); edit != done.rend(); ++edit)
    if (auto* revert = edit->revert ? copyToSend(*edit->revert) : edit->command->getUndoCommand())
      reverts.emplace_back(revert);
  return reverts;
}

UndoList::Commands UndoList::redo() {
  Commands again;
  if (!canRedo()) return again;
  for (const UndoableEdit& edit : steps_[position_++].edits)
    if (auto* copy = copyToSend(*edit.command)) again.emplace_back(copy);
  return again;
}
