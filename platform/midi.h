#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// MIDI ports of other programs and devices: JACK's when a server runs, else the ALSA sequencer's, else none.
namespace platform {

// The ids of our own ports, counted on from these. No other port gets one of them.
inline constexpr int32_t kFirstOwnInputId = 512000, kFirstOwnOutputId = 512100, kLastOwnPortId = 512103;

struct MidiPortDesc {
  std::string name;  // without numbers that change when the device is plugged in again: may be stored
  int32_t uniqueId;  // follows from the name and its place among equal names: may be stored
  uint32_t address;  // never 0; good until the port vanishes
};

class MidiOut {
 public:
  virtual ~MidiOut() = default;  // messages that are still waiting are sent when they are due
  // One whole message, to leave at that host time (0 = now), whatever the order of the calls. Any thread, the
  // render thread too: no sleep, no system call. False: no room. A port that has vanished takes and drops it.
  virtual bool post(uint64_t dueNs, std::span<const uint8_t> message) noexcept = 0;
  // Another number after each time that messages may have been lost on their way. Any thread.
  virtual unsigned mishaps() const noexcept { return 0; }
};

class MidiInput {
 public:
  // One whole message: channel messages, system exclusive, clock and time code. Runs on a real-time thread, one call
  // at a time: no lock, no allocation. `tag` is that of connect(), hostNs the time of arrival.
  using Receive = void (*)(void* context, uint32_t tag, uint64_t hostNs, std::span<const uint8_t> message);

  virtual ~MidiInput() = default;  // no Receive runs after it
  // Table writes, on any one thread, the render thread too. False: 128 sources are connected already.
  virtual bool connect(uint32_t address, uint32_t tag) noexcept = 0;
  virtual void disconnect(uint32_t address) noexcept = 0;
};

// Belongs to one thread; only what says so above may be called from others. Inputs and outputs may outlive it.
class MidiSystem {
 public:
  static std::unique_ptr<MidiSystem> open(const std::string& clientName);  // never null: falls back to LocalMidi
  virtual ~MidiSystem() = default;

  virtual std::vector<MidiPortDesc> sources() = 0;       // without our own ports
  virtual std::vector<MidiPortDesc> destinations() = 0;  // without our own ports
  virtual bool takeSetupChanged() noexcept = 0;          // ports came or went since the last call: then read the lists
  virtual std::unique_ptr<MidiInput> openInput(MidiInput::Receive receive, void* context) = 0;
  virtual std::unique_ptr<MidiOut> openOutput(uint32_t destination) = 0;        // null: no such port, or it is taken
  virtual std::unique_ptr<MidiOut> publishSource(const std::string& name) = 0;  // a port that others can read from

  // To list a source is to link it to us, so that an input can take it up at once. After this call only these are
  // linked: inside a host most ports are the host's, which would show our links and keep them in its projects.
  virtual void hearOnly(const std::vector<uint32_t>& sources) {}

  // Again and again: takes up a server that had ended and runs anew. Never inside another program: JACK's library then
  // frees every dead client of the process, also the one that the host still holds.
  virtual void lookForServer() {}
};

struct TimedMidi {
  uint64_t hostNs;
  std::vector<uint8_t> bytes;
  bool operator==(const TimedMidi&) const = default;
};

// Ports inside this program. Tests plug devices in, play them, and see what was sent to them.
class LocalMidi final : public MidiSystem {
 public:
  LocalMidi();
  ~LocalMidi() override;

  uint32_t addSource(const std::string& name);  // answers its address
  uint32_t addDestination(const std::string& name);
  void remove(uint32_t address);
  // A message from a source, delivered before it returns: one thread at a time plays.
  void play(uint32_t source, std::span<const uint8_t> message, uint64_t hostNs = 0);  // 0 = stamped now
  std::vector<TimedMidi> sent(uint32_t destination);  // takes what was posted to it, by due time; nothing waits
  std::vector<TimedMidi> published(const std::string& source);  // the same for a port of publishSource()

  std::vector<MidiPortDesc> sources() override;
  std::vector<MidiPortDesc> destinations() override;
  bool takeSetupChanged() noexcept override;
  std::unique_ptr<MidiInput> openInput(MidiInput::Receive receive, void* context) override;
  std::unique_ptr<MidiOut> openOutput(uint32_t destination) override;
  std::unique_ptr<MidiOut> publishSource(const std::string& name) override;

 private:
  struct Ports;
  std::unique_ptr<Ports> ports_;
};

}  // namespace platform
