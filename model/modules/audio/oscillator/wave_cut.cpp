/*
 * Cuts single cycles out of recorded sound and stretches each to a wanted number of samples.
 * cutCycle takes the places from the caller and moves them to zero crossings, so that the cycle
 * joins up with itself. cutCycleOfEachNote finds them alone, with a NoteScanner that only ever
 * moves forward through the recording. Both end in resampleCycle. Places are fractional frame
 * numbers throughout.
 */
#include "model/modules/audio/oscillator/wave_cut.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "model/music/units.h"

namespace music {

namespace {

// Reads along straight lines between frames, with the end left out: from 10 to 14 in 8 samples the
// step is 0.5, and the last place is 13.5. An index past the last frame wraps round to the first.
// The samples must not be empty.
std::vector<float> resampleCycle(std::span<const float> samples, double start, double end, size_t size) {
  const double step = (end - start) / double(size);
  std::vector<float> cycle(size);
  for (size_t i = 0; i < size; ++i) {
    const double place = std::max(start + step * double(i), 0.0);
    const float here = samples[size_t(place) % samples.size()], next = samples[(size_t(place) + 1) % samples.size()];
    cycle[i] = here + (next - here) * float(place - std::floor(place));
  }
  return cycle;
}

// Walks through a recording of single notes. What is quieter than -60 dB, or no number, counts as silence.
class NoteScanner {
 public:
  explicit NoteScanner(std::span<const float> samples) : samples_(samples) {}

  std::optional<double> nextUpwardCrossing() {
    // With -0.2 in frame 4 and 0.6 in frame 5 the result is 4 + 0.2 / 0.8 = 4.25. The frame moves
    // on before the return, so the next call can't find the same crossing again.
    for (; frame_ < samples_.size(); ++frame_)
      if (const double before = at(frame_ - 1), now = at(frame_); before < 0 && now >= 0)
        return double(frame_++ - 1) + before / (before - now);
    return {};
  }
  void skipToSilence() {
    constexpr int kSilentFrames = 11;  // not necessarily in a row
    // Counts neighbouring pairs that are both silent, and stops at the eleventh or at the end of
    // the recording.
    for (int silent = 0; frame_ < samples_.size() && silent < kSilentFrames; ++frame_)
      silent += at(frame_ - 1) == 0 && at(frame_) == 0;
  }

 private:
  float at(size_t frame) const {
    constexpr float kQuietest = 0.001f;
    const float sample = samples_[frame];
    return std::isfinite(sample) && std::abs(sample) >= kQuietest ? sample : 0;
  }

  std::span<const float> samples_;
  size_t frame_ = 1;
};

}  // namespace

double findNearestZeroCrossing(std::span<const float> samples, double position) {
  const auto last = long(samples.size()) - 1;
  const auto crossingAfter = [&](long frame) -> std::optional<double> {
    if (frame < 0 || frame >= last) return {};
    const double a = samples[size_t(frame)], b = samples[size_t(frame) + 1];
    // Written as a negation so that a product that is no number is turned down too.
    if (!(a * b <= 0)) return {};
    // A frame that is 0 is itself the crossing; this also avoids 0 / 0 when its neighbour is 0 as
    // well.
    return double(frame) + (a == 0 ? 0 : a / (a - b));
  };
  // From 10.4, the upward search starts with frames 9 and 10, the downward one with 10 and 11.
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
    // With 1000 samples, 100 percent is place 1000, one past the last frame. If the last two
    // frames don't cross, that place stands.
    const double place = limitValue(percent, 0, 100) * length / 100, crossing = findNearestZeroCrossing(samples, place);
    // Infinite samples can make the crossing no number; then the plain place is used.
    return std::isfinite(crossing) ? crossing : place;
  };
  return resampleCycle(samples, crossingNear(startPercent), crossingNear(endPercent), size);
}

std::vector<std::vector<float>> cutCycleOfEachNote(std::span<const float> samples, double sampleRate, size_t mostNotes,
                                                   size_t size) {
  constexpr double kLowestHertz = 8, kToleranceHertz = 0.1;
  constexpr int kCrossingsOfAttack = 5;
  std::vector<std::vector<float>> cycles;
  NoteScanner scanner(samples);
  for (double hertz = kLowestHertz; cycles.size() < mostNotes; hertz *= 2) {
    std::optional<double> start, end;
    // The first four crossings are passed over and the fifth starts the cycle, away from the
    // note's attack.
    for (int crossing = 0; crossing < kCrossingsOfAttack; ++crossing) start = scanner.nextUpwardCrossing();
    // Overtones cross inside the cycle too.
    do end = scanner.nextUpwardCrossing();
    while (end && sampleRate / (*end - *start) > hertz + kToleranceHertz);
    if (!end) break;
    cycles.push_back(resampleCycle(samples, *start, *end, size));
    scanner.skipToSilence();
  }
  return cycles;
}

}  // namespace music
