/*
 * Works out the beat of each control frame and writes it, straight and grooved, to the outputs.
 * render() first carries out a requested stop, polls the follower and joins the master. Then
 * renderRunning() asks blockBeats() where the block begins, calls beginBeat() at whole beats and
 * leaves the last beat in currBeat_ through endBlock(). Transport calls, events and the host move
 * the clock between blocks by setting currBeat_ and, for a jump, moved_, which the next block
 * takes up. initProductionData() has to run before that, as it decides who leads and by which time
 * the beats are counted.
 */
#include "model/modules/clock/groove_clock.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "model/media/engine_domain.h"
#include "model/modules/clock/clock_position.h"
#include "model/music/units.h"
#include "model/rack/document/document_events.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/user_prefs.h"

namespace quarlo_module {

using namespace quarlo_event;

// Life ----------------------------------------------------------------------------------------------------------------

void GrooveClock::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  // A local stands in for the field, so loading leaves isMaster_ alone until initProductionData()
  // works it out.
  uint32_t wasMaster = isMaster_;  // where it stands decides that
  f.u32(wasMaster);
  f.s32(transLoopMode_, 0);
  f.f64(transLoopStart_, 0.0);
  f.f64(transLoopEnd_, 15.0);
}

void GrooveClock::fileWasLoaded() {
  ModuleType::fileWasLoaded();
  for (unsigned n = 0; n < numPresets(); ++n) {
    // Nothing runs in a project that was just opened, and it stands at its start.
    for (const unsigned id : {kRunState, kRtaRecord, kExtSyncStatus, kCurrBar, kCurrBeat, kRawBeat})
      setParamByIdForPreset(id, 0, n, getModuleMeta()->getParamMetaForParamId(id)->initialValue);
    // A scale of 0.5 becomes an amount of 50. The scale is then cleared, so an amount that is
    // later set to 0 and saved does not get the old value back at the next load. An amount that is
    // already there wins.
    const float scale = getParamByIdForPreset(kGrooveScale, 0, n).asFloat();
    if (scale == 0 || getParamByIdForPreset(kGrooveAmount, 0, n).asFloat() != 0) continue;
    setParamByIdForPreset(kGrooveAmount, 0, n, scale * 100);  // what older projects called it
    setParamByIdForPreset(kGrooveScale, 0, n, 0.f);
  }
}

void GrooveClock::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  readSyncSettings();
}

void GrooveClock::reinitializeBuffers(EngineContext* context) {
  ModuleType::reinitializeBuffers(context);
  tempoChanged();  // a control frame has another length
}

// Once isMaster_ is set the answer stays yes. Before that a clock without a stack, or under a
// plugin host, does not lead; otherwise it is the one that the stack names, and if it names none,
// a clock in the stack with kClockStackId.
bool GrooveClock::getIsMasterClock() const {
  const ModuleStack* stack = getGroup();
  if (isMaster_ || !stack) return isMaster_;
  if (engineContext_ && engineContext_->pluginMidi) return false;  // the host is
  const StandardModule* master = stack->getMasterClock();
  return master ? master == this : stack->getEntityId().id == kClockStackId;
}

void GrooveClock::initProductionData() {
  ModuleType::initProductionData();
  // This has to be known first: sendEventToEngine(), start() and the branch below all go by it.
  isMaster_ = getIsMasterClock();
  const auto* context = dynamic_cast<const RenderContext*>(engineContext_);
  hostLeads_ = context && context->rewireMode;
  if (isMaster_) {
    const UserPrefs* prefs = context && context->engine ? context->engine->getUserPrefs() : nullptr;
    byComputerTime_ = prefs && prefs->caClockMode != UserPrefs::kByAudioDevice;
    // The leading clock has no master to obey. With the lock off, handleEvent() ignores transport
    // events that are not commands, and reset() never asks for a join.
    setIntParamById(kLockToMaster, 0);
    if (intValue(kSetAsDefault)) restoreSyncSettings();
  } else {
    subscribeToEngineEvents({kClockStart, kClockStop, kClockToStart, kClockReset});
  }
  tempoChanged();
  recalcGrooveSteps();
  // A locked clock that is set up while the transport runs has missed kClockStart, so it starts by
  // itself. As it does not lead, start() tells the engine nothing, and the next block takes over
  // the master's beat.
  if (isMaster_ || !context || !context->transportRunning || !intValue(kLockToMaster)) return;
  start();
  joinsMaster_ = kAtItsBeat;
}

