#pragma once
#include <sys/socket.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

// Callbacks for sockets that have something to read, all on the thread that calls runOnce.
class SocketLoop {
 public:
  // Called with every wake-up: read until EAGAIN, but give the loop back after a few dozen datagrams.
  void add(int fd, std::function<void()> readable);
  void remove(int fd);  // before the socket is closed; a callback may remove any socket, its own too
  // Waits at most that long for the first socket and runs its callback. Returns at once when it watches nothing.
  bool runOnce(int milliseconds);

 private:
  struct Watched {
    int fd;
    std::function<void()> readable;
  };
  std::vector<Watched> watched_;
  size_t next_ = 0;  // where the search for a ready socket begins: a busy one doesn't hide the others
};

// Looks a host name up on a thread of its own and answers on the loop's.
class HostLookup {
 public:
  // `error` is that of getaddrinfo; 0 with at least one datagram address, port included.
  using Done = std::function<void(int error, const std::vector<sockaddr_storage>& addresses)>;
  HostLookup(SocketLoop& loop, const std::string& host, uint16_t port, Done done);
  ~HostLookup();  // forgets the question; never waits. May be called from Done

 private:
  struct Question;
  SocketLoop& loop_;
  std::shared_ptr<Question> question_;
};

}  // namespace platform
