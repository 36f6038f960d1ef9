/*
 * Draws a row or column of segments and turns a press into a value for the delegate. The state is
 * kept as a segment index; valueOfItem and itemOfValue translate between it and the value the
 * outside sees, using ordering, offset and the number of items. With FromLast the items must
 * therefore be in place before a value is set. Drawing and mouse handling share one layout, in
 * which segment 0 is at the left of a row or at the top of a column.
 */
#include "views/kv_multi_button.h"

#include <cmath>

#include "views/file_values.h"
#include "views/fitted_text.h"
#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;

KVMultiButton::KVMultiButton(Rect frame) : KVView(frame) {
  _highlightedText = true;
  _bgColor = paletteColor("k3ModStdBg");
  _fontAttrs = namedFont("KVMedFont");
}

// The shape decides the direction, and a square counts as a column.
void KVMultiButton::init() { _orientation = bounds().w > bounds().h ? Horizontal : Vertical; }

// Value

int KVMultiButton::valueOfItem(int item) const {
  // With three items, FromLast and an offset of 1, segment 0 stands for 3 and segment 2 for 1.
  // itemOfValue is the exact inverse, so both have to change together.
  return (_ordering == FromLast ? numItems() - 1 - item : item) + _valueOffset;
}

int KVMultiButton::itemOfValue(int value) const {
  return _ordering == FromLast ? numItems() - 1 - value + _valueOffset : value - _valueOffset;
}

void KVMultiButton::setIntValue(int value) {
  // Set even if the value stays the same, so prevIntValue() then equals the present value. The
  // delegate isn't told; only a press reports.
  _prevItem = _selectedItem;
  // The index isn't limited. A value outside of the range selects no segment, and drawRect checks
  // for that.
  const int item = itemOfValue(value);
  if (item == _selectedItem) return;
  _selectedItem = item;
  setNeedsDisplay();
}

std::string KVMultiButton::stringValueForIntValue(int value) const {
  // A value that belongs to no segment gives an empty string.
  const int item = itemOfValue(value);
  return item >= 0 && item < numItems() ? _items[item] : "";
}

void KVMultiButton::addItem(std::string title) {
  _items.push_back(std::move(title));
  setNeedsDisplay();
}

void KVMultiButton::putItemAtIndex(std::string title, int index) {
  // Replaces a title but never adds one: an index outside of the present items is ignored.
  if (index < 0 || index >= numItems()) return;
  _items[index] = std::move(title);
  setNeedsDisplay();
}

// Look

void KVMultiButton::setupStyles() {
  readStyles({style::MainColor, style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor,
              style::BorderStyle, style::TopRightCorner, style::TopLeftCorner, style::BottomRightCorner,
              style::BottomLeftCorner, style::BgStyle, style::CornerRadius});
}

std::vector<int> KVMultiButton::colorStyleKeys() const {
  return {style::MainColor, style::BgColor, style::BorderColor, style::TextColor};
}

double KVMultiButton::inset() const { return _viewStyle == Skinned ? 2 : drawBorder() ? 1 : 0; }

float KVMultiButton::buttonWidth() const {
  const double width = bounds().w - 2 * inset();
  // Rounded up so that no gap is left at the end: three segments in 98 are 33 wide each and cover
  // 99. Without items the whole width is used, which avoids a division by zero.
  return std::ceil(vertical() || _items.empty() ? width : width / numItems());
}

float KVMultiButton::buttonHeight() const {
  const double height = bounds().h - 2 * (_viewStyle == Skinned && vertical() ? 3 : inset());
  return std::ceil(vertical() && !_items.empty() ? height / numItems() : height);
}

Rect KVMultiButton::selectedRect() const {
  // y grows upwards, so a column counts its places from the bottom: of three segments 20 high with
  // an inset of 1, segment 0 starts at y 41 and segment 2 at y 1.
  const double width = buttonWidth(), height = buttonHeight(), edge = inset();
  if (vertical())
    return {_viewStyle == Skinned ? 2.0 : 1.0, std::trunc((numItems() - 1 - _selectedItem) * height + edge), width,
            height};
  return {std::trunc(_selectedItem * width) + edge, edge, std::trunc(width), height + (_viewStyle == Skinned)};
}

// The first and the last segment follow the view's rounded corners.
void KVMultiButton::drawSelection(Canvas& canvas, ui::Color color) {
  Corners end;
  // In a column the first segment has both upper corners, in a row both left ones. A single
  // segment is first and last and gets all four.
  const bool first = _selectedItem == 0, last = _selectedItem == numItems() - 1;
  if (first) end.topLeft = _corners.topLeft;
  if (vertical() ? first : last) end.topRight = _corners.topRight;
  if (vertical() ? last : first) end.bottomLeft = _corners.bottomLeft;
  if (last) end.bottomRight = _corners.bottomRight;
  if (_viewStyle == Skinned || end.square())
    canvas.fill(selectedRect(), color);
  else
    canvas.fill(borderOutline(selectedRect(), end, _radius), color);
}

