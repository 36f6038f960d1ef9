#pragma once
#include <algorithm>
#include <cmath>

// A place in a waveform is counted in three ways. Each has its type, so that none is taken for another.
namespace wave {

struct Pixel {  // of the view
  double x = 0;
};
struct Zoomed {  // of the part that is shown
  double percent = 0;
};
struct Full {  // of the whole buffer: what parameters and slice lists hold
  float percent = 0;
};

inline float heldPercent(double percent) { return percent > 0 ? float(std::min(percent, 100.0)) : 0; }

// The part of a buffer that is shown, in percent of it.
struct ZoomRange {
  float start = 0, end = 100;
  bool operator==(const ZoomRange&) const = default;

  // The two ends are set one after the other, and by anyone: this is in order, inside the buffer, and never empty.
  static ZoomRange held(float a, float b) {
    constexpr float kNarrowest = 1e-4f;
    const float start = std::min({heldPercent(a), heldPercent(b), 100 - kNarrowest});
    return {start, std::max({heldPercent(a), heldPercent(b), start + kNarrowest})};
  }

  Zoomed zoomedOf(Full at) const { return {(at.percent - start) * 100.0 / (end - start)}; }
  Full fullOf(Zoomed at) const { return {heldPercent(start + (end - start) * at.percent / 100)}; }

  // After a drag by so many points: 100 upwards leave the middle percent, 100 downwards show everything.
  ZoomRange dragged(double up) const {
    const float share = float(std::min(std::abs(up), 100.0) / 100);
    if (up >= 0) {
      const float in = std::max((end - start) / 2 - 0.5f, 0.f) * share;
      return {start + in, end - in};
    }
    const float out = std::max(100 - end, start) * share;
    return {std::max(start - out, 0.f), std::min(end + out, 100.f)};
  }
};

// Where a range lies in its view.
struct Axis {
  double left = 0, width = 1;
  ZoomRange range;

  double right() const { return left + width; }
  Zoomed zoomedOf(Pixel at) const { return {width > 0 ? (at.x - left) * 100 / width : 0}; }
  Full fullOf(Pixel at) const { return range.fullOf(zoomedOf(at)); }
  Pixel pixelOf(Full at) const { return {left + range.zoomedOf(at).percent * width / 100}; }
};

// Something that was taken with the mouse. It does not jump to the pointer, and can follow it slowly.
struct Grip {
  double pointer = 0;
  Pixel item;

  Pixel follow(double pointerNow, bool slowly, double lowest, double highest) {
    item.x = std::max(std::min(item.x + (pointerNow - pointer) * (slowly ? 0.1 : 1), highest), lowest);
    pointer = pointerNow;
    return item;
  }
};

// The nearest multiple of the step, if there is a step.
inline float quantized(float percent, float step) {
  return heldPercent(step > 0 ? std::floor(percent / step + 0.5f) * step : percent);
}

}  // namespace wave
