/*
 * Lists a delegate's items from the top down and turns presses into calls to that delegate. Texts,
 * colours, flags and counts are asked for at each drawing, so after a change the picker just
 * redraws. A press is tried as an edit, then on the playlist column, then as a selection, which
 * may begin a move by the handle. In a move, mouseDragged packs the selected item, draggingUpdated
 * keeps the gap under the pointer, and performDragOperation passes both to the delegate, which
 * does the reordering.
 */
#include "views/kv_item_picker.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/utf8.h"
#include "views/fitted_text.h"
#include "views/image_series.h"
#include "views/kv_view_manager.h"
#include "views/view_images.h"

using ui::Canvas;
using ui::Event;
using ui::Path;
using ui::Point;
using ui::Rect;

namespace {

constexpr const char* kPresetType = "KaleiPresetRef";
constexpr double kPlayListX = 47, kPlayListWidth = 32;  // the playlist column, from the right edge
constexpr double kHandleWidth = 20, kMenuRow = 17;
enum LoopMark { kNoLoopMark, kLoopStartMark, kLoopEndMark };  // the flags of an item

}  // namespace

// performDragOperation reads its data under this type, so a reorder needs _pboardDataType, under
// which mouseDragged stores it, to be the same.
KVItemPicker::KVItemPicker(Rect frame) : KVView(frame) { registerForDraggedTypes({kPresetType}); }

void KVItemPicker::setSelectedItem(int item) {
  // The delegate isn't told here; mouseDown does that for choices made by hand.
  if (item == _selectedItem) return;
  _selectedItem = item;
  setNeedsDisplay();
}

void KVItemPicker::setItemHeight(float height) {
  // At least 1, since subItemIndexAt divides by it.
  _itemHeight = std::max(height, 1.0f);
  setNeedsDisplay();
}

void KVItemPicker::setEnablePlaylist(bool enable) {
  _enablePlaylist = enable;
  setNeedsDisplay();
}

void KVItemPicker::setIsBigPresetPicker(bool big) {
  _isBigPresetPicker = big;
  setNeedsDisplay();
}

// Places

Rect KVItemPicker::itemRect(int item) const {
  // y grows upwards, so later items lie lower: in a view 102 high with rows of 20, item 0 starts
  // at 80 and item 1 at 60.
  return {0, bounds().h - 2 - (item + 1) * double(_itemHeight), bounds().w, _itemHeight};
}

Rect KVItemPicker::playCountRect(int item) const {
  return {bounds().w - kPlayListX, itemRect(item).y, 16, _itemHeight};
}

Rect KVItemPicker::loopButtonRect(int item) const {
  return {bounds().w + 17 - kPlayListX, itemRect(item).maxY() - 15, 11, 11};
}

// Counts rows down from the top edge: at y 70 in a view 102 high, 32 / 20 gives item 1. The result
// can lie beyond the last item, so callers check or limit it.
int KVItemPicker::subItemIndexAt(Point at) const { return int(std::trunc((bounds().h - at.y) / _itemHeight)); }

// Look

void KVItemPicker::drawLoop(Canvas& canvas, int item) {
  const int flags = _delegate->flagsForItem(item, _tag);
  // The start, end and through pictures must have consecutive indices in this order, as sign is
  // added to the first. With just the end flag set, sign is 1.
  const int first = item == _selectedItem ? imageNamed("LoopStartBlack-11x11") : imageNamed("LoopStartWhite-11x11");
  const int sign = flags & kLoopStartMark ? 0 : flags & kLoopEndMark ? 1 : 2;  // its pictures: start, end, through
  const Rect place = loopButtonRect(item);
  if (const auto image = KVViewManager::instance().getImage(first + sign)) canvas.image(*image, place.origin());
  if (!(flags & kLoopEndMark)) return;
  const int count = _delegate->loopCountForItem(item, _tag);
  // A negative count stands for endless looping.
  drawString(canvas, count < 0 ? "inf" : std::to_string(count), {place.x, itemRect(item).y + 5},
             namedFont("KTinyWhiteLabelFont"));
}

