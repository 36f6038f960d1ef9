/*
 * Reads and writes a stack's properties by numeric id, with values passed as objects. A read wraps
 * the field in a new object or asks the module or preset that holds it. A write has two ways out
 * of its switch: break leads to the shared notification at the end, while return skips it, because
 * the case has notified already, leaves that to the method it calls, or sends none from here. Ids
 * without a case go on to ModuleStack. Writes that come as plain integers have their own entry,
 * which handles the choice of the next and the current preset.
 */
#include "model/rack/document/group.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/domain.h"

namespace quarlo_model {

namespace {
Color* grey(MemoryManager* mm) { return Color::newColor(mm, 0.5f, 0.5f, 0.5f); }  // a bypassed stack
}  // namespace

Object* Group::getProperty(unsigned id, int index, Object* arg) {
  const auto integer = [this](int value) { return Integer::newInteger(mm(), value); };
  const auto eidOf = [this](const StandardModule* module) {
    // A missing module gives a null reference, so the two module ids log an error and still answer
    // null.
    return module ? quarlo_base::EntityRef::newEntityRef(mm(), module->getEntityId()) : nullptr;
  };
  switch (id) {
    case kGroupPresetDetailList:
      return presetDetails_->clone();
    case kGroupInModuleEid:
      if (!groupIn_) error("Group, getProperty: groupInModuleEid, no groupInModule!\n");
      return eidOf(groupIn_);
    case kGroupOutModuleEid:
      if (!groupOut_) error("Group, getProperty: groupOutModuleEid, no groupOutModule!\n");
      return eidOf(groupOut_);
    case kGroupCurrPreset:
      return integer(int(currPresetNum_));
    case kGroupIsFirst:
      return integer(getIndexInSession() == 0);
    case kGroupPresetClips:
      return getAllPresetClips();
    case kGroupBypass:
      return integer(bypass_);
    case kGroupResetOnPresetChange:
      return integer(getResetOnPresetChange());
    case kGroupAudioRecEnable:
      return integer(audioRecEnable_);
    case kGroupMidiRecEnable:
      return integer(midiRecEnable_);
    case kGroupPresetSyncMode:
      return integer(presetSyncMode_);
    case kGroupPlaylistTotal:
      return integer(playlistTotal_);
    case kGroupAuWindowWidth:
      return integer(auWindowWidth_);
    case kGroupAuWindowHeight:
      return integer(auWindowHeight_);
    case kGroupPresetAssignType:
      return integer(int(numbering_.type));
    case kGroupPresetAssignBase:
      return integer(int(numbering_.base));
    case kGroupPresetAssignChannel:
      return integer(int(numbering_.channel));
    case kGroupPresetAutoAssign:
      return integer(int(numbering_.on));
    case kGroupClipState: {
      const PresetDetail* detail = getPresetDetail(currPresetNum_);
      // The current preset number may have no detail behind it; the state then reads as 0.
      return integer(detail ? detail->clipState : 0);
    }
    case kGroupPlaylistExitLoop:
      return integer(playlist_.exitLoop);
    case kGroupArrangeMode:
      return integer(arrangeMode_);
    case kGroupGrooveAmount:
      return quarlo_base::Float::newFloat(mm(), grooveAmount_);
    case kPropColor:
      // Bypass covers the colour without touching the stored one, so the stack's own colour is
      // back as soon as bypass ends.
      return bypass_ ? grey(mm()) : ModuleStack::getProperty(id, index, arg);
    case kGroupSoloState:
      return integer(groupOut_ ? groupOut_->getIntParamById(GroupOut::kSolo) : 0);
    default:
      return ModuleStack::getProperty(id, index, arg);
  }
}

void Group::setProperty(unsigned id, int index, Object* value, Object* arg) {
  // Converted once for all integer cases. Cases that take an object, such as the preset detail or
  // the groove amount, read value itself.
  const int n = integerOr(value, 0);
  const auto presetOfArg = [&]() -> PresetDetail* {  // null with an error: there is none
    PresetDetail* detail = arg ? getPresetDetail(size_t(integerOr(arg, 0))) : nullptr;
    if (!detail) error("Group.setProperty: %u, invalid preset num: %d\n", id, integerOr(arg, 0));
    return detail;
  };
  switch (id) {
    case kGroupPresetDetail: {
      auto* detail = PresetDetail::cast(value);
      // A copy is stored, so the preset list doesn't share the sender's object. A wrong type or a
      // refused detail ends here without a notification.
      if (!detail || !setPresetDetail(cloneOf(detail), integerOr(arg, 0))) return;
      break;
    }
    case kGroupType:
      type_ = unsigned(n);
      break;
    case kGroupBypass:
      bypass_ = n;
      notifyProperty(id, value, arg);
      // Notes are ended and outputs zeroed while entering bypass; the reset that follows runs in
      // both directions.
      if (bypass_) fallSilent();
      resetAll();
      // The colour seen from outside changes with bypass: grey when it begins, a copy of the
      // stack's own when it ends. A stack without a colour of its own sends nothing at the end.
      if (bypass_ || color) notifyProperty(kPropColor, bypass_ ? grey(mm()) : color->clone());
      return;
    case kGroupResetOnPresetChange:
      resetOnPresetChange_ = n;
      break;
    case kGroupAudioRecEnable:
    case kGroupMidiRecEnable:
      // Returns, since setRecEnable sends the notification itself and may answer 0 instead of the
      // value asked for.
      return setRecEnable(id, n, value);
    case kGroupPresetSyncMode:
      presetSyncMode_ = n;
      break;
    case kGroupPresetPlayCount:
      // An invalid preset number changes nothing but still leads to a new total. The same holds
      // for the loop flags and the loop count.
      if (PresetDetail* detail = presetOfArg()) detail->playCount = n;
      return playlistCalcTotal();
    case kGroupPresetLoopFlags:
      if (PresetDetail* detail = presetOfArg()) detail->loopFlags = unsigned(n);
      return playlistCalcTotal();
    case kGroupPresetLoopCount:
      if (PresetDetail* detail = presetOfArg()) detail->loopCount = n;
      return playlistCalcTotal();
    case kGroupAuWindowWidth:
      auWindowWidth_ = n;
      return;
    case kGroupAuWindowHeight:
      auWindowHeight_ = n;
      return;
    case kGroupPresetAssignType:
      numbering_.type = unsigned(n);
      // Each of the four numbering fields is applied to the whole preset list at once, so the
      // order in which they are set leaves the same final fields in force.
      return numbering_.apply(*presetDetails_);
    case kGroupPresetAssignBase:
      numbering_.base = unsigned(n);
      return numbering_.apply(*presetDetails_);
    case kGroupPresetAssignChannel:
      numbering_.channel = unsigned(n);
      return numbering_.apply(*presetDetails_);
    case kGroupPresetAutoAssign:
      numbering_.on = unsigned(n);
      return numbering_.apply(*presetDetails_);
    case kGroupChanged:
      changed_ = true;
      return;
    case kGroupClipStale:
      return setCurrPresetClipStale();
    case kGroupPlaylistExitLoop:
      return setPlaylistExitLoop(n);
    case kGroupEnableTrack:
      // An on/off view of the arrange mode: any value but 0 gives kArrangement, 0 gives kLive, so
      // playlist mode is left either way. Listeners hear of it under the id of the arrange mode.
      setArrangeMode(n ? kArrangement : kLive);
      return notifyProperty(kGroupArrangeMode, value, arg);
    case kGroupArrangeMode:
      setArrangeMode(n);
      break;
    case kGroupGrooveAmount:
      // The amount is a fraction that n would lose, so it is read from the Float; another type
      // leaves the groove as it is.
      if (auto* amount = quarlo_base::Float::cast(value)) setGrooveAmount(amount->getFloatValue());
      return;
    default:
      return ModuleStack::setProperty(id, index, value, arg);
  }
  notifyProperty(id, value, arg);
}

void Group::setIntProperty(unsigned id, int value) {
  switch (id) {
    case kGroupNextPreset:
      return setNextPresetNum(unsigned(value));
    case kGroupCurrPreset:
      changePresetNow(unsigned(value));
      // Reports the number that changePresetNow left in currPresetNum_, not the one asked for, so
      // that listeners follow the real state.
      return notifyProperty(id, Integer::newInteger(mm(), int(currPresetNum_)));
    default:
      return ModuleStack::setIntProperty(id, value);
  }
}

}  // namespace quarlo_model
