#pragma once
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/ui/widget.h"

namespace ui {

using OutlineItem = std::shared_ptr<void>;  // null: the root

// What an outline shows. The items belong to the source; the outline holds those that it shows.
class OutlineSource {
 public:
  virtual ~OutlineSource() = default;
  virtual int numberOfChildren(const OutlineItem&) = 0;
  virtual OutlineItem child(int index, const OutlineItem&) = 0;
  virtual bool isExpandable(const OutlineItem&) = 0;
  virtual void drawItem(const OutlineItem&, Canvas&, Rect cell, bool selected) = 0;
  virtual std::string persistentName(const OutlineItem&) { return {}; }  // by it expanded items survive a reload
  virtual void didCollapse(const OutlineItem&) {}
  virtual void selectionChanged() {}
  virtual void doubleClicked(const OutlineItem&) {}
  virtual bool writeItem(const OutlineItem&, Pasteboard&) { return false; }  // begins a drag
  virtual DragOp validateDrop(const OutlineItem&, const DragInfo&) { return DragOp::None; }
  virtual bool acceptDrop(const OutlineItem&, const DragInfo&) { return false; }
};

// A tree of rows, as high as its open rows: put it into a scroll view.
class OutlineView : public Widget {
 public:
  using Widget::Widget;

  void setSource(OutlineSource*);  // not owned; none: empty
  void reload();
  OutlineItem selectedItem() const;
  void select(const OutlineItem&);  // opens nothing; null: nothing selected
  bool isExpanded(const OutlineItem&) const;
  void setExpanded(const OutlineItem&, bool);
  std::vector<std::string> expandedNames() const;
  void setExpandedNames(std::vector<std::string>);
  void setRowHeight(double);

  bool acceptsFirstResponder() const override { return true; }
  void drawRect(Canvas&, Rect) override;
  void mouseDown(const Event&) override;
  void mouseDragged(const Event&) override;
  void keyDown(const Event&) override;
  DragOp draggingUpdated(const DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const DragInfo&) override;

 private:
  struct Row {
    OutlineItem item;
    int depth = 0;
    bool expandable = false, open = false;
  };
  void rebuild();
  void fit();
  void addRows(const OutlineItem& parent, int depth);
  int rowAt(Point) const;
  Rect rowRect(int) const;
  OutlineSource* source_ = nullptr;
  std::vector<Row> rows_;
  std::set<std::string> openNames_;
  std::set<OutlineItem> open_;
  OutlineItem selected_;
  std::string selectedName_;  // taken at once: after a reload the old item may not know it any more
  int dropRow_ = -1;
  bool mayDrag_ = false;
  double rowHeight_ = 18;
};

}  // namespace ui
