/*
 * Lays out items supplied by the delegate in a scroll view, as rows from the top down or as
 * columns from the left. A reload drops the old items, asks for new ones with their sizes, places
 * them, and then restores selection and scroll position. Presses come back from the items, change
 * the selection and go on to the delegate, as do reports from controls inside them. Drags carry an
 * item's index, and a drop tells the delegate the old and new positions without moving anything
 * here.
 */
#include "views/kv_list_view.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/text_field.h"
#include "platform/ui/theme.h"
#include "views/kv_view_manager.h"

using ui::Rect;
using ui::Ref;

void KVListView::init() {
  _viewStyle = Flat;
  _borderStyle = style::NoBorder;
  _bgColor = paletteColor("k4NavBg2");
  _scrollView = ui::make<ui::ScrollView>(bounds());
  _scrollView->setResizeMask(ui::FlexWidth | ui::FlexHeight);
  _scrollView->setScrollers(_horizontal, !_horizontal);
  _content = ui::make<ui::View>(bounds());
  _scrollView->setDocumentView(_content);
  addSubview(_scrollView);
}

KVListView::~KVListView() { forgetItems(); }

// Items are shared and may outlive the list, so their plain pointer to it must be cleared before
// they are let go.
void KVListView::forgetItems() {
  for (const auto& item : _items) {
    item->setListView(nullptr, KVListItem::Filled);
    item->removeFromSuperview();
  }
  _items.clear();
}

void KVListView::reload() {
  const Rect shown = _scrollView->documentVisibleRect();
  // y grows upwards, so the distance from the top is kept rather than y itself. Showing 200 to 300
  // of a content 500 high gives 200; if the content grows to 600, the scroll at the end goes to
  // 600 - 200 - 100 = 300, and the same distance remains above.
  const double above = _items.empty() ? 0 : _content->frame().h - shown.maxY();
  forgetItems();
  const int count = _horizontal ? _delegate->numColumnsForListView(*this) : _delegate->numRowsForListView(*this);
  std::vector<double> sizes;
  double total = 0;
  for (int i = 0; i < count; ++i) {
    const auto item = _horizontal ? _delegate->listItemForColumn(i, *this) : _delegate->listItemForRow(i, *this);
    // A skipped row leaves no gap in _items: if row 1 of three is null, row 2 becomes item 1. Its
    // size is still asked for by the delegate's row number.
    if (!item) continue;
    _items.push_back(item);
    sizes.push_back(_horizontal ? _delegate->widthForColumnListView(i, *this) : _delegate->heightForRow(i, *this));
    total += sizes.back();
  }
  ui::Size room = bounds().size();
  // The content is at least as large as the view, so a short list starts at the top: two rows of
  // 30 in a height of 200 stand at 170 and 140.
  _content->setFrame(_horizontal ? Rect{0, 0, std::max(total, room.w), room.h}
                                 : Rect{0, 0, room.w, std::max(total, room.h)});
  // Has to follow setFrame, since the content's length decides whether a scroller takes some of
  // the room.
  const ui::Size beside = _scrollView->contentView().frame().size();  // the scroller, if there is one now
  (_horizontal ? room.h : room.w) = _horizontal ? beside.h : beside.w;
  _content->setFrameSize(_horizontal ? ui::Size{_content->frame().w, room.h} : ui::Size{room.w, _content->frame().h});
  double at = _horizontal ? 0 : _content->frame().h;
  for (size_t i = 0; i < _items.size(); ++i) {
    const double size = sizes[i];
    if (!_horizontal) at -= size;
    _items[i]->setFrame(_horizontal ? Rect{at, 0, size, room.h} : Rect{0, at, room.w, size});
    if (_horizontal) at += size;
    // An item that brings its own delegate keeps it and reports there directly.
    if (!_items[i]->delegate()) _items[i]->setDelegate(this);
    _items[i]->setListView(this, _selectionDrawStyle);
    _content->addSubview(_items[i]);
  }
  const int selected = std::min(_selectedIndex, numberOfListItems() - 1);
  // The old index would now point at a new item. Cleared first, it leaves nothing to deselect; a
  // selection of 5 in a list shrunk to three items becomes 2.
  _selectedIndex = -1;
  selectItemAtIndex(selected);
  _scrollView->scrollTo({shown.x, _content->frame().h - above - _scrollView->documentVisibleRect().h});
  setNeedsDisplay();
}

void KVListView::setFrame(Rect frame) {
  const bool resized = !(frame.size() == this->frame().size());
  KVView::setFrame(frame);
  // Moving alone needs no new items. An empty list isn't filled here either, so the first reload
  // must come from elsewhere.
  if (resized && _content && !_items.empty()) reload();
}

void KVListView::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawBackground(canvas, dirty);
  drawBorder(canvas, bounds());
  if (!_items.empty() || _hint.empty()) return;
  constexpr double kMargin = 12;
  const ui::FontAttrs font = ui::theme::font();
  const double line = std::ceil(ui::textSize("X", font).h);
  const auto lines = ui::brokenLines(_hint, bounds().w - 2 * kMargin, font);
  // Starts at the top of the centred block, and each line steps down before it is drawn: three
  // lines of 16 in a height of 200 start from 124 and stand at 108, 92 and 76.
  double y = std::round((bounds().h + line * double(lines.size())) / 2);
  for (const std::string& text : lines)
    canvas.text(text, {std::round((bounds().w - ui::textSize(text, font).w) / 2), y -= line}, font);
}

