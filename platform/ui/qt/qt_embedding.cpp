// A window of ours inside a window of another program, of which only the X server can tell.
#include <xcb/xcb.h>

#include <QGuiApplication>
#include <cstdlib>

#include "platform/ui/qt/qt_surface.h"
#include "platform/ui/qt/x_server.h"

namespace ui {
namespace {

// The desktop marks the windows that it manages. Without one: the last below the screen's own.
xcb_window_t managedWindowAround(xcb_window_t window) {
  // Climbs from the window to the first one that bears the mark. If 30 lies in 20 and 20 in 10,
  // and only 10 is marked, the answer is 10. The climb also ends below the root, or where the
  // server gives no answer.
  constexpr std::string_view kMark = "WM_STATE";
  const auto mark = answerOf(xcb_intern_atom_reply, xcb_intern_atom(xServer(), false, kMark.size(), kMark.data()));
  for (;;) {
    // Asks for zero bytes, since the type alone tells: it is 0 where the window lacks the
    // property.
    const auto marked = answerOf(xcb_get_property_reply,
                                 xcb_get_property(xServer(), false, window, mark ? mark->atom : 0, XCB_ATOM_ANY, 0, 0));
    const auto family = answerOf(xcb_query_tree_reply, xcb_query_tree(xServer(), window));
    if ((marked && marked->type) || !family || !family->parent || family->parent == family->root) return window;
    window = family->parent;
  }
}

}  // namespace

bool isInsideHost(const QWidget& widget) {
  // An embedded widget is still a window to Qt; only its native window has a parent.
  const QWindow* window = widget.isWindow() ? widget.windowHandle() : nullptr;
  return window && window->parent();
}

// Finds the window that dialogs should stay in front of. Outside a host that is the widget's own.
// Inside one it is, in this order, a widget's window of the same Qt, the parent we already wrap,
// or a wrapper for the foreign frame. The caller doesn't own the result.
QWindow* frameAround(const QWidget& window) {
  auto* guest = dynamic_cast<const SurfaceWidget*>(&window);
  if (!guest || !isInsideHost(window)) return window.windowHandle();
  const WId frame = managedWindowAround(xcb_window_t(window.windowHandle()->parent()->winId()));
  if (QWidget* ofQtHost = QWidget::find(frame)) return ofQtHost->windowHandle();
  if (frame == window.windowHandle()->parent()->winId()) return window.windowHandle()->parent();
  // The guest keeps the wrapper and makes a new one only when the frame has another id.
  if (!guest->hostFrame || guest->hostFrame->winId() != frame) guest->hostFrame.reset(QWindow::fromWinId(frame));
  return guest->hostFrame.get();
}

Ref<Window> Window::inside(uintptr_t hostWindow, Size size) {
  auto window = make<Window>(size);
  auto surface = std::make_unique<QtSurface>(*window, QtSurface::Kind::Child, size);
  if (hostWindow && xServer()) surface->embed(hostWindow);
  window->setSurface(std::move(surface));
  return window;
}

void QtSurface::embed(uintptr_t hostWindow) {
  widget_->setAttribute(Qt::WA_QuitOnClose, false);
  // Creates the native window, which has to exist before it can get a parent.
  widget_->winId();
  host_.reset(QWindow::fromWinId(WId(hostWindow)));
  widget_->windowHandle()->setParent(host_.get());
  widget_->move(0, 0);
}

// The host's size in our units, or nothing while the host can't be seen. Without a host it is the
// window's own size, if that is visible.
std::optional<Size> QtSurface::hostSize() const {
  if (!host_) return visible() ? std::optional(window_.size()) : std::nullopt;
  const auto id = xcb_window_t(host_->winId());
  const auto state = answerOf(xcb_get_window_attributes_reply, xcb_get_window_attributes(xServer(), id));
  if (!state || state->map_state != XCB_MAP_STATE_VIEWABLE) return {};
  const auto place = answerOf(xcb_get_geometry_reply, xcb_get_geometry(xServer(), id));
  if (!place) return {};
  const double scale = widget_->devicePixelRatioF();
  // The server counts pixels: 900 at a scale of 1.5 make 600.
  return Size{std::round(place->width / scale), std::round(place->height / scale)};
}

void QtSurface::passKeyToHost() {
  if (!host_ || !widget_->lastKey()) return;
  // A host that shares our Qt would hand it straight back to us, who have the keyboard.
  if (QWidget* ofQtHost = QWidget::find(host_->winId()))
    return QCoreApplication::postEvent(ofQtHost, widget_->lastKey()->clone());
  xcb_key_press_event_t key{};
  key.detail = xcb_keycode_t(widget_->lastKey()->nativeScanCode());
  key.root = xcb_setup_roots_iterator(xcb_get_setup(xServer())).data->root;
  key.event = xcb_window_t(host_->winId());
  key.same_screen = true;
  // Press and release go out together, both made from the last recorded press, so the host isn't
  // left with a key that stays down.
  for (const auto& [type, mask] :
       {std::pair{XCB_KEY_PRESS, XCB_EVENT_MASK_KEY_PRESS}, std::pair{XCB_KEY_RELEASE, XCB_EVENT_MASK_KEY_RELEASE}}) {
    key.response_type = uint8_t(type);
    xcb_send_event(xServer(), true, key.event, mask, reinterpret_cast<const char*>(&key));  // up to who listens
  }
  // xcb collects requests, and without this the key could wait for a later one.
  xcb_flush(xServer());
}

void QtSurface::leaveHost() {
  // With host_ cleared below, a second call does nothing.
  if (!host_ || !widget_) return;
  widget_->hide();
  // The X server destroys child windows together with their parent, so ours must be out before the
  // host's goes. It is hidden first, or it would appear on the desktop by itself.
  widget_->windowHandle()->setParent(nullptr);
  host_ = nullptr;
  answerOf(xcb_get_input_focus_reply, xcb_get_input_focus(xServer()));  // the server has done it when it answers
}

}  // namespace ui
