/*
 * Inverts a chord first and only then adds octaves, spacing and root, so that inversions work on
 * the chord before it is spread, and rates a chord by how many of its notes a scale would move.
 */
#include "model/modules/sequencers/chord/chord_voicing.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

#include "model/music/scale.h"
#include "model/music/units.h"
#include "platform/midi_bytes.h"

namespace music {
namespace {

// The first note leaves, and comes in at the other end as the first one that an octave carries past that end.
template <class Notes>
void invertOnce(Notes&& notes, float octave) {
  const float end = notes.back();
  // In 0, 4, 7, 14 the 0 would come back as 12, below the top, so 4 is the first to pass it and
  // gives 16: 4, 7, 14, 16.
  const auto passes = std::ranges::find_if(notes, [&](float note) { return (note + octave - end) * octave > 0; });
  if (passes != notes.end()) notes.front() = *passes + octave;
  std::ranges::rotate(notes, notes.begin() + 1);
}

}  // namespace

ChordNotes voiceChord(ChordNotes chord, Voicing voicing) {
  const int size = limitIntValue(voicing.size, 0, kMaxChordSize);
  std::fill(chord.begin() + size, chord.end(), kNoChordNote);
  if (size == 0) return chord;

  const std::span notes(chord.data(), size_t(size));
  const int inversion = limitIntValue(voicing.inversion, -kMaxInversion, kMaxInversion);
  for (int i = 0; i < std::abs(inversion); ++i)
    inversion > 0 ? invertOnce(notes, 12) : invertOnce(notes | std::views::reverse, -12);

  const int spacing = limitIntValue(voicing.spacing, 0, kMaxSpacing);
  const int octave = limitIntValue(voicing.octave, -kMaxOctaveOffset, kMaxOctaveOffset);
  for (int i = 0; i < size; ++i) {
    // Whole division favours the top: 4 notes with spacing 2 rise by 0, 0, 1 and 1 octaves. The
    // first note is set apart, which also keeps a single note from dividing by 0.
    const int spread = i == 0 ? 0 : (spacing + i - 1) / (size - 1);
    notes[i] += float(12 * (octave + spread) + voicing.root);
  }
  return chord;
}

int scaleScoreForChord(std::span<const int> intervals, int degree, int scaleType) {
  constexpr int kRoot = midi::kMiddleC;
  return int(std::ranges::count_if(intervals, [&](int interval) {
    const float pitch = float(kRoot + semitoneForScaleDegree(degree, scaleType) + interval);
    return quantizePitch(pitch, scaleType, kRoot) != pitch;
  }));
}

}  // namespace music
