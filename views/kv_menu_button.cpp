/*
 * Shows one item of a menu as its value and opens the menu on a click. The value is the button's
 * own tag, looked up in the menu at each draw, so buttons that share a model don't disturb each
 * other. The select methods ask the model whether the item exists and then take its tag silently;
 * chooseItem takes the tag and reports it to the delegate. Both go through takeTag, which keeps
 * the former tag for undo.
 */
#include "views/kv_menu_button.h"

#include <utility>

#include "views/file_values.h"
#include "views/fitted_text.h"
#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;
using ui::Ref;

KVMenuButton::KVMenuButton(Rect frame) : KVView(frame) {
  _bgColor = paletteColor("k3ModStdBg");
  _fontAttrs = namedFont("KVMedFont");
  _borderStyle = style::NoBorder;
}

void KVMenuButton::setKVMenu(Ref<KVMenu> menu) {
  // The tag stays, so a value set before the menu arrived now finds its title.
  _kvMenu = std::move(menu);
  setNeedsDisplay();
}

// Value

void KVMenuButton::takeTag(int tag) {
  // From 3 to 7 leaves 3 as the previous value. Taking the same tag twice makes both equal.
  _prevTagValue = std::exchange(_selectedItemTag, tag);
  setNeedsDisplay();
}

void KVMenuButton::setIntValueForTag(int itemTag, int) {
  // Here the first argument is the new value. An unchanged one is dropped, which keeps the
  // previous value for undo.
  if (itemTag != _selectedItemTag) selectItemWithTag(itemTag);
}

void KVMenuButton::setObjectValueIndexForTag(const ObjectValue& value, int, int) { selectItemWithObjectValue(value); }

std::string KVMenuButton::stringValueForIntValue(int value) const {
  const auto item = _kvMenu ? _kvMenu->itemWithTag(value) : nullptr;
  return item ? item->title() : "";
}

bool KVMenuButton::selectItem(const KVMenuItem* item) {
  const bool found = _kvMenu && _kvMenu->selectItem(item);
  // The item can be read here: the menu answers false for null.
  if (found) takeTag(item->tag());
  return found;
}

bool KVMenuButton::selectItemWithTag(int tag) {
  const bool found = _kvMenu && _kvMenu->selectItemWithTag(tag);
  if (found)
    takeTag(tag);
  else if (!_kvMenu)
    _selectedItemTag = tag;
  // A tag that the menu lacks leaves the old value. Without a menu the tag is stored unchecked,
  // and the previous value isn't touched.
  return found;
}

bool KVMenuButton::selectItemWithTitle(const std::string& title) {
  const bool found = _kvMenu && _kvMenu->selectItemWithTitle(title);
  // The model has just selected the item, so its selected tag is the one wanted, also from inside
  // a sub-menu.
  if (found) takeTag(_kvMenu->selectedItemTag());
  return found;
}

bool KVMenuButton::selectItemWithObjectValue(const ObjectValue& value) {
  const bool found = _kvMenu && _kvMenu->selectItemWithObjectValue(value);
  if (found) takeTag(_kvMenu->selectedItemTag());
  return found;
}

Ref<KVMenuItem> KVMenuButton::selectedItem() const {
  // By tag and not by the model's selection, which another view of the same menu may have moved.
  return _kvMenu ? _kvMenu->itemWithTag(_selectedItemTag) : nullptr;
}

std::string KVMenuButton::selectedItemTitle() const { return stringValueForIntValue(_selectedItemTag); }

void KVMenuButton::setMenuMode(MenuMode mode) {
  _menuMode = mode;
  setNeedsDisplay();
}

// Look

void KVMenuButton::setupStyles() {
  readStyles({style::MainColor, style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor,
              style::BorderStyle, style::TopRightCorner, style::TopLeftCorner, style::BottomRightCorner,
              style::BottomLeftCorner, style::BgStyle, style::CornerRadius});
}

std::vector<int> KVMenuButton::colorStyleKeys() const {
  return {style::MainColor, style::BgColor, style::BorderColor, style::TextColor};
}

void KVMenuButton::drawRect(Canvas& canvas, Rect dirty) {
  const bool skinned = _viewStyle == Skinned;
  drawBackground(canvas, skinned ? bounds() : dirty);
  skinned ? drawEmbossBorder(canvas, bounds()) : drawBorder(canvas, bounds());
  // Without a menu there is just background and border; with a menu but an unknown tag, the icon
  // appears without a title.
  if (!_kvMenu) return;
  if (_menuMode == Gear)
    return drawIcon(canvas, Icon::GearMenu, skinned ? ui::Point{2, 2} : ui::Point{1, 0}, _detail1Color);
  if (const auto item = selectedItem()) {
    const ui::Point at = skinned ? ui::Point{12, 3} : ui::Point{9, 1};
    const bool usable = item->enabled();
    // The width left after the start and a right margin: a plain button 100 wide gives the title
    // 100 - 9 - 1 = 90.
    const FittedText title = fitText(item->title(), usable ? _fontAttrs : namedFont("DisabledMenuItem"),
                                     bounds().w - at.x - (skinned ? 3 : 1));
    usable ? drawString(canvas, title.text, at, title.font) : canvas.text(title.text, at, title.font);
  }
  drawIcon(canvas, Icon::StdMenu, skinned ? ui::Point{5, 2} : ui::Point{3, 0},
           skinned ? ui::Color::white(1) : _detail1Color);
}

// Menu

// The selected item comes to lie over the button.
double KVMenuButton::menuOffset() const {
  constexpr double kRowHeight = 17;
  if (_menuMode == Gear) return -5;
  int selected = 0;
  // Searches the top level; a tag inside a sub-menu or an unknown one counts as the first row. The
  // third item gives (2 + 1) * 17 = 51.
  for (int i = 0; i < numItems(); ++i)
    if (_kvMenu->tagAtIndex(i) == _selectedItemTag) selected = i;
  return (selected + 1) * kRowHeight;
}

void KVMenuButton::mouseDown(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  // Comes before the test of _enabled, so an Option click asks for the default on a disabled
  // button too.
  if (event.has(ui::Option)) return _delegate->setDefaultValueForView(_tag);
  if (!_enabled) return;
  // Before _kvMenu is tested and opened, so the delegate can still fill or replace the menu.
  _delegate->menuViewWillDisplayMenu(*this);
  if (_kvMenu)
    _kvMenu->openMenuAt(toWindow(ui::Point{0, menuOffset()}), *this,
                        [this](const KVMenuItem& item) { chooseItem(item); });
}

void KVMenuButton::mouseDragged(const Event& event) {
  if (inEditMode()) resizeViewMouseDragged(event);
}

void KVMenuButton::chooseItem(const KVMenuItem& chosen) {
  // Taken before the report, so the delegate already reads the new value and the previous one.
  // Choosing the current item again is reported as well.
  takeTag(chosen.tag());
  if (chosen.objectValue())
    _delegate->viewChangedIndexObjectValueSelectionTypeModFlags(_tag, chosen.tag(), chosen.objectValue(), 1, 0);
  else
    _delegate->viewChangedIntValue(_tag, chosen.tag());
}

bool KVMenuButton::setFileValue(std::string_view key, std::string_view value) {
  if (key == "menu")
    setKVMenu(menuIn(value));
  else if (key == "gearcolor")
    setDetail1Color(colorIn(value));
  else if (key == "gear")
    setMenuMode(ui::flagIn(value) ? Gear : Title);
  else
    return KVView::setFileValue(key, value);
  return true;
}
