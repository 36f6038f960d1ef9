/*
 * Declares a sequencer whose steps hold sets of rows instead of single intervals. The parameter
 * table keeps the row notes and mutes, indexed by row, apart from the bitmap lane, indexed by
 * step; a chord comes from joining the two. The overrides hook into the base sequencer where keys
 * arrive, parameters change and blocks are rendered. Between blocks the class itself remembers
 * only the label mode, the bitmap last started and the row that the next key sets.
 */
#pragma once
#include "model/modules/sequencers/note_sequencer.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

// Each step is a set of twelve rows, and each row has a note. With the rows following the keys that are held, it is an
// arpeggiator.
class MatrixSeq final : public ModuleType<MatrixSeq, NoteSequencer> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("mxsq"), "MatrixSeq", "MatrixSeq"}, "Matrix Sequencer", "Qz05_MatrixSeq"};
  // Also the number of bits of a step's bitmap that playing looks at: addPitchesOf tests bits 0 to
  // 11. More rows would need larger row parameters in kParams too, which take their count from
  // here.
  static constexpr int kRows = 12;
  // kRowMute is indexed by row from 0 to 11, like kNsBaseNoteNumID, and not by step.
  enum Param : unsigned {
    kRowMute = 381,
    kIntervalIn = 43,
    kVelocityIn = 337,
    // Only kept
    kArpLatch = 158,
    kRetrograde = 160,
    kInverse = 161,
    kMonoMode = 155,
    kMidiInMode = 156,
    kSecondTriggerIn = 1,
  };
  enum Property : unsigned { kRowLabelMode = 1025 };  // for the editor; not in files
  // What keys do: the values of "MidiTranspose".
  enum KeyMode : int {
    // The order matters, as the code compares with < and >=: from kChord on the rows follow the
    // held keys, and from kChordWithEnd on the end step does too. A new mode must be placed on the
    // right side of both limits.
    kKeysOff,
    kTranspose = kTransposeByKeys,
    kCycleRows,
    kChord,
    kSortedChord,
    kChordWithEnd,
    kSortedChordWithEnd
  };

  // "Quantize Mode" and the channel's id stand twice, as files have them. The later rows count.
  static constexpr auto kParams =
      extend(amend(NoteSequencer::kParams,
                   {floatLane(kNsGateLenID, "GateLen", kRandomLane, 0, 1, 0.5f),
                    intParam(kNsBaseNoteNumID, "Base Note Number", kPfKeep, 0, 127, 60, kRows).internal("Base Note")}),
             {intParam(kRowMute, "Mute", kPfAssignable, 0, 1, 0, kRows).internal("Sub Mute"),
              intLane(kPnPitchBitmap1ID, "Pitch BitMap 1", kPfList | kPfNotify | kPfOneBased | kPfRandomize, 0, 0, 0),
              floatParam(kNsKeptGateLengthID, "Gate Length", kPfAssignable, 0, 0.95f, 0.5f),
              intParam(kNsKeptOutChannelID, "Out Channel", kPfWillSet, 0, 15, 0),
              floatParam(kNsKeptVelocityMainScaleID, "Vel Main Scale", kPfAssignable, 0, 1, 1),
              floatParam(kNsKeptVelocityAuxScaleID, "Vel Aux Scale", kPfAssignable, -1, 1, 1),
              intParam(kArpLatch, "Arp Latch", kSet, 0, 1, 1),
              intParam(kMnQuantizeModeID, "Quantize Mode", kPfAssignable, 0, 14, 0),
              intParam(kRetrograde, "Retrograde", kSet, 0, 1, 0),
              intParam(kInverse, "Inverse", kSet, 0, 1, 0),
              intParam(kMonoMode, "Mono Mode", kSet, 0, 1, 0),
              intParam(kMidiInMode, "MidiIn Mode", kSet, 0, 2, 0),
              intParam(kMnLegatoModeID, "Legato Mode", kPfAssignable, 0, 1, 1),
              intParam(kMnQuantizeModeID, "Quantize Mode", kPfAssignable | kPfOneBased, 0, 12, 0),
              intParam(kMnMidiChannelID, "MIDI Channel", kPfWillSet, 1, 16, 1),
              portParam(kNsGateOutPortID, "Gate Out Port", 0),
              portParam(kIntervalIn, "Pitch In", 2),
              portParam(kVelocityIn, "Velocity In", 3),
              portParam(kNsDivideInPortID, "Divide In", 4),
              portParam(kSecondTriggerIn, "Trigger In", 5),
              portParam(kNsMidiOutPortID, "MIDI Out", 0)});
  static constexpr PortDecl kPorts[] = {kClockIn,
                                        kTriggerIn,
                                        {"Interval In", kCvPort, kInputPort, 2, kIntervalIn},
                                        {"Velocity In", kCvPort, kInputPort, 3, kVelocityIn},
                                        {"Divide In", kCvPort, kInputPort, 4, kNsDivideInPortID},
                                        kMidiIn,
                                        {"Gate Out", kCvPort, kOutputPort, 0, kNsGateOutPortID},
                                        kMidiOut};

  // For example, 9 has bits 0 and 3 set and means rows 0 and 3. A result of 0 is a step without
  // notes.
  uint32_t rowsOf(int step) const { return uint32_t(intValue(kPnPitchBitmap1ID, step)); }  // row r is bit r

  void initProductionData() override;
  const SequencerGrid& gridPages() const override;
  void handleEvent(Event*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void loadParamValuesFromModule(StandardModule* source) override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  // The span refers to a static array, so it stays valid after the call.
  std::span<const unsigned> patternLanes() const override;
  void setupDefaultEvolveSettings() override { addGateAndVelocityEvolveSettings(); }
  const char* generatorModuleName() const override { return "MatrixSeq"; }

  void render(RenderContext*) override;
  void playManualNotes(RenderContext*) override;
  // The answer is the base class's request, passed on unchanged; bringing the rows up to date with
  // the keys is a side effect.
  int checkMidiInput(int playMode, int keyMode, const MidiEvent* events, int requested, RenderContext*) override;
  // Leaves out the octave and the row notes: a base pitch note of 2 gives two semitones above
  // middle C.
  int getBaseNoteNumber() const override { return intValue(kNsBasePitchNoteID) + midi::kMiddleC; }
  using NoteSequencer::resetSeq;
  // An override hides every inherited overload of the same name, so the using declaration above is
  // what keeps the others callable.
  void resetSeq(bool resetPosition, bool notesOff, bool restartGate) override;

 private:
  void renderFrame(RenderContext*, const StepBuffers&, unsigned frame);
  void addPitchesOf(int step, float offset, music::WantedChord&) const;
  // Must run whenever the key mode may have changed, or the held keys would be listed in the order
  // of the old mode.
  void updateSortMode();
  // Takes the head of a linked list; null means no events.
  void cycleRows(const MidiEvent* events);
  // Overwrites row notes and mutes without looking whether the mode asks for it, so callers check
  // for kChord or above first.
  void updateNotesFromChordTracker();

  int rowLabelMode_ = 0;
  // Goes back to 0 at a note-off. renderFrame compares it with the rows of a tied step to see
  // whether the chord changes.
  uint32_t lastBitmap_ = 0;  // of the step that was started last
  // Stays from 0 to 11, as it indexes the row parameters.
  int cycleRow_ = 0;         // that the next key sets
};

}  // namespace quarlo_module
