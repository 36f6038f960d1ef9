/*
 * Checks how a selector picks one of several choices, and how a delay length in musical or time
 * units becomes frames that fit a line. The selector's choice is kept by the caller and passed
 * back in, while the selector itself remembers beats and the last trigger. The delay cases chain
 * framesPerDelayUnit into fitDelay.
 */
#include <gtest/gtest.h>

#include "model/music/delay_units.h"
#include "model/music/switch_selector.h"

namespace music {
namespace {

TEST(SwitchSelector, MapsAProgramByItsRange) {
  using S = SwitchSelector;
  // Numbered programs count from 1, so 3.7 gives choice 2, and NAN falls back to 0. A unipolar 1
  // is held to the last choice, 3.
  const struct {
    int range, size;
    float program;
    int choice;
  } cases[] = {{S::kUnipolar, 4, 0.24f, 0}, {S::kUnipolar, 4, 0.25f, 1}, {S::kUnipolar, 4, 1, 3},
               {S::kBipolar, 8, 1, 4},      {S::kBipolar, 8, -1, 0},     {S::kBipolar, 2, 0, 1},
               {S::kNumbered, 8, 3.7f, 2},  {S::kNumbered, 8, NAN, 0}};
  for (const auto& c : cases)
    EXPECT_EQ(S().next({c.size, S::kProgram, 4, c.range}, 0, false, 0, c.program), c.choice) << c.program;
}

TEST(SwitchSelector, StepsWithBeatsAndRisingTriggers) {
  SwitchSelector selector;
  const SwitchSelector::Settings settings{3, SwitchSelector::kClock, 2, 0};
  std::vector<int> choices;
  int choice = 0;
  for (int beat = 0; beat < 6; ++beat) choices.push_back(choice = selector.next(settings, choice, true, 0, 0));
  // A trigger steps when it rises, so the second 1 in a row changes nothing.
  for (float trigger : {1, 1, 0, 1}) choices.push_back(choice = selector.next(settings, choice, false, trigger, 0));
  EXPECT_EQ(choices, (std::vector{0, 1, 1, 2, 2, 0, 1, 1, 1, 2}));
}

TEST(DelayUnits, FitTheLine) {
  constexpr int kWhole = 18;
  const struct {
    int length, unit;
    float tempo;
    unsigned line;
    int maxUnits;
    unsigned frames;
  } cases[] = {{3, kDelaySixteenths, 120, 220500, 40, 16537}, {99, kDelaySixteenths, 120, 220500, 40, 220500},
               {500, kDelayMillis, 120, 220500, 5000, 22050}, {1, kWhole, 100, 88200, 1, 88200},
               {-5, kDelayTenthMillis, 120, 4410, 1000, 4},   {3, kDelaySixteenths, 0, 88200, 1, 88200}};
  for (const auto& c : cases) {
    // A sixteenth at 120 is 5512.5 frames, so three give 16537 after truncation and 40 fill a line
    // of 220500. Lengths outside 1 to maxUnits are pulled in: 99 becomes 40 and -5 becomes 1.
    const DelayFit fit = fitDelay(c.length, framesPerDelayUnit(c.unit, 44100, c.tempo), c.line);
    EXPECT_EQ(fit.maxUnits, c.maxUnits) << c.length;
    EXPECT_EQ(fit.frames, c.frames) << c.length;
  }
}

}  // namespace
}  // namespace music
