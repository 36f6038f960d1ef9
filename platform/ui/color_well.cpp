/*
 * Shows a colour and lets the shared panel change it. The panel's callback holds the well only
 * weakly, so reports after its end are dropped.
 */
#include "platform/ui/color_well.h"

#include <utility>

#include "platform/ui/theme.h"

namespace ui {

ColorWell::~ColorWell() {
  if (open_) closeColorPanel();
}

void ColorWell::setColor(Color color) {
  color_ = color;
  setNeedsDisplay();
}

void ColorWell::drawRect(Canvas& canvas, Rect) {
  theme::drawFace(canvas, bounds(), theme::kFace);
  canvas.fill(bounds().inset(4), enabled() ? color_ : theme::kPanel);
  drawFocusRing(canvas, bounds());
}

void ColorWell::mouseDown(const Event&) {
  if (!enabled()) return;
  open_ = true;
  openColorPanel(color_, [well = std::weak_ptr<ColorWell>(ref<ColorWell>())](Color color) {
    const Ref<ColorWell> self = well.lock();
    // An unchanged colour sends no action.
    if (!self || color == self->color_) return;
    // Stored first, so that the action reads the new colour.
    self->setColor(color);
    self->sendAction();
  });
}

}  // namespace ui
