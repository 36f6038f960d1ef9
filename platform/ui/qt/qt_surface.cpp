/*
 * Puts one of our windows on a Qt widget. SurfaceWidget receives Qt's events, turns their y round
 * and hands them to the window; what the window draws goes into a kept picture, from which
 * paintEvent copies to the screen. Requests to draw are gathered by a timer, so many changes make
 * one redraw. QtSurface holds the widget, bare for a child and inside a Frame for windows and
 * panels, and takes care of size, stacking, modal loops and menus.
 */
#include "platform/ui/qt/qt_surface.h"

#include <QApplication>
#include <QHelpEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QPaintEvent>
#include <QScreen>
#include <QStyleHints>
#include <QTimer>
#include <QToolTip>
#include <QWindow>
#include <algorithm>
#include <cmath>

#include "platform/ui/app.h"
#include "platform/ui/qt/field_editor.h"
#include "platform/ui/qt/qt_canvas.h"
#include "platform/ui/qt/qt_drag.h"
#include "platform/ui/qt/qt_events.h"
#include "platform/ui/qt/qt_menu.h"
#include "platform/ui/qt/qt_text.h"

namespace ui {

SurfaceWidget::SurfaceWidget(Window& window, QWidget* parent)
    : QWidget(parent), window_(window), tenant_(window.tenant()) {
  // Qt needn't clear the background, as paintEvent covers all of the area that it is asked for.
  setAttribute(Qt::WA_OpaquePaintEvent);
  setFocusPolicy(Qt::StrongFocus);
  setAcceptDrops(true);
}

SurfaceWidget::~SurfaceWidget() { delete editor_; }  // it has the keyboard, and gives it back to a whole window

// Qt counts y from the top and our windows from the bottom: at a height of 100, Qt's 30 is our 70.
// The other overload goes back, rounded to whole points.
Point SurfaceWidget::place(QPointF p) const { return {p.x(), height() - p.y()}; }
QPoint SurfaceWidget::place(Point p) const { return {int(std::lround(p.x)), height() - int(std::lround(p.y))}; }

// Drawing

void SurfaceWidget::needsDisplay() {
  // One timer serves all requests until it fires. Requests while hidden are dropped; show() draws
  // in any case.
  if (waiting_ || !isVisible()) return;
  waiting_ = true;
  QTimer::singleShot(0, this, [this] {
    const TenantScope scope(tenant_);
    redraw();
  });
}

void SurfaceWidget::redraw() {
  // Cleared before drawing, so that a change made meanwhile can ask for another round.
  waiting_ = false;
  const double scale = devicePixelRatioF();
  // Rounded up, so the last part of a pixel is covered: 101 points at 1.5 need 152 pixels.
  const QSize pixels(int(std::ceil(width() * scale)), int(std::ceil(height() * scale)));
  if (pixels.isEmpty()) return;
  if (picture_.size() != pixels || picture_.devicePixelRatio() != scale) {
    // The new picture has no defined content yet, which is why the whole content view is marked
    // for drawing.
    picture_ = QImage(pixels, QImage::Format_RGB32);
    picture_.setDevicePixelRatio(scale);
    if (window_.contentView()) window_.contentView()->setNeedsDisplay();
  }
  Rect drawn;
  {
    // The block ends the canvas, and its painter with it, before the picture is used again.
    QtCanvas canvas(picture_);
    drawn = window_.drawDirty(canvas);
  }
  if (!drawn.empty()) {
    // Turned to y down, then widened to whole points so that no edge is left out.
    const QRectF area(drawn.x, height() - drawn.maxY(), drawn.w, drawn.h);
    update(area.toAlignedRect());
  }
  if (!editor_) return;
  const auto field = editor_->control();
  if (!field) return;
  const Rect text = field->toWindow(field->textRect()), seen = field->toWindow(field->visibleRect());
  // The editor shows only where its text can be seen in full height, give or take a point: of 17,
  // 16 will do and 15 won't. Otherwise it gets an empty rectangle.
  const bool shows = !text.intersection(seen).empty() && text.intersection(seen).h >= text.h - 1;
  editor_->place(shows ? QRect(place(Point{text.x, text.maxY()}), QSize(int(text.w), int(text.h))) : QRect());
}

void SurfaceWidget::paintEvent(QPaintEvent* event) {
  // Draws at once if the picture is missing, has another scale or is out of date, instead of
  // showing the old state until the timer fires.
  if (picture_.isNull() || picture_.devicePixelRatio() != devicePixelRatioF() || waiting_) redraw();
  QPainter painter(this);
  painter.setCompositionMode(QPainter::CompositionMode_Source);
  const QRectF r = event->rect();
  const double scale = picture_.devicePixelRatio();
  // The source is counted in pixels: at a scale of 2, a strip from x 10 that is 20 wide is read
  // from 20, 40 wide.
  painter.drawImage(r, picture_, QRectF(r.x() * scale, r.y() * scale, r.width() * scale, r.height() * scale));
}

void SurfaceWidget::resizeEvent(QResizeEvent*) {
  // The window must know its size before the redraw, which lets it draw itself into a new picture.
  window_.resized({double(width()), double(height())});
  picture_ = {};
  redraw();
}

// Mouse and keys

Event SurfaceWidget::mouseEvent(QMouseEvent& from) const {
  Event event;
  event.at = place(from.position());
  event.mods = modsOf(from.modifiers());
  // The left button is 0, and so is any button beyond these three.
  event.button = from.button() == Qt::RightButton ? 1 : from.button() == Qt::MiddleButton ? 2 : 0;
  event.clicks = clicks_;
  return event;
}

void SurfaceWidget::mousePressEvent(QMouseEvent* event) {
  const QPointF way = event->position() - pressedAt_;
  const quint64 since = event->timestamp() - pressedWhen_;  // as the user clicked, however long the first click took
  // A press counts on if it has the same button, comes soon enough and lies less than 5 points
  // from the press before. A third one makes clicks_ 3. Should the time run backwards, the
  // unsigned difference becomes huge and the count starts again.
  const bool again = since < quint64(QGuiApplication::styleHints()->mouseDoubleClickInterval()) &&
                     std::hypot(way.x(), way.y()) < 5 && pressedButton_ == int(event->button());
  clicks_ = again ? clicks_ + 1 : 1;
  pressedButton_ = int(event->button());
  pressedAt_ = event->position();
  pressedWhen_ = event->timestamp();
  // The window's handler may delete this widget; the guard is null then. The click also took the
  // keyboard from an open editor, which gets it back.
  const QPointer<SurfaceWidget> alive(this);
  window_.mousePressed(mouseEvent(*event));
  if (alive && editor_) editor_->setFocus();
}

void SurfaceWidget::mouseMoveEvent(QMouseEvent* event) {
  if (event->buttons()) window_.mouseMoved(mouseEvent(*event));
}

void SurfaceWidget::mouseReleaseEvent(QMouseEvent* event) { window_.mouseReleased(mouseEvent(*event)); }

void SurfaceWidget::wheelEvent(QWheelEvent* event) {
  Event turn;
  turn.at = place(event->position());
  turn.mods = modsOf(event->modifiers());
  const QPoint angle = event->angleDelta();
  constexpr double kAngleOfNotch = 120;  // eighths of a degree
  // In notches: an angle of 60 is half a turn of the wheel's step.
  turn.dx = angle.x() / kAngleOfNotch;
  turn.dy = angle.y() / kAngleOfNotch;
  if (turn.mods & Option) std::swap(turn.dx, turn.dy);  // Qt turns the wheel round with Alt
  window_.wheelTurned(turn);
}

// What a key types may be another letter when it goes up.
static quint32 placeOf(const QKeyEvent& event) {
  // Events without a scan code are told apart by their key instead.
  return event.nativeScanCode() ? event.nativeScanCode() : quint32(event.key());
}

void SurfaceWidget::keyPressEvent(QKeyEvent* event) {
  // A copy, since Qt's event ends with this call and passKeyToHost() reads it later.
  lastKey_.reset(event->clone());
  Event press;
  press.mods = modsOf(event->modifiers());
  press.keys = keysOf(*event);
  press.repeat = event->isAutoRepeat();
  if (!press.repeat) keysDown_[placeOf(*event)] = press.keys;
  press.at = place(QPointF(mapFromGlobal(QCursor::pos())));
  if (press.keys.empty())
    window_.modsChanged(press);
  else
    window_.keyPressed(press);
}

void SurfaceWidget::keyReleaseEvent(QKeyEvent* event) {
  // While a key is held, Qt reports releases between the repeats; only the real one goes on.
  if (event->isAutoRepeat()) return;
  Event release;
  release.mods = modsOf(event->modifiers());
  // The release tells the same text as its press: if Shift goes up before the A, it is still "A".
  // A press that we never saw leaves only the event itself to go by.
  const auto press = keysDown_.extract(placeOf(*event));
  release.keys = press ? press.mapped() : keysOf(*event);
  if (release.keys.empty())
    window_.modsChanged(release);
  else
    window_.keyReleased(release);
}

bool SurfaceWidget::event(QEvent* event) {
  // Events pass here before QWidget hands them to the handlers above, so those run inside this
  // scope.
  const TenantScope scope(tenant_);
  if (event->type() == QEvent::WindowActivate && window_.didBecomeKey) window_.didBecomeKey();
  if (event->type() == QEvent::WindowDeactivate) {
    // The releases of keys still held will go to another window, so their entries would stay for
    // ever.
    keysDown_.clear();
    App::keysAreLost();
    window_.keyboardLeft(!QWidget::window()->isHidden());
  }
  if (event->type() == QEvent::ToolTip && window_.contentView()) {
    const auto* help = static_cast<QHelpEvent*>(event);
    // The nearest view with a tip counts, from the one under the pointer outwards.
    View* view = window_.contentView()->hitTest(place(QPointF(help->pos())));
    while (view && view->toolTip().empty()) view = view->superview();
    if (view)
      QToolTip::showText(help->globalPos(), toQt(view->toolTip()), this);
    else
      QToolTip::hideText();
    return true;
  }
  return QWidget::event(event);
}

// Text

void SurfaceWidget::edit(TextControl* control, const Point* click) {
  // The same control keeps its editor and only begins again. For another one the old editor goes
  // first; null ends the editing and gives the keyboard to this widget.
  if (!editor_ || editor_->control().get() != control) {
    if (editor_) {
      editor_->hide();
      editor_->deleteLater();  // it may be in one of its own events
      editor_ = nullptr;
    }
    if (!control) return setFocus();
    editor_ = new FieldEditor(control->ref<TextControl>(), this);
    // Puts the new editor in its place, which begin() needs for a click given in this widget's
    // points.
    redraw();
  }
  const QPoint at = click ? place(control->toWindow(*click)) : QPoint();
  editor_->begin(click ? &at : nullptr);
}

void SurfaceWidget::textReplaced(TextControl& control) {
  if (editor_ && editor_->control().get() == &control) editor_->replaceText();
}

// Drops

void SurfaceWidget::dragEnterEvent(QDragEnterEvent* event) {
  dragMoveEvent(event);
  event->accept();  // without it Qt would tell of no move to a view that takes it
}

void SurfaceWidget::dragMoveEvent(QDragMoveEvent* event) {
  const IncomingDrag drag(*event->mimeData());
  const DragInfo info = drag.info(place(event->position()), modsOf(event->modifiers()));
  // A drag of ours that may only leave the program is refused without asking the window.
  const DragOp op = drag.welcome() ? window_.dragMoved(info) : DragOp::None;
  event->setDropAction(op == DragOp::Link ? Qt::LinkAction : Qt::CopyAction);
  event->setAccepted(op != DragOp::None);
}

void SurfaceWidget::dragLeaveEvent(QDragLeaveEvent*) { window_.dragLeft(); }

void SurfaceWidget::dropEvent(QDropEvent* event) {
  const IncomingDrag drag(*event->mimeData());
  const DragInfo info = drag.info(place(event->position()), modsOf(event->modifiers()));
  event->setAccepted(drag.welcome() && window_.dropped(info));
}

// The window around it

class QtSurface::Frame : public QMainWindow {
 public:
  Frame(Window& window, Qt::WindowFlags flags) : QMainWindow(nullptr, flags), window_(window) {}

