/*
 * Checks the order in which a StepRun plays its steps, and that locateStep finds the same place
 * without playing up to it. Player holds the rules, the skipped steps and a fixed list of random
 * numbers, and hands them to the run as callbacks. A run is reset with its rules before it plays;
 * after that it is advanced step by step, given changed rules, or located anew.
 */
#include "model/modules/sequencers/step_run.h"

#include <gmock/gmock.h>

#include <set>
#include <vector>

namespace music {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

// A run whose random values come from a list that repeats.
struct Player {
  StepRules rules;
  std::set<int> skipped = {};
  // Must not be empty, as random() takes the remainder by its size. With a single number each draw
  // is the same.
  std::vector<float> randoms = {0.5f};
  StepRun run = {};
  size_t drawn = 0;

  bool isSkipped(int step) const { return skipped.count(step) > 0; }
  float random() { return randoms[drawn++ % randoms.size()]; }
  auto skips() {
    return [this](int step) { return isSkipped(step); };
  }
  auto draws() {
    return [this] { return random(); };
  }
  // Gives the step that plays now, or -1 once a run that doesn't loop is over.
  int advance() {
    if (run.isOver(rules)) return -1;
    run.advance(rules, skips(), draws());
    return run.step;
  }
  // Puts new rules in place and lets the run choose its next step again, without playing one.
  void follow(const StepRules& changed) {
    rules = changed;
    run.chooseAgain(rules, skips(), draws());
  }
  // Starts from a reset run. locateStep calls back for each step it walks: the callback advances
  // the run it is handed and returns that step's length in beats.
  LocatedStep locate(double beat, double stepLength) {
    run.reset(rules);
    return locateStep(run, rules, beat, [&](StepRun& at) {
      at.advance(rules, skips(), draws());
      return stepLength;
    });
  }
  std::vector<int> play(int count) {
    std::vector<int> steps;
    for (int i = 0; i < count; ++i) steps.push_back(advance());
    return steps;
  }
};

// One case: the rules, the skipped steps and the steps they must give. The name becomes part of
// the test's name.
struct Order {
  const char* name;
  StepZone zone;
  int direction, autoReset;
  std::set<int> skipped;
  std::vector<int> steps;
};
struct StepOrderTest : testing::TestWithParam<Order> {};

INSTANTIATE_TEST_SUITE_P(
    Orders, StepOrderTest,
    testing::Values(Order{"Wrapped", {12, 3, 16}, kForward, 0, {}, {12, 13, 14, 15, 0, 1, 2, 3, 12}},
                    Order{"WrappedBackward", {12, 3, 16}, kBackward, 0, {}, {3, 2, 1, 0, 15, 14, 13, 12, 3}},
                    Order{"Pendulum", {0, 3, 16}, kPendulum, 0, {}, {0, 1, 2, 3, 2, 1, 0, 1}},
                    Order{"PendulumRepeated", {0, 3, 16}, kPendulumRepeated, 0, {}, {0, 1, 2, 3, 3, 2, 1, 0, 0, 1}},
                    Order{"Single", {5, 5, 16}, kPendulum, 0, {}, {5, 5, 5}},
                    Order{"Skips", {0, 3, 16}, kForward, 0, {1, 2}, {0, 3, 0, 3}},
                    Order{"SkipsPendulum", {0, 4, 16}, kPendulum, 0, {1, 3}, {0, 2, 4, 2, 0, 2}},
                    Order{"AutoReset", {0, 15, 16}, kForward, 3, {}, {0, 1, 2, 0, 1, 2}},
                    Order{"AutoResetBackward", {0, 15, 16}, kBackward, 3, {}, {15, 14, 13, 15}},
                    Order{"AllSkipped", {2, 4, 16}, kForward, 0, {2, 3, 4}, {2, 2, 2}},
                    Order{"Unknown", {0, 3, 16}, 9, 0, {}, {0, 3, 3}}),
    [](const auto& info) { return info.param.name; });

TEST_P(StepOrderTest, Plays) {
  const Order& order = GetParam();
  Player player{{order.zone, order.direction, order.autoReset}, order.skipped};
  // A fresh run needs this so that it begins where its direction does, as at step 3 in
  // WrappedBackward.
  player.run.reset(player.rules);
  EXPECT_THAT(player.play(static_cast<int>(order.steps.size())), ElementsAreArray(order.steps));
}

TEST(StepRun, OneShotEndsOnItsLastStep) {
  Player player{{{0, 3, 16}, kForward, 0, false}};
  player.run.reset(player.rules);
  EXPECT_THAT(player.play(5), ElementsAre(0, 1, 2, 3, -1));
}

TEST(StepRun, FollowsRulesThatChange) {
  // The rules left out keep their defaults.
  const StepRules whole{{0, 15, 16}}, back{{0, 15, 16}, kBackward}, part{{8, 11, 16}};
  const struct {
    const char* name;
    StepRules first;
    int played;
    std::vector<StepRules> changes;
    std::vector<int> steps;
  } cases[] = {
      {"before it plays it begins at the new start", whole, 0, {part}, {8, 9, 10, 11, 8}},
      {"and at the old one again", whole, 0, {part, whole}, {0, 1}},
      {"and at the end when it goes back", whole, 0, {back}, {15, 14}},
      {"a step outside the new zone is the last", whole, 6, {part}, {8, 9}},
      {"a change that is taken back changes nothing", whole, 6, {part, whole}, {6, 7}},
      {"changes are no steps", {{0, 15, 16}, kForward, 8}, 3, {4, {{0, 12, 16}, kForward, 8}}, {3, 4, 5, 6, 7, 0}},
      {"nor turns", {{0, 3, 16}, kPendulum}, 3, {3, {{0, 3, 16}, kPendulum}}, {3, 2, 1, 0, 1}}};
  // Each case plays some steps, goes through its changes without playing in between, and then
  // compares what comes next. A list such as {4, rules} is a vector of four equal changes: after
  // steps 0, 1 and 2 they must neither use up the reset after 8 steps nor, in the other case, turn
  // the pendulum.
  for (const auto& c : cases) {
    Player player{c.first};
    player.run.reset(player.rules);
    player.play(c.played);
    for (const StepRules& rules : c.changes) player.follow(rules);
    EXPECT_THAT(player.play(int(c.steps.size())), ElementsAreArray(c.steps)) << c.name;
  }
}

TEST(StepRun, RandomStepsStayInTheZone) {
  // The zone runs from 14 over 15 and 0 to 2. With 15 and 0 skipped, only 14, 1 and 2 may come.
  Player player{{{14, 2, 16}, kRandomSteps}, {15, 0}, {0, 0.2f, 0.3f, 0.5f, 0.7f, 0.999f}};
  player.run.reset(player.rules);
  EXPECT_THAT(player.play(7), ElementsAre(14, 14, 1, 1, 1, 1, 2));
}

TEST(StepZone, CursorAndDamagedValues) {
  const StepZone zone{12, 3, 16};
  EXPECT_EQ(zone.cursorAfter(15), 0);
  EXPECT_EQ(zone.cursorBefore(0), 15);
  // Steps 12 to 15 and 0 to 3, so a zone that wraps counts both parts.
  EXPECT_EQ(zone.count(), 8);
  EXPECT_FALSE(zone.contains(-1));
  // Values out of range are brought back into it: a start of -4 becomes 0 and an end of 100000
  // becomes 511.
  const StepZone damaged = StepZone::within(-4, 100000, 2000000);
  EXPECT_EQ(damaged.start, 0);
  EXPECT_EQ(damaged.end, 511);
}

TEST(LocateStep, FindsTheStepThatPlays) {
  // On a step's start the next step is that step itself, as it is still to be played; inside a
  // step it is the one after. Sixteen steps of 0.25 fill 4 beats, so beat 5 comes out at step 4
  // again. A negative beat and a length of 0 both give step 0.
  struct {
    double beat, stepLength;
    int step;
    double offset;
    bool onStart;
    int next;
  } cases[] = {{1, 0.25, 4, 0, true, 4},   {1.1, 0.25, 4, 0.1, false, 5}, {0, 0.25, 0, 0, true, 0},
               {-1, 0.25, 0, 0, false, 0}, {5, 0.25, 4, 0, true, 4},      {3.99, 0.25, 15, 0.24, false, 0},
               {1, 0, 0, 0, true, 0}};
  for (const auto& c : cases) {
    Player player{{{0, 15, 16}, kForward, 0, false}};
    const LocatedStep located = player.locate(c.beat, c.stepLength);
    EXPECT_EQ(located.step, c.step) << c.beat;
    EXPECT_NEAR(located.offset, c.offset, 1e-9) << c.beat;
    EXPECT_EQ(located.onStepStart, c.onStart) << c.beat;
    EXPECT_EQ(player.run.nextStep, c.next) << c.beat;
  }
}

TEST_P(StepOrderTest, GoesOnFromAnyPlaceAsIfItHadPlayed) {
  const Order& order = GetParam();
  Player player{{order.zone, order.direction, order.autoReset}, order.skipped};
  player.run.reset(player.rules);
  // The furthest comparison ends at step 1000 + 9, so 1010 steps are just enough.
  const std::vector<int> steps = player.play(1010);
  for (int place : {1, 2, 3, 4, 5, 6, 7, 8, 15, 30, 31, 32, 33, 1000}) {
    // With steps one beat long the beat is also the number of steps played. At the start of a step
    // that step comes next; half a beat later the one after it does.
    player.locate(place, 1);
    EXPECT_THAT(player.play(8), ElementsAreArray(steps.begin() + place, steps.begin() + place + 8)) << place;
    player.locate(place + 0.5, 1);
    EXPECT_THAT(player.play(8), ElementsAreArray(steps.begin() + place + 1, steps.begin() + place + 9)) << place;
  }
}

TEST(LocateStep, EndsWithDamagedLengths) {
  Player player{{{0, 15, 16}}};
  // Nothing is compared: the test passes if locate returns. Steps of 1e-30 could never be walked
  // one by one up to beat 3.
  for (const double length : {1e-30, 0.0}) player.locate(3, length);
}

}  // namespace
}  // namespace music
