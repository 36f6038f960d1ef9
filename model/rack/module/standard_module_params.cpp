/*
 * Reads, sets, copies, resets and randomizes the parameter values that a module keeps in its
 * presets. Changes to the current preset mostly go through setParamById, which finds the
 * ParamMeta, runs the hooks before and after the write and marks the parameter as changed;
 * resetting and randomizing build on it. Values stored in a chosen preset, or copied to the other
 * presets, are written directly and reported through paramWasStored instead. Flags in the meta
 * decide which values are shared by all presets and which are left out of a copy or reset.
 */
#include "model/rack/module/au_param_meta.h"
#include "model/rack/module/randomize_amounts.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/events/module_ids.h"

namespace quarlo_model {

namespace {}

ParamValue StandardModule::getParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum) const {
  // A static module reads from preset 0 whatever number is given. For others an invalid number is
  // warned about and answered from the current preset.
  const Preset* preset = getPreset(moduleIsStatic() ? 0 : presetNum);
  if (!preset) warn("StdModule.getParamByIdForPreset, invalid preset num: %u\n", presetNum);
  return (preset ? preset : currPreset_)->getParamById(id, index);
}

// A single value counts although presets may not hold it; a list only as far as they do.
unsigned StandardModule::numPresetItems(const ParamMeta& meta) const {
  return meta.isIndexed() ? currPreset_->getNumItems(meta.paramId) : 1;
}

unsigned StandardModule::numParamItems(unsigned id) const {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  return meta ? numPresetItems(*meta) : 0;
}

// Writes the values and nothing more: no hook runs and no change is marked, which is left to the
// caller, as setParamById does.
void StandardModule::rawSetParamForAllPresets(unsigned id, unsigned index, ParamValue value) {
  forEachPreset([&](Preset* preset) { preset->setParamById(id, index, value); });
}

// The order matters: the first hook runs while the old value is still in place, the old value is
// read before the write, and the change is marked before the second hook. Switching notify off
// silences both hooks, but the change is still marked.
void StandardModule::setParamById(unsigned id, unsigned index, ParamValue value, SetOptions options) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return error("StdModule: no paramMeta for paramId: %u\n", id);
  if (options.notify && meta->has(kPfWillSet)) paramWillBeSet(id, int(index), value);
  // Only values that come from a controller are checked here, so those set by hand, by a file or
  // by chance do not reach rtaCheckParam.
  if (options.origin == Origin::kController && meta->has(kPfAssignable) && rtaSupported(id))
    rtaCheckParam(id, index, value);
  const ParamValue old = currPreset_->getParamById(id, index);
  if (meta->has(kPfAllPresets)) {
    rawSetParamForAllPresets(id, index, value);
  } else {
    currPreset_->setParamById(id, index, value);
  }
  setParamChanged(id, int(index), value, options.refNum);
  if (options.notify && meta->has(kPfNotify)) runSetHook(id, index, old, value, options.origin);
}

void StandardModule::runSetHook(unsigned id, unsigned index, ParamValue oldValue, ParamValue newValue, Origin origin) {
  // A hook may set further parameters and so come back here with another origin. Putting the outer
  // one back lets the rest of the first hook see its own origin again.
  const Origin outer = std::exchange(origin_, origin);
  paramWasSet(id, int(index), oldValue, newValue);
  origin_ = outer;
}

// Does not mark the parameter as changed or call paramWasSet, even if the number is that of the
// current preset; paramWasStored is the one notice given.
void StandardModule::setParamByIdForPreset(unsigned id, unsigned index, unsigned presetNum, ParamValue value) {
  Preset* preset = getPreset(presetNum);
  if (!preset) return warn("StdModule.setParamByIdForPreset, invalid preset num: %u\n", presetNum);
  preset->setParamById(id, index, value);
  paramWasStored(*preset, id);
}

// Fills the current preset in one go, without the hooks of setParamById, and then marks each item
// as changed.
void StandardModule::setAllIndexedParamsById(unsigned id, ParamValue value) {
  currPreset_->setAllIndexedParamsById(id, value);
  for (unsigned i = 0; i < currPreset_->getNumItems(id); ++i) setParamChanged(id, int(i), value, 0);
}

