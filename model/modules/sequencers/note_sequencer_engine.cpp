// Plays the steps in time.
#include <algorithm>
#include <cmath>

#include "model/modules/clock/clock_position.h"
#include "model/modules/sequencers/note_sequencer.h"
#include "model/modules/sequencers/note_step.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_module {

// Once a block -------------------------------------------------------------------------------------------------------

void NoteSequencer::beginBlock(RenderContext* context) {
  if (std::exchange(panicPending_, false) && context->controlFrames) {
    constexpr unsigned kPanicChannels = 15;
    MidiEvent** out = getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi();
    for (unsigned channel = 0; channel < kPanicChannels; ++channel)
      addMidiOutputEvent(out, 0, MidiEvent::newAllNotesOffCcEvent(mm(), channel));
  }
  checkForceNotesOff(context, 0);
  shiftSomeAsNeeded();
  if (!context->transportRunning && beatsPerStepDirty_) calcBeatsPerStep();
  checkAutoRunMode(context);
  autoEvolveCheckCounters(*context);
}

void NoteSequencer::renderHumanizeLfos(RenderContext* context) {
  if (randomNumberGenerator_) humanize_.render(*context, *randomNumberGenerator_);
}

// A new rate waits for the beat while the transport runs. A step that is longer than a beat then ends there.
void NoteSequencer::checkCalcBeatsPerStepOnBeat() {
  if (!beatsPerStepDirty_ || !stepTimer_.isNewBeat()) return;
  calcBeatsPerStep();
  if (stepTimer_.getTimerValue() > 1) stepTimer_.setTimerFired(0);
}

// Once a control frame -----------------------------------------------------------------------------------------------

NoteSequencer::StepState NoteSequencer::runSequencer(RenderContext* context, int divideOverride, unsigned frame) {
  const auto currStep = [this] { return getIntParamByOffset(kSeqCurrStepOF); };
  if (stepTimer_.isNewBeat() &&
      music::isHardSyncBeat(stepTimer_.getCurrBeatInt(), getIntParamByOffset(kSeqHardSyncOF))) {
    resetSeq();
    checkForceNotesOff(context, frame);
  }
  const bool ends = stepTimer_.getTimerFired() || triggerStarted_;
  if (!ends || !getIntParamByOffset(kSeqRunStateOF)) return {currStep(), false};
  if (--repeatCounter_ <= 0) {
    if (random() < getIndexedFloatParamByOffset(kNsRandomJumpStepValueOF, unsigned(currStep())))
      run_.nextStep = pickRandomStep();
    seqRunStep();
    if (!getIntParamByOffset(kSeqRunStateOF)) return {currStep(), false};
    repeatCounter_ = music::toWhole(getIndexedFloatParamByOffset(kNsStepRepeatStepValueOF, unsigned(currStep())));
  }
  const int step = currStep();
  const double stepTime = calcStepTime(step, frame);
  notifyGroupIfNewLap(step, stepTimer_.getCurrBeat(), context);
  stepTimer_.resetTimerNewTime(stepTime);

  float adjust = getFloatParamByOffset(kNsGateAdjustOF);
  if (const float depth = getFloatParamByOffset(kSeqHumanizeOF); depth > 0 && humanize_.isRendered())
    adjust *= 1 - std::fabs(depth * music::kHumanizedTiming * humanize_.at(0));
  const float gate = music::adjustedGate(getIndexedFloatParamByOffset(kNsGateLenStepValueOF, unsigned(step)), adjust);
  const float lane = getIndexedFloatParamByOffset(kNsDivideStepValueOF, unsigned(step));
  resetGateGenerator(stepTime, music::gateTimeOfStep(gate, stepTime),
                     music::divideCount(divideOverride > 0 ? float(divideOverride) : lane), gate);
  return {step, true};
}

float NoteSequencer::getStepLengthMult(int step) const {
  return music::stepLengthFactor(getIndexedFloatParamByOffset(kNsStepLenStepValueOF, unsigned(step)),
                                 getIntParamByOffset(kNsStepLengthModeOF) == 0);
}

double NoteSequencer::calcStepTime(int step, unsigned frame) {
  float groove = getIndexedFloatParamByOffset(kNsGrooveStepValueOF, unsigned(run_.nextStep));
  if (const float depth = getFloatParamByOffset(kSeqHumanizeOF); depth > 0 && humanize_.isRendered())
    groove += humanize_.at(frame) * depth * music::kHumanizedTiming;
  groove = music::limitValue(groove, -1, 1);
  const double plain = music::limitValue(beatsPerStep() * getStepLengthMult(step), 0.001f, 16000);
  return music::grooveStepTime(plain, groove, std::exchange(prevGroove_, groove), getMaxGrooveStepPercent());
}

