/*
 * Decides when a sequencer starts and stops, in functions that keep no state of their own.
 * followTransport() changes the RunState that it is given, while the trigger and MIDI functions
 * only answer a request, in which an empty playStop leaves the switch alone.
 */
#include "model/modules/sequencers/run_mode.h"

namespace music {

ClockRequest followTransport(RunState& state, int playMode, bool loops, bool transportRuns, bool transportChanged) {
  const auto set = [&](int run) { state = {run, run, kNothingPending}; };
  if (playMode != kPlayNormal) {
    if (state.running && !transportRuns) set(0);
    return ClockRequest::none;
  }
  // Play is pressed but nothing runs yet: beside a moving transport it waits, beside a standing
  // one it starts at once and takes the clock along.
  if (state.playStop && !state.running) {
    if (transportRuns) {
      state.pendingRunState = kPlayWaits;
    } else if (state.pendingRunState == kPlayWaits) {  // the transport stopped before the bar came
      set(0);
    } else {
      set(1);
      return ClockRequest::start;
    }
  } else if (state.playStop) {
    if (!transportRuns) set(0);
  } else if (!state.running) {
    if (transportRuns && transportChanged) {
      set(1);
    } else {  // also takes back a Play that waited for the bar
      state.pendingRunState = transportRuns && loops ? kStartNextBar : kNothingPending;
    }
  } else if (transportRuns && loops) {
    // The state stays as it is here; a later call that finds the transport standing sets running
    // to 0.
    return ClockRequest::stop;
  } else {
    state.running = 0;
  }
  return ClockRequest::none;
}

RunRequest followTriggerInput(int playMode, float previous, float value, int playStop) {
  if (value > 0 && previous <= 0) {
    switch (playMode) {
      case kTriggerPlay:
      case kTriggerGated:
        return {1};
      case kTriggerToggle:
        return {playStop == 0};
      case kTriggerStep:
        return {1, true};
    }
  }
  if (previous > 0 && value <= 0 && playMode == kTriggerGated) return {0, false, true};
  return {};
}

RunRequest followMidiInput(int playMode, bool sawNoteOn, bool holdsNotes, bool transportRuns, int playStop,
                           int requested) {
  // Comes before the note-on test, so a key that was pressed and let go within one frame counts as
  // let go.
  if (playMode == kMidiGated && !holdsNotes) return {0, false, true};
  if (sawNoteOn) {
    const bool starts = (playMode == kMidiPlay || playMode == kMidiGated) && transportRuns && requested == 0;
    if (starts) return {1};
    if (playMode == kMidiToggle) return {playStop == 0};
  }
  return {};
}

}  // namespace music