 protected:
  void closeEvent(QCloseEvent* event) override {
    // Keeps Qt from closing the frame by itself; what happens is up to the window's own close().
    event->ignore();
    window_.close();
  }
  void keyPressEvent(QKeyEvent*) override {}

 private:
  Window& window_;
};

QtSurface::QtSurface(Window& window, Kind kind, Size size) : window_(window), floats_(kind == Kind::Panel) {
  if (kind == Kind::Child) {
    top_ = widget_ = new SurfaceWidget(window, nullptr);
  } else {
    auto* frame = new Frame(window, kind == Kind::Panel ? Qt::Dialog : Qt::Window);
    widget_ = new SurfaceWidget(window, frame);
    frame->setCentralWidget(widget_);
    top_ = frame;
  }
  // Needs top_, so it follows both branches. The frame lays out its centre only when shown, so the
  // widget gets its size directly as well.
  setSize(size);
  widget_->resize(int(size.w), int(size.h));
}

QtSurface::~QtSurface() {
  if (modal_) modal_->quit();
  // Qt may have deleted it already, together with a parent widget. Leaving the host comes before
  // the delete, as it still needs the widget.
  if (!top_) return;
  leaveHost();
  top_->hide();
  delete top_;
}

// All of a new window can be seen and reached, also where the screen is smaller than the one that it was on.
void QtSurface::fitToScreen() {
  constexpr int kAbove = 56;  // about: the title bar and the menu come later
  const QScreen* at = QGuiApplication::screenAt(top_->pos());
  const QRect room = (at ? at : QGuiApplication::primaryScreen())->availableGeometry().adjusted(0, 0, 0, -kAbove);
  top_->resize(top_->size().boundedTo(room.size()));
  // Nobody has placed the window, so the desktop will.
  if (!top_->testAttribute(Qt::WA_Moved)) return;
  // The furthest corner at which the window still fits: in a room 1920 wide from 0, one of 800
  // goes no further than 1119. The std::max below keeps clamp's upper bound from falling under its
  // lower one when there is no such room.
  const QPoint last = room.bottomRight() - QPoint(top_->width(), top_->height());
  top_->move(std::clamp(top_->x(), room.x(), std::max(room.x(), last.x())),
             std::clamp(top_->y(), room.y(), std::max(room.y(), last.y())));
}

// The desktop keeps it there: a modal one in front of what asked for it, all others in front of the project, side by
// side. Two that are in front of each other would send Qt round in circles for ever.
void QtSurface::stayInFrontOf(QWindow* under) {
  // The native window must exist by now; show() sees to it with winId(). A window found among
  // those below it is left as it is, since tying it would close a circle.
  QWindow* const own = top_->windowHandle();
  while (!top_->isModal() && under->transientParent()) under = under->transientParent();
  for (const QWindow* below = under; below; below = below->transientParent())
    if (below == own) return;
  own->setTransientParent(under);
}

void QtSurface::show() {
  // Only a window that isn't showing yet is fitted, so one that the user has moved stays where it
  // is. Panels are left out.
  if (top_->isWindow() && !floats_ && !top_->isVisible()) fitToScreen();
  if (const QWidget* active = QApplication::activeWindow(); active && active != top_ && floats_) {
    top_->winId();
    stayInFrontOf(frameAround(*active));
  }
  top_->show();
  top_->raise();
  if (top_->isWindow()) top_->activateWindow();
  // Changes made while hidden asked for no timer, so they are drawn here.
  widget_->redraw();
}

void QtSurface::hide() {
  if (top_) top_->hide();
}

bool QtSurface::visible() const { return top_ && top_->isVisible(); }
// Qt replaces "[*]" with its mark for unsaved changes while setEdited(true) holds, and with
// nothing otherwise.
void QtSurface::setTitle(const std::string& title) { top_->setWindowTitle(toQt(title) + "[*]"); }
void QtSurface::setEdited(bool edited) { top_->setWindowModified(edited); }

Size QtSurface::around() const {
  auto* frame = qobject_cast<QMainWindow*>(top_.data());
  const QWidget* bar = frame ? frame->menuWidget() : nullptr;
  return {0, bar ? double(bar->sizeHint().height()) : 0};
}

void QtSurface::setSize(Size size) {
  // Equal limits are how setResizable(false) fixes a size. They would hold back the resize, so
  // they are lifted and then set again at the new size.
  const bool fixed = top_->minimumSize() == top_->maximumSize();
  if (fixed) setResizable(true);
  // The size is that of the content: 400 with a menu bar of 22 makes a frame 422 high.
  top_->resize(int(size.w), int(size.h + around().h));
  if (fixed) setResizable(false);
}

void QtSurface::setMinSize(Size size) { widget_->setMinimumSize(int(size.w), int(size.h)); }

void QtSurface::setResizable(bool resizable) {
  const QSize now = top_->size();
  top_->setMinimumSize(resizable ? QSize(0, 0) : now);
  top_->setMaximumSize(resizable ? QSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX) : now);
}

