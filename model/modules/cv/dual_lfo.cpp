#include "model/modules/cv/dual_lfo.h"

#include <algorithm>

#include "model/modules/clock/clock_position.h"
#include "model/modules/cv/param_modulation.h"
#include "model/music/units.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"

namespace quarlo_module {

using namespace quarlo_event;

namespace {

enum LfoEvent : unsigned { kResetVoice = 1705, kSeqReset = 5001 };

constexpr unsigned kDlMinValueOF = offsetOf(DualLfo::kParams, 331), kDlMaxValueOF = offsetOf(DualLfo::kParams, 332),
                   kDlMixOpOF = offsetOf(DualLfo::kParams, 129);

music::LfoTime timeOf(const RenderContext& context) {
  return {float(context.msPerControlFrame), context.tempo, float(context.beatsPerBar)};
}

}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

void DualLfo::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.u32(numVoices_, kMaxVoices);
  if (f.reading()) numVoices_ = numVoices_ == 1 ? 1 : kMaxVoices;
  f.own(paramMod_);
}

void DualLfo::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  numVoices_ = static_cast<DualLfo*>(source)->numVoices_;
}

void DualLfo::fileWasLoaded() {
  ModuleType::fileWasLoaded();
  for (unsigned n = 0; n < numPresets(); ++n) setParamByIdForPreset(150, 0, n, 0);
  setParamChanged(150, 0, 0, 0);
}

void DualLfo::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  if (getModuleMeta()->getParamMetaForParamId(124)->numIndexedItems == 1) numVoices_ = 1;  // the library's simple one
  paramMod_ = quarlo_node::ParamModNode::newParamModNode(mm(), nullptr);
  paramMod_->setParentModule(this);
}

void DualLfo::initProductionData() {
  ModuleType::initProductionData();
  reset();
  const entityId session = getGroup() ? getGroup()->getSessionEid() : entityId();
  if (Domain* domain = getDomain(); domain && session != entityId())
    domain->subscribeToEvent(getEntityId(), session, kStackWasAdded);
}

void DualLfo::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  if (paramMod_) paramMod_->moduleWillBeDeleted(module);
}

