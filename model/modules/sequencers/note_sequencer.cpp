/*
 * Sets up a note sequencer and answers parameter changes and events, while the playing itself
 * happens elsewhere. Parameter changes arrive in paramWasSet after they are stored, and there they
 * move the other selected steps, reset the run or start an evolution. Events arrive in
 * handleEvent, which edits whole lanes at once but for notes, panic and manual steps mostly sets
 * flags to be acted on later. The two edit modes pick a lane through small tables, and normalizing
 * timing uses the same choice.
 */
#include "model/modules/sequencers/note_sequencer.h"

#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/property.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {

// initProductionData subscribes to these, and each needs its case in handleEvent.
constexpr unsigned kEngineEvents[] = {kMidiPanic, kClockStop, kClockToStart};

// What the editor shows for each value of its two modes; any other value shows the first.
constexpr unsigned kTimingLanes[] = {kNsGateLenID, kNsGrooveID,      kNsStepLenID,    kNsStepRepeatID,
                                     kNsDivideID,  kNsProbabilityID, kNsRandomJumpID, kNsVelocityID};
// Both tables need an entry for each mode below kNumEditModes. The same mode means different lanes
// in the two: 3 is step repeat for timing but kMnCc1ID here.
constexpr unsigned kTimbreLanes[] = {kNsVelocityID, kNsProbabilityID, kNsRandomJumpID, kMnCc1ID,
                                     kMnCc2ID,      kMnCc3ID,         kMnAftertouchID, kMnPitchGlideID};

}  // namespace

void NoteSequencer::initSelf() {
  Sequencer::initSelf();
  beatsPerStepDirty_ = false;
  // The room is taken at setup, so that adding notes while rendering does not have to grow a list
  // until it holds more than 16.
  for (NoteList* list : {&soundingNotes_, &echoedNotes_, &manualNotes_}) list->reserve(16);
}

void NoteSequencer::fields(Fields& f) {
  Sequencer::fields(f);
  f.segment();
}

void NoteSequencer::preProdSetup(EngineContext* context) {
  Sequencer::preProdSetup(context);
  humanize_.resize(context->controlBufferLength);
}

void NoteSequencer::reinitializeBuffers(EngineContext* context) {
  Sequencer::reinitializeBuffers(context);
  // The buffer length can change after setup, and humanize_ must keep one value for each control
  // frame.
  humanize_.resize(context->controlBufferLength);
}

void NoteSequencer::initProductionData() {
  Sequencer::initProductionData();
  Domain* domain = getDomain();
  // Without a group or a domain the module stays unsubscribed and will not get the engine events
  // from here.
  if (!getGroup() || !domain) return;
  for (unsigned type : kEngineEvents) domain->subscribeToEvent(getEntityId(), domain->getEntityId(), type);
}

void NoteSequencer::autoConnect() {
  autoConnectPort(kSeqClockInPortID, kClockPort, kPlainSignal, kOutputPort);
  autoConnectPort(kNsMidiInPortID, kMidiPort, kPlainSignal, kOutputPort);
  autoConnectPort(kNsMidiOutPortID, kMidiPort, kPlainSignal, kInputPort);
}

void NoteSequencer::addModuleSizeForUi(Domain* domain, entityId ui, ArrayList* messages) {
  Object* size = Integer::newInteger(domain->getMemoryManager(), int(moduleSize_));
  messages->add(olh_makePropertyChangedMsg(domain, ui, kPropModuleSize, nullptr, size));
}

unsigned NoteSequencer::timingLane() const {
  const int mode = intValue(kNsTimingEditModeID);
  return kTimingLanes[mode >= 1 && mode < kNumEditModes ? mode : 0];
}
unsigned NoteSequencer::timbreLane() const {
  const int mode = intValue(kNsTimbreEditModeID);
  return kTimbreLanes[mode >= 1 && mode < kNumEditModes ? mode : 0];
}

