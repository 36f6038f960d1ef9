// Recording of a stack's output: takes on the disk, and the clips of its presets.
#include "model/media/files/file_names.h"
#include "model/rack/document/group.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/document/session.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/record_command.h"

namespace quarlo_model {

// The number in the name is the stack's index in the session, or 1 when it stands alone. The text
// is sanitized last, after the number has been added.
String* Group::getRecName() const {
  quarlo_base::PoolText text = numberedName(name ? name->view() : "", session_ ? getIndexInSession() : 1);
  sanitizeInPlace(text);
  return String::newFromCString(mm(), text);
}

// Both kinds of take are recorded at the main output port of the output module. Without that
// module there is no port, and callers must handle null.
Port* Group::recordingPort(PortType type) const {
  return groupOut_ ? groupOut_->getPort(type, kOutputPort, kMainPort) : nullptr;
}

// A take that runs goes on.
void Group::armRecording(PortType type) {
  Port* port = recordingPort(type);
  if (!port) return error("Group %s, no group out mod!\n", type == kAudioPort ? "enableAudioRec" : "disableMidiRec");
  if (!port->getRecorder() || !port->getRecorder()->isRecording()) port->enableRecording(getRecName(), getEntityId());
}

void Group::startRecording(PortType type) {
  const Port* port = recordingPort(type);
  PortRecorder* recorder = port ? port->getRecorder() : nullptr;
  // Does nothing without an armed port, a session to name the take, or an engine context to give
  // the beat. A running take isn't started again, so repeated calls are harmless to it.
  if (!recorder || recorder->isRecording() || !session_ || !engineContext_) return;
  const auto* clock = dynamic_cast<const MasterClock*>(getMasterClock());
  double beat = as<RenderContext>(engineContext_)->currentBeat;
  // When stopped, the earlier of the two beats counts: with 16 in the context and the clock
  // already back at 0, the take starts at 0.
  if (clock && !isTransportRunning()) beat = std::min(beat, clock->getCurrBeat());  // it may just have gone back
  recorder->startRecording(session_->getPathName(), session_->getTakeNumber(), beat);
}

// Ends the take at the context's current beat, or at 0 without a context. No port or no recorder
// means there is nothing to stop.
void Group::stopRecording(PortType type) {
  const Port* port = recordingPort(type);
  if (PortRecorder* recorder = port ? port->getRecorder() : nullptr)
    recorder->stopRecording(engineContext_ ? as<RenderContext>(engineContext_)->currentBeat : 0);
}

// Both follow the transport, while the tracks record.
void Group::checkStartOrStopRecording(bool transportRunning) {
  for (const PortType type : {kAudioPort, kMidiPort}) checkStartOrStopRecording(type, transportRunning);
}

void Group::checkStartOrStopRecording(PortType type, bool transportRunning) {
  // All three must hold to record: transport, track recording and the stack's own switch for this
  // type. If one drops out, the take is stopped, so this can be called at any change of them.
  const bool tracksRecord = engineContext_ && as<RenderContext>(engineContext_)->trackRecord;
  const bool armed = type == kAudioPort ? audioRecEnable_ : midiRecEnable_;
  transportRunning&& tracksRecord&& armed ? startRecording(type) : stopRecording(type);
}

void Group::setRecEnable(unsigned propertyId, bool enable, Object* value) {
  // A session that can't record refuses: the flag stays as it was, and the 0 sent back tells the
  // sender's switch to go off.
  if (enable && session_ && !session_->canRecord()) return notifyProperty(propertyId, Integer::newInteger(mm(), 0));
  const PortType type = propertyId == kGroupAudioRecEnable ? kAudioPort : kMidiPort;
  (type == kAudioPort ? audioRecEnable_ : midiRecEnable_) = enable;
  notifyProperty(propertyId, value);
  if (enable) {
    armRecording(type);
    // Audio waits for track recording as well as the transport, and is stopped if either is
    // missing; the MIDI path below asks for the transport alone.
    if (type == kAudioPort) return checkStartOrStopRecording(type, isTransportRunning());
    if (isTransportRunning()) startRecording(type);  // MIDI starts at once
    return;
  }
  Port* port = recordingPort(type);
  if (!port) return error("Group %s, no group out mod!\n", type == kAudioPort ? "disableAudioRec" : "disableMidiRec");
  // Ends the take while the port is still enabled, since stopRecording gets the recorder from that
  // port.
  stopRecording(type);
  port->disableRecording();
}

// Gives a used buffer back to the recorder of its own type, told by the event type. The buffer
// leaves the command in any case; if the recorder has gone meanwhile, the local reference lets go
// of it on return.
void Group::recycleRecordBuffer(RecordCommand* command) {
  if (!command) return;
  const bool audio = command->getEventType() == quarlo_event::kAudioRecordBufferBack;
  const Port* port = recordingPort(audio ? kAudioPort : kMidiPort);
  const Ref<Object> taken = command->takeMediaBuffer();
  auto* buffer = dynamic_cast<MediaBuffer*>(taken.get());
  if (port && port->getRecorder() && buffer) port->getRecorder()->recycleBuffer(buffer);
}

// Clips ---------------------------------------------------------------------------------------------------------------

MidiClip* Group::storeClip(PresetDetail* detail, MidiClip* recorded) {
  // Holds the old clip while the preset's reference is overwritten in the next steps; it may be
  // handed back for recording.
  const Ref<MidiClip> previous = detail->midiClip;
  const bool reuse = previous && previous->getClipState() != kClipDone;  // that one may still be read elsewhere
  detail->midiClip = recorded;
  detail->clipState = kClipRecording;
  notifyProperty(kGroupClipState, Integer::newInteger(mm(), detail->clipState));
  if (!reuse) return nullptr;
  // The local reference ends with this method, so the clip goes through autorelease before it is
  // returned as a plain pointer.
  previous->autorelease();
  return previous;
}

// Answers the clip to record into next; null: a new one.
MidiClip* Group::swapMidiClip(MidiClip* recorded) {
  PresetDetail* detail = getPresetDetail(currPresetNum_);
  if (!detail) {
    error("Group::swapMidiClip, no preset detail!!\n");
    return nullptr;
  }
  if (!modelIsHeld()) return storeClip(detail, recorded);
  // While the model is held, the preset isn't touched. The clip waits here for render() to store
  // it, together with the preset's id rather than its number, since numbers can come to mean
  // another preset. There is one such place: a later clip replaces one still waiting.
  waitingClip_ = recorded;
  waitingClipPresetId_ = detail->presetId;
  return nullptr;
}

AudioClip* Group::swapAudioClip(AudioClip* recorded) {
  constexpr unsigned kCapacity = 128;
  PresetDetail* detail = getPresetDetail(currPresetNum_);
  if (!detail) {
    error("Group::swapAudioClip, no preset detail!!\n");
    return nullptr;
  }
  const Ref<AudioClip> previous = detail->audioClip;
  detail->audioClip = recorded;
  // Unlike the MIDI swap, this stores at once and always hands back a clip when the preset exists.
  // The old one is reused if it isn't done and the model isn't held; otherwise a new one of
  // kCapacity is made.
  const bool reuse = previous && previous->getClipState() != kClipDone && !modelIsHeld();
  return reuse ? as<AudioClip>(previous->autorelease()) : AudioClip::newAudioClip(mm(), kCapacity);
}

MidiClip* Group::extractMidiClipForPreset() {
  const PresetDetail* detail = getPresetDetail(currPresetNum_);
  if (!detail || !detail->midiClip) return nullptr;
  // The length is set on a copy, so the preset's own clip keeps the length it was recorded with.
  auto* clip = cloneOf(detail->midiClip);
  clip->setLengthInBeats(float(detail->lengthInBeats));
  return clip;
}

void Group::setCurrPresetClipStale() {
  PresetDetail* detail = getPresetDetail(currPresetNum_);
  // Acts on the step from recording to done alone, so a second call neither changes the state nor
  // notifies again.
  if (!detail || detail->clipState != kClipRecording) return;
  detail->clipState = kClipDone;
  notifyProperty(kGroupClipState, Integer::newInteger(mm(), detail->clipState));
}

}  // namespace quarlo_model
