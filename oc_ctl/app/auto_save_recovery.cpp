#include "oc_ctl/app/auto_save_recovery.h"

#include <unistd.h>

#include <chrono>
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/kalei_file.h"
#include "model/runtime/base/memory_manager.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/zip.h"

using quarlo_model::KaleiFile;
using quarlo_model::KaleiFileUtils;

namespace {

std::string newestArchive(const std::string& projectPath) {
  return KaleiFile::newFile(quarlo_base::currentMemory, projectPath)->getCandidateAutoSaveProjectForRecovery();
}

}  // namespace

AutoSave findAutoSave(const std::string& projectPath) {
  const std::string archive = newestArchive(projectPath);
  if (archive.empty()) return {};
  return {archive, platform::localTime("%d %b %Y, %H:%M", platform::factsOf(archive).modified)};
}

// What is not newer than its project is no candidate.
void dismissAutoSaves(const std::string& projectPath) {
  namespace fs = std::filesystem;
  const std::chrono::seconds projectTime(platform::factsOf(projectPath).modified);
  const auto time = std::chrono::file_clock::from_sys(std::chrono::sys_seconds(projectTime));
  std::string last;
  for (std::string archive = newestArchive(projectPath); !archive.empty() && archive != last;
       archive = newestArchive(projectPath)) {
    std::error_code failure;
    fs::last_write_time(archive, time, failure);
    if (failure) return;
    last = archive;
  }
}

std::string unpackAutoSave(const AutoSave& save) {
  static int number = 0;
  const std::string folder =
      platform::temporaryFolder() + "Recovered-" + std::to_string(getpid()) + "-" + std::to_string(++number);
  if (platform::unzip(save.archive, folder)) return "";
  for (const std::string& name : platform::entriesOf(folder))
    if (KaleiFileUtils::isKalProjectFile(name)) return folder + "/" + name;
  return "";
}
