#pragma once

// Scales by the numbers that sequencers store: 0 chromatic, 1 major, 2 minor ... 14 minor pentatonic.
namespace music {

inline constexpr int kNumScaleTypes = 15;

// The pitch moved into the scale. Pitches below the root, and scale type 0, stay as they are.
float quantizePitch(float pitch, int scaleType, int root);

// The degree (1 to 8, 0 for none) of an interval in semitones. The accidental is +1 when the interval lies a semitone
// below that degree, -1 when it lies one above.
int scaleDegreeForInterval(float interval, int* accidental, int scaleType);

// The same on the grid's keyboard, which is laid out in the major scale whatever the scale type.
int gridScaleDegreeForInterval(float interval, int* accidental, int scaleType);

int semitoneForScaleDegree(int degree, int scaleType);

}  // namespace music