void GrooveClock::deInitProductionData() {
  stopSyncTransmission();  // who follows this clock would run on
  disableMidiSyncReception();
  ModuleType::deInitProductionData();
}

void GrooveClock::autoConnect() {
  constexpr const char* kStackOutput = "Qz05_GroupOut";
  // Only the leading clock is wired up by itself, and only if its stack has a matching clock
  // input; otherwise the connections stay as they are.
  if (!getGroup() || !getIsMasterClock()) return;
  Port* port = getGroup()->searchForPort(this, kClockPort, kPlainSignal, kInputPort, kStackOutput);
  if (!port) return;
  addPortRefParam(kGrooveOut, port->getPortRef());
  updateConnections(kGrooveOut);
}

// Parameters and properties -------------------------------------------------------------------------------------------

int GrooveClock::beatsPerBar() const { return std::max(1, intValue(kBeatsPerBar)); }

// A tempo of 120 with an adjustment of 5 gives 126. The limits keep the result above 0, so a
// running clock always moves forward.
float GrooveClock::getCurrentTempo() const {
  const float tempo = music::effectiveTempo(floatValue(kTempo), floatValue(kBpmAdjust));
  constexpr float kSlowest = 0.1f, kFastest = 10000;
  return music::limitValue(tempo, kSlowest, kFastest);
}

void GrooveClock::tempoChanged() {
  // At 120 beats a minute and 1 ms per control frame this gives 0.002 beats. Without an engine
  // context the length of a frame is unknown, and the old value stays.
  if (engineContext_) beatsPerFrame_ = music::beatsPerFrame(getCurrentTempo(), engineContext_->msPerControlFrame);
}

// Rendering reads groove_ and not the parameters, so this has to follow each change of the offsets
// or the length. The amount is no part of it and is passed in with each beat.
void GrooveClock::recalcGrooveSteps() {
  float offsets[kNumGrooveSteps];
  for (unsigned i = 0; i < kNumGrooveSteps; ++i) offsets[i] = floatValue(kTimingOffsets, i);
  groove_.build(intValue(kGrooveLength), offsets);
}

double GrooveClock::grooveBeatForStdBeat(double beat, int* step) const {
  if (step) *step = groove_.stepAt(beat);
  return groove_.grooveBeat(beat, floatValue(kGrooveAmount));
}

void GrooveClock::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  switch (id) {
    case kTimingOffsets:
    case kGrooveLength:
      return recalcGrooveSteps();
    case kBpmAdjust:
    case kTempo:
      return tempoChanged();
    case kRunState:
      // The host has to start or stop first. This clock only passes the wish on and moves when
      // setTempoAndBeat() brings the answer.
      if (hostLeads_) return sendEventToEngine(newValue.asInt() ? kClockRunOn : kClockRunOff);
      if (follower_) return;  // who leads decides
      // Both write kRunState again, but through store(), so they do not end up here a second time.
      return newValue.asInt() ? start() : stop();
    case kRtaRecord:
      debug("GC: rta Record: %d currBeat: %f\n", newValue.asInt(), currBeat_);
      if (auto* context = dynamic_cast<RenderContext*>(engineContext_)) context->setRtaRecording(newValue.asInt());
      return;
    case kSyncModeIn:
    case kSyncEnable:
      updateSyncReception();
      return rememberSetting(id, newValue.asInt());
    case kSmpteFormat:
      if (follower_) follower_->setSmpteFormat(newValue.asInt());
      [[fallthrough]];
    case kSyncModeOut1:
    case kSyncModeOut2:
      return rememberSetting(id, newValue.asInt());
    case kSyncOut1:
    case kSyncIn:
    case kSyncOut2:
    case kSyncOut3:
    case kSyncOut4:
      return rememberPort(id);
  }
}

