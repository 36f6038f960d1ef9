/*
 * Plays a user by sending Qt mouse and key events to the widget behind a view, and lets the
 * program go on through `rest` after each event. Menus and dialogs run loops of their own, so the
 * call that opens one may not return until it is closed. Their answers are therefore arranged
 * beforehand: a short timer looks for the popup or dialog from inside that loop and acts on it.
 * Call inNextDialog, pressInDialog or nameFileInDialog before the step that opens the dialog.
 */
#include "oc_ctl/support/hand.h"

#include <QApplication>
#include <QFileDialog>
#include <QKeySequence>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QTest>
#include <QTimer>
#include <utility>

#include "platform/ui/buttons.h"
#include "platform/ui/qt/qt_drag.h"
#include "platform/ui/qt/qt_surface.h"
#include "support/find_views.h"

using ui::Point;

namespace {

ui::SurfaceWidget& widgetOf(const ui::Window& window) { return as<ui::QtSurface>(window.surface())->widget(); }

// Bits other than these three are dropped.
Qt::KeyboardModifiers modifiersOf(uint32_t mods) {
  Qt::KeyboardModifiers modifiers;
  if (mods & ui::Shift) modifiers |= Qt::ShiftModifier;
  if (mods & ui::Control) modifiers |= Qt::ControlModifier;
  if (mods & ui::Option) modifiers |= Qt::AltModifier;
  return modifiers;
}

// As soon as `find` answers something; dialogs and menus have their own loops, in which this runs.
template <class T>
void whenThere(QObject* until, std::function<T*()> find, std::function<void(T*)> act) {
  // The timer belongs to `until` and dies with it, so a wait for something that never comes can't
  // fire later.
  auto* timer = new QTimer(until);
  QObject::connect(timer, &QTimer::timeout, [=] {
    T* found = find();
    if (!found) return;
    // Stopped before acting, because `act` may open a loop of its own in which the timer would
    // fire and act again. It is deleted later since this code runs from its own signal.
    timer->stop();
    timer->deleteLater();
    act(found);
  });
  timer->start(1);
}

}  // namespace

Hand::Hand() : waits_(std::make_shared<QObject>()) {}

// Takes the point from the view to the window, to the widget and to the screen. A move names no
// button as its cause and tells only through `pressed` that the left one is held.
void Hand::send(int type, const ui::View& view, Point at, uint32_t mods, bool pressed) {
  ui::SurfaceWidget& widget = widgetOf(*view.window());
  const QPointF place = widget.place(view.toWindow(at));
  QMouseEvent event(QEvent::Type(type), place, widget.mapToGlobal(place),
                    type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, pressed ? Qt::LeftButton : Qt::NoButton,
                    modifiersOf(mods));
  static quint64 now = 0;  // the hand's own time: only a double click is quick, however busy the machine
  // A press comes 1000 ms after the event before it, the others 1 ms. From 0, a double click gives
  // 1000, 1001, 1002 and 1003, and the next press comes at 2003, too late to be taken for a part
  // of it.
  event.setTimestamp(now += type == QEvent::MouseButtonPress ? 1000 : 1);
  // The event is handled before this returns and may do away with the view, so nothing below
  // touches it.
  QApplication::sendEvent(&widget, &event);
  if (rest) rest();
}

void Hand::press(const ui::View& view, Point at, uint32_t mods) {
  // Noted before sending, since the view may be gone afterwards; release then finds an empty
  // pointer instead of a dead view.
  pressed_ = view.weak_from_this();
  at_ = at;
  send(QEvent::MouseButtonPress, view, at, mods, true);
}

// Moves with the button held, so it is a drag. The view and point given last are where release
// will let go.
void Hand::moveTo(const ui::View& view, Point at) {
  pressed_ = view.weak_from_this();
  at_ = at;
  send(QEvent::MouseMove, view, at, 0, true);
}

