#pragma once
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <vector>

#include "platform/ui/canvas.h"
#include "platform/ui/image.h"

namespace ui {

inline QColor toQt(Color c) { return QColor::fromRgbF(c.r, c.g, c.b, c.a); }

class QtImage : public Image {
 public:
  explicit QtImage(QImage image) : image(std::move(image)) {}
  Size size() const override;
  bool save(const std::string& pngPath) const override;
  Color colorAt(Point) const override;
  const QImage image;  // its device pixel ratio says how many pixels make one of ours
};

// Draws on a picture. Turns y round itself: under a flipped painter texts and arcs would be mirrored.
class QtCanvas : public Canvas {
 public:
  explicit QtCanvas(QImage&);

  using Canvas::image;
  void save() override;
  void restore() override;
  void translate(Point by) override;
  void clip(Rect) override;
  void clip(const Path&) override;
  void fill(Rect, Color) override;
  void fill(const Path&, Color) override;
  void gradient(Rect, Color below, Color above) override;
  void frame(Rect, Color) override;
  void stroke(const Path&, Color, double width, bool roundCaps) override;
  void text(std::string_view, Point lowerLeft, const FontAttrs&) override;
  void image(const Image&, Rect to, Rect from, double opacity) override;

 private:
  struct State {
    double x = 0, y = 0;  // of the origin, in the picture, y down
    QRectF clip;
    int pathClip = 0;  // index into pathClips_ plus one
  };
  QPointF map(Point p) const { return {state_.x + p.x, state_.y - p.y}; }
  QRectF map(Rect r) const { return {state_.x + r.x, state_.y - r.y - r.h, r.w, r.h}; }
  QPainterPath map(const Path&) const;
  QRectF snapped(QRectF) const;
  bool prepare(const QRectF& touched);  // false: nothing of it shows

  QPainter painter_;
  double scale_;
  State state_, applied_;
  bool clipping_ = false;
  std::vector<State> states_;
  std::vector<QPainterPath> pathClips_;
};

}  // namespace ui
