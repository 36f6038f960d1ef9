#include "model/modules/audio/oscillator/wave_cut.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "model/music/units.h"

namespace music {

double findNearestZeroCrossing(std::span<const float> samples, double position) {
  const auto last = long(samples.size()) - 1;
  const auto crossingAfter = [&](long frame) -> std::optional<double> {
    if (frame < 0 || frame >= last) return {};
    const double a = samples[size_t(frame)], b = samples[size_t(frame) + 1];
    if (!(a * b <= 0)) return {};
    return double(frame) + (a == 0 ? 0 : a / (a - b));
  };
  for (long up = std::max(long(position) - 1, 0L), down = std::min(long(position) + 1, last);;) {
    if (const auto crossing = crossingAfter(up++)) return *crossing;
    if (const auto crossing = crossingAfter(--down)) return *crossing;
    if (down <= 0 || up >= last) return position;
  }
}

std::vector<float> cutCycle(std::span<const float> samples, float startPercent, float endPercent, size_t size) {
  if (samples.empty()) return {};
  const auto length = double(samples.size());
  const auto crossingNear = [&](float percent) {
    const double place = limitValue(percent, 0, 100) * length / 100, crossing = findNearestZeroCrossing(samples, place);
    return std::isfinite(crossing) ? crossing : place;
  };
  const double start = crossingNear(startPercent), step = (crossingNear(endPercent) - start) / double(size);
  std::vector<float> cycle(size);
  for (size_t i = 0; i < size; ++i) {
    const double place = std::max(start + step * double(i), 0.0);
    const float here = samples[size_t(place) % samples.size()], next = samples[(size_t(place) + 1) % samples.size()];
    cycle[i] = here + (next - here) * float(place - std::floor(place));
  }
  return cycle;
}

}  // namespace music