bool KVListView::setFileValue(std::string_view key, std::string_view value) {
  if (key != "hint") return KVView::setFileValue(key, value);
  _hint = value;
  return true;
}

// Selection

Ref<KVListItem> KVListView::listItemAtIndex(int index) const {
  return index >= 0 && index < numberOfListItems() ? _items[index] : nullptr;
}

int KVListView::indexOfListItem(const KVListItem& wanted) const {
  const auto found = std::ranges::find(_items, &wanted, [](const auto& item) { return item.get(); });
  return found == _items.end() ? -1 : int(found - _items.begin());
}

// An index out of range clears the selection. The delegate isn't told; itemPressed does that for
// presses.
void KVListView::selectItemAtIndex(int index) {
  if (const auto before = selectedItem()) before->setSelected(false);
  _selectedIndex = index >= 0 && index < numberOfListItems() ? index : -1;
  if (const auto now = selectedItem()) now->setSelected(true);
}

void KVListView::scrollToItem(int index) {
  if (const auto item = listItemAtIndex(index)) _scrollView->scrollRectToVisible(item->frame());
}

void KVListView::setSelectionDrawStyle(KVListItem::SelectionStyle style) {
  _selectionDrawStyle = style;
  for (const auto& item : _items) item->setListView(this, style);
  setNeedsDisplay();
}

void KVListView::itemPressed(KVListItem& item) {
  const int index = indexOfListItem(item);
  if (index < 0) return;
  selectItemAtIndex(index);
  _delegate->itemSelectedInListView(index, *this);
}

// Reports of the items

void KVListView::viewChangedIntValueListItem(int tag, int value, KVListItem& item) {
  _delegate->viewChangedIntValueListItem(tag, value, item);
}
void KVListView::viewChangedListItemIntValue(int tag, KVListItem& item, int value) {
  _delegate->viewChangedListItemIntValue(tag, item, value);
}
void KVListView::viewChangedListItemFloatValue(int tag, KVListItem& item, float value) {
  _delegate->viewChangedListItemFloatValue(tag, item, value);
}
void KVListView::viewChangedListItemObjectValue(int tag, KVListItem& item, const ObjectValue& value) {
  _delegate->viewChangedListItemObjectValue(tag, item, value);
}

// Drags. The data of an item's drag type ends with the item's index.

void KVListView::setPasteboardDataType(std::string type) {
  // The list accepts drops of the same type that its items send. This copies the string, so it
  // must come before the move below.
  registerForDraggedTypes({type});
  KVView::setPasteboardDataType(std::move(type));
}

void KVListView::itemDragged(KVListItem& item) {
  if (!_allowDragging || pasteboardDataType().empty()) return;
  ui::Pasteboard data;
  data.data.emplace_back(pasteboardDataType(),
                         _delegate->getPasteboardDataForItemIndexListView(indexOfListItem(item), *this));
  const auto image =
      ui::Image::draw(item.bounds().size(), [&](ui::Canvas& canvas) { item.draw(canvas, item.bounds()); });
  beginDrag(std::move(data), image, item.convert(ui::Point{}, *this), ui::DragOp::Copy);
}

// Gives the gap to insert at, from 0 to the number of items. With rows of 30 at 170 and 140, y 190
// gives 0, 175 gives 1 and 150 gives 2, as each row's middle is the border.
int KVListView::dropIndexAt(ui::Point inWindow) const {
  const ui::Point at = _content->fromWindow(inWindow);
  for (int i = 0; i < numberOfListItems(); ++i) {
    const Rect place = _items[i]->frame();
    if (_horizontal ? at.x < place.midX() : at.y > place.midY()) return i;
  }
  return numberOfListItems();
}

ui::DragOp KVListView::draggingUpdated(const ui::DragInfo& info) {
  if (!info.data.has(pasteboardDataType())) return ui::DragOp::None;
  _dropIndex = dropIndexAt(info.at);
  const auto next = listItemAtIndex(_dropIndex), last = listItemAtIndex(numberOfListItems() - 1);
  // The marker goes to the leading edge of the next item, or to the far edge of the last one; this
  // start value serves an empty list.
  ui::Point edge{0, bounds().h};
  if (next) edge = next->convert(_horizontal ? ui::Point{} : ui::Point{0, next->bounds().h}, *this);
  if (!next && last) edge = last->convert(_horizontal ? ui::Point{last->bounds().w, 0} : ui::Point{}, *this);
  _dropFeedback.show(*this, _horizontal ? Rect{edge.x - 2, 0, 4, bounds().h} : Rect{0, edge.y - 2, bounds().w, 4});
  return ui::DragOp::Copy;
}

bool KVListView::performDragOperation(const ui::DragInfo& info) {
  _dropFeedback.hide();
  int32_t ownerAndIndex[2];
  // Data that can't be read as two numbers refuses the drop. The second is the dragged item's
  // index; the target is the gap found by the last draggingUpdated, counted with the dragged item
  // still in place.
  if (!readNumbers(info.data.dataFor(pasteboardDataType()), ownerAndIndex)) return false;
  _delegate->listViewItemMovedFrom(ownerAndIndex[1], _dropIndex, *this);
  return true;
}
