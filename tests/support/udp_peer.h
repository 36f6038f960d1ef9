#pragma once
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Another program on this machine: a UDP socket on a port that the system chose.
class UdpPeer {
 public:
  UdpPeer() : port_(bindTo(fd_)), lastPort_(bindTo(last_)) {}
  ~UdpPeer() {
    close(fd_);
    close(last_);
  }
  UdpPeer(const UdpPeer&) = delete;

  unsigned port() const { return port_; }
  void send(unsigned port, std::string_view bytes) const {
    sendTo(port, bytes);
    waitForArrival();
  }
  std::string receive() const {  // what was sent before; empty: nothing
    waitForArrival();
    char buffer[65536];
    const ssize_t size = recv(fd_, buffer, sizeof buffer, MSG_DONTWAIT);
    return size > 0 ? std::string(buffer, size_t(size)) : std::string();
  }

  static unsigned freePort() { return UdpPeer().port(); }

 private:
  // A busy system delivers later, but in order: what comes last has all others before it.
  void waitForArrival() const {
    char one = 0;
    sendTo(lastPort_, {&one, 1});
    [[maybe_unused]] const ssize_t size = recv(last_, &one, 1, 0);
  }
  void sendTo(unsigned port, std::string_view bytes) const {
    const sockaddr_in to = loopback(port);
    sendto(fd_, bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
  }
  static unsigned bindTo(int fd) {
    sockaddr_in any = loopback(0);
    bind(fd, reinterpret_cast<sockaddr*>(&any), sizeof any);
    socklen_t size = sizeof any;
    getsockname(fd, reinterpret_cast<sockaddr*>(&any), &size);
    return ntohs(any.sin_port);
  }
  static sockaddr_in loopback(unsigned port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
  }

  const int fd_ = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0), last_ = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  const unsigned port_, lastPort_;
};

// An OSC string: ended by a zero, filled up with zeros to four bytes.
inline std::string oscText(std::string text) {
  text.resize((text.size() / 4 + 1) * 4);
  return text;
}
inline std::string oscNumber(uint32_t bits) {
  return {char(bits >> 24), char(bits >> 16), char(bits >> 8), char(bits)};
}
inline std::string oscNumber(float value) { return oscNumber(__builtin_bit_cast(uint32_t, value)); }
inline std::string oscMessage(std::string_view address, float value) {
  return oscText(std::string(address)) + oscText(",f") + oscNumber(value);
}
inline std::string oscBundle(const std::vector<std::string>& elements) {
  std::string bundle = oscText("#bundle") + std::string(8, 0);
  for (const std::string& element : elements) bundle += oscNumber(uint32_t(element.size())) + element;
  return bundle;
}
