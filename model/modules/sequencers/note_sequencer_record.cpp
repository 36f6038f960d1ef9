// What all note sequencers share in taking steps from a keyboard.
#include "model/modules/sequencers/note_sequencer.h"
#include "model/modules/sequencers/note_step.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

using namespace quarlo_event;

// Keys that were down in another mode are let go unseen, so they are forgotten here. A preset may switch it too.
void NoteSequencer::followRecordingSwitches() {
  const bool steps = records(kStepRecording), realtime = records(kRealtimeRecording);
  if (steps == recordedSteps_ && realtime == recordedRealtime_) return;
  recordedSteps_ = steps;
  recordedRealtime_ = realtime;
  stepRecKeys_ = stepRecChord_ = {};
  realtimeRecChords_.clear();
  if (!echoedNotes_.empty()) realtimeRecAllNotesOff();
}

void NoteSequencer::markIfRecorded(const EventList& keys) {
  if (std::ranges::any_of(keys, [](const auto& event) { return event->isNoteOnEquivalent(); })) setSessionChanged();
}

void NoteSequencer::recordSteps(RenderContext* context, const StepBuffers& b, unsigned i) {
  if (!records(kStepRecording)) return;
  for (MidiEvent* event = b.midiIn[i]; event; event = event->getNextEvent())
    perfCtlrEvents_.emplace_back(cloneOf(event));
  if (perfCtlrEvents_.empty()) return;
  markIfRecorded(perfCtlrEvents_);
  stepRecHandleAllEvents(context, currStep(), i);
  perfCtlrEvents_.clear();
}

void NoteSequencer::recordRealtime(RenderContext* context, const StepBuffers& b, unsigned i, int step) {
  if (records(kRealtimeRecording)) {
    for (MidiEvent* event = b.midiIn[i]; event; event = event->getNextEvent())
      realtimeRecEvents_.emplace_back(cloneOf(event));
    markIfRecorded(realtimeRecEvents_);
    realtimeRecHandleAllEvents(context, step, b.midiOut, i);
  }
  realtimeRecEvents_.clear();
}

// What a performance controller plays. What nobody wants now isn't heard later.
void NoteSequencer::sendThru(const StepBuffers& b, unsigned i) {
  if (perfCtlrEvents_.empty()) return;
  if (intValue(kSeqMidiInputModeID) == kInputThru)
    for (const Ref<MidiEvent>& event : perfCtlrEvents_) {
      playedThrough_.track(event);
      portOf(kNsMidiOutPortID)->receive(event, i);
    }
  perfCtlrEvents_.clear();
}

// With the end of the block, behind what it still has played.
void NoteSequencer::perfCtlrLetsGo() {
  Sequencer::perfCtlrLetsGo();
  perfCtlrHasLetGo_ = true;
}

// A key is heard while it is recorded, and until the recording ends at the latest.
void NoteSequencer::echoKey(const MidiEvent* event, MidiEvent** out, unsigned frame) {
  const SoundingNote key{event->getChannel(), music::limitValue(event->getNoteNum(), 0, midi::kHighestNote),
                         event->getVelocity()};
  const auto isSame = [&](const SoundingNote& note) { return note.sameKey(key); };
  const bool wasHeld = std::erase_if(echoedNotes_, isSame) > 0;
  const bool isOn = event->isNoteOnEquivalent();
  // Without its own beginning, an end would cut off a note of the sequence.
  if (wasHeld || (isOn && std::erase_if(soundingNotes_, isSame))) sendNote(out, frame, key, false);
  if (!isOn) return;
  sendNote(out, frame, key, true);
  echoedNotes_.push_back(key);
}

void NoteSequencer::followWheels(const MidiEvent* event) {
  const int move = handleModAndPitchWheel(event);
  if (move && intValue(kSeqUsePitchWheelForCursorID)) move > 0 ? incrementCursor() : decrementCursor();
}

music::NoteSet NoteSequencer::collectStepRecChord() {
  for (const Ref<MidiEvent>& event : perfCtlrEvents_) {
    followWheels(event);
    const int note = music::toWhole(event->getNoteNum());
    if (event->isNoteOffEquivalent()) stepRecKeys_.set(note, false);
    if (!event->isNoteOnEquivalent()) continue;
    stepRecKeys_.set(note);
    stepRecChord_.set(note);
  }
  return stepRecKeys_.empty() ? std::exchange(stepRecChord_, {}) : music::NoteSet{};
}

int NoteSequencer::getStepNumForRealtimeRec(bool* isNextStep) const {
  const bool next = music::belongsToNextStep(stepTimer_.getTimeRemaining(), stepTimer_.getTimerLength());
  if (isNextStep) *isNextStep = next;
  return next ? run_.nextStep : currStep();
}

void NoteSequencer::clearRealtimeRecEvents() {
  realtimeRecChords_.clear();
  stepRecKeys_ = stepRecChord_ = {};
  Sequencer::clearRealtimeRecEvents();
}

int NoteSequencer::handleModAndPitchWheel(const MidiEvent* event) {
  if (event->getEventType() == kControlChange && event->getCcNum() == midi::kModWheel)
    modWheelValue_ = event->getCcValue();
  if (event->getEventType() != kPitchWheel) return 0;
  const float amount = event->getBendAmount();
  const bool leavesCentre = std::exchange(prevBendAmount_, amount) == 0;
  return !leavesCentre ? 0 : amount > 0 ? 1 : amount < 0 ? -1 : 0;
}

}  // namespace quarlo_module