void DualLfo::handleEvent(Event* event) {
  ModuleType::handleEvent(event);
  switch (event->getEventType()) {
    case kStackWasAdded:
    case kProjectWasAdded:
      if (paramMod_) updateModulationTargets(*this, *paramMod_);
      return;
    case kResetVoice: {
      const auto* command = dynamic_cast<StandardCommand*>(event);
      const auto* voice = command ? dynamic_cast<Integer*>(command->getArg()) : nullptr;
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
  const bool pressed = oldValue.asInt() == 0 && newValue.asInt() == 1;
  if (id >= 125 && id <= 128) recalcNeeded_ = true;
  if (id == 130 && pressed) reset();
  if (id == 425 && pressed) resetVoice(unsigned(index));
  if (paramMod_) paramModWasSet(*this, *paramMod_, id, newValue);
}

// The value that is shown goes along.
void DualLfo::presetWillBeSet(unsigned n) {
  ModuleType::presetWillBeSet(n);
  if (getPreset(n)) setParamByIdForPreset(12, 0, n, getParamById(12));
}

void DualLfo::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  recalcNeeded_ = true;
  if (paramMod_) updateModulationTargets(*this, *paramMod_);
}

void DualLfo::reset() {
  ModuleType::reset();
  for (unsigned v = 0; v < kMaxVoices; ++v) resetVoice(v);
}

void DualLfo::resetVoice(unsigned voice) {
  if (voice < kMaxVoices) voices_[voice].lfo.reset(getFloatParamById(128, voice));
}

// Rendering -----------------------------------------------------------------------------------------------------------

music::LfoSettings DualLfo::settings(unsigned v) const {
  const auto number = [&](unsigned id) { return getIntParamById(id, v); };
  return {number(124),
          number(126),
          number(17),
          getFloatParamById(125, v),
          getFloatParamById(127, v),
          music::limitValue(getFloatParamById(128, v), 0, 360),
          number(102) != 0,
          number(29) != 0};
}

void DualLfo::recalcValueIncrements(const RenderContext& context) {
  for (unsigned v = 0; v < kMaxVoices; ++v) voices_[v].lfo.recalcValueIncrements(settings(v), timeOf(context));
}

void DualLfo::followTransport(const RenderContext& context) {
  const bool plays = getIntParamById(150), transport = context.transportRunning;
  if (getIntParamById(143) == 1) {
    running_ = plays;
  } else if (plays && !running_) {
    transport ? void(running_ = true) : startMasterClock(*this);
  } else if (plays && !transport) {
    setIntParamById(150, 0);
    running_ = false;
  } else if (!plays && !running_ && transport) {
    setIntParamById(150, 1);
    running_ = true;
  } else if (!plays && running_) {
    transport ? stopMasterClock(*this) : void(running_ = false);
  }
}

float DualLfo::mix(float a, float b) const {
  const float mixed = getIntParamByOffset(kDlMixOpOF) == 1 ? a * b : a + b;
  return music::limitValue(mixed, getFloatParamByOffset(kDlMinValueOF), getFloatParamByOffset(kDlMaxValueOF));
}

void DualLfo::render(RenderContext* context) {
  const unsigned frames = context->controlFrames;
  const auto out = [&](unsigned id) { return getMediaBuffer(context, kCvPort, kOutputPort, id)->cv(); };
  const Outputs outputs{out(0), out(1), out(2)};
  if (getIntParamById(109)) {
    for (float* values : outputs) std::fill_n(values, frames, 0.f);
    return;
  }
  followTransport(*context);
  if (std::exchange(recalcNeeded_, false)) recalcValueIncrements(*context);
  if (running_) {
    renderVoices(*context, getMediaBuffer(context, kClockPort, kInputPort, 0)->beats(), outputs);
  } else {
    const float a = voices_[0].lastOutput, b = voices_[1].lastOutput;
    std::fill_n(outputs[0], frames, a);
    std::fill_n(outputs[1], frames, b);
    std::fill_n(outputs[2], frames, mix(a, b));
  }
  if (paramMod_) paramMod_->renderFloatPM(context, outputs[0]);
}

void DualLfo::renderVoices(RenderContext& context, const double* beats, const Outputs& out) {
  const music::LfoTime time = timeOf(context);
  const float min = getFloatParamByOffset(kDlMinValueOF), max = getFloatParamByOffset(kDlMaxValueOF);
  const auto draw = [this] { return randomNumberGenerator_->getRandomValue(); };
  music::LfoSettings all[kMaxVoices];
  float levels[kMaxVoices];
  for (unsigned v = 0; v < numVoices_; ++v) {
    all[v] = settings(v);
    levels[v] = getIntParamById(58, v) ? 0 : getFloatParamById(112, v);
  }
  if (numVoices_ == 1) std::fill_n(out[1], context.controlFrames, voices_[1].lastOutput);
  for (unsigned i = 0; i < context.controlFrames; ++i) {
    for (unsigned v = 0; v < numVoices_; ++v) {
      Voice& voice = voices_[v];
      voice.clock.readClock(beats[i]);
      if (voice.lfo.advance(all[v], time, beats[i])) recalcValueIncrements(context);
      if (voice.clock.isNewBeat() && music::isHardSyncBeat(voice.clock.getCurrBeatInt(), all[v].hardSync))
        voice.lfo.hardSync(all[v]);
      out[v][i] = voice.lastOutput = music::scaledLfo(voice.lfo.value(all[v], draw), levels[v], min, max);
    }
    out[2][i] = mix(out[0][i], out[1][i]);
    showScope(out, i, beats[i]);
  }
}

void DualLfo::showScope(const Outputs& out, unsigned frame, double beat) {
  constexpr float kInterval = 30;
  scopeTimer_ += float(engineContext_->msPerControlFrame);
  if (scopeTimer_ <= kInterval) return;
  scopeTimer_ = 0;
  setFloatParamById(329, float(beat));
  setFloatParamById(12, out[size_t(music::limitIntValue(getIntParamById(117), 0, 2))][frame]);
}

}  // namespace quarlo_module
