#include "model/rack/device/midi_direct_port.h"

namespace quarlo_model {

void MidiDirectPort::track(const MidiEvent* event) {
  const bool on = event->isNoteOnEquivalent(), controller = event->getEventType() == quarlo_event::kControlChange;
  if (!on && !controller && !event->isNoteOffEquivalent()) return;
  uint8_t bytes[3];  // as the device knows them
  if (event->writeMidiToBuffer(bytes) != sizeof bytes) return;
  if (!controller)
    sounding_[event->getChannel() * kNotes + bytes[1] % kNotes] = on;
  else if (bytes[1] == kSustainPedal)
    sustained_[event->getChannel()] = bytes[2] != 0;
}

template <class Send>
void MidiDirectPort::endNotes(Send send) {
  for (unsigned i = 0; i < sounding_.size(); ++i)
    if (sounding_[i]) send(MidiEvent::newNoteOffEvent(mm(), i / kNotes, float(i % kNotes), 0));
  for (unsigned channel = 0; channel < kChannels; ++channel)
    if (sustained_[channel]) send(MidiEvent::newCcEvent(mm(), channel, kSustainPedal, 0));
  sounding_.reset();
  sustained_.reset();
}

void MidiDirectPort::setMidiInputEndpoint(MidiEndpoint* endpoint) {
  if (inputEndpoint_ && (!endpoint || endpoint->uniqueId != inputEndpoint_->uniqueId))
    endNotes([this](MidiEvent* off) { sendLastEvent(off); });
  inputEndpoint_ = endpoint;
}

void MidiDirectPort::setMidiOutputEndpoint(MidiOutputEndpoint* endpoint) {
  if (outputEndpoint_ && !formerOutput_ && (!endpoint || endpoint->getOut() != outputEndpoint_->getOut())) {
    if (forwarded_) {
      formerOutput_ = outputEndpoint_;
    } else {
      endNotes([this](MidiEvent* off) { outputEndpoint_->addMidiEvents(off, lastDue_ + 1); });
    }
  }
  outputEndpoint_ = endpoint;
}

void MidiDirectPort::endNotesOfFormerOutput(RenderContext& context) {
  const MediaBuffer* offs =
      MediaBuffer::newBuffer(mm(), kMidiPort, EngineContext::getElementSizeForType(kMidiPort), context.controlFrames);
  endNotes([offs](MidiEvent* off) { addMidiEvent(offs->midi()[0], off); });
  send(*offs, *formerOutput_, context);
  formerOutput_ = nullptr;
}

// What goes to a bus of the host belongs to the block that the host is asking for.
void MidiDirectPort::send(const MediaBuffer& midi, MidiOutputEndpoint& output, RenderContext& context) {
  forwarded_ = context.getForwardMidi() && !output.isReWirePort;
  if (forwarded_) context.forwardMidi(midi, &output);
  for (unsigned i = 0; i < context.controlFrames; ++i) {
    if (!midi.midi()[i]) continue;
    lastDue_ = context.passHostTime + i * context.hostTicksPerControlFrame;
    if (!forwarded_) output.addMidiEvents(midi.midi()[i], lastDue_);
    for (const MidiEvent* event = midi.midi()[i]; event; event = event->getNextEvent()) track(event);
  }
}

void MidiDirectPort::postRender(RenderContext* context) {
  if (formerOutput_ && context->controlFrames) endNotesOfFormerOutput(*context);
  if (isInput() && (isConnected() || hasLastEvents()) && outputEndpoint_)
    send(*getMediaBuffer(context), *outputEndpoint_, *context);
  Port::postRender(context);
}

}  // namespace quarlo_model
