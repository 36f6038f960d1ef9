/*
 * Draws the rows or columns of a list and passes presses and drags to the list they stand in. An
 * item doesn't select itself: it hands the press to the list, which calls setSelected on the old
 * and new items. The simple item paints its title over the shared background.
 */
#include "views/kv_list_item.h"

#include "platform/ui/text_field.h"
#include "views/fitted_text.h"
#include "views/kv_list_view.h"
#include "views/kv_view_manager.h"

using ui::Rect;

KVListItem::KVListItem(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("k4NavBg3");
  _textColor = paletteColor("Gray9Clr");
  _detail1Color = paletteColor("Gray1Clr");
  setResizeMask(ui::FlexWidth);
}

void KVListItem::setTitle(std::string title) {
  _title = std::move(title);
  setNeedsDisplay();
}

void KVListItem::setSelected(bool selected) {
  _selected = selected;
  setNeedsDisplay();
}

void KVListItem::addCaption(const ui::Ref<ui::TextControl>& field, double size, ui::Color color, unsigned resizeMask) {
  field->setEditable(false);
  field->setDrawsBackground(false);
  field->setFont({"Liberation Sans", size, color});
  field->setResizeMask(resizeMask);
  addSubview(field);
}

// The pointer isn't owned; the list passes null when it drops the item, after which presses and
// drags do nothing.
void KVListItem::setListView(KVListView* list, SelectionStyle selectionDrawStyle) {
  _listView = list;
  _selectionDrawStyle = selectionDrawStyle;
}

// Selected items are filled, with draw style 1 framed, and with style 2 look like all others.
void KVListItem::drawRect(ui::Canvas& canvas, Rect) {
  const Rect area = bounds();
  const bool filled = _selected && _selectionDrawStyle == Filled;
  // The highlight takes the place of the background colour, so an item without one isn't filled
  // even when selected.
  if (_bgColor) canvas.fill(area, filled ? paletteColor("k3HighBgColor") : *_bgColor);
  if (_detail1Color) canvas.fill(Rect{0, 0, area.w, 1}, *_detail1Color);  // between the rows
  if (_selected && _selectionDrawStyle == Framed && _mainColor) canvas.frame(area, *_mainColor);
}

void KVListItem::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  // The first click has already selected the item, so the second is dropped here.
  if (_selected && event.clicks > 1) return;  // a double-click chooses once
  if (_listView) _listView->itemPressed(*this);
}

void KVListItem::mouseDragged(const ui::Event&) {
  if (_listView) _listView->itemDragged(*this);
}

KVSimpleListItem::KVSimpleListItem(Rect frame) : KVListItem(frame) { _fontAttrs = namedFont("KVMedFont"); }

void KVSimpleListItem::drawRect(ui::Canvas& canvas, Rect dirty) {
  KVListItem::drawRect(canvas, dirty);
  // The 14 leaves 7 on either side. A text 14 high in a row of 24 is drawn at y 5.
  const FittedText text = fitText(_title, _fontAttrs, bounds().w - 14);
  drawString(canvas, text.text, {7, (bounds().h - ui::textSize(text.text, text.font).h) / 2}, text.font);
}
