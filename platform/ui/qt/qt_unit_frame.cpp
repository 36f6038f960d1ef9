/*
 * Hosts a unit's own editor in a native window on an X11 display. The unit gets the number of our
 * window and puts its own window inside; a timer then keeps the view running and fits our window
 * to the editor's. A size the editor asks for is thus first given to its window, and ours follows
 * on a later tick. Keys that arrive here go to a menu action or to the responder that the tenant
 * names for leftover keys. The frame counts as open as long as view_ is set.
 */
#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QWindow>
#include <cmath>

#include "platform/ui/app.h"
#include "platform/ui/qt/qt_events.h"
#include "platform/ui/qt/x_server.h"
#include "platform/ui/responder.h"
#include "platform/ui/tenant.h"
#include "platform/ui/timer.h"
#include "platform/ui/unit_frame.h"

namespace ui {
namespace {

class QtUnitFrame final : public UnitFrame, private QWindow {
 public:
  bool fill(platform::Unit& unit, const std::string& text) {
    setTitle(QString::fromStdString(text));
    setFlags(Qt::Dialog);
    // Climbs to the window at the root of the chain, so that this one doesn't hang on a passing
    // dialog; without a focused window it gets no parent.
    QWindow* under = QGuiApplication::focusWindow();
    while (under && under->transientParent()) under = under->transientParent();
    setTransientParent(under);
    const auto id = uintptr_t(winId());
    editorWindow();  // waits for the server: the editor's own connection must find our window there
    view_ = unit.openOwnView({id, [this](int width, int height) { resizeEditor(width, height); }});
    if (view_) followEditorSize();
    return isOpen();
  }

  bool isOpen() const override { return view_ != nullptr; }
  void bringToFront() override {
    show();
    raise();
    requestActivate();
  }

 private:
  static constexpr double kIdleSeconds = 1.0 / 30;

  void closeEvent(QCloseEvent*) override { view_ = nullptr; }  // while its window is still there

