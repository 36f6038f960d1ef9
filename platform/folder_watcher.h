#pragma once
#include <string>

namespace platform {

// Notices that entries of some folders have come, gone or been written. It is asked; it never calls or waits.
class FolderWatcher {
 public:
  FolderWatcher() = default;
  FolderWatcher(const FolderWatcher&) = delete;
  ~FolderWatcher();

  // That folder, without those inside it. Nothing happens for one that is watched already, or that can't be.
  void watch(const std::string& folder);
  bool takeChanged();  // since the last call

 private:
  int events_ = -1;
};

}  // namespace platform
