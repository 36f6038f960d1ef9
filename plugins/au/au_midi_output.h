#pragma once
#include <algorithm>
#include <cstring>

#include "plugins/au/abi.h"
#include "plugins/core/host_block.h"

namespace quarlo_plugin {

// Collects the MIDI of a block: a packet for each frame that has some. A list that is full goes to the host at once.
class AuMidiOutput final : public HostMidiOutput {
 public:
  au::MidiCallback callback{};
  au::TimeStamp time{};  // of the block

  void add(unsigned frame, std::span<const uint8_t> bytes) override {
    for (size_t count; !bytes.empty(); bytes = bytes.subspan(count))  // system exclusive may take several packets
      append(frame, bytes.first(count = std::min(bytes.size(), kLongestPacket)));
  }

  void flush() {
    if (list_.count && callback.send) callback.send(callback.user, &time, 0, &list_);
    list_.count = 0;
    end_ = 0;
  }

 private:
  using Head = au::PacketList::Head;
  static constexpr size_t kLongestPacket = 128;

  void append(unsigned frame, std::span<const uint8_t> bytes) {
    if (end_ + sizeof(Head) + bytes.size() > sizeof list_.packets) flush();
    if (!list_.count || head_.frame != frame || head_.length + bytes.size() > kLongestPacket) {
      ++list_.count;
      head_ = {frame, 0};
      headAt_ = end_;
      end_ += sizeof(Head);
    }
    std::ranges::copy(bytes, list_.packets + end_);
    end_ += bytes.size();
    head_.length = uint16_t(head_.length + bytes.size());
    std::memcpy(list_.packets + headAt_, &head_, sizeof head_);
  }

  au::PacketList list_{};
  Head head_{};  // of the last packet
  size_t headAt_ = 0, end_ = 0;
};

}  // namespace quarlo_plugin
