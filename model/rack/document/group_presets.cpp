// The presets of a stack: switching, editing, and what chooses them from outside.
#include "model/rack/document/group.h"
#include "model/rack/document/list_edits.h"
#include "model/rack/document/session.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

using quarlo_event::PropertyCommand;

// An id is given once, from nextPresetId_, and stays with its preset, while the number follows the
// position in the list. Code that must find a preset again after a move or a deletion therefore
// needs the id.
PresetDetail* Group::getPresetDetailForPresetId(int presetId) const {
  for (size_t n = 0; n < presetDetails_->size(); ++n)
    if (getPresetDetail(n)->presetId == presetId) return getPresetDetail(n);
  return nullptr;
}

// For an unknown id the result is 0, which is also the number of the first preset. To test whether
// an id exists, use getPresetDetailForPresetId().
int Group::getPresetNumForPresetId(int presetId) const {
  if (const PresetDetail* detail = getPresetDetailForPresetId(presetId)) return detail->presetNum;
  error("Group.getPresetNumForPresetId, preset not found for id: %d\n", presetId);
  return 0;
}

// The result is never null: a missing preset or name gives a new empty string.
String* Group::getCurrPresetName() const {
  const PresetDetail* detail = getPresetDetail(currPresetNum_);
  return detail && detail->name ? detail->name.get() : String::newFromCString(mm(), "");
}

// Switching -----------------------------------------------------------------------------------------------------------

void Group::setPreset(unsigned n) {
  const PresetDetail* detail = getPresetDetail(n);
  if (!detail) return error("Group.setPreset: %u invalid preset num!\n", n);
  timing_.presetBegan();
  currPresetNum_ = n;
  // This takes two passes because connections may join modules: each module is on the new preset
  // before the first one updates its connections.
  forEachModule([n](StandardModule* module) { module->setCurrPreset(n); });
  forEachModule([](StandardModule* module) { module->updateConnections(); });
  if (getResetOnPresetChange()) resetAll();
  notifyProperty(kGroupClipState, Integer::newInteger(mm(), detail->clipState));
}

void Group::setNextPresetNum(unsigned n) {
  if (!getPresetDetail(n)) return error("Group.setPreset: %u invalid preset num!\n", n);
  // The wish is noted before the sync mode is looked at, because in the waiting case this number
  // is all that is left for later.
  nextPresetNum_ = n;
  if (isTransportRunning() && presetSyncMode_ != kSyncAtOnce) return;  // render() does it
  // At rest, what the timeline silences stays silent: the song may begin with a rest.
  isTransportRunning() ? changePresetAt(0) : changePresetNow(n);
  // The waiting case has returned above, so the current preset is not announced before it has
  // changed.
  notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(currPresetNum_)));
}

// With an output module the request travels as a change of its kNextPreset parameter; otherwise it
// takes effect directly through setNextPresetNum().
void Group::queueNextPresetNum(unsigned n) {
  if (groupOut_) return groupOut_->setIntParamById(GroupOut::kNextPreset, int(n));
  setNextPresetNum(n);
}

void Group::queueSetPreset(unsigned n, unsigned controlFrame) {
  if (!getPresetDetail(n)) return error("Group.setPreset: %u invalid preset num!\n", n);
  // changePresetAt() is not given a preset number, so nextPresetNum_ has to be set first.
  nextPresetNum_ = n;
  changePresetAt(controlFrame);
}

// Editing -------------------------------------------------------------------------------------------------------------

PresetDetail* Group::appendCopyOfCurrentPreset() {
  // There is no check for null: currPresetNum_ must point to an existing preset, which the editing
  // methods below keep true by never deleting the last one.
  const PresetDetail* source = getPresetDetail(currPresetNum_);
  const quarlo_base::PoolText name = autonumberPresetName(*presetDetails_, source->name ? source->name->view() : "");
  PresetDetail* copy = PresetDetail::newDetail(mm(), String::newFromCString(mm(), name), nextPresetId_++);
  // The key assignment is not copied along with these fields, since a key chooses one preset.
  copy->rating = source->rating;
  copy->playCount = source->playCount;
  copy->lengthInBeats = source->lengthInBeats;
  if (source->color) copy->color = cloneOf(source->color);
  if (source->notes) copy->notes = cloneOf(source->notes);
  // The size before the add is the index of the new entry: with presets 0 to 3 the copy becomes 4.
  copy->presetNum = int(presetDetails_->size());
  presetDetails_->add(copy);
  return copy;
}

// Each edit of the list ends here. The numbers in the details must match their positions again
// before anything reads them; movePreset() relies on that right after this call.
void Group::presetListChanged() {
  playlist_.listChanged(*presetDetails_);
  renumberPresets();
  numbering_.apply(*presetDetails_);
  playlistCalcTotal();
}