// Takes y apart from the item, so that mouseDragged can draw the same row at the bottom of a
// picture of its own.
void KVItemPicker::drawItem(Canvas& canvas, int item, double y, ui::Color text, bool moveIcon) {
  _textColor = text;
  const auto column = [&](int number) { return _delegate->labelForItem(item, number, _tag); };
  const ui::Color dot = _delegate->colorForItem(item, _tag).value_or(ui::Color::white(0.5));
  // The title gives up 20 for the dot and its spacing, and then the playlist column or else the
  // handle: 200 wide with a playlist leaves 133.
  const double room = bounds().w - 20 - (_enablePlaylist ? kPlayListX : _allowMove ? kHandleWidth : 0);
  if (!_isBigPresetPicker) {
    // Dot and title are all that a one-line item shows; a height of 20 gives a size of 6 and a dot
    // 7 across.
    const double size = std::trunc(_itemHeight / 3);
    canvas.fill(Path::oval({2, y + size, size + 1, size + 1}), dot);
    const FittedText title = fitText(column(0), _fontAttrs, room);
    return drawString(canvas, title.text, {18, y + 1}, title.font);
  }
  canvas.fill(Path::oval({4, y + 10, 10, 10}), dot);
  if (moveIcon) drawIcon(canvas, Icon::MoveVert, {bounds().w - 17, y + 8}, text);
  const FittedText title = fitText(std::string(platform::trimEnds(column(0), "\r\n\t")), namedFont("GroupName"), room);
  drawString(canvas, title.text, {18, y + 13}, title.font);
  const double third = _enablePlaylist ? 43 : 33, fourth = _enablePlaylist ? 61 : 63;
  // Pairs of a column number and its x; columns 3 and 4 shift when the playlist is on.
  for (const auto& [number, x] : {std::pair(1, 19.0), {3, third}, {4, fourth}, {6, 108.0}})
    drawString(canvas, column(number), {x, y + 1});
  if (_enablePlaylist) drawString(canvas, column(5), {bounds().w + 2 - kPlayListX, y + 10});
}

void KVItemPicker::drawRect(Canvas& canvas, Rect dirty) {
  if (_bgColor) canvas.fill(bounds(), *_bgColor);
  const auto image = [](int index) { return KVViewManager::instance().getImage(index); };
  for (int item = 0, count = numItems(); item < count; ++item) {
    const Rect row = itemRect(item);
    // Skips rows outside the dirty area, which also saves asking the delegate for their contents.
    if (!row.intersects(dirty)) continue;
    const bool selected = item == _selectedItem;
    const Path shape = Path::roundRect(row, _itemHeight * 0.3333);
    if (const Color color = selected ? _detail2Color : _detail1Color) canvas.fill(shape, *color);
    if (_borderColor) canvas.stroke(shape, *_borderColor);
    if (_enablePlaylist)
      canvas.fill(Rect{bounds().w - kPlayListX, row.y, kPlayListWidth, row.h},
                  paletteColor(selected ? "Gray6Clr" : "Gray2Clr"));
    if (_viewStyle == Skinned)
      drawImageSeriesHorizRect(canvas, row, image(imageNamed("EmbossPresetBlockLeft30")),
                               image(imageNamed("EmbossPresetBlockCenter30")),
                               image(imageNamed("EmbossPresetBlockRight30")), row.y, row.h, 0.7);
    // Text and dot come after the fills and the embossing, which would otherwise cover them.
    drawItem(canvas, item, row.y, paletteColor(selected ? "Gray1Clr" : "Gray7Clr"), true);
    if (_enablePlaylist && _isBigPresetPicker) drawLoop(canvas, item);
  }
}

// Mouse

bool KVItemPicker::playlistPressed(Point at, int item) {
  const Rect loopButton = loopButtonRect(item);
  if (playCountRect(item).contains(at)) {
    // The current count is passed as a tag, so the menu's items must carry counts as tags for
    // showMenu to find it.
    showMenu(_playTimeMenu, item, _delegate->playCountForItem(item, _tag));
  } else if (loopButton.moved({0, -10}).contains(at) && !loopButton.contains(at)) {
    showMenu(_loopCountMenu, item, _delegate->loopCountForItem(item, _tag));
  } else if (loopButton.contains(at)) {
    const int flags = _delegate->flagsForItem(item, _tag);
    // Each press goes one step round: no mark, end, start, no mark.
    const LoopMark next = flags & kLoopStartMark ? kNoLoopMark : flags & kLoopEndMark ? kLoopStartMark : kLoopEndMark;
    _delegate->pickerFlagsChanged(next, item, _tag);
    setNeedsDisplay();
  } else {
    return false;
  }
  return true;
}

