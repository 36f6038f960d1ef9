#pragma once
#include <array>
#include <span>
#include <string_view>

#include "model/runtime/events/osc_event.h"

namespace quarlo_event {

// Turns an event into the bytes of one OSC message, in a buffer that every event uses anew.
class OscEventWriter {
 public:
  bool writeEvent(const OscEvent&);  // false: there is nothing to send
  std::span<const uint8_t> getBuffer() const { return {buffer_.data(), size_}; }

 private:
  void writeString(std::string_view);
  void writeFloat32(float);

  std::array<uint8_t, 4096> buffer_{};
  size_t size_ = 0;
  bool fits_ = true;
};

}  // namespace quarlo_event
