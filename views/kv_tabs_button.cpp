/*
 * Draws a strip of overlapping tabs on a coloured bar and handles selecting, dragging and dropping
 * them. The selection is an index into _tabItems, while offsets and widths live in the items and
 * are refreshed by recalcLayout(), which drawing, presses and drag updates call first. A press
 * selects a tab and tells the delegate its tag. A drop changes nothing here: the delegate is told
 * where the tab came from and where it should go.
 */
#include "views/kv_tabs_button.h"

#include <algorithm>
#include <cmath>

#include "views/fitted_text.h"
#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;
using ui::Ref;

namespace {
constexpr const char* kTabType = "KaleiGroupRef";
constexpr double kPadding = 4, kSpread = 6, kBar = 7;  // beside the title, of a slanted edge, under the tabs
}  // namespace

KVTabsButton::KVTabsButton(Rect frame) : KVView(frame) { _fontAttrs = namedFont("SuperWhite"); }

// Needs the final frame, since its shape decides how mouseDown() reads positions. A square counts
// as vertical.
void KVTabsButton::init() { _orientation = bounds().w > bounds().h ? Horizontal : Vertical; }

// Tabs

void KVTabsButton::addItem(std::string title, Color color) { addItem(std::move(title), color, numTabs()); }
void KVTabsButton::addItem(std::string title, Color color, int tag) {
  insertItem(std::move(title), numTabs(), color, tag);
}

void KVTabsButton::insertItem(std::string title, int index, Color color, int tag) {
  // An index outside the strip is brought to the nearest end, so insertion never fails.
  _tabItems.insert(_tabItems.begin() + limitIntValue(index, 0, numTabs()),
                   std::make_shared<KVTabItem>(std::move(title), color, tag));
  setNeedsDisplay();
}

// `to` counts among the tabs before the move; so does the selection.
void KVTabsButton::moveItemAt(int from, int to) {
  if (from < 0 || from >= numTabs() || to < 0) return;
  const Ref<KVTabItem> item = _tabItems[from];
  // The copy goes in before the old entry is taken out, which lets `to` keep its meaning. With A B
  // C D, moving 2 to 0 gives C A B C D, and the old C now stands at 3, hence from + 1. Moving 0 to
  // 2 gives A B A C D, and the old A is still at 0.
  _tabItems.insert(_tabItems.begin() + std::min(to, numTabs()), item);
  _tabItems.erase(_tabItems.begin() + (to < from ? from + 1 : from));
  _selectedItem = std::min(to, numTabs() - 1);
  setNeedsDisplay();
}

void KVTabsButton::removeItemAtIndex(int index) {
  if (index < 0 || index >= numTabs()) return;
  _tabItems.erase(_tabItems.begin() + index);
  setNeedsDisplay();
}

void KVTabsButton::removeAllItems() {
  _tabItems.clear();
  setNeedsDisplay();
}

Ref<KVTabItem> KVTabsButton::getTabItem(int index) const {
  return index >= 0 && index < numTabs() ? _tabItems[index] : nullptr;
}

Ref<KVTabItem> KVTabsButton::tabItemWithTag(int tag) const {
  // Where tabs share a tag the first one is found.
  const auto found = std::ranges::find(_tabItems, tag, [](const auto& item) { return item->tag(); });
  return found == _tabItems.end() ? nullptr : *found;
}

Ref<KVTabItem> KVTabsButton::tabItemWithTitle(const std::string& title) const {
  const auto found = std::ranges::find(_tabItems, title, [](const auto& item) { return item->title(); });
  return found == _tabItems.end() ? nullptr : *found;
}

void KVTabsButton::setTitleForItemWithTag(std::string title, int tag) {
  if (const auto item = tabItemWithTag(tag)) item->setTitle(std::move(title));
  setNeedsDisplay();
}

void KVTabsButton::setColorForItemWithTag(Color color, int tag) {
  if (const auto item = tabItemWithTag(tag)) item->setColor(color);
  setNeedsDisplay();
}

