#include "views/kv_cable_view.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "views/port_icons.h"
#include "views/vector_icons.h"

using ui::Color;
using ui::Path;
using ui::Point;
using ui::Rect;
using ui::Ref;

namespace {

constexpr double kCableWidth = 3, kReach = 5, kBadgeRadius = 9, kClickRoom = 3, kSocketRoom = 11;

double distance(Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Out of the one socket and into the other sideways; `lane`, 0 to 1, keeps long neighbours apart.
Path curve(Point from, Point to, double lane) {
  const double room = to.x - from.x, bend = (0.2 + 0.6 * lane) * room;
  Path path;
  path.moveTo(from);
  path.curveTo({from.x + bend, from.y}, {from.x + bend, to.y}, to);
  return path;
}

Point pointOn(const Path& path, double t) {
  const Point a = path.segments()[0].to;
  const auto& [op, d, b, c] = path.segments()[1];
  const double s = 1 - t, w[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
  return {w[0] * a.x + w[1] * b.x + w[2] * c.x + w[3] * d.x, w[0] * a.y + w[1] * b.y + w[2] * c.y + w[3] * d.y};
}

Color cableColor(int portType) { return colorForPortType(portType).blended(0.25, Color::white(1)); }

void drawCable(ui::Canvas& canvas, const Path& path, Color color, bool strong) {
  canvas.stroke(path, Color::white(0, 0.45 * color.a), kCableWidth + (strong ? 4 : 2), true);
  canvas.stroke(path, color, kCableWidth + (strong ? 1 : 0), true);
  canvas.stroke(path, Color::white(1, 0.25 * color.a), 1, true);
}

void drawPlug(ui::Canvas& canvas, Point at, Color color) {
  canvas.fill(Path::oval({at.x - 4.5, at.y - 4.5, 9, 9}), Color::white(0, 0.6 * color.a));
  canvas.fill(Path::oval({at.x - 3.5, at.y - 3.5, 7, 7}), color);
}

}  // namespace

bool KVCableView::Cable::operator==(const Cable& other) const {
  return output.lock() == other.output.lock() && input.lock() == other.input.lock();
}

// Cables --------------------------------------------------------------------------------------------------------------

void KVCableView::setCables(std::vector<Cable> cables) {
  cables_ = std::move(cables);
  if (selected_ && std::ranges::find(cables_, *selected_) == cables_.end()) selected_.reset();
  setNeedsDisplay();
}

void KVCableView::setDrawAllCables(bool all) {
  drawAllCables_ = all;
  setNeedsDisplay();
}

std::vector<Ref<KVPortView>> KVCableView::ports() const {
  std::vector<Ref<KVPortView>> found;
  const auto search = [&](auto& self, const View& view) -> void {
    for (const auto& inside : view.subviews()) {
      if (const auto port = std::dynamic_pointer_cast<KVPortView>(inside)) found.push_back(port);
      self(self, *inside);
    }
  };
  if (superview()) search(search, *superview());
  return found;
}

// Of a port on a closed panel: beside the panel's header.
Point KVCableView::endAt(const KVPortView& port) const {
  const View* hidden = nullptr;
  for (const View* view = &port; view; view = view->superview())
    if (view->hidden()) hidden = view;
  if (!hidden || !hidden->superview()) return port.convert(port.socket(), *this);
  const View& panel = *hidden->superview();
  return {port.frame().x + port.socket().x, panel.convert({0, panel.frame().h / 2}, *this).y};
}

Path KVCableView::pathOf(const Cable& cable) const {
  const auto output = cable.output.lock(), input = cable.input.lock();
  if (!output || !input) return {};
  const double lane = output->tag() * 0.618 + input->tag() * 0.382;
  return curve(endAt(*output), endAt(*input), lane - std::floor(lane));
}

Point KVCableView::middleOf(const Cable& cable) const {
  const Path path = pathOf(cable);
  return path.empty() ? Point() : pointOn(path, 0.5);
}

bool KVCableView::isSelected(const Cable& cable) const {
  const auto output = cable.output.lock(), input = cable.input.lock();
  return selected_ == cable || (output && output->selected()) || (input && input->selected());
}

bool KVCableView::isShown(const Cable& cable) const {
  return !cable.output.expired() && !cable.input.expired() && (drawAllCables_ || isSelected(cable)) &&
         !(pull_ && pull_->from && (cable.output.lock() == pull_->from || cable.input.lock() == pull_->from) &&
           (cable.output.lock() == pull_->fixed || cable.input.lock() == pull_->fixed));
}

std::optional<KVCableView::Cable> KVCableView::cableAt(Point at) const {
  for (auto cable = cables_.rbegin(); cable != cables_.rend(); ++cable) {
    if (!isShown(*cable)) continue;
    const Path path = pathOf(*cable);
    const Rect lane = path.bounds().inset(kSocketRoom, -kReach);  // the ends are the ports'
    if (!lane.contains(at)) continue;
    // Every few pixels is near enough.
    const int steps = int((path.bounds().w + path.bounds().h) / kReach);
    for (int i = 1; i < steps; ++i)
      if (distance(at, pointOn(path, double(i) / steps)) < kReach) return *cable;
  }
  return {};
}

// Drawing -------------------------------------------------------------------------------------------------------------

void KVCableView::drawRect(ui::Canvas& canvas, Rect dirty) {
  const bool anySelected = std::ranges::any_of(cables_, [this](const Cable& cable) { return isSelected(cable); });
  for (const bool strong : {false, true}) {  // selected ones on top
    for (const Cable& cable : cables_) {
      if (!isShown(cable) || isSelected(cable) != strong) continue;
      const Path path = pathOf(cable);
      if (!path.bounds().inset(-2 * kCableWidth).intersects(dirty)) continue;
      const Color color =
          cableColor(cable.output.lock()->portType()).withAlpha((anySelected || pull_) && !strong ? 0.3 : 1);
      drawCable(canvas, path, color, strong);
      drawPlug(canvas, path.segments()[0].to, color);
      drawPlug(canvas, path.current(), color);
    }
  }
  if (selected_) {
    const Point middle = middleOf(*selected_);
    const Rect badge{middle.x - kBadgeRadius, middle.y - kBadgeRadius, 2 * kBadgeRadius, 2 * kBadgeRadius};
    canvas.fill(Path::oval(badge), Color::white(0.1));
    canvas.stroke(Path::oval(badge.inset(0.5)), Color::white(1), 1.5);
    Path cross;
    for (const double side : {-1., 1.}) {
      cross.moveTo({middle.x - 3.5, middle.y - 3.5 * side});
      cross.lineTo({middle.x + 3.5, middle.y + 3.5 * side});
    }
    canvas.stroke(cross, Color::white(1), 2, true);
  }
  if (!pull_) return;
  const Path path = pulledPath();
  const Color color = cableColor(pull_->fixed->portType());
  drawCable(canvas, path, color, true);
  drawPlug(canvas, path.segments()[0].to, color);
  drawPlug(canvas, path.current(), color);
}

// Selecting -----------------------------------------------------------------------------------------------------------

ui::View* KVCableView::hitTest(Point at) {
  if (hidden() || !bounds().contains(at)) return nullptr;
  const bool onBadge = selected_ && distance(at, middleOf(*selected_)) <= kBadgeRadius;
  return onBadge || cableAt(at) ? this : nullptr;
}

void KVCableView::select(std::optional<Cable> cable) {
  for (const auto& port : ports()) port->setSelected(false);
  selected_ = std::move(cable);
  setNeedsDisplay();
}

void KVCableView::deselectAll() { select({}); }

bool KVCableView::resignFirstResponder() {
  if (selected_) select({});
  return true;
}

void KVCableView::mouseDown(const ui::Event& event) {
  const Point at = View::convert(event);
  if (!selected_ || distance(at, middleOf(*selected_)) > kBadgeRadius) return select(cableAt(at));
  takeSelectedAway();
}

void KVCableView::keyDown(const ui::Event& event) {
  const char32_t key = event.keys.empty() ? 0 : event.keys[0];
  if (!selected_ || (key != ui::Backspace && key != ui::Delete)) return View::keyDown(event);
  takeSelectedAway();
}

// Its module may be gone already.
void KVCableView::takeSelectedAway() {
  const auto output = selected_->output.lock(), input = selected_->input.lock();
  select({});
  if (disconnect && output && input) disconnect(*output, *input);
}

// Pulling -------------------------------------------------------------------------------------------------------------

bool KVCableView::fits(const KVPortView& fixed, const KVPortView& other) const {
  if (fixed.portType() != other.portType() || fixed.isOutput() == other.isOutput()) return false;
  return std::ranges::none_of(cables_, [&](const Cable& cable) {
    const auto output = cable.output.lock().get(), input = cable.input.lock().get();
    return (output == &fixed && input == &other) || (output == &other && input == &fixed);
  });
}

void KVCableView::portPressed(KVPortView& port, const ui::Event& event) {
  pressed_ = port.ref<KVPortView>();
  pressedAt_ = event.at;
  newCable_ = event.has(ui::Shift);
}

void KVCableView::startPull() {
  pull_ = Pull{.fixed = pressed_};
  const auto plugged = std::ranges::find_if(cables_.rbegin(), cables_.rend(),
                                            [this](const Cable& cable) { return cable.input.lock() == pressed_; });
  if (!newCable_ && plugged != cables_.rend()) {
    pull_->fixed = plugged->output.lock();
    pull_->from = pressed_;
  }
  select({});
  for (const auto& port : ports()) {
    const bool can = port == pull_->fixed || port == pull_->from || fits(*pull_->fixed, *port);
    port->setLight(can ? KVPortView::Light::Fitting : KVPortView::Light::Dim);
  }
}

void KVCableView::portDragged(const ui::Event& event) {
  if (!pressed_) return;
  if (!pull_ && distance(event.at, pressedAt_) <= kClickRoom) return;
  if (!pull_) startPull();
  updatePull(event.at);
}

void KVCableView::updatePull(Point inWindow) {
  const auto redraw = [this] { setNeedsDisplay(pulledPath().bounds().inset(-3 * kCableWidth)); };
  redraw();
  pull_->at = inWindow;
  pull_->over = nullptr;
  for (const auto& port : ports())
    if (!port->hiddenOrInHidden() && port->visibleRect().contains(port->fromWindow(inWindow)) &&
        (port == pull_->from || fits(*pull_->fixed, *port)))
      pull_->over = port;
  redraw();
}

// A loose end hangs at the pointer.
Path KVCableView::pulledPath() const {
  const Point fixed = endAt(*pull_->fixed), loose = pull_->over ? endAt(*pull_->over) : fromWindow(pull_->at);
  return pull_->fixed->isOutput() ? curve(fixed, loose, 0.5) : curve(loose, fixed, 0.5);
}

void KVCableView::portReleased(const ui::Event&) {
  const Ref<KVPortView> port = std::exchange(pressed_, nullptr);
  if (!pull_) {
    if (!port) return;
    const bool select = !port->selected();
    deselectAll();
    return port->setSelected(select);
  }
  const Pull pull = *std::exchange(pull_, std::nullopt);
  for (const auto& each : ports()) each->setLight(KVPortView::Light::Normal);
  setNeedsDisplay();
  if (pull.over == pull.from && pull.from) return;  // put back
  const auto tell = [&](const auto& what, KVPortView& other) {
    if (!what) return;
    pull.fixed->isOutput() ? what(*pull.fixed, other) : what(other, *pull.fixed);
  };
  if (pull.from) tell(disconnect, *pull.from);
  if (pull.over) tell(connect, *pull.over);
}

void KVCableView::scrollWhilePulling() {
  constexpr double kEdge = 24, kStep = 14;
  ui::ScrollView* scroll = enclosingScrollView();
  if (!pull_ || !scroll) return;
  const Rect visible = scroll->documentVisibleRect();
  const double y = fromWindow(pull_->at).y;
  const double by = y > visible.maxY() - kEdge ? kStep : y < visible.y + kEdge ? -kStep : 0;
  if (by == 0) pull_->scrolls = true;
  if (by == 0 || !pull_->scrolls || pull_->over) return;
  scroll->scrollTo({visible.x, visible.y + by});
  updatePull(pull_->at);
}
