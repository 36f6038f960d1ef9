/*
 * Gives the views their common behaviour: stored styles and state, keyboard focus, the contextual
 * menu, level conversion and settings from interface files. Most setters store a value and ask for
 * a redraw, and those that change the shape also drop the cached border path. A contextual click
 * runs through rightMouseDown to showContextualMenuAt, and the chosen item comes back through
 * menuItem to the delegate.
 */
#include "views/kv_view.h"

#include <array>
#include <cmath>
#include <cstdio>

#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "views/class_name.h"
#include "views/file_values.h"
#include "views/fonts.h"
#include "views/palette.h"

using ui::Event;
using ui::Point;
using ui::Rect;
using ui::Ref;

// The second background colour and the text colour are not set here and so start out unset.
KVView::KVView(Rect frame)
    : View(frame),
      _mainColor(paletteColor("k3MainSel")),
      _altColor(paletteColor("Gray5Clr")),
      _bgColor(paletteColor("Gray7Clr")),
      _borderColor(paletteColor("Gray2Clr")),
      _detail1Color(paletteColor("Gray1Clr")),
      _detail2Color(paletteColor("Gray1Clr")),
      _fontAttrs(namedFont("KStandardFont")) {}

// typeid looks at the actual object, so a subclass gets its own name without overriding this.
std::string KVView::desc() const { return className(typeid(*this)); }

// Level conversion

float KVView::convertExternalValueToInternal(float value) const {
  // Ten units for each factor of ten, with 1 at 40: a factor of 10 gives 50 and 0.1 gives 30. The
  // factor must be above 0, as the logarithm of 0 is minus infinity.
  return _valueMode == Level ? 10 * std::log10(value) + 40 : value;
}

float KVView::convertInternalValueToExternal(float value) const {
  // The inverse of the conversion above. 3.321928 is the base 2 logarithm of 10, so exp2 yields a
  // power of ten: level 50 gives 10 and level 30 gives 0.1.
  return _valueMode == Level ? std::exp2((value - 40) * 0.1f * 3.321928f) : value;
}

// State

void KVView::setEnabled(bool enabled) {
  _enabled = enabled;
  setNeedsDisplay();
}

void KVView::setIconType(Icon type) {
  _iconType = type;
  setNeedsDisplay();
}

void KVView::setColor(Color& mine, Color color) {
  mine = color;
  setNeedsDisplay();
}

void KVView::setLabel(std::string label) {
  _label = std::move(label);
  setNeedsDisplay();
}

// Style and shape

void KVView::readStyles(std::initializer_list<int> styles) {
  const auto table = styleTable();
  // Without a table the present styles stay as they are.
  if (!table) return;
  const auto color = [&](int key) { return table->colorForStyle(key, styleScope(), _area); };
  const auto number = [&](int key) { return table->numberForStyle(key, styleScope(), _area); };
  // Just the listed keys are read, so a style that the caller leaves out keeps its value. A key
  // without a case is skipped.
  for (const int key : styles) {
    switch (key) {
      case style::MainColor:
        _mainColor = color(key);
        break;
      case style::AltColor:
        _altColor = color(key);
        break;
      case style::BgColor:
        _bgColor = color(key);
        break;
      case style::Bg2Color:
        _bg2Color = color(key);
        break;
      case style::BorderColor:
        _borderColor = color(key);
        break;
      case style::Detail1Color:
        _detail1Color = color(key);
        break;
      case style::Detail2Color:
        _detail2Color = color(key);
        break;
      case style::TextColor:
        _textColor = color(key);
        break;
      case style::BorderStyle:
        _borderStyle = style::Border(number(key));
        break;
      case style::TopRightCorner:
        _corners.topRight = Corner(number(key));
        break;
      case style::TopLeftCorner:
        _corners.topLeft = Corner(number(key));
        break;
      case style::BottomRightCorner:
        _corners.bottomRight = Corner(number(key));
        break;
      case style::BottomLeftCorner:
        _corners.bottomLeft = Corner(number(key));
        break;
      case style::BgStyle:
        _bgStyle = style::Background(number(key));
        break;
      case style::CornerRadius:
        _radius = number(key);
        break;
    }
  }
  // Corners and radius may have changed, so the cached outline is dropped once, after all keys are
  // read.
  clearBorderPath();
  setNeedsDisplay();
}

void KVView::setCorners(Corners corners) {
  _corners = corners;
  clearBorderPath();
  setNeedsDisplay();
}

// `mine` refers to one of the four fields in _corners, which lets the four corner setters share
// this.
void KVView::setCorner(Corner& mine, Corner style) {
  mine = style;
  clearBorderPath();
  setNeedsDisplay();
}

