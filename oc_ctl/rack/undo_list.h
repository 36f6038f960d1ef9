#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "model/rack/module/undo_record.h"
#include "oc_ctl/base/kc_controller.h"

// The user's steps, oldest first. A step holds all that one gesture has changed: of each value its first state and its
// last, so that a line drawn over eight steps of a sequence is taken back at once.
class UndoList {
 public:
  using Command = quarlo_base::Command;
  using Commands = std::vector<quarlo_base::Ref<Command>>;
  static constexpr size_t kMostSteps = quarlo_model::UndoRecord::kMostSteps;

  // What had been undone is gone.
  void add(const UndoableEdit&, const std::string& description, uint64_t gesture);
  void flush();  // where steps have lost what they changed

  bool canUndo() const { return position_ > 0; }
  bool canRedo() const { return position_ < steps_.size(); }
  std::string undoTitle() const { return canUndo() ? steps_[position_ - 1].description : ""; }
  std::string redoTitle() const { return canRedo() ? steps_[position_].description : ""; }
  Commands undo();  // what to send, in this order
  Commands redo();
  size_t numSteps() const { return steps_.size(); }
  size_t numDone() const { return position_; }
  const std::string& titleOf(size_t step) const { return steps_[step].description; }

 private:
  struct Step {
    std::string description;
    uint64_t gesture;
    std::vector<UndoableEdit> edits;
  };
  std::vector<Step> steps_;
  size_t position_ = 0;  // steps before it are done, those from it on undone
};
