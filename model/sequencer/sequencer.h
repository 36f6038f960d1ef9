/*
 * Declares the parameters, play state and edits that step sequencers share. Parameters hold the
 * pattern, with one list item for each step in a lane, while run_ and the fields beside it hold
 * the state of play. Changes come in through paramWasSet() and handleEvent(), which derived types
 * override and which lead to the edit methods. Those write steps through setStep(), which sends no
 * notice and so keeps an edit of many steps from moving the selected ones along. The offsets at
 * the end give the places of the shared parameters in kParams, so the table and the offsets must
 * be changed together.
 */
#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "model/events/midi_event.h"
#include "model/module/module_type.h"
#include "model/sequencer/lane_shift.h"
#include "model/sequencer/run_mode.h"
#include "model/sequencer/step_edits.h"
#include "model/sequencer/step_run.h"

namespace quarlo_module {

using namespace quarlo_model;

// The base of all step sequencers. A pattern is plain parameters: the lanes are lists with an item for each step, so
// presets, files, controllers and undo treat steps like any value. What a class keeps beside them is the state of its
// play, and never in files.
class Sequencer : public Class<Sequencer, StandardModule> {
 public:
  static constexpr ClassInfo kClass{typeCode("seqr"), "Sequencer", "Seq"};

  static constexpr unsigned kSet = kPfAssignable | kPfNotify;
  // A lane is a list that can be assigned and that sends notices. Of the lanes in kParams,
  // StepValue has the randomize flag too, while StepSkipValue and Step Select go without it.
  static constexpr unsigned kLane = kPfList | kSet, kRandomLane = kLane | kPfRandomize;
  static constexpr unsigned kAction = kPfAction | kSet, kEditor = kPfEditorSetting | kPfNotify;
  static constexpr unsigned kCursorKey = kPfRunState | kPfNotify;
  // The lanes are declared with as many items as the default SeqSize has steps, and the default
  // StartStep 0 and EndStep 15 cover the same 16. Change one and the others must follow.
  static constexpr unsigned kFirstSteps = 16;  // of a new sequence
  // Ids are what code passes to getIntParamById() and the like, and they follow no order. The
  // place in the list matters too, because the offsets below the class are worked out from it.
  // Parameters of a derived type belong in its own extension of this table, not between these.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(198, "SeqSize", kEditor | kPfOneBased, 16, 512, 16),
              intParam(186, "CurrStep", kSet | kPfOneBased, 0, 127, 0),
              intParam(14, "StartStep", kSet | kPfOneBased, 0, 127, 0),
              intParam(15, "EndStep", kSet | kPfOneBased, 0, 127, 15),
              intParam(16, "Auto Reset (steps)", kPfAssignable | kPfOneBased, 0, 127, 0).internal("SeqLength"),
              intParam(20, "Direction", kSet | kPfOneBased | kPfRandomize, 0, 4, 0),
              intParam(17, "HardSync", kPfAssignable | kPfOneBased, 0, 32, 0),
              intParam(150, "Play/Stop", kPfAllPresets | kPfRunState | kSet, 0, 1, 0),
              intParam(130, "Reset", kAction, 0, 1, 0),
              intParam(19, "ClockDiv", kSet | kPfOneBased, 0, 18, 6),
              intParam(166, "RateNmr", kSet, 1, 16, 1),
              intParam(167, "RateDnr", kSet, 1, 16, 1),
              floatParam(217, "ClockDivPercent", kSet, 0.1f, 9999, 25),
              floatParam(550, "Speed", kSet, 1, 400, 4),
              intParam(168, "RateMode", kSet | kPfOneBased, 0, 2, 0),
              floatParam(165, "BeatsPerstep", kPfKeep, 0, 1000, 0.25f),
              intParam(143, "Play Mode", kPfAllPresets | kSet | kPfOneBased, 0, 1, 0),
              portParam(142, "Trigger In Port", 1),
              portParam(28, "Clock In Port", 0),
              portParam(185, "Ctl Out Port", 0),
              intParam(140, "RecMode", kPfAllPresets | kPfAssignable | kPfOneBased, 0, 1, 1),
              intParam(141, "RecOn", kSet, 0, 1, 0),
              intParam(489, "Cursor", kPfOneBased, 0, 127, 0),
              intParam(497, "Increment Cursor", kCursorKey, 0, 1, 0),
              intParam(498, "Decrement Cursor", kCursorKey, 0, 1, 0),
              intParam(515, "Stripe Pattern", kEditor, 0, 10, 3),
              intParam(330, "Quantize", kPfAssignable | kPfOneBased, 0, 1, 0),
              intParam(370, "Rnd Mode", kPfRunState, 1, 4, 1),
              intParam(410, "MidiTranspose", kPfAllPresets | kPfNotify, 0, 1, 0),
              intParam(411, "LoopMode", kPfAllPresets, 0, 1, 1),
              intParam(412, "AutoReset", kPfAllPresets, 0, 1, 0),
              intParam(501, "TriggerQuantize", kPfAllPresets, 0, 1, 0),
              intParam(424, "Randomize", kAction, 0, 1, 0),
              intParam(5002, "Shift Left", kAction, 0, 1, 0),
              intParam(5003, "Shift Right", kAction, 0, 1, 0),
              intParam(702, "Double Seq", kAction, 0, 1, 0),
              intParam(766, "Clear Seq", kAction, 0, 1, 0),
              floatParam(21, "StepValue", kRandomLane, -1000, 1000, 0, kFirstSteps),
              intParam(22, "StepSkipValue", kLane, 0, 1, 0, kFirstSteps),
              intParam(203, "Step Select", kLane, 0, 1, 0, kFirstSteps),
              intParam(500, "UsePitchWheelForCursor", kPfAllPresets, 0, 1, 1),
              intParam(566, "Generate", kAction, 0, 1, 0),
              intParam(767, "Input Mode", kPfAllPresets | kPfNotify, 0, 0, 4)});

  // Shift Left and Shift Right have the same numbers here as their parameters, 5002 and 5003, so
  // commands and parameter ids share one range of numbers. A new command must not take the id of
  // an unrelated parameter.
  enum Command : unsigned {  // from editors and remotes, beside those that the parameters have
    kSeqReset = 5001,
    kShiftLeft = 5002,
    kShiftRight = 5003,
    kUnskipAll = 5004,
    kSkipAll = 5005,
    kUnselectAll = 5007,
    kSelectAll = 5008,
    // Edits of one random step, of a quarter, a half and three quarters of them, and of all, follow one another.
    kSkipSteps = 5050,
    // The offsets + 0 to + 4 stand for one step, a quarter, a half, three quarters and all, so
    // 5104 selects every step.
    kSelectSteps = 5100,
    // NoteSequencer also uses + 5 to invert the mutes and + 10 to unmute all, so this block
    // reaches up to 5160.
    kMuteSteps = 5150,
    // Directly behind kMuteSteps + 10, which is 5160: the block of mute edits can't grow past that
    // without a clash.
    kInvertValues = 5161,
  };

  void fields(Fields&) override;
  void fileWasLoaded() override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  // Derived types look at the event first and pass on what they don't take. A case there that
  // returns keeps the event from this method, even if it has a case for the same type.
  void handleEvent(Event*) override;
  bool isSequencer() const override { return true; }
  // Derived types call this before their own cases, so the base has dealt with the new value by
  // the time they react. The old value comes along because moving the selected steps needs the
  // difference.
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void setParamFromMidiCc(unsigned id, unsigned index, float value) override;
  using StandardModule::randomize;
  // Declaring this overload would hide those of StandardModule; the using line above keeps them
  // callable, such as the randomize() without an argument that NoteSequencer calls.
  void randomize(float amount) override;
  void randomizeParam(unsigned id, unsigned index, RandomNumber*) override;
  void reset() override { resetSeq(); }
  void locate(double beat) override { locateSeq(beat); }

  // Steps: sequencer_steps.cpp ---------------------------------------------------------------------------------------
  int seqSize() const;
  int currStep() const { return getIntParamById(186); }
  music::StepZone activeZone() const;
  bool seqStepInActiveZone(int step) const { return activeZone().contains(step); }
  bool getSkipValue(int step) const;
  // From the state of play, whereas currStep() reads parameter 186, which editors and presets can
  // set.
  int nextStep() const { return run_.nextStep; }
  void seqRunStep(bool advance = true);
  int pickRandomStep();
  // The zone is worked out at the time of the call, so a change of the start or end step counts at
  // once.
  int prevStepFor(int step) const { return run_.stepBefore(step, activeZone()); }

  // What reset() calls. It ends in the overload with three arguments, so a type that overrides
  // just that one changes both. Such an override hides this short form from callers that use the
  // derived type, unless a using declaration brings it back.
  virtual void resetSeq() { resetSeq(true, true, true); }
  // Types with gates end their notes and start the step's gate anew when asked to. False leaves a note-off that waits.
  virtual void resetSeq(bool resetPosition, bool notesOff, bool restartGate);
  virtual void locateSeq(double beat);
  virtual double getLengthOfPattern() const;  // in beats, as the next one
  virtual double getLengthOfStep(int step) const;
  // This hook and the next have empty bodies, so a type that has nothing to do when the position
  // jumps can leave them out.
  virtual void locateIsToNewStep(double beat, int oldStep, int newStep, float position) {}
  virtual void locateClocks(float beat, float stepLength, float position, bool onStepStart) {}
  void notifyGroupIfNewLap(int step, double beat, RenderContext*);
  void calcBeatsPerStep();
  float beatsPerStep() const;

  // The zone picks the neighbour, so what happens at its first and last step is decided there and
  // not here. The cursor is an ordinary parameter, and moving it goes the way of any other
  // parameter change.
  void incrementCursor() { setIntParamById(489, activeZone().cursorAfter(getIntParamById(489))); }
  void decrementCursor() { setIntParamById(489, activeZone().cursorBefore(getIntParamById(489))); }
  // Goes to StartStep as it is stored, without asking the active zone.
  void resetCursor() { setIntParamById(489, getIntParamById(14)); }

  // Run modes --------------------------------------------------------------------------------------------------------
  void checkAutoRunMode(RenderContext*);  // once a block
  // Answers the run state that the trigger asks for, or the one given.
  int checkTriggerInput(int playMode, float value, int requested);
  // Empty for types that have no notes to end. NoteSequencer calls it with true when its parameter
  // 33 is set to 1.
  virtual void setForceNotesOff(bool) {}

  // Recording, in types that can
  virtual void realtimeRecAllNotesOff() {}
  // Leaves perfCtlrEvents_ as it is: the two lists are filled and emptied apart.
  virtual void clearRealtimeRecEvents() { realtimeRecEvents_.clear(); }
  void addPerfCtlrEvent(MidiEvent* event) { perfCtlrEvents_.emplace_back(event); }
  void setPerfCtlrSubMode(unsigned mode) { perfCtlrSubMode_ = mode; }

  // Edits: sequencer_edits.cpp ---------------------------------------------------------------------------------------
  void shiftAllStepsLeft();  // these three go on over the next blocks
  void shiftAllStepsRight();
  void invertAllPitches();
  void shiftSomeAsNeeded();
  // A type with lanes or step data of its own can override this together with shiftStepToStep().
  // What one of them leaves out would stay behind when the other steps move.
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
  void swapStepValues(int a, int b, unsigned lane);
  void swapTwoRandomSteps(unsigned lane);
  void moveIndexedFloatValue(unsigned lane, int step, float offset, float min, float max);
  void randomizeIndexedFloatValue(unsigned lane, int step, float min, float max);
  void randomizeIndexedIntValue(unsigned lane, int step, int min, int max);
  void updateScaleMode(int mode);  // the range of the step values, which follow into it

 protected:
  void initSelf() override;
  // Without a generator this is 0, so a test such as random() <= probability then succeeds for any
  // probability from 0 up.
  float random() { return randomNumberGenerator_ ? randomNumberGenerator_->getRandomValue() : 0; }
  static bool isLane(const ParamMeta&);  // has an item for each step
  template <class Visit>
  void forEachLane(Visit visit) const {
    // Reads the list from the module's meta and not from kParams, and visits the lanes in the
    // order of that list. The cast is unchecked, so the list must hold nothing but ParamMeta.
    for (const Ref<Object>& item : *getModuleMeta()->getParamMetaList())
      if (const auto* meta = static_cast<const ParamMeta*>(item.get()); isLane(*meta)) visit(*meta);
  }
  void store(unsigned id, int value);  // with a notice, without a reaction
  // Edits of many steps move no selected steps along, as an edit of one step by hand does.
  void setStep(unsigned lane, int step, ParamValue value) {
    // The step becomes unsigned, so a negative one would turn into a huge index; callers have to
    // keep it at 0 or above.
    setParamById(lane, unsigned(step), value, {.notify = false, .refNum = 0});
  }
  // Copies a single lane. Copying a whole step means doing this for each lane, as forEachLane()
  // makes possible.
  void copyLane(unsigned lane, int from, int to) { setStep(lane, to, getParamById(lane, unsigned(from))); }
  // The entry keeps the lane and the value but not the step it came from, so the step to write it
  // to has to be given later, as setCachedValues() takes it.
  void cacheLane(unsigned lane, int step) { shiftCache_.emplace_back(lane, getParamById(lane, unsigned(step))); }
  // Moves the same lane of all other selected steps by as much as one of them was moved.
  void updateAllSelectedSteps(unsigned lane, int editedStep, float delta, float min, float max);
  music::ValueRange stepValueRange() const;

  int running_ = 0;
  // Holds kNothingPending while no change of the run state is waiting.
  int pendingRunState_ = music::kNothingPending;
  music::StepRun run_;
  bool triggerStarted_ = false;  // until the next look at the trigger
  bool beatsPerStepDirty_ = true;
  float prevTriggerValue_ = 0;

  using EventList = std::vector<Ref<MidiEvent>, PoolAllocator<Ref<MidiEvent>>>;
  EventList realtimeRecEvents_, perfCtlrEvents_;
  unsigned perfCtlrSubMode_ = 0;
  // Empty when there is no integer to be had, so callers test it before use, as NoteSequencer does
  // for kPlayStep.
  static std::optional<int> integerOf(const Event*);  // the value of a command or message

 private:
  music::StepRules stepRules() const;
  void sizeWasSet(int oldSize, int newSize);
  void setStepsFrom(unsigned eventType, unsigned first, unsigned lane);
  std::vector<int, PoolAllocator<int>> collectMatchingSteps(unsigned lane, int value) const;

  bool randomizing_ = false;
  music::LaneShift shift_;
  // Pairs of lane and value from cacheLane(), in the order in which they were added.
  std::vector<std::pair<unsigned, ParamValue>, PoolAllocator<std::pair<unsigned, ParamValue>>> shiftCache_;
};

