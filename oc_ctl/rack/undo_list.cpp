#include "oc_ctl/rack/undo_list.h"

#include "model/runtime/events/param_change.h"

using quarlo_event::ParamChangeCommand;

namespace {

bool sameValue(const ParamChangeCommand& a, const ParamChangeCommand& b) {
  return a.getTargetEid() == b.getTargetEid() && a.getEventType() == b.getEventType() && a.paramId == b.paramId &&
         a.index == b.index && a.getPresetNum() == b.getPresetNum();
}

}  // namespace

void UndoList::add(Command* command, const std::string& description, uint64_t gesture) {
  steps_.resize(position_);
  if (steps_.empty() || steps_.back().gesture != gesture) {
    if (steps_.size() == kMostSteps) steps_.erase(steps_.begin());
    steps_.push_back({description, gesture, {}});
    position_ = steps_.size();
  }
  Commands& commands = steps_.back().commands;
  if (const auto* change = dynamic_cast<const ParamChangeCommand*>(command)) {
    for (const auto& known : commands) {
      auto* earlier = dynamic_cast<ParamChangeCommand*>(known.get());
      if (!earlier || !sameValue(*earlier, *change)) continue;
      earlier->value = change->value;
      return;
    }
  }
  commands.emplace_back(command);
}

void UndoList::flush() {
  steps_.clear();
  position_ = 0;
}

UndoList::Commands UndoList::undo() {
  Commands reverts;
  if (!canUndo()) return reverts;
  const Commands& done = steps_[--position_].commands;
  for (auto command = done.rbegin(); command != done.rend(); ++command)
    if (Command* revert = (*command)->getUndoCommand()) reverts.emplace_back(revert);
  return reverts;
}

UndoList::Commands UndoList::redo() {
  Commands again;
  if (!canRedo()) return again;
  for (const auto& command : steps_[position_++].commands)
    if (auto* copy = static_cast<Command*>(command->clone())) again.emplace_back(copy);
  return again;
}
