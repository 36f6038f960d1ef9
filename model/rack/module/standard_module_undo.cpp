// Undo: the module keeps what each of the musician's steps overwrites, in the preset where it was.
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

// The preset may change in the middle of a step. Then each knows what a value that is one for all presets was at first.
void StandardModule::keepOnce(Preset& preset, int64_t step) {
  UndoRecord& later = *preset.editOf(step);
  for (const UndoRecord::Param& param : later.params) {
    if (!getModuleMeta()->getParamMetaForParamId(param.paramId)->has(kPfAllPresets)) continue;
    forEachPreset([&](Preset* other) {
      UndoRecord* first = other == &preset ? nullptr : other->editOf(step);
      if (!first) return;
      const auto kept = std::ranges::find(first->params, param.paramId, &UndoRecord::Param::paramId);
      for (unsigned i = 0; kept != first->params.end() && i < std::min(kept->count, param.count); ++i) {
        const UndoRecord::Number& atFirst = first->numbersOf(*kept)[i];
        UndoRecord::Number& number = later.numbersOf(param)[i];
        number = {atFirst.bits, atFirst.tag, number.changed};
      }
    });
  }
}

// Without reactions. Answers what is other than before.
StandardModule::Changes StandardModule::writeBack(Preset& preset, const UndoRecord& kept) {
  Changes changes;
  for (const UndoRecord::Param& param : kept.params) {
    const unsigned id = param.paramId;
    const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
    if (!meta) continue;
    const bool isPlayed = &preset == currPreset_ || meta->has(kPfAllPresets);
    if (param.count != param.countAfter) preset.setNumItems(id, param.count);
    for (unsigned i = 0; i < std::min(param.count, preset.getNumItems(id)); ++i) {
      const UndoRecord::Number& number = kept.numbersOf(param)[i];
      const ParamValue now = preset.getParamById(id, i), wanted = number.value();
      if (!number.changed || now == wanted) continue;
      if (meta->has(kPfAllPresets))
        rawSetParamForAllPresets(id, i, wanted);
      else
        preset.setParamById(id, i, wanted);
      if (isPlayed) setParamChanged(id, int(i), wanted, 0);
      // A lane is read as it plays: a word about one of its steps will do.
      if (!meta->perStep || changes.empty() || changes.back().meta != meta)
        changes.push_back({meta, i, now, wanted, isPlayed});
    }
  }
  return changes;
}

// What is overwritten now is kept for the way back. All values come first; then the module hears of each, and what it
// does to others is taken back. Of that it hears too: it may follow some of them.
void StandardModule::putBack(Preset& preset, UndoRecord& record) {
  const UndoRecord kept = std::exchange(record, {});
  preset.beginEdit(record);
  Changes changes = writeBack(preset, kept);
  preset.endEdit();
  const Ref<Preset> playing = currPreset_;
  for (int round = 0; round < 2; ++round) {
    UndoRecord reactions;
    playing->beginEdit(reactions);
    for (const auto& [meta, index, before, now, isPlayed] : changes) {
      if (!isPlayed)
        paramWasStored(preset, meta->paramId);
      else if (meta->has(kPfNotify))
        runSetHook(meta->paramId, index, before, now, Origin::kRestored);
    }
    playing->endEdit();
    changes = writeBack(*playing, reactions);
  }
  if (&preset != playing) writeBack(preset, kept);
}

bool StandardModule::putBack(int64_t step) {
  bool found = false;
  forEachPreset([&](Preset* preset) {
    UndoRecord* record = preset->editOf(step);
    if (record) putBack(*preset, *record);
    found |= record != nullptr;
  });
  return found;
}

}  // namespace quarlo_model