void KVTabsButton::setIntValue(int index) {
  // The index isn't checked against the tabs. One outside them means that nothing is selected,
  // which getTabItem() answers with null. The delegate isn't told; mouseDown() does that itself.
  if (index == _selectedItem) return;
  _selectedItem = index;
  setNeedsDisplay();
}

void KVTabsButton::selectTabWithTag(int tag) {
  for (int i = 0; i < numTabs(); ++i)
    if (_tabItems[i]->tag() == tag) setIntValue(i);
}

int KVTabsButton::selectedItemTag() const {
  const auto item = getTabItem(_selectedItem);
  return item ? item->tag() : 0;
}

void KVTabsButton::setTabHeight(float height) {
  // mouseDown() divides by the height, so it must not become 0.
  _tabHeight = std::max(height, 1.0f);
  setNeedsDisplay();
}

// Look

// Before each use: owners rename the items themselves.
void KVTabsButton::recalcLayout() {
  double x = 0;
  for (const auto& item : _tabItems) {
    item->setTabWidth(textWidth(item->title()) + 2 * (kPadding + kSpread));
    item->setBaseOffset(x);
    // Neighbours overlap by 5, so that their slanted edges cross. A title 40 wide makes a tab of
    // 60, and the next one begins at 55.
    x += item->tabWidth() - 2 - kSpread / 2;
  }
  if (x > bounds().w) {
    // Tabs that don't fit are pushed together, each by one step more than the one before it. With
    // 4 tabs, 330 needed and 300 there, the step is ceil(30 / 4) = 8 and the tabs move left by 0,
    // 8, 16 and 24.
    const double step = std::ceil((x - bounds().w) / numTabs());
    for (int i = 0; i < numTabs(); ++i) _tabItems[i]->setBaseOffset(_tabItems[i]->baseOffset() - i * step);
  }
}

KVTabsButton::Color KVTabsButton::colorForItem(int index) const {
  const auto item = getTabItem(index);
  // The item's own colour comes first, then the strip's. Those are optional as well, so callers
  // must expect an empty result.
  return item && item->color() ? item->color() : index == _selectedItem ? _mainColor : _altColor;
}

int KVTabsButton::selectedItemForOffset(double x) const {
  // Unselected tabs are drawn from left to right, so where two overlap the later one lies on top.
  // Counting down finds that one.
  for (int i = numTabs() - 1; i >= 0; --i)
    if (x > _tabItems[i]->baseOffset() && x < _tabItems[i]->baseOffset() + _tabItems[i]->tabWidth()) return i;
  return -1;
}

void KVTabsButton::drawTabItem(Canvas& canvas, int index, double x, bool selected) {
  const KVTabItem& item = *_tabItems[index];
  const double width = item.tabWidth(), top = kBar + _tabHeight;
  ui::Path outline;
  // The outline stays open at the bottom: the stroke draws no line there, and the tab runs into
  // the bar.
  outline.moveTo({x, kBar});
  outline.lineTo({x + kSpread, top});
  outline.lineTo({x + width - kSpread, top});
  outline.lineTo({x + width, kBar});
  if (const Color color = colorForItem(index)) canvas.fill(outline, *color);
  if (_borderColor) canvas.stroke(outline, *_borderColor);
  ui::FontAttrs font = _fontAttrs;
  if (!selected) font.color = paletteColor("Gray0Clr");
  if (const Color color = colorForItem(index)) font.color = readableOn(*color, font.color);
  canvas.text(item.title(), {x + kSpread + kPadding, kBar + 2}, font);
}

