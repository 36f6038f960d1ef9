// Steps from a keyboard: one at a time at the cursor, or played along with the sequence.
#include "model/media/files/k_midi_file.h"
#include "model/modules/sequencers/midi_import.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/note_step.h"
#include "model/music/scale.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

namespace {
// Gives null when the events hold no note-on. The pointer is borrowed from the list, so it must
// not be kept longer than the events are.
const MidiEvent* getLastNoteOn(std::span<const Ref<MidiEvent>> events) {
  const MidiEvent* last = nullptr;
  for (const Ref<MidiEvent>& event : events)
    if (event->isNoteOnEquivalent()) last = event;
  return last;
}
}  // namespace

void MonoNote::stepRecHandleAllEvents(RenderContext*, int, unsigned) {
  // The wheels are followed before the search for a note, so their moves count even in a block
  // where no key goes down.
  for (const Ref<MidiEvent>& event : perfCtlrEvents_) followWheels(event);
  // Keys that arrive in the same block give one step: the last of them is written and the cursor
  // moves once.
  const MidiEvent* note = getLastNoteOn(perfCtlrEvents_);
  if (!note) return;
  const unsigned step = unsigned(cursorStep());
  setFloatParamById(kSeqStepValueID, step,
                    float(music::recordedInterval(note->getNoteNum(), getBaseNoteNumber(), floatValue(kSeqMinValueID),
                                                  floatValue(kSeqMaxValueID))));
  if (intValue(kNsRecVelocityID)) setFloatParamById(kNsVelocityID, step, note->getVelocity());
  // With any other setting the step keeps the gate length it had.
  if (intValue(kNsRecModWheelAsGateID) == 1) setFloatParamById(kNsGateLenID, step, modWheelValue_);
  incrementCursor();
}

// Ends the notes in soundingNotes_; those in echoedNotes_ and manualNotes_ are not touched.
void MonoNote::endOwnNotes(RenderContext* context, unsigned frame) {
  music::endChord(soundingNotes_, noteSender(midiOf(context, kNsMidiOutPortID), frame));
}

void MonoNote::realtimeRecHandleAllEvents(RenderContext* context, int step, MidiEvent** out, unsigned frame) {
  // The note-on is handled before the note-offs. As the list of held keys is cleared first, a
  // release of a different, earlier key in the same block finds no entry and cannot end the gate
  // of the new note.
  if (const MidiEvent* note = getLastNoteOn(realtimeRecEvents_)) {
    realtimeRecChords_.clear();
    realtimeRecHandleEvent(note, context, out, frame);
  }
  realtimeRecProcessNoteOffs(context, step, out, frame);
}

// The keys are heard as they are played. A key that comes late in a step waits for the next one.
void MonoNote::realtimeRecHandleEvent(const MidiEvent* event, RenderContext* context, MidiEvent** out, unsigned frame) {
  // This is the index the key gets if noteOn adds it. The count is compared again below because
  // setStep must not be given an index that was not filled.
  const unsigned place = realtimeRecChords_.numNotes();
  realtimeRecChords_.noteOn(event);
  bool isNextStep = false;
  const int target = getStepNumForRealtimeRec(&isNextStep);
  // A key for the next step writes nothing yet. Its step number stays unset, and a number below 0
  // is what realtimeRecNewStep and realtimeRecProcessNoteOffs take as still waiting.
  if (!isNextStep) {
    realtimeRecOverrideCurrStep(context, {event->getNoteNum(), event->getVelocity(), event->getChannel()}, target,
                                frame);
    if (realtimeRecChords_.numNotes() > place) realtimeRecChords_.setStep(place, target);
  }
  echoKey(event, out, frame);
}

void MonoNote::realtimeRecOverrideCurrStep(RenderContext* context, const HeldNote& note, int step, unsigned frame) {
  // The note that the sequence is playing ends first, so that it does not sound on under the key
  // that replaces it.
  endOwnNotes(context, frame);
  handleRealtimeMidiEvent(note, step);
  untieStepBefore(step);
}

void MonoNote::realtimeRecProcessNoteOffs(RenderContext* context, int step, MidiEvent** out, unsigned frame) {
  for (const Ref<MidiEvent>& event : realtimeRecEvents_) {
    if (!event->isNoteOffEquivalent()) continue;
    const auto& keys = realtimeRecChords_.getNoteList();
    const auto key = std::ranges::find(keys, clampToInt(event->getNoteNum()), &HeldNote::pitch);
    if (key != keys.end()) {  // else it went down before the recording, or another took its place
      // The release counts for the step that is playing now, not for key->step, because a held key
      // may have run on through several steps.
      key->step >= 0 ? realtimeRecNoteOff(context, step, frame) : recordShortKey(*key);
      realtimeRecChords_.noteOff(event);
    }
    // The release is echoed even when the key was not found, so a key echoed earlier also gets its
    // end.
    echoKey(event, out, frame);
  }
}

// A key that was let go before its step begins.
void MonoNote::recordShortKey(const HeldNote& note) {
  constexpr float kShortGate = 0.5f;  // it was held for less than half a step
  bool isNextStep = false;
  const int step = getStepNumForRealtimeRec(&isNextStep);
  // The step is asked for again at the release. If it is no longer the next one, nothing is
  // recorded.
  if (!isNextStep) return;
  handleRealtimeMidiEvent(note, step);
  // This has to follow handleRealtimeMidiEvent, which sets the gate to 1.
  setFloatParamById(kNsGateLenID, unsigned(step), kShortGate);
  untieStepBefore(step);
}

void MonoNote::handleRealtimeRecording(std::span<const Ref<MidiEvent>> events) {
  // This path keeps no held key: the last note-on goes straight into the step with a full gate.
  if (const MidiEvent* note = getLastNoteOn(events))
    handleRealtimeMidiEvent({note->getNoteNum(), note->getVelocity(), note->getChannel()}, getStepNumForRealtimeRec());
}

