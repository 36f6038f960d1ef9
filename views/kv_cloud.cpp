#include "views/kv_cloud.h"

#include <cmath>
#include <random>

#include "views/palette.h"

using ui::Rect;

KVCloud::KVCloud(Rect frame) : KVGriddedView(frame) { _bgColor = paletteColor("k4NavBg"); }

void KVCloud::drawRect(ui::Canvas& canvas, Rect) {
  drawGround(canvas);
  if (!_mainColor) return;
  std::minstd_rand random(7);  // always the same cloud
  const auto next = [&] { return random() / double(std::minstd_rand::max()); };
  for (int note = 0; note < 48; ++note) {
    const double along = next(), spread = std::sin(along * 3.14159) * 0.5,
                 height = 0.5 + (next() + next() - 1) * spread;
    const double length = 3 + 6 * next();
    canvas.fill(Rect{std::floor(xOfShare(along * 0.94)), std::floor(yOfShare(height * 0.96)), std::floor(length), 2},
                _mainColor->withAlpha(0.35 + 0.65 * next()));
  }
}
