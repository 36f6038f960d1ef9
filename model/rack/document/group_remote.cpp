/*
 * Keeps, for each remote surface, its own place in the stack, so that several surfaces can stand
 * on different modules at once. The record of a surface is made when first asked for and found
 * again by the surface's entity id. Absolute selection and single steps both work out an index and
 * pass it to one method, which checks it, stores it and refreshes the surface's display. Undo and
 * redo from a surface go out as domain messages.
 */
#include <algorithm>
#include <cmath>

#include "model/rack/document/group.h"
#include "model/rack/document/group_remote_info.h"
#include "model/rack/module/remote_surface.h"
#include "model/runtime/events/remote_events.h"

namespace quarlo_model {

// Never answers null for lack of a record: a surface not seen before gets one with its page
// layout, at module 0 and out of focus.
GroupRemoteInfo* Group::getGroupRemoteInfo(RemoteSurface* manager) {
  const unsigned id = manager->getEntityId().id;
  if (auto* info = remoteInfos_ ? remoteInfos_->get<GroupRemoteInfo>(id) : nullptr) return info;
  GroupRemoteInfo* info = GroupRemoteInfo::make(mm());
  info->remoteManagerEid = manager->getEntityId();
  info->pageSize = manager->getPageSize();
  info->pageType = manager->getPageType();
  debug("StandardGroup.createGroupRemoteInfo: %p pageSize: %u\n", static_cast<void*>(info), info->pageSize);
  setGroupRemoteInfo(manager, info);
  return info;
}

void Group::setGroupRemoteInfo(RemoteSurface* manager, GroupRemoteInfo* info) {
  if (!remoteInfos_) remoteInfos_ = ArrayList::newArray(mm());
  remoteInfos_->set(manager->getEntityId().id, info);
}

void Group::setRemoteManagerFocused(RemoteSurface* manager, bool focused) {
  getGroupRemoteInfo(manager)->active = focused;
}

StandardModule* Group::currModuleForRemote(RemoteSurface* manager) {
  return getModule(getGroupRemoteInfo(manager)->currModuleIndex);
}

// Answers the module moved to, or null if the index is out of range or already current; then the
// display isn't refreshed either.
StandardModule* Group::moveRemoteTo(RemoteSurface* manager, int moduleIndex) {
  GroupRemoteInfo* info = getGroupRemoteInfo(manager);
  if (moduleIndex < 0 || unsigned(moduleIndex) >= getNumModules() || info->currModuleIndex == unsigned(moduleIndex))
    return nullptr;
  info->currModuleIndex = unsigned(moduleIndex);
  manager->updateHud();
  return getModule(info->currModuleIndex);
}

StandardModule* Group::selectModuleForRemote(RemoteSurface* manager, float position, bool scaled) {
  // Scaled positions run from 0 to 1 over the modules: with 5 of them, 0.6 gives round(4 * 0.6) =
  // 2. Otherwise position is the index itself. The count becomes int before 1 is taken off, so an
  // empty stack doesn't wrap around.
  const float index = scaled ? std::round(float(int(getNumModules()) - 1) * position) : position;
  return moveRemoteTo(manager, quarlo_primitive::clampToInt(index));
}

// Past modules with nothing to control.
StandardModule* Group::stepRemoteBy(RemoteSurface* manager, int step) {
  // Signed, so that a step back from 0 gives -1 and ends the search. If module 2 has no controls,
  // a step on from 1 lands on 3. When none is left that way, moveRemoteTo refuses and the place
  // stays.
  int index = int(getGroupRemoteInfo(manager)->currModuleIndex) + step;
  while (index >= 0 && getModule(unsigned(index)) && !getModule(unsigned(index))->getIsRemoteable()) index += step;
  return moveRemoteTo(manager, index);
}
StandardModule* Group::selectPrevModuleForRemote(RemoteSurface* manager) { return stepRemoteBy(manager, -1); }
StandardModule* Group::selectNextModuleForRemote(RemoteSurface* manager) { return stepRemoteBy(manager, 1); }

void Group::remoteCtlrNavToStack() { notifyProperty(kGroupRemoteNavigated, nullptr); }

void Group::performEventForRemoteCtlr(unsigned eventType) {
  // Other event types are dropped here without notice.
  if (eventType != kRmUndo && eventType != kRmRedo) return;
  getDomain()->notify(quarlo_event::StandardMessage::newStandardMsg(mm(), eventType, getEntityId(), getEntityId()));
}

}  // namespace quarlo_model
