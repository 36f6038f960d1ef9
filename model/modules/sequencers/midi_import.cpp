#include "model/modules/sequencers/midi_import.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace sequencer {
namespace {

constexpr struct {
  unsigned clockDiv;
  float beats;
} kCandidates[] = {{music::kQuarterBeatDiv, 0.25f}, {music::kEighthBeatDiv, 0.125f}};
constexpr struct {
  float steps;
  int stepLen;
} kStepLengths[] = {{1, 12}, {0.75f, 11}, {0.5f, 9}, {0.25f, 6}, {0.125f, 2}, {0.0625f, 1}};
constexpr float kRounding = 1e-5f;      // beats; the same gap measured in steps of two lengths differs by less
constexpr double kBar = 4;              // beats
constexpr float kShortestGate = 0.01f;  // a gate of 0 would silence the step
constexpr double kTogether = 0.01;      // beats; notes of one chord
constexpr double kSameStep = 0.7;       // a note sooner than this part of a step belongs to the step before it

float stepsFor(int stepLen) {
  for (auto& row : kStepLengths)
    if (row.stepLen == stepLen) return row.steps;
  return 1;
}

}  // namespace

int ClockDivOption::compareTo(const ClockDivOption& other) const {
  if (notesBelow != other.notesBelow) return notesBelow < other.notesBelow ? -1 : 1;
  const float difference = deviation - other.deviation;
  return difference < -kRounding ? -1 : difference > kRounding ? 1 : 0;
}

ClockDivOption rateClockDiv(std::span<const FileNote> notes, unsigned clockDiv, float beatsPerStep) {
  ClockDivOption option{clockDiv};
  float sum = 0;
  unsigned above = 0;
  for (size_t i = 1; i < notes.size(); ++i) {
    float gap = float(notes[i].beat) - float(notes[i - 1].beat);
    if (gap <= beatsPerStep * double(0.9f)) {
      ++option.notesBelow;
    } else {
      ++above;
      sum += std::fabs(gap - std::round(gap / beatsPerStep) * beatsPerStep);
    }
  }
  option.deviation = above ? sum / float(above) : std::nanf("");
  return option;
}

ClockDivOption findNominalClockDiv(std::span<const FileNote> notes) {
  ClockDivOption best = rateClockDiv(notes, kCandidates[0].clockDiv, kCandidates[0].beats);
  ClockDivOption other = rateClockDiv(notes, kCandidates[1].clockDiv, kCandidates[1].beats);
  return other.compareTo(best) < 0 ? other : best;
}

float splitStepTime(float beats, float beatsPerStep, int& stepLen) {
  float steps = beats / beatsPerStep;
  for (auto& row : kStepLengths) {
    if (steps >= row.steps) {
      stepLen = row.stepLen;
      return (steps - row.steps) * beatsPerStep;
    }
  }
  return beats;
}

void importSteps(std::span<const FileNote> notes, double lastBeat, double grooveRange, ImportedSteps& out) {
  out = {};
  out.notes.reserve(notes.size());
  if (notes.empty()) return;
  const ClockDivOption option = findNominalClockDiv(notes);
  out.clockDiv = option.clockDiv;
  const float beatsPerStep = option.clockDiv == kCandidates[0].clockDiv ? kCandidates[0].beats : kCandidates[1].beats;
  const float grid = option.notesBelow ? beatsPerStep / 4 : beatsPerStep;

  // Appends the steps that fill a time, rests all of them.
  auto fill = [&](double beats) {
    float rest = float(std::min(beats, double(ImportedSteps::kMaxSteps) * beatsPerStep));
    while (rest >= grid && out.numSteps < ImportedSteps::kMaxSteps) {
      ImportedSteps::Step& step = out.steps[size_t(out.numSteps++)] = {};
      const float time = std::exchange(rest, splitStepTime(rest, beatsPerStep, step.stepLen));
      if (rest == time) out.misfit = time;
    }
    if (rest > kRounding) out.remainder = rest;
  };

  double margin = std::floor(std::max(notes[0].beat, 0.0) / grid) * grid;
  if (margin >= ImportedSteps::kMaxSteps * double(beatsPerStep)) margin = std::fmod(margin, kBar);
  fill(margin);

  double start = notes[0].beat;  // of the open step, on the grid that the first note sets
  double groove = 0;
  for (size_t first = 0; first < notes.size() && out.numSteps < ImportedSteps::kMaxSteps;) {
    double end = notes[first].end;
    size_t next = first;
    for (; next < notes.size() && (next == first || notes[next].beat - start < grid * kSameStep); ++next) {
      end = std::max(end, notes[next].end);
      out.notes.push_back({out.numSteps, notes[next].number, notes[next].velocity});
      if (const double late = notes[next].beat - notes[first].beat; late >= kTogether)
        out.invalidStepTime = float(late);
    }

    const bool last = next == notes.size();
    const double stop = last ? std::ceil(std::max(lastBeat, notes[next - 1].beat)) : notes[next].beat;
    const double onGrid = std::max(std::round((stop - start) / grid), 1.0) * grid;
    double nextGroove = last ? 0 : (onGrid - (stop - start)) / (grooveRange * beatsPerStep);
    nextGroove = std::clamp(nextGroove, -1.0, 1.0);

    const int index = out.numSteps;
    fill(onGrid);
    ImportedSteps::Step& step = out.steps[size_t(index)];
    step.groove = float(groove);
    // As long as the step will play: its groove and that of its neighbour move its ends.
    const double shift = (groove - (out.numSteps == index + 1 ? nextGroove : 0)) * grooveRange;
    const double length = stepsFor(step.stepLen) * double(beatsPerStep) * (1 + shift);
    const bool held = !last && end >= stop;
    step.gate = held ? 1 : std::clamp(float((end - notes[first].beat) / length), kShortestGate, 1.0f);

    start += onGrid;
    groove = nextGroove;
    first = next;
  }
}

}  // namespace sequencer
