/*
 * Waits with poll() on a list of descriptors and runs the callback of one ready descriptor per
 * call. A host lookup joins the same loop: a detached thread resolves the name, stores the answer
 * in a shared Question and signals an eventfd that the loop watches, so that the answer is given
 * on the loop's thread.
 */
#include "platform/socket_loop.h"

#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <mutex>
#include <thread>

namespace platform {

void SocketLoop::add(int fd, std::function<void()> readable) { watched_.push_back({fd, std::move(readable)}); }

void SocketLoop::remove(int fd) {
  std::erase_if(watched_, [&](const Watched& watched) { return watched.fd == fd; });
}

bool SocketLoop::runOnce(int milliseconds) {
  if (watched_.empty()) return false;
  std::vector<pollfd> waiting;
  for (const Watched& watched : watched_) waiting.push_back({watched.fd, POLLIN, 0});
  if (poll(waiting.data(), waiting.size(), milliseconds) <= 0) return false;
  // The list may have shrunk since the last call. With three sockets, next_ at 1 and only socket 0
  // ready, the rotated order is 1, 2, 0: the match is at 2, (1 + 2) % 3 gives 0, and the next
  // search begins at 1.
  next_ %= waiting.size();
  std::rotate(waiting.begin(), waiting.begin() + long(next_), waiting.end());
  const auto ready = std::find_if(waiting.begin(), waiting.end(), [](const pollfd& one) { return one.revents != 0; });
  next_ = (next_ + size_t(ready - waiting.begin())) % waiting.size();
  const auto readable = watched_[next_++].readable;  // a copy: it may remove itself
  readable();
  return true;
}

struct HostLookup::Question {
  int answered = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);  // open for as long as either thread needs it
  int error = 0;
  std::vector<sockaddr_storage> addresses;
  ~Question() { close(answered); }

  void ask(const std::string& host, uint16_t port) {
    addrinfo hints{}, *found = nullptr;
    // With one socket type asked for, an address doesn't come back once for each type.
    hints.ai_socktype = SOCK_DGRAM;
    error = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found);
    for (const addrinfo* one = found; one; one = one->ai_next) {
      sockaddr_storage address{};
      std::memcpy(&address, one->ai_addr, std::min<size_t>(one->ai_addrlen, sizeof address));
      addresses.push_back(address);
    }
    if (found) freeaddrinfo(found);
    // Has to come last: the loop's thread reads the error and the addresses once this wakes it.
    eventfd_write(answered, 1);
  }
};

HostLookup::HostLookup(SocketLoop& loop, const std::string& host, uint16_t port, Done done)
    : loop_(loop), question_(std::make_shared<Question>()) {
  loop_.add(question_->answered, [this, done = std::move(done)] {
    // Keeps the Question alive when `done` destroys the HostLookup.
    const auto question = question_;
    eventfd_t count = 0;
    eventfd_read(question->answered, &count);
    loop_.remove(question->answered);
    done(question->error, question->addresses);
  });
  std::thread([question = question_, host, port] { question->ask(host, port); }).detach();
}

// The thread may still be inside getaddrinfo; its own share keeps the Question and the descriptor
// valid until it ends.
HostLookup::~HostLookup() { loop_.remove(question_->answered); }

}  // namespace platform