// A gate of exactly 1 ties a step to the one after it, which would swallow the start of a newly
// recorded note. Such a gate becomes 0.9; one of 0.7 stays as it is.
void MonoNote::untieStepBefore(int step) {
  const unsigned before = unsigned(prevStepFor(step));
  if (floatValue(kNsGateLenID, before) == 1) setFloatParamById(kNsGateLenID, before, 0.9f);
}

// A key that is held fills the step until it is let go.
void MonoNote::handleRealtimeMidiEvent(const HeldNote& note, int step) {
  // The pitch goes first because it may also widen the range of the sequence.
  realtimeRecSetPitch(note, step);
  if (intValue(kNsRecVelocityID)) setFloatParamById(kNsVelocityID, unsigned(step), note.velocity);
  setFloatParamById(kNsGateLenID, unsigned(step), 1);
  resetGateGenerator();
  setIntParamById(kNsMuteStepID, unsigned(step), 0);
}

void MonoNote::realtimeRecSetPitch(const HeldNote& note, int step) {
  // Just a one-octave range is widened; a larger one stays, even if the key lies outside it. This
  // happens before the min and max are read below, so limits that follow the range are already the
  // new ones.
  const int needed = music::rangeForInterval(music::toWhole(pitchOffsetForNoteNum(note.noteNum)));
  if (intValue(kSeqRangeID) == music::kOneOctave && needed != music::kOneOctave) setIntParamById(kSeqRangeID, needed);
  setFloatParamById(kSeqStepValueID, unsigned(step),
                    float(music::recordedInterval(note.noteNum, getBaseNoteNumber(), floatValue(kSeqMinValueID),
                                                  floatValue(kSeqMaxValueID))));
}

void MonoNote::endGateNow(int step) {
  // The step must be the one that stepTimer_ is running, since the gate comes from that timer's
  // remaining time and full length.
  setStep(kNsGateLenID, step, music::recordedGate(stepTimer_.getTimeRemaining(), stepTimer_.getTimerLength()));
}

void MonoNote::realtimeRecNoteOff(RenderContext* context, int step, unsigned frame) {
  endGateNow(step);
  endOwnNotes(context, frame);
}

void MonoNote::realtimeRecNewStep(int step) {
  // At least one key must be held, as entry 0 is read unchecked; renderFrame tests this before the
  // call. A key already written to a step is now held across the border, so that step gets a gate
  // of 1 and ties into the new one. A waiting key starts a new note instead, so the step before is
  // untied.
  const int writtenStep = realtimeRecChords_.getNoteList()[0].step;
  if (writtenStep >= 0) {
    setFloatParamById(kNsGateLenID, unsigned(writtenStep), 1);
  } else {
    untieStepBefore(step);
  }
  for (size_t i = 0; i < realtimeRecChords_.numNotes(); ++i) {
    handleRealtimeMidiEvent(realtimeRecChords_.getNoteList()[i], step);
    // Marks the key as written here, so that the next new step will tie this one in turn.
    realtimeRecChords_.setStep(i, step);
  }
}

// MIDI files ---------------------------------------------------------------------------------------------------------

float MonoNote::pitchTotalForStep(int step) const {
  // The pitch is limited before quantizing and again after it, because quantizing can move it. A
  // base of 120 with an interval of 12 gives 132, which is held at kHighestNote.
  const float pitch =
      music::limitValue(floatValue(kSeqStepValueID, step) + float(getBaseNoteNumber()), 0, midi::kHighestNote);
  const int scale = intValue(kMnQuantizeModeID);
  return scale > 0 ? music::limitValue(music::quantizePitch(pitch, scale, intValue(kNsBasePitchNoteID)), 0,
                                       midi::kHighestNote)
                   : pitch;
}

void MonoNote::writeNoteOnsToMidiFile(KMidiFile& file, int step, double beat) const {
  file.writeMidiEvent(MidiEvent::newNoteOnEvent(mm(), 0, pitchTotalForStep(step), velocityTotalForStep(step)), beat);
}
// The pitch is worked out afresh, so it matches the note-on as long as the step and the scale
// settings do not change between the two calls.
void MonoNote::writeNoteOffsToMidiFile(KMidiFile& file, int step, double beat) const {
  file.writeMidiEvent(MidiEvent::newNoteOffEvent(mm(), 0, pitchTotalForStep(step), velocityTotalForStep(step)), beat);
}

int MonoNote::importKey(const sequencer::ImportedSteps& steps) {
  // The first note becomes the base, so there must be one. Note 64 gives octave 5 and note 4, and
  // the offset is zeroed so that it does not shift the base again.
  const int base = music::toWhole(steps.notes[0].number);
  setIntParamById(kNsSemitoneOffsetID, 0);
  setIntParamById(kNsBasePitchOctaveID, base / 12);
  setIntParamById(kNsBasePitchNoteID, base % 12);
  return base;
}

void MonoNote::importNotes(const sequencer::ImportedSteps& steps) {
  const int base = importKey(steps);
  for (const sequencer::ImportedSteps::Note& note : steps.notes) {
    // Intervals count from the first note: with a base of 60, note 67 is stored as 7. The range
    // grows when a note needs it and never shrinks here. If two notes share a step, the later one
    // stays.
    const int interval = music::toWhole(note.number) - base;
    if (const int needed = music::rangeForInterval(interval); needed > intValue(kSeqRangeID))
      setIntParamById(kSeqRangeID, needed);
    setStep(kSeqStepValueID, note.step, music::limitValue(float(interval), -48, 48));
    setStep(kNsVelocityID, note.step, note.velocity);
  }
}

}  // namespace quarlo_module
