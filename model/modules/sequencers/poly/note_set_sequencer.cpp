/*
 * Turns steps that are sets of notes into chords, for playing, recording, MIDI files and random
 * edits. A set is kept as the words of a bitmap in integer lanes; notesOf() reads them and
 * setNotes() writes back the words that differ, and the edits here build on these two. While a
 * gate is held, renderNoteEvents() compares the step's rows and key offset with those that were
 * started last, to see whether the chord must change. Realtime recording also shares a flag, which
 * has to be cleared before the events of a call are handled.
 */
#include "model/modules/sequencers/poly/note_set_sequencer.h"
#include "model/media/files/k_midi_file.h"
#include "model/modules/sequencers/midi_import.h"
#include "model/music/scale.h"

namespace quarlo_module {

void NoteSetSequencer::initSelf() {
  MonoNote::initSelf();
  moduleSize_ = kCompact;
}

// The lanes hold signed integers. A word with its top bit set is stored as a negative number, and
// the cast gives the same bits back.
music::NoteSet NoteSetSequencer::notesOf(int step) const {
  return {{uint32_t(intValue(kPnPitchBitmap1ID, step)), uint32_t(intValue(kPnPitchBitmap2ID, step)),
           uint32_t(intValue(kPnPitchBitmap3ID, step)), uint32_t(intValue(kPnPitchBitmap4ID, step))}};
}

void NoteSetSequencer::setNotes(int step, const music::NoteSet& notes) {
  const music::NoteSet before = notesOf(step);
  // Equal words are skipped, so an edit of one note writes one lane and leaves the others
  // untouched.
  for (int word = 0; word < music::NoteSet::kWords; ++word)
    if (notes.words[word] != before.words[word]) setStep(kBitmapLanes[word], step, int(notes.words[word]));
}

void NoteSetSequencer::setNoteValue(int step, int row) {
  music::NoteSet notes = notesOf(step);
  // A flip, not a set: the same row given twice takes the note out again.
  notes.flip(row);
  setNotes(step, notes);
}

void NoteSetSequencer::addOneRandomNote(unsigned laneId, int step) {
  constexpr int kRows = music::NoteSet::kWordSize;
  // A random value of 1 would give kRows, one past the last row of the word; the limit keeps the
  // shift inside it.
  const uint32_t row = 1u << std::min(int(random() * kRows), kRows - 1);
  setIntParamById(laneId, unsigned(step), int(uint32_t(getIntParamById(laneId, unsigned(step))) ^ row));
}

void NoteSetSequencer::handleEvent(Event* event) {
  // The notes go first, then the base gets the same event for what it keeps itself.
  if (event->getEventType() == kSeqZeroPitches) clearSequence();
  MonoNote::handleEvent(event);
}

void NoteSetSequencer::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  MonoNote::olh_addAllPropertiesForUi(domain, ui, messages);
  addModuleSizeForUi(domain, ui, messages);
}

// Playing -------------------------------------------------------------------------------------------------------------

void NoteSetSequencer::addPitchesOf(int step, float offset, music::WantedChord& chord) const {
  // The offset is added before quantizing, so a chord that is transposed still lands on the scale.
  const int scale = intValue(kMnQuantizeModeID), root = intValue(kNsBasePitchNoteID);
  notesOf(step).forEach([&](int row) { chord.add(music::quantizePitch(float(row) + offset, scale, root)); });
}

void NoteSetSequencer::renderNoteEvents(RenderContext*, NoteFrame f, MidiEvent** out, NoteList& sounding) {
  const bool own = &sounding == &soundingNotes_;
  const bool isHeld = f.gate > 0 && f.legato;
  // Leaves before any parameter is read when nothing begins, ends or is tied over.
  if (!isHeld && !f.noteOn && !f.noteOff) return;
  const float offset = octaveOffset() + float(intValue(kNsSemitoneOffsetID)) + f.transposition;
  const music::NoteSet rows = notesOf(f.step);
  // Offsets of 12.3 and 12.9 both give 12, so a small bend doesn't start the chord anew; 13.0
  // does.
  const float key = std::floor(offset);  // of the first row: all move together
  // With nothing sounding, a held gate starts a chord only on a new step, so a step without notes
  // isn't tried again on each frame. With notes sounding, other rows or another key are what
  // counts.
  const bool hasMoved = sounding.empty() ? f.isNewStep : rows != soundingRows_ || key != soundingOffset_;
  if (isHeld && hasMoved) f.noteOn = true;  // the gate stays open
  if (!f.noteOn && !f.noteOff) return;

  music::WantedChord wanted(f.channel, f.velocity);
  // On a plain note-off the wanted chord stays empty, so changeChord() is given no notes that
  // should go on.
  if (f.noteOn) addPitchesOf(f.step, offset, wanted);
  music::changeChord(sounding, wanted.notes(), f.legato, noteSender(out, f.frame));
  // The remembered rows and offset describe soundingNotes_; a list of someone else's must not
  // overwrite them.
  if (!own) return;
  soundingRows_ = rows;
  soundingOffset_ = key;
}

// Recording -----------------------------------------------------------------------------------------------------------

void NoteSetSequencer::stepRecHandleAllEvents(RenderContext*, int, unsigned) {
  // Without a chord nothing is written and the cursor stays on its step.
  const music::NoteSet chord = collectStepRecChord();
  if (chord.empty()) return;
  setNotes(cursorStep(), chord);
  // Has to come before the cursor moves, since cursorStep() is read anew: afterwards the gate
  // would land on the next step.
  if (intValue(kNsRecModWheelAsGateID) == 1) setStep(kNsGateLenID, cursorStep(), modWheelValue_);
  incrementCursor();
}

