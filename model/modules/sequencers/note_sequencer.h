#pragma once
#include "model/media/midi/chord_tracker.h"
#include "model/media/midi/note_tracker.h"
#include "model/modules/sequencers/gate_generator.h"
#include "model/modules/sequencers/humanize_lfos.h"
#include "model/modules/sequencers/sequencer.h"
#include "model/modules/sequencers/sounding_chord.h"
#include "model/modules/sequencers/step_length.h"
#include "model/rack/libraries/transformations.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {
class KMidiFile;
}
namespace sequencer {
struct ImportedSteps;
}

namespace quarlo_module {

// The base of all sequencers that play notes: lanes for the length, gate, groove, repeats and chances of each step, and
// the engine that plays them in time. A type's render is beginBlock(), then for each control frame followRunState(),
// playStep() and its own notes on the gate's edges, then endBlock().
class NoteSequencer : public Declared<NoteSequencer, Class<NoteSequencer, Sequencer>> {
 public:
  static constexpr ClassInfo kClass{typeCode("nseq"), "NoteSequencer", "NoteSeq"};
  static constexpr unsigned kEvolve = kPfAction | kSet;
  static constexpr auto kParams =
      extend(Sequencer::kParams,
             {floatParam(kNsGateAdjustID, "Gate Adjust", kPfAssignable, 0, 2, 1),
              floatParam(kNsVelocityAdjustID, "Velocity Adj.", kPfAssignable, -1, 1, 1),
              intParam(kNsMainMuteID, "Main Mute", kSet, 0, 1, 0),
              intParam(kNsBasePitchNoteID, "Key", kSet | kPfOneBased, 0, 11, 0).internal("Base Pitch Note"),
              intParam(kNsBasePitchOctaveID, "Octave", kSet | kPfOneBased, 0, 10, 5).internal("Base Pitch Octave"),
              intParam(kNsBaseNoteNumID, "Base Note Number", kPfKeep, 0, 127, 60).internal("Base Note"),
              intParam(kNsTimingEditModeID, "Timing Edit Mode", kEditor, 0, 2, 0),
              intParam(kNsTimbreEditModeID, "Timbre Edit Mode", kEditor, 0, 9, 0),
              floatLane(kNsGateLenID, "GateLen", kRandomLane, 0, 1, 0),
              floatLane(kNsGrooveID, "Groove", kLane, -1, 1, 0),
              floatLane(kNsStepLenID, "StepLen", kLane, 1, 16, 12),
              floatLane(kNsDivideID, "Divide", kRandomLane, 1, 16, 1).randomized(5),
              floatLane(kNsVelocityID, "Velocity", kRandomLane, 0, 1, 0.5f),
              floatLane(kNsStepRepeatID, "StepRepeat", kLane, 1, 8, 1).randomized(5),
              floatLane(kNsRandomJumpID, "RandomJump", kLane, 0, 1, 0).randomized(10),
              intLane(kNsMuteStepID, "Mute Step", kLane, 0, 1, 0).randomized(10),
              portParam(kNsMidiInPortID, "MIDI In Port", 0),
              intParam(kNsStepLengthModeID, "Step Length Mode", kPfEditorSetting | kPfAssignable, 0, 1, 1),
              intParam(kNsRecVelocityID, "RecVelocity", kPfAllPresets | kPfAssignable, 0, 1, 1),
              intParam(kNsRecModWheelAsGateID, "RecModWheelAsGate", kPfAllPresets, 0, 1, 1),
              intParam(kNsEvolveXID, "Evolve X", kEvolve, 0, 8, 0),
              intParam(kNsEvolveYID, "Evolve Y", kEvolve, 0, 8, 0),
              intParam(kNsEvolveZID, "Evolve Z", kEvolve, 0, 8, 0),
              floatParam(kNsHumanizeID, "Humanize", kPfAssignable, 0, 1, 0),
              floatLane(kNsProbabilityID, "Probability", kLane, 0, 1, 1).randomized(0),
              intParam(kNsProbabilityActionID, "Probability Action", kPfAssignable | kPfOneBased, 0, 1, 0),
              intParam(kNsSemitoneOffsetID, "Semitone Offset", kSet | kPfOneBased, -24, 24, 0),
              intParam(kNsDirectMidiOutID, "MIDI Out", kPfAllPresets | kPfKeep, 0, 999, 0)});