void KVView::setCornerRadius(float radius) {
  _radius = radius;
  clearBorderPath();
  setNeedsDisplay();
}

void KVView::setViewStyle(ViewStyle style) {
  _viewStyle = style;
  clearBorderPath();
  setNeedsDisplay();
}

void KVView::setBorderStyle(style::Border style) {
  _borderStyle = style;
  setNeedsDisplay();
}

void KVView::setBackgroundStyle(style::Background style) {
  _bgStyle = style;
  setNeedsDisplay();
}

void KVView::setFrame(Rect frame) {
  View::setFrame(frame);
  // An outline made for the old frame would not fit a new size.
  clearBorderPath();
  setNeedsDisplay();
}

bool KVView::isOpaque() const {
  // True only if one solid colour covers the whole rectangle. Shaped corners, a gradient, an unset
  // colour or an alpha below 1 would let what lies beneath show through.
  return _corners.square() && drawBackground() && _bgStyle == style::FlatBackground && _bgColor && _bgColor->a == 1;
}

// Keyboard

void KVView::setKeyViews(const Ref<KVView>& left, const Ref<KVView>& right, const Ref<KVView>& up,
                         const Ref<KVView>& down) {
  // The neighbours are held weakly, so two views that name each other do not keep each other
  // alive.
  _leftKeyView = left;
  _rightKeyView = right;
  _upKeyView = up;
  _downKeyView = down;
}

bool KVView::becomeFirstResponder() {
  _isResponder = true;
  setNeedsDisplay();
  return true;
}

bool KVView::resignFirstResponder() {
  _isResponder = false;
  setNeedsDisplay();
  return true;
}

void KVView::keyDown(const Event& event) {
  // Keys without Control go on to the base class. With Control held, anything but an arrow is
  // dropped here.
  if (!event.has(ui::Control)) return View::keyDown(event);
  for (const char32_t key : event.keys) {
    const std::weak_ptr<KVView>* neighbour = key == ui::UpArrow      ? &_upKeyView
                                             : key == ui::DownArrow  ? &_downKeyView
                                             : key == ui::LeftArrow  ? &_leftKeyView
                                             : key == ui::RightArrow ? &_rightKeyView
                                                                     : nullptr;
    // lock yields null for a neighbour that was never named or is already gone, and the focus then
    // stays where it is.
    const auto view = neighbour ? neighbour->lock() : nullptr;
    if (view && window()) window()->makeFirstResponder(view.get());
  }
}

// Mouse

void KVView::mouseDown(const Event& event) {
  // Control with Option opens no menu here, although isContextualMenuEvent counts it as
  // contextual.
  if (event.has(ui::Control) && !event.has(ui::Option)) rightMouseDown(event);
}

void KVView::rightMouseDown(const Event& event) {
  const Point at = convert(event);
  showContextualMenuAt({at.x + 8, at.y});
}

void KVView::scrollWheel(const Event& event) {
  // The wheel moves the surrounding scroll view, if there is one, and not this view's value.
  if (ui::ScrollView* scroller = enclosingScrollView())
    scroller->scrollWheel(event);
  else
    View::scrollWheel(event);
}

// Contextual menu

void KVView::showContextualMenuAt(Point at) {
  if (!_ctxMenu) return;
  const Point inWindow = toWindow(at);
  debug("KVView showCtxMenu at x: %f y: %f, ctxMenu: %p", inWindow.x, inWindow.y, static_cast<void*>(_ctxMenu.get()));
  // The callback holds a plain pointer to this view, so the view must still exist when an item is
  // chosen.
  _ctxMenu->openMenuAt(inWindow, *this, [this](const KVMenuItem& chosen) { menuItem(chosen); });
}

void KVView::menuItem(const KVMenuItem& chosen) {
  debug("KVView, menu item, tag: %d", chosen.tag());
  // Tag and index come from virtual methods, so a subclass can direct the report to another
  // parameter or entry. The menu may have been replaced or removed since it opened, hence the
  // check before its key is read.
  _delegate->viewChangedIndexContextualMenuKeyMenuItemTag(paramTagForCtxMenu(), contextIndex(),
                                                          _ctxMenu ? _ctxMenu->menuKey() : "", chosen.tag());
}

void KVView::menuClosedWithSelectedItem(const KVMenuItem& chosen) {
  _delegate->viewChangedIndexContextualMenuKeyMenuItemTag(_tag, contextIndex(), _ctxMenu ? _ctxMenu->menuKey() : "",
                                                          chosen.tag());
}

// Helpers

