#pragma once
#include <cmath>

namespace music {

// A transposition as its panel shows it. All three have the sign of the whole.
struct ZoneTuning {
  int octave, interval;
  float cents;

  static ZoneTuning of(float semitones) {
    const float whole = std::trunc(semitones);
    return {int(whole) / 12, int(whole) % 12, (semitones - whole) * 100};
  }
  float semitones() const { return 12 * float(octave) + float(interval) + 0.01f * cents; }
};

inline float speedForSemitones(float semitones) { return std::exp2(semitones / 12); }
inline float semitonesForSpeed(float speed) { return 12 * std::log2(speed); }

}  // namespace music
