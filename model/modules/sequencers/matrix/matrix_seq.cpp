/*
 * Plays a chord for each step from a bitmap of rows, and lets incoming keys transpose it, rewrite
 * the notes of its rows or set its length. Keys arrive through checkMidiInput, which writes row
 * notes and mutes as ordinary parameters; renderFrame reads these back when a gate edge asks for a
 * new chord. The two paths meet only in the parameters, so a note changed by a key is heard from
 * the next edge on. The key mode decides which path a key takes, and the sort order of held keys
 * must follow that mode.
 */
#include "model/modules/sequencers/matrix/matrix_seq.h"
#include "model/music/scale.h"

namespace quarlo_module {

void MatrixSeq::initProductionData() {
  ModuleType::initProductionData();
  updateSortMode();
}

void MatrixSeq::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kSeqNormalizeTimbre:
      return setAllStepValues(kNsVelocityID, 0.5f);
    case kSeqZeroPitches:
      // The row bits are the pitches of a step, so 0 leaves it without a note.
      return setAllStepValues(kPnPitchBitmap1ID, 0);
  }
  ModuleType::handleEvent(event);
}

Object* MatrixSeq::getProperty(unsigned propertyId, int index, Object* arg) {
  if (propertyId == kRowLabelMode) return Integer::newInteger(mm(), rowLabelMode_);
  return ModuleType::getProperty(propertyId, index, arg);
}

void MatrixSeq::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (propertyId != kRowLabelMode) return ModuleType::setProperty(propertyId, index, value, arg);
  const auto* number = dynamic_cast<const Integer*>(value);
  if (!number) return;
  rowLabelMode_ = number->getIntValue();
  notifyProperty(propertyId, value);
}

void MatrixSeq::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id != kSeqMidiTransposeID) return;
  updateSortMode();
  const int mode = newValue.asInt();
  // updateNotesFromChordTracker mutes the rows that have no held key. Modes below kChord no longer
  // call it, so without this the rows would stay muted.
  for (int row = 0; mode < kChord && row < kRows; ++row) setIntParamById(kRowMute, unsigned(row), 0);
  // Only leaving a mode that ties the end step to the number of held keys puts the end step back.
  // A change between two other modes leaves the user's own end step alone.
  if (oldValue.asInt() >= kChordWithEnd && mode < kChordWithEnd) setIntParamById(kSeqEndStepID, kFirstSteps - 1);
}

// The rows of a preset are those of the keys that were held then.
void MatrixSeq::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  if (intValue(kSeqMidiTransposeID) >= kChord && midiInChords_.numNotes()) updateNotesFromChordTracker();
}

// In other sequencers the base note follows from the key, so settings don't bring it.
void MatrixSeq::loadParamValuesFromModule(StandardModule* source) {
  setIntParamById(kSeqMidiTransposeID, source->getIntParamById(kSeqMidiTransposeID));  // it would move the end step
  ModuleType::loadParamValuesFromModule(source);
  for (unsigned row = 0; row < kRows; ++row)
    setParamById(kNsBaseNoteNumID, row, source->getParamById(kNsBaseNoteNumID, row));
}

void MatrixSeq::randomizeParam(unsigned id, unsigned index, RandomNumber* generator) {
  id == kPnPitchBitmap1ID ? randomizeBitmap(id, index, generator) : ModuleType::randomizeParam(id, index, generator);
}

std::span<const unsigned> MatrixSeq::patternLanes() const {
  static constexpr unsigned kLanes[] = {kPnPitchBitmap1ID, kNsVelocityID};
  return kLanes;
}

// Playing -------------------------------------------------------------------------------------------------------------

void MatrixSeq::resetSeq(bool resetPosition, bool notesOff, bool restartGate) {
  ModuleType::resetSeq(resetPosition, notesOff, restartGate);
  prevGateIn_ = 0;
}

// It follows the keys while the transport stands too.
void MatrixSeq::render(RenderContext* context) {
  const StepBuffers b = stepBuffers(context, cvOf(context, kNsGateOutPortID), cvOf(context, kNsDivideInPortID));
  if (!beginBlock(context, b)) return;
  for (unsigned i = 0; i < context->controlFrames; ++i)
    if (followRunState(context, b, i)) renderFrame(context, b, i);
  endBlock(context, b);
}

void MatrixSeq::renderFrame(RenderContext* context, const StepBuffers& b, unsigned i) {
  const auto [step, isNew] = playStep(context, b, i);
  const float gate = b.gate[i] = gateValue();
  GateEdges edges = gateEdges(gate);
  const bool legato = intValue(kMnLegatoModeID) != 0;
  // A gate value of 1 or more on the previous step runs into this one, so there may be no edge
  // between them. Without legato the steps are never treated as tied.
  const bool isTied = isNew && gate > 0 && legato && gateGenerator_.getPrevGateStepValue() >= 1;
  const uint32_t rows = isSilent(step) ? 0 : rowsOf(step);
  // A tied step with other rows needs both edges forced, or the old chord would go on. With the
  // same rows nothing is forced and the notes are held. If no notes are sounding, the comparison
  // is with 0, whatever was played before.
  if (isTied && rows != (soundingNotes_.empty() ? 0 : lastBitmap_)) edges = {true, true};
  if (!edges.noteOn && !edges.noteOff) return;

  music::WantedChord wanted(wireChannel(intValue(kMnMidiChannelID)),
                            stepVelocity(step, cvOf(context, kVelocityIn)[i], humanizeAt(i)));
  // On a note-off alone this becomes 0, so no pitches are added and the wanted chord stays empty.
  lastBitmap_ = edges.noteOn ? rows : 0;
  const int transposition = intValue(kSeqMidiTransposeID) == kTranspose ? getMidiTransOffset() : 0;
  if (lastBitmap_) addPitchesOf(step, float(transposition) + cvOf(context, kIntervalIn)[i], wanted);
  music::changeChord(soundingNotes_, wanted.notes(), legato, noteSender(b.midiOut, i));
}

