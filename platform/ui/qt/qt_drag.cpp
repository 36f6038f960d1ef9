/*
 * Runs the drags that start in our windows and reads those that arrive over them. While the
 * desktop's loop runs, ownDrag points at the private data, and the MIME data carries a ticket,
 * with file URLs if the drag may leave. An arriving drag with the same ticket gets the private
 * data; another one is read for local files and text.
 */
#include "platform/ui/qt/qt_drag.h"

#include <QDrag>
#include <QPointer>
#include <QUrl>
#include <QUuid>

#include "platform/ui/app.h"
#include "platform/ui/qt/inner_drag.h"
#include "platform/ui/qt/qt_canvas.h"
#include "platform/ui/qt/qt_surface.h"
#include "platform/ui/qt/qt_text.h"

namespace ui {
namespace {

// Private data never leaves the program: what the desktop carries is a name that only this process knows.
constexpr const char* kTicketType = "application/x-ui-drag";
struct OwnDrag {
  QByteArray ticket;
  Pasteboard data;
  std::weak_ptr<View> source;
  DragOp inside;
};
// Points at a local of runDrag, so it must be null again before that returns. While it is set, no
// second drag starts.
OwnDrag* ownDrag = nullptr;

}  // namespace

std::function<DragOp(const Pasteboard&, View& source)> dragForTests;

DragOp runDrag(SurfaceWidget& widget, View& source, Pasteboard data, const Image* image, QPoint corner, DragOp inside,
               DragOp outside) {
  if (ownDrag || (inside == DragOp::None && outside == DragOp::None)) return DragOp::None;
  // Keeps the view alive through the loop, whose events may take it out of its window.
  const Ref<View> alive = source.ref<View>();
  const ModalScope scope;
  if (dragForTests) return dragForTests(data, source);
  const QPixmap picture = image ? QPixmap::fromImage(as<const QtImage>(*image).image) : QPixmap();
  const QPoint hotSpot = widget.mapFromGlobal(QCursor::pos()) - corner;
  if (isInsideHost(widget) && inside != DragOp::None)
    if (const auto done = InnerDrag(widget, source, data, picture, hotSpot).run(outside != DragOp::None)) return *done;

  // Never deleted here: setMimeData gives it to the QDrag.
  auto* mime = new QMimeData;
  OwnDrag drag{QUuid::createUuid().toByteArray(), std::move(data), source.ref<View>(), inside};
  mime->setData(kTicketType, drag.ticket);
  if (outside != DragOp::None) {
    QList<QUrl> urls;
    for (const std::string& path : drag.data.files) urls.push_back(QUrl::fromLocalFile(toQt(path)));
    mime->setUrls(urls);
  }
  QDrag loop(&widget);
  loop.setMimeData(mime);
  if (image) {
    loop.setPixmap(picture);
    loop.setHotSpot(hotSpot);
  }
  ownDrag = &drag;
  // Move isn't offered, so no target can expect us to remove the original.
  const Qt::DropAction done = loop.exec(Qt::CopyAction | Qt::LinkAction, Qt::CopyAction);
  ownDrag = nullptr;
  return done == Qt::LinkAction ? DragOp::Link : done == Qt::IgnoreAction ? DragOp::None : DragOp::Copy;
}

IncomingDrag::IncomingDrag(const QMimeData& mime) {
  if (ownDrag && mime.data(kTicketType) == ownDrag->ticket) {
    welcome_ = ownDrag->inside != DragOp::None;
    data_ = ownDrag->data;
    // A bare pointer is enough: runDrag holds the view for as long as ownDrag is set.
    source_ = ownDrag->source.lock().get();
    return;
  }
  for (const QUrl& url : mime.urls())
    if (url.isLocalFile()) data_.files.push_back(url.toLocalFile().toStdString());
  data_.text = mime.text().toStdString();
}

}  // namespace ui
