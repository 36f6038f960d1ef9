#pragma once
#include <QMimeData>
#include <QPoint>
#include <functional>

#include "platform/ui/view.h"

namespace ui {

class SurfaceWidget;

// Runs until the drop; `corner` is the image's upper left corner in the widget.
// What tests put in the place of the desktop's drag loop, which needs a mouse that moves by itself.
extern std::function<DragOp(const Pasteboard&, View& source)> dragForTests;

DragOp runDrag(SurfaceWidget&, View& source, Pasteboard, const Image*, QPoint corner, DragOp inside, DragOp outside);

// What hovers over one of our windows: our own drag, with its private data, or files and text from elsewhere.
class IncomingDrag {
 public:
  explicit IncomingDrag(const QMimeData&);
  DragInfo info(Point inWindow, uint32_t mods) const { return {data_, inWindow, source_, mods}; }
  bool welcome() const { return welcome_; }  // false: a drag of ours that may only leave the program

 private:
  Pasteboard data_;
  View* source_ = nullptr;
  bool welcome_ = true;
};

}  // namespace ui
