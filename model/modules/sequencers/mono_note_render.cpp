#include <algorithm>

#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/note_step.h"
#include "model/music/scale.h"

namespace quarlo_module {

namespace {

constexpr unsigned kMnLegatoModeOF = offsetOf(MonoNote::kParams, kMnLegatoModeID),
                   kMnQuantizeModeOF = offsetOf(MonoNote::kParams, kMnQuantizeModeID),
                   kMnMidiChannelOF = offsetOf(MonoNote::kParams, kMnMidiChannelID),
                   kMnCcNumOF = offsetOf(MonoNote::kParams, kMnCcNumID),
                   kMnAftertouchStepValueOF = offsetOf(MonoNote::kParams, kMnAftertouchID),
                   kMnPitchGlideStepValueOF = offsetOf(MonoNote::kParams, kMnPitchGlideID),
                   kMnBendRangeOF = offsetOf(MonoNote::kParams, kMnBendRangeID),
                   kMnPitchGlideModeOF = offsetOf(MonoNote::kParams, kMnPitchGlideModeID);
constexpr unsigned kCcLanesOF[] = {offsetOf(MonoNote::kParams, kMnCc1ID), offsetOf(MonoNote::kParams, kMnCc2ID),
                                   offsetOf(MonoNote::kParams, kMnCc3ID)};

}  // namespace

struct MonoNote::Buffers {
  const double* clock;
  const float *trigger, *intervalIn, *velocityIn;
  MidiEvent** midiIn;
  float *interval, *gate, *velocity, *cv[3];
  MidiEvent** midi;
  unsigned channel;
};

void MonoNote::render(RenderContext* context) {
  if (getIntParamByOffset(kSeqBypassOF)) return;
  const auto buffer = [&](PortType type, PortMode mode, unsigned id) {
    return getMediaBuffer(context, type, mode, id);
  };
  const auto cvIn = [&](unsigned id) { return buffer(kCvPort, kInputPort, id)->cv(); };
  const auto cvOut = [&](unsigned id) { return buffer(kCvPort, kOutputPort, id)->cv(); };
  const Buffers b{buffer(kClockPort, kInputPort, 0)->beats(),
                  cvIn(1),
                  cvIn(2),
                  cvIn(3),
                  buffer(kMidiPort, kInputPort, 0)->midi(),
                  cvOut(0),
                  cvOut(1),
                  cvOut(2),
                  {cvOut(4), cvOut(5), cvOut(6)},
                  buffer(kMidiPort, kOutputPort, 0)->midi(),
                  unsigned(getIntParamByOffset(kMnMidiChannelOF) - 1) & 15};
  beginBlock(context);
  if (context->transportRunning) {
    renderRunning(context, b);
  } else {
    renderStopped(context, b);
  }
  stopManualNotes(context);
  if (manualStepToPlay_ >= 0) playManualNotes(context);
  if (!context->controlFrames) return;
  for (const Ref<MidiEvent>& event : extraOutputEvents_) addMidiOutputEvent(b.midi, context->controlFrames - 1, event);
  extraOutputEvents_.clear();
}

void MonoNote::renderRunning(RenderContext* context, const Buffers& b) {
  if (getFloatParamByOffset(kSeqHumanizeOF) > 0) renderHumanizeLfos(context);
  int step = 0;
  for (unsigned i = 0; i < context->controlFrames; ++i) renderFrame(context, b, i, &step);
}

void MonoNote::renderFrame(RenderContext* context, const Buffers& b, unsigned i, int* step) {
  stepTimer_.readClock(b.clock[i]);
  gateGenerator_.readClock(b.clock[i]);
  autoEvolveCheckFlags(*context, i);

  const int playMode = getIntParamByOffset(kSeqRunModeOF);
  int requested = getIntParamByOffset(kSeqRunStateOF);
  if (b.midiIn[i])
    requested = checkMidiInput(playMode, getIntParamByOffset(kSeqMidiTransposeOF), b.midiIn[i], requested, context);
  if (playMode >= music::kTriggerPlay) requested = checkTriggerInput(playMode, b.trigger[i], requested);
  updateRunState(context, i, playMode, requested);
  recordSteps(context, b, i, *step);
  if (!running_) {
    checkForceNotesOff(context, i);
    writeStep(b, i, getIntParamByOffset(kSeqCurrStepOF), 0, 0);
    return sendThru(b, 0);
  }

  checkCalcBeatsPerStepOnBeat();
  const StepState state = runSequencer(context, 0, i);
  *step = state.step;
  if (state.isNew) updateRemotesForNewStep(unsigned(state.step));
  const unsigned lane = unsigned(state.step);
  if (getIntParamByOffset(kSeqRecOnOF)) {
    if (getIntParamByOffset(kSeqRecModeOF) == 1) {
      for (MidiEvent* event = b.midiIn[i]; event; event = event->getNextEvent())
        realtimeRecEvents_.emplace_back(static_cast<MidiEvent*>(event->clone()));
      if (!realtimeRecEvents_.empty()) realtimeRecHandleAllEvents(context, state.step, b.midi, i);
      realtimeRecEvents_.clear();
    }
    if (state.isNew && realtimeRecChords_.numNotes()) realtimeRecNewStep(state.step);
  }
  if (state.isNew && perfCtlrSubMode_ == 1) clearStep(state.step);

  if (state.isNew) probabilityMuted_ = random() >= getIndexedFloatParamByOffset(kNsProbabilityStepValueOF, lane);
  const bool silent = getIntParamByOffset(kNsMainMuteOF) || getTimelineMute() || probabilityMuted_ ||
                      getIndexedIntParamByOffset(kNsMuteStepValueOF, lane);
  const float gate = silent ? 0 : gateGenerator_.getGateValue();
  const float depth = getFloatParamByOffset(kSeqHumanizeOF);
  writeStep(b, i, state.step, gate, depth > 0 ? humanize_.at(i) * depth * music::kHumanizedVelocity : 0);
  renderGlide(context, b, i, state);
  sendThru(b, i);

  const bool noteOn = gate > 0 && prevGateIn_ <= 0 && b.clock[i] >= 0;  // none while it counts in
  const bool noteOff = std::exchange(gateResetPending_, false) || (gate <= 0 && prevGateIn_ > 0);
  prevGateIn_ = gate;
  const float transpose = getIntParamByOffset(kSeqMidiTransposeOF) == 1 ? float(getMidiTransOffset()) : 0;
  const float interval = getIndexedFloatParamByOffset(kSeqStepValueOF, lane) + b.intervalIn[i];
  const float pitch = music::limitValue(interval + float(getIntParamByOffset(kNsBaseNoteNumOF)) + transpose, 0, 127);
  renderNoteEvents(context,
                   {i, noteOn, noteOff, gate, pitch, b.velocity[i], getIntParamByOffset(kMnLegatoModeOF) != 0,
                    getIntParamByOffset(kNsBasePitchNoteOF), getIntParamByOffset(kMnQuantizeModeOF), b.channel,
                    state.step, state.isNew},
                   b.midi, soundingNotes_);
  if (state.isNew) sendStepControllers(b, i, state.step);
}

void MonoNote::writeStep(const Buffers& b, unsigned i, int step, float gate, float humanize) {
  const unsigned lane = unsigned(step);
  b.interval[i] = getIntervalOutputValue(step);
  b.gate[i] = gate;
  b.velocity[i] = music::stepVelocity(getIndexedFloatParamByOffset(kNsVelocityStepValueOF, lane),
                                      getFloatParamByOffset(kNsVelocityAdjustOF), b.velocityIn[i], humanize);
  for (unsigned k = 0; k < 3; ++k) b.cv[k][i] = getIndexedFloatParamByOffset(kCcLanesOF[k], lane);
}

void MonoNote::renderGlide(RenderContext* context, const Buffers& b, unsigned i, StepState state) {
  const auto bend = [&](float amount) {
    addMidiOutputEvent(b.midi, i, MidiEvent::newPitchWheelEvent(mm(), b.channel, amount));
  };
  if (!state.isNew) {
    if (const auto amount = glide_.next(stepTimer_.getTimerValue(), float(context->msPerControlFrame))) bend(*amount);
    return;
  }
  const unsigned lane = unsigned(state.step);
  const int mode = getIntParamByOffset(kMnPitchGlideModeOF);
  const bool glides = mode == 1 || (mode == 2 && getIndexedFloatParamByOffset(kNsGateLenStepValueOF, lane) == 1);
  const float interval = getIndexedFloatParamByOffset(kSeqStepValueOF, unsigned(run_.nextStep)) -
                         getIndexedFloatParamByOffset(kSeqStepValueOF, lane);
  const bool wasBent =
      glide_.startStep(glides ? getIndexedFloatParamByOffset(kMnPitchGlideStepValueOF, lane) : 0,
                       gateGenerator_.getGateTime(), interval, float(getIntParamByOffset(kMnBendRangeOF)));
  if (wasBent) bend(0);
}

// Only what has changed.
void MonoNote::sendStepControllers(const Buffers& b, unsigned i, int step) {
  for (unsigned k = 0; k < 3; ++k) {
    const int number = getIndexedIntParamByOffset(kMnCcNumOF, k);
    const float value = getIndexedFloatParamByOffset(kCcLanesOF[k], unsigned(step));
    if (number <= 0 || number > 127 || value == lastCcValueSent_[k]) continue;
    lastCcValueSent_[k] = value;
    addMidiOutputEvent(b.midi, i, MidiEvent::newCcEvent(mm(), b.channel, unsigned(number), value));
  }
  const float pressure = getIndexedFloatParamByOffset(kMnAftertouchStepValueOF, unsigned(step));
  if (pressure == lastAftertouchSent_) return;
  lastAftertouchSent_ = pressure;
  addMidiOutputEvent(b.midi, i, MidiEvent::newChannelPressureEvent(mm(), b.channel, pressure));
}

// What a performance controller plays. What nobody wants now isn't heard later.
void MonoNote::sendThru(const Buffers& b, unsigned i) {
  constexpr int kPlayThrough = 4;
  if (perfCtlrEvents_.empty()) return;
  if (getIntParamByOffset(kSeqMidiInputModeOF) == kPlayThrough)
    for (const Ref<MidiEvent>& event : perfCtlrEvents_) addMidiOutputEvent(b.midi, i, event);
  perfCtlrEvents_.clear();
}

void MonoNote::recordSteps(RenderContext* context, const Buffers& b, unsigned i, int step) {
  if (!getIntParamByOffset(kSeqRecOnOF) || getIntParamByOffset(kSeqRecModeOF) != 0) return;
  for (MidiEvent* event = b.midiIn[i]; event; event = event->getNextEvent())
    perfCtlrEvents_.emplace_back(static_cast<MidiEvent*>(event->clone()));
  if (perfCtlrEvents_.empty()) return;
  stepRecHandleAllEvents(context, step, i);
  perfCtlrEvents_.clear();
}

void MonoNote::renderStopped(RenderContext* context, const Buffers& b) {
  const unsigned frames = context->controlFrames;
  realtimeRecEvents_.clear();  // what is played now belongs to no step
  for (unsigned i = 0; i < frames; ++i) {
    recordSteps(context, b, i, 0);
    writeStep(b, i, 0, 0, 0);
    b.interval[i] = getIndexedFloatParamByOffset(kSeqStepValueOF, 0) + b.intervalIn[i];
  }
  if (!frames) return;
  sendThru(b, 0);
  if (getIntParamByOffset(kSeqRunModeOF) >= music::kTriggerPlay) prevTriggerValue_ = b.trigger[frames - 1];
}

// Notes --------------------------------------------------------------------------------------------------------------

void MonoNote::renderNoteEvents(RenderContext* context, NoteFrame f, MidiEvent** out, NoteList& sounding) {
  if (f.quantizeMode > 0) f.pitch = music::limitValue(music::quantizePitch(f.pitch, f.quantizeMode, f.root), 0, 127);
  const bool own = &sounding == &soundingNotes_;
  if (own && f.gate > 0 && f.legato && f.pitch != lastNotePitch_ && !stepTimer_.isInPreroll())
    f.noteOn = f.noteOff = true;  // a gate that stays open while the pitch moves
  if (!f.noteOn && !f.noteOff) return;

  const auto endPrevious = [&] {
    forceNotesOff(context, sounding, f.frame);
    sounding.clear();
  };
  if (!own) {
    addMidiOutputEvent(out, f.frame, MidiEvent::newNoteOnEvent(mm(), f.channel, f.pitch, f.velocity));
    return sounding.push_back({f.channel, f.pitch, f.velocity});
  }
  // Legato notes overlap, but for a note that takes its own place.
  const bool overlaps = f.noteOn && f.legato && !sounding.empty() && sounding[0].noteNum != f.pitch;
  if (!overlaps) endPrevious();
  if (f.noteOn) addMidiOutputEvent(out, f.frame, MidiEvent::newNoteOnEvent(mm(), f.channel, f.pitch, f.velocity));
  if (overlaps) endPrevious();
  if (f.noteOn) sounding.push_back({f.channel, f.pitch, f.velocity});
  lastNotePitch_ = f.noteOn ? f.pitch : 0;
}

void MonoNote::playManualNotes(RenderContext* context) {
  if (!context->controlFrames) return;
  const int step = manualStepToPlay_;
  const float pitch = float(getIntParamByOffset(kNsBaseNoteNumOF)) + getFloatParamById(kSeqStepValueID, unsigned(step));
  renderNoteEvents(
      context,
      {0, true, false, 0.5f, music::limitValue(pitch, 0, 127), 0.5f, false, getIntParamByOffset(kNsBasePitchNoteOF),
       getIntParamByOffset(kMnQuantizeModeOF), unsigned(getIntParamByOffset(kMnMidiChannelOF) - 1) & 15, step, true},
      getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi(), manualNotes_);
  ModuleType::playManualNotes(context);
}

void MonoNote::resetSeq(bool resetPosition, bool notesOff, bool restartGate) {
  ModuleType::resetSeq(resetPosition, notesOff, restartGate);
  if (restartGate) prevGateIn_ = 0;
}

void MonoNote::locateClocks(float beat, float stepLength, float position, bool onStepStart) {
  ModuleType::locateClocks(beat, stepLength, position, onStepStart);
  stepTimer_.locate(beat, stepLength, position, onStepStart);
}

}  // namespace quarlo_module
