#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

namespace platform {

enum class ChannelState { waiting = 0, connected = 111, broken = 112 };

// Message pipes between two processes of one user: a device creates them, one panel at a time attaches.
// A pipe holds whole messages up to a sum of its size in each direction. Each direction of a pipe belongs to one thread
// at each end; read, fits and send neither lock nor call the system.
class PanelChannel {
 public:
  static std::unique_ptr<PanelChannel> create(std::string_view signature, std::span<const unsigned> pipeBytes);
  static std::unique_ptr<PanelChannel> attach(std::string_view signature);  // null: nobody created it
  virtual ~PanelChannel() = default;

  virtual int peerProcess() const = 0;  // 0: nobody is there

  // Lets panels in and notices when the other end is gone: one thread calls it regularly. A device waits for the next
  // panel; an attached panel's channel stays broken.
  virtual ChannelState state() = 0;
  virtual size_t read(unsigned pipe, std::span<uint8_t> message) = 0;  // 0: nothing there
  virtual bool fits(unsigned pipe, size_t bytes) const = 0;
  virtual bool send(unsigned pipe, std::span<const uint8_t> message) = 0;  // false: not connected, or no room
};

}  // namespace platform
