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
  UdpPeer() {
    sockaddr_in any = loopback(0);
    bind(fd_, reinterpret_cast<sockaddr*>(&any), sizeof any);
    socklen_t size = sizeof any;
    getsockname(fd_, reinterpret_cast<sockaddr*>(&any), &size);
    port_ = ntohs(any.sin_port);
  }
  ~UdpPeer() { close(fd_); }
  UdpPeer(const UdpPeer&) = delete;

  unsigned port() const { return port_; }
  void send(unsigned port, std::string_view bytes) const {
    const sockaddr_in to = loopback(port);
    sendto(fd_, bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
  }
  std::string receive() const {  // what has arrived; empty: nothing
    char buffer[65536];
    const ssize_t size = recv(fd_, buffer, sizeof buffer, MSG_DONTWAIT);
    return size > 0 ? std::string(buffer, size_t(size)) : std::string();
  }

  static unsigned freePort() { return UdpPeer().port(); }

 private:
  static sockaddr_in loopback(unsigned port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
  }

  const int fd_ = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  unsigned port_ = 0;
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
