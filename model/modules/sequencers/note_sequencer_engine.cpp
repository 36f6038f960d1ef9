// Plays the steps in time.
#include <algorithm>
#include <cmath>

#include "model/modules/sequencers/note_sequencer.h"
#include "model/modules/sequencers/note_step.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_module {

// Once a block -------------------------------------------------------------------------------------------------------

NoteSequencer::StepBuffers NoteSequencer::stepBuffers(RenderContext* context, float* gate, const float* divide) const {
  // The values fill StepBuffers by position, so they must stay in the order of its members.
  return {beatsOf(context, kSeqClockInPortID),
          cvOf(context, kSeqTriggerInPortID),
          midiOf(context, kNsMidiInPortID),
          midiOf(context, kNsMidiOutPortID),
          gate,
          divide};
}

bool NoteSequencer::beginBlock(RenderContext* context, const StepBuffers& b) {
  if (bypassed()) {  // it hears no key that is let go meanwhile
    // The caller skips its frames after a bypass, so the gate has to be written here for the whole
    // block.
    std::fill_n(b.gate, context->controlFrames, 0.f);
    letKeysGo();
    clearRealtimeRecEvents();
    perfCtlrEvents_.clear();
    fallSilent(context, 0);
    // stopManualNotes() returns at once unless this flag is up, so it is raised to end the manual
    // notes whatever the editor has done.
    manualStepChanged_ = true;
    stopManualNotes(context);
    playedThrough_.clear();
    portOf(kNsMidiOutPortID)->endNotes(0);
    return false;
  }
  // The frame count is tested first, so a block without frames leaves the request standing for the
  // next one.
  if (context->controlFrames && std::exchange(panicPending_, false)) {
    constexpr unsigned kPanicChannels = 15;
    for (unsigned channel = 0; channel < kPanicChannels; ++channel)
      addMidiOutputEvent(b.midiOut, 0, MidiEvent::newAllNotesOffCcEvent(mm(), channel));
  }
  followRecordingSwitches();
  // Requests made between blocks, by allNotesOff() or a timeline mute, are answered at frame 0,
  // before a step can start a note that they would cut.
  checkForceNotesOff(context, 0);
  beginSteps(context);
  autoEvolveCheckCounters(*context);
  if (context->transportRunning && floatValue(kNsHumanizeID) > 0) renderHumanizeLfos(context);
  return true;
}

void NoteSequencer::renderStopped(RenderContext* context, const StepBuffers& b) {
  fallSilent(context, 0);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    // Step recording needs no running sequencer, so keys are still taken here, while fallSilent()
    // drops those meant for realtime recording.
    recordSteps(context, b, i);
    sendThru(b, i);
    b.gate[i] = 0;
  }
  rememberTrigger(context, b.trigger);
}

void NoteSequencer::endBlock(RenderContext* context, const StepBuffers& b) {
  if (!context->controlFrames) return;
  // The old manual notes end before the new ones start; the other way round, the new ones would be
  // ended at once.
  stopManualNotes(context);
  if (manualStepToPlay_ >= 0) playManualNotes(context);
  // The exchange stands first so that the flag is taken down in every input mode. The ends go to
  // the last frame, controlFrames - 1, which is why an empty block has to return above: the
  // unsigned count would wrap.
  if (std::exchange(perfCtlrHasLetGo_, false) || intValue(kSeqMidiInputModeID) != kInputThru)
    playedThrough_.endAll([&](MidiEvent* end) { addMidiOutputEvent(b.midiOut, context->controlFrames - 1, end); });
}

void NoteSequencer::renderHumanizeLfos(RenderContext* context) {
  // Without a generator nothing is rendered, and humanizedTiming() then answers 0.
  if (randomNumberGenerator_) humanize_.render(*context, *randomNumberGenerator_);
}

// Once a control frame -----------------------------------------------------------------------------------------------

