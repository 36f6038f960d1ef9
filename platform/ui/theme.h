#pragma once
#include <cmath>
#include <string>

#include "platform/ui/canvas.h"

// How the plain controls look: quiet greys on a dark panel, one accent for what is on or has the keyboard.
namespace ui::theme {

inline const Color kPanel = Color::white(0.22), kField = Color::white(0.13), kFace = Color::white(0.34);
inline const Color kFaceDown = Color::white(0.26), kEdge = Color::white(0.08), kText = Color::white(0.92);
inline const Color kFaint = Color::white(0.55), kAccent{0.30f, 0.58f, 0.95f}, kSelection{0.20f, 0.42f, 0.72f};
inline constexpr double kRadius = 3;

inline FontAttrs font(Color color = kText, double size = 12) { return {"Liberation Sans", size, color}; }

// The text's lower left corner when it is centred in `height` above `y`.
inline double centredY(double y, double height, const FontAttrs& attrs) {
  return y + std::round((height - textSize("X", attrs).h) / 2);
}
std::string shortened(std::string_view, double width, const FontAttrs&);  // "A long na…" when it doesn't fit

void drawFace(Canvas&, Rect, Color fill);
void drawArrow(Canvas&, Point centre, bool down, Color);  // down, else right

}  // namespace ui::theme