  static constexpr PortDecl kMidiIn{"MIDI In", kMidiPort, kInputPort, 0, kNsMidiInPortID};
  static constexpr PortDecl kMidiOut{"MIDI Out", kMidiPort, kOutputPort, 0, kNsMidiOutPortID};
  static constexpr PortDecl kPorts[] = {kClockIn, kTriggerIn, kMidiIn, kMidiOut};  // among those of every type

  enum Property : unsigned {
    kImportedEvents = 1098,  // a list of MidiEvents from a file: they become the sequence
    kExportPath = 1100,      // the sequence is written there
  };
  enum : unsigned { kExportSequence = 1519 };  // the dispatcher's part of it

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void reinitializeBuffers(EngineContext*) override;
  void autoConnect() override;
  void handleEvent(Event*) override;
  bool isNoteSequencer() const override { return true; }
  const SequencerGrid& gridPages() const override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  bool rtaSupported(unsigned paramId) const override { return paramId != kSeqRunStateID; }
  void allNotesOff() override { notesOffPending_ = true; }
  void setTimelineMute(bool mute) override;
  void addSupportedEvoTransformations(ParamValueArray*) override;
  void performTransformation(int number, ParamValueArray* args) override;

  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;

  // The step engine: note_sequencer_engine.cpp -----------------------------------------------------------------------
  struct StepState {
    int step;
    bool isNew;  // it begins at this frame, for the first time or again
  };
  // One control frame of a sequencer that runs. A `divideOverride` above 0 takes the place of the step's own.
  StepState runSequencer(RenderContext*, int divideOverride, unsigned frame);
  virtual double getMaxGrooveStepPercent() const { return music::kMaxGrooveShift; }
  // Both answer the run state asked for by now.
  int updateRunState(RenderContext*, unsigned frame, int playMode, int requested) override;
  virtual int checkMidiInput(int playMode, int transposeMode, const MidiEvent* events, int requested, RenderContext*);
  virtual int getMidiTransOffset() const { return lastMidiInNote_ < 0 ? 0 : lastMidiInNote_ - getBaseNoteNumber(); }
  virtual int getBaseNoteNumber() const { return intValue(kNsBaseNoteNumID); }

  using Sequencer::resetSeq;
  void resetSeq(bool resetPosition, bool notesOff, bool restartGate) override;
  virtual void resetSeqStepOnly();
  void resetGateGenerator();  // times the current step anew
  virtual void resetGateGenerator(double stepTime, double gateTime, int divide, float gateLength, double elapsed);
  void locateClocks(double beat, const music::LocatedStep&) override;
  float getStepLengthMult(int step) const;
  double plainLengthOf(int step) const;  // in beats, without the groove
  void renderHumanizeLfos(RenderContext*);

  using SoundingNote = music::SoundingNote;
  using NoteList = std::vector<SoundingNote, PoolAllocator<SoundingNote>>;
  void setForceNotesOff(bool off) override { notesOffPending_ = off; }
  virtual void checkForceNotesOff(RenderContext*, unsigned frame);
  void perfCtlrLetsGo() override;
  void stopManualNotes(RenderContext*);
  virtual void playManualNotes(RenderContext*) { manualStepToPlay_ = -1; }
  virtual void clockStopped() { setPrevGateInValue(0); }
  virtual void setPrevGateInValue(float value) { prevGateIn_ = value; }

  // Recording: note_sequencer_record.cpp -----------------------------------------------------------------------------
  // These two take `perfCtlrEvents_` and `realtimeRecEvents_`.
  virtual void stepRecHandleAllEvents(RenderContext*, int step, unsigned frame) {}
  virtual void realtimeRecHandleAllEvents(RenderContext*, int step, MidiEvent** out, unsigned frame) {}
  void realtimeRecAllNotesOff() override { setForceNotesOff(true); }
  void clearRealtimeRecEvents() override;
  int getStepNumForRealtimeRec(bool* isNextStep = nullptr) const;  // the step that a note played now belongs to
  // The step that the wheels of a keyboard move the recording cursor by: -1, 0 or 1.
  int handleModAndPitchWheel(const MidiEvent*);

