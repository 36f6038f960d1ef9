/*
 * Declares a sequencer that plays a single line and serves as the base for others. Its members
 * fall into three groups, for rendering, recording and editing, which share the step lanes and the
 * base note. The rendering side gathers what is known of a frame in a NoteFrame and hands it to
 * renderNoteEvents, which a derived class can replace without touching the rest. Recording is
 * split into small virtual steps for the same use. What was last sent to the MIDI output is
 * remembered between blocks in the private members.
 */
#pragma once
#include "model/modules/sequencers/note_sequencer.h"
#include "model/modules/sequencers/pitch_glide.h"

namespace quarlo_module {

// Plays one note a step: its interval, with glides to the next one, and three lanes of controllers. The sequencers that
// play chords share its pass.
class MonoNote : public ModuleType<MonoNote, NoteSequencer> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mono"), "MonoNote", "MonoNote"}, "MonoNote Sequencer", "Qz05_MonoNote"};
  static constexpr auto kParams =
      extend(NoteSequencer::kParams,
             {intParam(kSeqRangeID, "Range", kPfNotify | kPfOneBased, 0, 5, 0).internal("MainScaleMode"),
              floatParam(kSeqMinValueID, "MainOutMinValue", kPfKeep, -1000, 1000, -12),
              floatParam(kSeqMaxValueID, "MainOutMaxValue", kPfKeep, -1000, 1000, 12),
              intParam(kSeqInvertID, "Invert", kAction | kPfRandomize, 0, 1, 0),
              floatParam(kMnVelocityBaseID, "Vel Base", kPfAssignable, 0, 1, 0.75f).internal("Velocity Base"),
              floatParam(kMnVelocityScaleID, "Vel Scale", kPfAssignable, -1, 1, 1).internal("Velocity Scale 1"),
              intParam(kMnLegatoModeID, "Legato Mode", 0, 0, 1, 1),
              intParam(kMnQuantizeModeID, "Quantize Mode", kSet | kPfOneBased, 0, 14, 0),
              intParam(kMnMidiChannelID, "MIDI Channel", kPfWillSet, 1, 16, 1),
              intParam(kMnCcNumID, "Midi CC Num", kPfWillSet, 0, 127, 0, 3),
              floatLane(kMnAftertouchID, "Aftertouch", kRandomLane, 0, 1, 0),
              floatLane(kMnCc1ID, "Cc1", kRandomLane, 0, 1, 0),
              floatLane(kMnCc2ID, "Cc2", kRandomLane, 0, 1, 0),
              floatLane(kMnCc3ID, "Cc3", kRandomLane, 0, 1, 0),
              floatLane(kMnPitchGlideID, "PitchGlide", kLane, 0, 1, 0.5f),
              intParam(kMnBendRangeID, "Max Bend Range", kPfWillSet, 0, 60, 12),
              intParam(kMnPitchGlideModeID, "Pitch Glide Mode", kPfWillSet, 0, 2, 0),
              portParam(kMnPitchInPortID, "Pitch In Port", 2),
              portParam(kMnVelocityInPortID, "Velocity In Port", 3),
              portParam(kMnVelocityOutPortID, "Velocity Out Port", 2),
              portParam(kNsGateOutPortID, "Gate Out Port", 1),
              portParam(kNsMidiOutPortID, "MIDI Dest Port", 0),
              portParam(kMnCv1OutPortID, "CV 1 Out Port", 4),
              portParam(kMnCv2OutPortID, "CV 2 Out Port", 5),
              portParam(kMnCv3OutPortID, "CV 3 Out Port", 6),
              intParam(kSeqLabelModeID, "Label Mode", kPfEditorSetting, 0, 3, 2)});
  // Where a port has a portParam in kParams, its number here is that parameter's default, such as
  // 4 for the first CV output.
  static constexpr PortDecl kPorts[] = {kClockIn,
                                        kTriggerIn,
                                        {"Interval In", kCvPort, kInputPort, 2, kMnPitchInPortID},
                                        {"Velocity In", kCvPort, kInputPort, 3, kMnVelocityInPortID},
                                        kMidiIn,
                                        {"Interval Out", kCvPort, kOutputPort, 0, kSeqCtlOutPortID},
                                        {"Gate Out", kCvPort, kOutputPort, 1, kNsGateOutPortID},
                                        {"Velocity Out", kCvPort, kOutputPort, 2, kMnVelocityOutPortID},
                                        {"CV Out 1", kCvPort, kOutputPort, 4, kMnCv1OutPortID},
                                        {"CV Out 2", kCvPort, kOutputPort, 5, kMnCv2OutPortID},
                                        {"CV Out 3", kCvPort, kOutputPort, 6, kMnCv3OutPortID},
                                        kMidiOut};

  // The values of kMnPitchGlideModeID, which kParams limits to 0 to 2. A further mode needs a
  // wider range there.
  enum GlideMode : int { kNoGlide, kGlideAlways, kGlideWhenTied };