void GrooveClock::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  // Another preset can bring another tempo and groove, and both are kept in worked-out form, in
  // beatsPerFrame_ and groove_.
  tempoChanged();
  recalcGrooveSteps();
}

// The fine tempo takes its limits from kAdjustRange in place of the fixed ones in kParams: a range
// of 8 allows -8 to 8.
void GrooveClock::getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta* meta, float* min,
                                          float* max) const {
  ModuleType::getMinMaxValuesForParam(id, index, meta, min, max);
  if (id != kBpmAdjust) return;
  *max = float(intValue(kAdjustRange));
  *min = -*max;
}

Object* GrooveClock::getProperty(unsigned propertyId, int index, Object* arg) {
  switch (propertyId) {
    case kIsMasterClock:
      return Integer::newInteger(mm(), isMaster_);
    case kTransLoopMode:
      return Integer::newInteger(mm(), transLoopMode_);
    case kTransLoopStart:
      return Integer::newInteger(mm(), music::toWhole(transLoopStart_) + 1);
    case kTransLoopEnd:
      return Integer::newInteger(mm(), music::toWhole(transLoopEnd_) + 1);
  }
  return ModuleType::getProperty(propertyId, index, arg);
}

// A value that is no Integer goes on to the base class, even for the loop. An end that is not
// after the start is accepted here, but loops() then answers no.
void GrooveClock::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  const auto* number = dynamic_cast<Integer*>(value);
  if (number && propertyId == kTransLoopMode) {
    transLoopMode_ = number->getIntValue();
  } else if (number && propertyId == kTransLoopStart) {
    // Bar 5 as the user counts is kept as 4.0; getProperty() adds the 1 again.
    transLoopStart_ = number->getIntValue() - 1.0;
  } else if (number && propertyId == kTransLoopEnd) {
    transLoopEnd_ = number->getIntValue() - 1.0;
  } else {
    ModuleType::setProperty(propertyId, index, value, arg);
  }
}

// Transport -----------------------------------------------------------------------------------------------------------

void GrooveClock::store(unsigned id, ParamValue value) { setParamById(id, 0, value, {.notify = false}); }

// The engine tells all who listen before this returns. Only the clock that leads speaks for the transport.
void GrooveClock::sendEventToEngine(unsigned eventType, unsigned controlFrame) {
  Domain* domain = getDomain();
  // A clock that neither leads nor stands under a host is silent, so callers such as locate() need
  // not ask first.
  if (!engineContext_ || !domain || !(isMaster_ || hostLeads_)) return;
  ClockMessage* message = ClockMessage::newMessage(mm(), getEntityId(), domain->getEntityId(), eventType);
  // The message carries currBeat_ as it is now, so a move has to be stored before it is told.
  // During a block that is still the end of the last one, unless a loop has just moved it; the
  // control frame says where in the pass the event falls.
  message->setBeatTime(currBeat_);
  message->setCvOffset(controlFrame);
  domain->sendMessage(message);
}

void GrooveClock::start() {
  // Through moved_ the next block sets the beat clock to currBeat_, so the time spent standing
  // still is not counted as beats.
  running_ = moved_ = true;
  info("\nGrvClk.start, this: %p\n", static_cast<void*>(this));
  store(kRunState, 1);
  startSyncTransmission();
  if (!isMaster_) return;
  if (getGroup()) getGroup()->primeTakeIncrement();
  // This comes last because the listeners run before it returns, and they should find the clock
  // running and its state stored.
  sendEventToEngine(kClockStart);
}

