/*
 * Carries messages between two processes through byte rings in a memfd, while a Unix socket hands
 * over its descriptor and shows a hang-up. Device::open lays out and maps the memory before it
 * listens. Calls of state() then make the connection: the device numbers the panel, writes the
 * number into the memory and sends the descriptor; the panel maps it and takes over the number.
 * After that Pipes moves the data, with the number in front of every message. connection_ is the
 * gate between the thread in state() and those that read and send: while it is 0, they leave the
 * rings alone.
 */
#include "platform/panel_channel.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cctype>
#include <cerrno>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

#include "platform/folders.h"

// The device owns a piece of shared memory with two rings for each pipe. A panel receives it over a socket, which
// afterwards only tells each end whether the other is still there.
namespace platform {
namespace {

// kMostPipes shapes Memory, so both processes must agree on it.
constexpr unsigned kMostPipes = 8, kMostBytes = 1 << 24;

// Closes the descriptor it owns. None is -1, since 0 is a valid one.
class Fd {
 public:
  explicit Fd(int fd = -1) : fd_(fd) {}
  Fd(Fd&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}
  // The source gets the old descriptor, so panel_ = Fd() closes it as soon as the temporary dies.
  Fd& operator=(Fd&& other) noexcept {
    std::swap(fd_, other.fd_);
    return *this;
  }
  ~Fd() {
    if (fd_ >= 0) close(fd_);
  }
  explicit operator bool() const { return fd_ >= 0; }
  int get() const { return fd_; }

 private:
  int fd_;
};

// The counters don't return to 0 when the ring wraps: head - tail is the number of unread bytes,
// and equal counters mean empty. Separate cache lines keep writer and reader from slowing each
// other down.
struct RingState {
  alignas(64) std::atomic<uint64_t> head;  // bytes written and read since the beginning
  alignas(64) std::atomic<uint64_t> tail;
};

// Starts the shared memory, with the rings' bytes right behind it, so its layout is a contract
// between both processes.
struct Memory {
  std::atomic<uint32_t> connection;  // number of the panel that the memory was handed to last
  uint32_t pipes;
  std::array<uint32_t, kMostPipes> ringBytes;
  std::array<std::array<RingState, 2>, kMostPipes> rings;  // to the panel, to the device
};

struct MessageHead {
  uint32_t bytes, connection;  // what an earlier panel left is skipped
};

// The other process may write anything here, so every number is checked before it is used.
class Pipes {
 public:
  Pipes() = default;
  Pipes(const Pipes&) = delete;
  ~Pipes() {
    if (memory_) munmap(memory_, size_);
  }

  // Each pipe needs two rings of the same size. With a Memory of 2112 bytes, one pipe with rings
  // of 1512 takes 2112 + 3024 = 5136.
  static size_t sizeFor(std::span<const uint32_t> ringBytes) {
    size_t size = sizeof(Memory);
    for (uint32_t bytes : ringBytes) size += 2 * size_t{bytes};
    return size;
  }

  // Must succeed before the other methods are used. After a failure the memory may still be
  // mapped; the destructor releases it.
  bool map(int fd, bool device) {
    struct stat facts;
    if (fstat(fd, &facts) != 0 || size_t(facts.st_size) < sizeof(Memory)) return false;
    if (!(fcntl(fd, F_GET_SEALS) & F_SEAL_SHRINK)) return false;
    void* const at = mmap(nullptr, size_t(facts.st_size), PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0);
    if (at == MAP_FAILED) return false;
    memory_ = static_cast<Memory*>(at);
    size_ = size_t(facts.st_size);
    // Later checks and offsets use this private copy, so the other process can't move the bounds
    // by changing the shared numbers.
    sizes_ = memory_->ringBytes;
    count_ = memory_->pipes;
    // Index into rings: the device writes ring 0 and reads ring 1, the panel the other way round.
    outgoing_ = device ? 0 : 1;
    // The count is tested first, as first() must not reach past the array. Equal sizes then prove
    // that the rings lie within the mapping.
    return count_ <= kMostPipes && sizeFor(std::span(sizes_).first(count_)) == size_;
  }

  Memory& memory() const { return *memory_; }

