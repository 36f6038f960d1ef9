/*
 * Manages a module's list of presets and the switch from one to another. currPreset_ and
 * currPresetNum_ name the one in use, and prevPresetNum_ remembers the one before, so that after a
 * switch presetWasSet can compare the two and report the parameters that differ. A static module
 * keeps to a single preset 0, which is why the editing methods test for it first.
 */
#include "model/rack/module/standard_module.h"

#include <atomic>

namespace quarlo_model {

Preset* StandardModule::firstNonNullPreset() const {
  for (const Ref<Object>& preset : *presets_)
    if (preset) return as<Preset>(preset.get());
  return nullptr;
}

void StandardModule::setCurrPreset(unsigned n, bool copy) {
  prevPresetNum_ = currPresetNum_;
  // A static module gets past this just once, with n == 0 and an empty list.
  if (moduleIsStatic() && (n != 0 || !presets_->isEmpty())) return;  // it only ever makes its preset 0
  Preset *old = getPreset(currPresetNum_), *target = getPreset(n);
  // Called while currPreset_ is still the old preset; at the first set there is none and so no
  // notice.
  if (!copy && currPreset_) presetWillBeSet(n);
  if (!copy) rtaMoves_.clear();
  if (const auto* context = dynamic_cast<RenderContext*>(engineContext_);
      old && context && context->rtaRecState == kRtaEnded)
    old->rtaEndRecordings(context->rtaEndTime);  // its take ended with the song
  // Cancelling comes first in the expression, so it is done whether or not the old preset has
  // tracks.
  const bool hadTracks = old && (old->cancelAnyRtaRecordings() || old->hasRtaTracks());
  if (copy && old && target) {
    target->copyValuesFrom(old);
    target->saveValues();
  } else if (!target) {
    // Without copy, or with nothing to copy from, a missing preset is made from the module's meta.
    target = copy && old ? cloneOf(old) : Preset::newPreset(mm(), getModuleMeta());
    presets_->set(n, target);
  }
  currPresetNum_ = n;
  currPreset_ = target;
  std::atomic_ref(presetChanged_).store(true, std::memory_order_relaxed);
  if (engineContext_ && (hadTracks || target->hasRtaTracks())) engineContext_->rtaReportUpdateNeeded = true;
  if (!copy) presetWasSet(n);
}

void StandardModule::rawSetCurrPresetNum(unsigned n) {
  // Changes the number alone: currPreset_ stays, and no notices are sent.
  if (!moduleIsStatic()) currPresetNum_ = n;
}

void StandardModule::setMinNumPresets(unsigned n) {
  if (moduleIsStatic()) {
    if (presets_->isEmpty()) setCurrPreset(0);
    return;
  }
  while (numPresets() < n) setCurrPreset(numPresets(), true);
}

void StandardModule::snapshotPreset(unsigned n) {
  if (moduleIsStatic()) return;
  // A wrong number is only logged; the clone is still put at n. Unlike dupPreset, this doesn't
  // switch to the new preset.
  if (n != numPresets())
    error("StdMod: snapshotPreset, newPresetNum: %u doesn't match num presets: %u\n", n, numPresets());
  presets_->set(n, currPreset_->clone());
}

void StandardModule::dupPreset(unsigned n) {
  if (moduleIsStatic()) return;
  if (n != numPresets()) error("StdMod: dupPreset, newPresetNum: %u doesn't match num presets: %u\n", n, numPresets());
  setCurrPreset(n, true);
}

void StandardModule::deletePreset(unsigned n) {
  if (!moduleIsStatic()) presets_->removeItemAt(n);
}

void StandardModule::movePreset(unsigned from, unsigned to) {
  if (moduleIsStatic() || from == to) return;
  // `to` is a gap counted before the move. From 1 to 4, taking the item out shifts the rest down,
  // so it goes to 3; from 3 to 1 nothing before the gap shifts.
  presets_->move(from, to < from ? to : to - 1);  // moved on, it ends up before the one that was there
}

void StandardModule::erasePreset(unsigned n) {
  if (moduleIsStatic() && n != 0) return;
  Preset* fresh = Preset::newPreset(mm(), getModuleMeta());
  if (n == currPresetNum_) {
    currPreset_ = fresh;  // first: the list lets the old one go
    std::atomic_ref(presetChanged_).store(true, std::memory_order_relaxed);
  }
  presets_->set(n, fresh);
}

void StandardModule::initStaticAndDefaultPresets() {
  const ModuleMeta* meta = getModuleMeta();
  if (!meta) error("StdModule. no module meta!\n");
  const bool hasParams = meta && !meta->getParamMetaList()->isEmpty();
  staticPreset_ = hasParams ? Preset::newPreset(mm(), meta) : nullptr;
  defaultPreset_ = hasParams ? Preset::newPreset(mm(), meta) : nullptr;
}

void StandardModule::initPresets() {
  initStaticAndDefaultPresets();
  for (unsigned n = 0; n < numPresets(); ++n) erasePreset(n);
}

void StandardModule::initPresetData() {
  // Cleared first, so setCurrPreset(0) sends no presetWillBeSet. Both preset numbers are then 0,
  // so presetWasSet finds the same preset twice and reports nothing.
  currPreset_ = nullptr;
  currPresetNum_ = 0;
  presets_->clear();
  setCurrPreset(0);
}

void StandardModule::presetWasSet(unsigned) {
  const Preset* previous = getPreset(prevPresetNum_);
  if (!previous || previous == currPreset_) return;
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    // A negative offset means that the preset has no storage for this parameter.
    if (meta->offset < 0) continue;
    if (meta->isIndexed()) {
      setIndexedParamChangedOnSetPreset(meta, prevPresetNum_);
    } else if (const ParamValue value = currPreset_->getParamByOffset(unsigned(meta->offset));
               value != previous->getParamByOffset(unsigned(meta->offset))) {
      setParamChanged(meta->paramId, 0, value, 0);
    }
  }
}

void StandardModule::setIndexedParamChangedOnSetPreset(const ParamMeta* meta, unsigned prevNum) {
  const Preset* previous = getPreset(prevNum);
  const unsigned offset = unsigned(meta->offset);
  const ParamValueArray *now = currPreset_->getParamValueArrayByOffset(offset),
                        *before = previous ? previous->getParamValueArrayByOffset(offset) : nullptr;
  if (!now) return;
  const bool shorter = before && before->size() > now->size() && meta->type == kPortRefListParam;
  // A shortened port list is announced with index -1, then sent in full, because known becomes 0.
  // Going from {a, b, c} to {a, b} gives -1, 0 and 1. Other lists send just the items that differ.
  if (shorter) setParamChanged(meta->paramId, -1, 0, 0);
  // Of items that the preset before lacked, the windows still know the values of some earlier one.
  const size_t known = before && !shorter ? before->size() : 0;
  for (unsigned i = 0; i < now->size(); ++i)
    if (i >= known || now->get(i) != before->get(i)) setParamChanged(meta->paramId, int(i), now->get(i), 0);
}

}  // namespace quarlo_model