void GrooveClock::stop() {
  // The beat clock is not stopped here. It can run on unheard, since start() has it set anew.
  running_ = false;
  info("GrvClk.stop, isMaster: %d rta rec: %d\n", isMaster_, intValue(kRtaRecord));
  store(kRunState, 0);
  stopSyncTransmission();
  if (isMaster_) {
    sendEventToEngine(kClockStop);
    if (auto* context = dynamic_cast<RenderContext*>(engineContext_)) context->endRta();
    if (intValue(kRtaRecord)) {
      store(kRtaRecord, 0);
      sendEventToEngine(kRtaRecordEnded);
    }
  }
  // While another program leads, the position is its own, so a stop does not send the clock back
  // to 0.
  if (!resetOnStop_ || follower_) return;
  reset();
  sendEventToEngine(kClockReset);
}

void GrooveClock::reset() {
  debug("GC.reset\n");
  ModuleType::reset();
  locate(0.0);
  // The clock runs on from 0, but the master may be between two beats. The next render() shifts it
  // to the same place within a beat.
  if (!isMaster_ && running_ && intValue(kLockToMaster)) joinsMaster_ = kWithinItsBeat;
}

void GrooveClock::locate(double beat, unsigned controlFrame) {
  // With both equal, the first frame after a move to beat 8 begins no beat, as 8.002 has the same
  // whole number. That is why the new bar is told right here. Only beat 0 is begun again, by
  // isForcedBeat().
  currBeat_ = previousFrameBeat_ = beat;
  moved_ = true;
  // beginBeat() calls this for its loop too, and sets the flag again afterwards.
  justLooped_ = false;
  currBar_ = music::barPosition(beat, beatsPerBar()).bar;
  sendEventToEngine(kClockNewBar, controlFrame);
  if (auto* context = dynamic_cast<RenderContext*>(engineContext_); context && isMaster_) context->newBar = true;
  showPosition(beat);
  store(kRawBeat, float(beat));
  debug("GrooveClock.sendLocateEvent\n");
  sendEventToEngine(kClockLocate, controlFrame);
}

void GrooveClock::showPosition(double beat) {
  // In bars of four, beat 9 shows as bar 3, beat 2.
  const music::BarPosition position = music::barPosition(beat, beatsPerBar());
  store(kCurrBar, position.bar + 1);
  store(kCurrBeat, position.beatInBar + 1);
}

void GrooveClock::setTempoAndBeat(float tempo, double beat, RenderContext*, unsigned clockEvent) {
  if (floatValue(kTempo) != tempo) setFloatParamById(kTempo, tempo);
  // A host that stands still only hands over its tempo; the position stays.
  if (clockEvent == kClockHostStands) return;
  const bool starts = clockEvent == kClockStart || (clockEvent == kClockHostRuns && !isRunning());  // or joins it
  const double before = currBeat_;
  const bool jumps = beat > before + 1 || beat < before - 1;
  // Going from 4.5 back to 4.0 is no jump by the line above, but the song still does not run on
  // evenly, and renderRunning() passes that on.
  moved_ |= jumps || beat < before;  // a host's loop can be shorter than a beat
  if (clockEvent != kClockStop) {
    currBeat_ = beat;
    store(kRawBeat, float(beat));
    // Without a jump the old value stays, so that a whole beat passed between two blocks is still
    // found by renderRunning().
    if (jumps || starts) previousFrameBeat_ = beat;
  }
  if (const int bar = music::barPosition(beat, beatsPerBar()).bar; bar != currBar_) {
    currBar_ = bar;
    sendEventToEngine(kClockNewBar);
  }
  showPosition(beat);
  if (jumps) {
    info("GC: RW LOCATE: from %f to: %f\n", before, beat);
    sendEventToEngine(kClockLocate);
  }
  // Starting and stopping come after tempo, position and bar, so that listeners to these events
  // find the new place.
  if (clockEvent == kClockStop) stop();
  if (starts) start();
}

