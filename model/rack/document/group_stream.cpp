// Stacks in files, and their copies.
#include <algorithm>

#include "model/rack/document/group.h"
#include "model/rack/document/list_edits.h"
#include "model/rack/stack_io/group_out.h"

namespace quarlo_model {

static constexpr int32_t kLargestPresetId = 1 << 30;  // a damaged file may hold one that leaves no room to count on

// The calls pass no names, so only their order ties a value in the stream to its member. Swapping
// two of them, or putting one in between, would shift what files already written hold.
void Group::fields(Fields& f) {
  ModuleStack::fields(f);
  f.segment();
  f.ref(modules_);
  f.u32(currPresetNum_);
  f.ref(presetDetails_);
  f.requiredSoFar();
  f.u32(type_, kStandardStack);
  f.s32(nextPresetId_, 1);
  f.ref(presetTimeline_);
  // The marker has a place in the stream but no member: 1 is handed over, and what a file holds
  // there is dropped with the local.
  int32_t formatMarker = 1;
  f.s32(formatMarker);
  f.s32(bypass_);
  f.s32(reservedInt_);
  f.s32(resetOnPresetChange_, 0);
  f.s32(audioRecEnable_);
  f.s32(midiRecEnable_);
  f.s32(presetSyncMode_);
  f.s32(arrangeMode_);
  f.s32(auWindowWidth_);
  f.s32(auWindowHeight_);
  f.f32(grooveAmount_);
  f.u32(numbering_.type);
  f.u32(numbering_.base);
  f.u32(numbering_.channel);
  f.u32(numbering_.on);
  f.own(midiLearnCmd_);
  f.own(waitingClip_);
  f.own(auParamMap_);
  f.own(remoteInfos_);
  f.own(grooveMapper_);
}

void Group::subObjects(Fields& f) {
  ModuleStack::subObjects(f);
  f.ref(modules_);
  f.ref(presetDetails_);
  f.ref(presetTimeline_);
}

// Repairs what was read, in an order that counts: modules and presets are sifted first, then
// numbered, and only then are the current preset and the timeline checked against them.
void Group::wasRead() {
  keepOnly<StandardModule>(modules_, [this](StandardModule& module) {
    if (module.getGroup()) return false;  // a damaged file lists it twice, or for two stacks
    module.setGroup(this);
    return true;
  });
  findGroupHeadAndMix();
  keepOnly<PresetDetail>(presetDetails_);
  nextPresetId_ = std::min(nextPresetId_, kLargestPresetId);
  // With at least one preset, getNumPresets() - 1 below has a valid last place to give.
  if (presetDetails_->isEmpty()) presetDetails_->add(newFirstPreset());
  renumberPresets();
  // A number past the end falls back to the last preset: 9 with four presets becomes 3. Nothing is
  // waiting to be switched to after reading, so both numbers agree.
  currPresetNum_ = nextPresetNum_ = std::min(currPresetNum_, getNumPresets() - 1);
  setPresetTimeline(presetTimeline_ ? presetTimeline_.get() : newPresetTimeline());
  presetTimeline_->compressLayerNumbers();
  presetTimeline_->deleteClipsForMissingPresets(presetDetails_);
  playlistCalcTotal();
}

// Numbers follow the places. Ids stay, are given where one is missing, and are never given twice.
void Group::renumberPresets() {
  // The counter must pass the ids in use before the first new one is given. With ids 5, -1, 2 and
  // the counter at 1, it rises to 6 here; the second preset then gets 6 and the counter ends at 7.
  for (size_t n = 0; n < presetDetails_->size(); ++n) {
    getPresetDetail(n)->presetNum = int(n);
    nextPresetId_ = std::max(nextPresetId_, std::min(getPresetDetail(n)->presetId, kLargestPresetId) + 1);
  }
  for (size_t n = 0; n < presetDetails_->size(); ++n)
    if (int32_t& id = getPresetDetail(n)->presetId; id < 0) id = nextPresetId_++;
}

Object* Group::clone() {
  Group* copy = newGroup(mm(), cloneOf(name));
  forEachModule([&](StandardModule* module) { copy->addModule(cloneOf(module)); });
  copy->nextPresetNum_ = quarlo_base::currentValue(nextPresetNum_);  // the stack may be playing
  copy->currPresetNum_ = quarlo_base::currentValue(currPresetNum_);
  copy->type_ = type_;
  copy->presetDetails_ = cloneOf(presetDetails_);
  // The id counter is not taken over from the source; this sets it above the highest id in the
  // cloned list.
  copy->renumberPresets();
  copy->setPresetTimeline(cloneOf(presetTimeline_));
  if (comment) copy->comment = cloneOf(comment);
  copy->playlistCalcTotal();
  return copy;
}

// Takes over the contents without replacing the modules: each module of the source goes to the
// first one here with the same reference string, and is passed over where there is none.
void Group::copyFrom(Object* object) {
  const auto* source = as<const Group>(object);
  source->forEachModule([this](StandardModule* theirs) {
    for (size_t i = 0; i < modules_->size(); ++i) {
      if (!getModule(i)->getRefString()->equals(theirs->getRefString())) continue;
      getModule(i)->copyFrom(theirs);
      getModule(i)->setAllParamsChanged();
      break;
    }
  });
  // The key assignments belong to the old presets, so they are unsubscribed before the list is
  // replaced, and the new ones are subscribed once it is there.
  for (size_t n = 0; n < presetDetails_->size(); ++n) subscribeToKey(getPresetDetail(n)->keyAssn, false);
  currPresetNum_ = nextPresetNum_ = source->currPresetNum_;
  resetOnPresetChange_ = source->resetOnPresetChange_;
  presetSyncMode_ = source->presetSyncMode_;
  arrangeMode_ = source->arrangeMode_;
  presetDetails_ = cloneOf(source->presetDetails_);
  numbering_ = source->numbering_;
  renumberPresets();
  for (size_t n = 0; n < presetDetails_->size(); ++n) subscribeToKey(getPresetDetail(n)->keyAssn, true);
  // The receivers get a list of their own, so later edits here don't change theirs.
  notifyProperty(kGroupPresetDetailList, presetDetails_->clone());
  // With a new list the windows start from its first preset.
  notifyProperty(kGroupCurrPreset, quarlo_base::Integer::newInteger(mm(), int(currPresetNum_)));
  playlistCalcTotal();
}

}  // namespace quarlo_model
