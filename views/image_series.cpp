/*
 * Draws a row or column of two caps with a centre between them. The length is cut to whole points
 * and the far cap is set back from that end, so the centre gets what remains. One horizontal
 * version stretches the centre; the other and the vertical ones tile it. A missing cap counts as
 * size zero, and the centre then reaches to the edge.
 */
#include "views/image_series.h"

#include <cmath>

using ui::Canvas;
using ui::Rect;
using ui::Size;

namespace {

Size sizeOf(const Picture& picture) { return picture ? picture->size() : Size{}; }

void draw(Canvas& canvas, const Picture& picture, Rect to, double opacity) {
  // An empty target is skipped, as when the caps use up the whole width.
  if (picture && !to.empty()) canvas.image(*picture, to, opacity);
}

}  // namespace

void drawImageSeriesHorizRect(Canvas& canvas, Rect area, const Picture& left, const Picture& center,
                              const Picture& right, double opacity) {
  const double width = std::trunc(area.w), leftWidth = sizeOf(left).w, rightWidth = sizeOf(right).w;
  draw(canvas, left, {area.x, area.y, leftWidth, sizeOf(left).h}, opacity);
  draw(canvas, center, {area.x + leftWidth, area.y, width - leftWidth - rightWidth, sizeOf(center).h}, opacity);
  draw(canvas, right, {area.x + width - rightWidth, area.y, rightWidth, sizeOf(right).h}, opacity);
}

void drawImageSeriesHorizRect(Canvas& canvas, Rect area, const Picture& left, const Picture& center,
                              const Picture& right, double yOffset, double height, double opacity) {
  const double end = area.x + std::trunc(area.w) - sizeOf(right).w, tile = sizeOf(center).w;
  draw(canvas, left, {area.x, yOffset, sizeOf(left).w, height}, opacity);
  // A tile of width 0 would keep the loop below from ending.
  if (center && tile > 0) {
    double x = area.x + sizeOf(left).w;
    // With a left cap of 10, an end at 40 and tiles of 8, whole tiles go to 10, 18 and 26, which
    // leaves 6 points from 34 on.
    for (; x + tile < end; x += tile) draw(canvas, center, {x, yOffset, tile, height}, opacity);
    // Source and target have the same width, so the last tile is cropped, not squeezed.
    if (end > x) canvas.image(*center, {x, yOffset, end - x, height}, {0, 0, end - x, center->size().h}, opacity);
  }
  draw(canvas, right, {end, yOffset, sizeOf(right).w, height}, opacity);
}

void drawImageSeriesVertRect(Canvas& canvas, Rect area, const Picture& bottom, const Picture& center,
                             const Picture& top, double xOffset, double width, double opacity) {
  const double end = area.y + std::trunc(area.h) - sizeOf(top).h, tile = sizeOf(center).h;
  draw(canvas, bottom, {xOffset, area.y, width, sizeOf(bottom).h}, opacity);
  if (center && tile > 0) {
    double y = area.y + sizeOf(bottom).h;
    for (; y + tile < end; y += tile) draw(canvas, center, {xOffset, y, width, tile}, opacity);
    if (end > y) canvas.image(*center, {xOffset, y, width, end - y}, {0, 0, center->size().w, end - y}, opacity);
  }
  draw(canvas, top, {xOffset, end, width, sizeOf(top).h}, opacity);
}

void drawImageSeriesVertRect(Canvas& canvas, Rect area, const Picture& bottom, const Picture& center,
                             const Picture& top, double opacity) {
  // The bottom picture sets the width for the whole column.
  drawImageSeriesVertRect(canvas, area, bottom, center, top, 0, sizeOf(bottom).w, opacity);
}
