/*
 * Renders two oscillators frame by frame and lets the first one move a parameter of another module
 * through a node. Events and parameter changes reset phases or leave marks. render() then brings
 * the run state in line with the transport, renews the increments if a mark asks for it, and fills
 * the three outputs, or holds the last values while paused. The increments depend on tempo and
 * frame length, which come with the render context, so they are worked out there.
 */
#include "model/modules/cv/dual_lfo.h"

#include <algorithm>

#include "model/modules/clock/clock_position.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/music/units.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {

music::LfoTime timeOf(const RenderContext& context) {
  return {float(context.msPerControlFrame), context.tempo, float(context.beatsPerBar)};
}

}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

void DualLfo::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.u32(numVoices_, kMaxVoices);
  // A stored 1 stays 1 and anything else, such as 0, becomes 2, so loops over the voices stay
  // inside voices_.
  if (f.reading()) numVoices_ = numVoices_ == 1 ? 1 : kMaxVoices;
  f.own(paramMod_);
}

void DualLfo::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  numVoices_ = as<DualLfo>(source)->numVoices_;
}

void DualLfo::fileWasLoaded() {
  ModuleType::fileWasLoaded();
  // A loaded module starts stopped in each preset, whatever the file says.
  for (unsigned n = 0; n < numPresets(); ++n) setParamByIdForPreset(kRunState, 0, n, 0);
  setParamChanged(kRunState, 0, 0, 0);
}

void DualLfo::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  if (getModuleMeta()->getParamMetaForParamId(kWaveform)->numIndexedItems == 1)
    numVoices_ = 1;  // the library's simple one
  paramMod_ = quarlo_node::ParamModNode::newParamModNode(mm(), nullptr);
  paramMod_->setParentModule(this);
}

void DualLfo::initProductionData() {
  ModuleType::initProductionData();
  reset();
  hearOfNewStacks(*this);
}

void DualLfo::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  if (paramMod_) forgetTarget(*this, *paramMod_, *module);
}

void DualLfo::handleEvent(Event* event) {
  ModuleType::handleEvent(event);
  switch (event->getEventType()) {
    case kStackAdded:
    case kFindTargetAgain:
      if (paramMod_) updateModulationTargets(*this, *paramMod_);
      return;
    case kResetOneVoice: {
      const auto* command = dynamic_cast<StandardCommand*>(event);
      const auto* voice = command ? dynamic_cast<Integer*>(command->getArg()) : nullptr;
      // A negative number turns into a huge unsigned one, which resetVoice() drops.
      if (voice) resetVoice(unsigned(voice->getIntValue()));
      return;
    }
    case kSeqReset:
    case kClockToStart:
    case kClockReset:
      return reset();
  }
}

void DualLfo::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // The step from 0 to 1 counts, so letting go of a button resets nothing.
  const bool pressed = oldValue.asInt() == 0 && newValue.asInt() == 1;
  if (id == kPulseWidth || id == kBaseUnit || id == kFrequency || id == kStartPhase) recalcNeeded_ = true;
  if (id == kReset && pressed) reset();
  if (id == kResetVoice && pressed) resetVoice(unsigned(index));
  if (paramMod_) paramModWasSet(*this, *paramMod_, id, newValue);
}

// The value that is shown goes along.
void DualLfo::presetWillBeSet(unsigned n) {
  ModuleType::presetWillBeSet(n);
  if (getPreset(n)) setParamByIdForPreset(kOutputValue, 0, n, getParamById(kOutputValue));
}

void DualLfo::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  recalcNeeded_ = true;
  // Keeps the node from writing to the new preset's target with a value from the old one. If the
  // oscillators are still running, the next render without bypass sets it again.
  hasRun_ = false;
  if (paramMod_) updateModulationTargets(*this, *paramMod_);
}

void DualLfo::reset() {
  ModuleType::reset();
  for (unsigned v = 0; v < kMaxVoices; ++v) resetVoice(v);
}

void DualLfo::resetVoice(unsigned voice) {
  if (voice < kMaxVoices) voices_[voice].lfo.reset(floatValue(kStartPhase, voice));
}

// Rendering -----------------------------------------------------------------------------------------------------------

music::LfoSettings DualLfo::settings(unsigned v) const {
  return {intValue(kWaveform, v),     intValue(kBaseUnit, v),    intValue(kHardSync, v),
          floatValue(kPulseWidth, v), floatValue(kFrequency, v), music::limitValue(floatValue(kStartPhase, v), 0, 360),
          intValue(kRectify, v) != 0, intValue(kInvert, v) != 0};
}

void DualLfo::recalcValueIncrements(const RenderContext& context) {
  for (unsigned v = 0; v < kMaxVoices; ++v) voices_[v].lfo.recalcValueIncrements(settings(v), timeOf(context));
}