double NoteSequencer::getLengthOfStep(int step) const {
  if (getSkipValue(step)) return 0;
  const float repeats = getIndexedFloatParamByOffset(kNsStepRepeatStepValueOF, unsigned(step));
  return beatsPerStep() * getStepLengthMult(step) * std::max(1, music::toWhole(repeats));
}

// Run modes ----------------------------------------------------------------------------------------------------------

int NoteSequencer::updateRunState(RenderContext* context, unsigned frame, int playMode, int requested) {
  if (playMode == music::kTriggerStep) {
    if (stepTimer_.getTimerFired() && !triggerStarted_ && running_) {  // no trigger came while the step played
      setIntParamById(kSeqRunStateID, 0);
      requested = 0;
    }
    if (!stepTimer_.getTimerFired() && triggerStarted_) {
      setPrevGateInValue(0);
      notesOffPending_ = true;
      checkForceNotesOff(context, frame);
    }
  }
  if (playMode == music::kPlayNormal) {
    const music::RunState state{0, running_, pendingRunState_};
    if (!state.startsOnBar(stepTimer_.isNewBeat(), context->newBar)) return requested;
    resetSeq();
    setIntParamById(kSeqRunStateID, 1);
    running_ = 1;
    pendingRunState_ = music::kStartedOnBar;
    return 1;
  }
  const bool passes = !getIntParamByOffset(kSeqTriggerQuantizeOF) || stepTimer_.isNewBeat();
  if (!passes || requested == running_) return requested;
  running_ = requested;
  if (running_ && playMode == music::kTriggerStep) {
    resetSeqStepOnly();
  } else {
    resetSeq(getIntParamByOffset(kSeqAutoResetOF), true, true);
  }
  if (running_) checkForceNotesOff(context, frame);  // a new run begins in silence
  return requested;
}

int NoteSequencer::checkMidiInput(int playMode, int transposeMode, const MidiEvent* events, int requested,
                                  RenderContext* context) {
  if (playMode < music::kMidiPlay && transposeMode == 0) return requested;
  bool sawNoteOn = false;
  for (const MidiEvent* event = events; event; event = event->getNextEvent()) {
    if (event->isNoteOnEquivalent()) midiInChords_.noteOn(event);
    if (event->isNoteOffEquivalent()) midiInChords_.noteOff(event);
    sawNoteOn |= event->isNoteOnEquivalent();
  }
  if (transposeMode && midiInChords_.numNotes()) lastMidiInNote_ = music::toWhole(midiInChords_.lastNoteNum());
  const music::RunRequest request =
      music::followMidiInput(playMode, sawNoteOn, midiInChords_.numNotes() > 0, context->transportRunning,
                             getIntParamByOffset(kSeqRunStateOF), requested);
  notesOffPending_ |= request.notesOff;
  if (!request.playStop) return requested;
  setIntParamById(kSeqRunStateID, *request.playStop);
  return *request.playStop;
}

// Resets and locates -------------------------------------------------------------------------------------------------

NoteSequencer::StepTimes NoteSequencer::plainTimes() {
  const int step = getIntParamByOffset(kSeqCurrStepOF);
  const float gate = getIndexedFloatParamByOffset(kNsGateLenStepValueOF, unsigned(step));
  const double time = calcStepTime(step, 0);
  return {time, getFloatParamByOffset(kNsGateAdjustOF) * gate * time,
          music::divideCount(getIndexedFloatParamByOffset(kNsDivideStepValueOF, unsigned(step))), gate};
}

void NoteSequencer::resetGateGenerator() {
  const StepTimes times = plainTimes();
  resetGateGenerator(times.step, times.gate, times.divide, times.gateLength);
}
void NoteSequencer::resetGateGenerator(double stepTime, double gateTime, int divide, float gateLength) {
  gateGenerator_.reset(stepTime, gateTime, unsigned(divide), gateLength);
}

void NoteSequencer::resetSeq(bool resetPosition, bool notesOff, bool restartGate) {
  Sequencer::resetSeq(resetPosition, notesOff, restartGate);
  stepTimer_.resetTimer(true);
  notesOffPending_ |= notesOff;  // one that waits is never forgotten
  if (resetPosition) midiInChords_.clear();
  if (restartGate) resetGateGenerator();
  prevGroove_ = 0;
  repeatCounter_ = 1;
}

