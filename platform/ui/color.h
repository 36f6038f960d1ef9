#pragma once

namespace ui {

struct Color {
  float r = 0, g = 0, b = 0, a = 1;
  bool operator==(const Color&) const = default;

  // All parts 0 to 1, the hue too. A grey keeps no hue: derive colours from the one you were given.
  static Color hsb(double hue, double saturation, double brightness, double alpha = 1);
  static Color white(double level, double alpha = 1) {
    return {float(level), float(level), float(level), float(alpha)};
  }

  double hue() const, saturation() const, brightness() const;
  Color withAlpha(double alpha) const { return {r, g, b, float(alpha)}; }
  Color blended(double share, Color other) const;  // share 0: this colour, 1: the other
};

}  // namespace ui