void KVTabsButton::drawRect(Canvas& canvas, Rect) {
  recalcLayout();
  const Rect area = bounds();
  if (_bgColor) canvas.fill(area, *_bgColor);
  // The selected tab is drawn after the others to cover their edges. The bar follows in its colour
  // and reaches 1 over the tab's foot, which hides the seam; the border lines at that height then
  // leave out the tab's width.
  for (int i = 0; i < numTabs(); ++i)
    if (i != _selectedItem) drawTabItem(canvas, i, _tabItems[i]->baseOffset(), false);
  const auto selected = getTabItem(_selectedItem);
  if (!selected) return;
  const double from = selected->baseOffset(), to = from + selected->tabWidth();
  drawTabItem(canvas, _selectedItem, from, true);
  if (const Color color = colorForItem(_selectedItem)) canvas.fill(Rect{0, 1, area.w, kBar}, *color);
  if (!_borderColor) return;
  for (const Rect& line : {Rect{1, kBar, from, 1}, Rect{to, kBar, area.w - to, 1}, Rect{0, 0, area.w, 1},
                           Rect{0, 0, 1, area.h}, Rect{area.w - 1, 0, 1, kBar}})
    canvas.fill(line, *_borderColor);
}

// Mouse

void KVTabsButton::mouseDown(const Event& event) {
  recalcLayout();
  if (!event.has(ui::Control)) {
    const ui::Point at = convert(event);
    // In a vertical strip the first tab is at the top, while y grows upward. With 4 tabs of height
    // 15, y = 50 lies in row 3 from below, which is tab 0.
    const int tab = _orientation == Vertical ? numTabs() - 1 - int(at.y / _tabHeight) : selectedItemForOffset(at.x);
    if (tab < 0 || tab >= numTabs()) return;
    if (tab != _selectedItem) {
      // Set first, so that a delegate asking for the selection in its handler gets the new one. It
      // is sent the tag, not the index.
      setIntValue(tab);
      _delegate->viewChangedIntValue(_tag, _tabItems[tab]->tag());
    }
  }
  if (_editable && event.clicks > 1) _delegate->editViewItem(*this);
}

void KVTabsButton::mouseUp(const Event& event) {
  // Presses with the control key select nothing in mouseDown(); they are reported here with their
  // modifiers.
  if (event.has(ui::Control)) _delegate->viewChangedIndexIntValueModFlags(_tag, 0, 0, event.mods);
}

void KVTabsButton::mouseDragged(const Event&) {
  const auto selected = getTabItem(_selectedItem);
  // Without a pasteboard type the tabs can't be dragged.
  if (_pboardDataType.empty() || !selected) return;
  // The tab is drawn at 0 in an image of its own, and beginDrag() gets its offset in the strip, so
  // the image starts out over the tab.
  const auto image = ui::Image::draw({selected->tabWidth(), bounds().h},
                                     [&](Canvas& canvas) { drawTabItem(canvas, _selectedItem, 0, true); });
  ui::Pasteboard data;
  data.data.emplace_back(_pboardDataType, _delegate->getPasteboardDataForItemForTabsButton(_selectedItem, _tag));
  beginDrag(std::move(data), image, {selected->baseOffset(), 0}, ui::DragOp::Copy);
}

// Drops

ui::DragOp KVTabsButton::draggingUpdated(const ui::DragInfo& info) {
  recalcLayout();
  const double x = fromWindow(info.at).x;
  const int tab = selectedItemForOffset(x);
  // Over a tab the drop goes before it, beyond the tabs at the end, and left of the strip at the
  // start.
  _itemDragOffset = tab >= 0 ? tab : x >= 0 ? numTabs() : 0;
  const auto at = getTabItem(_itemDragOffset), last = getTabItem(numTabs() - 1);
  // The mark stands at the left edge of the target tab, behind the last tab when appending, or at
  // 0 in an empty strip.
  const double place = at ? at->baseOffset() : last ? last->baseOffset() + last->tabWidth() : 0;
  _dropFeedback.show(*this, {place, 0, 4, bounds().h});
  return ui::DragOp::Copy;
}

void KVTabsButton::draggingExited() { _dropFeedback.hide(); }

bool KVTabsButton::performDragOperation(const ui::DragInfo& info) {
  _dropFeedback.hide();
  int32_t stackAndTab[2];
  // Data that doesn't yield both numbers refuses the drop. The target is _itemDragOffset as the
  // last draggingUpdated() left it.
  if (!readNumbers(info.data.dataFor(kTabType), stackAndTab)) return false;
  _delegate->groupTabMovedFrom(stackAndTab[1], _itemDragOffset, _tag, stackAndTab[0]);
  return true;
}