// Brings kRunState, the wish, together with running_, the fact. On its own, the module just
// follows the parameter. Otherwise a start while the transport stands asks for the master clock
// and leaves running_ false until a later block finds the transport running; a stop while it runs
// waits in the same way. A transport that starts or stops by itself takes the parameter along.
void DualLfo::followTransport(const RenderContext& context) {
  const bool plays = intValue(kRunState), transport = context.transportRunning;
  if (intValue(kRunMode) == kOnItsOwn) {
    running_ = plays;
  } else if (plays && !running_) {
    transport ? void(running_ = true) : startMasterClock(*this);
  } else if (plays && !transport) {
    setIntParamById(kRunState, 0);
    running_ = false;
  } else if (!plays && !running_ && transport) {
    setIntParamById(kRunState, 1);
    running_ = true;
  } else if (!plays && running_) {
    transport ? stopMasterClock(*this) : void(running_ = false);
  }
}

// With a range of -1 to 1, inputs of 0.75 and 0.5 add up to 1.25, which is limited to 1, or
// multiply to 0.375.
float DualLfo::mix(float a, float b) const {
  const float mixed = intValue(kMixOp) == kMultiply ? a * b : a + b;
  return music::limitValue(mixed, floatValue(kModMin), floatValue(kModMax));
}

void DualLfo::render(RenderContext* context) {
  const unsigned frames = context->controlFrames;
  const Outputs outputs{cvOf(context, kOutA), cvOf(context, kOutB), cvOf(context, kOutMix)};
  // This returns before followTransport(), so a start, a stop or a pending recalculation waits
  // until the bypass ends.
  if (bypassed()) {
    for (float* values : outputs) std::fill_n(values, frames, 0.f);
    return;
  }
  followTransport(*context);
  if (std::exchange(recalcNeeded_, false)) recalcValueIncrements(*context);
  if (running_) {
    renderVoices(*context, beatsOf(context, kClockIn), outputs);
  } else {
    const float a = voices_[0].lastOutput, b = voices_[1].lastOutput;
    std::fill_n(outputs[0], frames, a);
    std::fill_n(outputs[1], frames, b);
    std::fill_n(outputs[2], frames, mix(a, b));
  }
  hasRun_ |= running_;
  if (paramMod_ && hasRun_) paramMod_->renderFloatPM(context, outputs[0]);
}

void DualLfo::renderVoices(RenderContext& context, const double* beats, const Outputs& out) {
  const music::LfoTime time = timeOf(context);
  const float min = floatValue(kModMin), max = floatValue(kModMax);
  const auto draw = [this] { return randomNumberGenerator_->getRandomValue(); };
  music::LfoSettings all[kMaxVoices];
  float levels[kMaxVoices];
  for (unsigned v = 0; v < numVoices_; ++v) {
    all[v] = settings(v);
    // A muted voice has level 0 but goes on advancing, so its phase has moved on when it is heard
    // again.
    levels[v] = intValue(kMute, v) ? 0 : floatValue(kLevel, v);
  }
  // The second voice is not rendered here, yet mix() reads its buffer in each frame.
  if (numVoices_ == 1) std::fill_n(out[1], context.controlFrames, voices_[1].lastOutput);
  for (unsigned i = 0; i < context.controlFrames; ++i) {
    for (unsigned v = 0; v < numVoices_; ++v) {
      Voice& voice = voices_[v];
      voice.clock.readClock(beats[i]);
      if (voice.lfo.advance(all[v], time, beats[i])) recalcValueIncrements(context);
      // Comes after readClock(), which finds the new beat, and after advance(), so the sync acts
      // on this frame's step before value() is read.
      if (voice.clock.isNewBeat() && music::isHardSyncBeat(voice.clock.getCurrBeatInt(), all[v].hardSync))
        voice.lfo.hardSync(all[v]);
      out[v][i] = voice.lastOutput = music::scaledLfo(voice.lfo.value(all[v], draw), levels[v], min, max);
    }
    out[2][i] = mix(out[0][i], out[1][i]);
    showScope(out, i, beats[i]);
  }
}

void DualLfo::showScope(const Outputs& out, unsigned frame, double beat) {
  constexpr float kInterval = 30;  // milliseconds; each voice counts them
  // With two voices and 1 ms a frame the timer gains 2 each time: 15 frames make 30, which is not
  // yet over, and the 16th writes. One voice needs 31 frames.
  scopeTimer_ += float(engineContext_->msPerControlFrame) * float(numVoices_);
  if (scopeTimer_ <= kInterval) return;
  scopeTimer_ = 0;
  setFloatParamById(kTimeValue, float(beat));
  setFloatParamById(kOutputValue, out[size_t(music::limitIntValue(intValue(kScopeInput), 0, 2))][frame]);
}

}  // namespace quarlo_module
