#pragma once
#include <algorithm>

#include "platform/ui/geometry.h"

// The sizes that an editor may have on a screen.
struct EditorSizes {
  static constexpr ui::Size kLeast{989, 581};
  static constexpr double kStep = 150;

  ui::Size screen;
  ui::Size margin;  // that steps leave free, for the host's frame

  // Each way by -1, 0 or 1 step. A step up never makes it smaller.
  ui::Size stepped(ui::Size size, int wider, int taller) const {
    const auto step = [](double length, int steps, double least, double most) {
      return std::clamp(length + steps * kStep, least, std::max({most, length, least}));
    };
    return {step(size.w, wider, kLeast.w, screen.w - margin.w), step(size.h, taller, kLeast.h, screen.h - margin.h)};
  }
  ui::Size limited(ui::Size size) const {
    return {std::max(std::min(size.w, screen.w), kLeast.w), std::max(std::min(size.h, screen.h), kLeast.h)};
  }
  // Some hosts keep their window a little larger than ours, whatever that is: the two would grow for ever.
  ui::Size following(ui::Size size, ui::Size host) const {
    constexpr double kWidestRim = 12;
    const auto follow = [](double own, double outer) {
      return outer >= own && outer <= own + kWidestRim ? own : outer;
    };
    return limited({follow(size.w, host.w), follow(size.h, host.h)});
  }
  bool fits(ui::Size size) const { return size.w <= screen.w && size.h <= screen.h; }
};