// The copy is added at the end and the current preset stays current, unlike in dupPreset().
void Group::snapshotPreset() {
  PresetDetail* copy = appendCopyOfCurrentPreset();
  forEachModule([copy](StandardModule* module) { module->snapshotPreset(unsigned(copy->presetNum)); });
  presetListChanged();
  notifyProperty(kGroupPresetDetail, copy->clone(), Integer::newInteger(mm(), copy->presetNum));
}

void Group::dupPreset() {
  const unsigned n = unsigned(appendCopyOfCurrentPreset()->presetNum);
  forEachModule([n](StandardModule* module) { module->dupPreset(n); });
  // Both numbers move to the copy, so a preset change that was still waiting is dropped.
  currPresetNum_ = nextPresetNum_ = n;
  presetListChanged();
}

void Group::dupPresetAndNotify() {
  dupPreset();
  Integer* number = Integer::newInteger(mm(), int(currPresetNum_));
  // The new preset is announced before its number is named as the current one, so that a listener
  // already knows it.
  notifyProperty(kGroupPresetDuplicated, getPresetDetail(currPresetNum_)->clone(), number);
  notifyProperty(kGroupCurrPreset, number);
  notifyProperty(kGroupClipState, Integer::newInteger(mm(), getPresetDetail(currPresetNum_)->clipState));
  setSessionChanged();
}

bool Group::deletePreset(unsigned n) {
  const Ref<PresetDetail> detail = getPresetDetail(n);
  if (!detail) {
    error("Group.setPreset: %u invalid preset num!\n", n);
    return false;
  }
  if (getNumPresets() == 1) {
    error("Group.deleteCurrPreset, can't delete last preset\n");
    return false;
  }
  // This must be worked out before setPreset(), which changes currPresetNum_ and would make a
  // stack with nothing waiting look as if something were.
  const bool anotherWaits = nextPresetNum_ != currPresetNum_ && nextPresetNum_ != n;
  // The stack leaves the preset while it still exists. It goes to the following one, or to the one
  // before if the last is deleted: of 0 to 3, deleting 3 leads to 2.
  if (n == currPresetNum_) setPreset(n + 1 < getNumPresets() ? n + 1 : n - 1);
  subscribeToKey(detail->keyAssn, false);
  presetDetails_->removeItemAt(n);
  forEachModule([n](StandardModule* module) { module->deletePreset(n); });
  // Presets behind the deleted one move down by one. If 2 of 0 to 3 was current, setPreset() went
  // to 3, which is now called 2.
  if (currPresetNum_ > n) --currPresetNum_;
  // The comparison counts as 1 or 0: with 5 waiting, deleting 2 leaves 4 waiting, while deleting 7
  // leaves 5.
  nextPresetNum_ = anotherWaits ? nextPresetNum_ - (nextPresetNum_ > n) : currPresetNum_;
  forEachModule([this](StandardModule* module) {
    module->rawSetCurrPresetNum(currPresetNum_);
    // The current number can be the same as before with another preset behind it, so the
    // parameters are marked as changed whatever the number is.
    module->setAllParamsChanged();
  });
  presetListChanged();
  return true;
}

bool Group::movePreset(int from, int to) {
  // The two presets are held themselves, not their numbers, so that their new places can be read
  // from them after the renumbering.
  const Ref<PresetDetail> current = getPresetDetail(currPresetNum_), next = getPresetDetail(nextPresetNum_);
  if (!moveWithin(*presetDetails_, from, to)) {
    error("Group.movePreset, oldOffset: %d newOffset: %d\n", from, to);
    return false;
  }
  forEachModule([=](StandardModule* module) { module->movePreset(unsigned(from), unsigned(to)); });
  presetListChanged();
  nextPresetNum_ = unsigned(next->presetNum);
  // A move that does not touch the current preset's place needs no word to the modules or
  // listeners. If 1 is current and 0 moves to the end, 1 becomes 0 and the lines below run.
  if (currPresetNum_ == unsigned(current->presetNum)) return true;
  currPresetNum_ = unsigned(current->presetNum);  // the same preset plays on, at its new place
  forEachModule([this](StandardModule* module) { module->rawSetCurrPresetNum(currPresetNum_); });
  notifyProperty(kGroupCurrPreset, Integer::newInteger(mm(), int(currPresetNum_)));
  return true;
}

