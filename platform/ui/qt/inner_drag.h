#pragma once
#include <QEventLoop>
#include <QLabel>
#include <QPointer>

#include "platform/ui/qt/qt_surface.h"

namespace ui {

// A drag that begins in a window inside a host's. The desktop would give the drop to the host, whose frame is all that
// it knows of: so we follow the mouse ourselves while it is over our own windows.
class InnerDrag : public QObject {
 public:
  InnerDrag(SurfaceWidget& from, View& source, const Pasteboard&, const QPixmap& image, QPoint hotSpot);
  std::optional<DragOp> run(bool mayLeave);  // none: the mouse has left our windows, and the desktop is to go on
  static void cancel();                      // the one that runs, if any

 private:
  bool eventFilter(QObject*, QEvent*) override;
  SurfaceWidget* widgetAt(QPoint) const;
  void follow(const QMouseEvent&);
  void end(std::optional<DragOp>);

  static inline InnerDrag* running_ = nullptr;
  SurfaceWidget& from_;
  const std::weak_ptr<View> source_;
  const Pasteboard& data_;
  const QPoint hotSpot_;
  QLabel image_;
  QPointer<SurfaceWidget> over_;
  QEventLoop loop_;
  bool mayLeave_ = false;
  std::optional<DragOp> result_;
};

}  // namespace ui
