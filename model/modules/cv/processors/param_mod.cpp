/*
 * Lets two control signals write to parameters of other modules, one target per voice. Setting a
 * target parameter makes paramWasSet look the target up and copy its range into kMin and kMax,
 * whereas presets, new stacks and deleted modules only repeat the lookup. A voice stores ids and
 * no pointer, so targetOf finds the module afresh in a render pass and again after a write.
 * renderVoice then maps, limits and rate-limits the signal.
 */
#include "model/modules/cv/processors/param_mod.h"

#include "model/music/units.h"

namespace quarlo_module {

void ParamMod::initProductionData() {
  ModuleType::initProductionData();
  hearOfNewStacks(*this);
}

void ParamMod::moduleWillBeDeleted(StandardModule* module) {
  ModuleType::moduleWillBeDeleted(module);
  forgetTarget(*this, *module);
  updateModulationTargets();
}

void ParamMod::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  type == kStackAdded || type == kFindTargetAgain ? updateModulationTargets() : ModuleType::handleEvent(event);
}

void ParamMod::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id != kModTargetModule && id != kModTargetParam && id != kModTargetIndex) return;
  const auto v = unsigned(index);
  // The cast turns a negative index into a huge one, so this single test catches both ends: -1
  // becomes 4294967295.
  if (v >= kVoices)
    return error("ParamMod.setupTargetParam, this: %p paramId: %d, voice: %d, ILLEGAL VOICE INDEX\n",
                 static_cast<void*>(this), newValue.asInt(), index);
  voices_[v].moduleId = 0;
  if (id == kModTargetModule) return;  // a parameter is still to be chosen
  setupTargetParam(v);
  takeRangeOfTarget(v);
}

void ParamMod::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  updateModulationTargets();
}

// The target ----------------------------------------------------------------------------------------------------------

StandardModule* ParamMod::findModule(unsigned id) const {
  const Patchbay* patchbay = getGroup() ? getPatchbay() : nullptr;
  return patchbay ? patchbay->findModule(id) : nullptr;
}

void ParamMod::setupTargetParam(unsigned v) {
  const int moduleId = intValue(kModTargetModule, v), paramId = intValue(kModTargetParam, v);
  Voice& voice = voices_[v];
  // Cleared before any check, so a lookup that fails halfway leaves the voice with no target and
  // not with its former one.
  voice.moduleId = 0;
  if (moduleId <= 0 || paramId <= 0 || !getGroup()) return;
  const StandardModule* module = findModule(unsigned(moduleId));
  if (!module) return warn("ParamMod, cannot find module with modId: %d\n", moduleId);
  const ParamMeta* meta = module->getModuleMeta()->getParamMetaForParamId(unsigned(paramId));
  if (!meta || meta->type == kPortRefListParam) return error("ParamMod, illegal paramId: %d\n", paramId);
  voice.moduleId = unsigned(moduleId);
  voice.paramId = unsigned(paramId);
  // The new target has not had lastValue yet, so the next value must go out even if it equals the
  // one sent before.
  voice.forceSend = true;
}

// A preset's own range stays.
void ParamMod::updateModulationTargets() {
  for (unsigned v = 0; v < kVoices; ++v) setupTargetParam(v);
}

ModulatedParam ParamMod::targetOf(unsigned v) {
  Voice& voice = voices_[v];
  StandardModule* module = voice.moduleId ? findModule(voice.moduleId) : nullptr;
  // The exchange clears the id as it is reported, so a vanished module gives one message and not
  // one per pass.
  if (voice.moduleId && !module)
    error("ParamMod, sendParamChange, illegal modId: %d\n", int(std::exchange(voice.moduleId, 0)));
  return {module, voice.paramId, intValue(kModTargetIndex, v)};
}

void ParamMod::takeRangeOfTarget(unsigned v) {
  const ModulatedParam target = targetOf(v);
  if (!target.isKnown()) return;
  setFloatParamById(kMin, v, target.min() + target.shownFrom());
  setFloatParamById(kMax, v, target.max() + target.shownFrom());
}

// Rendering -----------------------------------------------------------------------------------------------------------

void ParamMod::render(RenderContext* context) {
  if (bypassed()) return;
  renderVoice(*context, 0, cvOf(context, kCvIn1));
  renderVoice(*context, 1, cvOf(context, kCvIn2));
}

void ParamMod::renderVoice(const RenderContext& context, unsigned v, const float* cv) {
  Voice& voice = voices_[v];
  const float interval = modulationIntervalMs(intValue(kModDataRate)), ms = float(context.msPerControlFrame);
  ModulatedParam target = intValue(kMute, v) ? ModulatedParam() : targetOf(v);
  const float low = floatValue(kMin, v), high = floatValue(kMax, v);
  const bool scales = intValue(kAutoScale, v);
  for (unsigned i = 0; i < context.controlFrames; ++i) {
    // The frame that brings the timer to the interval does not write yet: with an interval of 10
    // ms and frames of 4 ms the timer reaches 4, 8 and 12, and the fourth frame writes.
    if (voice.rateTimer < interval) {
      voice.rateTimer += ms;
      continue;
    }
    if (!target.isWritable()) return;
    // A signal of 0.5 in a range of 100 to 300 gives 100 + 200 * 0.75 = 250. Without scaling the
    // signal itself is the value.
    const float shown = scales ? low + (high - low) * (cv[i] * 0.5f + 0.5f) : cv[i];
    const float value = target.storedFor(music::limitValue(shown, low, high));
    if (value == voice.lastValue && !voice.forceSend) continue;
    voice.lastValue = value;
    voice.forceSend = false;
    voice.rateTimer = 0;
    show(kOutValue, v, value + target.shownFrom());
    target.write(value);
    target = targetOf(v);  // the change may have ended its own target
  }
}

}  // namespace quarlo_module
