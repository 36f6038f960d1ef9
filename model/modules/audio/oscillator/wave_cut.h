#pragma once
#include <span>
#include <vector>

// Cutting cycles out of a recording.
namespace music {

// Between frames, where the line from one to the next meets 0. The search goes both ways, and gives up with the
// position itself when either side comes to its end: so a file of exactly one cycle is taken whole.
double findNearestZeroCrossing(std::span<const float> samples, double position);

// From the crossing nearest to one place to that nearest to another, both in percent, as `size` samples.
std::vector<float> cutCycle(std::span<const float> samples, float startPercent, float endPercent, size_t size);

// From a recording of one note for each octave, from 8 Hz upwards and with silence between them: a cycle of each note,
// as `size` samples.
std::vector<std::vector<float>> cutCycleOfEachNote(std::span<const float> samples, double sampleRate, size_t mostNotes,
                                                   size_t size);

}  // namespace music
