/*
 * Answers changes of parameters, presets and events for a step sequencer, and keeps its lanes,
 * range and rate in agreement with each other. paramWasSet() acts on the module itself: it
 * corrects values through store(), which causes no further reaction, and has the next step chosen
 * again when the rules have changed. paramWasStored() derives values inside the preset that it is
 * given. After a file is loaded, the sizes are repaired first, since the lanes are filled by them.
 * The position lives in run_, and placedAt_ tells where the run waits for its clock.
 */
#include "model/modules/sequencers/sequencer.h"

#include "model/rack/document/master_clock.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {

// Reads any preset of a module as beatsPerStepOf() reads a module.
struct RateInPreset {
  int intValue(unsigned id) const { return preset.getParamById(id, 0).asInt(); }
  float floatValue(unsigned id) const { return preset.getParamById(id, 0).asFloat(); }
  EngineContext* getEngineContext() const { return context; }

  // Both are borrowed, so a RateInPreset is made and used within one expression.
  const Preset& preset;
  EngineContext* context;
};

// The same six parameters that beatsPerStepOf() reads. One that is missing here would leave the
// stored beats per step out of date.
bool isRateParam(unsigned id) {
  return id == kSeqClockDivModeID || id == kSeqClockDivNmrID || id == kSeqClockDivDnrID || id == kSeqExpertDivModeID ||
         id == kSeqClockDivPercentID || id == kSeqClockDivSpeedID;
}

// What a step that is added has in a lane.
ParamValue firstValueOf(const ParamMeta& lane, const Preset& preset) {
  // A factor multiplies the step's length, so 1 leaves an added step as long as the rate says. The
  // lane's initial value is meant for the other modes.
  const bool isFactor =
      lane.paramId == kNsStepLenID && preset.getParamById(kNsStepLengthModeID).asInt() == kStepLengthByFactor;
  return isFactor ? ParamValue(1.f) : lane.initialValue;
}

}  // namespace

void Sequencer::initSelf() {
  StandardModule::initSelf();
  stepTimer_.setTimerFired(0.25);
  shiftCache_.reserve(32);
  realtimeRecEvents_.reserve(4);
  perfCtlrEvents_.reserve(4);
  setupEvolution();
}

void Sequencer::fields(Fields& f) {
  StandardModule::fields(f);
  f.segment();
}

void Sequencer::fileWasLoaded() {
  StandardModule::fileWasLoaded();
  debug("Seq.fileWasLoaded\n");
  for (unsigned n = 0; n < numPresets(); ++n) {
    for (const unsigned id : {kSeqRunStateID, kSeqRecOnID})  // nothing runs in a project that was just opened
      setParamByIdForPreset(id, 0, n, 0);
    const int size = getParamByIdForPreset(kSeqSizeID, 0, n).asInt();
    if (size < 1 || size > music::StepZone::kMaxSize) {
      warn("Sequencer %u: a size of %d steps in preset %u can't be\n", getModuleId(), size, n);
      // A size of 0 becomes 16 steps, and one above the limit becomes the limit.
      setParamByIdForPreset(kSeqSizeID, 0, n, size < 1 ? int(kFirstSteps) : music::StepZone::kMaxSize);
    }
    // Comes after the repair, because the stored size says how many items are added.
    fillLanes(*getPreset(n));
    // Older files have but three decimals of it: a sixth of a beat would drift.
    constexpr float kRounding = 0.001f;
    // For a sixth of a beat the file has 0.167 and the exact value is 0.16667: they differ by
    // 0.0003, so the exact one is taken. A value that is further off is kept as it was stored.
    const float exact = beatsPerStepOf(RateInPreset{*getPreset(n), engineContext_});
    if (std::abs(exact - getParamByIdForPreset(kSeqBeatsPerStepID, 0, n).asFloat()) < kRounding)
      setParamByIdForPreset(kSeqBeatsPerStepID, 0, n, exact);
  }
  // The presets were written one by one above; this announces both changes once, when all of them
  // are done.
  for (const unsigned id : {kSeqRunStateID, kSeqRecOnID}) setParamChanged(id, 0, 0, 0);
}

