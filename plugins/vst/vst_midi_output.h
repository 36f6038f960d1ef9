#pragma once
#include <algorithm>
#include <array>

#include "platform/midi_bytes.h"
#include "plugins/core/host_block.h"
#include "plugins/vst/abi.h"

namespace quarlo_plugin {

// Collects the MIDI of a block. A list that is full goes to the host at once.
class VstMidiOutput final : public HostMidiOutput {
 public:
  VstMidiOutput(vst::Plug& plug, vst::Call host) : plug_(plug), host_(host) {}

  // The host takes messages of three bytes at most: an NRPN is four of them, system exclusive can't go.
  void add(unsigned frame, std::span<const uint8_t> bytes) override {
    constexpr size_t kLongest = 3, kNrpn = 12;
    if (bytes.size() == 2 || bytes.size() == kLongest) return addMessage(frame, bytes);
    if (bytes.size() != kNrpn || bytes[0] >= midi::kSystem) return;
    for (size_t at = 0; at < kNrpn; at += kLongest) addMessage(frame, bytes.subspan(at, kLongest));
  }

  // Some hosts stop calling a plug-in that has been quiet for a while.
  void endBlock(double seconds) {
    if (silentSeconds_ += seconds; spoke_) silentSeconds_ = 0;
    if (silentSeconds_ > 1) {
      addMessage(0, kSignOfLife);
      silentSeconds_ = 0;
    }
    spoke_ = false;
    flush();
  }
  void restartSilence() { silentSeconds_ = 0; }

  void flush() {
    if (list_.count) host_(&plug_, vst::kHostEvents, 0, 0, &list_, 0);
    list_.count = 0;
  }

 private:
  static constexpr uint8_t kSignOfLife[] = {midi::kActiveSensing};

  void addMessage(unsigned frame, std::span<const uint8_t> bytes) {
    if (list_.count == vst::Events::kRoom) flush();
    vst::Midi& midi = records_[size_t(list_.count)] = {vst::Midi::kType, sizeof(vst::Midi), int32_t(frame)};
    std::ranges::copy(bytes, midi.data);
    list_.event[list_.count++] = &midi;
    spoke_ = true;
  }

  vst::Plug& plug_;
  const vst::Call host_;
  vst::Events list_{};
  std::array<vst::Midi, vst::Events::kRoom> records_{};
  double silentSeconds_ = 0;
  bool spoke_ = false;
};

}  // namespace quarlo_plugin
