#pragma once

namespace quarlo_model {

// What a stack's next pass does at a control frame inside it.
struct PendingChange {
  // The timeline's last word. It replaces the one before: only the result counts.
  struct Cue {
    enum Kind { kNone, kMute, kPlay, kRestart } kind = kNone;
    int presetId = 0;  // of kPlay
  };

  int frame = -1;  // -1: nothing; 0: before the first frame
  Cue cue;
  bool presetDue = false;  // the one that was chosen begins
  double locateBeat = -1;  // the transport loops there; negative: it doesn't

  bool locates() const { return locateBeat >= 0; }
};

}  // namespace quarlo_model
