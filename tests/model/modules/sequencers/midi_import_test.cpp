/*
 * Turns lists of notes with begin and end beats into sequencer steps and compares each step's
 * length, gate and groove with worked-out values. The tests mostly build notes with notesAt(),
 * pass them through import() and look at the steps it returns, or at the whole result when they
 * need to know which step a note went to. The last two tests call the smaller calculations
 * directly: the choice of a clock division and the splitting of time into step lengths.
 */
#include "model/modules/sequencers/midi_import.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

using namespace sequencer;

namespace {

constexpr double kForEver = std::numeric_limits<double>::infinity();

struct Step {
  int stepLen;
  float gate, groove;
};

// Only the first numSteps entries of the result are copied, so a test can compare sizes directly.
// Pass all to see the imported notes as well.
std::vector<Step> import(const std::vector<FileNote>& notes, double lastBeat, ImportedSteps* all = nullptr) {
  ImportedSteps out;
  importSteps(notes, lastBeat, 0.3, out);
  if (all) *all = out;
  std::vector<Step> steps;
  for (int i = 0; i < out.numSteps; ++i) {
    steps.push_back({out.steps[size_t(i)].stepLen, out.steps[size_t(i)].gate, out.steps[size_t(i)].groove});
  }
  return steps;
}

// The second value of a note is its end, not its length, hence b + length.
std::vector<FileNote> notesAt(const std::vector<double>& beats, double length) {
  std::vector<FileNote> notes;
  for (double b : beats) notes.push_back({b, b + length, 60, 0.5f});
  return notes;
}

TEST(MidiImport, Steps) {
  const Step rest = {12, 0, 0}, half = {12, 0.5f, 0}, full = {12, 1, 0}, again = {12, 0.9f, 0};
  const struct {
    const char* what;
    std::vector<FileNote> notes;
    double lastBeat;
    std::vector<Step> steps;
  } cases[] = {
      {"sixteenths", notesAt({0, 0.25, 0.5, 0.75}, 0.125), 0.875, {half, half, half, half}},
      {"first note on the second beat",
       notesAt({1, 1.25}, 0.125),
       1.375,
       {rest, rest, rest, rest, half, half, rest, rest}},
      {"quarter notes", notesAt({0, 1}, 1), 2, {full, rest, rest, rest, full, rest, rest, rest}},
      {"one key after another",
       {{0, 0.25, 60, 0.5f}, {0.25, 0.5, 62, 0.5f}, {0.5, 0.75, 60, 0.5f}, {0.75, 1, 62, 0.5f}},
       1,
       {full, full, full, full}},
      {"the same key again, and once more in the next round",
       notesAt({0, 0.25, 0.5, 0.75}, 0.27),
       1,
       {again, again, again, again}},
      {"late notes keep their place",
       notesAt({0, 0.27, 0.5, 0.75}, 0.1),
       0.85,
       {{12, 0.1f / 0.27f, 0}, {12, 0.1f / 0.23f, -0.2667f}, {12, 0.4f, 0}, {12, 0.4f, 0}}},
      {"no length at all",
       notesAt({0, 0.25, 0.5, 0.75}, 0),
       0.75,
       {{12, 0.01f, 0}, {12, 0.01f, 0}, {12, 0.01f, 0}, {12, 0.01f, 0}}},
      {"no notes", {}, 4, {}},
  };
  for (auto& c : cases) {
    std::vector<Step> steps = import(c.notes, c.lastBeat);
    // Stops the test on a different count, since the loop below indexes both lists.
    ASSERT_EQ(steps.size(), c.steps.size()) << c.what;
    for (size_t i = 0; i < steps.size(); ++i) {
      EXPECT_EQ(steps[i].stepLen, c.steps[i].stepLen) << c.what << " " << i;
      EXPECT_NEAR(steps[i].gate, c.steps[i].gate, 1e-3) << c.what << " " << i;
      EXPECT_NEAR(steps[i].groove, c.steps[i].groove, 1e-3) << c.what << " " << i;
    }
  }
}

// The second note of each pair comes 0.02 beats later, yet makes neither a step nor a groove of
// its own. The gate runs from the first note: 0.2 / 0.25 = 0.8.
TEST(MidiImport, NotesOfAChordShareTheirStepAndKeepTheTempo) {
  std::vector<FileNote> notes;
  for (int step = 0; step < 16; ++step) {
    for (int i = 0; i < 2; ++i) notes.push_back({step * 0.25 + i * 0.02, step * 0.25 + 0.2, float(60 + 4 * i), 0.5f});
  }
  ImportedSteps all;
  std::vector<Step> steps = import(notes, 3.95, &all);
  ASSERT_EQ(steps.size(), 16u);
  ASSERT_EQ(all.notes.size(), 32u);
  for (int i = 0; i < 32; ++i) EXPECT_EQ(all.notes[size_t(i)].step, i / 2);
  for (const Step& s : steps) {
    EXPECT_EQ(s.stepLen, 12);
    EXPECT_FLOAT_EQ(s.groove, 0);
    EXPECT_NEAR(s.gate, 0.8, 1e-3);
  }
}

TEST(MidiImport, FastNotesGetShorterSteps) {
  std::vector<Step> steps = import(notesAt({0, 0.0625, 0.125, 0.25, 0.5}, 0.03), 0.53);
  const std::vector<int> lengths = {9, 9, 12, 12, 12, 12, 12, 12, 12};  // halves of a thirty-second, then whole ones
  ASSERT_EQ(steps.size(), lengths.size());
  for (size_t i = 0; i < lengths.size(); ++i) EXPECT_EQ(steps[i].stepLen, lengths[i]) << i;
}

// Beat 0.99 is nearest to step 4, which begins at the last beat itself, so a fifth step is needed
// to hold the note.
TEST(MidiImport, ALastNoteJustBeforeTheBeatIsKept) {
  ImportedSteps all;
  import(notesAt({0, 0.25, 0.5, 0.75, 0.99}, 0.01), 1, &all);
  ASSERT_EQ(all.notes.size(), 5u);
  EXPECT_EQ(all.notes[4].step, 4);
  EXPECT_EQ(all.numSteps, 5);
}

TEST(MidiImport, NeverMoreStepsThanASequenceHas) {
  EXPECT_EQ(import(notesAt({0, 1e6}, 0.1), 1e6 + 1).size(), 128u);
  EXPECT_EQ(import(notesAt({201, 201.25}, 0.1), 201.5).size(), 8u);  // only the place in its bar is kept
  // Neither an endless note nor a huge last beat may get past the limit of 128.
  EXPECT_EQ(import({{0, kForEver, 60, 1}}, 1e300).size(), 128u);
}

TEST(MidiImport, ClockDivisions) {
  const float unknown = std::nanf("");
  // The second number decides first, then the third; the smaller one comes first. A difference in
  // the first number alone counts as equal, and so does NaN, which is neither less nor greater
  // than 0.
  const struct {
    ClockDivOption a, b;
    int order;
  } cases[] = {{{6, 0, 0.5f}, {4, 3, 0}, -1},
               {{6, 1, 0.02f}, {4, 1, 0.01f}, 1},
               {{6, 1, 0.1f}, {4, 1, 0.1f}, 0},
               {{6, 1, unknown}, {4, 1, 0}, 0}};
  for (auto& c : cases) EXPECT_EQ(c.a.compareTo(c.b), c.order);

  EXPECT_EQ(findNominalClockDiv(notesAt({0, 0.25, 0.5, 1}, 0.1)).clockDiv, 6u);
  EXPECT_EQ(findNominalClockDiv(notesAt({0, 0.125, 0.25, 0.5}, 0.1)).clockDiv, 4u);
  // 0.375 is no multiple of a quarter beat but is three eighths of one, so the finer division is
  // chosen.
  EXPECT_EQ(findNominalClockDiv(notesAt({0, 0.375, 0.75, 1.125}, 0.1)).clockDiv, 4u);
}

TEST(MidiImport, StepTimes) {
  const struct {
    float time, rest;
    int stepLen;
  } cases[] = {{1.5f, 0.5f, 12}, {0.8f, 0.05f, 11}, {0.1f, 0.0375f, 1}, {0.0625f, 0, 1}, {0.05f, 0.05f, 7}};
  for (auto& c : cases) {
    // Starts at 7 to show that a time below the shortest step, 0.0625, leaves the length alone and
    // is returned whole. By contrast 0.8 gives up 0.75 as length 11 and returns 0.05.
    int stepLen = 7;
    EXPECT_NEAR(splitStepTime(c.time, 1, stepLen), c.rest, 1e-6);
    EXPECT_EQ(stepLen, c.stepLen) << c.time;
  }
}

}  // namespace
