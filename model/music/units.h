#pragma once
#include <cmath>

// Conversions that every module and node shares. Single precision where stored projects depend on the last bit.
namespace music {

// What holds until a clock, a device or the user says otherwise.
inline constexpr int kDefaultTempo = 120, kDefaultBeatsPerBar = 4;
inline constexpr int kDefaultSampleRate = 44100, kDefaultBlockFrames = 512;
inline constexpr int kDefaultControlRate = 8;  // audio frames in a control frame

// The upper bound wins when the bounds cross, and NaN becomes the lower bound: std::clamp promises neither.
inline float limitValue(float value, float low, float high) {
  const float raised = value > low ? value : low;
  return raised < high ? raised : high;
}

// A calculator may put anything on a cable. What is no number must not reach a state or the speakers.
inline float finiteOrZero(float value) { return std::isfinite(value) ? value : 0; }
inline int limitIntValue(int value, int low, int high) { return value > high ? high : value < low ? low : value; }

inline float roundToFloat(float value) { return std::round(value); }

// Truncates, and keeps what a damaged file may hold (infinite, NaN) within numbers that can still be added up.
inline int toWhole(double value) {
  constexpr double kBound = 1 << 30;
  return static_cast<int>(value > -kBound ? (value < kBound ? value : kBound) : -kBound);
}

// The two constants are one unit in the last place off 1/12 and -4.75; oscillators are tuned by them.
inline float noteNumToFreq(float note) { return 440.f * std::exp2(note * 0.083333328f - 4.7499995f); }
inline float noteNumToFreqHQ(float note) { return 440.f * std::exp2(note * 0.083333336f - 4.75f); }
inline float freqToNoteNum(float frequency) { return 12.f * std::log2(frequency * 0.0022727272f) + 57.f; }

inline float bpmToSecPerBeat(float tempo) { return 60.f / tempo; }
inline float degreesToRadians(float angle) { return angle * 0.017453292f; }
inline float radiansToDegrees(float angle) { return angle * 57.295776f; }

}  // namespace music