static void printView(const ui::View& view, int depth) {
  for (int i = 0; i < depth; ++i) std::fputs("..", stdout);
  const Rect frame = view.frame();
  std::printf("View: %-20s, %p h: %d frame: %4.2f %4.2f %4.2f %4.2f\n", className(typeid(view)).c_str(),
              static_cast<const void*>(&view), view.hiddenOrInHidden(), frame.x, frame.y, frame.w, frame.h);
  // Parents print before their children, each level indented by two more dots.
  for (const auto& sub : view.subviews()) printView(*sub, depth + 1);
}

void KVView::printAll(const ui::View& view) {
  std::puts("VIEW PRINT ALL");
  printView(view, 0);
}

float KVView::limitFloatValue(float value, float min, float max) { return std::min(std::max(value, min), max); }

// Callers must keep min no greater than max. If they cross, the result can differ from the float
// version: value 1 with min 5 and max 3 gives 5 here, but 3 there.
int KVView::limitIntValue(int value, int min, int max) { return value > max ? max : std::max(value, min); }

// In a view 200 wide, x is held between -100 and 300.
static constexpr float kLimitMargin = 100;

float KVView::limitXValue(float x) const { return limitFloatValue(x, -kLimitMargin, float(bounds().w) + kLimitMargin); }

float KVView::limitYValue(float y) const { return limitFloatValue(y, -kLimitMargin, float(bounds().h) + kLimitMargin); }

void KVView::italicise(ui::FontAttrs& font) {
  font.color = ui::Color::white(0.5);
  font.slanted = true;
}

bool KVView::validateMidiString(std::string_view text, int maxLength) {
  // n bytes take 3n - 1 characters, so the length plus one must divide by 3: "90 3C 7F" has 8.
  // This also turns away a trailing blank. maxLength counts characters, not bytes.
  if (text.empty() || int(text.size()) > maxLength || (text.size() + 1) % 3 != 0) return false;
  // Positions 2, 5, 8 and so on must be blanks, the others hexadecimal digits. The cast is needed
  // because isxdigit is undefined for negative char values.
  for (size_t i = 0; i < text.size(); ++i)
    if (i % 3 == 2 ? text[i] != ' ' : !std::isxdigit(static_cast<unsigned char>(text[i]))) return false;
  return true;
}

Point KVView::calcCurvePoint(Point a, Point b, Point l, float curve) {
  // With ends 0 and 10, `l` at 20 and curve 0.5, this gives 0.5 * 20 + 0.5 * 5 = 12.5.
  const auto between = [curve](float low, float high, float to) { return curve * to + (1 - curve) * (low + high) / 2; };
  return {between(a.x, b.x, l.x), between(a.y, b.y, l.y)};
}

// Two slopes that meet at exponent 1 for curve 0: curve 1 gives 9 and curve -1 gives 0.1, so the
// exponent stays positive over that range.
float KVView::calcCurveExponent(float curve) { return curve >= 0 ? curve * 8 + 1 : curve * 0.9f + 1; }

// What interface files may set: "tag=12 text=Rate style=flat main=SelClr".
bool KVView::setFileValue(std::string_view key, std::string_view value) {
  // Calls through these pointers still dispatch virtually, so a subclass's override of
  // setMainColor or setBackgroundColor is the one that runs.
  const std::pair<std::string_view, void (KVView::*)(Color)> colors[] = {
      {"main", &KVView::setMainColor},     {"alt", &KVView::setAltColor},        {"bg", &KVView::setBackgroundColor},
      {"border", &KVView::setBorderColor}, {"textcolor", &KVView::setTextColor}, {"bg2", &KVView::setBackground2Color}};
  for (const auto& [name, set] : colors) {
    if (key != name) continue;
    (this->*set)(colorIn(value));
    return true;
  }
  // Names for the border and background styles must stand in the order of their enums, as the
  // position is cast directly. The view style goes through an array instead, because its values
  // are 0, 1 and 4. Keys unknown here fall to the base class, whose answer is returned.
  if (key == "text")
    setLabel(std::string(value));
  else if (key == "tag")
    setTag(ui::wholeIn(value));
  else if (key == "style")
    setViewStyle(std::array{Flat, Skinned, InsetOutline}[ui::choiceIn(value, {"flat", "skinned", "inset"})]);
  else if (key == "icon")
    setIconType(iconIn(value));
  else if (key == "font")
    setFontAttrs(fontIn(value));
  else if (key == "borderstyle")
    setBorderStyle(style::Border(ui::choiceIn(value, {"none", "line", "bevel"})));
  else if (key == "bgstyle")
    setBackgroundStyle(style::Background(ui::choiceIn(value, {"none", "flat", "up", "down"})));
  else
    return View::setFileValue(key, value);
  return true;
}
