/*
 * Draws a bar that fills by percentage or sweeps a block across, and a picture fitted into its
 * view. The setters store the new state and ask for a redraw, and drawRect works from that state.
 * The bar's timer, while there is one, moves the phase and makes drawRect show the sweep instead
 * of the value.
 */
#include "platform/ui/indicators.h"

#include <cmath>
#include <filesystem>

#include "platform/ui/file_value.h"
#include "platform/ui/theme.h"

namespace ui {

void ProgressBar::setValue(double value) {
  if (value == value_) return;
  value_ = value;
  setNeedsDisplay();
}

ProgressBar::~ProgressBar() = default;

void ProgressBar::setRunning(bool running) {
  constexpr double kFrame = 0.04, kSecondsAcross = 1.5;
  timer_ = running ? std::make_unique<Timer>(kFrame, true,
                                             [this] {
                                               // 0.04 of 1.5 seconds adds about 0.027 to the phase,
                                               // and fmod brings it back below 1.
                                               phase_ = std::fmod(phase_ + kFrame / kSecondsAcross, 1);
                                               setNeedsDisplay();
                                             })
                   : nullptr;
  setNeedsDisplay();
}

void ProgressBar::drawRect(Canvas& canvas, Rect) {
  theme::drawFace(canvas, bounds(), theme::kField);
  if (timer_) {
    const Rect all = bounds().inset(2);
    // The block is a quarter of the width and starts wholly outside: at width 100 its left end
    // goes from -25 at phase 0 towards 100, and the fill is cut to the field.
    const double from = all.x + (all.w + all.w / 4) * phase_ - all.w / 4, to = from + all.w / 4;
    return canvas.fill(Rect{std::max(from, all.x), all.y, std::min(to, all.maxX()) - std::max(from, all.x), all.h},
                       theme::kAccent);
  }
  Rect done = bounds().inset(2);
  done.w *= std::clamp(value_ / 100, 0.0, 1.0);
  if (done.w > 0) canvas.fill(done, theme::kAccent);
}

void ImageView::setImage(Ref<Image> image) {
  image_ = std::move(image);
  setNeedsDisplay();
}

void ImageView::drawRect(Canvas& canvas, Rect) {
  if (!image_ || bounds().empty()) return;
  const Size size = image_->size();
  // The 1.0 keeps small pictures at their own size; 200x100 in a 100x100 view is halved and stands
  // at 0,25.
  const double scale = std::min({1.0, bounds().w / size.w, bounds().h / size.h});
  const double w = size.w * scale, h = size.h * scale;
  canvas.image(*image_, Rect{std::round((bounds().w - w) / 2), std::round((bounds().h - h) / 2), w, h});
}

bool ImageView::setFileValue(std::string_view key, std::string_view value) {
  if (key != "image") return View::setFileValue(key, value);
  if (!std::filesystem::exists(value)) throw BadFileValue{"a picture"};
  setImage(Image::load(std::string(value)));
  return true;
}

}  // namespace ui
