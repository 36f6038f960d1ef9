#pragma once

namespace music {
class SyncFollower;
}

namespace quarlo_model {

class MidiEndpoint;

// The engine, as clocks see it that follow another program.
class SyncSource {
 public:
  // From now on the MIDI clock and time code of this device are heard; null: of none. Render thread.
  virtual music::SyncFollower& followSync(const MidiEndpoint* source) = 0;

 protected:
  ~SyncSource() = default;
};

}  // namespace quarlo_model
