/*
 * Finds the auto-save of a project, unpacks it into a fresh temporary folder, and hands the
 * archive over to the program that recovered it or, when refused, to no program at all.
 */
#include "oc_ctl/app/auto_save_recovery.h"

#include <unistd.h>

#include "model/rack/document/kalei_file.h"
#include "model/runtime/base/memory_manager.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/zip.h"

using quarlo_model::KaleiFile;

static KaleiFile& fileOf(const std::string& projectPath) {
  return *KaleiFile::newFile(quarlo_base::currentMemory, projectPath);
}

AutoSave findAutoSave(const std::string& projectPath, const std::string& program) {
  const std::string archive = fileOf(projectPath).getCandidateAutoSaveProjectForRecovery(program);
  if (archive.empty()) return {};
  return {projectPath, archive, platform::localTime("%d %b %Y, %H:%M", platform::factsOf(archive).modified)};
}

std::string recoverAutoSave(const AutoSave& save, const std::string& program) {
  static int number = 0;
  // The process id keeps running programs apart, the counter the recoveries within one: the second
  // one of process 812 gets a name ending in 812-2.
  const std::string folder =
      platform::temporaryFolder() + "Recovered-" + std::to_string(getpid()) + "-" + std::to_string(++number);
  if (platform::unzip(save.archive, folder)) return "";
  for (const std::string& name : platform::entriesOf(folder)) {
    if (platform::factsOf(folder + "/" + name).folder) continue;  // its media
    // Only once a project file has been found does the archive change hands. After a failed
    // unpacking, or with nothing but folders inside, it stays as it was.
    fileOf(save.project).handOverAutoSave(save.archive, program);
    return folder + "/" + name;
  }
  return "";
}

void refuseAutoSave(const AutoSave& save) { fileOf(save.project).handOverAutoSave(save.archive, ""); }