void KVItemPicker::mouseDown(const Event& event) {
  const Point at = convert(event);
  const int item = subItemIndexAt(at);
  _movingItem = false;
  if (item < 0 || item >= numItems()) return;
  // Comes before the playlist and the selection, so where editing is allowed a double click does
  // nothing else.
  if (_editAllowed && event.clicks >= 2 && !event.has(ui::Option)) return _delegate->editItem(item, _tag);
  if (_enablePlaylist && playlistPressed(at, item)) return;
  setSelectedItem(item);
  // The item is selected for the drawing and the drag, but the delegate hears of no change.
  if (_allowMove && at.x > bounds().w - kHandleWidth) {
    _movingItem = true;
  } else if (_allowDoubleClick && event.clicks > 1 && event.clicks % 2 == 0) {
    _delegate->pickerItemDoubleClicked(item, _tag, event.mods);
  } else {
    _delegate->pickerItemChanged(item, _tag, event.mods);
  }
}

void KVItemPicker::mouseDragged(const Event&) {
  if (!_allowDragging || !_movingItem) return;
  // The picture has its own origin, so the row lies at 0 here, and the place in the view is given
  // to beginDrag.
  const Rect row{0, 0, bounds().w, _itemHeight};
  const auto image = ui::Image::draw(row.size(), [&](Canvas& canvas) {
    if (_bgColor) canvas.fill(Path::roundRect(row, _enablePlaylist ? _itemHeight * 0.3333 : 0), *_bgColor);
    if (!_enablePlaylist && _borderColor) canvas.frame(row, *_borderColor);
    drawItem(canvas, _selectedItem, 0, paletteColor("Gray7Clr"), false);
  });
  ui::Pasteboard data;
  data.data.emplace_back(_pboardDataType, _delegate->getPasteboardDataForItemForPicker(_selectedItem, _tag));
  beginDrag(std::move(data), image, {0, bounds().h - (_selectedItem + 1) * double(_itemHeight)}, ui::DragOp::Copy);
}

// Playlist menus

void KVItemPicker::showMenu(const ui::Ref<KVMenu>& menu, int item, int selectedTag) {
  if (!menu) return;
  // Stays at the first entry when no tag matches the current count.
  int selected = 0;
  for (int i = 0; i < menu->numItems(); ++i)
    if (menu->tagAtIndex(i) == selectedTag) selected = i;
  // Each entry before the selected one raises the menu by a row. With a view 100 high, rows of 20,
  // item 1 and entry 2 selected, y is 100 + 51 - 20 = 131.
  const double y = bounds().h + (selected + 1) * kMenuRow - item * double(_itemHeight);
  const bool playCount = menu == _playTimeMenu;
  // item and playCount are captured by value, so the handler doesn't rely on this call still
  // running when a choice is made.
  menu->openMenuAt(toWindow(Point{bounds().w - kPlayListX, y}), *this, [=, this](const KVMenuItem& chosen) {
    if (playCount)
      _delegate->pickerPlayCountChanged(chosen.tag(), item, _tag);
    else
      _delegate->pickerLoopCountChanged(chosen.tag(), item, _tag);
    setNeedsDisplay();
  });
}

// Drops: of this picker's own items only, since the data doesn't say which list a preset stands in.

ui::DragOp KVItemPicker::draggingUpdated(const ui::DragInfo& info) {
  if (info.source != this) return ui::DragOp::None;
  // This is a gap, not an item: 0 lies before the first and numItems() after the last.
  _itemDragOffset = limitIntValue(subItemIndexAt(fromWindow(info.at)), 0, numItems());
  // The line starts at the upper edge of the item below the gap: in a view 102 high with rows of
  // 20, gap 2 is at 60, between items 1 and 2.
  _dropFeedback.show(*this, {0, bounds().h - 2 - _itemDragOffset * double(_itemHeight), bounds().w, 4});
  return ui::DragOp::Copy;
}

void KVItemPicker::draggingExited() {
  _movingItem = false;
  _dropFeedback.hide();
}

bool KVItemPicker::performDragOperation(const ui::DragInfo& info) {
  // Ends the move and hides the line even if the drop is then refused; _itemDragOffset stays for
  // the call below.
  draggingExited();
  int32_t stackAndItem[2];
  if (info.source != this || !readNumbers(info.data.dataFor(kPresetType), stackAndItem)) return false;
  // Only the second number is used, the item's index when the drag began.
  _delegate->pickerItemMovedFrom(stackAndItem[1], _itemDragOffset, _tag);
  return true;
}