Point QtSurface::position() const { return {double(top_->pos().x()), double(top_->pos().y())}; }
void QtSurface::setPosition(Point at) { top_->move(int(at.x), int(at.y)); }

void QtSurface::setMenuBar(std::vector<MenuEntry> entries, std::function<void(int)> chosen) {
  auto* frame = qobject_cast<QMainWindow*>(top_.data());
  if (!frame) return;
  // Taken before the bar is there; setting it again afterwards makes the frame grow by the bar
  // instead of the content shrinking.
  const Size size = window_.size();
  auto* bar = new QMenuBar(frame);
  for (const MenuEntry& entry : entries) fillMenu(*bar->addMenu(toQt(entry.title)), entry.sub, chosen);
  frame->setMenuBar(bar);
  setSize(size);
}

void QtSurface::popUpMenu(std::vector<MenuEntry> entries, Point at, std::function<void(std::vector<int>)> chosen) {
  // The menu runs a loop of its own, in which the widget may be deleted; then the choice is
  // dropped.
  const QPointer<SurfaceWidget> alive(widget_);
  const std::vector<int> path =
      runMenu(entries, widget_->mapToGlobal(widget_->place(at)), isInsideHost(*widget_) ? nullptr : widget_.data());
  if (alive && !path.empty()) chosen(path);
}

