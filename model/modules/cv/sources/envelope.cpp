/*
 * Turns a gate into an envelope signal that can also move a parameter of another module. A rising
 * gate or a trigger event sets kRunState to 1, paramWasSet answers that with envelope_.trigger(),
 * and render runs the envelope until it is idle and sets kRunState back to 0. The finished buffer
 * then goes to paramMod_, which is made in preProdSetup, so the other methods test for it first.
 */
#include "model/modules/cv/sources/envelope.h"

#include "model/modules/sequencers/param_ids.h"

namespace quarlo_module {

void Envelope::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.own(paramMod_);
}

void Envelope::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  paramMod_ = ParamModNode::newParamModNode(mm(), nullptr);
  paramMod_->setParentModule(this);
}

void Envelope::initProductionData() {
  ModuleType::initProductionData();
  hearOfNewStacks(*this);
}

void Envelope::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  if (paramMod_) forgetTarget(*this, *paramMod_, *module);
}

void Envelope::autoConnect() { autoConnectPort(kGateIn, kCvPort, kGateSignal, kOutputPort); }

void Envelope::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kTrigger:
      return setIntParamById(kRunState, 1);  // else it would stand at the foot of its attack
    case kSeqReset:
      // Triggers without touching kRunState, so an envelope that is not running does not begin to
      // move.
      return envelope_.trigger();
    case kStackAdded:
    case kFindTargetAgain:
      if (paramMod_) updateModulationTargets(*this, *paramMod_);
      return;
  }
  ModuleType::handleEvent(event);
}

void Envelope::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  // Only the step from 0 to 1 counts as a press, whereas a kRunState of 1 or more triggers
  // whatever it was before.
  const bool pressed = id == kReset && oldValue.asInt() == 0 && newValue.asInt() == 1;
  if (pressed || (id == kRunState && newValue.asInt() >= 1)) envelope_.trigger();
  if (paramMod_) paramModWasSet(*this, *paramMod_, id, newValue);
}

void Envelope::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  if (paramMod_) updateModulationTargets(*this, *paramMod_);
}

// Controllers ---------------------------------------------------------------------------------------------------------

bool Envelope::setTimeFromController(unsigned id, float share) {
  if (id != kAttack && id != kHold && id != kDecay && id != kRelease) return false;
  // Times run from 0 to the longest one of the chosen range. The limit keeps a stored kRange
  // inside the table.
  setFromRange(id, 0, share, 0, kLongestTime[music::limitIntValue(intValue(kRange), kLowRange, kExponentialRange)]);
  setSessionChanged();
  return true;
}

void Envelope::handleMidiCcAssign(unsigned id, unsigned index, float value) {
  if (!setTimeFromController(id, value)) ModuleType::handleMidiCcAssign(id, index, value);
}

void Envelope::handleOscAssign(unsigned id, unsigned index, float value) {
  if (!setTimeFromController(id, value)) ModuleType::handleOscAssign(id, index, value);
}

// Rendering -----------------------------------------------------------------------------------------------------------

music::Ahdsr::Settings Envelope::settings(const RenderContext& context) const {
  using music::Ahdsr;
  // The values are matched by position, so their order has to follow that of Settings. The last is
  // the length of a control frame in seconds.
  return {floatValue(kAttack),
          floatValue(kHold),
          floatValue(kDecay),
          floatValue(kRelease),
          floatValue(kSustain),
          Ahdsr::calcCurveExponent(floatValue(kAttackCurve)),
          Ahdsr::calcCurveExponent(floatValue(kDecayCurve)),
          Ahdsr::calcCurveExponent(floatValue(kReleaseCurve)),
          context.msPerControlFrame / 1000};
}

void Envelope::render(RenderContext* context) {
  constexpr float kScopeIntervalMs = 100;
  if (bypassed()) return bufferOf(context, kCvOut)->zeroBufferData();
  const float* gate = cvOf(context, kGateIn);
  float* out = cvOf(context, kCvOut);
  const music::Ahdsr::Settings shape = settings(*context);
  const float low = floatValue(kModMin), span = floatValue(kModMax) - low;
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    const bool high = gate[i] > 0;
    // The exchange runs in each frame and gateWasHigh_ outlasts the pass, so a gate that stays
    // high starts the envelope once.
    if (!std::exchange(gateWasHigh_, high) && high) setIntParamById(kRunState, 1);
    if (intValue(kRunState) >= 1) {
      envelope_.run(shape, high);
      if (envelope_.stage() == music::Ahdsr::kIdle) setIntParamById(kRunState, 0);
    }
    const float value = envelope_.value(shape);
    // A kModMax below kModMin turns the envelope over: from 1 down to 0, a value of 0.25 gives
    // 0.75.
    out[i] = value * span + low;
    // The timer runs on across passes and thins the shown values out to about one set per 100 ms,
    // while the output is still written in each frame.
    if ((scopeTimer_ += float(context->msPerControlFrame)) <= kScopeIntervalMs) continue;
    scopeTimer_ = 0;
    show(kCurrTime, envelope_.position());
    show(kCurrStage, int(envelope_.stage()));
    show(kCurrValue, value);
  }
  if (paramMod_) paramMod_->renderFloatPM(context, out);
}

}  // namespace quarlo_module
