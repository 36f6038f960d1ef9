/*
 * Decides what the trees list of a folder, words file sizes, and finds the folder of a hosted
 * unit's presets. That folder lies in the domain's preset folder, under the manufacturer and then
 * the plug-in. An empty path in the result leaves the caller nothing to list, and a reason stands
 * beside it where there is one to report.
 */
#include "oc_ctl/browser/browser_rules.h"

#include <cstdio>
#include <filesystem>

#include "model/media/files/file_names.h"
#include "model/media/files/file_utils.h"
#include "model/media/files/kalei_file_utils.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace browser {

using quarlo_model::KaleiFileUtils;

bool shows(Filter filter, const std::string& path, bool isDir) {
  if (filter == Filter::Everything) return true;
  if (isDir) return !KaleiFileUtils::isMediaFolder(path);
  if (filter == Filter::Stacks) return KaleiFileUtils::isKalStackFile(path);
  return KaleiFileUtils::isKalModuleFile(path) || quarlo_model::FileUtils::isAuPresetFile(path);
}

std::string stringFromFileSize(uint64_t bytes) {
  // The next unit begins at 1023, not 1024: 1022 gives "1022 bytes", 1023 gives "1.0 KB". Nothing
  // follows GB, so 2048 GB stays "2048.0 GB".
  constexpr float kNextUnitFrom = 1023, kStep = 1024;
  float size = float(bytes);
  if (size < kNextUnitFrom) return std::to_string(bytes) + " bytes";
  const char* unit = "";
  for (const char* larger : {"KB", "MB", "GB"}) {
    unit = larger;
    size /= kStep;
    if (size < kNextUnitFrom) break;
  }
  char text[48];
  std::snprintf(text, sizeof text, "%1.1f %s", double(size), unit);
  return text;
}

std::string getAuPresetDirWithDomainMask(PresetDomain domain) {
  const std::string library = domain == PresetDomain::User ? platform::libraryFolder() : "/usr/share/quarlo";
  return library.empty() ? "" : library + "/Audio/Presets";
}

PresetDir getAuPresetDirForPlugin(const std::string& plugin, const std::string& manuf, PresetDomain domain) {
  const std::string presets = getAuPresetDirWithDomainMask(domain);
  if (presets.empty()) return {};
  const std::string path = presets + "/" + quarlo_model::safeFileName(manuf) + "/" + quarlo_model::safeFileName(plugin);
  // From the top down, before anything is made: a plain file at one level leaves no room for
  // folders below it.
  for (const std::string& level : {presets, std::filesystem::path(path).parent_path().string(), path})
    if (const auto facts = platform::factsOf(level); facts.exists && !facts.folder) return {.inTheWay = level};
  if (domain == PresetDomain::Computer) return {platform::entriesOf(path).empty() ? "" : path};
  std::error_code failure;
  std::filesystem::create_directories(path, failure);
  return failure ? PresetDir{"", failure.message()} : PresetDir{path};
}

}  // namespace browser
