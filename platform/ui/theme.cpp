/*
 * Offers drawing helpers that controls share: text cut to a width, a bordered face and a small
 * arrow.
 */
#include "platform/ui/theme.h"

#include "platform/utf8.h"

namespace ui::theme {

// Drops at least one byte each round and measures with the ellipsis. If nothing fits, a lone
// ellipsis remains, even when that is too wide.
std::string shortened(std::string_view text, double width, const FontAttrs& attrs) {
  std::string shown(text);
  while (!text.empty() && textSize(shown, attrs).w > width) {
    text = platform::startThatFits(text, text.size() - 1);
    shown = std::string(text) + "…";
  }
  return shown;
}

void drawFace(Canvas& canvas, Rect r, Color fill) {
  // The edge is what the smaller face leaves uncovered.
  canvas.fill(Path::roundRect(r, kRadius), kEdge);
  canvas.fill(Path::roundRect(r.inset(1), kRadius - 1), fill);
}

void drawArrow(Canvas& canvas, Point c, bool down, Color color) {
  Path arrow;
  arrow.moveTo(down ? Point{c.x - 4, c.y + 2} : Point{c.x - 2, c.y + 4});
  arrow.lineTo(down ? Point{c.x + 4, c.y + 2} : Point{c.x + 3, c.y});
  arrow.lineTo(down ? Point{c.x, c.y - 3} : Point{c.x - 2, c.y - 4});
  arrow.close();
  canvas.fill(arrow, color);
}

}  // namespace ui::theme