void Hand::release() {
  // Empties the memory as it reads it, so a second release sends nothing. Neither does one whose
  // view is gone or no longer in a window.
  const auto view = as<const ui::View>(std::exchange(pressed_, {}).lock());
  if (view && view->window()) send(QEvent::MouseButtonRelease, *view, at_, 0, false);
}

void Hand::click(const ui::View& view, Point at) {
  press(view, at);
  release();
}

// Sends press, release, double click, release, the order in which Qt reports it. The third event
// replaces a second press, so the view is noted here by hand for the last release. The view must
// survive the first click.
void Hand::doubleClick(const ui::View& view, Point at) {
  click(view, at);
  pressed_ = view.weak_from_this();
  at_ = at;
  send(QEvent::MouseButtonDblClick, view, at_, 0, true);
  release();
}

void Hand::drop(const ui::View& from, Point start, const ui::View& to, Point end) {
  // Stands in for the drag that the program would start from the moves below: the data goes
  // straight to the target's window, which hears of the place before the drop. What it answers to
  // the move is handed back to the source.
  ui::dragForTests = [&](const ui::Pasteboard& data, ui::View& source) {
    if (rest) rest();  // the program goes on while the mouse moves
    const ui::DragInfo info{data, to.toWindow(end), &source};
    ui::Window* window = to.window();
    const ui::DragOp op = window->dragMoved(info);
    window->dropped(info);
    return op;
  };
  press(from, start);
  // Two steps down, still on the source: from a start at (20, 10) they go to (20, 16) and (20,
  // 22). The target's point is used only in the function above.
  moveTo(from, start + Point{0, 6});
  moveTo(from, start + Point{0, 12});
  release();
  // The function refers to this call's arguments and must not outlast it.
  ui::dragForTests = nullptr;
}

// By way of the window system, so that the menu bar sees its keys first.
void Hand::key(ui::Window& window, const std::string& keys) {
  // Only the first combination is sent, so "Ctrl+K, Ctrl+C" would press just Ctrl+K.
  const QKeyCombination key = QKeySequence(QString::fromStdString(keys))[0];
  // The qualified call gets Qt's top-level widget; the surface's own window() answers the
  // ui::Window instead.
  QWidget* top = widgetOf(window).QWidget::window();
  top->activateWindow();
  QTest::keyClick(top->windowHandle(), key.key(), key.keyboardModifiers());
  if (rest) rest();
}

void Hand::choose(const ui::View& menuButton, const std::string& title) {
  // Comes first, because the click may not return until the menu has closed.
  chooseInNextMenu(title);
  click(menuButton);
}

void Hand::chooseInContextualMenu(const ui::View& view, const std::string& title, Point at) {
  chooseInNextMenu(title);
  press(view, at, ui::Control);
  release();
}

void Hand::chooseInNextMenu(const std::string& title) {
  const QString wanted = QString::fromStdString(title);
  whenThere<QMenu>(
      waits_.get(), [] { return qobject_cast<QMenu*>(QApplication::activePopupWidget()); },
      [wanted](QMenu* menu) {
        // The search goes through submenus and doesn't stop at a match, so the last of several
        // equal titles is chosen. The title must equal the action's text exactly.
        QAction* chosen = nullptr;
        const auto search = [&](auto& self, QMenu* in) -> void {
          for (QAction* action : in->actions()) {
            if (action->text() == wanted) chosen = action;
            if (action->menu()) self(self, action->menu());
          }
        };
        search(search, menu);
        // Closed even when nothing matched, so that the menu's loop ends. It is also closed before
        // the trigger, so that whatever the action opens doesn't meet a menu still standing.
        menu->close();
        if (chosen) chosen->trigger();
      });
}

// Dialogs -------------------------------------------------------------------------------------------------------------