  void fields(Fields&) override;
  void addAuParamsToMap(ArrayList*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void paramWasStored(Preset&, unsigned id) override;
  void handleEvent(Event*) override;
  bool isKeyboardControllable() const override { return true; }
  const SequencerGrid& gridPages() const override;
  void setupPageRemotes(const RemoteSurface&, Ref<ArrayList>& knobPages, Ref<ArrayList>& buttonPages) override;
  const char* generatorModuleName() const override { return "MonoNote"; }

  // The pass: mono_note_render.cpp -----------------------------------------------------------------------------------
  void render(RenderContext*) override;
  void playManualNotes(RenderContext*) override;
  // The step's interval as it stands in the lane, without base note or transposition. It is
  // virtual so that a derived class can put out something else for the same step.
  virtual float getIntervalOutputValue(int step) const { return floatValue(kSeqStepValueID, step); }

  // Everything a renderer of notes needs to know about one control frame, gathered so that
  // overrides of renderNoteEvents share one signature.
  struct NoteFrame {
    unsigned frame;
    bool noteOn, noteOff;  // the gate's edges
    float gate, pitch, velocity;
    bool legato;
    int root, quantizeMode;
    unsigned channel;
    int step;
    bool isNewStep;
    // Taking it from `pitch` leaves the sequence's own part: a pitch of 67 with a transposition of
    // 5 is a 62 of its own.
    float transposition;  // by the interval input and the keyboard: the part of `pitch` that comes from outside
  };
  // The frame comes by value, so an override may change its copy and pass it on to this version.
  // The list of sounding notes comes by reference, so that notes started in one call can be ended
  // in a later one.
  virtual void renderNoteEvents(RenderContext*, NoteFrame, MidiEvent** out, NoteList& sounding);

  // Recording: mono_note_record.cpp ----------------------------------------------------------------------------------
  using HeldNote = ChordTracker::Note;
  void stepRecHandleAllEvents(RenderContext*, int step, unsigned frame) override;
  void realtimeRecHandleAllEvents(RenderContext*, int step, MidiEvent** out, unsigned frame) override;
  // This and the virtual methods below it split realtime recording into single decisions, such as
  // a new step, its pitch or the end of a note. An override can replace one of them and keep the
  // others.
  virtual void realtimeRecHandleEvent(const MidiEvent* noteOn, RenderContext*, MidiEvent** out, unsigned frame);
  virtual void realtimeRecProcessNoteOffs(RenderContext*, int step, MidiEvent** out, unsigned frame);
  virtual void realtimeRecOverrideCurrStep(RenderContext*, const HeldNote&, int step, unsigned frame);
  virtual void realtimeRecNewStep(int step);
  virtual void realtimeRecSetPitch(const HeldNote&, int step);
  virtual void realtimeRecNoteOff(RenderContext*, int step, unsigned frame);
  virtual void handleRealtimeMidiEvent(const HeldNote&, int step);
  void handleRealtimeRecording(std::span<const Ref<MidiEvent>>);  // the last note-on goes to the step that is due

  // In a MIDI file a note-off ends only a note of the same number and channel. This and
  // writeNoteOffsToMidiFile must therefore arrive at the same pitch for a step, or notes would
  // hang.
  void writeNoteOnsToMidiFile(KMidiFile&, int step, double beat) const override;
  void writeNoteOffsToMidiFile(KMidiFile&, int step, double beat) const override;
  float pitchTotalForStep(int step) const;
  float velocityTotalForStep(int step) const { return 0.5f; }  // files hold no dynamics
  // Turns a key into an interval from the base note: with a base note of 60, key 67 gives 7 and
  // key 55 gives -5. The base note is the derived parameter, so octave and semitone offset are
  // already in it.
  float pitchOffsetForNoteNum(float noteNum) const { return noteNum - float(intValue(kNsBaseNoteNumID)); }
  void importNotes(const sequencer::ImportedSteps&) override;
  int importKey(const sequencer::ImportedSteps&);  // the first note, which becomes the base of all steps

  // Edits and evolution: mono_note_edits.cpp -------------------------------------------------------------------------
  virtual void clearStep(int step);
  void clearSequence() override;
  void copySeqStep(int from, int to) override;
  // Rotating lanes in place overwrites the first step before its values are needed, so they are
  // put aside here first. Rotating steps 0 to 3 left as LaneShift does copies 1 to 0, 2 to 1 and 3
  // to 2, and then step 3 gets what step 0 held.
  void cacheValuesForShift(int step) override;
  // Copies within the same lanes, so the order of the calls decides the result: a step must be
  // copied on before it is overwritten.
  void shiftStepToStep(int from, int to) override;
  void zeroOutStep(int step) override;
  void performTransformation(int number, ParamValueArray* args) override;
  void addSupportedEvoTransformations(ParamValueArray*) override;
  void setupDefaultEvolveSettings() override;
  void handleMidiCcAssign(unsigned id, unsigned index, float value) override;
  void handleOscAssign(unsigned id, unsigned index, float value) override;
  // The answer is written through `min` and `max`.
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;

 protected:
  void untieStepBefore(int step);
  void endGateNow(int step);

 private:
  // Only declared here, so this header can use it by reference but not look inside.
  struct Buffers;
  void renderFrame(RenderContext*, const Buffers&, unsigned frame);
  void renderGlide(RenderContext*, const Buffers&, unsigned frame, StepState);
  void centreWheel(MidiEvent** out, unsigned frame);
  void sendStepControllers(const Buffers&, unsigned frame, int step);
  void writeStep(const Buffers&, unsigned frame, int step, float humanize);
  // One value for each of the three Cc lanes, matching the three controller numbers in kMnCcNumID
  // and the size of lastCcValueSent_. A fourth lane would have to change all of them.
  std::array<float, 3> controllerValues(int step) const;
  void recordShortKey(const HeldNote&);
  void endOwnNotes(RenderContext*, unsigned frame);

  // The Cc lanes run from 0 to 1, so -1 equals no value that a step can hold, and the first one
  // counts as a change. Aftertouch begins at 0, its lane's default.
  float lastCcValueSent_[3] = {-1, -1, -1}, lastAftertouchSent_ = 0;
  // A member and not a local of the pass, so a glide can go on from one block into the next.
  music::PitchGlide glide_;
  // Empty while there is no such channel. It is kept apart from the channel parameter, which can
  // change in the meantime, and centreWheel is given no channel of its own.
  std::optional<unsigned> bentChannel_;
};

}  // namespace quarlo_module
