/*
 * Finds the folders that hold a module's stored settings and lists the presets in them, the user's
 * own before those from the application support folder.
 */
#include "oc_ctl/editors/module_presets.h"

#include "model/media/files/kalei_file_utils.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace {

constexpr std::string_view kExtension = ".kmod";

std::string settingsPathForModule(const std::string& folder) {
  const std::string support = platform::applicationSupportFolder();
  // An empty path stands for no support folder; otherwise the result would be a path starting at
  // the root of the disk.
  return support.empty() ? "" : support + "/Quarlo/Kaleidorum/ModuleSettings/" + folder;
}

void addFrom(const std::string& folder, std::vector<std::string>& presets) {
  // The folder stays in the entry and the extension goes: "Soft.kmod" is listed as the folder
  // followed by "/Soft".
  for (const std::string& name : platform::entriesOf(folder))
    if (name.ends_with(kExtension)) presets.push_back(folder + "/" + name.substr(0, name.size() - kExtension.size()));
}

}  // namespace

std::string presetPathForModule(const std::string& folder) {
  const std::string path = quarlo_model::KaleiFileUtils::getBrowserPathForUserModules() + "/" + folder;
  // Done on each call, so a caller can save to the path or list it straight away.
  platform::makeFolders(path);
  return path;
}

std::vector<std::string> presetListForModule(const std::string& folder) {
  std::vector<std::string> presets;
  addFrom(presetPathForModule(folder), presets);
  if (const std::string settings = settingsPathForModule(folder); !settings.empty()) addFrom(settings, presets);
  return presets;
}