bool NoteSequencer::followRunState(RenderContext* context, const StepBuffers& b, unsigned i) {
  // Both clocks are read even when the sequencer turns out not to run, and before this frame asks
  // whether a step has ended.
  readStepClock(context, i, b.clock[i]);
  gateGenerator_.readClock(b.clock[i]);
  autoEvolveCheckFlags(*context, i);

  const int playMode = intValue(kSeqRunModeID);
  // The request passes along a chain: the parameter, then MIDI input, then the trigger. Each sees
  // the answer of the one before, and updateRunState() gets the last.
  int requested = intValue(kSeqRunStateID);
  if (b.midiIn[i]) requested = checkMidiInput(playMode, intValue(kSeqMidiTransposeID), b.midiIn[i], requested, context);
  // This relies on the order of the run modes, as the test against kMidiPlay in checkMidiInput()
  // does.
  if (playMode >= music::kTriggerPlay) requested = checkTriggerInput(playMode, b.trigger[i], requested);
  updateRunState(context, i, playMode, requested);
  // It stands before the test of running_, so steps are recorded whether the sequencer runs or
  // not.
  if (b.midiIn[i] || !perfCtlrEvents_.empty()) recordSteps(context, b, i);
  if (running_) return true;
  fallSilent(context, i);
  sendThru(b, i);
  b.gate[i] = 0;
  return false;
}

NoteSequencer::StepState NoteSequencer::playStep(RenderContext* context, const StepBuffers& b, unsigned i) {
  checkCalcBeatsPerStepOnBeat();
  // 0 stands for no override, so without a divide buffer the lane of the step decides.
  const StepState state = runSequencer(context, b.divide ? music::toWhole(b.divide[i]) : 0, i);
  if (state.isNew) {
    updateRemotesForNewStep(unsigned(state.step));
    // Chance is drawn once as a step begins and holds until the next one. At a probability of 0.25
    // a draw of 0.2 plays and one of 0.3 is silent; at 0 even a draw of 0 is silent.
    probabilityMuted_ = random() >= floatValue(kNsProbabilityID, state.step) || stepIsOver();
  }
  // This comes after the step engine, so a key played on the frame where a step begins is recorded
  // with the new step in hand.
  if (b.midiIn[i] || !realtimeRecEvents_.empty()) recordRealtime(context, b, i, state.step);
  sendThru(b, i);
  return state;
}

NoteSequencer::GateEdges NoteSequencer::gateEdges(float gate) {
  // The gate of this frame replaces the last one, so a second call in the same frame would find no
  // edge.
  const bool wasOpen = std::exchange(prevGateIn_, gate) > 0;
  // Both edges can be set at once: after a locate the previous gate is 0 and a reset is pending,
  // so an open gate ends the old note and starts a new one. The caller must send the end first.
  return {gate > 0 && !wasOpen, std::exchange(gateResetPending_, false) || (gate <= 0 && wasOpen)};
}

float NoteSequencer::stepVelocity(int step, float input, float humanize) const {
  return music::stepVelocity(floatValue(kNsVelocityID, step), floatValue(kNsVelocityAdjustID), input,
                             humanize * music::kHumanizedVelocity);
}

NoteSequencer::StepState NoteSequencer::runSequencer(RenderContext* context, int divideOverride, unsigned frame) {
  if (isHardSyncBeat()) {
    resetSeq();
    // The reset only asks for silence; answering it here ends the notes on the sync beat itself
    // and not in a later block.
    checkForceNotesOff(context, frame);
  }
  const bool ends = (stepTimer_.getTimerFired() && !leavesBeatToNextPreset()) || triggerStarted_;
  if (!ends || !intValue(kSeqRunStateID)) return {currStep(), false};
  // A jump is considered only when the repeats are used up, so it never cuts them short. It merely
  // names the next step, which beginNextStep() then takes.
  if (run_.repeatsLeft <= 0 && random() < floatValue(kNsRandomJumpID, unsigned(currStep())))
    run_.nextStep = pickRandomStep();
  if (!beginNextStep(humanizedTiming(frame))) return {currStep(), false};
  const int step = currStep();
  notifyGroupIfNewLap(step, stepTimer_.getCurrBeat(), context);
  // The gate can be timed only now, since its length and divide belong to the step that has just
  // begun.
  const GateSpan span = gateSpan();
  const StepTimes times = timesOf(step, span.length, divideOverride);
  resetGateGenerator(times.step, times.gate, times.divide, times.gateLength, span.elapsed);
  return {step, true};
}

// A groove moves steps before their beat. Where another preset may begin, this one's would be heard together with its
// first: it waits for the beat.
bool NoteSequencer::leavesBeatToNextPreset() const {
  constexpr double kRounding = 1e-3;
  const double early = run_.groove * getMaxGrooveStepPercent() * plainLengthOf(currStep());
  // With a step 0.2 beats early and now at 7.8, the sum is 8 and the step waits for beat 8. The
  // small addition keeps a sum of 7.9999999 from being floored to 7. At 7.3 the floor is 7, which
  // has passed, and nothing waits.
  const double now = stepTimer_.getCurrBeat(), beat = std::floor(now + early + kRounding);
  return early > 0 && now < beat && getGroup() && getGroup()->mayChangePresetBy(beat);
}

