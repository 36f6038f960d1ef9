#pragma once
#include <span>

#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/midi_event.h"
#include "platform/midi.h"

namespace quarlo_model {

enum EndpointMode : uint32_t { kEndpointInput = 1, kEndpointOutput = 2 };  // a source that we hear, a destination

// One MIDI port of a device, of another program, or our own that others see.
class MidiEndpoint : public Class<MidiEndpoint, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("mide"), "MidiEndpoint", "MidiEndpoint"};
  static MidiEndpoint* newEndpoint(MemoryManager* mm) { return make(mm); }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }
  const char* nameText() const { return portName ? portName->getCString() : ""; }

  Ref<String> portName, deviceName;
  uint32_t mode = 0;
  int32_t uniqueId = 0;
  int32_t portId = 0;    // of the patchbay port that it belongs to
  uint32_t address = 0;  // the platform's, while the program runs
  uint32_t isVirtual = 0, isIacBuss = 0, isReWirePort = 0;

 protected:
  void initSelf() override { portName = String::newFromCString(mm(), ""); }
};

// One that can be sent to. The way out belongs to whoever opened it, and outlives every endpoint that has it.
class MidiOutputEndpoint : public Class<MidiOutputEndpoint, MidiEndpoint> {
 public:
  static constexpr ClassInfo kClass{typeCode("mido"), "MidiOutputEndpoint", "MidiOutputEndpoint"};
  static MidiOutputEndpoint* newEndpoint(MemoryManager* mm, platform::MidiOut* out) {
    MidiOutputEndpoint* endpoint = make(mm);
    endpoint->out_ = out;
    return endpoint;
  }
  void fields(Fields& f) override {
    MidiEndpoint::fields(f);
    f.segment();
  }
  Object* clone() override { return copy(); }

  platform::MidiOut* getOut() const { return out_; }

  // Any thread, the render thread too. Each message leaves when it is due, in host time. False: dropped.
  bool addMidiMsg(uint64_t due, std::span<const uint8_t> message);
  void addMidiEvents(const MidiEvent* chain, uint64_t due);

 private:
  platform::MidiOut* out_ = nullptr;  // null: it can't send
};

}  // namespace quarlo_model
