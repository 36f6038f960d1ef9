#include <jack/midiport.h>

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "platform/host_time.h"
#include "platform/jack_client.h"
#include "platform/midi_backends.h"
#include "platform/midi_fan.h"
#include "platform/midi_names.h"
#include "platform/midi_queue.h"

namespace platform {
namespace {

constexpr const char *kProgram = "Kaleidorum", *kPlugin = "QuarloPluginEngine";
constexpr const char *kInputLink = "midi in ", *kOutputLink = "midi out ";

// One of our ports that listens to one source, so that every message names its source.
class Source final : public JackPart {
 public:
  Source(std::shared_ptr<JackClient> jack, std::shared_ptr<MidiFan> fan, const std::string& name, uint32_t address)
      : jack_(std::move(jack)), fan_(std::move(fan)), address_(address) {
    port_ = jack_->addPort(kInputLink + std::to_string(address), JACK_DEFAULT_MIDI_TYPE, JackPortIsInput);
    if (port_) link_.emplace(name, jack_port_name(port_));
    connect();
    jack_->parts.add(*this);
  }
  ~Source() {
    jack_->parts.remove(*this);
    jack_->removePort(port_);
  }
  void connect() {
    if (link_) link_->connect(*jack_);
  }
  void portCame(const std::string& name) {
    if (link_) link_->portCame(name);
  }

  void receive(const JackCycle& cycle) noexcept override {
    if (!port_) return;
    void* buffer = jack_port_get_buffer(port_, cycle.frames);
    const unsigned count = jack_midi_get_event_count(buffer);
    for (unsigned i = 0; i < count; ++i) {
      jack_midi_event_t event;
      if (jack_midi_event_get(&event, buffer, i) == 0 && event.size > 0)
        fan_->deliver(address_, cycle.at(cycle.beginNs, event.time), {event.buffer, event.size});
    }
  }

 private:
  std::shared_ptr<JackClient> jack_;
  std::shared_ptr<MidiFan> fan_;
  uint32_t address_;
  jack_port_t* port_;
  std::optional<JackLink> link_;
};

class Output final : public JackPart {
 public:
  Output(std::shared_ptr<JackClient> jack, const std::string& name, const std::string& destination)
      : jack_(std::move(jack)), port_(jack_->addPort(name, JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput)) {
    if (port_ && !destination.empty()) link_.emplace(jack_port_name(port_), destination);
    connect();
    jack_->parts.add(*this);
  }
  ~Output() {
    queue->abandon();
    jack_->parts.remove(*this);
    jack_->removePort(port_);
  }
  void connect() {
    if (link_) link_->connect(*jack_);
  }
  void portCame(const std::string& name) {
    if (link_) link_->portCame(name);
  }

  void send(const JackCycle& cycle) noexcept override {
    if (!port_) return;
    finished = queue->finished();  // before this cycle: who reads the last message later in its own needs the port
    void* buffer = jack_port_get_buffer(port_, cycle.frames);
    jack_midi_clear_buffer(buffer);
    if (std::exchange(xruns_, cycle.xruns) != cycle.xruns) queue->countMishap();  // a buffer may have gone unread
    const size_t room = jack_midi_max_event_size(buffer);
    queue->sendUntil(cycle.at(cycle.soundsNs, cycle.frames), [&](uint64_t due, std::span<const uint8_t> message) {
      const uint64_t into = due > cycle.soundsNs ? due - cycle.soundsNs : 0;
      const auto frame = std::min(unsigned(double(into) * cycle.rate / 1e9 + 0.5), cycle.frames - 1);
      return jack_midi_event_write(buffer, frame, message.data(), message.size()) == 0 || message.size() > room;
    });
  }

  const std::shared_ptr<MidiQueue> queue = std::make_shared<MidiQueue>();
  std::atomic<bool> finished{false};  // closed, and everything sent

 private:
  std::shared_ptr<JackClient> jack_;
  jack_port_t* port_;
  std::optional<JackLink> link_;
  unsigned xruns_ = 0;
};

class JackMidi final : public MidiSystem {
 public:
  JackMidi(std::shared_ptr<JackClient> jack, std::string clientName)
      : jack_(std::move(jack)), clientName_(std::move(clientName)) {
    takeSetupChanged();
  }