float NoteSequencer::humanizedTiming(unsigned frame) const {
  const float depth = floatValue(kNsHumanizeID);
  // An LFO that has not been rendered has no value to read, so the timing stays plain until then.
  return depth > 0 && humanize_.isRendered() ? humanize_.at(frame) * depth * music::kHumanizedTiming : 0;
}

NoteSequencer::StepTimes NoteSequencer::timesOf(int step, double beats, int divideOverride) const {
  // Humanizing shortens the gate whichever way the timing leans: at 0.1 or -0.1 the adjustment is
  // multiplied by 0.9. The value is that of the block's first frame, as no frame is passed in.
  const float adjust = floatValue(kNsGateAdjustID) * (1 - std::fabs(humanizedTiming(0)));
  const float gate = music::adjustedGate(floatValue(kNsGateLenID, step), adjust);
  const float divide = divideOverride > 0 ? float(divideOverride) : floatValue(kNsDivideID, step);
  return {beats, music::gateTimeOfStep(gate, beats), music::divideCount(divide), gate};
}

float NoteSequencer::getStepLengthMult(int step) const {
  return music::stepLengthFactor(floatValue(kNsStepLenID, step), intValue(kNsStepLengthModeID) == kStepLengthByTable);
}

double NoteSequencer::plainLengthOf(int step) const {
  // The lower bound keeps the length above 0, so the step timer and the gate always have a span to
  // work with.
  return music::limitValue(beatsPerStep() * getStepLengthMult(step), 0.001f, 16000);
}

double NoteSequencer::beginStep(music::StepRun& run, const music::StepRules& rules, float humanize) {
  if (run.repeatsLeft > 0) {
    run.repeat();
  } else {
    Sequencer::beginStep(run, rules, humanize);
    // The first pass is not a repeat: a lane value of 3 leaves 2 after it.
    run.repeatsLeft = music::toWhole(floatValue(kNsStepRepeatID, run.step)) - 1;
  }
  // A step ends where the next one begins, so its length depends on two grooves: that of the next
  // step, read here, and its own, which run.groove has kept since the step before. The exchange
  // hands over the old one and stores the new one for the next call.
  const float groove = music::limitValue(floatValue(kNsGrooveID, run.nextStep) + humanize, -1, 1);
  return music::grooveStepTime(plainLengthOf(run.step), groove, std::exchange(run.groove, groove),
                               getMaxGrooveStepPercent());
}

// Run modes ----------------------------------------------------------------------------------------------------------

int NoteSequencer::updateRunState(RenderContext* context, unsigned frame, int playMode, int requested) {
  if (playMode == music::kTriggerStep && triggerStarted_ && !stepTimer_.getTimerFired()) {  // it cuts the step short
    // The gate counts as closed from here, so the step that the trigger starts gets a note of its
    // own even if the old gate was still open.
    setPrevGateInValue(0);
    notesOffPending_ = true;
    checkForceNotesOff(context, frame);
  }
  return Sequencer::updateRunState(context, frame, playMode, requested);
}

void NoteSequencer::runStateChanged(RenderContext* context, unsigned frame, int playMode) {
  if (running_ && playMode == music::kTriggerStep) {
    // In this mode each trigger plays a step, so the position must survive and just the timer and
    // the gate start anew.
    resetSeqStepOnly();
  } else {
    resetSeq(intValue(kSeqAutoResetID), true, true);
  }
  if (running_) checkForceNotesOff(context, frame);  // a new run begins in silence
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
  // The note is taken only while a key is down, so the transposition stays after the last key is
  // let go. With a base note of 60, a last note of 64 keeps the offset at 4.
  if (transposeMode && midiInChords_.numNotes()) lastMidiInNote_ = music::toWhole(midiInChords_.lastNoteNum());
  const music::RunRequest request =
      music::followMidiInput(playMode, sawNoteOn, midiInChords_.numNotes() > 0, context->transportRunning,
                             intValue(kSeqRunStateID), requested);
  notesOffPending_ |= request.notesOff;
  // An empty answer means that the keys ask for no change, and the request goes on as it came.
  if (!request.playStop) return requested;
  // The parameter is written as well as returned, because runSequencer() reads it again in the
  // same frame before it begins a step.
  setIntParamById(kSeqRunStateID, *request.playStop);
  return *request.playStop;
}