// Keys that are played along are not for the new pattern.
void Sequencer::loadParamValuesFromModule(StandardModule* source) {
  StandardModule::loadParamValuesFromModule(source);
  // After the base has copied, or the source's value would come back.
  setIntParamById(kSeqRecOnID, 0);
}

void Sequencer::initProductionData() {
  StandardModule::initProductionData();
  setParamChanged(kSeqSizeID, 0, getParamById(kSeqSizeID), 0);
  resetSeq();
  // After the reset the run waits at beat 0 until its own clock is read there.
  placedAt_ = 0;
}

void Sequencer::reset() {
  StandardModule::reset();
  resetSeq();
  // Both marks are negative, so they can't be taken for a beat from 0 on.
  placedAt_ = intValue(kSeqRunModeID) == music::kTriggerStep ? kHere : kWithPreset;  // its steps count triggers
}

// For corrections from within paramWasSet(), which would otherwise be entered again for the same
// parameter.
void Sequencer::store(unsigned id, int value) { setParamById(id, 0, value, {.notify = false}); }

music::ValueRange Sequencer::stepValueRange() const {
  // A type without these parameters has the empty range from 0 to 0.
  if (!getModuleMeta()->getParamMetaForParamId(kSeqMinValueID)) return {0, 0};
  return {getFloatParamById(kSeqMinValueID), getFloatParamById(kSeqMaxValueID)};
}

// Parameters ----------------------------------------------------------------------------------------------------------

void Sequencer::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  StandardModule::paramWasSet(id, index, oldValue, newValue);
  const int before = oldValue.asInt(), value = newValue.asInt();
  // Only the way from 0 to 1 counts, so an action happens once, however often 1 is written while
  // it is held.
  const bool pressed = before == 0 && value == 1;
  // Only marks the rate as changed; the running sequence takes it over later.
  beatsPerStepDirty_ |= isRateParam(id);
  switch (id) {
    case kSeqStartStepID:
    case kSeqEndStepID: {
      if (id == kSeqStartStepID)
        debug("Sequencer, set START step: %d currStep: %d nextStep: %d\n", value, currStep(), run_.nextStep);
      // In a sequence of 16 steps, a start of 20 becomes 0 and an end of 20 becomes 15.
      const int size = seqSize(), step = value < size ? value : id == kSeqStartStepID ? 0 : size - 1;
      if (step != value) store(id, step);
      // The counterpart of the skip case below: a step that becomes an end loses its skip.
      if (getSkipValue(step)) setIntParamById(kSeqStepSkipValueID, unsigned(step), 0);
      return chooseNextStepAgain();
    }
    case kSeqDirectionID:
    case kSeqLengthID:
      return chooseNextStepAgain();
    case kSeqStepSkipValueID:  // a sequence always plays its ends
      if (value == 1 && (index == intValue(kSeqStartStepID) || index == intValue(kSeqEndStepID)))
        setIntParamById(kSeqStepSkipValueID, unsigned(index), 0);
      return;
    case kSeqResetID:
      if (pressed) resetSeq();
      return;
    case kSeqRecOnID:
      if (!value) rawSetParamForAllPresets(id, 0, 0);  // no other preset goes on recording
      resetCursor();
      // Also when recording is switched on, so that no key or event from before gets into the new
      // take.
      realtimeRecAllNotesOff();
      return clearRealtimeRecEvents();
    case kSeqRunModeID:
      triggerStarted_ = false;
      return;
    case kSeqCurrStepID:
      // With 16 steps, a value of 20 is limited to 15 before it reaches the run. The parameter
      // then follows the step that the run has next.
      run_.moveTo(music::limitIntValue(value, 0, seqSize() - 1));
      placedAt_ = kHere;
      if (run_.nextStep != value) store(kSeqCurrStepID, run_.nextStep);
      return;
    case kSeqSizeID:
      return sizeWasSet(before, value);
    case kSeqRandomizeID:
      if (pressed) randomize();
      return;
    case kSeqIncrementCursorID:
      // Tests the value and not the press, so each 1 that arrives moves the cursor, even if the
      // parameter was 1 before.
      if (value == 1) incrementCursor();
      return;
    case kSeqDecrementCursorID:
      if (value == 1) decrementCursor();
      return;
    case kSeqGenerateNowID:
      if (pressed) generateNow();
      return;
    case kSeqDoubleSeqID:
      if (pressed) doubleSequence();
      return;
    case kSeqClearSeqID:
      if (pressed) clearSequence();
      return;
    case kSeqMidiInputModeID:
      // Switching between the two ways of recording turns it off first. The new mode is then set
      // while nothing records, and arming it below is a real change from 0 to 1.
      if (before == kInputRealtimeRec || before == kInputStepRec) setIntParamById(kSeqRecOnID, 0);
      perfCtlrSubMode_ = kPlayAlong;
      if (value != kInputRealtimeRec && value != kInputStepRec) return;
      debug(value == kInputRealtimeRec ? "SEQ: RT REC\n" : "SEQ: STEP REC\n");
      setIntParamById(kSeqRecModeID, value == kInputRealtimeRec ? kRealtimeRecording : kStepRecording);
      if (origin() != Origin::kRestored) setIntParamById(kSeqRecOnID, 1);  // only a musician arms it
      return;
    case kSeqShiftLeftID:
      if (pressed) shiftAllStepsLeft();
      return;
    case kSeqShiftRightID:
      if (pressed) shiftAllStepsRight();
      return;
  }
}