  // An editor hears all keys while the pointer is on it, wanted or not. These are ours until it has asked for the
  // keyboard, as one does in whose fields one can type.
  void claimKeys(bool ours) {
    constexpr uint32_t kSpace = 0x20, kS = 0x73, kW = 0x77;
    const auto* setup = xcb_get_setup(xServer());
    // Key codes 8 to 255 give a count of 248, which still fits the request's single byte.
    const unsigned first = setup->min_keycode, count = setup->max_keycode - first + 1;
    const auto map =
        answerOf(xcb_get_keyboard_mapping_reply, xcb_get_keyboard_mapping(xServer(), uint8_t(first), uint8_t(count)));
    if (!map) return;
    const xcb_keysym_t* symbols = xcb_get_keyboard_mapping_keysyms(map.get());
    for (unsigned key = 0; key < count; ++key) {
      // The first symbol in a key's row is the one it gives without modifiers.
      const xcb_keysym_t symbol = symbols[key * map->keysyms_per_keycode];
      if (symbol != kSpace && symbol != kS && symbol != kW) continue;
      const unsigned held = symbol == kSpace ? 0 : XCB_MOD_MASK_CONTROL;
      // A grab matches one exact state of the modifiers, so a key needs four: no lock, Lock, Mod2
      // (usually Num Lock) and both. Otherwise Control+S would be missed while Caps Lock is on.
      for (const unsigned lock : {0, int(XCB_MOD_MASK_LOCK), int(XCB_MOD_MASK_2), XCB_MOD_MASK_LOCK | XCB_MOD_MASK_2}) {
        const auto window = xcb_window_t(winId());
        const auto code = xcb_keycode_t(first + key);
        if (ours)
          xcb_grab_key(xServer(), false, window, uint16_t(held | lock), code, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
        else
          xcb_ungrab_key(xServer(), code, window, uint16_t(held | lock));
      }
    }
    // xcb collects requests in a buffer; without this they could wait there for some later call.
    xcb_flush(xServer());
  }

  // By themselves the menu's keys work only in windows of widgets.
  void keyPressEvent(QKeyEvent* event) override {
    const QKeySequence keys(event->keyCombination());
    if (keys == QKeySequence(Qt::CTRL | Qt::Key_W)) return void(close());
    for (const QWidget* window : QApplication::topLevelWidgets())
      for (QAction* action : window->findChildren<QAction*>())
        if (action->isEnabled() && action->shortcut() == keys)  // it may close this window, too
          return void(QMetaObject::invokeMethod(action, &QAction::trigger, Qt::QueuedConnection));
    passOn(*event, &Responder::keyDown);
  }
  void keyReleaseEvent(QKeyEvent* event) override {
    // Auto-repeat also reports releases while the key is still down; only the real one is passed
    // on.
    if (!event->isAutoRepeat()) passOn(*event, &Responder::keyUp);
  }
  void focusInEvent(QFocusEvent*) override { claimKeys(true); }
  void focusOutEvent(QFocusEvent*) override {
    claimKeys(false);
    // Releases of keys still held go elsewhere once the focus has gone, so the app is told here,
    // under this window's tenant.
    const TenantScope scope(tenant_);
    App::keysAreLost();
  }

  void passOn(const QKeyEvent& from, void (Responder::*handler)(const Event&)) {
    const TenantScope scope(tenant_);
    // Locking keeps the responder alive through the handler, even if that drops the last other
    // reference to it.
    const Ref<Responder> owner = tenant_->keysLeftOver.lock();
    Event event;
    event.mods = modsOf(from.modifiers());
    event.keys = keysOf(from);
    event.repeat = from.isAutoRepeat();
    if (!owner || event.keys.empty()) return;
    // Repeats of a held key belong to the gesture that its first press began.
    if (!event.repeat) App::newGesture();
    (owner.get()->*handler)(event);
    App::inputHandled();
  }

  void idle() {
    if (!view_) return;
    // False from the view ends the window: close() leads to closeEvent, which drops the view.
    if (view_->idle()) return followEditorSize();
    close();
  }

  // The server handles a connection's requests in order, so a reply also means that the earlier
  // ones, such as the making of our window, are done. That is all fill() wants when it ignores the
  // result.
  xcb_window_t editorWindow() {  // 0: it has made none yet
    const auto family = answerOf(xcb_query_tree_reply, xcb_query_tree(xServer(), xcb_window_t(winId())));
    return family && family->children_len ? *xcb_query_tree_children(family.get()) : 0;
  }

  void resizeEditor(int width, int height) {
    const uint32_t size[] = {uint32_t(width), uint32_t(height)};
    // Sizes below 1 are left out: X allows no window of size 0, and a negative number would become
    // huge as unsigned.
    if (const xcb_window_t editor = editorWindow(); editor && width > 0 && height > 0)
      xcb_configure_window(xServer(), editor, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
  }

  void followEditorSize() {
    const auto place = answerOf(xcb_get_geometry_reply, xcb_get_geometry(xServer(), editorWindow()));
    if (!place) return;
    // Rounds up so that no edge is cut off: 801 pixels at a ratio of 2 need 401 points.
    const auto points = [this](int pixels) { return int(std::ceil(pixels / devicePixelRatio())); };
    const QSize wanted(points(place->width), points(place->height));
    if (wanted == maximumSize()) return;
    // The old minimum goes first: when shrinking from 800 to 600, the new maximum would otherwise
    // lie below it.
    setMinimumSize({});
    setMaximumSize(wanted);
    setMinimumSize(wanted);
    resize(wanted);
  }

  // Members go in reverse order: the timer stops first, then the view ends, and the native window
  // of the base class outlasts both.
  const std::shared_ptr<Tenant> tenant_ = Tenant::current();
  std::unique_ptr<platform::UnitView> view_;
  Timer timer_{kIdleSeconds, true, [this] { idle(); }, true};
};

}  // namespace

std::unique_ptr<UnitFrame> UnitFrame::open(platform::Unit& unit, const std::string& title) {
  // The order matters: xServer() uses qGuiApp without a check of its own.
  if (!unit.hasOwnView() || !qGuiApp || !xServer()) return nullptr;
  auto frame = std::make_unique<QtUnitFrame>();
  if (!frame->fill(unit, title)) return nullptr;
  return frame;
}

}  // namespace ui
