/*
 * Draws with QPainter into a QImage, in coordinates whose y axis points up while Qt's points down.
 * The offset and the clip live in state_, apart from the painter, so that save and restore are
 * mere copies. The drawing methods map their shape, pass the area that it touches to prepare, and
 * paint only if that says yes. prepare alone brings the painter's clip into line with state_.
 */
#include "platform/ui/qt/qt_canvas.h"

#include <QGuiApplication>
#include <QLinearGradient>
#include <cmath>

#include "platform/ui/qt/qt_text.h"

namespace ui {

static Size sizeOf(const QImage& image) {
  const double ratio = image.devicePixelRatio();
  return {image.width() / ratio, image.height() / ratio};
}

Ref<Image> Image::load(const std::string& path) {
  QImage image;
  const size_t dot = path.rfind('.');
  if (qGuiApp && qGuiApp->devicePixelRatio() > 1 && dot != path.npos &&
      image.load(toQt(path.substr(0, dot) + "@2x" + path.substr(dot))))
    image.setDevicePixelRatio(2);
  else if (!image.load(toQt(path)))
    return nullptr;
  return std::make_shared<QtImage>(image.convertToFormat(QImage::Format_ARGB32_Premultiplied));
}

Ref<Image> Image::draw(Size size, const std::function<void(Canvas&)>& drawing) {
  const double ratio = qGuiApp ? qGuiApp->devicePixelRatio() : 1;
  // Rounded up so that no edge is cut off, and at least one pixel, since nothing can be painted on
  // an empty image: 10.5 points at ratio 1.5 are 15.75, so 16 pixels.
  QImage image(std::max(1, int(std::ceil(size.w * ratio))), std::max(1, int(std::ceil(size.h * ratio))),
               QImage::Format_ARGB32_Premultiplied);
  image.setDevicePixelRatio(ratio);
  image.fill(Qt::transparent);
  {
    // The block ends the painter before the image is moved away from under it.
    QtCanvas canvas(image);
    drawing(canvas);
  }
  return std::make_shared<QtImage>(std::move(image));
}

Size QtImage::size() const { return sizeOf(image); }
bool QtImage::save(const std::string& pngPath) const { return image.save(toQt(pngPath), "PNG"); }

Color QtImage::colorAt(Point p) const {
  const double ratio = image.devicePixelRatio();
  // Rows count from the top, points from the bottom: in an image 20 pixels high, y = 0 is row 19.
  // Points outside give a transparent colour.
  const QPoint at(int(std::floor(p.x * ratio)), image.height() - 1 - int(std::floor(p.y * ratio)));
  if (!image.rect().contains(at)) return {0, 0, 0, 0};
  const QColor c = image.pixelColor(at);
  return {float(c.redF()), float(c.greenF()), float(c.blueF()), float(c.alphaF())};
}

QtCanvas::QtCanvas(QImage& picture) : painter_(&picture), scale_(picture.devicePixelRatio()) {
  painter_.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
  const Size size = sizeOf(picture);
  // The origin lies at the lower left, which is the image's full height down in Qt's terms.
  state_.y = size.h;
  state_.clip = {0, 0, size.w, size.h};
}

void QtCanvas::save() { states_.push_back(state_); }

void QtCanvas::restore() {
  // Needs an earlier save, as back() of an empty vector is undefined.
  state_ = states_.back();
  states_.pop_back();
}

void QtCanvas::translate(Point by) {
  state_.x += by.x;
  state_.y -= by.y;
}

// A clip can only shrink; restore alone widens it again.
void QtCanvas::clip(Rect r) { state_.clip &= snapped(map(r)); }

void QtCanvas::clip(const Path& path) {
  QPainterPath shape = map(path);
  // pathClip counts from 1, and 0 means none. Each stored path is already cut by the one before
  // it, so a single one has to be applied. Old entries stay in the list, because saved states
  // refer to them by number.
  if (state_.pathClip) shape = shape.intersected(pathClips_[size_t(state_.pathClip - 1)]);
  state_.clip &= shape.boundingRect();
  pathClips_.push_back(std::move(shape));
  state_.pathClip = int(pathClips_.size());
}

// Whole numbers meet whole pixels at every scale, so that neighbours never leave a seam.
QRectF QtCanvas::snapped(QRectF r) const {
  // Edges are rounded, not widths, so neighbours share theirs: at scale 1.5 an edge at 1 falls on
  // pixel 1.5, becomes 2, and does so for both sides.
  auto snap = [this](double v) { return std::round(v * scale_) / scale_; };
  const double x = snap(r.x()), y = snap(r.y());
  return {x, y, snap(r.right()) - x, snap(r.bottom()) - y};
}

// Changing the painter's clip is dear: what lies inside the clip anyway is drawn without one.
bool QtCanvas::prepare(const QRectF& touched) {
  // Nothing of it would be seen, and the caller can skip the painting.
  if (!touched.intersects(state_.clip)) return false;
  if (!state_.pathClip && state_.clip.contains(touched)) {
    // An old clip that doesn't cut this shape may stay, which saves a change.
    if (clipping_ && (applied_.pathClip || !applied_.clip.contains(touched))) {
      painter_.setClipping(false);
      clipping_ = false;
    }
    return true;
  }
  if (clipping_ && applied_.pathClip == state_.pathClip && applied_.clip == state_.clip) return true;
  // setClipRect replaces the old clip, and only then may the path narrow it.
  painter_.setClipRect(state_.clip);
  if (state_.pathClip) painter_.setClipPath(pathClips_[size_t(state_.pathClip - 1)], Qt::IntersectClip);
  applied_ = state_;
  clipping_ = true;
  return true;
}

QPainterPath QtCanvas::map(const Path& path) const {
  QPainterPath made;
  // Overlapping parts that run the same way stay filled; Qt's default rule would leave holes
  // there.
  made.setFillRule(Qt::WindingFill);
  for (const Path::Segment& s : path.segments()) {
    switch (s.op) {
      case Path::Op::Move:
        made.moveTo(map(s.to));
        break;
      case Path::Op::Line:
        made.lineTo(map(s.to));
        break;
      case Path::Op::Curve:
        made.cubicTo(map(s.c1), map(s.c2), map(s.to));
        break;
      case Path::Op::Close:
        made.closeSubpath();
        break;
    }
  }
  return made;
}

void QtCanvas::fill(Rect r, Color color) {
  if (r.empty()) return;
  // Rects in whole numbers are snapped to pixels. Others keep their fractions and get soft edges.
  const bool whole =
      r.x == std::floor(r.x) && r.y == std::floor(r.y) && r.w == std::floor(r.w) && r.h == std::floor(r.h);
  QRectF area = whole ? snapped(map(r)) : map(r);
  // Cutting the rect itself gives the same picture, and prepare then finds it wholly inside the
  // clip.
  if (!state_.pathClip) area &= state_.clip;  // no need to change the painter's clip
  if (area.isEmpty() || !prepare(area)) return;
  // At scale 1 the snapped area and the snapped clip both have whole edges, so toRect loses
  // nothing.
  if (whole && scale_ == 1)
    painter_.fillRect(area.toRect(), toQt(color));
  else
    painter_.fillRect(area, toQt(color));
}

void QtCanvas::fill(const Path& path, Color color) {
  const QPainterPath shape = map(path);
  // The box of the control points always encloses the curve and is cheaper to get than its exact
  // bounds.
  if (prepare(shape.controlPointRect())) painter_.fillPath(shape, toQt(color));
}

void QtCanvas::gradient(Rect r, Color below, Color above) {
  const QRectF area = snapped(map(r));
  if (r.empty() || !prepare(area)) return;
  QLinearGradient colors(area.bottomLeft(), area.topLeft());
  colors.setColorAt(0, toQt(below));
  colors.setColorAt(1, toQt(above));
  painter_.fillRect(area, colors);
}

void QtCanvas::frame(Rect r, Color color) {
  if (r.w <= 2 || r.h <= 2) return fill(r, color);
  fill(Rect{r.x, r.y, r.w, 1}, color);
  fill(Rect{r.x, r.maxY() - 1, r.w, 1}, color);
  // The sides leave out the corners, or a translucent colour would be laid there twice: 10 by 10
  // takes 10 + 10 + 8 + 8 = 36 units.
  fill(Rect{r.x, r.y + 1, 1, r.h - 2}, color);
  fill(Rect{r.maxX() - 1, r.y + 1, 1, r.h - 2}, color);
}

void QtCanvas::stroke(const Path& path, Color color, double width, bool roundCaps) {
  const QPainterPath shape = map(path);
  const double reach = width * 2;  // a pointed corner stands out
  if (!prepare(shape.controlPointRect().adjusted(-reach, -reach, reach, reach))) return;
  QPen pen(toQt(color), width, Qt::SolidLine, roundCaps ? Qt::RoundCap : Qt::FlatCap,
           roundCaps ? Qt::RoundJoin : Qt::MiterJoin);
  painter_.strokePath(shape, pen);
}

void QtCanvas::text(std::string_view text, Point at, const FontAttrs& attrs) {
  if (text.empty()) return;
  const QtFont& font = qtFont(attrs);
  const ShapedText& shaped = font.shaped(text);
  const double height = font.ascent + font.descent;
  // at is the lower left of the line, while the glyph runs are placed from its top.
  const QPointF corner = map(Point{at.x, at.y + height});
  // Starting on a whole pixel keeps the glyphs sharp.
  const QPointF onPixels(std::round(corner.x() * scale_) / scale_, std::round(corner.y() * scale_) / scale_);
  // Glyphs may reach a little beyond their measured width, hence the margin.
  if (!prepare({onPixels.x() - 2, onPixels.y() - 1, shaped.width + 4, height + 2})) return;
  painter_.setPen(toQt(attrs.color));
  for (const QGlyphRun& run : shaped.runs) painter_.drawGlyphRun(onPixels, run);
}

void QtCanvas::image(const Image& picture, Rect to, Rect from, double opacity) {
  const QImage& image = as<const QtImage>(picture).image;
  const QRectF area = snapped(map(to));
  if (to.empty() || from.empty() || !prepare(area)) return;
  const double ratio = image.devicePixelRatio();
  // from is in points from the picture's bottom, Qt wants pixels from its top: at 40 pixels high
  // and ratio 2, y 0 and height 5 start at 40 - 10 = 30.
  const QRectF part(from.x * ratio, image.height() - (from.y + from.h) * ratio, from.w * ratio, from.h * ratio);
  painter_.setOpacity(opacity);
  painter_.drawImage(area, image, part);
  // The other methods count on full opacity.
  painter_.setOpacity(1);
}

}  // namespace ui