void NoteSequencer::resetSeqStepOnly() {
  stepTimer_.resetTimer(true);
  midiInChords_.clear();
  resetGateGenerator();
  prevGroove_ = 0;
}

void NoteSequencer::locateSeq(double beat) {
  Sequencer::locateSeq(beat);
  repeatCounter_ = 1;
}

void NoteSequencer::locateIsToNewStep(double beat, int oldStep, int newStep, float position) {
  gateResetPending_ = true;
  prevGateIn_ = 0;
  resetGateGenerator();
  prevGroove_ = 0;
}

void NoteSequencer::locateClocks(float beat, float stepLength, float position, bool onStepStart) {
  const StepTimes times = plainTimes();
  prevGroove_ = 0;
  locateAllGateGenerators(times.step, times.gate, times.divide, times.gateLength, beat, position, onStepStart);
}

void NoteSequencer::locateAllGateGenerators(double stepTime, double gateTime, int divide, float gateLength, float beat,
                                            float position, bool onStepStart) {
  gateGenerator_.locate(stepTime, gateTime, unsigned(divide), gateLength, beat, position, onStepStart);
}

// Notes off ----------------------------------------------------------------------------------------------------------

void NoteSequencer::checkForceNotesOff(RenderContext* context, unsigned frame) {
  if (!notesOffPending_ || frame >= context->controlFrames) return;
  notesOffPending_ = false;
  for (NoteList* list : {&soundingNotes_, &echoedNotes_}) {
    forceNotesOff(context, *list, frame);
    list->clear();
  }
}

void NoteSequencer::forceNotesOff(RenderContext* context, const NoteList& notes, unsigned frame) {
  if (notes.empty()) return;
  MidiEvent** out = getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi();
  for (const SoundingNote& note : notes)
    addMidiOutputEvent(out, frame, MidiEvent::newNoteOffEvent(mm(), note.channel, note.noteNum, note.velocity));
}

void NoteSequencer::setTimelineMute(bool mute) {
  Sequencer::setTimelineMute(mute);
  notesOffPending_ |= mute;
}

// What sounds is ended at the other end of the cable: this module is not asked again, or plays elsewhere from now on.
void NoteSequencer::leaveNotes() {
  if (Port* out = getPort(kMidiPort, kOutputPort, 0))
    for (const NoteList* list : {&soundingNotes_, &echoedNotes_, &manualNotes_})
      for (const SoundingNote& note : *list)
        out->sendLastEvent(MidiEvent::newNoteOffEvent(mm(), note.channel, note.noteNum, note.velocity));
  for (NoteList* list : {&soundingNotes_, &echoedNotes_, &manualNotes_}) list->clear();
}

void NoteSequencer::willBeDeleted() {
  leaveNotes();
  Sequencer::willBeDeleted();
}

void NoteSequencer::presetWillBeSet(unsigned n) {
  Sequencer::presetWillBeSet(n);
  const Preset* next = getPreset(n);
  const ParamValueArray *now = getPortRefList(kNsMidiOutPortID),
                        *then = next ? next->getParamValueArrayById(kNsMidiOutPortID) : nullptr;
  if (!now || !then || !std::equal(now->begin(), now->end(), then->begin(), then->end())) leaveNotes();
}

void NoteSequencer::stopManualNotes(RenderContext* context) {
  if (!manualStepChanged_ || !context->controlFrames) return;
  manualStepChanged_ = false;
  forceNotesOff(context, manualNotes_, 0);
  manualNotes_.clear();
}

// Recording ----------------------------------------------------------------------------------------------------------

int NoteSequencer::getStepNumForRealtimeRec(bool* isNextStep) const {
  const bool next = music::belongsToNextStep(stepTimer_.getTimeRemaining(), stepTimer_.getTimerLength());
  if (isNextStep) *isNextStep = next;
  return next ? run_.nextStep : getIntParamByOffset(kSeqCurrStepOF);
}

void NoteSequencer::clearRealtimeRecEvents() {
  realtimeRecChords_.clear();
  Sequencer::clearRealtimeRecEvents();
}

int NoteSequencer::handleModAndPitchWheel(const MidiEvent* event) {
  if (event->getEventType() == kControlChange && event->getCcNum() == 1) modWheelValue_ = event->getCcValue();
  if (event->getEventType() != kPitchWheel) return 0;
  const float amount = event->getBendAmount();
  const bool leavesCentre = std::exchange(prevBendAmount_, amount) == 0;
  return !leavesCentre ? 0 : amount > 0 ? 1 : amount < 0 ? -1 : 0;
}

}  // namespace quarlo_module