void Sequencer::paramWasStored(Preset& preset, unsigned id) {
  if (id == kSeqSizeID) fillLanes(preset);
  // Worked out from the preset's own values, so a preset that isn't playing gets its beats per
  // step as well.
  if (isRateParam(id)) preset.setParamById(kSeqBeatsPerStepID, beatsPerStepOf(RateInPreset{preset, engineContext_}));
  if (id != kSeqRangeID) return;
  const int mode = preset.getParamById(id).asInt();
  // A custom range is read from the preset itself; in this class that writes the same two numbers
  // back.
  const music::ValueRange range = mode == music::kCustomRange ? customRange(preset) : music::rangeForScaleMode(mode);
  preset.setParamById(kSeqMinValueID, range.min);
  preset.setParamById(kSeqMaxValueID, range.max);
}

music::ValueRange Sequencer::customRange(const Preset& preset) const {
  return {preset.getParamById(kSeqMinValueID).asFloat(), preset.getParamById(kSeqMaxValueID).asFloat()};
}

// A rate that waits for the beat belongs to the preset in which it was chosen.
void Sequencer::presetWillBeSet(unsigned n) {
  StandardModule::presetWillBeSet(n);
  // Must happen before the switch, while the module's values are still those of the preset that is
  // being left.
  if (beatsPerStepDirty_ && n != currPresetNum()) rawSetFloatParamByOffset(kSeqBeatsPerStepOF, beatsPerStepOf(*this));
}

// The sequence goes on from where it is, by this preset's rules.
void Sequencer::presetWasSet(unsigned n) {
  StandardModule::presetWasSet(n);
  chooseNextStepAgain();
}

// Steps without items play their initial values, but neither windows nor controllers would know of them.
void Sequencer::fillLanes(Preset& preset) const {
  const auto size = unsigned(std::clamp<int>(preset.getParamById(kSeqSizeID).asInt(), 1, music::StepZone::kMaxSize));
  forEachLane([&](const ParamMeta& meta) {
    // Begins behind the items that exist and leaves those alone: a lane with 16 items in a
    // sequence of 32 steps gets items 16 to 31.
    for (unsigned step = preset.getNumItems(meta.paramId); step < size; ++step)
      preset.setParamById(meta.paramId, step, firstValueOf(meta, preset));
  });
}

