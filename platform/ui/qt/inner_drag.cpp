/*
 * Runs a drag in a nested event loop, with a filter on the whole application that sees the mouse
 * before any widget does. follow tells the window under the pointer about each move, and end takes
 * down filter and image and stops the loop. run blocks until then and returns what end, or a drop
 * after it, left in result_.
 */
#include "platform/ui/qt/inner_drag.h"

#include <QApplication>
#include <QMouseEvent>

#include "platform/ui/qt/qt_events.h"

namespace ui {

// from and data are only referred to and must outlive the drag. The source view may vanish
// meanwhile, and is then given as null.
InnerDrag::InnerDrag(SurfaceWidget& from, View& source, const Pasteboard& data, const QPixmap& image, QPoint hotSpot)
    : from_(from),
      source_(source.ref<View>()),
      data_(data),
      hotSpot_(hotSpot),
      image_(nullptr, Qt::ToolTip | Qt::WindowTransparentForInput | Qt::WindowDoesNotAcceptFocus) {
  image_.setPixmap(image);
  image_.move(QCursor::pos() - hotSpot_);
}

std::optional<DragOp> InnerDrag::run(bool mayLeave) {
  mayLeave_ = mayLeave;
  running_ = this;
  image_.setVisible(!image_.pixmap().isNull());
  qApp->installEventFilter(this);
  loop_.exec();
  return result_;
}

void InnerDrag::cancel() {
  if (running_) running_->end(DragOp::None);
}

void InnerDrag::end(std::optional<DragOp> result) {
  running_ = nullptr;
  qApp->removeEventFilter(this);
  image_.hide();
  if (over_) over_->window().dragLeft();
  // quit doesn't return from exec at once: the current event is handled to its end first, so
  // follow can still change result_.
  result_ = result;
  loop_.quit();
}

bool InnerDrag::eventFilter(QObject* receiver, QEvent* event) {
  if (receiver != &from_) return false;  // which has the mouse for as long as the button is down
  if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonRelease)
    follow(static_cast<QMouseEvent&>(*event));
  else if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
    cancel();
  // Input is swallowed, or the source widget would act on the same moves and keys.
  return event->isInputEvent();
}

// Panels float above the window that the drag came from. Those of other editors take nothing.
SurfaceWidget* InnerDrag::widgetAt(QPoint point) const {
  const auto isThere = [point](const QWidget& w) { return w.isVisible() && w.rect().contains(w.mapFromGlobal(point)); };
  for (const QWidget* top : QApplication::topLevelWidgets())
    for (QObject* child : top->children())
      if (auto* panel = dynamic_cast<SurfaceWidget*>(child); panel && isThere(*panel))
        return panel->window().tenant() == from_.window().tenant() ? panel : nullptr;
  return isThere(from_) ? &from_ : nullptr;
}

void InnerDrag::follow(const QMouseEvent& mouse) {
  const QPoint point = mouse.globalPosition().toPoint();
  const bool released = !mouse.buttons();
  image_.move(point - hotSpot_);
  SurfaceWidget* const widget = widgetAt(point);
  if (over_ && over_ != widget) over_->window().dragLeft();
  over_ = widget;
  // Outside our windows a release cancels. With the button down the drag ends without a result if
  // it may leave, and otherwise goes on.
  if (!widget) return released ? cancel() : mayLeave_ ? end({}) : void();

  const Ref<View> source = source_.lock();
  const DragInfo info{data_, widget->place(QPointF(widget->mapFromGlobal(point))), source.get(),
                      modsOf(mouse.modifiers())};
  const DragOp op = widget->window().dragMoved(info);
  if (!released) return;
  // Cleared so that end doesn't tell this window that the drag has left just before it gets the
  // drop.
  over_ = nullptr;
  end(DragOp::None);  // first: the drop may open a dialog
  // A refused drop keeps the None set by end.
  if (widget->window().dropped(info)) result_ = op;
}

}  // namespace ui