// Parameter 109 is not in the list above; it comes from StandardModule::kParams, which the table
// extends.
inline constexpr unsigned kSeqBypassOF = offsetOf(Sequencer::kParams, 109);
// A place in kParams, found from the id at compile time. It moves when parameters before it are
// added or removed, so code should use the name and not the number.
inline constexpr unsigned kSeqSizeOF = offsetOf(Sequencer::kParams, 198);
inline constexpr unsigned kSeqCurrStepOF = offsetOf(Sequencer::kParams, 186);
inline constexpr unsigned kSeqStartStepOF = offsetOf(Sequencer::kParams, 14);
inline constexpr unsigned kSeqEndStepOF = offsetOf(Sequencer::kParams, 15);
inline constexpr unsigned kSeqLengthOF = offsetOf(Sequencer::kParams, 16);
inline constexpr unsigned kSeqDirectionOF = offsetOf(Sequencer::kParams, 20);
inline constexpr unsigned kSeqHardSyncOF = offsetOf(Sequencer::kParams, 17);
inline constexpr unsigned kSeqRunStateOF = offsetOf(Sequencer::kParams, 150);
inline constexpr unsigned kSeqBeatsPerStepOF = offsetOf(Sequencer::kParams, 165);
inline constexpr unsigned kSeqRunModeOF = offsetOf(Sequencer::kParams, 143);
inline constexpr unsigned kSeqRecModeOF = offsetOf(Sequencer::kParams, 140);
inline constexpr unsigned kSeqRecOnOF = offsetOf(Sequencer::kParams, 141);
inline constexpr unsigned kSeqQuantizeFlagOF = offsetOf(Sequencer::kParams, 330);
inline constexpr unsigned kSeqMidiTransposeOF = offsetOf(Sequencer::kParams, 410);
inline constexpr unsigned kSeqLoopModeOF = offsetOf(Sequencer::kParams, 411);
inline constexpr unsigned kSeqAutoResetOF = offsetOf(Sequencer::kParams, 412);
inline constexpr unsigned kSeqTriggerQuantizeOF = offsetOf(Sequencer::kParams, 501);
inline constexpr unsigned kSeqStepValueOF = offsetOf(Sequencer::kParams, 21);
inline constexpr unsigned kSeqStepSkipValueOF = offsetOf(Sequencer::kParams, 22);
inline constexpr unsigned kSeqMidiInputModeOF = offsetOf(Sequencer::kParams, 767);
// One inherited parameter comes before SeqSize, and the 43 declared here take places 1 to 43.
// Adding or removing one between the first and the last stops the build here; exchanging two in
// between does not, and their offsets follow.
static_assert(kSeqSizeOF == 1 && kSeqMidiInputModeOF == 43);  // what all sequencers share

}  // namespace quarlo_module