  bool fits(unsigned pipe, size_t bytes) const {
    if (pipe >= count_) return false;
    const RingState& ring = memory_->rings[pipe][outgoing_];
    // This end alone writes head, so relaxed is enough. The acquire pairs with the release in
    // read(): bytes are overwritten only after the reader has copied them.
    const uint64_t used = ring.head.load(std::memory_order_relaxed) - ring.tail.load(std::memory_order_acquire);
    // A nonsensical tail gives a huge difference, and the first test keeps the subtraction from
    // wrapping. With 1400 of 1512 bytes used, 112 are left, enough for a message of 104 and its
    // head of 8.
    return used <= sizes_[pipe] && sizeof(MessageHead) + bytes <= sizes_[pipe] - used;
  }

  bool send(unsigned pipe, uint32_t connection, std::span<const uint8_t> message) {
    // An empty message is refused because read() takes a length of 0 for damage.
    if (message.empty() || !fits(pipe, message.size())) return false;
    const uint64_t head = memory_->rings[pipe][outgoing_].head.load(std::memory_order_relaxed);
    const MessageHead first{uint32_t(message.size()), connection};
    copy(pipe, outgoing_, head, &first, sizeof first, true);
    copy(pipe, outgoing_, head + sizeof first, message.data(), message.size(), true);
    // Stored last, with release, so that a reader who sees the new head also sees the whole
    // message.
    memory_->rings[pipe][outgoing_].head.store(head + sizeof first + message.size(), std::memory_order_release);
    return true;
  }

  // Returns the next message of this connection. Those of other connections, and those too long
  // for the buffer, are dropped on the way.
  size_t read(unsigned pipe, uint32_t connection, std::span<uint8_t> message) {
    if (pipe >= count_) return 0;
    RingState& ring = memory_->rings[pipe][!outgoing_];
    const uint64_t head = ring.head.load(std::memory_order_acquire);
    uint64_t tail = ring.tail.load(std::memory_order_relaxed);
    size_t found = 0;
    while (found == 0 && head != tail) {
      const uint64_t there = head - tail;
      MessageHead first{};
      // The head is copied out before it is checked, so the length can't change in between. With
      // impossible counters it stays zero and counts as damage.
      if (there <= sizes_[pipe] && there >= sizeof first) copy(pipe, !outgoing_, tail, &first, sizeof first, false);
      // With fewer than 8 bytes there the difference would wrap, but then bytes is 0 and the first
      // test has decided.
      if (first.bytes == 0 || first.bytes > there - sizeof first) {
        tail = head;  // damaged: go on with what comes next
        break;
      }
      if (first.connection == connection && first.bytes <= message.size()) {
        found = first.bytes;
        copy(pipe, !outgoing_, tail + sizeof first, message.data(), found, false);
      }
      tail += sizeof first + first.bytes;
    }
    ring.tail.store(tail, std::memory_order_release);
    return found;
  }

 private:
  // Between a ring, which goes round, and plain memory.
  void copy(unsigned pipe, unsigned direction, uint64_t at, const void* plain, size_t bytes, bool in) const {
    auto* data = reinterpret_cast<uint8_t*>(memory_ + 1);
    for (unsigned before = 0; before < pipe; ++before) data += 2 * size_t{sizes_[before]};
    data += size_t{direction} * sizes_[pipe];
    auto* other = static_cast<uint8_t*>(const_cast<void*>(plain));
    // In a ring of 1512, 8 bytes at 1508 are split: 4 at the end, 4 at the start. The callers'
    // checks keep out a ring of size 0 and more bytes than it holds.
    const size_t begin = at % sizes_[pipe], first = std::min(bytes, sizes_[pipe] - begin);
    if (in) {
      std::memcpy(data + begin, other, first);
      std::memcpy(data, other + first, bytes - first);
    } else {
      std::memcpy(other, data + begin, first);
      std::memcpy(other + first, data, bytes - first);
    }
  }

