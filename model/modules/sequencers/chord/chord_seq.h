/*
 * Keeps the whole chord of a step in per-step parameters of the preset, so that playing just reads
 * finished notes. The private helpers take the preset they work on, which lets a copy bring other
 * presets up to date; the public ones work on the current preset. A chord is loaded first and
 * voiced after, and each new choice has to go through the second stage to be heard. As a step
 * starts, resetGateGenerator builds its gate pattern, and renderNoteEvents follows the pulses of
 * that pattern.
 */
#pragma once
#include "model/modules/sequencers/chord/chord_voicing.h"
#include "model/modules/sequencers/gate_pattern.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/rack/libraries/tagged_map.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

// A chord from the library on each step, on a degree of the scale: as a block, strummed or broken up.
//
// The musician chooses degree, family, type, inversion, spacing and octave. From family and type follow the chord's
// notes, its size and its tag; from all of them the adjusted notes, which are what plays.
class ChordSeq final : public ModuleType<ChordSeq, MonoNote> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("chsq"), "ChordSeq", "ChordSeq"}, "Chord Sequencer", "Qz05_ChordSeq"};
  // The two runs of notes are reached by adding 0 to 6 to their first id, so 460 to 466 and 477 to
  // 483 are taken, although only their starts have names.
  enum Param : unsigned {
    kDegree = 457,
    kType = 458,
    kInversion = 459,
    kNote1 = 460,  // the other six follow
    kChordSize = 468,
    kFamily = 473,
    kTag = 474,
    kAdjustedNote1 = 477,  // the same
    kSpacing = 485,
    kOctaveOffset = 486,
    kArpStepValue = 487,
    kArpMode = 488,
    kAutoFit = 710,
  };
  static constexpr unsigned kNoteLane = kPfList | kPfOneBased, kFollowingLane = kNoteLane | kPfKeep | kPfNotify;
  // The seven adjusted notes have to stay next to each other and in order, since adjustedNote adds
  // its index to the offset of the first. The limits of 0 to 5 for the family and 0 to 13 for the
  // type match the size of tags_. The default notes are a finished triad, 0, 4 and 7 with size 3,
  // so both runs agree before anything is loaded.
  static constexpr auto kParams =
      extend(MonoNote::kParams,
             {intLane(kDegree, "Chord Degree", kRandomLane | kPfOneBased, 0, 6, 0).randomized(75),
              intLane(kFamily, "Chord Family", kLane | kPfOneBased, 0, 5, 1),
              intLane(kType, "Chord Type", kRandomLane | kPfOneBased, 0, 13, 0).randomized(50),
              intLane(kTag, "Chord Tag", kFollowingLane, -1, 9999, -1),
              intLane(kInversion, "Chord Inversion", kRandomLane, -6, 6, 0).randomized(30),
              intLane(kSpacing, "Chord Spacing", kRandomLane, 0, 16, 0).randomized(30),
              intLane(kOctaveOffset, "Octave Offset", kRandomLane, -4, 4, 0).randomized(10),
              floatLane(kArpStepValue, "Arp Step Value", kRandomLane, -1, 1, 0).randomized(15),
              intParam(kArpMode, "Arp Mode", kPfNotify, 0, 3, 2),
              intLane(kChordSize, "Chord Size", kFollowingLane, 0, 7, 3),
              floatLane(kNote1, "Chord Note 1", kNoteLane, -127, 127, 0),
              floatLane(kNote1 + 1, "Chord Note 2", kNoteLane, -127, 127, 4),
              floatLane(kNote1 + 2, "Chord Note 3", kNoteLane, -127, 127, 7),
              floatLane(kNote1 + 3, "Chord Note 4", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kNote1 + 4, "Chord Note 5", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kNote1 + 5, "Chord Note 6", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kNote1 + 6, "Chord Note 7", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kAdjustedNote1, "Chord Adjusted Note 1", kNoteLane, -127, 127, 0),
              floatLane(kAdjustedNote1 + 1, "Chord Adjusted Note 2", kNoteLane, -127, 127, 4),
              floatLane(kAdjustedNote1 + 2, "Chord Adjusted Note 3", kNoteLane, -127, 127, 7),
              floatLane(kAdjustedNote1 + 3, "Chord Adjusted Note 4", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kAdjustedNote1 + 4, "Chord Adjusted Note 5", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kAdjustedNote1 + 5, "Chord Adjusted Note 6", kNoteLane, -127, 127, music::kNoChordNote),
              floatLane(kAdjustedNote1 + 6, "Chord Adjusted Note 7", kNoteLane, -127, 127, music::kNoChordNote),
              intParam(kAutoFit, "kParamChordSeqAutoFit", 0, 0, 1, 1)});
  using enum ArpMode;

  void fields(Fields&) override;
  void copyFrom(Object* source) override;
  void fileWasLoaded() override;
  void handleEvent(Event*) override;
  const SequencerGrid& gridPages() const override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void copyParamValueToAllPreset(unsigned id, unsigned index) override;
  const char* generatorModuleName() const override { return "ChordSeq"; }

  int chordSize(int step) const { return music::limitIntValue(intValue(kChordSize, step), 0, music::kMaxChordSize); }
  // Expects an index below chordSize; the slots from there on hold kNoChordNote, which is no
  // pitch.
  float adjustedNote(int step, int index) const;
  int numChordsInCurrFamily(int step) const;
  int numChordFamilies() const;
  // Changes the unvoiced notes alone; what plays changes with the call of
  // updateAdjustedNoteOffsets that has to follow.
  void loadChordByFamilyAndName(int family, int type, int step) { loadChord(*currPreset(), family, type, step); }
  void updateAdjustedNoteOffsets(int step) { voice(*currPreset(), step); }

  void importNotes(const sequencer::ImportedSteps&) override;
  std::span<const unsigned> patternLanes() const override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  void performTransformation(int number, ParamValueArray* args) override;
  void addSupportedEvoTransformations(ParamValueArray*) override;
  void setupDefaultEvolveSettings() override;

  // Playing: chord_seq_render.cpp ------------------------------------------------------------------------------------
  void render(RenderContext*) override;
  void renderNoteEvents(RenderContext*, NoteFrame, MidiEvent** out, NoteList& sounding) override;
  float getIntervalOutputValue(int step) const override;
  // The parameter counts from middle C, so 0 is that key and -12 the octave below it.
  int getBaseNoteNumber() const override { return intValue(kNsBasePitchNoteID) + midi::kMiddleC; }
  using MonoNote::resetGateGenerator;
  // The divide passed in counts for kGateDivide; in the arpeggio modes the number of pulses that
  // the chord needs takes its place.
  void resetGateGenerator(double stepTime, double gateTime, int divide, float gateLength, double elapsed) override;

 protected:
  void initSelf() override;

 private:
  void loadChord(Preset&, int family, int type, int step);
  void voice(Preset&, int step);
  // Steps of the current preset go through setStep, those of the others straight into their
  // preset.
  void write(Preset&, unsigned lane, int step, ParamValue);
  void reload(int step);
  int findChordWithBestFit(const Preset&, int step) const;  // -1: none fits
  // A fallback of -1 keeps the type when no chord is found. A change of family passes 0, since the
  // old type number may not exist in the new one.
  void fitChord(Preset&, int step, int fallback = -1);
  void fitChord(int step, int fallback = -1) { fitChord(*currPreset(), step, fallback); }
  void copyScaleToAllPresets();
  void moveVoicing(unsigned lane, int step, int delta);
  void nudgeVoicing(unsigned lane);
  void zeroAllChords();
  int updateGatePatternForStep(int step, int divide);  // answers how many pulses the step has

  // Presets hold a chord's place in the library, and beside it a tag for its name, which outlasts a new order.
  int tagFor(int family, int type);
  void findStoredChords();

  Ref<TaggedMap> chordNames_;  // "Triad/Maj"; a tag is never freed, for steps and presets share it
  static constexpr int kMostFamilies = 6, kMostTypes = 14;
  // Leads from a chord's place to its tag, and is empty until the chord gets one. fields() does
  // not store it; it is filled from the names after a load. Access goes through at(), so a place
  // beyond the table throws instead of writing outside it.
  std::array<std::array<std::optional<int>, kMostTypes>, kMostFamilies> tags_;
};

}  // namespace quarlo_module