void NoteSetSequencer::realtimeRecHandleAllEvents(RenderContext* context, int step, MidiEvent** out, unsigned frame) {
  // Cleared once for all events of this call, so that notes which arrive together count as one
  // chord.
  rtRecOverrideDone_ = false;
  for (const Ref<MidiEvent>& event : realtimeRecEvents_)
    if (event->isNoteOnEquivalent()) realtimeRecHandleEvent(event, context, out, frame);
  realtimeRecProcessNoteOffs(context, step, out, frame);
}

void NoteSetSequencer::realtimeRecOverrideCurrStep(RenderContext*, const HeldNote& note, int step, unsigned) {
  handleRealtimeMidiEvent(note, step);
  // exchange() answers the old value, which is false for the first note alone. The notes after it
  // join the step without untying the one before again.
  if (!std::exchange(rtRecOverrideDone_, true)) untieStepBefore(step);
}

void NoteSetSequencer::realtimeRecSetPitch(const HeldNote& note, int step) {
  // setNoteValue() flips, so without this question a key that is played twice into a step would
  // erase itself.
  if (!bitValueForNoteNum(note.pitch(), step)) setNoteValue(step, note.pitch());
}

// MIDI files ----------------------------------------------------------------------------------------------------------

void NoteSetSequencer::writeNotes(KMidiFile& file, unsigned eventType, int step, double beat) const {
  // Note-ons and note-offs are built from the same chord, quantizing included, so the offs name
  // the keys that the ons have started.
  music::WantedChord chord(0, velocityTotalForStep(step));
  addPitchesOf(step, octaveOffset(), chord);
  for (const SoundingNote& note : chord.notes())
    file.writeMidiEvent(MidiEvent::newMidiEvent(mm(), eventType, note.channel, note.noteNum, note.velocity), beat);
}

void NoteSetSequencer::writeNoteOnsToMidiFile(KMidiFile& file, int step, double beat) const {
  writeNotes(file, quarlo_event::kNoteOn, step, beat);
}
void NoteSetSequencer::writeNoteOffsToMidiFile(KMidiFile& file, int step, double beat) const {
  writeNotes(file, quarlo_event::kNoteOff, step, beat);
}

void NoteSetSequencer::importNotes(const sequencer::ImportedSteps& steps) {
  // Needed first, because the loop adds to whatever a step already holds.
  clearSequence();
  for (const sequencer::ImportedSteps::Note& note : steps.notes) {
    music::NoteSet notes = notesOf(note.step);
    notes.set(music::toWhole(note.number));
    setNotes(note.step, notes);
    // A step has one velocity for its whole chord: of two notes with 0.5 and 0.8 on a step, the
    // one that comes later in the list decides.
    setStep(kNsVelocityID, note.step, note.velocity);
  }
}

// Edits and evolution -------------------------------------------------------------------------------------------------

void NoteSetSequencer::clearSequence() {
  // Takes out notes only; the other lanes keep their values.
  for (int step = 0; step < seqSize(); ++step) clearStep(step);
}

void NoteSetSequencer::zeroOutStep(int step) {
  clearStep(step);
  MonoNote::zeroOutStep(step);
}

void NoteSetSequencer::randomizeParam(unsigned id, unsigned index, RandomNumber* generator) {
  // The comparison needs the four ids to follow each other without a gap.
  if (id < kPnPitchBitmap1ID || id > kPnPitchBitmap4ID) return MonoNote::randomizeParam(id, index, generator);
  randomizeBitmap(id, index, generator);
}

void NoteSetSequencer::shiftBitmapValues(int step, int semitones) {
  setNotes(step, notesOf(step).shifted(random() >= 0.5f ? semitones : -semitones));
}

void NoteSetSequencer::removeANote() {
  const bool fromTop = random() <= 0.5f;
  // The search gives up after a few tries, so in a sparse pattern it can answer -1, and then no
  // note is removed. The row that is flipped below is known to be set, which makes the flip a
  // removal.
  const int step = findRandomStep([this](int candidate) { return !notesOf(candidate).empty(); });
  if (step >= 0) setNoteValue(step, notesOf(step).lowest(fromTop));
}

void NoteSetSequencer::performTransformation(int number, ParamValueArray* args) {
  // Zero means that the number is no shift, and it goes on to the switch.
  if (const int semitones = semitonesMovedBy(number)) return shiftBitmapValues(getARandomStep(), semitones);
  switch (number) {
    case kEvoSwapPitches:
      return swapTwoRandomSteps(kBitmapLanes);
    case kEvoToggleMiddleNote:
      // Rows count semitones from octave 0: octave 5 and note 7 give row 67. A note that is
      // already there is taken out.
      return setNoteValue(getARandomStep(), 12 * getAWeightedOctave() + getARandomNote());
    case kEvoToggleAnyNote:
      return setNoteValue(getARandomStep(), 12 * getARandomOctave() + getARandomNote());
    case kEvoRemoveNote:
      return removeANote();
  }
  MonoNote::performTransformation(number, args);
}

void NoteSetSequencer::addSupportedEvoTransformations(ParamValueArray* supported) {
  for (int number : {kEvoToggleMiddleNote, kEvoToggleAnyNote, kEvoRemoveNote}) supported->add(number);
  MonoNote::addSupportedEvoTransformations(supported);
}

void NoteSetSequencer::setupDefaultEvolveSettings() {
  addEvolveSettings({{0, kEvoSwapPitches, 50}, {0, kEvoToggleMiddleNote, 10}, {0, kEvoRemoveNote, 10}});
  addGateAndVelocityEvolveSettings();
}

}  // namespace quarlo_module
