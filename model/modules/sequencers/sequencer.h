#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "model/media/clock_watcher.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/modules/sequencers/run_mode.h"
#include "model/modules/sequencers/step_edits.h"
#include "model/modules/sequencers/step_length.h"
#include "model/modules/sequencers/step_run.h"
#include "model/music/units.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/module_type.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_module {

using namespace quarlo_model;

class SequencerGrid;

inline constexpr unsigned kFirstSteps = 16;  // of a new sequence

// Rows of a sequencer's table that have an item for each step.
constexpr ParamDecl floatLane(unsigned id, const char* name, unsigned flags, float min, float max, float initial) {
  return floatParam(id, name, flags, min, max, initial, kFirstSteps).lane();
}
constexpr ParamDecl intLane(unsigned id, const char* name, unsigned flags, int min, int max, int initial) {
  return intParam(id, name, flags, min, max, initial, kFirstSteps).lane();
}

// How long a step is by a module's rate parameters, in beats.
template <class Module>
float beatsPerStepOf(const Module& module) {
  const music::StepRate rate{module.intValue(kSeqExpertDivModeID),     module.intValue(kSeqClockDivModeID),
                             module.intValue(kSeqClockDivNmrID),       module.intValue(kSeqClockDivDnrID),
                             module.floatValue(kSeqClockDivPercentID), module.floatValue(kSeqClockDivSpeedID)};
  const auto* context = dynamic_cast<const RenderContext*>(module.getEngineContext());
  return music::beatsPerStep(rate, context ? int(context->beatsPerBar) : music::kDefaultBeatsPerBar);
}

// The base of all step sequencers. A pattern is plain parameters: the lanes are lists with an item for each step, so
// presets, files, controllers and undo treat steps like any value. What a class keeps beside them is the state of its
// play, and never in files.
class Sequencer : public Declared<Sequencer, Class<Sequencer, StandardModule>> {
 public:
  static constexpr ClassInfo kClass{typeCode("seqr"), "Sequencer", "Seq"};

