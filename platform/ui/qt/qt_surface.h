#pragma once
#include <QEventLoop>
#include <QImage>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>
#include <QWindow>
#include <map>
#include <memory>

#include "platform/ui/window.h"

class QMainWindow;
class QWindow;

namespace ui {

class FieldEditor;

// The Qt widget that shows a window's view tree: keeps its picture and turns Qt's events into ours.
class SurfaceWidget : public QWidget {
 public:
  SurfaceWidget(Window&, QWidget* parent);
  ~SurfaceWidget() override;

  void needsDisplay();
  void redraw();  // what has changed, into the picture
  void edit(TextControl*, const Point* click);
  void textReplaced(TextControl&);
  Point place(QPointF) const;
  QPoint place(Point) const;
  Window& window() { return window_; }
  mutable std::unique_ptr<QWindow> hostFrame;  // once it was asked for
  const QKeyEvent* lastKey() const { return lastKey_.get(); }

 protected:
  bool event(QEvent*) override;
  void paintEvent(QPaintEvent*) override;
  void resizeEvent(QResizeEvent*) override;
  void mousePressEvent(QMouseEvent*) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
  void mouseMoveEvent(QMouseEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override;
  void wheelEvent(QWheelEvent*) override;
  void keyPressEvent(QKeyEvent*) override;
  void keyReleaseEvent(QKeyEvent*) override;
  bool focusNextPrevChild(bool) override { return false; }  // Tab is ours
  void dragEnterEvent(QDragEnterEvent*) override;
  void dragMoveEvent(QDragMoveEvent*) override;
  void dragLeaveEvent(QDragLeaveEvent*) override;
  void dropEvent(QDropEvent*) override;

 private:
  Event mouseEvent(QMouseEvent&) const;
  Window& window_;
  const std::shared_ptr<Tenant> tenant_;  // events still come while the window ends
  QImage picture_;
  QPointer<FieldEditor> editor_;
  QPointF pressedAt_;
  quint64 pressedWhen_ = 0;
  int clicks_ = 0, pressedButton_ = -1;
  std::unique_ptr<QKeyEvent> lastKey_;
  std::map<quint32, std::u32string> keysDown_;  // by their place on the keyboard: what each has typed
  bool waiting_ = false;
};

bool isInsideHost(const QWidget&);
QWindow* frameAround(const QWidget& window);  // as the desktop knows it: its own, or that of its host

class QtSurface : public Surface {
 public:
  enum class Kind { Window, Panel, Child };
  QtSurface(Window&, Kind, Size);
  ~QtSurface() override;

  SurfaceWidget& widget() { return *widget_; }
  void embed(uintptr_t hostWindow);

  void show() override;
  void hide() override;
  bool visible() const override;
  void setTitle(const std::string&) override;
  void setSize(Size) override;
  void setMinSize(Size) override;
  void setResizable(bool) override;
  Point position() const override;
  void setPosition(Point) override;
  void setMenuBar(std::vector<MenuEntry>, std::function<void(int tag)> chosen) override;
  void setEdited(bool) override;
  void needsDisplay() override { widget_->needsDisplay(); }
  void popUpMenu(std::vector<MenuEntry>, Point inWindow, std::function<void(std::vector<int>)> chosen) override;
  DragOp drag(View& source, Pasteboard, Ref<Image>, Point imageInWindow, DragOp inside, DragOp outside) override;
  void edit(TextControl* control, const Point* click) override { widget_->edit(control, click); }
  void textReplaced(TextControl& control) override { widget_->textReplaced(control); }
  void runModal() override;
  void endModal() override;
  Ref<Image> picture() override;
  std::optional<Size> hostSize() const override;
  void passKeyToHost() override;
  void leaveHost() override;

 private:
  class Frame;
  Size around() const;  // what the frame adds to the view tree: the menu bar
  void fitToScreen();
  void stayInFrontOf(QWindow*);
  Window& window_;
  const bool floats_;
  QPointer<QWidget> top_;  // the widget that the desktop sees; a child is its own
  QPointer<SurfaceWidget> widget_;
  std::unique_ptr<QWindow> host_;  // of a child; goes after it
  QEventLoop* modal_ = nullptr;
};

}  // namespace ui
