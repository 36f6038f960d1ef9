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
constexpr float kStruckAgain = 0.9f;    // a longer one would tie the key to the next step
constexpr double kHeld = 1e9;           // beats: as long as the step, whatever that is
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
  std::array<double, ImportedSteps::kMaxSteps> lengths{};  // of the notes of each step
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
    out.steps[size_t(index)].groove = float(groove);
    lengths[size_t(index)] = !last && end >= stop ? kHeld : std::max(0.0, end - notes[first].beat);

    start += onGrid;
    groove = nextGroove;
    first = next;
  }

  // Between steps of unequal length a groove would change how long the sequence is.
  for (int i = out.numSteps - 1; i > 0; --i)
    if (out.steps[size_t(i)].stepLen != out.steps[size_t(i - 1)].stepLen) out.steps[size_t(i)].groove = 0;

  const auto notesOf = [&](int step) {
    return std::ranges::equal_range(out.notes, step, {}, &ImportedSteps::Note::step);
  };
  const auto opensAgain = [&](int step) {  // a key of this step begins the next one too
    const auto nextNotes = notesOf((step + 1) % out.numSteps);
    return std::ranges::any_of(notesOf(step), [&](const ImportedSteps::Note& note) {
      return std::ranges::find(nextNotes, note.number, &ImportedSteps::Note::number) != nextNotes.end();
    });
  };
  for (int i = 0; i < out.numSteps; ++i) {
    if (notesOf(i).empty()) continue;
    ImportedSteps::Step& step = out.steps[size_t(i)];
    // As long as the step will play: its groove and that of its neighbour move its ends.
    const float nextGroove = i + 1 < out.numSteps ? out.steps[size_t(i + 1)].groove : 0;
    const double length =
        stepsFor(step.stepLen) * double(beatsPerStep) * (1 + (step.groove - nextGroove) * grooveRange);
    step.gate = std::clamp(float(lengths[size_t(i)] / length), kShortestGate, opensAgain(i) ? kStruckAgain : 1.0f);
  }
}

}  // namespace sequencer