  static constexpr unsigned kSet = kPfAssignable | kPfNotify;
  static constexpr unsigned kLane = kPfList | kSet, kRandomLane = kLane | kPfRandomize;
  static constexpr unsigned kAction = kPfAction | kSet, kEditor = kPfEditorSetting | kPfNotify;
  static constexpr unsigned kCursorKey = kPfRunState | kPfNotify;
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(kSeqSizeID, "SeqSize", kEditor | kPfOneBased, 16, 512, 16),
       intParam(kSeqCurrStepID, "CurrStep", kPfRunState | kSet | kPfOneBased, 0, 127, 0),
       intParam(kSeqStartStepID, "StartStep", kSet | kPfOneBased, 0, 127, 0),
       intParam(kSeqEndStepID, "EndStep", kSet | kPfOneBased, 0, 127, 15),
       intParam(kSeqLengthID, "Auto Reset (steps)", kPfAssignable | kPfOneBased, 0, 127, 0).internal("SeqLength"),
       intParam(kSeqDirectionID, "Direction", kSet | kPfOneBased | kPfRandomize, 0, 4, 0),
       intParam(kSeqHardSyncID, "HardSync", kPfAssignable | kPfOneBased, 0, 32, 0),
       intParam(kSeqRunStateID, "Play/Stop", kPfAllPresets | kPfRunState | kSet, 0, 1, 0),
       intParam(kSeqResetID, "Reset", kAction, 0, 1, 0),
       intParam(kSeqClockDivModeID, "ClockDiv", kSet | kPfOneBased, 0, 18, 6),
       intParam(kSeqClockDivNmrID, "RateNmr", kSet, 1, 16, 1),
       intParam(kSeqClockDivDnrID, "RateDnr", kSet, 1, 16, 1),
       floatParam(kSeqClockDivPercentID, "ClockDivPercent", kSet, 0.1f, 9999, 25),
       floatParam(kSeqClockDivSpeedID, "Speed", kSet, 1, 400, 4),
       intParam(kSeqExpertDivModeID, "RateMode", kSet | kPfOneBased, 0, 2, 0),
       floatParam(kSeqBeatsPerStepID, "BeatsPerstep", kPfKeep, 0, 1000, 0.25f),
       intParam(kSeqRunModeID, "Play Mode", kPfAllPresets | kSet | kPfOneBased, 0, 1, 0),
       portParam(kSeqTriggerInPortID, "Trigger In Port", 1),
       portParam(kSeqClockInPortID, "Clock In Port", 0),
       portParam(kSeqCtlOutPortID, "Ctl Out Port", 0),
       intParam(kSeqRecModeID, "RecMode", kPfAllPresets | kPfAssignable | kPfOneBased, 0, 1, 1),
       intParam(kSeqRecOnID, "RecOn", kPfRunState | kSet, 0, 1, 0),
       intParam(kSeqCursorID, "Cursor", kPfOneBased, 0, 127, 0),
       intParam(kSeqIncrementCursorID, "Increment Cursor", kCursorKey, 0, 1, 0),
       intParam(kSeqDecrementCursorID, "Decrement Cursor", kCursorKey, 0, 1, 0),
       intParam(kSeqStripePatternID, "Stripe Pattern", kEditor, 0, 10, 3),
       intParam(kSeqQuantizeFlagID, "Quantize", kPfAssignable | kPfOneBased, 0, 1, 0),
       intParam(kSeqRandomizeModeID, "Rnd Mode", kPfKeep, 1, 4, 1),
       intParam(kSeqMidiTransposeID, "MidiTranspose", kPfAllPresets | kPfNotify, 0, 1, 0),
       intParam(kSeqLoopModeID, "LoopMode", kPfAllPresets, 0, 1, 1),
       intParam(kSeqAutoResetID, "AutoReset", kPfAllPresets, 0, 1, 0),
       intParam(kSeqTriggerQuantizeID, "TriggerQuantize", kPfAllPresets, 0, 1, 0),
       intParam(kSeqRandomizeID, "Randomize", kAction, 0, 1, 0),
       intParam(kSeqShiftLeftID, "Shift Left", kAction, 0, 1, 0),
       intParam(kSeqShiftRightID, "Shift Right", kAction, 0, 1, 0),
       intParam(kSeqDoubleSeqID, "Double Seq", kAction, 0, 1, 0),
       intParam(kSeqClearSeqID, "Clear Seq", kAction, 0, 1, 0),
       floatLane(kSeqStepValueID, "StepValue", kRandomLane, -1000, 1000, 0),
       intLane(kSeqStepSkipValueID, "StepSkipValue", kLane, 0, 1, 0),
       intLane(kSeqStepSelectID, "Step Select", kLane, 0, 1, 0),
       intParam(kSeqUsePitchWheelForCursorID, "UsePitchWheelForCursor", kPfAllPresets, 0, 1, 1),
       intParam(kSeqGenerateNowID, "Generate", kAction, 0, 1, 0),
       intParam(kSeqMidiInputModeID, "Input Mode", kPfAllPresets | kPfNotify, 0, 0, 4)});

  static constexpr PortDecl kClockIn{"Clock In", kClockPort, kInputPort, 0, kSeqClockInPortID};
  static constexpr PortDecl kTriggerIn{"Trigger In", kCvPort, kInputPort, 1, kSeqTriggerInPortID};

  void fields(Fields&) override;
  void fileWasLoaded() override;
  void initProductionData() override;
  void loadParamValuesFromModule(StandardModule* source) override;
  void handleEvent(Event*) override;
  bool isSequencer() const override { return true; }
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void paramWasStored(Preset&, unsigned id) override;
  void presetWillBeSet(unsigned n) override;
  void presetWasSet(unsigned n) override;
  void handleMidiCcAssign(unsigned id, unsigned index, float value) override;
  using StandardModule::randomize;
  void randomize(float amount) override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  void reset() override;
  void locate(double beat) override { locateSeq(beat); }

  // Steps: sequencer_steps.cpp ---------------------------------------------------------------------------------------
  int seqSize() const;
  int currStep() const { return run_.step; }  // "CurrStep" shows it
  music::StepZone activeZone() const;
  bool seqStepInActiveZone(int step) const { return activeZone().contains(step); }
  bool getSkipValue(int step) const;
  int nextStep() const { return run_.nextStep; }
  // Plays the next step, and answers its length in beats: 0 when a sequence that doesn't loop has ended. The groove of
  // types that have one is moved by `humanize`.
  double seqRunStep(float humanize = 0);
  void chooseNextStepAgain();  // by rules that have changed
  int pickRandomStep();
  int prevStepFor(int step) const { return run_.stepBefore(step, activeZone()); }

  virtual void resetSeq() { resetSeq(true, true, true); }
  // Types with gates end their notes and start the step's gate anew when asked to. False leaves a note-off that waits.
  virtual void resetSeq(bool resetPosition, bool notesOff, bool restartGate);
  void locateSeq(double beat, double start = 0);  // as if it had played from the start
  virtual void locateClocks(double beat, const music::LocatedStep&);
  void notifyGroupIfNewLap(int step, double beat, RenderContext*);
  void calcBeatsPerStep();
  float beatsPerStep() const;

  int cursorStep() const { return music::limitIntValue(intValue(kSeqCursorID), 0, seqSize() - 1); }
  void incrementCursor() { setIntParamById(kSeqCursorID, activeZone().cursorAfter(intValue(kSeqCursorID))); }
  void decrementCursor() { setIntParamById(kSeqCursorID, activeZone().cursorBefore(intValue(kSeqCursorID))); }
  void resetCursor() { setIntParamById(kSeqCursorID, intValue(kSeqStartStepID)); }

  // Run modes --------------------------------------------------------------------------------------------------------
  void checkAutoRunMode(RenderContext*);  // once a block
  // Answers the run state that the trigger asks for, or the one given.
  int checkTriggerInput(int playMode, float value, int requested);
  virtual int updateRunState(RenderContext*, unsigned frame, int playMode, int requested);  // answers the same
  virtual void setForceNotesOff(bool) {}

  // Recording, in types that can
  virtual void realtimeRecAllNotesOff() {}
  virtual void clearRealtimeRecEvents() { realtimeRecEvents_.clear(); }
  void addRealtimeRecEvent(MidiEvent* event) { realtimeRecEvents_.emplace_back(event); }
  void addPerfCtlrEvent(MidiEvent* event) { perfCtlrEvents_.emplace_back(event); }
  enum PerfCtlrSubMode : unsigned { kPlayAlong, kEraseSteps };
  void setPerfCtlrSubMode(unsigned mode) { perfCtlrSubMode_ = mode; }
  virtual void perfCtlrLetsGo() { perfCtlrSubMode_ = kPlayAlong; }  // of all that is held on it

  // Edits: sequencer_edits.cpp ---------------------------------------------------------------------------------------
  void shiftAllStepsLeft();
  void shiftAllStepsRight();
  void invertAllPitches();
  // The lanes that hold a type's own pattern: they are shifted and copied with the step.
  virtual std::span<const unsigned> patternLanes() const { return {}; }
  virtual void cacheValuesForShift(int step);
  virtual void shiftStepToStep(int from, int to);
  void setCachedValues(int step);
  virtual void invertStepValueForStep(int step);

  void doubleSequence();
  void autoAdjustSeqLength(int steps);
  virtual void copySeqStep(int from, int to);
  virtual void clearSequence() {}
  void skipAllSteps();
  void unskipAllSteps();
  void invertAllSkips();
  void setAllStepValues(unsigned lane, ParamValue value);
  void invertLane(unsigned lane);
  void setParamOnOneStep(unsigned lane, int value);
  void setParamOnSomeSteps(float probability, unsigned lane, int value);

  int getARandomStep();
  std::pair<int, int> getTwoRandomSeqSteps();  // now and then the same
  template <class Fits>
  int findRandomStep(Fits fits) {  // -1 when a few tries find none
    for (int tries = 0; tries < 8; ++tries)
      if (const int step = getARandomStep(); fits(step)) return step;
    return -1;
  }
  int getARandomOctave() { return music::randomInRange(random(), 0, 9); }
  int getAWeightedOctave() { return music::weightedOctave(random()); }
  int getARandomNote() { return music::randomInRange(random(), 0, 11); }
  void swapStepValues(int a, int b, unsigned lane);
  void swapTwoRandomSteps(unsigned lane) { swapTwoRandomSteps(std::array{lane}); }
  void swapTwoRandomSteps(std::span<const unsigned> lanes);
  void moveIndexedFloatValue(unsigned lane, int step, float offset, float min, float max);
  void randomizeIndexedFloatValue(unsigned lane, int step, float min, float max);
  void randomizeIndexedIntValue(unsigned lane, int step, int min, int max);
  void randomizeIndexedIntValueByRange(unsigned lane, int step, int current, int range, int min, int max);
  void updateScaleMode(int mode);  // the range of the step values, which follow into it

  // Controllers: grid/sequencer_grid.cpp -----------------------------------------------------------------------------
  virtual const SequencerGrid& gridPages() const;  // all that differs between the types
  ModuleRemoteInfo* createModuleRemoteInfo(RemoteSurface*) override;
  void setRemoteManagerFocused(RemoteSurface*, bool focused) override;
  unsigned getNumSectionsForPageRemote(unsigned pageSize, const PageRemote&) const override;
  bool gr_SupportsGridRemote(GridSurface*) const override { return true; }
  void gr_UpdateFullGrid(GridSurface*, music::GridColors&) override;
  void gr_GetSceneColors(GridSurface*, music::GridColumn&) override;
  TwoColors gr_GetPartColors(GridSurface*) override;
  TwoColors gr_GetSectionColors(GridSurface*) override;
  int gr_currSection(GridSurface*) const override;
  String* gr_currRackEditPageDesc(GridSurface*) const override;
  void gr_HandleGridButton(GridSurface*, music::GridPad, bool pressed, float velocity) override;
  void gr_HandleGridKnob(GridSurface*, unsigned knob, unsigned value, bool relative) override;
  bool gr_HandleSceneButton(GridSurface*, unsigned row, bool pressed) override;
  bool gr_IncrementPart(GridSurface* grid) override { return movePart(grid, 1); }
  bool gr_DecrementPart(GridSurface* grid) override { return movePart(grid, -1); }
  bool gr_IncrementSection(GridSurface* grid) override { return moveSection(grid, 1); }
  bool gr_DecrementSection(GridSurface* grid) override { return moveSection(grid, -1); }
  bool gr_HasRackEditMenu(GridSurface*) const override { return true; }
  bool gr_SetEditPage(GridSurface*, unsigned page) override;
  void gr_UpdateRemoteForParamChange(RemoteSurface*, const ParamChange&) override;
  void gr_UpdateGridForNewStep(RemoteSurface*, int previous, unsigned step) override;

 protected:
  void initSelf() override;
  float random() { return randomNumberGenerator_ ? randomNumberGenerator_->getRandomValue() : 0; }
  template <class Visit>
  void forEachLane(Visit visit) const {
    for (const ParamMeta* meta : getModuleMeta()->paramMetas())
      if (meta->perStep) visit(*meta);
  }
  void store(unsigned id, int value);  // with a notice, without a reaction
  void setStep(unsigned lane, int step, ParamValue value) {
    setParamById(lane, unsigned(step), value, {.notify = false});
  }
  void copyLane(unsigned lane, int from, int to) { setStep(lane, to, getParamById(lane, unsigned(from))); }
  void cacheLane(unsigned lane, int step) { shiftCache_.emplace_back(lane, getParamById(lane, unsigned(step))); }
  // Moves the same lane of all other selected steps by as much as a hand has moved one of them.
  void updateAllSelectedStepsFloat(unsigned lane, int editedStep, float delta, float min, float max);
  void updateAllSelectedStepsInt(unsigned lane, int editedStep, int delta, int min, int max);
  void followSelectedSteps(int editedStep, float delta, music::ValueRange);  // of "StepValue"; they may leave the range
  template <class Visit>
  void forOtherSelectedSteps(int editedStep, Visit visit) {
    for (int step = 0; isByHand(origin()) && step < seqSize(); ++step)
      if (step != editedStep && intValue(kSeqStepSelectID, step)) visit(step);
  }
  void randomizeGate(unsigned lane, unsigned step, RandomNumber*);  // half of them come out as rests
  music::ValueRange stepValueRange() const;
  virtual music::ValueRange customRange(const Preset&) const;  // where "Range" names none

  // Playing: what every type's render is made of.
  void beginSteps(RenderContext*);                                  // once a block
  void readStepClock(RenderContext*, unsigned frame, double beat);  // once a control frame
  void rememberTrigger(RenderContext*, const float* trigger);       // once a block in which the transport stands
  void checkCalcBeatsPerStepOnBeat();
  bool isHardSyncBeat() const;
  virtual void runStateChanged(RenderContext*, unsigned frame, int playMode);  // by hand, a trigger or a key
  // A whole control frame of a type whose steps are all of one length. True: a step begins.
  bool runEvenSteps(RenderContext*, unsigned frame, double beat, float trigger);
  // Begins the step that is due in a run: in play, and to find the place of a beat. Answers its length in beats.
  virtual double beginStep(music::StepRun&, const music::StepRules&, float humanize);
  struct GateSpan {
    double length, elapsed;  // beats
  };
  GateSpan gateSpan();                     // of the step that has just begun
  bool beginNextStep(float humanize = 0);  // that is due; false: a sequence that doesn't loop has ended
  // It still catches up: this step is not heard.
  bool stepIsOver() const { return stepTimer_.getTimeRemaining() <= 0; }

  ClockWatcher stepTimer_;
  int running_ = 0;
  int pendingRunState_ = music::kNothingPending;
  bool barHasCome_ = false;  // that a start waits for: it begins on the next beat of its own clock
  music::StepRun run_;
  static constexpr double kHere = -1, kWithPreset = -2;
  std::optional<double> placedAt_;  // the transport's beat that the run waits at, until its own clock is read there
  bool startsLate_ = false;
  bool triggerStarted_ = false;  // until the next look at the trigger
  bool beatsPerStepDirty_ = true;
  float prevTriggerValue_ = 0;

  using EventList = std::vector<Ref<MidiEvent>, PoolAllocator<Ref<MidiEvent>>>;
  EventList realtimeRecEvents_, perfCtlrEvents_;
  unsigned perfCtlrSubMode_ = 0;
  static std::optional<int> integerOf(const Event*);  // the value of a command or message

 private:
  static constexpr double kLongestLead = 2;  // beats; a clock that is further away has a time of its own
  double transportBeat(RenderContext*, unsigned frame) const;
  const MasterClock* ownClock() const;
  double presetStart(const RenderContext&, unsigned frame, double now, bool hasOwnTime) const;
  void keepDistance(double ahead);
  bool movePart(GridSurface*, int by);
  bool moveSection(GridSurface*, int by);
  music::StepRules stepRules() const;
  void sizeWasSet(int oldSize, int newSize);
  void fillLanes(Preset&) const;
  bool markSomeSteps(unsigned eventType, SequencerEvent first, unsigned lane);  // false: no such event
  std::vector<int, PoolAllocator<int>> collectMatchingSteps(unsigned lane, int value) const;

  std::vector<std::pair<unsigned, ParamValue>, PoolAllocator<std::pair<unsigned, ParamValue>>> shiftCache_;
};

