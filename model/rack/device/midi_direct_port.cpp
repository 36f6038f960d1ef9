/*
 * Sends the port's MIDI to a device and keeps account in held_ of the notes, pedals and wheels
 * that it has left on. Events of a pass go through send, which times them and has track record
 * them. endKeys makes the matching ends when an output is exchanged, a device was away or messages
 * may have been lost. lastDue_ links the passes, so that an end comes after its note.
 */
#include "model/rack/device/midi_direct_port.h"

namespace quarlo_model {

void MidiDirectPort::track(const MidiEvent* event) {
  const unsigned type = event->getEventType();
  const bool on = event->isNoteOnEquivalent(), note = on || event->isNoteOffEquivalent();
  if (!note && type != quarlo_event::kControlChange && type != quarlo_event::kPitchWheel) return;
  // The written bytes decide, not the event's own values, so that a key is released under the
  // number that the device received.
  uint8_t bytes[3];  // as the device knows them
  if (event->writeMidiToBuffer(bytes) != sizeof bytes) return;
  if (note)
    hold(event->getChannel() * kNotes + bytes[1] % kNotes, on);
  else if (type == quarlo_event::kPitchWheel)
    hold(kFirstWheel + event->getChannel(), event->getBendAmount() != 0);
  else if (bytes[1] == kSustainPedal)
    hold(kFirstPedal + event->getChannel(), bytes[2] != 0);
}

void MidiDirectPort::hold(unsigned key, bool down) {
  held_[key] = down;
  // Ends are noted as well as beginnings, since a lost end is what leaves a note sounding.
  doubtful_.touch(key);
}

template <class Send>
void MidiDirectPort::endKeys(Keys keys, Send send) {
  // Undoes the numbering of track: key 2 * kNotes + 60 is note 60 on channel 2. Pedals and wheels
  // lie behind the notes, one for each channel.
  for (unsigned key = 0; key < kFirstPedal; ++key)
    if (keys[key]) send(MidiEvent::newNoteOffEvent(mm(), key / kNotes, float(key % kNotes), 0));
  for (unsigned channel = 0; channel < kChannels; ++channel) {
    if (keys[kFirstPedal + channel]) send(MidiEvent::newCcEvent(mm(), channel, kSustainPedal, 0));
    if (keys[kFirstWheel + channel]) send(MidiEvent::newPitchWheelEvent(mm(), channel, 0));
  }
  held_ &= ~keys;
}

// Nobody hears the keys of a keyboard go up, and a synth sounds on by itself.
void MidiDirectPort::deviceIsAway() { isInput() ? void(missed_ |= held_ | doubtful_.touched()) : leaveNotes(); }

void MidiDirectPort::setMidiInputEndpoint(MidiEndpoint* endpoint) {
  // The id is compared, not the object, so a new object for the same device does not interrupt its
  // notes.
  if (inputEndpoint_ && (!endpoint || endpoint->uniqueId != inputEndpoint_->uniqueId)) leaveNotes();
  inputEndpoint_ = endpoint;
}

void MidiDirectPort::setMidiOutputEndpoint(MidiOutputEndpoint* endpoint) {
  // If the output changes again before a pass has ended the old notes, the first former output
  // stays, because that is where they sound.
  if (outputEndpoint_ && !formerOutput_ && (!endpoint || endpoint->getOut() != outputEndpoint_->getOut())) {
    if (forwarded_) {
      // Forwarded events need the context of a pass, so postRender sends these ends.
      formerOutput_ = outputEndpoint_;
    } else {
      // One tick after the last event sent, so that no end comes before its note.
      endKeys(held_, [this](MidiEvent* off) { outputEndpoint_->addMidiEvents(off, lastDue_ + 1); });
    }
  }
  outputEndpoint_ = endpoint;
  if (endpoint && missed_.any())
    endKeys(std::exchange(missed_, {}), [&](MidiEvent* off) { endpoint->addMidiEvents(off, lastDue_ + 1); });
}

void MidiDirectPort::sendEnds(const Keys& keys, unsigned slot, MidiOutputEndpoint& output, RenderContext& context) {
  const MediaBuffer* offs =
      MediaBuffer::newBuffer(mm(), kMidiPort, EngineContext::getElementSizeForType(kMidiPort), context.controlFrames);
  endKeys(keys, [&](MidiEvent* off) { addMidiEvent(offs->midi()[slot], off); });
  send(*offs, output, context);
}

void MidiDirectPort::endDoubtfulNotes(RenderContext& context) {
  const platform::MidiOut* out = outputEndpoint_ ? outputEndpoint_->getOut() : nullptr;
  // Passes add up until a look is due: at 8 ms each, the 13th reaches 104 ms and passes the 100 ms
  // limit.
  if (!out || !doubtful_.isTimeToLook(context.msPerControlFrame * context.controlFrames)) return;
  // The ends take the last slot, behind the events of this pass.
  if (const Keys keys = doubtful_.look(out->mishaps(), held_); keys.any())
    sendEnds(keys, context.controlFrames - 1, *outputEndpoint_, context);
}

// What goes to a bus of the host belongs to the block that the host is asking for. Elsewhere no end may overtake its
// note, though the clock steps back when another audio device takes over.
void MidiDirectPort::send(const MediaBuffer& midi, MidiOutputEndpoint& output, RenderContext& context) {
  forwarded_ = context.getForwardMidi() && !output.isReWirePort;
  if (forwarded_) context.forwardMidi(midi, &output);
  for (unsigned i = 0; i < context.controlFrames; ++i) {
    if (!midi.midi()[i]) continue;
    const uint64_t due = context.passHostTime + i * context.hostTicksPerControlFrame;
    // With a pass at 1000 and 10 ticks a slot, slot 3 is due at 1030. If 1050 was already used, it
    // becomes 1050, except on a ReWire port.
    lastDue_ = output.isReWirePort ? due : std::max(due, lastDue_);
    if (!forwarded_) output.addMidiEvents(midi.midi()[i], lastDue_);
    for (const MidiEvent* event = midi.midi()[i]; event; event = event->getNextEvent()) track(event);
  }
}

void MidiDirectPort::postRender(RenderContext* context) {
  // This comes before the new events, while held_ still has only what the former output was sent.
  // A pass without control frames has no slot for the ends, so they wait.
  if (formerOutput_ && context->controlFrames) {
    sendEnds(held_, 0, *formerOutput_, *context);
    formerOutput_ = nullptr;
  }
  if (isInput() && (isConnected() || hasLostNotes()) && outputEndpoint_)
    send(*getMediaBuffer(context), *outputEndpoint_, *context);
  if (context->controlFrames) endDoubtfulNotes(*context);
  Port::postRender(context);
}

}  // namespace quarlo_model