  // MIDI files: note_sequencer_midi_file.cpp -------------------------------------------------------------------------
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;
  bool olh_exportSeqToMidiFile(Domain* offlineDomain, const std::string& path) const;
  virtual void writeNoteOnsToMidiFile(KMidiFile&, int step, double beat) const {}
  virtual void writeNoteOffsToMidiFile(KMidiFile&, int step, double beat) const {}
  virtual void parseMidiEvents(const ArrayList& events);
  virtual void importNotes(const sequencer::ImportedSteps&) {}  // once the steps have their lengths and gates

  // Edits: note_sequencer_edits.cpp ----------------------------------------------------------------------------------
  void muteAllSteps(bool mute);
  void invertAllMutes();
  void cacheValuesForShift(int step) override;
  void shiftStepToStep(int from, int to) override;
  void copySeqStep(int from, int to) override;
  virtual void zeroOutStep(int step);
  virtual void performParamCell(unsigned lane, int cellLength, float density);
  virtual void buildCellTypeA(int length);
  virtual void buildCellTypeB(int length);
  void copyStepsToLength(unsigned lane, int cellLength);
  void copyStepsToLengthRandomRepeat(const ParamValueArray& lanes, int cellLength);

 protected:
  void initSelf() override;
  unsigned timingLane() const;  // that the editor shows, as the next one
  unsigned timbreLane() const;
  static ParamValue resetValueOf(unsigned lane, int stepLengthMode);

  struct EvolveSetting {
    int dimension, transformation, percent;
  };
  void addEvolveSettings(std::initializer_list<EvolveSetting>);
  void addGateAndVelocityEvolveSettings();
  void randomizeBitmap(unsigned lane, unsigned step, RandomNumber*);
  void addModuleSizeForUi(Domain*, entityId ui, ArrayList* messages);

  // The pass
  struct StepBuffers {
    const double* clock;
    const float* trigger;
    MidiEvent **midiIn, **midiOut;
    float* gate;
    const float* divide;  // null: the lane alone divides
  };
  StepBuffers stepBuffers(RenderContext*, float* gate, const float* divide = nullptr) const;
  bool beginBlock(RenderContext*, const StepBuffers&);  // false: bypassed, and all is done
  bool followRunState(RenderContext*, const StepBuffers&,
                      unsigned frame);  // false: it doesn't run; the gate is written
  StepState playStep(RenderContext*, const StepBuffers&, unsigned frame);
  void renderStopped(RenderContext*, const StepBuffers&);  // in place of the frames
  void endBlock(RenderContext*, const StepBuffers&);
  void runStateChanged(RenderContext*, unsigned frame, int playMode) override;
  double beginStep(music::StepRun&, const music::StepRules&, float humanize) override;
  bool leavesBeatToNextPreset() const;

  float gateValue() const { return stepTimer_.isInPreroll() ? 0 : gateGenerator_.getGateValue(); }
  bool isMuted() const { return intValue(kNsMainMuteID) || getTimelineMute(); }
  bool isSilent(int step) const { return isMuted() || probabilityMuted_ || intValue(kNsMuteStepID, step); }
  struct GateEdges {
    bool noteOn, noteOff;
  };
  GateEdges gateEdges(float gate);  // once a frame
  float stepVelocity(int step, float input, float humanize = 0) const;
  float humanizeAt(unsigned frame) const { return humanize_.at(frame) * std::max(0.f, floatValue(kNsHumanizeID)); }
  float octaveOffset() const { return 12 * (float(intValue(kNsBasePitchOctaveID)) - 4); }  // for rows that are notes
  static unsigned wireChannel(int number) { return unsigned(music::limitIntValue(number, 1, midi::kChannels) - 1); }
  void sendNote(MidiEvent** out, unsigned frame, const SoundingNote& note, bool isOn) {
    const unsigned type = isOn ? quarlo_event::kNoteOn : quarlo_event::kNoteOff;
    addMidiOutputEvent(out, frame, MidiEvent::newMidiEvent(mm(), type, note.channel, note.noteNum, note.velocity));
  }
  // For sounding_chord.h. A key that is heard while it is recorded is its player's to end, and not struck twice.
  auto noteSender(MidiEvent** out, unsigned frame) {
    return [=, this](const SoundingNote& note, bool isOn) {
      if (!isEchoed(note)) sendNote(out, frame, note, isOn);
    };
  }

