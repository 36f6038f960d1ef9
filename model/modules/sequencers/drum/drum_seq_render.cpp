// All tracks start as the gate opens and end as it closes; keys become hits.
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/note_step.h"

namespace quarlo_module {

// Works through the block frame by frame: finds the step, derives the gate, and turns the gate's
// edges into notes.
void DrumSeq::render(RenderContext* context) {
  const StepBuffers b = stepBuffers(context, cvOf(context, kGateOut), cvOf(context, kNsDivideInPortID));
  if (!beginBlock(context, b)) return;
  if (!context->transportRunning) renderStopped(context, b);
  // When the transport is stopped the loop does nothing, but control still reaches endBlock.
  for (unsigned i = 0; context->transportRunning && i < context->controlFrames; ++i) {
    if (!followRunState(context, b, i)) continue;
    const int step = playStep(context, b, i).step;
    // The value sent to the gate output is the one the edges are taken from, so notes and gate
    // change in the same frame.
    const GateEdges edges = gateEdges(b.gate[i] = gateValue());
    // An opening gate ends the old chord as well, before the new one starts. Without that, notes
    // still held would be forgotten when the next hits are added.
    if (edges.noteOn || edges.noteOff) music::endChord(soundingNotes_, noteSender(b.midiOut, i));
    if (edges.noteOn && !isSilent(step)) renderDrumNoteEvents(b.midiOut, i, step, soundingNotes_);
  }
  endBlock(context, b);
}

void DrumSeq::renderDrumNoteEvents(MidiEvent** out, unsigned frame, int step, NoteList& sounding) {
  constexpr float kHumanizedHits = 0.1f;
  const auto send = noteSender(out, frame);
  for (int track = 0; track < getNumActiveTracks(); ++track) {
    const float hit = hitOf(track, step);
    // Written as a negation so that a velocity that isn't a number counts as no hit too.
    if (!(hit > 0) || intValue(kTrackMute, track)) continue;
    const SoundingNote note{wireChannel(intValue(kTrackChannel, track)), float(getNoteNumForTrack(track)),
                            music::humanizedVelocity(hit, humanizeAt(frame) * kHumanizedHits)};
    const auto isSame = [&](const SoundingNote& other) { return other.sameKey(note); };
    // When two tracks have a hit on the same key and channel, the lower track sounds and the other
    // is skipped, so one note-off is enough to end it. Numbers that can't be played, which key and
    // octave can add up to, are dropped here.
    if (music::isPlayable(note.noteNum) && std::ranges::none_of(sounding, isSame))
      music::addToChord(sounding, note, send);
  }
}

void DrumSeq::playManualNotes(RenderContext* context) {
  // All of these notes start at the first frame of the block.
  renderDrumNoteEvents(midiOf(context, kNsMidiOutPortID), 0, manualStepToPlay_, manualNotes_);
  ModuleType::playManualNotes(context);
}

void DrumSeq::stepRecHandleAllEvents(RenderContext*, int, unsigned) {
  const music::NoteSet chord = collectStepRecChord();
  // Without a finished chord the cursor stays where it is.
  if (chord.empty()) return;
  const float velocity = intValue(kNsRecModWheelAsGateID) == 1 ? modWheelValue_ : 1;
  chord.forEach([&](int note) {
    // Keys that belong to no active track write nothing, yet the cursor moves on after the chord
    // all the same.
    if (const int track = getTrackNumForNote(note); track >= 0)
      setStep(velocityParamIdForTrack(track), cursorStep(), velocity);
  });
  incrementCursor();
}

// A hit that goes to the next step is heard when that plays.
void DrumSeq::realtimeRecHandleAllEvents(RenderContext*, int, MidiEvent** out, unsigned frame) {
  bool isNextStep = false;
  const int step = getStepNumForRealtimeRec(&isNextStep);
  // Two passes: hits are written and their keys echoed first, and releases follow, whichever step
  // the hits went to.
  for (const Ref<MidiEvent>& event : realtimeRecEvents_) {
    if (!event->isNoteOnEquivalent()) continue;
    if (!isNextStep) echoKey(event, out, frame);
    handleRealtimeMidiEvent(event, step);
  }
  for (const Ref<MidiEvent>& event : realtimeRecEvents_)
    if (event->isNoteOffEquivalent()) echoKey(event, out, frame);
}

void DrumSeq::handleRealtimeMidiEvent(const MidiEvent* noteOn, int step) {
  // Doesn't stop at the first match: each active track with this note gets the hit.
  for (int track = 0; track < getNumActiveTracks(); ++track)
    if (getNoteNumForTrack(track) == music::toWhole(noteOn->getNoteNum()))
      setStep(velocityParamIdForTrack(track), step, noteOn->getVelocity());
}

}  // namespace quarlo_module
