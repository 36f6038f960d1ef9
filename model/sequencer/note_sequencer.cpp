/*
 * Gives a step sequencer its gates, mutes, timing and timbre lanes and its evolution, as reactions
 * to parameter changes and events. A changed parameter goes to the base first; then its case here
 * moves the other selected steps, announces the lane that an editor shows, or prepares the step
 * that was set. Events take the opposite way: they are tried here, and those without a case go to
 * the base. Stop, panic and manual steps leave flags behind, which mark work still to be done.
 */
#include "model/sequencer/note_sequencer.h"

#include "model/base/domain.h"
#include "model/events/clock_message.h"
#include "model/module/module_stack.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {

constexpr unsigned kEngineEvents[] = {kMidiPanic, kClockStop, kClockToStart};

// What the editor shows for each value of its two modes; any other value shows the first.
constexpr unsigned kTimingLanes[] = {238, 493, 239, 241, 240, 712, 233, 237};
constexpr unsigned kTimbreLanes[] = {237, 712, 233, 234, 235, 236, 232, 516};

}  // namespace

void NoteSequencer::initSelf() {
  Sequencer::initSelf();
  beatsPerStepDirty_ = false;
  // The same 0.25 that parameter 165, the beats for each step, has as its default.
  stepTimer_.setTimerFired(0.25);
  // Room for 16 entries from the start, so that the lists need not allocate until they hold more.
  for (NoteList* list : {&soundingNotes_, &echoedNotes_, &manualNotes_}) list->reserve(16);
  extraOutputEvents_.reserve(16);
}

void NoteSequencer::fields(Fields& f) {
  Sequencer::fields(f);
  f.emptySegment();
}

void NoteSequencer::preProdSetup(EngineContext* context) {
  Sequencer::preProdSetup(context);
  // The length follows the control buffer, so reinitializeBuffers() has to repeat this whenever
  // the buffers change.
  humanize_.resize(context->controlBufferLength);
}

void NoteSequencer::reinitializeBuffers(EngineContext* context) {
  Sequencer::reinitializeBuffers(context);
  humanize_.resize(context->controlBufferLength);
}

void NoteSequencer::initProductionData() {
  Sequencer::initProductionData();
  Domain* domain = getDomain();
  if (!getGroup() || !domain) return;
  // The module subscribes under its own id to what the domain sends. Without a group or a domain
  // there is nothing to subscribe to yet, hence the return above.
  for (unsigned type : kEngineEvents) domain->subscribeToEvent(getEntityId(), domain->getEntityId(), type);
}

unsigned NoteSequencer::timingLane() const {
  const int mode = getIntParamById(230);
  // Mode 3 gives lane 241. A mode outside 1 to 7 takes entry 0, lane 238, so the index stays
  // within the eight entries.
  return kTimingLanes[mode >= 1 && mode <= 7 ? mode : 0];
}
unsigned NoteSequencer::timbreLane() const {
  const int mode = getIntParamById(231);
  return kTimbreLanes[mode >= 1 && mode <= 7 ? mode : 0];
}

void NoteSequencer::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  Sequencer::paramWasSet(id, index, oldValue, newValue);
  const auto moveSelected = [&](float min, float max) {
    updateAllSelectedSteps(id, index, newValue.asFloat() - oldValue.asFloat(), min, max);
  };
  switch (id) {
    case 18:
      return updateScaleMode(newValue.asInt());
    case 33:
      if (newValue.asInt() == 1) setForceNotesOff(true);
      return;
    case 186:
      gateResetPending_ = true;
      prevGateIn_ = 0;
      repeatCounter_ = music::toWhole(getFloatParamById(241, unsigned(run_.nextStep)));
      return resetSeqStepOnly();
    case 230:
      // The mode decides which lane the editor shows, so the notice names that lane and not
      // parameter 230.
      return setIndexedParamChanged(timingLane());
    case 231:
      return setIndexedParamChanged(timbreLane());
    case 493:
      return moveSelected(-1, 1);
    case 237:
    case 238:
    case 232:
    case 233:
    case 234:
    case 235:
    case 236:
    case 516:
    case 712:
      return moveSelected(0, 1);
    case 239:
    case 240:
      return moveSelected(1, 16);
    case 241:
      return moveSelected(1, 8);
    case 547:
    case 548:
    case 549:
      // 547, 548 and 549 become the dimensions 0, 1 and 2, which also index evolveArmed_.
      return evolveOnce(int(id - 547), newValue.asInt());
  }
}

// A control that sends a value and goes back to 0 evolves once.
void NoteSequencer::evolveOnce(int dimension, int value) {
  bool& armed = evolveArmed_[dimension];
  if (value > 0 && armed) evolve(dimension, unsigned(std::min(value, 100)));
  // Values 40, 60, 0, 30 evolve at 40 and at 30: the first disarms, 60 finds it disarmed, and 0
  // arms it again. A negative value evolves nothing and leaves the state as it was.
  armed = value == 0 || (armed && value < 0);
}

void NoteSequencer::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  switch (type) {
    case kEvolveX:
    case kEvolveX + 1:
    case kEvolveX + 2:
      return evolve(int(type - kEvolveX), 1);
    case kRandomize:
      return randomize();
    case kClearGates:
      return setAllStepValues(238, 0.f);
    case kUnmuteAll:
    case kMuteSteps + 10:
      // kMuteSteps + 4 mutes all steps, + 5 inverts the mutes and + 10 unmutes all, beside the
      // commands with names of their own.
      return muteAllSteps(false);
    case kMuteAll:
    case kMuteSteps + 4:
      return muteAllSteps(true);
    case kMuteSteps + 5:
      return invertAllMutes();
    case kResetTimingLane:
      // Modes 0 to 4 reset lanes 238, 493, 239, 241 and 240. In other modes the event is used up
      // without an edit.
      if (const int mode = getIntParamById(230); mode >= 0 && mode <= 4)
        setAllStepValues(timingLane(), resetValueOf(timingLane(), getIntParamById(433)));
      return;
    case kPlayStep:
      // A repeated command for the step that is already held changes nothing; after kStopStep has
      // set -1, the same step counts as new again.
      if (const auto step = integerOf(event); step && *step != manualStep_) {
        manualStepChanged_ = true;
        manualStep_ = manualStepToPlay_ = *step;
      }
      return;
    case kStopStep:
      manualStepChanged_ = true;
      manualStep_ = -1;
      return;
    case kClockStop:
      notesOffPending_ = true;
      return clockStopped();
    case kClockToStart:
      notesOffPending_ = true;
      return;
    case kMidiPanic:
      panicPending_ = true;
      return;
  }
  Sequencer::handleEvent(event);
}

ParamValue NoteSequencer::resetValueOf(unsigned lane, int stepLengthMode) {
  switch (lane) {
    case 238:
      return 0.9f;
    case 239:
      // The one lane whose reset value depends on the step length mode: 1 in mode 1, 12 in the
      // others.
      return stepLengthMode == 1 ? 1.f : 12.f;
    case 237:
    case 516:
      return 0.5f;
    case 240:
    case 241:
    case 712:
      return 1.f;
    default:
      return 0.f;
  }
}

}  // namespace quarlo_module
