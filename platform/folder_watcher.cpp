/*
 * Gathers kernel notices about the watched folders in one non-blocking inotify descriptor, which
 * the first watch() opens. takeChanged() drains it and tells only whether something was queued,
 * not what.
 */
#include "platform/folder_watcher.h"

#include <sys/inotify.h>
#include <unistd.h>

#include <climits>

namespace platform {

FolderWatcher::~FolderWatcher() {
  if (events_ >= 0) ::close(events_);
}

void FolderWatcher::watch(const std::string& folder) {
  constexpr uint32_t kChanges = IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_DELETE_SELF | IN_MOVE_SELF;
  if (folder.empty()) return;
  if (events_ < 0) events_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
  if (events_ >= 0) inotify_add_watch(events_, folder.c_str(), kChanges | IN_ONLYDIR);
}

bool FolderWatcher::takeChanged() {
  // Room for sixteen events with the longest names, so that one event always fits.
  alignas(inotify_event) char events[16 * (sizeof(inotify_event) + NAME_MAX + 1)];
  bool changed = false;
  while (events_ >= 0 && ::read(events_, events, sizeof events) > 0) changed = true;
  return changed;
}

}  // namespace platform
