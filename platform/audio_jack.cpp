/*
 * Plays and records through the ports of a JACK server, as one part of a client that the whole
 * program shares. The server's cycles arrive in render(), which fetches the port buffers and
 * passes them through the cutter to the client, or writes silence while the stream is stopped. The
 * controlling side must ask lost() again and again: besides giving the verdict, it plugs the ports
 * into cards that come or return. The flag running_ and the block size are atomic because both
 * sides use them.
 */
#include <algorithm>
#include <optional>
#include <utility>

#include "platform/audio_backends.h"
#include "platform/audio_cycle.h"
#include "platform/host_time.h"
#include "platform/jack_client.h"

namespace platform {
namespace {

// Directions are seen from the server: a card's capture port is an output, which feeds an input of
// ours.
constexpr unsigned long kCapture = JackPortIsOutput | JackPortIsPhysical;
constexpr unsigned long kPlayback = JackPortIsInput | JackPortIsPhysical;

class JackStream final : public AudioStream, JackPart {
 public:
  // The count of port changes is read before the ports are listed, so a change in between makes
  // followCards() look again.
  JackStream(std::shared_ptr<JackClient> jack, const StreamWish& wish, AudioClient& client)
      : jack_(std::move(jack)), client_(client), seenChanges_(jack_->portChanges()), frames_(jack_->blockFrames()) {
    if (wish.input)
      for (const auto& source : jack_->ports(JACK_DEFAULT_AUDIO_TYPE, kCapture))
        if (addPort(in_, "in ", JackPortIsInput)) in_.back().plugInto(source, *jack_);
    if (wish.output) {
      for (const auto& destination : jack_->ports(JACK_DEFAULT_AUDIO_TYPE, kPlayback))
        if (addPort(out_, "out ", JackPortIsOutput)) out_.back().plugInto(destination, *jack_);
      // Without enough playback ports there are still two outputs, unplugged until a card comes. A
      // port that can't be had ends the loop.
      while (out_.size() < 2 && addPort(out_, "out ", JackPortIsOutput)) {
      }
    }
    cutter_.in.resize(in_.size());
    cutter_.out.resize(out_.size());
    // This comes last, because render() needs the finished sockets and a cutter with a place for
    // each of them.
    jack_->parts.add(*this);
  }

  ~JackStream() override {
    // The stream leaves the parts before its ports go, since render() asks for their buffers.
    jack_->parts.remove(*this);
    for (const auto* sockets : {&in_, &out_})
      for (const Socket& socket : *sockets) jack_->removePort(socket.port);
  }

  StreamFacts facts() const override {
    return {kJackDevice, unsigned(in_.size()), unsigned(out_.size()), frames_, jack_->rate()};
  }
  void start() override {
    watch_.restart();
    running_ = true;
  }
  void stop() override {
    running_ = false;
    jack_->parts.settle();
  }
  bool lost() override {
    // Frames count only while running, and a freewheeling server may run faster than real time: in
    // both states the watch would give a wrong verdict, so it starts anew at each question.
    if (!running_ || jack_->freewheeling()) watch_.restart();
    if (jack_->alive() && watch_.lost(hostTime(), jack_->rate())) JackClient::abandon(jack_);
    if (!jack_->alive()) return true;
    followCards();
    return false;
  }

  void render(const JackCycle& cycle) noexcept override {
    frames_ = cycle.frames;
    const auto buffer = [&](const Socket& socket) {
      return static_cast<float*>(jack_port_get_buffer(socket.port, cycle.frames));
    };
    // The pointers are fetched in each cycle, as JACK may move its buffers and the cutter has
    // advanced the old ones.
    std::transform(in_.begin(), in_.end(), cutter_.in.begin(), buffer);
    std::transform(out_.begin(), out_.end(), cutter_.out.begin(), buffer);
    if (running_) {
      cutter_.render(client_, cycle.frames, cycle.soundsNs, cycle.rate);
      watch_.rendered(cycle.frames);
    } else {
      for (float* channel : cutter_.out) std::fill_n(channel, cycle.frames, 0.f);
    }
  }

 private:
  // One of our ports, and that of a card which is plugged into it.
  struct Socket {
    jack_port_t* port;
    std::string other;
    std::optional<JackLink> link;

    void plugInto(const std::string& name, JackClient& jack) {
      const std::string own = jack_port_name(port);
      other = name;
      // A link goes from source to destination: into an input of ours the card's port comes first,
      // from an output ours does.
      jack_port_flags(port) & JackPortIsInput ? link.emplace(name, own) : link.emplace(own, name);
      link->connect(jack);
    }
  };

  bool addPort(std::vector<Socket>& sockets, const std::string& name, unsigned long flags) {
    jack_port_t* port = jack_->addPort(name + std::to_string(sockets.size() + 1), JACK_DEFAULT_AUDIO_TYPE, flags);
    if (port) sockets.push_back({port, "", {}});
    return port;
  }

  // Behind PipeWire a headset goes and comes back, or a card comes late, while the server lives on.
  void followCards() {
    for (auto* sockets : {&in_, &out_})
      for (Socket& socket : *sockets)
        if (socket.link) socket.link->connect(*jack_);
    // The count is read before the list of new ports is asked for, so that a change in the
    // meantime is dealt with at the next question.
    const unsigned changes = jack_->portChanges();
    if (changes == seenChanges_) return;
    const std::vector<std::string> came = jack_->portsThatCameSince(std::exchange(seenChanges_, changes));
    plugIn(in_, kCapture, came);
    plugIn(out_, kPlayback, came);
  }
  // Each into the socket that it had, or else into one whose card is away.
  void plugIn(std::vector<Socket>& sockets, unsigned long flags, const std::vector<std::string>& came) {
    const std::vector<std::string> there = jack_->ports(JACK_DEFAULT_AUDIO_TYPE, flags);
    for (const std::string& name : there) {
      if (!std::ranges::count(came, name)) continue;
      auto socket = std::ranges::find(sockets, name, &Socket::other);
      // If sockets belong to A and B, B is away and C comes, C takes B's socket. An unplugged
      // socket has an empty name and so counts as free. With no socket free the new port stays
      // unplugged: sockets are not added here.
      if (socket == sockets.end())
        socket = std::ranges::find_if(sockets, [&](const Socket& s) { return !std::ranges::count(there, s.other); });
      if (socket != sockets.end()) socket->plugInto(name, *jack_);
    }
  }

  // Must stay the first member: the initial values of seenChanges_ and frames_ are read through
  // it.
  std::shared_ptr<JackClient> jack_;
  AudioClient& client_;
  unsigned seenChanges_;
  std::vector<Socket> in_, out_;
  BlockCutter cutter_{0, 0};
  StreamWatch watch_;
  std::atomic<unsigned> frames_;
  std::atomic<bool> running_{false};
};

}  // namespace

std::vector<AudioDeviceDesc> listJackDevices() {
  const auto jack = JackClient::get();
  if (!jack) return {};
  const auto count = [&](unsigned long flags) { return unsigned(jack->ports(JACK_DEFAULT_AUDIO_TYPE, flags).size()); };
  const unsigned rate = unsigned(jack->rate()), frames = jack->blockFrames();  // the server's: no client has a choice
  // At least two outputs, to match what the stream's constructor tries to add.
  return {{kJackDevice, "JACK", count(kCapture), std::max(2u, count(kPlayback)), {rate}, frames, frames}};
}

std::unique_ptr<AudioStream> openJackStream(const StreamWish& wish, AudioClient& client) {
  const auto jack = JackClient::get();
  return jack ? std::make_unique<JackStream>(jack, wish, client) : nullptr;
}

}  // namespace platform
