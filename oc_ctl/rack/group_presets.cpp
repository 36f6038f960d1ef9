// The presets of a stack, as the engine has told them, and what the user does to them.
#include <algorithm>

#include "model/rack/document/list_edits.h"
#include "model/rack/document/preset_assignments.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/preset.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/mixer/kc_group_mix_channel_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_group_preset_ctlr.h"
#include "oc_ctl/rack/kc_preset_detail_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/preset_texts.h"
#include "oc_ctl/tracks/kc_group_track_ctlr.h"
#include "views/palette.h"

using namespace quarlo_model;

// What is there -------------------------------------------------------------------------------------------------------

PresetDetail* KCGroupCtlr::presetDetailAtIndex(int index) const {
  // Null stands for both a negative index and a list that hasn't come yet, and the callers test
  // for it.
  return presets_ && index >= 0 ? presets_->get<PresetDetail>(size_t(index)) : nullptr;
}

// The id stays with a preset when it moves, while its index changes, so the list is searched.
PresetDetail* KCGroupCtlr::presetDetailForId(int presetId) const {
  for (int i = 0; i < numPresets(); ++i)
    if (PresetDetail* detail = presetDetailAtIndex(i); detail && detail->presetId == presetId) return detail;
  return nullptr;
}

std::string KCGroupCtlr::nameForPreset(int index) const {
  const PresetDetail* detail = presetDetailAtIndex(index);
  return detail ? textOf(detail->name) : "Unknown";
}

// Until a list has come the stack counts as having one preset. The picker then has one item with
// an empty label, nextPreset() stays where it is, and confirmDeletePreset() refuses.
int KCGroupCtlr::numPresets() const { return presets_ ? int(presets_->size()) : 1; }
int KCGroupCtlr::numItemsForPicker(int) { return numPresets(); }

std::string KCGroupCtlr::labelForItem(int item, int column, int) {
  const PresetDetail* detail = presetDetailAtIndex(item);
  return detail ? presetLabel(*detail, column) : "";
}

// There is a colour in every case, which editPreset() relies on when it dereferences the result.
std::optional<ui::Color> KCGroupCtlr::colorForItem(int item, int) {
  const PresetDetail* detail = presetDetailAtIndex(item);
  if (!detail || !detail->color) return paletteColor("PrstClr");
  return colorOf(*detail->color);
}

int KCGroupCtlr::playCountForItem(int item, int) {
  const PresetDetail* detail = presetDetailAtIndex(item);
  return detail ? detail->playCount : 0;
}

int KCGroupCtlr::loopCountForItem(int item, int) {
  const PresetDetail* detail = presetDetailAtIndex(item);
  return detail ? detail->loopCount : 0;
}

int KCGroupCtlr::flagsForItem(int item, int) {
  const PresetDetail* detail = presetDetailAtIndex(item);
  return detail ? int(detail->loopFlags) : 0;
}

std::string KCGroupCtlr::getPasteboardDataForItemForPicker(int item, int) {
  // The data are 8 raw bytes in the machine's own byte order: the stack's id, then the item's
  // index. They can contain zeros, so the string is built with an explicit length.
  const uint32_t stackAndPreset[] = {uint32_t(groupId()), uint32_t(item)};
  return {reinterpret_cast<const char*>(stackAndPreset), sizeof stackAndPreset};
}

// What the user does --------------------------------------------------------------------------------------------------

void KCGroupCtlr::setPickerProperty(unsigned propertyId, int item, int value) {
  setDocEdited(true);
  setProperty(propertyId, Integer::newInteger(mm(), item), Integer::newInteger(mm(), value));
}

void KCGroupCtlr::pickerPlayCountChanged(int count, int item, int) {
  // The local detail is changed at once, so the picker reads the new count back without waiting
  // for the engine.
  if (PresetDetail* detail = presetDetailAtIndex(item)) detail->playCount = count;
  setPickerProperty(kGroupPresetPlayCount, item, count);
}

void KCGroupCtlr::pickerLoopCountChanged(int count, int item, int) {
  if (PresetDetail* detail = presetDetailAtIndex(item)) detail->loopCount = count;
  setPickerProperty(kGroupPresetLoopCount, item, count);
}

void KCGroupCtlr::pickerFlagsChanged(int loopMode, int item, int) {
  if (PresetDetail* detail = presetDetailAtIndex(item)) detail->loopFlags = uint32_t(loopMode);
  setPickerProperty(kGroupPresetLoopFlags, item, loopMode);
}

void KCGroupCtlr::setPresetSyncMode(int mode) {
  setDocEdited(true);
  setIntProperty(kGroupPresetSyncMode, mode);
}