  // Recording
  void markIfRecorded(const EventList& keys);  // the project has something to save
  void recordSteps(RenderContext*, const StepBuffers&, unsigned frame);
  void recordRealtime(RenderContext*, const StepBuffers&, unsigned frame, int step);
  void sendThru(const StepBuffers&, unsigned frame);
  void followWheels(const MidiEvent*);
  music::NoteSet collectStepRecChord();  // empty until the last key is let go
  void echoKey(const MidiEvent*, MidiEvent** out, unsigned frame);
  bool isEchoed(const SoundingNote& note) const {
    return std::ranges::any_of(echoedNotes_, [&](const SoundingNote& key) { return key.sameKey(note); });
  }

  quarlo_model::GateGenerator gateGenerator_;
  float prevGateIn_ = 0;
  bool gateResetPending_ = false;  // the next frame ends the note that sounds
  bool panicPending_ = false, notesOffPending_ = false;
  bool probabilityMuted_ = false;  // chance has silenced this step

  NoteList soundingNotes_, manualNotes_;
  NoteList echoedNotes_;       // keys that are heard while they are recorded
  NoteTracker playedThrough_;  // by a performance controller
  bool perfCtlrHasLetGo_ = false;
  int manualStep_ = -1, manualStepToPlay_ = -1;  // that the editor listens to
  bool manualStepChanged_ = false;

  int lastMidiInNote_ = -1;
  ChordTracker midiInChords_, realtimeRecChords_;
  music::NoteSet stepRecKeys_, stepRecChord_;  // held now, and played since the last step was written
  float modWheelValue_ = 0.5f, prevBendAmount_ = 0;
  HumanizeLfos humanize_;

 private:
  struct StepTimes {
    double step, gate;
    int divide;
    float gateLength;
  };
  StepTimes timesOf(int step, double beats, int divideOverride = 0) const;
  float humanizedTiming(unsigned frame) const;
  void letKeysGo();
  void fallSilent(RenderContext*, unsigned frame);
  bool records(RecMode mode) const { return intValue(kSeqRecOnID) && intValue(kSeqRecModeID) == mode; }
  void followRecordingSwitches();
  void askForExport(String* path);
  void importSteps(const sequencer::ImportedSteps&);
  void evolveOnce(int dimension, int before, int value);

  bool recordedSteps_ = false, recordedRealtime_ = false;  // in the last block
};

inline constexpr unsigned kNsGateAdjustOF = offsetOf(NoteSequencer::kParams, kNsGateAdjustID);
inline constexpr unsigned kNsVelocityAdjustOF = offsetOf(NoteSequencer::kParams, kNsVelocityAdjustID);
inline constexpr unsigned kNsMainMuteOF = offsetOf(NoteSequencer::kParams, kNsMainMuteID);
inline constexpr unsigned kNsBasePitchNoteOF = offsetOf(NoteSequencer::kParams, kNsBasePitchNoteID);
inline constexpr unsigned kNsBaseNoteNumOF = offsetOf(NoteSequencer::kParams, kNsBaseNoteNumID);
inline constexpr unsigned kNsGateLenStepValueOF = offsetOf(NoteSequencer::kParams, kNsGateLenID);
inline constexpr unsigned kNsGrooveStepValueOF = offsetOf(NoteSequencer::kParams, kNsGrooveID);
inline constexpr unsigned kNsStepLenStepValueOF = offsetOf(NoteSequencer::kParams, kNsStepLenID);
inline constexpr unsigned kNsDivideStepValueOF = offsetOf(NoteSequencer::kParams, kNsDivideID);
inline constexpr unsigned kNsVelocityStepValueOF = offsetOf(NoteSequencer::kParams, kNsVelocityID);
inline constexpr unsigned kNsStepRepeatStepValueOF = offsetOf(NoteSequencer::kParams, kNsStepRepeatID);
inline constexpr unsigned kNsRandomJumpStepValueOF = offsetOf(NoteSequencer::kParams, kNsRandomJumpID);
inline constexpr unsigned kNsMuteStepValueOF = offsetOf(NoteSequencer::kParams, kNsMuteStepID);
inline constexpr unsigned kNsStepLengthModeOF = offsetOf(NoteSequencer::kParams, kNsStepLengthModeID);
inline constexpr unsigned kSeqHumanizeOF = offsetOf(NoteSequencer::kParams, kNsHumanizeID);
inline constexpr unsigned kNsProbabilityStepValueOF = offsetOf(NoteSequencer::kParams, kNsProbabilityID);
static_assert(kNsGateAdjustOF == 44);

}  // namespace quarlo_module
