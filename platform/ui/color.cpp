/*
 * Converts between RGB and hue, saturation and brightness, and mixes colours part by part, alpha
 * included.
 */
#include "platform/ui/color.h"

#include <algorithm>
#include <cmath>

namespace ui {

Color Color::hsb(double hue, double saturation, double brightness, double alpha) {
  // The hue wraps round: 1.25 and -0.75 both count as 0.25, which is 1.5 sixths.
  const double h = (hue - std::floor(hue)) * 6;
  auto part = [&](double shift) {
    const double k = std::fmod(shift + h, 6.0);
    // Hue 1/3 at full saturation and brightness: h is 2, k is 1 for red, 5 for green and 3 for
    // blue, which gives 0, 1, 0.
    return float(brightness * (1 - saturation * std::clamp(std::min(k, 4 - k), 0.0, 1.0)));
  };
  return {part(5), part(3), part(1), float(alpha)};
}

double Color::hue() const {
  const double high = std::max({r, g, b}), span = high - std::min({r, g, b});
  if (span <= 0) return 0;
  const double h = high == r ? (g - b) / span : high == g ? 2 + (b - r) / span : 4 + (r - g) / span;
  // Reds with more blue than green come out negative: 1, 0, 0.5 gives -0.5, and so 11/12.
  return h < 0 ? h / 6 + 1 : h / 6;
}

double Color::saturation() const {
  const double high = std::max({r, g, b});
  return high > 0 ? (high - std::min({r, g, b})) / high : 0;
}

double Color::brightness() const { return std::max({r, g, b}); }

Color Color::blended(double share, Color other) const {
  auto mix = [&](float from, float to) { return float(from + (to - from) * share); };
  return {mix(r, other.r), mix(g, other.g), mix(b, other.b), mix(a, other.a)};
}

}  // namespace ui