void KCGroupCtlr::setPreset(int number) {
  setDocEdited(true);
  if (ui::Window* window = bodyView()->window()) window->makeFirstResponder(nullptr);  // what is typed is this preset's
  sendCommand(PresetCommand::newSetPresetCmd(mm(), eid(), modelEid(), unsigned(number)));
  // The panels move on right away. playingPreset_ stays as it is until updatePresetNumber() is
  // called.
  tellPanels(number, true);
}

void KCGroupCtlr::nextPreset() {
  // There is no wrapping round: with 3 presets and number 2 shown, 2 < 2 fails and nothing
  // happens.
  if (shownPresetNum() < numPresets() - 1) setPreset(shownPresetNum() + 1);
}

void KCGroupCtlr::prevPreset() {
  if (shownPresetNum() > 0) setPreset(shownPresetNum() - 1);
}

void KCGroupCtlr::snapshotPreset() {
  setDocEdited(true);
  sendCommand(PresetCommand::newSnapshotPresetCmd(mm(), eid(), modelEid()));
}

void KCGroupCtlr::dupPreset() {
  setDocEdited(true);
  sendCommand(PresetCommand::newDupPresetCmd(mm(), eid(), modelEid()));
}

void KCGroupCtlr::confirmDeletePreset() {
  if (numPresets() < 2) {
    confirmController()->runModalWithMessage("You cannot delete the last preset!", "Delete Preset : Error",
                                             KCConfirmationCtlr::OnlyOk);
    return;
  }
  // The number is taken once, for the question as well as the command. If another preset is shown
  // before the user answers, the deletion doesn't shift to that one.
  const int number = shownPresetNum();
  confirmController()->runModalWithMessage(
      "Delete Preset \"" + nameForPreset(number) + "\"?", "Delete Preset", KCConfirmationCtlr::OkAndCancel,
      [this, number] {
        rack_->flushUndoStack();  // what they changed there goes with it
        setDocEdited(true);
        sendCommand(PresetCommand::newDeletePresetCmd(mm(), eid(), modelEid(), unsigned(number)));
      });
}

void KCGroupCtlr::movePresetFromOffset(int from, int to) {
  setDocEdited(true);
  if (from < 0 || to < 0 || from > numPresets() || to > numPresets())
    return warn("KCGroupCtlr: illegal move preset: %d to: %d\n", from, to);
  // Just the command goes out here; the order in presets_ changes in presetMoved().
  sendCommand(ModelEditCommand::newMovePresetCmd(mm(), eid(), modelEid(), from, to, 0));
}

void KCGroupCtlr::editPreset(int index) {
  const PresetDetail* detail = presetDetailAtIndex(index);
  if (!detail) return error("KCGroupCtlr editPreset at: %d no preset detail!\n", index);
  // The dialog works on a copy, and its changes come back through the update callback.
  PresetEdit edit{*detail, textOf(detail->name), *colorForItem(index, 0)};
  edit.presetNum = index;
  const auto self = shared_from_this();  // a stack can go while its dialog is open
  // While this is set, putPreset() hands new details of this preset to the dialog, which is how a
  // learned MIDI assignment gets there. The -1 set afterwards matches no preset, because
  // putPreset() turns negative numbers away.
  editedPreset_ = index;
  presetDetailCtlr()->editPresetDetail(
      edit, {.update = [this, index](const PresetEdit& edited) { updatePresetDetail(edited, index); },
             .learnMidiAssign = [this, index](bool learns) { learnMidiAssign(learns ? index : -1); },
             .listen = [this] { mainCtlr()->handleDomainEvents(); }});
  editedPreset_ = -1;
}

void KCGroupCtlr::editPresetWithId(int presetId) {
  // A detail that was found proves that presets_ isn't null.
  if (const PresetDetail* detail = presetDetailForId(presetId)) editPreset(presets_->indexOf(detail));
}

// The preset that the dialog was opened for: another one may be the current by now.
void KCGroupCtlr::updatePresetDetail(const PresetEdit& edit, int number) {
  PresetDetail* known = presetDetailAtIndex(number);
  if (!known) return;
  setDocEdited(true);
  // The known detail isn't touched. putPreset() can then still compare its old length with the new
  // one when the change comes back.
  auto* detail = cloneOf(known);
  // Only the PresetSettings part is overwritten, and what else the clone holds is kept. Name and
  // colour are set separately because the model stores them as objects of its own.
  static_cast<PresetSettings&>(*detail) = edit;
  detail->name = String::newFromCString(mm(), edit.name);
  detail->color = newColor(mm(), edit.color);
  setProperty(kGroupPresetDetail, Integer::newInteger(mm(), number), detail);
}

