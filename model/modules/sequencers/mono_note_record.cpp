// Steps from a keyboard: one at a time at the cursor, or played along with the sequence.
#include "model/media/files/k_midi_file.h"
#include "model/modules/sequencers/midi_import.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/note_step.h"
#include "model/music/scale.h"

namespace quarlo_module {

void MonoNote::stepRecHandleAllEvents(RenderContext*, int, unsigned) {
  const MidiEvent* note = nullptr;
  for (const Ref<MidiEvent>& event : perfCtlrEvents_) {
    const int move = handleModAndPitchWheel(event);
    if (move && getIntParamById(kSeqUsePitchWheelForCursorID)) move > 0 ? incrementCursor() : decrementCursor();
    if (event->isNoteOnEquivalent()) note = event;
  }
  if (!note) return;
  const unsigned step = unsigned(getIntParamById(kSeqCursorID));
  setFloatParamById(
      kSeqStepValueID, step,
      float(music::recordedInterval(note->getNoteNum(), getBaseNoteNumber(), getFloatParamById(kSeqMinValueID),
                                    getFloatParamById(kSeqMaxValueID))));
  if (getIntParamById(kNsRecVelocityID)) setFloatParamById(kNsVelocityID, step, note->getVelocity());
  if (getIntParamById(kNsRecModWheelAsGateID) == 1) setFloatParamById(kNsGateLenID, step, modWheelValue_);
  incrementCursor();
}

void MonoNote::endOwnNotes(RenderContext* context, unsigned frame) {
  forceNotesOff(context, soundingNotes_, frame);
  soundingNotes_.clear();
}

// The keys are heard as they are played. A key that comes late in a step waits for the next one.
void MonoNote::realtimeRecHandleAllEvents(RenderContext* context, int step, MidiEvent** out, unsigned frame) {
  const auto echo = [&](const MidiEvent* event) {
    addMidiOutputEvent(out, frame, static_cast<MidiEvent*>(const_cast<MidiEvent*>(event)->clone()));
  };
  const MidiEvent* note = nullptr;
  for (const Ref<MidiEvent>& event : realtimeRecEvents_)
    if (event->isNoteOnEquivalent()) note = event;
  if (note) {
    realtimeRecChords_.clear();
    realtimeRecChords_.noteOn(note);
    bool isNextStep = false;
    const int target = getStepNumForRealtimeRec(&isNextStep);
    if (!isNextStep && realtimeRecChords_.numNotes()) {
      endOwnNotes(context, frame);
      handleRealtimeMidiEvent(realtimeRecChords_.getNoteList()[0], target);
      realtimeRecChords_.setStep(0, target);
      untieStepBefore(target);
    }
    echo(note);
    echoedNotes_.push_back({note->getChannel(), note->getNoteNum(), note->getVelocity()});
  }
  for (const Ref<MidiEvent>& event : realtimeRecEvents_) {
    if (!event->isNoteOffEquivalent()) continue;
    realtimeRecNoteOff(context, step, frame);
    realtimeRecChords_.noteOff(event);
    echo(event);
    std::erase_if(echoedNotes_, [&](const SoundingNote& n) {
      return n.noteNum == event->getNoteNum() && n.channel == event->getChannel();
    });
  }
}

void MonoNote::untieStepBefore(int step) {
  const unsigned before = unsigned(prevStepFor(step));
  if (getFloatParamById(kNsGateLenID, before) == 1) setFloatParamById(kNsGateLenID, before, 0.9f);
}

// A key that is held fills the step until it is let go.
void MonoNote::handleRealtimeMidiEvent(const HeldNote& note, int step) {
  realtimeRecSetPitch(note, step);
  if (getIntParamById(kNsRecVelocityID)) setFloatParamById(kNsVelocityID, unsigned(step), note.velocity);
  setFloatParamById(kNsGateLenID, unsigned(step), 1);
  resetGateGenerator();
  setIntParamById(kNsMuteStepID, unsigned(step), 0);
}

void MonoNote::raiseRange(int interval) {
  const int range = getIntParamById(kSeqRangeID);
  if (const int needed = music::rangeForInterval(range, interval); needed != range)
    setIntParamById(kSeqRangeID, needed);
}

void MonoNote::realtimeRecSetPitch(const HeldNote& note, int step) {
  raiseRange(music::toWhole(note.noteNum) - getBaseNoteNumber());
  setFloatParamById(kSeqStepValueID, unsigned(step),
                    float(music::recordedInterval(note.noteNum, getBaseNoteNumber(), getFloatParamById(kSeqMinValueID),
                                                  getFloatParamById(kSeqMaxValueID))));
}

void MonoNote::realtimeRecNoteOff(RenderContext* context, int step, unsigned frame) {
  setFloatParamById(kNsGateLenID, unsigned(step),
                    music::recordedGate(stepTimer_.getTimeRemaining(), stepTimer_.getTimerLength()));
  endOwnNotes(context, frame);
}

void MonoNote::realtimeRecNewStep(int step) {
  const int writtenStep = realtimeRecChords_.getNoteList()[0].step;
  if (writtenStep >= 0) {
    setFloatParamById(kNsGateLenID, unsigned(writtenStep), 1);
  } else {
    untieStepBefore(step);
  }
  for (size_t i = 0; i < realtimeRecChords_.numNotes(); ++i) {
    handleRealtimeMidiEvent(realtimeRecChords_.getNoteList()[i], step);
    realtimeRecChords_.setStep(i, step);
  }
}

void MonoNote::realtimeRecAllNotesOff() {
  debug("MonoNote.realtimeRecAllNotesOff\n");
  setForceNotesOff(true);
}

// MIDI files ---------------------------------------------------------------------------------------------------------

float MonoNote::pitchTotalForStep(int step) const {
  const float pitch =
      music::limitValue(getFloatParamById(kSeqStepValueID, unsigned(step)) + float(getBaseNoteNumber()), 0, 127);
  const int scale = getIntParamById(kMnQuantizeModeID);
  return scale > 0 ? music::limitValue(music::quantizePitch(pitch, scale, getIntParamById(kNsBasePitchNoteID)), 0, 127)
                   : pitch;
}

void MonoNote::writeNoteOnsToMidiFile(KMidiFile& file, int step, double beat) const {
  file.writeMidiEvent(MidiEvent::newNoteOnEvent(mm(), 0, pitchTotalForStep(step), 0.5f), beat);
}
void MonoNote::writeNoteOffsToMidiFile(KMidiFile& file, int step, double beat) const {
  file.writeMidiEvent(MidiEvent::newNoteOffEvent(mm(), 0, pitchTotalForStep(step), 0.5f), beat);
}

// The first note becomes the base of all intervals.
void MonoNote::importNotes(const sequencer::ImportedSteps& steps) {
  const int base = music::toWhole(steps.notes[0].number);
  setIntParamById(kNsSemitoneOffsetID, 0);
  setIntParamById(kNsBasePitchOctaveID, base / 12);
  setIntParamById(kNsBasePitchNoteID, base % 12);
  for (int i = 0; i < steps.numNotes; ++i) {
    const sequencer::ImportedSteps::Note& note = steps.notes[size_t(i)];
    const int interval = music::toWhole(note.number) - base;
    raiseRange(interval);
    setStep(kSeqStepValueID, note.step, music::limitValue(float(interval), -48, 48));
    setStep(kNsVelocityID, note.step, note.velocity);
  }
}

}  // namespace quarlo_module