void StandardModule::copyParamValueToAllPreset(unsigned id, unsigned index) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return error("StdModule: no paramMeta for paramId: %u\n", id);
  if (meta->has(kPfNoPreset)) return;
  const ParamValue value = getParamById(id, index);
  forEachPreset([&](Preset* preset) {
    // The current preset is the source of the value, so it needs neither the write nor the notice.
    if (preset == currPreset_) return;
    preset->setParamById(id, index, value);
    paramWasStored(*preset, id);
  });
}

void StandardModule::copyAllParamValuesToAllPresets(bool withRoutings) {
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    if (meta->has(kPfNoPreset)) continue;
    // Cables have two ends: copyPortParamToAllPresets also updates the lists of the modules at the
    // other end, which copying plain values would not.
    if (withRoutings && meta->type == kPortRefListParam) {
      copyPortParamToAllPresets(meta->paramId);
    } else {
      for (unsigned i = 0; i < currPreset_->getNumItems(meta->paramId); ++i)
        copyParamValueToAllPreset(meta->paramId, i);
    }
  }
}

void StandardModule::setDefaultValueForParam(unsigned id, unsigned index) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return error("StdModule: no paramMeta for paramId: %u\n", id);
  setParamById(id, index, meta->initialValue, {.origin = Origin::kHand});
}

void StandardModule::setAllParamsToDefault() {
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    // Port lists are passed over, so a reset leaves the cables in place.
    if ((meta->flags & kPfNeverReset) || meta->type == kPortRefListParam) continue;
    for (unsigned i = 0; i < numPresetItems(*meta); ++i)
      setParamById(meta->paramId, i, meta->initialValue, {.origin = Origin::kRestored});
  }
  // The module's own settings come second, because they override the general initial values just
  // set. Parameters flagged kPfNeverReset keep their value in both passes.
  for (const auto& [id, index, value] : getModuleMeta()->settings)
    if (const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id); !(meta->flags & kPfNeverReset))
      setParamById(id, index, value, {.origin = Origin::kRestored});
}

void StandardModule::addKaleidorumParamToAuParamMap(unsigned id, unsigned index, ArrayList* list) {
  ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return error("StdModule: no paramMeta for paramId: %u\n", id);
  // The size before adding serves as the running number, so it equals the position in the list:
  // with five entries present the new one gets 5. The order of calls thus decides the numbering.
  list->add(AuParamMeta::newAuParamMeta(mm(), getModuleId(), unsigned(list->size()), index, meta));
}

void StandardModule::addKaleidorumIndexedParamToAuParamMap(unsigned id, unsigned count, ArrayList* list) {
  for (unsigned i = 0; i < count; ++i) addKaleidorumParamToAuParamMap(id, i, list);
}

void StandardModule::randomize() {
  const int mode = getIntParamById(kRndModeParam);  // counts from 1
  // Mode 1 takes the first amount; a mode outside the table changes nothing.
  if (mode >= 1 && size_t(mode) <= kRandomizeAmounts.size()) randomize(kRandomizeAmounts[size_t(mode - 1)]);
}

// A parameter has to pass two draws: one against the amount, a fraction shared by all, and one
// against its own percentage. An amount of 0.5 and a percentage of 40 change it in about one case
// of five. A percentage of 0 keeps it out altogether.
void StandardModule::randomize(float amount) {
  RandomNumber* random = randomNumberGenerator_;
  if (!random) return error("StdMod: no rand number generator!\n");
  for (const auto& [id, index] : getModuleMeta()->getRandomizationPairs()) {
    if (random->getRandomValue() >= amount) continue;
    const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
    if (random->getRandomValue() * 100 < float(meta->probabilityOfRnd)) randomizeParam(id, index, random);
  }
}

void StandardModule::randomizeParam(unsigned id, unsigned index, RandomNumber* random) {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta) return;
  const float r = random->getRandomValue();
  if (meta->type == kFloatParam) {
    const float min = meta->minValue.floatValue, max = meta->maxValue.floatValue;
    // Scales the draw to the range: from 20 to 100, a draw of 0.25 gives 40.
    return setParamById(id, index, (max - min) * r + min);
  }
  const int min = meta->minValue.intValue, max = meta->maxValue.intValue;
  // Conversion to int cuts off the fraction, so with just two values any draw below 1 would give
  // min; these are split at 0.5 instead. In a wider range, 0 to 10 with a draw of 0.55 gives 5.
  setParamById(id, index, max == min + 1 ? min + (r > 0.5f) : min + int(double(max - min) * r));
}

}  // namespace quarlo_model