  ~JackMidi() override {
    // The last notes off are still on their way, for some of the longest cycles.
    for (int tries = 0; tries < 250 && jack_->alive() && anyClosing(); ++tries)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  std::vector<MidiPortDesc> sources() override {
    follow();
    const auto names = portsOfOthers(JackPortIsOutput);
    auto heard = names;
    if (only_)
      std::erase_if(heard, [this](const std::string& name) { return !std::ranges::count(*only_, address(name)); });
    std::erase_if(sources_, [&](auto& source) { return !std::ranges::count(heard, source.first); });
    for (const auto& name : heard)
      if (!sources_.contains(name)) sources_.emplace(name, std::make_unique<Source>(jack_, fan_, name, address(name)));
    return describe(names);
  }

  void hearOnly(const std::vector<uint32_t>& addresses) override {
    only_ = addresses;
    sources();
  }

  std::vector<MidiPortDesc> destinations() override {
    follow();
    return describe(portsOfOthers(JackPortIsInput));
  }

  bool takeSetupChanged() noexcept override {
    follow();
    if (!jack_->alive() && jack_->parts.isWalked()) return false;
    std::erase_if(outputs_, [](auto& output) { return output->finished.load(); });
    for (auto& output : outputs_) output->connect();
    for (auto& [name, source] : sources_) source->connect();
    const unsigned changes = jack_->alive() ? jack_->portChanges() : ~0u;
    if (changes == seenChanges_) return false;
    for (const std::string& port : jack_->portsThatCameSince(seenChanges_)) {
      for (auto& output : outputs_) output->portCame(port);
      for (auto& [name, source] : sources_) source->portCame(port);
    }
    seenChanges_ = changes;  // ours count too: only another list is a change
    auto now = portsOfOthers(0);
    const bool changed = std::exchange(renewed_, false) || now != known_;
    known_ = std::move(now);
    return changed;
  }

  void lookForServer() override {
    constexpr uint64_t kNextTryNs = 2'000'000'000;
    const uint64_t now = hostTime();
    if (jack_->alive() || now < nextTryNs_) return;
    nextTryNs_ = now + kNextTryNs;
    const auto fresh = JackClient::get(clientName_);
    follow();
  }

  std::unique_ptr<MidiInput> openInput(MidiInput::Receive receive, void* context) override {
    return fan_->openInput(receive, context);
  }

  std::unique_ptr<MidiOut> openOutput(uint32_t destination) override {
    follow();
    const auto names = portsOfOthers(JackPortIsInput);
    const auto name = std::find_if(names.begin(), names.end(), [&](auto& n) { return address(n) == destination; });
    return name == names.end() ? nullptr : open(kOutputLink + std::to_string(destination), *name);
  }

  std::unique_ptr<MidiOut> publishSource(const std::string& name) override {
    follow();
    return open(name, "");
  }

 private:
  // After a server's end the audio side, or lookForServer(), may have found a new one. The ports of a dead one stay
  // until its last cycle is over: a hosted unit may hang there, and the server have given us up.
  void follow() {
    if (jack_->alive() || jack_->parts.isWalked()) return;
    sources_.clear();
    outputs_.clear();
    addresses_.clear();  // whoever has an old one must open its port anew
    jack_->close();      // now: with a new client of its own a host would free the dead one behind our back
    const auto fresh = JackClient::current();
    if (!fresh) return;
    jack_ = fresh;
    seenChanges_ = ~0u - 1;
    renewed_ = true;
  }

  std::unique_ptr<MidiOut> open(const std::string& name, const std::string& destination) {
    outputs_.push_back(std::make_unique<Output>(jack_, name, destination));
    return std::make_unique<QueuedMidiOut>(outputs_.back()->queue);
  }

  bool anyClosing() const {
    return std::any_of(outputs_.begin(), outputs_.end(), [](auto& o) { return o->queue->closed() && !o->finished; });
  }

  // A second copy of the program has links, too. They are no devices: each new one would bring the other a new one.
  std::vector<std::string> portsOfOthers(unsigned long flags) {
    auto names = jack_->ports(JACK_DEFAULT_MIDI_TYPE, flags);
    std::erase_if(names, [](const std::string& name) {
      const std::string port = name.substr(name.find(':') + 1);
      return (name.starts_with(kProgram) || name.starts_with(kPlugin)) &&
             (port.starts_with(kInputLink) || port.starts_with(kOutputLink));
    });
    return names;
  }

  uint32_t address(const std::string& name) {
    uint32_t& address = addresses_[name];
    return address ? address : address = ++lastAddress_;
  }

  std::vector<MidiPortDesc> describe(const std::vector<std::string>& names) {
    std::vector<RawMidiPort> ports;
    for (const std::string& name : names) {
      // Ports of a card are all called "system:midi_capture_3"; their alias tells the device. PipeWire's names contain
      // the USB socket; the second alias of its ports is what ALSA calls the device.
      const bool ofServer = name.starts_with("system:"), bridged = name.starts_with("Midi-Bridge:");
      const std::string alias = ofServer || bridged ? jack_->alias(name, bridged) : "";
      const std::string& shown = alias.empty() ? name : alias;
      const size_t colon = shown.find(':');
      ports.push_back(
          {ofServer && !alias.empty() ? "" : shown.substr(0, colon), shown.substr(colon + 1), address(name)});
    }
    return describeMidiPorts(ports);
  }

  std::shared_ptr<JackClient> jack_;
  const std::string clientName_;
  uint64_t nextTryNs_ = 0;
  std::shared_ptr<MidiFan> fan_ = std::make_shared<MidiFan>();
  std::map<std::string, uint32_t> addresses_;
  uint32_t lastAddress_ = 0;
  std::map<std::string, std::unique_ptr<Source>> sources_;
  std::optional<std::vector<uint32_t>> only_;  // none: all sources
  std::vector<std::unique_ptr<Output>> outputs_;
  std::vector<std::string> known_;
  unsigned seenChanges_ = ~0u - 1;
  bool renewed_ = false;  // every port has to be opened again
};

}  // namespace

std::unique_ptr<MidiSystem> openJackMidi(const std::string& clientName) {
  auto jack = JackClient::get(clientName);
  return jack ? std::make_unique<JackMidi>(std::move(jack), clientName) : nullptr;
}

}  // namespace platform
