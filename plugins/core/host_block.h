#pragma once
#include <cstdint>

#include "model/music/units.h"
#include "plugins/core/host_transport.h"

namespace quarlo_plugin {

struct AudioFormat {
  double sampleRate = music::kDefaultSampleRate;
  unsigned maxFrames = 1024;  // of a block, as the host has announced it; longer ones are played all the same

  static constexpr double kLowestRate = 1000, kHighestRate = 1536000;
  bool isPossible() const { return sampleRate >= kLowestRate && sampleRate <= kHighestRate && maxFrames > 0; }
  bool operator==(const AudioFormat&) const = default;
};

// One call of the host for sound. A channel may be null, and an input may be an output.
struct HostBlock {
  unsigned frames;
  std::span<const float* const> in;
  std::span<float* const> out;
  HostPosition position;
  std::optional<uint64_t> hostNs;  // when its first frame sounds
};

// Takes the MIDI that goes to the host, in the order of its frames.
class HostMidiOutput {
 public:
  virtual void add(unsigned frame, std::span<const uint8_t> bytes) = 0;  // of one event: an NRPN has four messages

 protected:
  ~HostMidiOutput() = default;
};

}  // namespace quarlo_plugin
