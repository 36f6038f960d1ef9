/*
 * Stores an endpoint's fields and passes messages to the platform's way out; addMidiEvents() turns
 * the events of a chain into bytes for addMidiMsg().
 */
#include "model/rack/device/midi_endpoint.h"

namespace quarlo_model {

void MidiEndpoint::fields(Fields& f) {
  f.emptySegment();
  f.segment();
  f.ref(portName);
  f.ref(deviceName);
  f.u32(mode);
  f.s32(uniqueId);
  f.s32(portId);
  f.u32(isVirtual);
  f.u32(isIacBuss);
  f.u32(isReWirePort);
  // After reading, portName is a string as after initSelf(), even if none was stored.
  if (f.reading() && !portName) portName = String::newFromCString(mm(), "");
}

bool MidiOutputEndpoint::addMidiMsg(uint64_t due, std::span<const uint8_t> message) {
  if (!out_ || message.empty()) return false;
  const bool taken = out_->post(due, message);
  if (!taken) warn("MidiOutputEndpoint, %s is full\n", nameText());
  return taken;
}

void MidiOutputEndpoint::addMidiEvents(const MidiEvent* chain, uint64_t due) {
  constexpr size_t kLongestMessage = 2048;  // of system exclusive
  for (; out_ && chain; chain = chain->getNextEvent()) {
    uint8_t bytes[kLongestMessage];
    // An event that gives no bytes is skipped, and a dropped message doesn't keep the later ones
    // from being tried.
    if (const unsigned count = chain->writeMidiToBuffer(bytes)) addMidiMsg(due, {bytes, count});
  }
}

}  // namespace quarlo_model
