#pragma once
#include <functional>
#include <optional>

#include "platform/ui/scroll_view.h"
#include "views/drop_feedback.h"

// Scrolls the mixer's row of strips, and takes the drop of a stack's name. A gap is the place before a strip.
class KVMixChannelScrollView : public ui::ScrollView {
 public:
  static constexpr const char* kStackDragType = "KaleiGroupRef";  // two numbers: the stack's id, and its place

  using ScrollView::ScrollView;
  void init() override;
  void setStrips(int count, double width);
  std::function<bool(int from, int gap, int groupId)> moveGroupChannel;  // false: refused

  // Before the strip that x, in the row, points at, or behind the last one. Nothing stands before the clock's.
  static std::optional<int> gapAt(double x, int numStrips, double stripWidth);

  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override { marker_.hide(); }
  bool performDragOperation(const ui::DragInfo&) override;

 private:
  std::optional<int> gapFor(const ui::DragInfo&) const;

  int numStrips_ = 0;
  double stripWidth_ = 1;
  DropFeedback marker_;
};