void KCGroupCtlr::learnMidiAssign(int number) {
  setDocEdited(true);
  // editPreset() passes -1 when learning ends, which becomes the largest unsigned value here.
  sendCommand(PropertyCommand::newLearnCmd(mm(), kMidiLearnForPreset, eid(), modelEid(), unsigned(number), 0));
}

// What the engine tells -----------------------------------------------------------------------------------------------

void KCGroupCtlr::tellPanels(int preset, bool select) {
  // Without select the panels refresh the preset's data, and shownPreset_ stays where it is.
  if (select) shownPreset_ = preset;
  groupPresetCtlr_->presetDetailUpdatedForGroup(preset, select);
  if (const auto strip = mixChannelCtlr_.lock()) strip->presetDetailUpdatedForGroup(preset, select);
}

void KCGroupCtlr::setPresetList(ArrayList* list) {
  if (!list) return;
  // The stack keeps a clone, since the picker callbacks write into its details.
  presets_ = cloneOf(list);
  // A new list starts at its first preset. The list has to be in place before this, as the panels
  // are told at once.
  updatePresetNumber(0);
  if (const auto track = trackCtlr_.lock()) track->presetListUpdated();
}

void KCGroupCtlr::updatePresetNumber(int playing) {
  // Both numbers meet here: tellPanels() sets the shown preset to the one that plays.
  playingPreset_ = playing;
  tellPanels(playing, true);
  if (const auto track = trackCtlr_.lock()) track->recordPresetBlock();
}

void KCGroupCtlr::putPreset(PresetDetail* detail, int number, bool select) {
  if (!detail || number < 0) return;
  if (!presets_) presets_ = ArrayList::newArray(mm());
  // The comparison has to come before the new detail replaces the old. A change from 16 to 32
  // beats marks the clip as stale; a preset that is new at this number has no old length and
  // doesn't.
  if (const PresetDetail* old = presetDetailAtIndex(number); old && old->lengthInBeats != detail->lengthInBeats)
    setProperty(kGroupClipStale, nullptr, nullptr);  // what was recorded of the stack has another length
  presets_->set(size_t(number), detail);
  if (number == editedPreset_) presetDetailCtlr()->midiAssignLearned(*detail);
  // A replaced or added detail brings its own assignment, so the numbering is applied again before
  // the panels are told.
  autoRenumberPresetControllerAssignments();
  tellPanels(number, select);
  if (const auto track = trackCtlr_.lock()) track->presetDetailUpdatedForGroup(detail->presetId, textOf(detail->name));
}

void KCGroupCtlr::presetSnapped(const Event& event) {
  const auto* message = dynamic_cast<const PresetMessage*>(&event);
  if (!message) return;
  const int number = int(message->presetNum);
  // The detail comes from the message if it has one, else from the preset already at that number,
  // else it is made new with the message's id. The first two are cloned, so that setting the name
  // below changes neither source.
  auto* source = dynamic_cast<PresetDetail*>(message->getPresetDetail());
  if (!source) source = presetDetailAtIndex(number);
  PresetDetail* detail = source ? cloneOf(source) : PresetDetail::newDetail(mm(), nullptr, message->presetId);
  if (message->presetName) detail->name = cloneOf(message->presetName);
  putPreset(detail, number, true);
}

void KCGroupCtlr::presetDeleted(int number, int newCurrent) {
  if (const PresetDetail* detail = presetDetailAtIndex(number)) {
    // The track finds its clips by the preset's id, so it is told before the detail leaves the
    // list.
    if (const auto track = trackCtlr_.lock()) track->deletePresetClipsForPresetID(detail->presetId);
    presets_->removeItemAt(size_t(number));
  }
  // The engine's new current preset is taken over even if the deleted one wasn't known here.
  updatePresetNumber(newCurrent);
  // The presets behind the gap have moved up by one, so their automatic assignments are given out
  // again.
  autoRenumberPresetControllerAssignments();
}

void KCGroupCtlr::presetMoved(int from, int to) {
  // If the move can't be made, the panels and the numbering are left alone.
  if (!presets_ || !moveWithin(*presets_, from, to)) return;
  tellPanels(playingPreset_, true);  // the same preset plays on; the engine tells its new number
  autoRenumberPresetControllerAssignments();
}

// The stack numbers its own presets in the same way.
void KCGroupCtlr::autoRenumberPresetControllerAssignments() {
  if (!presets_) return;
  // The binding goes by position, so these names must keep the order of the fields in autoAssign_.
  const auto& [on, type, number, channel] = autoAssign_;
  PresetNumbering{unsigned(on), unsigned(type), unsigned(number), unsigned(channel)}.apply(*presets_);
  // The preset panel shows data from the list just renumbered, so it has to load it again.
  groupPresetCtlr_->reloadData();
}
