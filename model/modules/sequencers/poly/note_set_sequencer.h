/*
 * Declares a sequencer whose pattern is four bitmap lanes, one bit for each row of a step. Readers
 * and writers meet in notesOf() and setNotes(), while the overrides tie these sets to the base's
 * playing, recording, editing and evolving. The private fields are state of play: what was started
 * last, and how far a recorded chord has come.
 */
#pragma once
#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/note_set.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

// The base of the sequencers whose steps are sets of notes: the poly-note and the grid sequencer. It has no part of its
// own in files.
class NoteSetSequencer : public Declared<NoteSetSequencer, MonoNote> {
 public:
  static constexpr unsigned kBitmap = kPfList | kPfNotify | kPfOneBased | kPfRandomize;
  static constexpr auto kParams =
      extend(MonoNote::kParams, {intLane(kPnPitchBitmap1ID, "Pitch BitMap 1", kBitmap, 0, 0, 0).randomized(30),
                                 intLane(kPnPitchBitmap2ID, "Pitch BitMap 2", kBitmap, 0, 0, 0).randomized(60),
                                 intLane(kPnPitchBitmap3ID, "Pitch BitMap 3", kBitmap, 0, 0, 0).randomized(60),
                                 intLane(kPnPitchBitmap4ID, "Pitch BitMap 4", kBitmap, 0, 0, 0).randomized(30)});
  // In the order of the words in a NoteSet: setNotes() uses the word's number as the index here,
  // and notesOf() reads the lanes in the same order. Another order would move notes to other
  // registers.
  static constexpr unsigned kBitmapLanes[] = {kPnPitchBitmap1ID, kPnPitchBitmap2ID, kPnPitchBitmap3ID,
                                              kPnPitchBitmap4ID};
  enum Size : unsigned { kCompact, kTall };  // of the panel

  // Rows, which are notes as long as "Octave" is 4.
  music::NoteSet notesOf(int step) const;
  // Replaces the whole step. To add a note, read the set with notesOf(), change it and write it
  // back.
  void setNotes(int step, const music::NoteSet&);
  void setNoteValue(int step, int row);              // flips it
  void addOneRandomNote(unsigned laneId, int step);  // flips one of that lane's rows
  bool bitValueForNoteNum(int row, int step) const { return notesOf(step).has(row); }

  void handleEvent(Event*) override;
  const SequencerGrid& gridPages() const override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;
  // The parameter counts from middle C: 0 is middle C itself, and 2 is the D above it.
  int getBaseNoteNumber() const override { return intValue(kNsBasePitchNoteID) + midi::kMiddleC; }
  void renderNoteEvents(RenderContext*, NoteFrame, MidiEvent** out, NoteList& sounding) override;

  void stepRecHandleAllEvents(RenderContext*, int step, unsigned frame) override;
  void realtimeRecHandleAllEvents(RenderContext*, int step, MidiEvent** out, unsigned frame) override;
  void realtimeRecOverrideCurrStep(RenderContext*, const HeldNote&, int step, unsigned frame) override;
  void realtimeRecSetPitch(const HeldNote&, int step) override;
  void writeNoteOnsToMidiFile(KMidiFile&, int step, double beat) const override;
  void writeNoteOffsToMidiFile(KMidiFile&, int step, double beat) const override;
  void importNotes(const sequencer::ImportedSteps&) override;

  // All four must be named, or a chord would be torn apart when its step is shifted or copied.
  std::span<const unsigned> patternLanes() const override { return kBitmapLanes; }
  // An empty set, so only words that still hold notes are written.
  void clearStep(int step) override { setNotes(step, {}); }
  void clearSequence() override;
  void zeroOutStep(int step) override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  void performTransformation(int number, ParamValueArray* args) override;
  void addSupportedEvoTransformations(ParamValueArray*) override;
  void setupDefaultEvolveSettings() override;
  void shiftBitmapValues(int step, int semitones);  // up or down, by chance
  void removeANote();

 protected:
  void initSelf() override;

 private:
  void addPitchesOf(int step, float offset, music::WantedChord&) const;
  void writeNotes(KMidiFile&, unsigned eventType, int step, double beat) const;

  // Belongs to soundingNotes_ and is compared with the current step while a gate is held.
  music::NoteSet soundingRows_;  // that were started last
  float soundingOffset_ = 0;     // as whole keys
  // True once the first note of a realtime recording call has untied the step before.
  bool rtRecOverrideDone_ = false;
};

}  // namespace quarlo_module
