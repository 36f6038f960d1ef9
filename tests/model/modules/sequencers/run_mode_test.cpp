/*
 * Checks how a sequencer decides to run, stop or wait, from its own play switch, the transport,
 * and trigger or MIDI input. followTransport changes a RunState in place and returns what the
 * clock is asked to do. The two input functions answer with what an edge or a key causes, such as
 * a new play switch or notes off.
 */
#include "model/modules/sequencers/run_mode.h"

#include <gtest/gtest.h>

namespace music {
namespace {

TEST(RunMode, FollowsTheTransport) {
  constexpr auto none = ClockRequest::none, start = ClockRequest::start, stop = ClockRequest::stop;
  struct {
    const char* what;
    // Mode 0 follows the transport, mode 1 is manual.
    int mode;
    // A state holds playStop, running and pendingRunState. A play switch that differs from running
    // is a press not yet carried out: {1, 0, 0} is play, {0, 1, 0} is stop.
    RunState before;
    // A sequence that doesn't loop may end without stopping the transport: from {0, 1, 0} a loop
    // asks for a stop, a one-shot only stops itself.
    bool loops, transportRuns, changed;
    RunState after;
    ClockRequest request;
  } cases[] = {
      {"play starts the transport", 0, {1, 0, 0}, true, false, false, {1, 1, 0}, start},
      {"play waits for the bar", 0, {1, 0, 0}, true, true, false, {1, 0, kPlayWaits}, none},
      {"play replaces an armed start", 0, {1, 0, kStartNextBar}, true, true, false, {1, 0, kPlayWaits}, none},
      {"the transport stops while play waits", 0, {1, 0, kPlayWaits}, true, false, true, {0, 0, 0}, none},
      {"stops with the transport", 0, {1, 1, 0}, true, false, true, {0, 0, 0}, none},
      {"starts with the transport", 0, {0, 0, kStartNextBar}, true, true, true, {1, 1, 0}, none},
      {"joins at the next bar", 0, {0, 0, 0}, true, true, false, {0, 0, kStartNextBar}, none},
      {"a one-shot stays stopped", 0, {0, 0, 0}, false, true, false, {0, 0, 0}, none},
      {"stop stops the transport", 0, {0, 1, 0}, true, true, false, {0, 1, 0}, stop},
      {"a one-shot has ended", 0, {0, 1, 0}, false, true, false, {0, 0, 0}, none},
      {"manual ignores a start", 1, {0, 0, 0}, true, true, true, {0, 0, 0}, none},
      {"manual stops with the transport", 1, {1, 1, 0}, true, false, true, {0, 0, 0}, none},
      {"also when it was to stop on the beat", 1, {0, 1, 0}, true, false, true, {0, 0, 0}, none},
  };
  for (const auto& c : cases) {
    // A copy, since followTransport writes into it.
    RunState state = c.before;
    EXPECT_EQ(followTransport(state, c.mode, c.loops, c.transportRuns, c.changed), c.request) << c.what;
    EXPECT_EQ(state.playStop, c.after.playStop) << c.what;
    EXPECT_EQ(state.running, c.after.running) << c.what;
    EXPECT_EQ(state.pendingRunState, c.after.pendingRunState) << c.what;
  }
}

TEST(RunMode, Triggers) {
  EXPECT_EQ(followTriggerInput(kTriggerPlay, 0, 1, 0).playStop, 1);
  EXPECT_FALSE(followTriggerInput(kTriggerPlay, 1, 0, 1).playStop);
  // The numbers are the level before, the level now and the play switch. Going from 1 to 0 is a
  // release.
  EXPECT_TRUE(followTriggerInput(kTriggerGated, 1, 0, 1).notesOff);
  EXPECT_EQ(followTriggerInput(kTriggerToggle, 0, 1, 1).playStop, 0);
  EXPECT_TRUE(followTriggerInput(kTriggerStep, 0, 1, 0).stepStarted);
  // A level that is held starts no further step; that takes a rise from 0 to 1.
  EXPECT_FALSE(followTriggerInput(kTriggerStep, 1, 1, 0).stepStarted);

  EXPECT_EQ(followMidiInput(kMidiPlay, true, true, true, 0, 0).playStop, 1);
  // Only the third flag differs from the line above, and without it play isn't switched on.
  EXPECT_FALSE(followMidiInput(kMidiPlay, true, true, false, 0, 0).playStop);
  EXPECT_EQ(followMidiInput(kMidiToggle, true, true, true, 1, 1).playStop, 0);
  EXPECT_TRUE(followMidiInput(kMidiGated, false, false, true, 1, 1).notesOff);
}

}  // namespace
}  // namespace music
