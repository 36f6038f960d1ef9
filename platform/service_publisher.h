#pragma once
#include <cstdint>
#include <memory>
#include <string>

namespace platform {

// Announces services of this program on the local network. Without a daemon for it nothing is announced, and nothing
// else changes.
class ServicePublisher {
 public:
  static std::unique_ptr<ServicePublisher> open();  // never null
  virtual ~ServicePublisher() = default;

  // A number for withdraw(), or -1: not published. Where the name is taken, the next free one is used.
  virtual int publish(const std::string& name, const std::string& type, uint16_t port) = 0;
  virtual void withdraw(int service) = 0;
  virtual void poll() = 0;  // handles what the daemon answered; never waits. The thread that publishes
};

}  // namespace platform
