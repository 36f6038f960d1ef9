#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>

#include "model/engine/midi_input_queue.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"

namespace quarlo_model {

// The MIDI devices by name, as they are now. What they play comes in here for the controllers and for learning; the
// engine listens to them on its own.
class MidiEnvironment {
 public:
  MidiEnvironment(std::unique_ptr<platform::MidiSystem> system, std::vector<platform::MidiOut*> hostBuses)
      : system_(std::move(system)), hostBuses_(std::move(hostBuses)) {}

  // Inside a host, from before the first reading on: only these sources are linked, and no destination. Whoever sends
  // there opens a way of its own.
  void hearOnly(std::span<const String* const> names);

  // Four outputs that other programs can listen to, and as many inputs, which nothing feeds; they are devices from the
  // next reading on. Start-up does without: they would take the first ports, and so the notes of every new stack.
  void setupVirtualMidiPorts();

  void readMidiEnvironment(MemoryManager*);  // the devices that are there, and listens to them
  bool takeChanged();                        // devices came or went since the last call: read again
  void close();                              // lets the devices go
  platform::MidiSystem& getSystem() { return *system_; }

  HashMap* getMidiInputEndpointMap() const { return inputs_; }  // by name
  HashMap* getMidiOutputEndpointMap() const { return outputs_; }
  static ArrayList* sorted(MemoryManager*, const HashMap* endpoints);  // our own first, then by name

  using Receive = std::function<void(const MidiEndpoint&, MidiEvent*)>;
  void readMidiInputQueue(MemoryManager*, const Receive&);  // what has come since the last call

 private:
  void connectMidiInputSources(bool connect);
  void addHostBuses(MemoryManager*);
  void addVirtualPorts(MemoryManager*);

  std::unique_ptr<platform::MidiSystem> system_;
  // The way to a device: the same one when it is plugged in again, since the engine's endpoints and clocks point to it.
  class Way final : public platform::MidiOut {
   public:
    void lead(uint32_t address, std::unique_ptr<platform::MidiOut>);  // null: nowhere, until the device is back
    uint32_t getAddress() const { return address_; }
    bool post(uint64_t dueNs, std::span<const uint8_t> message) noexcept override;
    unsigned mishaps() const noexcept override;

   private:
    std::unique_ptr<platform::MidiOut> out_;
    std::atomic<platform::MidiOut*> current_{nullptr};
    mutable std::atomic<unsigned> posting_{0};
    uint32_t address_ = 0;
  };

  const std::vector<platform::MidiOut*> hostBuses_;
  std::vector<std::unique_ptr<platform::MidiOut>> virtualOutputs_;  // null: it could not be published
  std::map<int32_t, Way> ways_;  // by the device's unique id
  Ref<HashMap> inputs_, outputs_;
  std::optional<std::vector<uint32_t>> heard_;  // none: all
  MidiInputQueue queue_;
  std::unique_ptr<platform::MidiInput> input_;  // ends before the queue that it writes to
};

}  // namespace quarlo_model