void GrooveClock::handleEvent(Event* event) {
  // Commands are obeyed in any case, the events of the leading clock only while this one is locked
  // to it.
  const bool follows = event->isCommand() || intValue(kLockToMaster);
  // Empty unless the event is a StandardMessage with a Float in it; the locate events then do
  // nothing.
  const auto number = [event]() -> std::optional<float> {
    const auto* message = dynamic_cast<StandardMessage*>(event);
    const auto* value = message ? dynamic_cast<Float*>(message->getValue()) : nullptr;
    return value ? std::optional(value->getFloatValue()) : std::nullopt;
  };
  switch (event->getEventType()) {
    case kClockStart:
      if (hostLeads_) return sendEventToEngine(kClockRunOn);
      if (follows) start();
      return;
    case kClockStop:
      if (hostLeads_) {
        sendEventToEngine(kClockRunOff);
        if (resetOnStop_) sendEventToEngine(kClockHostReset);
      } else if (follows) {
        stop();
      }
      return;
    case kClockToStart:
      if (hostLeads_) return sendEventToEngine(kClockHostReset);
      reset();
      sendEventToEngine(kClockReset);
      return;
    case kClockReset:
      if (intValue(kLockToMaster)) reset();
      return;
    case kClockStopAtPass:
      // render() takes this up at its next call, so the stop falls on the start of a block and not
      // in the middle of one.
      stopRequested_ = true;
      return;
    case kClockLocateToBar:
      // Bars are counted from 1 here: bar 3 in bars of four is beat 8. The beat of the next case
      // is taken as it is, from 0.
      if (const auto bar = number()) locate((*bar - 1) * beatsPerBar());
      return;
    case kClockLocateToBeat:
      if (const auto beat = number()) locate(*beat);
      return;
    case kMidiPanic:
      sendEventToEngine(kMidiPanic);
      return;
  }
  ModuleType::handleEvent(event);
}

// Rendering -----------------------------------------------------------------------------------------------------------

platform::BlockTime GrooveClock::blockTime() const {
  const auto* context = dynamic_cast<const RenderContext*>(engineContext_);
  // The rate is never 0, as the beat clock divides by it.
  if (!context) return {0, 0, music::kDefaultSampleRate};
  return {context->sampleTime, context->passHostTime, context->sampleRate};
}

// Time is counted in samples or in nanoseconds, each with its matching rate, and BeatClock only
// uses the difference divided by the rate. 480 audio frames at 48000 add 480 samples, or
// 10,000,000 ns.
platform::BlockTime GrooveClock::timebase(unsigned audioFrame) const {
  constexpr double kNsPerSecond = 1e9;
  const platform::BlockTime time = blockTime();
  if (!byComputerTime_) return {time.sample + audioFrame, time.hostNs, time.sampleRate};
  const uint64_t ns = time.hostNs + uint64_t(audioFrame * kNsPerSecond / time.sampleRate);
  return {ns, ns, kNsPerSecond};
}

double GrooveClock::expectedBeat(unsigned controlFrame) const {
  constexpr double kShortOf = 1e-6;
  // The 1 is there because renderRunning() steps before it writes: frame 0 is already one step
  // past currBeat_.
  const double beat = music::onTheBeat(currBeat_ + (controlFrame + 1) * beatsPerFrame_);
  const double loopEnd = transLoopEnd_ * beatsPerBar();
  // Up to a loop's end the beat is held just short of it: with the end at beat 16 it is at most
  // 15.999999 before the groove, since the clock will never play the beats behind it.
  return grooveBeatForStdBeat(loops() && currBeat_ < loopEnd ? std::min(beat, loopEnd - kShortOf) : beat);
}

// To the buffer's end: what stands above the clock reads it in the next pass, which may be longer.
static void holdBeat(double beat, double* out, const RenderContext& context) {
  // Only the last part of a pass fills up the rest; after an earlier one the next part writes
  // there. As out begins at the part's offset, that is taken off the length: of 64 frames, a part
  // of 16 at offset 32 fills out[16] to out[31].
  if (!context.isLastPart) return;
  std::fill(out + context.controlFrames, out + context.controlBufferLength - context.controlFrameOffset, beat);
}