// Every lane has as many items as the sequence has steps. Steps that are added begin with the initial values.
void Sequencer::sizeWasSet(int oldSize, int newSize) {
  const int size = music::limitIntValue(newSize, 1, music::StepZone::kMaxSize);
  if (size != newSize) store(kSeqSizeID, size);
  const music::ValueRange range = stepValueRange();
  forEachLane([&](const ParamMeta& meta) {
    // What is cut off is gone: a sequence that grows again begins those steps with initial values.
    if (int(currPreset()->getNumItems(meta.paramId)) > size) currPreset()->setNumItems(meta.paramId, unsigned(size));
    ParamValue initial = firstValueOf(meta, *currPreset());
    // The initial value can lie outside the range that is chosen now: 0 becomes 1 in a range from
    // 1 to 5.
    if (meta.paramId == kSeqStepValueID) initial = music::limitValue(initial.asFloat(), range.min, range.max);
    // Does nothing when the sequence became shorter, since the old size is then already past the
    // end.
    for (unsigned step = unsigned(std::max(0, oldSize)); int(step) < size; ++step)
      setParamById(meta.paramId, step, initial, {.notify = false});
  });
  // Both ends have to lie inside before the next step is chosen. Going from 32 to 16 steps, an end
  // of 31 becomes 15, while a start of 20 goes back to 0.
  if (intValue(kSeqStartStepID) >= size) store(kSeqStartStepID, 0);
  if (intValue(kSeqEndStepID) >= size) store(kSeqEndStepID, size - 1);
  seqSizeChanged(unsigned(oldSize), unsigned(size));
  chooseNextStepAgain();
}

// A controller on one of the ends reaches all steps that there are.
void Sequencer::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  if (id != kSeqStartStepID && id != kSeqEndStepID) return StandardModule::handleMidiCcAssign(id, index, value);
  // Scaled to the last step and not to the size: with 16 steps, 1 reaches step 15, and 0.5 gives
  // 7.5, which rounds to 8.
  const int step = int(std::round(float(seqSize() - 1) * music::limitValue(value, 0, 1)));
  setParamById(id, index, step, {.origin = Origin::kController});
  if (getGroup()) getGroup()->setSessionChanged();
}

// The description that all modules of a type share knows no sequence's length.
void Sequencer::randomize(float amount) {
  if (!randomNumberGenerator_) return error("StdMod: no rand number generator!\n");
  for (const auto& [id, index] : getModuleMeta()->getRandomizationPairs()) {
    const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
    const bool lane = meta->perStep;
    // A lane is handled once, at index 0, where the loop below goes through all of its steps.
    // Further entries of the same lane would draw for those steps again.
    if (lane && index != 0) continue;
    for (int step = 0; step < (lane ? seqSize() : 1); ++step)
      if (random() < amount && random() * 100 < float(meta->probabilityOfRnd))
        randomizeParam(id, lane ? unsigned(step) : index, randomNumberGenerator_);
  }
}

void Sequencer::randomizeParam(unsigned id, unsigned index, RandomNumber* generator) {
  // Drawn only for the parameters that are handled here; the others are left to the base with the
  // generator untouched.
  const float r = id == kSeqStartStepID || id == kSeqEndStepID || id == kSeqClockDivModeID || id == kSeqStepValueID ||
                          id == kSeqStepSkipValueID
                      ? generator->getRandomValue()
                      : 0;
  const int size = seqSize(), half = size / 2;
  switch (id) {
    case kSeqStartStepID:
      // Start and end are drawn from different halves, so the start can't come after the end. With
      // 16 steps and r below 1, the start is 0 to 7 and the end is 8 or later, but at most 15.
      return setIntParamById(id, int(float(half) * r));
    case kSeqEndStepID:
      return setIntParamById(id, half + int(float(size - half - 1) * r));
    case kSeqClockDivModeID:
      return setIntParamById(id, 2 + int(14 * r));
    case kSeqStepValueID: {
      const music::ValueRange range = stepValueRange();
      // In a range from -12 to 12, an r of 0.75 gives 6.
      return setFloatParamById(id, index, range.min + r * (range.max - range.min));
    }
    case kSeqStepSkipValueID:
      // About 15 of 100 steps are skipped. An end that is hit gets its skip taken back in
      // paramWasSet().
      return setIntParamById(id, index, r < 0.15f);
  }
  StandardModule::randomizeParam(id, index, generator);
}