// A number equal to the size is accepted and stands for a new preset at the end; there is no old
// detail then.
bool Group::setPresetDetail(PresetDetail* detail, int n) {
  if (n < 0 || n > int(presetDetails_->size())) {
    error("Group.setPresetDetail, illegal presetNum: %d\n", n);
    return false;
  }
  PresetDetail* old = getPresetDetail(size_t(n));
  if (old) detail->takeClipsFrom(old);
  // The subscriptions are touched when the key differs from the old one, and 0 means no key. An
  // edit of the name alone leaves them as they are.
  if (const int oldKey = old ? old->keyAssn : 0; detail->keyAssn != oldKey) {
    // A key chooses one preset: whoever has it loses it.
    for (size_t i = 0; detail->keyAssn && i < presetDetails_->size(); ++i) {
      PresetDetail* other = getPresetDetail(i);
      // The detail being replaced is passed over, as it is about to leave the list anyway.
      if (other == old || other->keyAssn != detail->keyAssn) continue;
      other->keyAssn = 0;
      notifyProperty(kGroupPresetDetail, other->clone(), Integer::newInteger(mm(), int(i)));
    }
    // Either key may be 0 here, since subscribeToKey() ignores that value.
    subscribeToKey(oldKey, false);
    subscribeToKey(detail->keyAssn, true);
  }
  presetDetails_->set(size_t(n), detail);
  // After an append the modules need as many presets as the list has entries.
  forEachModule([this](StandardModule* module) { module->setMinNumPresets(getNumPresets()); });
  presetListChanged();
  return true;
}

// Choosing ------------------------------------------------------------------------------------------------------------

void Group::handleMidiEvent(MidiEvent* event) {
  constexpr int kLeaveLoopProgram = 127;
  // Releasing a note must neither be learned nor choose a preset a second time.
  if (event->isNoteOffEquivalent()) return;
  // Learning comes before choosing. An event that is learned ends the learning and does not switch
  // the preset; one that is not learned goes on below like any other.
  if (const auto* learn = dynamic_cast<PropertyCommand*>(midiLearnCmd_.get())) {
    PresetDetail* detail = getPresetDetail(learn->propertyId);
    if (!detail) error("Group.handleMidiLearn, invalid preset num: %u\n", learn->propertyId);
    if (detail && learnMidiAssign(*detail, *event)) {
      midiLearnCmd_ = nullptr;
      return notifyProperty(kGroupPresetDetail, detail->clone(), Integer::newInteger(mm(), detail->presetNum));
    }
  }
  const unsigned type = event->getEventType();
  // This program number is taken before the presets are searched, so it cannot choose one.
  if (type == kProgramChange && event->getProgNum() == kLeaveLoopProgram) return setPlaylistExitLoop(true);
  if (type != kProgramChange && type != kNoteOn && type != kControlChange) return;
  if (const PresetDetail* detail = presetForMidiEvent(*presetDetails_, *event))
    queueNextPresetNum(unsigned(detail->presetNum));
}

void Group::handleKeyEvent(int keyCode) {
  if (const PresetDetail* detail = presetForKey(*presetDetails_, keyCode))
    queueNextPresetNum(unsigned(detail->presetNum));
}

// Without a domain nothing is subscribed. Both calls must name the same sender, event and key, or
// the subscription would not be found again.
void Group::subscribeToKey(int keyCode, bool subscribe) {
  Domain* domain = getDomain();
  if (!keyCode || !domain) return;
  if (subscribe) {
    domain->subscribeToEvent(getEntityId(), domain->getEntityId(), kKeyPressed, 0, keyCode);
  } else {
    domain->unSubscribeToEvent(getEntityId(), domain->getEntityId(), kKeyPressed, 0, keyCode);
  }
}

// The arrangement -----------------------------------------------------------------------------------------------------

bool Group::getArrangementEnabled() const {
  // The stack's own mode is not enough: the session must have its arrangement switched on, and
  // there must be an output module.
  return groupOut_ && session_ && session_->getArrangementEnabled() && arrangeMode_ == kArrangement;
}

void Group::setTimelineMute(bool mute) {
  forEachModule([mute](StandardModule* module) { module->setTimelineMute(mute); });
}

// In an arrangement the modules are silent until the timeline opens a block.
void Group::setArrangeMode(int mode) {
  // The mode is stored first because getArrangementEnabled() reads it. With the session's
  // arrangement off, even kArrangement leaves the modules audible.
  arrangeMode_ = mode;
  setTimelineMute(getArrangementEnabled());
  pending_.cue = {};
  presetTimeline_->reset();  // so that the next pass hears what is open
}

// This lifts the mute when the arrangement is left but does not set it; setArrangeMode() does
// that. The change is announced under the input module's id, not the stack's.
void Group::arrangeModeChanged(int mode) {
  if (mode != kArrangement) setTimelineMute(false);
  Domain* domain = getDomain();
  if (domain && groupIn_)
    domain->notifyPropertyChanged(groupIn_->getEntityId(), kGroupArrangeMode, nullptr, Integer::newInteger(mm(), mode));
}

void Group::setPlaylistExitLoop(bool exit) {
  playlist_.exitLoop = exit;
  notifyProperty(kGroupPlaylistExitLoop, Integer::newInteger(mm(), exit));
}

// The total is kept as well as sent, because olh_addAllPropertiesForUi() passes it to interfaces
// that join later.
void Group::playlistCalcTotal() {
  playlistTotal_ = Playlist::calcTotal(*presetDetails_);
  notifyProperty(kGroupPlaylistTotal, Integer::newInteger(mm(), playlistTotal_));
}

}  // namespace quarlo_model
