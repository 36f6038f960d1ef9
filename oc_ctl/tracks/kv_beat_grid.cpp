/*
 * Lays beats out as pixels in a view whose width follows the zoom, and paints ground and vertical
 * lines for its subclasses. They call for the ground first, since its fill covers what is there,
 * and then for the grid.
 */
#include "oc_ctl/tracks/kv_beat_grid.h"

#include <cmath>

void KVBeatGrid::setPixelsPerBeat(double pixels) {
  scale_.pixelsPerBeat = pixels;
  setFrameSize({scale_.width(), frame().h});
}

void KVBeatGrid::drawGround(ui::Canvas& canvas, ui::Rect dirty) {
  if (_bgColor) canvas.fill(dirty, *_bgColor);
  if (_borderColor) canvas.fill(ui::Rect{dirty.x, bounds().h - 1, dirty.w, 1}, *_borderColor);
  if (_bg2Color) canvas.fill(ui::Rect{dirty.x, 0, dirty.w, 1}, *_bg2Color);
}

void KVBeatGrid::drawGrid(ui::Canvas& canvas, ui::Rect dirty, bool withBarNumbers) {
  constexpr double kNumberWidth = 30;  // one that begins left of what is dirty can reach into it
  const auto forEachLine = [&](int beatsPerDiv, double from, auto draw) {
    // Rounds up to a multiple of the division, so that lines keep to their beats wherever drawing
    // starts: beat 5 at 4 beats per division gives 8.
    const int first = (scale_.nearestBeatAfter(from) + beatsPerDiv - 1) / beatsPerDiv * beatsPerDiv;
    for (int beat = first; std::floor(scale_.xOf(beat)) < dirty.maxX(); beat += beatsPerDiv)
      draw(beat, std::floor(scale_.xOf(beat)));
  };
  const double height = withBarNumbers ? std::trunc(bounds().h / 2) : bounds().h - 2;
  // From fine to coarse: where divisions share a beat, the coarser colour is painted last and
  // stays.
  const std::pair<int, Color> lines[] = {{scale_.beatsPerMinorDiv(), _altColor},
                                         {scale_.beatsPerMajorDiv(), _detail1Color},
                                         {timeline::Scale::kBeatsPerSuperDiv, _detail2Color}};
  for (const auto& line : lines)
    if (line.second)
      forEachLine(line.first, dirty.x, [&](int, double x) { canvas.fill(ui::Rect{x, 1, 1, height}, *line.second); });
  if (!withBarNumbers) return;
  forEachLine(scale_.beatsPerMajorDiv(), dirty.x - kNumberWidth, [&](int beat, double x) {
    drawString(canvas, std::to_string(beat / timeline::kBeatsPerBar + 1), {x + 2, 15});
  });
}