// Bit r of the step selects row r: a bitmap of 5 takes rows 0 and 2, unless they are muted. The
// offset is added before quantizing, so a transposed chord still lands on the scale. With a row
// note of 60, an offset of 2 and no octave offset, 62 is what gets quantized.
void MatrixSeq::addPitchesOf(int step, float offset, music::WantedChord& chord) const {
  const int scale = intValue(kMnQuantizeModeID), root = intValue(kNsBasePitchNoteID);
  for (int row = 0; row < kRows; ++row)
    if ((rowsOf(step) >> row & 1) && !intValue(kRowMute, row))
      chord.add(music::quantizePitch(float(intValue(kNsBaseNoteNumID, row)) + octaveOffset() + offset, scale, root));
}

// Notes played by hand have a list of their own, so they don't disturb soundingNotes_. The
// interval input is read once, at the first frame of the block, where the events go too.
void MatrixSeq::playManualNotes(RenderContext* context) {
  music::WantedChord wanted(wireChannel(intValue(kMnMidiChannelID)), 0.5f);
  addPitchesOf(manualStepToPlay_, cvOf(context, kIntervalIn)[0], wanted);
  music::changeChord(manualNotes_, wanted.notes(), false, noteSender(midiOf(context, kNsMidiOutPortID), 0));
  ModuleType::playManualNotes(context);
}

// Keys ----------------------------------------------------------------------------------------------------------------

void MatrixSeq::updateSortMode() {
  const int mode = intValue(kSeqMidiTransposeID);
  midiInChords_.setSortMode(mode == kSortedChord || mode == kSortedChordWithEnd);
}

int MatrixSeq::checkMidiInput(int playMode, int keyMode, const MidiEvent* events, int requested,
                              RenderContext* context) {
  // Cleared before the base class handles the events, so that getChanged below tells of this
  // block's keys and not of earlier ones.
  midiInChords_.setChanged(false);
  requested = ModuleType::checkMidiInput(playMode, keyMode, events, requested, context);
  if (keyMode == kCycleRows) cycleRows(events);
  if (keyMode >= kChord && midiInChords_.getChanged()) updateNotesFromChordTracker();
  return requested;
}

// The key goes to the current row first, and then the next row that isn't muted is sought,
// wrapping from 11 to 0. With rows 1 and 2 muted, the key after row 0's goes to row 3. If all the
// other rows are muted, the search ends at the row where it began, so it cannot run forever.
void MatrixSeq::cycleRows(const MidiEvent* events) {
  for (const MidiEvent* event = events; event; event = event->getNextEvent()) {
    if (!event->isNoteOnEquivalent()) continue;
    setIntParamById(kNsBaseNoteNumID, unsigned(cycleRow_), music::toWhole(event->getNoteNum()));
    const int start = cycleRow_;
    do cycleRow_ = (cycleRow_ + 1) % kRows;
    while (cycleRow_ != start && intValue(kRowMute, cycleRow_) == 1);
  }
}

// With three keys held, rows 0 to 2 take their pitches and are unmuted, and rows 3 to 11 are muted
// but keep their notes. Keys beyond the twelfth are left out. A parameter is written only where
// its value differs.
void MatrixSeq::updateNotesFromChordTracker() {
  const int held = std::min(int(midiInChords_.numNotes()), kRows);
  for (int row = 0; row < kRows; ++row) {
    if (const int note = row < held ? midiInChords_.getNoteList()[row].pitch() : -1;
        note >= 0 && note != intValue(kNsBaseNoteNumID, row))
      setIntParamById(kNsBaseNoteNumID, unsigned(row), note);
    if (intValue(kRowMute, row) != (row >= held)) setIntParamById(kRowMute, unsigned(row), row >= held);
  }
  if (intValue(kSeqMidiTransposeID) < kChordWithEnd) return;
  // One step for each held key: three keys and a start step of 4 give an end step of 6, limited to
  // the sequence.
  store(kSeqEndStepID, music::limitIntValue(activeZone().start + held - 1, 0, seqSize() - 1));
  // The last step counts for a key, so it must not be skipped.
  if (getSkipValue(activeZone().end)) setStep(kSeqStepSkipValueID, activeZone().end, 0);
  // The next step may have been chosen while the old end step still held.
  chooseNextStepAgain();
}

}  // namespace quarlo_module
