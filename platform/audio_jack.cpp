#include <algorithm>

#include "platform/audio_backends.h"
#include "platform/audio_cycle.h"
#include "platform/host_time.h"
#include "platform/jack_client.h"

namespace platform {
namespace {

constexpr unsigned long kCapture = JackPortIsOutput | JackPortIsPhysical;
constexpr unsigned long kPlayback = JackPortIsInput | JackPortIsPhysical;

class JackStream final : public AudioStream, JackPart {
 public:
  JackStream(std::shared_ptr<JackClient> jack, const StreamWish& wish, AudioClient& client)
      : jack_(std::move(jack)), client_(client), frames_(jack_->blockFrames()) {
    if (wish.input) {
      for (const auto& source : jack_->ports(JACK_DEFAULT_AUDIO_TYPE, kCapture))
        if (jack_port_t* port = addPort(in_, "in ", JackPortIsInput)) jack_->connect(source, jack_port_name(port));
    }
    if (wish.output) {
      for (const auto& destination : jack_->ports(JACK_DEFAULT_AUDIO_TYPE, kPlayback))
        if (jack_port_t* port = addPort(out_, "out ", JackPortIsOutput))
          jack_->connect(jack_port_name(port), destination);
      while (out_.size() < 2 && addPort(out_, "out ", JackPortIsOutput)) {
      }
    }
    cutter_.in.resize(in_.size());
    cutter_.out.resize(out_.size());
    jack_->parts.add(*this);
  }

  ~JackStream() override {
    jack_->parts.remove(*this);
    for (jack_port_t* port : in_) jack_->removePort(port);
    for (jack_port_t* port : out_) jack_->removePort(port);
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
    if (!running_ || jack_->freewheeling()) watch_.restart();
    return !jack_->alive() || watch_.lost(hostTime(), jack_->rate());
  }

  void render(const JackCycle& cycle) noexcept override {
    frames_ = cycle.frames;
    const auto buffer = [&](jack_port_t* port) {
      return static_cast<float*>(jack_port_get_buffer(port, cycle.frames));
    };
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
  jack_port_t* addPort(std::vector<jack_port_t*>& ports, const std::string& name, unsigned long flags) {
    jack_port_t* port = jack_->addPort(name + std::to_string(ports.size() + 1), JACK_DEFAULT_AUDIO_TYPE, flags);
    if (port) ports.push_back(port);
    return port;
  }

  std::shared_ptr<JackClient> jack_;
  AudioClient& client_;
  std::vector<jack_port_t*> in_, out_;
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
  return {{kJackDevice, "JACK", count(kCapture), std::max(2u, count(kPlayback)), {rate}, frames, frames}};
}

std::unique_ptr<AudioStream> openJackStream(const StreamWish& wish, AudioClient& client) {
  const auto jack = JackClient::get();
  return jack ? std::make_unique<JackStream>(jack, wish, client) : nullptr;
}

}  // namespace platform