void NoteSequencer::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  Sequencer::paramWasSet(id, index, oldValue, newValue);
  const auto moveSelected = [&](float min, float max) {
    // The other selected steps move by the same difference, not to the same value: a change from
    // 0.4 to 0.6 adds 0.2 to each. The limits passed in are those of the lane.
    updateAllSelectedStepsFloat(id, index, newValue.asFloat() - oldValue.asFloat(), min, max);
  };
  switch (id) {
    case kSeqRunModeID:
    case kSeqMidiTransposeID:
      if (oldValue.asInt() != newValue.asInt()) midiInChords_.clear();  // it may not hear them being let go
      return;
    case kSeqRangeID:
      return updateScaleMode(newValue.asInt());
    case kNsMainMuteID:
      // Lifting the mute needs no action here.
      if (newValue.asInt() == 1) setForceNotesOff(true);
      return;
    case kSeqCurrStepID:
      debug("NoteSeq set curr step: %d\n", run_.nextStep);
      // Together with the cleared prevGateIn_, this makes the gate state start afresh at the
      // chosen step.
      gateResetPending_ = true;
      prevGateIn_ = 0;
      return resetSeqStepOnly();
    case kNsTimingEditModeID:
      debug("NoteSeq, timing edit mode set: %d\n", newValue.asInt());
      // No step value has changed; the lane is reported as changed because the new mode shows a
      // different one.
      return setIndexedParamChanged(timingLane());
    case kNsTimbreEditModeID:
      debug("MonoNote: timbre edit mode set: %d\n", newValue.asInt());
      return setIndexedParamChanged(timbreLane());
    case kNsGrooveID:
      return moveSelected(-1, 1);
    case kNsVelocityID:
    case kNsGateLenID:
    case kMnAftertouchID:
    case kNsRandomJumpID:
    case kMnCc1ID:
    case kMnCc2ID:
    case kMnCc3ID:
    case kMnPitchGlideID:
    case kNsProbabilityID:
      return moveSelected(0, 1);
    case kNsStepLenID:
    case kNsDivideID:
      return moveSelected(1, 16);
    case kNsStepRepeatID:
      return moveSelected(1, 8);
    case kNsEvolveXID:
    case kNsEvolveYID:
    case kNsEvolveZID:
      // The three ids must be consecutive, as the difference is the dimension: Y gives 1.
      return evolveOnce(int(id - kNsEvolveXID), oldValue.asInt(), newValue.asInt());
  }
}

// A control that sends a value and goes back to 0 evolves once.
void NoteSequencer::evolveOnce(int dimension, int before, int value) {
  // Just the move up from 0 or below counts: 0 to 30 evolves by 30, and going on to 60 does
  // nothing more. Amounts stop at 100.
  if (value > 0 && before <= 0) evolve(dimension, unsigned(std::min(value, 100)));
  // Unlike the positive side, this does not look at the value before, so each negative value
  // devolves. -150 counts as 100.
  if (value < 0) devolve(dimension, unsigned(-std::max(value, -100)));
}

void NoteSequencer::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  switch (type) {
    case kEvolveXEvent:
    case kEvolveYEvent:
    case kEvolveZEvent:
      // The event types must be consecutive too. An event evolves by the smallest amount, 1.
      return evolve(int(type - kEvolveXEvent), 1);
    case kSeqRandomize:
      return randomize();
    case kSeqZeroGates:
      return setAllStepValues(kNsGateLenID, 0.f);
    case kSeqUnmuteAll:
    // The general mark commands arrive as offsets from kSeqEditMutes, where a marked step is a
    // muted one.
    case kSeqEditMutes + kUnmarkAll:
      return muteAllSteps(false);
    case kSeqMuteAll:
    case kSeqEditMutes + kMarkAll:
      return muteAllSteps(true);
    case kSeqEditMutes + kInvertMarks:
      return invertAllMutes();
    case kSeqNormalizeTiming:
      // Modes outside this span are ignored, so probability, random jump and velocity are not
      // reset by this event.
      if (const int mode = intValue(kNsTimingEditModeID); mode >= kEditGates && mode <= kEditDivides)
        setAllStepValues(timingLane(), resetValueOf(timingLane(), intValue(kNsStepLengthModeID)));
      return;
    case kSeqPlayStep:
      // An event without a number, or for the step already playing by hand, changes nothing, so
      // repeats do not start the note again.
      if (const auto step = integerOf(event); step && *step != manualStep_) {
        debug("NoteSeq, playStep: %d prev: %d\n", *step, manualStep_);
        manualStepChanged_ = true;
        manualStep_ = manualStepToPlay_ = *step;
      }
      return;
    case kSeqStopStep:
      manualStepChanged_ = true;
      // manualStepToPlay_ keeps its value; -1 here means that no step is held, so the same step
      // can be played again.
      manualStep_ = -1;
      return;
    case kClockStop:
      // The event just asks for the notes to end; no MIDI is sent from here.
      notesOffPending_ = true;
      return clockStopped();
    case kClockToStart:
      debug("NoteSeq : clock reset\n");
      notesOffPending_ = true;
      return;
    case kMidiPanic:
      panicPending_ = true;
      return letKeysGo();
  }
  // Each case above returns, so the base class sees just the types not handled here.
  Sequencer::handleEvent(event);
}

ParamValue NoteSequencer::resetValueOf(unsigned lane, int stepLengthMode) {
  switch (lane) {
    case kNsGateLenID:
      // Just below 1, so a reset step is not tied to the next.
      return 0.9f;
    case kNsStepLenID:
      // The neutral length depends on how lengths are read: a factor of 1, or the table's entry
      // for a whole step.
      return stepLengthMode == kStepLengthByFactor ? 1.f : float(music::kWholeStepByTable);
    case kNsVelocityID:
    case kMnPitchGlideID:
      return 0.5f;
    case kNsDivideID:
    case kNsStepRepeatID:
    case kNsProbabilityID:
      return 1.f;
    default:
      // Lanes such as groove and random jump rest at 0.
      return 0.f;
  }
}

}  // namespace quarlo_module
