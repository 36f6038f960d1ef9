/*
 * Plays the part of a MIDI system inside the process. What play() gets goes at once through the
 * fan to the connected inputs; what is posted to an output waits in a queue of its own until
 * sent() or published() collects it. One mutex guards the list of ports and the emptying of their
 * queues, while play() and takeSetupChanged() do without it.
 */
#include <algorithm>
#include <mutex>

#include "platform/host_time.h"
#include "platform/midi_fan.h"
#include "platform/midi_names.h"
#include "platform/midi_queue.h"

namespace platform {
namespace {
enum class Kind { source, destination, published };
struct Port {
  Kind kind;
  std::string name;
  uint32_t address;
  std::vector<std::shared_ptr<MidiQueue>> outputs;  // one for each MidiOut that sends to it
  void abandon() {
    for (auto& queue : outputs) queue->abandon();
  }
};
// In 8-byte words this is 131072; a three-byte message takes 4 of them, so 32768 such messages
// fit.
constexpr size_t kQueueBytes = 1 << 20;  // a test may play for minutes before it looks
}  // namespace

struct LocalMidi::Ports {
  std::mutex mutex;
  std::vector<Port> ports;
  uint32_t lastAddress = 0;
  std::atomic<bool> changed{false};
  std::shared_ptr<MidiFan> fan = std::make_shared<MidiFan>();

  uint32_t add(Kind kind, const std::string& name) {
    std::lock_guard lock(mutex);
    // Addresses begin at 1, because the fan's inputs use 0 for a free place.
    ports.push_back({kind, name, ++lastAddress, {}});
    // A published port appears in neither sources() nor destinations(), so their lists stay the
    // same.
    if (kind != Kind::published) changed = true;
    return lastAddress;
  }

  std::vector<MidiPortDesc> list(Kind kind) {
    std::lock_guard lock(mutex);
    std::vector<RawMidiPort> raw;
    for (const Port& port : ports)
      if (port.kind == kind) raw.push_back({"", port.name, port.address});
    return describeMidiPorts(raw);
  }

  std::unique_ptr<MidiOut> openOutput(uint32_t address) {
    std::lock_guard lock(mutex);
    for (Port& port : ports) {
      if (port.address != address || port.kind == Kind::source) continue;
      port.outputs.push_back(std::make_shared<MidiQueue>(kQueueBytes));
      return std::make_unique<QueuedMidiOut>(port.outputs.back());
    }
    return nullptr;
  }

  template <class Match>
  std::vector<TimedMidi> take(Match&& match) {
    std::lock_guard lock(mutex);
    std::vector<TimedMidi> taken;
    for (Port& port : ports) {
      if (!match(port)) continue;
      for (auto& queue : port.outputs) {
        queue->sendUntil(MidiQueue::kNever, [&](uint64_t due, std::span<const uint8_t> message) {
          taken.push_back({due, {message.begin(), message.end()}});
          return true;
        });
      }
      // An emptied queue whose output is still open stays, since more may be posted to it.
      std::erase_if(port.outputs, [](auto& queue) { return queue->finished(); });
    }
    // The queues were emptied one after another, so their messages are merged by time here. A
    // stable sort keeps messages of equal time in the order they were posted to their queue.
    std::stable_sort(taken.begin(), taken.end(), [](auto& a, auto& b) { return a.hostNs < b.hostNs; });
    return taken;
  }
};

LocalMidi::LocalMidi() : ports_(std::make_unique<Ports>()) {}
LocalMidi::~LocalMidi() {
  // Outputs share the queues and may outlive this object; once abandoned, a queue drops what they
  // post and answers true.
  for (Port& port : ports_->ports) port.abandon();
}

uint32_t LocalMidi::addSource(const std::string& name) { return ports_->add(Kind::source, name); }
uint32_t LocalMidi::addDestination(const std::string& name) { return ports_->add(Kind::destination, name); }

void LocalMidi::remove(uint32_t address) {
  std::lock_guard lock(ports_->mutex);
  const auto gone = [&](Port& port) { return port.address == address; };
  std::for_each(ports_->ports.begin(), ports_->ports.end(), [&](Port& port) {
    if (gone(port)) port.abandon();
  });
  std::erase_if(ports_->ports, gone);
  ports_->changed = true;
}

void LocalMidi::play(uint32_t source, std::span<const uint8_t> message, uint64_t hostNs) {
  // Time 0 stands for now. The fan takes one thread at a time, so calls must not overlap.
  ports_->fan->deliver(source, hostNs ? hostNs : hostTime(), message);
}

std::vector<TimedMidi> LocalMidi::sent(uint32_t destination) {
  return ports_->take([&](Port& port) { return port.address == destination; });
}

std::vector<TimedMidi> LocalMidi::published(const std::string& source) {
  return ports_->take([&](Port& port) { return port.kind == Kind::published && port.name == source; });
}

std::vector<MidiPortDesc> LocalMidi::sources() { return ports_->list(Kind::source); }
std::vector<MidiPortDesc> LocalMidi::destinations() { return ports_->list(Kind::destination); }
bool LocalMidi::takeSetupChanged() noexcept { return ports_->changed.exchange(false); }

std::unique_ptr<MidiInput> LocalMidi::openInput(MidiInput::Receive receive, void* context) {
  return ports_->fan->openInput(receive, context);
}

std::unique_ptr<MidiOut> LocalMidi::openOutput(uint32_t destination) { return ports_->openOutput(destination); }

std::unique_ptr<MidiOut> LocalMidi::publishSource(const std::string& name) {
  // add() has released the mutex before openOutput() locks it again. A name published twice gives
  // two ports, and published() collects from both.
  return ports_->openOutput(ports_->add(Kind::published, name));
}

}  // namespace platform