void GrooveClock::render(RenderContext* context) {
  const Buffers out{beatsOf(context, kGrooveOut), beatsOf(context, kStandardOut), cvOf(context, kGateOut)};
  // A bypassed clock returns before the stop request is taken, so the request waits until the
  // bypass ends.
  if (bypassed()) {
    if (running_) std::fill_n(out.groove, context->controlFrames, grooveBeatForStdBeat(currBeat_));
    return;
  }
  if (std::exchange(stopRequested_, false)) {
    stop();
    context->setTransportRunning(false);  // what follows the clock must not play on in this pass
  }
  if (follower_) pollExternalSync(*context);
  if (const bool record = intValue(kRecord); isMaster_ && record != context->trackRecord) {
    context->trackRecord = record;
    info("GrooveClock trackRecState: %d\n", record);
    sendEventToEngine(record ? kTransportRecordStarted : kTransportRecordEnded);
  }
  if (running_ && joinsMaster_ != kNot) joinMaster(*context);
  if (running_) return renderRunning(*context, out);
  const double groovedBeat = grooveBeatForStdBeat(currBeat_);
  std::fill_n(out.groove, context->controlFrames, groovedBeat);
  holdBeat(groovedBeat, out.groove, *context);
  std::fill_n(out.gate, context->controlFrames, 0.f);
  // The beat is unchanged, so this only tells a surprise jump that is still waiting.
  endBlock(currBeat_);
}

// Where the block begins, by the device's count of samples or the computer's time, another program's clock, or the
// host.
music::BlockBeats GrooveClock::blockBeats(const RenderContext& context) {
  const platform::BlockTime time = timebase();
  // Taken before the branches, so that a move is used up whoever leads.
  const bool moved = std::exchange(moved_, false);
  if (hostLeads_) return {currBeat_, beatsPerFrame_};
  if (follower_) {
    const double perFrame = music::beatsPerFrame(follower_->tempo(), context.msPerControlFrame);
    return music::chaseClock(currBeat_, follower_->beatAt(blockTime()), perFrame, int(context.controlFrames));
  }
  if (moved) {
    beatClock_.setBeat(currBeat_, time);
    beatClock_.start(time);
  }
  // setTempo() first counts the time since the last call at the old tempo, so a change never bends
  // beats that have passed. The beatAt() after it has the same time and adds nothing.
  beatClock_.setTempo(getCurrentTempo(), time);
  const double beat = beatClock_.beatAt(time);
  if (!byComputerTime_) return {beat, beatsPerFrame_};
  // Each block makes up an eighth of the difference: 0.08 beats behind over 100 frames adds 0.0001
  // to each frame.
  return music::chaseClock(currBeat_, beat, beatsPerFrame_, int(context.controlFrames));  // blocks come unevenly
}

// It has rendered by now.
void GrooveClock::joinMaster(RenderContext& context) {
  const double* master = getGroup() ? getGroup()->getSessionStandardClockData(&context) : nullptr;
  // Without the master's beats the wish stays, and the next block tries again.
  if (!master || !context.controlFrames) return;
  const Join join = std::exchange(joinsMaster_, kNot);
  if (!context.transportRunning) return;  // it was started by itself
  // With the master at 7.8 the beat meant is 8, and this clock begins at -0.2; at 8.3 it is 8 as
  // well, and it begins at 0.3.
  const double begun = join == kWithinItsBeat ? music::meantBeat(*master) : 0;
  // One frame is taken off because renderRunning() adds it again before it writes, which makes
  // frame 0 match the master's.
  currBeat_ = previousFrameBeat_ = *master - begun - beatsPerFrame_;  // below 0 it counts in
  moved_ = true;
}

