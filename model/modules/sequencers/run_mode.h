#pragma once
#include <optional>

// When a sequencer runs: by its own switch, with the transport, by triggers or by notes.
namespace music {

enum PlayMode {
  kPlayNormal,
  kPlayManual,
  kTriggerPlay,
  kTriggerGated,
  kTriggerToggle,
  kTriggerStep,
  kMidiPlay = 7,
  kMidiGated,
  kMidiToggle
};

enum PendingRun { kNothingPending, kStartedOnBar, kPlayWaits = 3, kStartNextBar };

struct RunState {
  int playStop = 0;  // what the user sees
  int running = 0;
  int pendingRunState = kNothingPending;
};

enum class ClockRequest { none, start, stop };

// Once a block: brings the run state in line with the transport. Answers what the master clock is asked to do.
ClockRequest followTransport(RunState& state, int playMode, bool loops, bool transportRuns, bool transportChanged);

// What a trigger asks for.
struct RunRequest {
  std::optional<int> playStop;
  bool stepStarted = false, notesOff = false;
};
RunRequest followTriggerInput(int playMode, float previous, float value, int playStop);

// On frames with notes. `requested` is the run state that this frame has come to so far.
RunRequest followMidiInput(int playMode, bool sawNoteOn, bool holdsNotes, bool transportRuns, int playStop,
                           int requested);

}  // namespace music