  Memory* memory_ = nullptr;
  size_t size_ = 0;
  std::array<uint32_t, kMostPipes> sizes_{};
  unsigned count_ = 0, outgoing_ = 0;
};

// Both ends must get the same path from the same signature: "a/b c" becomes a_b_c, and so would "a
// b/c". False if the path and its final zero don't fit.
bool socketAddress(std::string_view signature, sockaddr_un& address) {
  const char* runtime = std::getenv("XDG_RUNTIME_DIR");  // open to this user alone, as is our own
  std::string path = runtime && *runtime == '/' ? runtime + std::string("/") : temporaryFolder();
  path += "quarlo-panel-";
  for (char c : signature) path += std::isalnum(uint8_t(c)) ? c : '_';
  address = {};
  address.sun_family = AF_UNIX;
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

// If the call fails, the preset values remain: process 0 for nobody, and a user that sameUser()
// won't match.
ucred peerOf(int socket) {
  ucred peer{0, uid_t(-1), gid_t(-1)};
  socklen_t size = sizeof peer;
  getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size);
  return peer;
}

bool sameUser(int socket) { return peerOf(socket).uid == geteuid(); }

// Peeking leaves a waiting message, perhaps the one with the descriptor, in the queue. A result of
// 0 means the other end has closed; EAGAIN just means that nothing has come.
bool hungUp(int socket) {
  char byte;
  const ssize_t result = recv(socket, &byte, 1, MSG_DONTWAIT | MSG_PEEK);
  return result == 0 || (result < 0 && errno != EAGAIN && errno != EINTR);
}

union DescriptorMessage {  // room and alignment for one file descriptor
  cmsghdr head;
  char bytes[CMSG_SPACE(sizeof(int))];
};

// The descriptor travels with one byte of data, because an empty message would look like a hang-up
// to the receiver. MSG_NOSIGNAL gives an error instead of SIGPIPE when the panel is gone.
bool sendDescriptor(int socket, int fd) {
  char byte = 1;
  iovec data{&byte, 1};
  DescriptorMessage control{};
  msghdr message{nullptr, 0, &data, 1, &control, sizeof control, 0};
  cmsghdr* head = CMSG_FIRSTHDR(&message);
  *head = {CMSG_LEN(sizeof fd), SOL_SOCKET, SCM_RIGHTS};
  std::memcpy(CMSG_DATA(head), &fd, sizeof fd);
  return sendmsg(socket, &message, MSG_DONTWAIT | MSG_NOSIGNAL) == 1;
}

Fd receiveDescriptor(int socket) {
  char byte;
  iovec data{&byte, 1};
  DescriptorMessage control{};
  msghdr message{nullptr, 0, &data, 1, &control, sizeof control, 0};
  if (recvmsg(socket, &message, MSG_DONTWAIT | MSG_CMSG_CLOEXEC) != 1) return Fd();
  const cmsghdr* head = CMSG_FIRSTHDR(&message);
  int fd = -1;
  if (head && head->cmsg_type == SCM_RIGHTS) std::memcpy(&fd, CMSG_DATA(head), sizeof fd);
  return Fd(fd);
}

// An end must map pipes_ before it stores a number in connection_: the acquire loads here then
// guarantee that a thread which sees the number also sees the mapping.
class Channel : public PanelChannel {
 public:
  size_t read(unsigned pipe, std::span<uint8_t> message) final {
    const uint32_t connection = connection_.load(std::memory_order_acquire);
    return connection ? pipes_.read(pipe, connection, message) : 0;
  }
  bool fits(unsigned pipe, size_t bytes) const final {
    return connection_.load(std::memory_order_acquire) && pipes_.fits(pipe, bytes);
  }
  bool send(unsigned pipe, std::span<const uint8_t> message) final {
    const uint32_t connection = connection_.load(std::memory_order_acquire);
    return connection && pipes_.send(pipe, connection, message);
  }

 protected:
  Pipes pipes_;
  std::atomic<uint32_t> connection_{0};  // 0: nobody at the other end
};

class Device final : public Channel {
 public:
  // The lock is still held here, since members are destroyed afterwards. listening_ is set only
  // after bind, so a device that failed to get the lock leaves the living one's socket in place.
  ~Device() override {
    if (listening_) unlink(address_.sun_path);
  }