// Events --------------------------------------------------------------------------------------------------------------

bool Sequencer::markSomeSteps(unsigned eventType, SequencerEvent first, unsigned lane) {
  // The events of one kind are numbered on from `first`. One that lies below it wraps around to a
  // huge number and fails the test of the quarters.
  const unsigned edit = eventType - first;
  const bool marks = edit < kUnmarkOne;
  const unsigned quarters = marks ? edit : edit - kUnmarkOne;
  if (quarters > kMarkThreeQuarters) return false;
  // 0 quarters stands for a single step, and 2 for each step with a chance of 0.5. The same
  // offsets counted from kUnmarkOne write 0 instead of 1.
  quarters ? setParamOnSomeSteps(0.25f * float(quarters), lane, marks) : setParamOnOneStep(lane, marks);
  return true;
}

std::optional<int> Sequencer::integerOf(const Event* event) {
  const Object* value = nullptr;
  if (const auto* command = dynamic_cast<const StandardCommand*>(event)) value = command->getValue();
  if (const auto* message = dynamic_cast<const StandardMessage*>(event)) value = message->getValue();
  const auto* number = dynamic_cast<const Integer*>(value);
  // Empty means that the event carries no integer, which callers can tell from an integer of 0. A
  // null event ends here too, as the casts pass null on.
  return number ? std::optional(number->getIntValue()) : std::nullopt;
}

void Sequencer::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  if (markSomeSteps(type, kSeqEditSkips, kSeqStepSkipValueID)) return;
  if (markSomeSteps(type, kSeqEditSelection, kSeqStepSelectID)) return;
  // Asked only of note sequencers, as the mute lane is theirs.
  if (isNoteSequencer() && markSomeSteps(type, kSeqEditMutes, kNsMuteStepID)) return;
  switch (type) {
    case kSeqReset:
      debug("Sequencer, handle kSeqReset, mod: %u\n", getModuleId());
      return resetSeq();
    case kClockReset:
      resetSeq();
      // What sets this apart from kSeqReset: the run is also placed at beat 0 of the transport.
      placedAt_ = 0;
      return;
    case kClockLocate:
      // An event of another class carries no beat and is dropped.
      if (const auto* message = dynamic_cast<ClockMessage*>(event)) locateSeq(message->getBeatTime());
      return;
    case kSeqShiftLeft:
      return shiftAllStepsLeft();
    case kSeqShiftRight:
      return shiftAllStepsRight();
    case kSeqUnskipAll:
    // The marks for all steps and the inversions are not taken by markSomeSteps(), so they are
    // handled here, next to the older-style events with the same effect.
    case kSeqEditSkips + kUnmarkAll:
      return unskipAllSteps();
    case kSeqSkipAll:
    case kSeqEditSkips + kMarkAll:
      return skipAllSteps();
    case kSeqEditSkips + kInvertMarks:
      return invertAllSkips();
    case kSeqUnselectAll:
    case kSeqEditSelection + kUnmarkAll:
      return setAllStepValues(kSeqStepSelectID, 0);
    case kSeqSelectAll:
    case kSeqEditSelection + kMarkAll:
      return setAllStepValues(kSeqStepSelectID, 1);
    case kSeqEditSelection + kInvertMarks:
      return invertLane(kSeqStepSelectID);
    case kSeqInvertValues:
      return invertAllPitches();
  }
  // Reached only by events that nothing above has taken.
  StandardModule::handleEvent(event);
}

}  // namespace quarlo_module