void KVMultiButton::drawSeparators(Canvas& canvas) {
  if (vertical() || !_borderColor) return;
  const double width = buttonWidth(), edge = inset(), height = bounds().h - edge - (_viewStyle == Skinned);
  // Starts at 1, since lines are needed only between segments: three segments have two.
  for (int i = 1; i < numItems(); ++i)
    canvas.frame(Rect{i * width + (_viewStyle == Skinned), edge, 1, height}, *_borderColor);
}

void KVMultiButton::drawItems(Canvas& canvas) {
  const double width = buttonWidth(), height = buttonHeight();
  const bool skinned = _viewStyle == Skinned;
  for (int i = 0; i < numItems(); ++i) {
    // The icon list may be shorter than the items. Segments beyond its end, or with Icon::None,
    // show their titles.
    if (i < int(_iconTypes.size()) && _iconTypes[i] != Icon::None) {
      drawIcon(canvas, _iconTypes[i], {std::trunc(i * width + width / 2 - 6), 2}, _detail1Color);
      continue;
    }
    // The title gets 2 less than the segment's width, and half of what it leaves free goes before
    // it, which centres it.
    const FittedText title = fitText(_items[i], _fontAttrs, width - 2);
    const double free = width - title.width;
    ui::Point at;
    if (!vertical())
      at = {std::trunc(i * width + 2 + free / 2), skinned ? 3.0 : 1.0};
    else if (skinned)
      at = {std::trunc(free / 2) + 1, std::trunc((numItems() - 1 - i) * height + inset())};
    else
      at = {std::trunc(free / 2) + 2, bounds().h + 1 - (i + 1) * height};
    drawString(canvas, title.text, at, title.font, i == _selectedItem);
  }
}

void KVMultiButton::drawRect(Canvas& canvas, Rect dirty) {
  drawBackground(canvas, dirty);
  const Color selection = _enabled ? _mainColor : paletteColor("Gray5Clr");
  // Guards against an index that setIntValue took from a value outside of the range, and against a
  // missing colour.
  const bool selected = selection && _selectedItem >= 0 && _selectedItem < numItems();
  if (_viewStyle == Skinned) {
    if (selected) drawSelection(canvas, *selection);
    vertical() || bounds().h > 18 ? drawEmbossVertBorder(canvas, bounds()) : drawEmbossBorder(canvas, bounds());
    drawSeparators(canvas);
    if (selected && !vertical()) {  // the selection covers the lines at its sides
      const Rect segment = selectedRect();
      // In a skinned row 100 wide with three segments, each is 32 wide and the lines lie at 33 and
      // 65. Segment 1 runs from 34 to 66, so its left line is one before it and its right line is
      // its last column. The first segment has no line at its left.
      const double left = _selectedItem == 0 ? segment.x : segment.x - 1;
      for (const double x : {left, segment.maxX() - 1})
        canvas.fill(Rect{x, segment.y + 1, 1, segment.h - 2}, *selection);
    }
  } else {
    drawBorder(canvas, bounds());
    if (selected) drawSelection(canvas, *selection);
    drawSeparators(canvas);
  }
  drawItems(canvas);
  if (inEditMode()) drawResizeControls(canvas);
}

// Mouse

int KVMultiButton::subItemIndexAt(ui::Point at) const {
  const int count = numItems();
  if (count == 0) return 0;
  const ui::Size size = bounds().size();
  // In a column 90 high with three segments, y 75 is in place 2 from the bottom, which is segment
  // 0. A point on the far edge would give one too many, hence the limit.
  const int item = vertical() ? count - 1 - int(at.y / (size.h / count)) : int(at.x / (size.w / count));
  return limitIntValue(item, 0, count - 1);
}

void KVMultiButton::mouseDown(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  if (!_enabled) return;
  if (event.has(ui::Option)) return _delegate->setDefaultValueForView(_tag);
  const int item = subItemIndexAt(convert(event));
  if (_items.empty() || (item == _selectedItem && !_reportsAgain)) return;
  // Set before the report, so that the delegate can already ask prevIntValue() for the value to go
  // back to.
  _prevItem = _selectedItem;
  _selectedItem = item;
  setNeedsDisplay();
  _delegate->viewChangedIntValue(_tag, valueOfItem(item));
}

void KVMultiButton::mouseDragged(const Event& event) {
  if (inEditMode()) resizeViewMouseDragged(event);
}

void KVMultiButton::mouseUp(const Event& event) {
  if (_enabled && isContextualMenuEvent(event)) KVView::mouseUp(event);
}

// "items=Sine,Square,Saw"
bool KVMultiButton::setFileValue(std::string_view key, std::string_view value) {
  if (key == "items") {
    while (!value.empty()) {
      // Without a further comma the rest is the last title. Titles are added to those already
      // there; "a,,b" gives an empty one in the middle, but a comma at the end adds none.
      const size_t end = std::min(value.find(','), value.size());
      addItem(std::string(value.substr(0, end)));
      value.remove_prefix(std::min(end + 1, value.size()));
    }
  } else if (key == "offset") {
    setValueOffset(ui::wholeIn(value));
  } else if (key == "ordering") {
    setOrdering(Ordering(ui::choiceIn(value, {"first", "last"})));
  } else {
    return KVView::setFileValue(key, value);
  }
  return true;
}
