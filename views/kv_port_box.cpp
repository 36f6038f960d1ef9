/*
 * Draws a capsule with two small squares and sets a menu button into it, whose reports it hands on
 * to its own delegate. init() makes the button and has to run before setTag(), which writes to it.
 * A choice goes from the button to the box and from there to the owner.
 */
#include "views/kv_port_box.h"

#include "views/fitted_text.h"
#include "views/fonts.h"
#include "views/palette.h"

using ui::Canvas;
using ui::Path;
using ui::Rect;

KVPortBox::KVPortBox(Rect frame) : KVBox(frame) { setBackgroundColor(paletteColor("Gray7Clr")); }

void KVPortBox::init() {
  auto menu = std::make_shared<KVMenu>(53, ui::Size{100, 15});  // until the owner hands over the real ports
  menu->addItemWithTitle("Pitch-1, Pitch-2", 0);
  menu->addItemWithTitle("Pitch-2, Note Out 3", 1);
  menu->addItemWithTitle("Pitch-3, Fiddlestix", 2);
  _portMenu = ui::make<KVMenuButton>(Rect{34, 3, 100, 15});
  _portMenu->setViewStyle(KVView::Flat);
  _portMenu->setDelegate(this);
  _portMenu->setKVMenu(std::move(menu));
  addSubview(_portMenu);
}

void KVPortBox::setTag(int tag) {
  KVBox::setTag(tag);
  _portMenu->setTag(tag);
}

void KVPortBox::drawRect(Canvas& canvas, Rect) {
  // One less than the bounds leaves room for the outline at the far edges; half the height as
  // radius makes the ends half circles.
  const double width = bounds().w - 1, height = bounds().h - 1, radius = height / 2;
  const ui::Color grey = paletteColor("Gray3Clr");
  const Path capsule = Path::roundRect({0, 0, width, height}, radius);
  if (backgroundColor()) canvas.fill(capsule, *backgroundColor());
  canvas.stroke(capsule, grey);
  canvas.fill(Rect{radius + 3, 3, 15, 15}, ui::Color::hsb(32 / 360.0, 0.23, 0.7));
  const FittedText mark = fitText("CLK", namedFont("SuperExt"), 13, false);
  canvas.text(mark.text, {radius + 3 + (15 - mark.width) / 2, 5}, mark.font);
  canvas.fill(Rect{width - 30, 3, 15, 15}, grey);
}

void KVPortBox::viewChangedIntValue(int tag, int value) { _delegate->viewChangedIntValue(tag, value); }

void KVPortBox::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  _delegate->viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

// The button's tag is dropped for the box's own. The two methods above pass on the tag they are
// given and rely on setTag() to keep both equal.
void KVPortBox::viewChangedIndexObjectValueSelectionTypeModFlags(int, int index, const ObjectValue& value,
                                                                 int selectionType, unsigned modFlags) {
  _delegate->viewChangedIndexObjectValueSelectionTypeModFlags(_tag, index, value, selectionType, modFlags);
}
