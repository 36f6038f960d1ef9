#include "platform/ui/indicators.h"

#include "platform/ui/theme.h"

namespace ui {

void ProgressBar::setRange(double low, double high) {
  low_ = low;
  high_ = high;
  setNeedsDisplay();
}

void ProgressBar::setValue(double value) {
  if (value == value_) return;
  value_ = value;
  setNeedsDisplay();
}

void ProgressBar::drawRect(Canvas& canvas, Rect) {
  theme::drawFace(canvas, bounds(), theme::kField);
  const double share = high_ > low_ ? (value_ - low_) / (high_ - low_) : 0;
  Rect done = bounds().inset(2);
  done.w *= share > 0 ? std::min(share, 1.0) : 0;
  if (done.w > 0) canvas.fill(done, theme::kAccent);
}

void ImageView::setImage(Ref<Image> image) {
  image_ = std::move(image);
  setNeedsDisplay();
}

void ImageView::drawRect(Canvas& canvas, Rect) {
  if (!image_ || bounds().empty()) return;
  const Size size = image_->size();
  const double scale = std::min({1.0, bounds().w / size.w, bounds().h / size.h});
  const double w = size.w * scale, h = size.h * scale;
  canvas.image(*image_, Rect{std::round((bounds().w - w) / 2), std::round((bounds().h - h) / 2), w, h});
}

bool ImageView::setFileValue(std::string_view key, std::string_view value) {
  if (key != "image") return View::setFileValue(key, value);
  setImage(Image::load(std::string(value)));
  return true;
}

}  // namespace ui