// Their note-offs may never come, so what runs only while they are held stops now.
void NoteSequencer::letKeysGo() {
  midiInChords_.clear();
  if (intValue(kSeqRunModeID) == music::kMidiGated && intValue(kSeqRunStateID)) setIntParamById(kSeqRunStateID, 0);
}

// Resets and locates -------------------------------------------------------------------------------------------------

void NoteSequencer::resetGateGenerator() {
  const StepTimes times = timesOf(currStep(), plainLengthOf(currStep()));
  // The time already spent comes from the step timer, so callers that restart the step must reset
  // the timer first, as resetSeqStepOnly() does.
  resetGateGenerator(times.step, times.gate, times.divide, times.gateLength, stepTimer_.getTimerValue());
}
void NoteSequencer::resetGateGenerator(double stepTime, double gateTime, int divide, float gateLength, double elapsed) {
  gateGenerator_.reset(stepTime, gateTime, unsigned(divide), gateLength, elapsed);
}

void NoteSequencer::resetSeq(bool resetPosition, bool notesOff, bool restartGate) {
  Sequencer::resetSeq(resetPosition, notesOff, restartGate);
  notesOffPending_ |= notesOff;  // one that waits is never forgotten
  if (restartGate) {
    resetGateGenerator();
    // A gate that is open in the next frame then counts as a new edge and starts a note.
    prevGateIn_ = 0;
  }
  run_.groove = 0;
  run_.repeatsLeft = 0;
}

void NoteSequencer::resetSeqStepOnly() {
  stepTimer_.resetTimer(true);
  resetGateGenerator();
  run_.groove = 0;
}

// What sounds belongs to another place. The rest of a note that would sound here begins anew.
void NoteSequencer::locateClocks(double beat, const music::LocatedStep& at) {
  Sequencer::locateClocks(beat, at);
  // The pending reset makes gateEdges() report an end on the next frame whatever the gate does,
  // and the cleared gate lets a note start there if the new place has its gate open.
  gateResetPending_ = true;
  prevGateIn_ = 0;
  probabilityMuted_ = random() >= floatValue(kNsProbabilityID, at.step);
  // The gate gets the whole step and the time already elapsed, so a locate into the middle of a
  // step plays just what is left of it.
  const StepTimes times = timesOf(at.step, at.length);
  resetGateGenerator(times.step, times.gate, times.divide, times.gateLength, stepTimer_.getTimerValue());
}

// Notes off ----------------------------------------------------------------------------------------------------------

void NoteSequencer::checkForceNotesOff(RenderContext* context, unsigned frame) {
  // A frame outside the block cannot carry a note-off, so the request stays up for a later call; a
  // block without frames ends here too.
  if (!notesOffPending_ || frame >= context->controlFrames) return;
  notesOffPending_ = false;
  MidiEvent** out = midiOf(context, kNsMidiOutPortID);
  music::endChord(soundingNotes_, noteSender(out, frame));
  // These go straight to sendNote(), since noteSender() holds back the echoed keys and would never
  // end them.
  music::endChord(echoedNotes_, [&](const SoundingNote& note, bool isOn) { sendNote(out, frame, note, isOn); });
}

// Nothing plays the steps now, so nothing would come to end a note. What is played now belongs to no step.
void NoteSequencer::fallSilent(RenderContext* context, unsigned frame) {
  prevGateIn_ = 0;
  realtimeRecEvents_.clear();
  realtimeRecChords_.clear();
  notesOffPending_ = true;
  checkForceNotesOff(context, frame);
}

void NoteSequencer::setTimelineMute(bool mute) {
  Sequencer::setTimelineMute(mute);
  // Lifting the mute does not withdraw a request that still waits.
  notesOffPending_ |= mute;
}

void NoteSequencer::stopManualNotes(RenderContext* context) {
  // The flag stays up through a block without frames, so the note-offs are late rather than lost.
  if (!manualStepChanged_ || !context->controlFrames) return;
  manualStepChanged_ = false;
  music::endChord(manualNotes_, noteSender(midiOf(context, kNsMidiOutPortID), 0));
}

}  // namespace quarlo_module
