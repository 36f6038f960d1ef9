#include <QCloseEvent>
#include <QWindow>
#include <cmath>

#include "platform/ui/qt/x_server.h"
#include "platform/ui/timer.h"
#include "platform/ui/unit_frame.h"

namespace ui {
namespace {

class QtUnitFrame final : public UnitFrame, private QWindow {
 public:
  bool fill(platform::Unit& unit, const std::string& text) {
    setTitle(QString::fromStdString(text));
    setFlags(Qt::Dialog);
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

  void idle() {
    if (!view_) return;
    if (view_->idle()) return followEditorSize();
    close();
  }

  xcb_window_t editorWindow() {  // 0: it has made none yet
    const auto family = answerOf(xcb_query_tree_reply, xcb_query_tree(xServer(), xcb_window_t(winId())));
    return family && family->children_len ? *xcb_query_tree_children(family.get()) : 0;
  }

  void resizeEditor(int width, int height) {
    const uint32_t size[] = {uint32_t(width), uint32_t(height)};
    if (const xcb_window_t editor = editorWindow(); editor && width > 0 && height > 0)
      xcb_configure_window(xServer(), editor, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
  }

  void followEditorSize() {
    const auto place = answerOf(xcb_get_geometry_reply, xcb_get_geometry(xServer(), editorWindow()));
    if (!place) return;
    const auto points = [this](int pixels) { return int(std::ceil(pixels / devicePixelRatio())); };
    const QSize wanted(points(place->width), points(place->height));
    if (wanted == maximumSize()) return;
    setMinimumSize({});
    setMaximumSize(wanted);
    setMinimumSize(wanted);
    resize(wanted);
  }

  std::unique_ptr<platform::UnitView> view_;
  Timer timer_{kIdleSeconds, true, [this] { idle(); }, true};
};

}  // namespace

std::unique_ptr<UnitFrame> UnitFrame::open(platform::Unit& unit, const std::string& title) {
  if (!unit.hasOwnView() || !qGuiApp || !xServer()) return nullptr;
  auto frame = std::make_unique<QtUnitFrame>();
  if (!frame->fill(unit, title)) return nullptr;
  return frame;
}

}  // namespace ui
