#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "model/modules/sequencers/step_length.h"
#include "model/runtime/base/memory_pool.h"

// How the notes of a MIDI file become the steps of a sequence. It runs on the render thread.
namespace sequencer {

struct FileNote {
  double beat = 0, end = 0;  // end: infinite for a note that never stops
  float number = 0, velocity = 0;
};

// How well a step length fits: notes that would share a step, and how far the others lie from whole steps.
struct ClockDivOption {
  unsigned clockDiv = 0, notesBelow = 0;
  float deviation = 0;  // beats; not a number when no gap is longer than a step

  int compareTo(const ClockDivOption& other) const;  // -1: this one fits better
};

ClockDivOption rateClockDiv(std::span<const FileNote> notes, unsigned clockDiv, float beatsPerStep);
ClockDivOption findNominalClockDiv(
    std::span<const FileNote> notes);  // sixteenths, or thirty-seconds where they fit better

// The longest step length that fits into a time; answers what remains of it. `stepLen` stays when none fits.
float splitStepTime(float beats, float beatsPerStep, int& stepLen);

struct ImportedSteps {
  static constexpr int kMaxSteps = 128;
  struct Step {
    int stepLen = music::kWholeStepByTable;
    float gate = 0, groove = 0;
  };
  struct Note {
    int step = 0;
    float number = 0, velocity = 0;
  };

  unsigned clockDiv = music::kQuarterBeatDiv;
  int numSteps = 0;  // no notes: no steps, and nothing should change
  std::array<Step, kMaxSteps> steps;
  std::vector<Note, quarlo_base::PoolAllocator<Note>> notes;

  // In beats, the last of each kind: a note too soon for a step of its own, what was left over of the time between two
  // notes, and a time that is too short for any step.
  std::optional<float> invalidStepTime, remainder, misfit;
};

// `notes` by beat. `grooveRange`: the share of a step by which a groove of 1 moves it.
void importSteps(std::span<const FileNote> notes, double lastBeat, double grooveRange, ImportedSteps& out);

}  // namespace sequencer
