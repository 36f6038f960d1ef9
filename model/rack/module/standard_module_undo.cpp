// Undo: the module keeps what each of the musician's steps overwrites, in the preset where it was.
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

// Without reactions. Answers what is other than before.
StandardModule::UndoneValues StandardModule::writeBack(Preset& preset, const UndoRecord& edit, bool again) {
  UndoneValues changed;
  for (const UndoRecord::Param& param : edit.params) {
    const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(param.paramId);
    if (!meta) continue;
    const unsigned id = param.paramId;
    const auto &wanted = again ? param.after : param.before, &other = again ? param.before : param.after;
    if (wanted.size() != other.size()) preset.setNumItems(id, unsigned(wanted.size()));
    for (unsigned i = 0; i < std::min<size_t>(wanted.size(), preset.getNumItems(id)); ++i) {
      const ParamValue now = preset.getParamById(id, i);
      if ((i < other.size() && wanted[i] == other[i]) || now == wanted[i]) continue;  // whoever else changed it
      if (isPlayed(preset, *meta) && meta->has(kPfWillSet)) paramWillBeSet(id, int(i), wanted[i]);
      if (meta->has(kPfAllPresets))
        rawSetParamForAllPresets(id, i, wanted[i]);
      else
        preset.setParamById(id, i, wanted[i]);
      if (isPlayed(preset, *meta)) setParamChanged(id, int(i), wanted[i], 0);
      changed.push_back({meta, i, now, wanted[i]});
    }
  }
  return changed;
}

bool StandardModule::isPlayed(const Preset& preset, const ParamMeta& meta) const {
  return &preset == currPreset_ || meta.has(kPfAllPresets);
}

// All values come first. The module then reacts to each, and what that does to other values is taken back.
void StandardModule::putBack(Preset& preset, const UndoRecord& edit, bool again) {
  const UndoneValues changed = writeBack(preset, edit, again);
  const Ref<Preset> playing = currPreset_;
  UndoRecord reactions;
  playing->beginEdit(reactions);
  for (const auto& [meta, index, before, now] : changed) {
    if (!isPlayed(preset, *meta))
      paramWasStored(preset, meta->paramId);
    else if (meta->has(kPfNotify))
      runSetHook(meta->paramId, index, before, now, Origin::kRestored);
  }
  playing->endEdit();
  writeBack(*playing, reactions, false);
  if (&preset != playing) writeBack(preset, edit, again);
}

bool StandardModule::putBack(int64_t step, bool again) {
  bool found = false;
  forEachPreset([&](Preset* preset) {
    if (const UndoRecord* edit = preset->editOf(step)) putBack(*preset, *edit, again);
    found |= preset->editOf(step) != nullptr;
  });
  return found;
}

}  // namespace quarlo_model
