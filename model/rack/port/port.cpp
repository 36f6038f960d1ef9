/*
 * Signals are pulled: whoever needs one calls getMediaBuffer(), which asks the connected ports in
 * turn and merges or scales into the port's own buffer only where that is needed. A pass begins
 * with preRender() and ends with postRender(), which feeds meters and recorder. Connections are
 * bare pointers kept at both ends, so both lists change together. For MIDI, played_ follows the
 * notes that went through the port, and lostNotes_ collects those whose source was cut off, until
 * mergeInputs() ends them.
 */
#include "model/rack/port/port.h"

#include <algorithm>

#include "model/media/media_buffer_video.h"
#include "model/media/pass_part.h"
#include "model/music/gain.h"
#include "model/music/smoothed_gain.h"
#include "model/rack/module/module_stack.h"
#include "model/rack/port/patchbay.h"

namespace quarlo_model {

void Port::init(const PortMeta* meta, int moduleId, Patchbay* patchbay, const EngineContext* context,
                StandardModule* module) {
  meta_ = cloneOf(meta);  // descriptions are shared between threads
  moduleId_ = moduleId;
  patchbay_ = patchbay;
  module_ = module;
  // Comes after meta_ is set, which decides the kind of buffer and its channels.
  reinitializeBuffers(context);
}

void Port::fields(Fields& f) {
  f.own(meta_);
  f.own(buffer_);
  f.own(recorder_);
}

// Its module may be half gone, and so may those at the other ends: nobody is told.
void Port::deInit() {
  // The other ends have bare pointers to this port, which would dangle if they stayed.
  for (Port* other : connectedPorts_) std::erase(other->connectedPorts_, this);
  connectedPorts_.clear();
}

void Port::reinitializeBuffers(const EngineContext* context) {
  const unsigned frames = context->getBufferLengthForType(meta_->portType);
  if (meta_->portType == kAudioPort) {
    buffer_ = MediaBufferAudio::newBuffer(mm(), frames, meta_->numChannels);
  } else if (meta_->portType == kVideoPort) {
    buffer_ = MediaBufferVideo::newBuffer(mm());
  } else {
    buffer_ =
        MediaBuffer::newBuffer(mm(), meta_->portType, EngineContext::getElementSizeForType(meta_->portType), frames);
  }
}

// The id of the module itself comes first; moduleId_ serves ports that have none.
int Port::getModuleId() const { return module_ ? int(module_->getModuleId()) : moduleId_; }
Patchbay* Port::getPatchbay() const { return patchbay_ ? patchbay_ : module_ ? module_->getPatchbay() : nullptr; }

PortRef Port::getPortRef() const {
  // Ids are cut to 16 bits with a sign. A module id of 40000 would turn into -25536, which
  // Patchbay::findPort() takes for a level, so ids have to stay below 32768.
  return {uint16_t(meta_->portType), uint16_t(meta_->portMode), int16_t(meta_->portId), int16_t(getModuleId())};
}

// Connections --------------------------------------------------------------------------------------------------------

Port* Port::getConnectedPort(PortRef ref) const {
  const auto found =
      std::find_if(connectedPorts_.begin(), connectedPorts_.end(), [&](Port* p) { return p->getPortRef() == ref; });
  return found == connectedPorts_.end() ? nullptr : *found;
}

bool Port::isConnectedTo(const Port* other) const {
  return std::find(connectedPorts_.begin(), connectedPorts_.end(), other) != connectedPorts_.end();
}

bool Port::portIsCompatible(PortRef other) const {
  // Same type and opposite direction are enough; subtype and number of channels are not compared.
  return other.portType == meta_->portType && other.portMode != meta_->portMode;
}

void Port::connectPorts(PortRef ref) {
  if (getConnectedPort(ref)) return warn(".. already connected\n");
  if (!portIsCompatible(ref)) return error("Port.connectPorts, ports incompatible\n");
  Patchbay* patchbay = getPatchbay();
  Port* other = patchbay ? patchbay->findPort(ref) : nullptr;
  if (!other) return;                         // its stack may still be to come, or its device away
  if (!isConnectedTo(other)) connect(other);  // a damaged file may know one port by two names
}

void Port::connect(Port* other) {
  // This side goes first, with both of its hooks, and then the other. In between the link is
  // one-way, so portWasConnected() of the first module can't rely on the other port's list yet.
  for (const auto& [own, target] : {std::pair(this, other), std::pair(other, this)}) {
    if (own->module_) own->module_->portWillBeConnected(own, target);
    own->connectedPorts_.push_back(target);
    if (own->module_) own->module_->portWasConnected(own, target);
  }
}

void Port::disconnectPorts(PortRef ref) {
  Port* other = getConnectedPort(ref);
  if (!other) return error(".. disconnectPorts, bad port ref\n");
  disconnect(other);
}

void Port::disconnectAll() {
  while (isConnected()) disconnect(connectedPorts_.back());
}

void Port::disconnect(Port* other) {
  // Whichever end is asked, the notes that the output holds go to the lostNotes_ of the input. If
  // a cable is pulled while a key is down, the note-off no longer comes this way; the input ends
  // the note itself when it next merges.
  if (meta_->portType == kMidiPort) isInput() ? other->addHeldNotes(lostNotes_) : addHeldNotes(other->lostNotes_);
  for (const auto& [own, target] : {std::pair(this, other), std::pair(other, this)}) {
    if (own->module_) own->module_->portWillBeDisconnected(own, target);
    std::erase(own->connectedPorts_, target);
    if (own->module_) own->module_->portWasDisconnected(own, target);
  }
}

bool Port::updateConnections(const ParamValueArray* refs) {
  // Null leaves all cables as they are, whereas an empty list removes them all. With A and B
  // connected and a list of B and C, A goes, B stays without a break and C is added.
  if (!refs) return false;
  bool changed = false;
  const auto wanted = [&](PortRef ref) {
    return std::any_of(refs->begin(), refs->end(), [&](const ParamValue& v) { return v.asPortRef() == ref; });
  };
  // Backwards, since disconnect() erases the entry at i and those behind it move up.
  for (size_t i = connectedPorts_.size(); i-- > 0;) {
    if (wanted(connectedPorts_[i]->getPortRef())) continue;
    disconnect(connectedPorts_[i]);
    changed = true;
  }
  for (size_t i = 0; i < refs->size(); ++i) {  // by index: a connection may add to the list
    const PortRef ref = refs->get(i).asPortRef();
    if (!namesPort(ref)) continue;
    if (const Port* other = getConnectedPort(ref)) {
      if (!other->isConnectedTo(this)) error(".. 1-way connection!\n");
      continue;
    }
    connectPorts(ref);
    // Also set when connectPorts() found no port, so a reference to an absent one reports a change
    // with each call.
    changed = true;
  }
  return changed;
}

// Rendering ----------------------------------------------------------------------------------------------------------

MediaBuffer* Port::getMediaBuffer(RenderContext* context) {
  MediaBuffer* answer = buffer_;
  if (!answering_) {  // ports wired in a circle hear what was there before
    answering_ = true;
    // The buffer of the source is handed on without a copy. It may have other readers;
    // canUseBufferForProcessing() tells whether it may be written to.
    if (!needsMerging() && !volumeEnabled_) {
      answer = source(*context);
    } else if (const auto rest = PassPart::from(*context, doneControlFrames_, doneAudioFrames_); !rest.isEmpty()) {
      if (needsMerging()) mergeInputs(*context);
      // After a merge, or when source() is this port's own buffer, the scaling happens in place;
      // otherwise the source stays untouched and the result lands here.
      if (volumeEnabled_) applyVolume(needsMerging() ? *buffer_ : *source(*context), *context);
      // Marks this part as done, so that a second reader gets the finished buffer. Without it a
      // volume of 0.5 could be applied twice, giving 0.25. A part of 8 control frames at offset 16
      // leaves 24 here.
      doneControlFrames_ = context->controlFrameOffset + context->controlFrames;
      doneAudioFrames_ = context->audioFrameOffset + context->audioFrames;
    }
    answering_ = false;
  }
  // May still be null, as for an unconnected input of a type without a silent buffer.
  if (answer) answer->adjustBuffers(*context);
  return answer;
}

MediaBuffer* Port::source(RenderContext& context) {
  if (!isInput() || (!isConnected() && inputEndpoint_)) return buffer_;
  if (isConnected()) return connectedPorts_[0]->getMediaBuffer(&context);
  const Patchbay* patchbay = getPatchbay();
  // This silence is shared by all inputs of that type that get it from the patchbay, so a reader
  // must not write into it.
  return patchbay ? patchbay->zeroBufferForType(getPortType()) : buffer_.get();
}

void Port::mergeInputs(RenderContext& context) {
  buffer_->adjustBuffers(context);
  // addFrom() adds to what is there, so the last contents have to go first.
  buffer_->zeroBufferData();
  // The ends go into frame 0; in a part without control frames there is no such slot, and the
  // notes wait.
  if (hasLostNotes() && context.controlFrames) {  // first: what comes now may be the same note anew
    lostNotes_.endAll([this](MidiEvent* end) { addMidiEvent(buffer_->midi()[0], end); });
    endsLostNotes_ = true;
  }
  for (Port* port : connectedPorts_) {
    const MediaBuffer* source = port->getMediaBuffer(&context);
    buffer_->adjustBuffers(context);
    // In a circle the answer can be this very buffer, which must not be added to itself.
    if (source && source != buffer_) buffer_->addFrom(*source);
  }
  // After all cables are in, so that the limit counts their sum. Outputs are followed in
  // postRender() instead.
  if (meta_->portType == kMidiPort) followMidi(context);
}

void Port::applyVolume(const MediaBuffer& source, const RenderContext& context) {
  if (source.getType() != kAudioPort || buffer_->getType() != kAudioPort) return;
  const auto& in = as<const MediaBufferAudio>(source);
  auto& out = as<MediaBufferAudio>(*buffer_);
  out.adjustBuffers(context);
  const unsigned channels = std::min(in.getNumChannels(), out.getNumChannels());
  const size_t frames = std::min(in.getNumActiveElements(), out.getNumActiveElements());
  const float target = mute_ ? 0 : volume_;
  float reached = currVolume_;
  // Each channel starts from the same currVolume_, and the new value is stored after the loop.
  // Stored inside, it would make the second channel start where the first one ended, and the sides
  // would differ during a change.
  for (unsigned c = 0; c < channels; ++c)
    reached = music::applyGain(in.channel(c), out.channel(c), frames, currVolume_, target);
  currVolume_ = reached;
}

bool Port::canUseBufferForProcessing() const {
  // True only if this input is the one reader of its one source. A source that reads through is
  // ruled out, since its buffer belongs to a port further back that may have other readers.
  if (!isInput() || connectedPorts_.size() != 1) return false;
  const Port* source = connectedPorts_[0];
  return source->connectedPorts_.size() == 1 && !source->readsThrough();
}

// What has been played ------------------------------------------------------------------------------------------------

// Modules can be wired in a circle, and one that doubles what it hears makes a flood of a single note. Where cables
// meet or notes are doubled, beyond a measure only those events go on that end something.
void Port::followMidi(const RenderContext& context) {
  constexpr unsigned kMostEvents = 1000;
  // An output that doesn't double notes has no limit in effect.
  const unsigned most = isInput() || mayDouble_ ? kMostEvents : ~0u;
  buffer_->adjustBuffers(context);
  unsigned count = 0;
  for (MidiEvent*& slot : std::span(buffer_->midi(), buffer_->getNumActiveElements())) {
    MidiEvent* last = nullptr;
    for (MidiEvent *event = slot, *next; event; event = next) {
      next = event->getNextEvent();
      // Event 1001 of a pass still goes on if it ends a note in played_; a new note at that point
      // is dropped. Only events that go on are tracked, so played_ matches what listeners get.
      if (++count <= most || played_.wouldEnd(event)) {
        played_.track(event);
        last = event;
      } else if (last) {
        last->setNextEvent(next);
      } else {
        // The event may have the only reference to the rest of the chain. The slot takes its own
        // before the release, or the rest could be freed with it.
        if (next) next->retain();
        slot = next;
        event->release();
      }
    }
  }
  // The flag stays set, so the warning doesn't come again with each pass.
  if (count > most && !std::exchange(isFlooded_, true))
    warn("Port %s of module %d: more than %u MIDI events in a pass. Are its cables in a circle?\n", nameText(),
         getModuleId(), most);
}

// Those at the other ends may not have read what is in the buffer.
void Port::addHeldNotes(NoteTracker& notes) {
  notes.add(played_);
  for (const MidiEvent* event : buffer_->wholeMidi())
    for (; event; event = event->getNextEvent()) notes.doubt(event);
}

void Port::leaveNotes() {
  if (meta_->portType != kMidiPort || isInput()) return;
  // Through the virtual call, so a bus output passes on what the sources of its sibling hold.
  for (Port* port : connectedPorts_) addHeldNotes(port->lostNotes_);
  if (isConnected()) played_.clear();  // else endNotes() tells whoever reads it without a cable: a plug-in's host
  buffer_->clearWholeMidi();           // else it would be heard with each pass
}

// Some devices and hosts send All Notes Off in place of note-offs, which is all that most modules know.
void Port::receive(MidiEvent* event, unsigned frame) {
  if (frame >= buffer_->getNumActiveElements()) return;
  // The single note-offs are added first, and the controller event itself still follows for those
  // who know it.
  if (event->getEventType() == quarlo_event::kControlChange && event->getCcNum() == midi::kAllNotesOff)
    endNotes(frame, event->getChannel());
  addMidiEvent(buffer_->midi()[frame], event);
}

// Else some would hear the last pass twice, and others not at all.
void Port::orderWillChange() {
  if (meta_->portType != kMidiPort) return;
  if (isInput()) {
    // The events lie in the buffers of the sources, so the question goes on to them.
    for (Port* source : connectedPorts_) source->orderWillChange();
    return;
  }
  for (const MidiEvent* event : buffer_->wholeMidi())
    for (; event; event = event->getNextEvent())
      if (!played_.holds(event))
        for (Port* port : connectedPorts_) port->lostNotes_.doubt(event);
  buffer_->clearWholeMidi();
}

void Port::endNotes(unsigned frame, std::optional<unsigned> channel) {
  if (frame >= buffer_->getNumActiveElements()) return;
  MidiEvent** const slots = buffer_->midi();
  // A copy, because played_ knows only what followMidi() has seen. Events of this pass up to the
  // frame are added to it: with frame 5, a note begun at 3 is ended and one begun at 7 is not. The
  // ends go into the buffer, where followMidi() finds them for played_.
  NoteTracker held = played_;
  for (unsigned i = 0; i <= frame; ++i)
    for (const MidiEvent* event = slots[i]; event; event = event->getNextEvent()) held.track(event);
  const auto send = [&](MidiEvent* end) { addMidiEvent(slots[frame], end); };
  channel ? held.endNotes(*channel, send) : held.endAll(send);
}

void Port::preRender(RenderContext* context) {
  // Starting from the offset of the context, nothing of this pass counts as done yet.
  doneControlFrames_ = context->controlFrameOffset;
  doneAudioFrames_ = context->audioFrameOffset;
  buffer_->adjustBuffers(*context);
  // Events are added to the slots, not written over them, so old ones would sound again. Inputs
  // are emptied when they merge.
  if (meta_->portType == kMidiPort && !isInput()) buffer_->zeroBufferData();
}

void Port::postRender(RenderContext* context) {
  // The notes of a port that reads through are followed where they are merged, at its sibling.
  if (meta_->portType == kMidiPort && !isInput() && !readsThrough()) followMidi(*context);
  const bool meters = metering_ && meta_->portType == kAudioPort;
  // A meter or recorder pulls the signal even if nobody else has read this port in the pass.
  const MediaBuffer* buffer = meters || recorder_ ? getMediaBuffer(context) : nullptr;
  endsLostNotes_ = false;
  if (!buffer) return;
  if (meters) meter_.follow(as<const MediaBufferAudio>(*buffer), *context);
  if (!recorder_) return;
  const ModuleStack* stack = module_ ? module_->getGroup() : nullptr;
  recorder_->record(*buffer, *context, stack ? stack->getSessionStandardClockData(context) : nullptr);
}

void Port::enableRecording(const String* name, entityId owner) {
  // Without a name, or for other types, nothing changes and an earlier recorder stays; otherwise a
  // new one takes its place.
  if (name && (meta_->portType == kAudioPort || meta_->portType == kMidiPort))
    recorder_ = PortRecorder::newPortRecorder(mm(), *meta_, name, owner);
}

void Port::checkMeterValues(StandardModule* module, unsigned paramId, unsigned firstIndex) {
  // One item for each channel: with a firstIndex of 4, a stereo port writes items 4 and 5, and
  // only those that changed.
  for (unsigned c = 0; c < meta_->numChannels; ++c)
    if (const float dB = music::ratioToLog(meter_.level(c)); meter_.changed(c, dB))
      module->setFloatParamById(paramId, firstIndex + c, dB);
}

void Port::collectMeterValues(ParamValueArray* list, int paramId) {
  for (unsigned c = 0; c < meta_->numChannels; ++c) {
    const float dB = music::ratioToPowerLog(meter_.level(c));
    if (!meter_.changed(c, dB)) continue;
    // Three entries for each changed channel, in this order, so a reader has to step through the
    // list by three.
    list->add(paramId);
    list->add(int(c));
    list->add(dB);
  }
}

void Port::printConnections() const {
  const PortRef own = getPortRef();
  debug("Port: %s (%p) paramId: %u portRef: %d.%d.%d.%d numConns: %u\n", nameText(), static_cast<const void*>(this),
        meta_->paramId, own.portType, own.portMode, own.portId, own.moduleId, getNumConnectedPorts());
  for (const Port* port : connectedPorts_) {
    const PortRef ref = port->getPortRef();
    debug("  .. TO portName: %s portRef: %d.%d.%d.%d numConns: %u\n", port->nameText(), ref.portType, ref.portMode,
          ref.portId, ref.moduleId, port->getNumConnectedPorts());
  }
}

}  // namespace quarlo_model