  bool open(std::string_view signature, std::span<const unsigned> pipeBytes) {
    if (pipeBytes.size() > kMostPipes || !socketAddress(signature, address_)) return false;
    Memory layout{};
    layout.pipes = uint32_t(pipeBytes.size());
    for (size_t i = 0; i < pipeBytes.size(); ++i) {
      if (pipeBytes[i] > kMostBytes) return false;
      // Adds room for the heads of 64 waiting messages: 1000 bytes become 1512.
      layout.ringBytes[i] = pipeBytes[i] + 64 * sizeof(MessageHead);
    }
    const size_t size = Pipes::sizeFor(std::span(layout.ringBytes).first(layout.pipes));
    memory_ = Fd(memfd_create("panel", MFD_CLOEXEC | MFD_ALLOW_SEALING));
    if (!memory_ || ftruncate(memory_.get(), off_t(size)) != 0) return false;
    // The size must be final before it is sealed. If the memory could shrink, touching a lost page
    // would raise SIGBUS.
    fcntl(memory_.get(), F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW | F_SEAL_SEAL);
    // The rings need no writing: fresh memory is zero, so they begin empty.
    if (pwrite(memory_.get(), &layout, offsetof(Memory, rings), 0) < 0 || !pipes_.map(memory_.get(), true))
      return false;

    // The lock tells a living device from the socket file of one that crashed.
    lock_ = Fd(::open((address_.sun_path + std::string(".lock")).c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600));
    if (!lock_ || flock(lock_.get(), LOCK_EX | LOCK_NB) != 0) return false;
    // Allowed only under the lock, or it would cut off a living device.
    unlink(address_.sun_path);
    Fd listening(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    const auto* address = reinterpret_cast<const sockaddr*>(&address_);
    if (!listening || bind(listening.get(), address, sizeof address_) != 0) return false;
    listening_ = std::move(listening);
    return listen(listening_.get(), 4) == 0;
  }

  int peerProcess() const override { return peerOf(panel_.get()).pid; }

  ChannelState state() override {
    if (panel_ && hungUp(panel_.get())) {
      connection_ = 0;
      panel_ = Fd();
      return ChannelState::waiting;  // once at least, so that a new panel is told from the old one
    }
    // Accepts even while a panel is connected: a second one is closed on return and finds its
    // channel broken instead of waiting in the queue.
    Fd panel(accept4(listening_.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    if (panel && !panel_ && sameUser(panel.get())) {
      // Never 0, which stands for nobody.
      const uint32_t number = std::max(1u, ++last_);
      // Must precede the sending, as the panel reads the number right after mapping.
      pipes_.memory().connection = number;
      if (sendDescriptor(panel.get(), memory_.get())) {
        panel_ = std::move(panel);
        connection_ = number;
      }
    }
    return panel_ ? ChannelState::connected : ChannelState::waiting;
  }

 private:
  sockaddr_un address_{};
  Fd memory_, lock_, listening_, panel_;
  uint32_t last_ = 0;
};

class Panel final : public Channel {
 public:
  // Success means just a connection to a process of the same user. The memory arrives later,
  // through state().
  bool open(std::string_view signature) {
    sockaddr_un address;
    device_ = Fd(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    return device_ && socketAddress(signature, address) &&
           connect(device_.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
           sameUser(device_.get());
  }

  int peerProcess() const override { return peerOf(device_.get()).pid; }

  ChannelState state() override {
    if (device_ && !connection_) {
      if (const Fd memory = receiveDescriptor(device_.get())) {
        // The mapping outlives the descriptor, which is closed at the end of this block.
        if (pipes_.map(memory.get(), false)) {
          connection_ = pipes_.memory().connection.load();
        } else {
          device_ = Fd();
        }
      }
    }
    if (device_ && hungUp(device_.get())) {
      connection_ = 0;
      device_ = Fd();
    }
    // device_ is not opened again, so broken is final.
    return !device_ ? ChannelState::broken : connection_ ? ChannelState::connected : ChannelState::waiting;
  }

 private:
  Fd device_;
};

}  // namespace

// Null also if a living device holds the lock for this signature.
std::unique_ptr<PanelChannel> PanelChannel::create(std::string_view signature, std::span<const unsigned> pipeBytes) {
  auto device = std::make_unique<Device>();
  return device->open(signature, pipeBytes) ? std::move(device) : nullptr;
}

std::unique_ptr<PanelChannel> PanelChannel::attach(std::string_view signature) {
  auto panel = std::make_unique<Panel>();
  return panel->open(signature) ? std::move(panel) : nullptr;
}

}  // namespace platform
