#pragma once
#include <array>
#include <span>

// How a chord is laid out on the keys, and how well it suits a scale. Pitches in semitones.
namespace music {

inline constexpr int kMaxChordSize = 7, kMaxInversion = 6, kMaxSpacing = 16, kMaxOctaveOffset = 4, kNumDegrees = 7;
inline constexpr float kNoChordNote = -99999;
using ChordNotes = std::array<float, kMaxChordSize>;  // those past its size are kNoChordNote

struct Voicing {
  int size = 0;
  int inversion = 0;  // so many notes go from the bottom to the top; below 0 the other way
  int spacing = 0;    // octaves that the upper notes share out, the highest first
  int octave = 0;
  int root = 0;
};
ChordNotes voiceChord(ChordNotes, Voicing);  // it limits what is out of range

// How many of the chord's notes lie outside the scale when it is built on a degree, 1 to 7.
int scaleScoreForChord(std::span<const int> intervals, int degree, int scaleType);

}  // namespace music
