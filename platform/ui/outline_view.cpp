/*
 * Shows a source's tree as a flat list of rows, which drawing, mouse, keys and drops address by
 * index. rebuild makes the list anew by walking the open branches, then looks the selection up in
 * it and fits the view's height. What is open is remembered by item and by the source's persistent
 * name, so that named branches stay open when a reload brings new items. Rows exist only with a
 * source, so code that has found a row may use source_ unchecked.
 */
#include "platform/ui/outline_view.h"

#include <cmath>
#include <utility>

#include "platform/ui/scroll_view.h"
#include "platform/ui/theme.h"

namespace ui {
namespace {
constexpr double kIndent = 14;
}

void OutlineView::setSource(OutlineSource* source) {
  source_ = source;
  // Dropped before the rebuild, so that an item of the old source isn't looked for in the new one.
  // The open names are kept.
  selected_ = nullptr;
  open_.clear();
  reload();
}

void OutlineView::reload() {
  open_.clear();  // the source may have made new items: the names find them
  rebuild();
}

void OutlineView::rebuild() {
  rows_.clear();
  if (source_) addRows(nullptr, 0);
  const OutlineItem before = selected_;
  const std::string name = before ? selectedName_ : "";
  // After a reload the same thing may be a new item, which its name finds. A selection inside a
  // closed branch has no row and is lost, and the source is told at the end, when the rows are
  // complete.
  auto isSame = [&](const Row& row) {
    return row.item == before || (!name.empty() && source_->persistentName(row.item) == name);
  };
  const auto kept = before ? std::find_if(rows_.begin(), rows_.end(), isSame) : rows_.end();
  selected_ = kept == rows_.end() ? nullptr : kept->item;
  if (ScrollView* scroll = enclosingScrollView()) scroll->whenScrolled(shared_from_this(), [this] { fit(); });
  fit();
  setNeedsDisplay();
  if (before && !selected_ && source_) source_->selectionChanged();
}

// At least as large as what shows it, so that few rows stand at the top.
void OutlineView::fit() {
  const double height = rowHeight_ * double(rows_.size());
  const View* clip = enclosingScrollView() ? superview() : nullptr;
  setFrameSize(clip ? Size{clip->bounds().w, std::max(height, clip->bounds().h)} : Size{frame().w, height});
}

// Goes depth first, so the rows under an open item follow it directly. A null parent stands for
// the top level, and null children are passed over.
void OutlineView::addRows(const OutlineItem& parent, int depth) {
  const int count = source_->numberOfChildren(parent);
  for (int i = 0; i < count; ++i) {
    const OutlineItem item = source_->child(i, parent);
    if (!item) continue;
    const bool expandable = source_->isExpandable(item);
    const std::string name = expandable ? source_->persistentName(item) : "";
    const bool open = expandable && (open_.contains(item) || (!name.empty() && openNames_.contains(name)));
    rows_.push_back({item, depth, expandable, open});
    if (open) addRows(item, depth + 1);
  }
}

OutlineItem OutlineView::selectedItem() const { return selected_; }

void OutlineView::select(const OutlineItem& item) {
  if (item == selected_) return;
  selected_ = item;
  // Kept for rebuild, which needs the name once the item itself has been replaced.
  selectedName_ = item && source_ ? source_->persistentName(item) : "";
  for (int i = 0; i < int(rows_.size()); ++i)
    if (rows_[size_t(i)].item == item) scrollToVisible(rowRect(i));
  setNeedsDisplay();
  if (source_) source_->selectionChanged();
}

bool OutlineView::isExpanded(const OutlineItem& item) const {
  return std::any_of(rows_.begin(), rows_.end(), [&](const Row& row) { return row.item == item && row.open; });
}

void OutlineView::setExpanded(const OutlineItem& item, bool open) {
  if (!source_ || !item) return;
  const std::string name = source_->persistentName(item);
  if (open) {
    open_.insert(item);
    if (!name.empty()) openNames_.insert(name);
  } else {
    // Both must go: addRows opens a row that either of them holds.
    open_.erase(item);
    openNames_.erase(name);
    source_->didCollapse(item);
  }
  rebuild();
}

std::vector<std::string> OutlineView::expandedNames() const { return {openNames_.begin(), openNames_.end()}; }

void OutlineView::setExpandedNames(std::vector<std::string> names) {
  openNames_ = {names.begin(), names.end()};
  reload();
}

void OutlineView::setRowHeight(double height) {
  rowHeight_ = height;
  rebuild();
}

int OutlineView::rowAt(Point p) const {
  // Rows count down from the upper edge: at height 200 with rows of 20, y 185 gives 15 / 20 and so
  // row 0.
  const int row = int(std::floor((bounds().h - p.y) / rowHeight_));
  return row >= 0 && row < int(rows_.size()) ? row : -1;
}

Rect OutlineView::rowRect(int row) const { return {0, bounds().h - rowHeight_ * (row + 1), bounds().w, rowHeight_}; }

void OutlineView::drawRect(Canvas& canvas, Rect dirty) {
  for (int i = 0; i < int(rows_.size()); ++i) {
    const Rect r = rowRect(i);
    if (!r.intersects(dirty)) continue;
    const Row& row = rows_[size_t(i)];
    const bool selected = row.item == selected_;
    const double x = 4 + row.depth * kIndent;
    const Rect cell{x + kIndent, r.y, r.w - x - kIndent, r.h};
    if (selected) canvas.fill(cell, focused() ? theme::kSelection : theme::kFaceDown);
    if (row.expandable) theme::drawArrow(canvas, {x + 5, r.midY()}, row.open, theme::kFaint);
    source_->drawItem(row.item, canvas, cell, selected);
    if (i == dropRow_) canvas.frame(r, theme::kAccent);
  }
}

void OutlineView::mouseDown(const Event& event) {
  const Point at = convert(event);
  const int index = rowAt(at);
  mayDrag_ = false;
  if (index < 0) return select(nullptr);
  // A copy, since select tells the source, which may reload the rows before doubleClicked needs
  // the item.
  const Row row = rows_[size_t(index)];
  const double x = 4 + row.depth * kIndent;
  // At depth 1 the arrow takes clicks from x 16 up to 32. Returning here leaves mayDrag_ false, so
  // no drag begins from an arrow.
  if (row.expandable && at.x >= x - 2 && at.x < x + kIndent) return setExpanded(row.item, !row.open);
  select(row.item);
  mayDrag_ = true;
  if (event.clicks % 2 == 0 && source_) source_->doubleClicked(row.item);
}

void OutlineView::mouseDragged(const Event& event) {
  // The exchange allows one attempt a press: if the source refuses to write the item, further
  // movement doesn't ask again.
  if (!std::exchange(mayDrag_, false) || !source_ || !selected_) return;
  Pasteboard data;
  if (!source_->writeItem(selected_, data)) return;
  const OutlineItem item = selected_;
  const Size size{std::min(bounds().w, 200.0), rowHeight_};
  auto image = Image::draw(size, [&](Canvas& c) { source_->drawItem(item, c, {0, 0, size.w, size.h}, true); });
  const Point at = convert(event);
  beginDrag(std::move(data), image, {at.x - 20, at.y - rowHeight_ / 2}, DragOp::Copy);
}

void OutlineView::keyDown(const Event& event) {
  const char32_t key = event.keys.size() == 1 ? event.keys[0] : 0;
  // Stays -1 when no row is selected; then Down, the lesser of 0 and last, and Up, the greater of
  // -2 and 0, both pick the first row.
  int now = -1;
  for (int i = 0; i < int(rows_.size()); ++i)
    if (rows_[size_t(i)].item == selected_ && selected_) now = i;
  const int last = int(rows_.size()) - 1;
  if (key == DownArrow && last >= 0)
    select(rows_[size_t(std::min(now + 1, last))].item);
  else if (key == UpArrow && last >= 0)
    select(rows_[size_t(std::max(now - 1, 0))].item);
  else if (key == RightArrow && now >= 0 && rows_[size_t(now)].expandable)
    setExpanded(selected_, true);
  else if (key == LeftArrow && now >= 0 && rows_[size_t(now)].open)
    setExpanded(selected_, false);
  else if (key == Return && now >= 0)
    source_->doubleClicked(selected_);
  else
    Widget::keyDown(event);
}

DragOp OutlineView::draggingUpdated(const DragInfo& info) {
  if (!source_) return DragOp::None;
  const int row = rowAt(fromWindow(info.at));
  // Off the rows the source is asked about a null item; it may accept such a drop, but no row is
  // framed for it.
  const DragOp op = source_->validateDrop(row < 0 ? nullptr : rows_[size_t(row)].item, info);
  const int shown = op == DragOp::None ? -1 : row;
  if (shown != dropRow_) setNeedsDisplay();
  dropRow_ = shown;
  return op;
}

void OutlineView::draggingExited() {
  dropRow_ = -1;
  setNeedsDisplay();
}

bool OutlineView::performDragOperation(const DragInfo& info) {
  const int row = rowAt(fromWindow(info.at));
  // Takes the frame away first, whether or not the source then accepts the drop.
  draggingExited();
  return source_ && source_->acceptDrop(row < 0 ? nullptr : rows_[size_t(row)].item, info);
}

}  // namespace ui
