#pragma once
#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "model/runtime/base/slot_ring.h"
#include "platform/midi_bytes.h"

namespace quarlo_plugin {

// A channel message from the host, for its next block.
struct HostMidi {
  unsigned frame;
  std::array<uint8_t, 3> bytes;
  float detune = 0;  // semitones above the note of the bytes

  bool endsNote() const {
    return midi::kindOf(bytes[0]) == midi::kNoteOff || (midi::kindOf(bytes[0]) == midi::kNoteOn && bytes[2] == 0);
  }
};

// The host's MIDI on its way to the control frames of a pass. One thread adds, the one that renders does the rest;
// neither locks or allocates.
class HostMidiInput {
 public:
  static constexpr unsigned kRoom = 4096;
  HostMidiInput() { waiting_.reserve(kRoom); }

  // False: no room. The last of it is kept for the ends of notes.
  bool add(const HostMidi& message) {
    constexpr unsigned kKeptForEnds = 1024;
    if (ring_->write([&](HostMidi& slot) { slot = message; }, message.endsNote() ? 0 : kKeptForEnds)) return true;
    lost_.store(true, std::memory_order_relaxed);
    return false;
  }
  bool takeLost() { return lost_.load(std::memory_order_relaxed) && lost_.exchange(false); }

  // Once for each block that is rendered. What earlier ones have left comes first.
  template <class Visit>
  void beginBlock(Visit isNew) {
    for (Waiting& left : waiting_) left.message.frame = 0;
    const auto take = [&](const HostMidi& message) {
      waiting_.push_back({message});
      if (numSkipped_ > 0) --numSkipped_, waiting_.back().message.frame = 0;
      isNew(waiting_.back().message);
    };
    ring_->read(take, kRoom - waiting_.size());
  }
  void skipBlock() { numSkipped_ = ring_->numWaiting(); }

  // Places what comes before `endFrame` of the block in a pass whose control frames begin at `tickFrame`.
  void beginPass(unsigned tickFrame, unsigned controlRate, unsigned controlFrames, unsigned endFrame) {
    if (!controlFrames) return;
    for (Waiting& w : waiting_)
      if (w.message.frame < endFrame)
        w.slot = std::min((w.message.frame - std::min(w.message.frame, tickFrame)) / controlRate, controlFrames - 1);
  }
  // Each message of these control frames, and the place of its frame among them.
  template <class Visit>
  void forEachIn(unsigned firstSlot, unsigned numSlots, Visit visit) const {
    for (const Waiting& w : waiting_)
      if (w.slot >= firstSlot && w.slot < firstSlot + numSlots) visit(w.message, w.slot - firstSlot);
  }
  void endPass() {  // heard or not
    std::erase_if(waiting_, [](const Waiting& w) { return w.slot != kLater; });
  }

 private:
  static constexpr unsigned kLater = ~0u;
  struct Waiting {
    HostMidi message;
    unsigned slot = kLater;
  };
  using Ring = quarlo_base::SlotRing<HostMidi, kRoom>;
  std::unique_ptr<Ring> ring_ = std::make_unique<Ring>();
  std::atomic<bool> lost_{false};
  std::vector<Waiting> waiting_;
  size_t numSkipped_ = 0;  // the first ones in the ring were for blocks that weren't rendered
};

}  // namespace quarlo_plugin