inline constexpr unsigned kSeqBypassOF = offsetOf(Sequencer::kParams, StandardModule::kBypass);
inline constexpr unsigned kSeqSizeOF = offsetOf(Sequencer::kParams, kSeqSizeID);
inline constexpr unsigned kSeqCurrStepOF = offsetOf(Sequencer::kParams, kSeqCurrStepID);
inline constexpr unsigned kSeqStartStepOF = offsetOf(Sequencer::kParams, kSeqStartStepID);
inline constexpr unsigned kSeqEndStepOF = offsetOf(Sequencer::kParams, kSeqEndStepID);
inline constexpr unsigned kSeqLengthOF = offsetOf(Sequencer::kParams, kSeqLengthID);
inline constexpr unsigned kSeqDirectionOF = offsetOf(Sequencer::kParams, kSeqDirectionID);
inline constexpr unsigned kSeqHardSyncOF = offsetOf(Sequencer::kParams, kSeqHardSyncID);
inline constexpr unsigned kSeqRunStateOF = offsetOf(Sequencer::kParams, kSeqRunStateID);
inline constexpr unsigned kSeqBeatsPerStepOF = offsetOf(Sequencer::kParams, kSeqBeatsPerStepID);
inline constexpr unsigned kSeqRunModeOF = offsetOf(Sequencer::kParams, kSeqRunModeID);
inline constexpr unsigned kSeqRecModeOF = offsetOf(Sequencer::kParams, kSeqRecModeID);
inline constexpr unsigned kSeqRecOnOF = offsetOf(Sequencer::kParams, kSeqRecOnID);
inline constexpr unsigned kSeqQuantizeFlagOF = offsetOf(Sequencer::kParams, kSeqQuantizeFlagID);
inline constexpr unsigned kSeqMidiTransposeOF = offsetOf(Sequencer::kParams, kSeqMidiTransposeID);
inline constexpr unsigned kSeqLoopModeOF = offsetOf(Sequencer::kParams, kSeqLoopModeID);
inline constexpr unsigned kSeqAutoResetOF = offsetOf(Sequencer::kParams, kSeqAutoResetID);
inline constexpr unsigned kSeqTriggerQuantizeOF = offsetOf(Sequencer::kParams, kSeqTriggerQuantizeID);
inline constexpr unsigned kSeqStepValueOF = offsetOf(Sequencer::kParams, kSeqStepValueID);
inline constexpr unsigned kSeqStepSkipValueOF = offsetOf(Sequencer::kParams, kSeqStepSkipValueID);
inline constexpr unsigned kSeqMidiInputModeOF = offsetOf(Sequencer::kParams, kSeqMidiInputModeID);
static_assert(kSeqSizeOF == 1 && kSeqMidiInputModeOF == 43);  // what all sequencers share

}  // namespace quarlo_module