DragOp QtSurface::drag(View& source, Pasteboard data, Ref<Image> image, Point at, DragOp inside, DragOp outside) {
  // The point is the image's lower left corner and runDrag wants the upper left: at y 40 an image
  // 20 high has its top at 60, which is Qt's 40 in a widget 100 high.
  const QPoint corner = widget_->place(Point{at.x, at.y + (image ? image->size().h : 0)});
  return runDrag(*widget_, source, std::move(data), image.get(), corner, inside, outside);
}

void QtSurface::runModal() {
  QEventLoop loop;
  // Modal runs can nest: modal_ names the innermost loop, which endModal() quits, and the outer
  // one is put back afterwards.
  QEventLoop* const outer = std::exchange(modal_, &loop);
  // Set before showing, as Qt ignores a change of modality on a visible window until it is shown
  // again.
  top_->setWindowModality(Qt::ApplicationModal);
  show();
  loop.exec();
  modal_ = outer;
  if (!top_) return;
  top_->hide();
  top_->setWindowModality(Qt::NonModal);
}

void QtSurface::endModal() {
  if (modal_) modal_->quit();
}

Ref<Image> QtSurface::picture() {
  // Brings in changes that still wait for the timer. grab() then takes the child widgets too, such
  // as an open editor.
  widget_->redraw();
  return std::make_shared<QtImage>(widget_->grab().toImage());
}

Ref<Window> Window::open(Size size, std::string title) {
  auto window = make<Window>(size);
  window->setSurface(std::make_unique<QtSurface>(*window, QtSurface::Kind::Window, size));
  window->setTitle(std::move(title));
  return window;
}

Ref<Window> Window::panel(Size size, std::string title) {
  auto window = make<Window>(size);
  window->setSurface(std::make_unique<QtSurface>(*window, QtSurface::Kind::Panel, size));
  window->passesKeysOn_ = true;
  window->setTitle(std::move(title));
  return window;
}

// Null when the active window is no Frame of ours, as with a dialog or a child inside a host.
Window* Window::inFront() {
  const auto* frame = qobject_cast<QMainWindow*>(QApplication::activeWindow());
  auto* shown = frame ? dynamic_cast<SurfaceWidget*>(frame->centralWidget()) : nullptr;
  return shown ? &shown->window() : nullptr;
}

}  // namespace ui
