/*
 * Builds the panels of buffers and zones from views handed in by their owner. KVNeonListItem lays
 * a block behind the content and treats a press on the block as a press on the item. The derived
 * items add their views once and then only show, hide and place them in layout(), which runs again
 * after each change of frame or visibility.
 */
#include "views/sampler/sampler_list_items.h"

#include "views/palette.h"

using ui::Rect;

KVMSampBox::KVMSampBox(Rect frame) : KVBox(frame) {
  setBackgroundColor(paletteColor("SamplerBg1"));
  setBorderColor({});
}

void KVMSampBox::mouseDown(const ui::Event& event) {
  // The report goes out before the box deals with the press itself.
  _delegate->viewChangedIntValue(_tag, 0);
  KVBox::mouseDown(event);
}

// Has to run before the selection, frame or neon colour is set, since those calls use _bgBlock
// without a test.
void KVNeonListItem::init() {
  _bgColor = paletteColor("SamplerBg2");
  _detail1Color = {};
  _bgBlock = ui::make<KVNeonBlock>(bounds());
  _bgBlock->setBackgroundColor(paletteColor("SamplerBg1"));
  _bgBlock->setBorderColor(paletteColor("Gray0Clr"));
  _bgBlock->setDrawBorder(true);
  _bgBlock->setCorners(Corners::all(Corner::Rounded));
  _bgBlock->setDelegate(this);
  addSubview(_bgBlock);
}

void KVNeonListItem::setSelected(bool selected) {
  KVListItem::setSelected(selected);
  _bgBlock->setDrawNeon(selected);
}

void KVNeonListItem::setFrame(Rect frame) {
  KVListItem::setFrame(frame);
  // The base class has to take the new frame first, as the block is fitted to the bounds that
  // follow from it.
  _bgBlock->setFrame(bounds());
  layout();
}

// Buffers -------------------------------------------------------------------------------------------------------------

void KVBufferListItem::setMainView(ui::Ref<ui::View> main, ui::Ref<ui::View> prefs, ui::Ref<ui::View> slicePrefs) {
  addSubview(_mainView = std::move(main));
  if (slicePrefs) addSubview(_slicePrefsView = std::move(slicePrefs));
  if (prefs) addSubview(_prefsView = std::move(prefs));
  layout();
}

void KVBufferListItem::setPrefsVisible(bool visible) {
  _prefsVisible = visible;
  layout();
}

void KVBufferListItem::setSlicePrefsVisible(bool visible) {
  _slicePrefsVisible = visible;
  layout();
}

void KVBufferListItem::layout() {
  constexpr double kInset = 10;
  KVListItem::layout();
  if (!_mainView) return;
  _mainView->setFrame(bounds());
  // Unless both settings views were given, the main view stays as it is, whatever the two flags
  // say.
  if (!_prefsView || !_slicePrefsView) return;
  _mainView->setHidden(_prefsVisible);
  _slicePrefsView->setFrameOrigin({bounds().w - kInset - _slicePrefsView->frame().w, kInset});
  // The flag of the slice settings is kept while the other settings cover the row, so they come
  // back when those close.
  _slicePrefsView->setHidden(_prefsVisible || !_slicePrefsVisible);
  _prefsView->setFrame(bounds().inset(kInset));
  _prefsView->setHidden(!_prefsVisible);
}

// Zones ---------------------------------------------------------------------------------------------------------------

void KVZoneListItem::setMixView(ui::Ref<ui::View> mix, std::array<ui::Ref<ui::View>, NumSections> sections) {
  addSubview(_mixView = std::move(mix));
  for (size_t i = 0; i < NumSections; ++i) {
    // A section without a view gets no bevel either, so testing the view is enough in layout().
    if (!sections[i]) continue;
    Part& part = _sections[i];
    addSubview(part.view = sections[i]);
    addSubview(part.bevel = ui::make<KVBevel>());
    part.bevel->setMainColor(paletteColor("Gray3Clr"));
  }
  layout();
}

void KVZoneListItem::setSectionVisible(Section section, bool visible) {
  _sections[section].visible = visible;
  layout();
}

// Has to add up the same widths as layout() does: a mixer of 80 with open sections of 120 and 100
// needs 300. The bevels add nothing, as each lies on the first 2 pixels of its section.
double KVZoneListItem::preferredWidth() const {
  double width = _mixView ? _mixView->frame().w : 0;
  for (const Part& part : _sections)
    if (part.view && part.visible) width += part.view->frame().w;
  return width;
}

void KVZoneListItem::layout() {
  KVListItem::layout();
  if (!_mixView) return;
  // The y axis points up, so this aligns the tops: a strip 280 high in a column of 300 starts at
  // 20.
  _mixView->setFrameOrigin({0, bounds().h - _mixView->frame().h});
  double x = _mixView->frame().w;
  for (const Part& part : _sections) {
    if (!part.view) continue;
    part.view->setHidden(!part.visible);
    part.bevel->setHidden(!part.visible);
    part.view->setFrameOrigin({x, bounds().h - part.view->frame().h});
    part.bevel->setFrame({x, 10, 2, bounds().h - 20});
    // A closed section does not move x on, so the next open one takes its place without a gap.
    if (part.visible) x += part.view->frame().w;
  }
}