void GrooveClock::renderRunning(RenderContext& context, const Buffers& out) {
  const unsigned frames = context.controlFrames;
  if (!frames) return;
  const float amount = floatValue(kGrooveAmount);
  // This has to come before blockBeats(), which clears moved_.
  if (isMaster_) context.songJumps |= moved_;
  const music::BlockBeats block = blockBeats(context);
  double beat = block.start;
  bool beatBegan = false;
  for (unsigned i = 0; i < frames; ++i) {
    // Stepping makes small errors: 0.99999995 becomes 1 here, so the beat begins in this frame and
    // not in the next.
    beat = music::onTheBeat(beat + block.perFrame);
    if (music::startsBeat(previousFrameBeat_, beat)) {
      beatBegan = true;
      beat = beginBeat(context, i, beat);
    }
    previousFrameBeat_ = beat;
    out.standard[i] = beat;
    out.groove[i] = groove_.grooveBeat(beat, amount);
    out.gate[i] = 1;
  }
  for (double* beats : {out.groove, out.standard}) holdBeat(beats[frames - 1], beats, context);
  // The senders get the straight beats, so the groove does not reach other programs.
  for (music::SyncSender& sender : senders_)
    sender.block(blockTime(), {out.standard, frames}, context.msPerControlFrame, getCurrentTempo());
  if (isMaster_) {
    // Only the first part of a pass sets this; later parts leave it.
    if (!context.controlFrameOffset) context.currentBeat = out.groove[0];
    context.passBeat = beatBegan ? beat : out.groove[0];
    context.renderRta();
    // The parameter follows what the context reports. store() keeps paramWasSet() from handing the
    // state back to the context.
    if (const bool records = context.rtaRecordsOrWill(); records != bool(intValue(kRtaRecord)))
      store(kRtaRecord, records);
  }
  endBlock(beat);
}

// Answers the beat, which is another one when the transport loops here.
double GrooveClock::beginBeat(RenderContext& context, unsigned i, double beat) {
  // Events count frames from the start of the pass, the offsets in the context below from the
  // start of this part.
  const unsigned frame = i + context.controlFrameOffset;
  const bool forced = music::isForcedBeat(previousFrameBeat_, beat);
  sendEventToEngine(kClockNewBeat, frame);
  // After a loop to the very start its beat is told once more. Whoever counts beats must not find it in two passes.
  const bool marks = isMaster_ && !(std::exchange(justLooped_, false) && forced);
  // The frame that looped to beat 0 has marked it already. The next frame comes here again, by
  // isForcedBeat(), and is left out.
  if (marks) context.newBeatOffset = int(i);
  const int bar = music::barPosition(beat, beatsPerBar()).bar;
  if (bar != currBar_ || forced) {
    // The loop acts only on entering the bar at its end, so a clock placed beyond it plays on.
    // With a loop from 4 to 8 in bars of four, beat 32 becomes beat 16.
    if (loops() && bar == transLoopEnd_) {
      info("TransLoop locate from: %f to %f\n", transLoopEnd_ * beatsPerBar(), transLoopStart_ * beatsPerBar());
      locate(transLoopStart_ * beatsPerBar(), frame);
      beat = currBeat_;
      // Frame i holds the loop's start, so the beat clock reaches it when that frame is over: for
      // i = 3 and a controlRate of 16, 64 audio frames into the block.
      beatClock_.setBeat(beat, timebase((i + 1) * context.controlRate));
      // locate() has set this, but the beat clock is in place already, and the next block would
      // report the jump a second time.
      moved_ = false;
      justLooped_ = context.songJumps = true;
    } else {
      currBar_ = bar;
      sendEventToEngine(kClockNewBar, frame);
    }
    if (marks) {
      context.newBar = true;
      context.newBarOffset = int(i);
    }
  }
  showPosition(beat);
  return beat;
}

void GrooveClock::endBlock(double beat) {
  // A move through locate(), setTempoAndBeat() or joinMaster() has changed currBeat_ already and
  // is no surprise. What is left are jumps such as chaseClock() makes to another program's place.
  const double before = currBeat_;
  if (beat != before) {
    currBeat_ = beat;
    store(kRawBeat, float(beat));
  }
  // A jump that nobody announced is told once the new place has settled.
  if (music::isSurpriseLocate(before, beat)) {
    info("GC: suprise locate detected prev: %f curr: %f\n", before, beat);
    surpriseLocate_ = true;
  } else if (beat > 0 && surpriseLocate_) {
    surpriseLocate_ = false;
    sendEventToEngine(kClockLocate);
  }
}

}  // namespace quarlo_module
