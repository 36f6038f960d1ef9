/*
 * Paints a small round light, centred in the view, from a single on/off state; lit, it gains a
 * halo and a highlight.
 */
#include "views/kv_led.h"

#include <algorithm>

using ui::Path;
using ui::Rect;

void KVLed::setIntValue(int value) {
  if (_on == (value != 0)) return;
  _on = value != 0;
  setNeedsDisplay();
}

void KVLed::drawRect(ui::Canvas& canvas, Rect) {
  const Rect area = bounds();
  // A view of 20 by 16 gives 12: the light is 10 wide after the inset, and the halo fills the 12.
  const double size = std::min({area.w, area.h, 12.0});
  const Rect light = Rect{area.midX() - size / 2, area.midY() - size / 2, size, size}.inset(1);
  const ui::Color color = _mainColor.value_or(ui::Color::white(1));
  if (_on) canvas.fill(Path::oval(light.inset(-1)), color.withAlpha(0.35));
  canvas.fill(Path::oval(light), _on ? color : color.blended(0.75, ui::Color::white(0)));
  canvas.stroke(Path::oval(light.inset(0.5)), ui::Color::white(0, 0.6), 1);
  if (_on)
    canvas.fill(Path::oval({light.x + light.w * 0.25, light.midY(), light.w * 0.35, light.h * 0.3}),
                ui::Color::white(1, 0.6));
}