void Hand::inNextDialog(std::function<void(ui::Window&)> act) {
  whenThere<ui::SurfaceWidget>(
      waits_.get(),
      []() -> ui::SurfaceWidget* {
        // File dialogs are left to nameFileInDialog, and the wait goes on past them.
        const auto* modal = QApplication::activeModalWidget();
        if (!modal || qobject_cast<const QFileDialog*>(modal)) return nullptr;
        for (QWidget* widget : QApplication::allWidgets())
          if (auto* surface = dynamic_cast<ui::SurfaceWidget*>(widget);
              surface && surface->window().visible() && (surface == modal || modal->isAncestorOf(surface)))
            return surface;
        return nullptr;
      },
      [act](ui::SurfaceWidget* surface) { act(surface->window()); });
}

void Hand::pressInDialog(const std::string& buttonTitle) {
  inNextDialog([this, buttonTitle](ui::Window& window) { pressButton(window, buttonTitle); });
}

// Presses the button directly, without mouse events, so `rest` isn't called. A title that isn't
// found does nothing.
void Hand::pressButton(ui::Window& window, const std::string& title) {
  const auto titled = [&](const ui::PushButton& button) { return button.title() == title; };
  if (auto* button = firstIn<ui::PushButton>(*window.contentView(), titled)) button->press();
}

std::vector<ui::Window*> Hand::windows() {
  std::vector<ui::Window*> open;
  for (QWidget* widget : QApplication::allWidgets())
    if (auto* surface = dynamic_cast<ui::SurfaceWidget*>(widget); surface && surface->window().visible())
      open.push_back(&surface->window());
  return open;
}

ui::Window* Hand::window(const std::string& title) {
  for (ui::Window* open : windows())
    if (open->title() == title) return open;
  return nullptr;
}

std::shared_ptr<void> Hand::answerByChance(std::function<size_t(size_t)> upTo) {
  // Each answer may open the next menu or dialog, which needs a timer of its own.
  struct Answers : std::enable_shared_from_this<Answers> {
    std::function<size_t(size_t)> upTo;
    void later() {
      // Holds only a weak pointer, so a timer still under way finds nothing once the caller has
      // let go.
      QTimer::singleShot(1, qApp, [weak = weak_from_this()] {
        if (const auto self = weak.lock()) self->answer();
      });
    }
    void answer() {
      // The next round is set up first, because the trigger or press below may not return until a
      // further dialog is answered.
      later();
      if (auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
        QList<QAction*> items = menu->actions();
        // The draw is used as an index, so `upTo` must stay below the count it is given: 0 to 2
        // for three items.
        QAction* chosen = items.isEmpty() ? nullptr : items[int(upTo(size_t(items.size())))];
        menu->close();
        if (chosen && chosen->isEnabled() && !chosen->menu()) chosen->trigger();
      } else if (auto* file = qobject_cast<QFileDialog*>(QApplication::activeModalWidget())) {
        file->reject();
      } else if (QWidget* modal = QApplication::activeModalWidget()) {
        for (ui::Window* window : windows()) {
          if (&widgetOf(*window) != modal && !modal->isAncestorOf(&widgetOf(*window))) continue;
          const auto buttons = allIn<ui::PushButton>(*window->contentView());
          // Returns at once, since the press may have closed windows that are still on this list.
          if (!buttons.empty()) return buttons[upTo(buttons.size())]->press();
        }
      }
    }
  };
  const auto answers = std::make_shared<Answers>();
  answers->upTo = std::move(upTo);
  // Only possible now: weak_from_this is empty until a shared pointer owns the object. The caller
  // must keep the result, or no answer is ever given.
  answers->later();
  return answers;
}

void Hand::nameFileInDialog(const std::string& path) {
  whenThere<QFileDialog>(
      waits_.get(), [] { return qobject_cast<QFileDialog*>(QApplication::activeModalWidget()); },
      [path](QFileDialog* dialog) {
        if (auto* name = dialog->findChild<QLineEdit*>("fileNameEdit")) name->setText(QString::fromStdString(path));
        // Queued, so that it runs after this timer call has ended. It goes by name because accept
        // is protected in QFileDialog.
        QMetaObject::invokeMethod(dialog, "accept", Qt::QueuedConnection);
      });
}
