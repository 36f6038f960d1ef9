/*
 * Draws one port as a socket with its name and, if a partner is set, a capsule with the partner's
 * name. Presses, drags and releases go to the cable view, which is held weakly; once it is gone,
 * no cable is pulled. A contextual press builds a fresh menu, and an item chosen there with an
 * object reaches the delegate. The setters for the look go through show(), which redraws only on a
 * change.
 */
#include "views/kv_port_view.h"

#include "views/fitted_text.h"
#include "views/fonts.h"
#include "views/kv_cable_view.h"
#include "views/kv_view_manager.h"
#include "views/port_icons.h"

using ui::Canvas;
using ui::Path;
using ui::Point;
using ui::Rect;

namespace {
constexpr double kSocketRadius = 6.5, kSocketRoom = 24;
}

KVPortView::KVPortView(Rect frame) : KVView(frame) { _fontAttrs = namedFont("KVMedFont"); }

void KVPortView::setPort(int portType, bool isOutput, std::string name) {
  _portType = portType;
  _isOutput = isOutput;
  setLabel(std::move(name));
}

// In the view's own coordinates: in a row 200 wide, 189 for an output and 11 for an input.
Point KVPortView::socket() const { return {_isOutput ? frame().w - 11 : 11, frame().h / 2}; }

template <class T>
void KVPortView::show(T& mine, T value) {
  if (mine == value) return;
  mine = std::move(value);
  setNeedsDisplay();
}

void KVPortView::setConnected(bool connected) { show(_connected, connected); }
void KVPortView::setPartner(std::string name) { show(_partner, std::move(name)); }
void KVPortView::setSelected(bool selected) { show(_selected, selected); }
void KVPortView::setLight(Light light) { show(_light, light); }

void KVPortView::drawRect(Canvas& canvas, Rect) {
  const double opacity = _light == Light::Dim ? 0.3 : 1;
  const ui::Color color = colorForPortType(_portType).blended(0.2, ui::Color::white(1));
  const Rect row = bounds().inset(0, 1);
  if (_selected || _light == Light::Fitting)
    canvas.fill(Path::roundRect(row, row.h / 2), ui::Color::white(1, _selected ? 0.16 : 0.08));

  const Point middle = socket();
  const auto circle = [&](double radius) {
    return Path::oval({middle.x - radius, middle.y - radius, 2 * radius, 2 * radius});
  };
  // A dark disc 1.5 larger than the socket, which shows as a rim around it.
  canvas.fill(circle(kSocketRadius + 1.5), ui::Color::white(0.08, opacity));
  if (const auto icon = KVViewManager::instance().iconForCableType(_portType))
    canvas.image(*icon, Point{middle.x - kSocketRadius, middle.y - kSocketRadius}, opacity * (_connected ? 1 : 0.75));
  else
    canvas.fill(circle(kSocketRadius), color.withAlpha(opacity));
  if (_light == Light::Fitting) canvas.stroke(circle(kSocketRadius + 1.5), ui::Color::white(1), 1.5);

  const double room = bounds().w - kSocketRoom;
  ui::FontAttrs font = _fontAttrs;
  font.color = ui::Color::white(_connected || _light == Light::Fitting ? 1 : 0.75, opacity);
  // The title gets at most half of the room when a partner has to fit beside it.
  const FittedText title = fitText(_label, font, _partner.empty() ? room - 8 : room * 0.5);
  const double baseline = (bounds().h - 12) / 2;
  canvas.text(title.text, {_isOutput ? room - title.width : kSocketRoom, baseline}, title.font);
  if (_partner.empty()) return;

  font = namedFont("NarrowFont1");
  font.color = ui::Color::white(0.95, opacity);
  // The 34 are a gap of 10 after the title, 14 of padding in the capsule and 10 left at the far
  // end. In a width of 200, room is 176: a title of 60 leaves 82, and a full capsule of 96 runs
  // from 94 to 190 in an input.
  const FittedText partner = fitText(_partner, font, room - title.width - 34);
  const double width = partner.width + 14;
  const double left = _isOutput ? room - title.width - 10 - width : kSocketRoom + title.width + 10;
  const Path capsule = Path::roundRect({left, 2, width, bounds().h - 4}, (bounds().h - 4) / 2);
  canvas.fill(capsule, color.withAlpha(0.35 * opacity));
  canvas.stroke(capsule, color.withAlpha(opacity));
  canvas.text(partner.text, {left + 7, baseline}, partner.font);
}

void KVPortView::mouseDown(const ui::Event& event) {
  // Comes first, so that such a press opens the menu and pulls no cable.
  if (isContextualMenuEvent(event)) return rightMouseDown(event);
  if (const auto cables = _cables.lock()) cables->portPressed(*this, event);
}

void KVPortView::mouseDragged(const ui::Event& event) {
  if (const auto cables = _cables.lock()) cables->portDragged(event);
}

void KVPortView::mouseUp(const ui::Event& event) {
  KVView::mouseUp(event);
  if (const auto cables = _cables.lock()) cables->portReleased(event);
}

void KVPortView::rightMouseDown(const ui::Event& event) {
  // Set before the base class handles the press, so that it finds the new menu.
  if (makeMenu) setContextualMenu(makeMenu());
  KVView::rightMouseDown(event);
}

void KVPortView::menuItem(const KVMenuItem& chosen) {
  if (!chosen.objectValue()) return KVView::menuItem(chosen);
  // The item's tag travels as the selection type; the index and the modifier flags are fixed at 0.
  _delegate->viewChangedIndexObjectValueSelectionTypeModFlags(_tag, 0, chosen.objectValue(), chosen.tag(), 0);
}
