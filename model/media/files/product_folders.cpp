/*
 * Builds the paths of the folders and files that the program keeps for its user. Most methods hand
 * a fixed sub-path to getMusicPath(), which also creates the folder when it does not exist, so
 * asking for a path can change the disk. Methods that name a file add it through join(). When the
 * platform has no base folder to offer, the result is an empty string, which callers have to
 * expect.
 */
#include "model/media/files/file_names.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/runtime/base/log.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"

namespace quarlo_model {
namespace {

constexpr std::string_view kStacks = "/Quarlo/Stacks", kSupportFiles = "/Quarlo/Support Files";

// An empty folder stays empty. Otherwise a missing base folder would turn "name" into "/name", a
// path at the root of the disk.
std::string join(std::string folder, std::string_view name) {
  return folder.empty() ? folder : folder.append("/").append(name);
}

// Here the result of makeFolders() counts: without a Logs folder the answer is empty, whereas
// getMusicPath() returns its path even if the folder could not be made.
std::string logFile(std::string_view name) {
  const std::string library = platform::libraryFolder();
  return library.empty() || !platform::makeFolders(library + "/Logs") ? "" : join(library + "/Logs", name);
}

}  // namespace

std::string KaleiFileUtils::getMusicPath(std::string_view subPath) {
  std::string path = platform::musicFolder();
  if (path.empty()) return path;
  // Nothing is put between the two parts, so subPath has to bring its own leading slash.
  path.append(subPath);
  if (!platform::factsOf(path).exists) {
    quarlo_base::print("KaleiFileUtils, create path: %s\n", path.c_str());
    platform::makeFolders(path);  // a failure shows when the folder is used, and is reported there
  }
  return path;
}

std::string KaleiFileUtils::getPathForQuarloMusicFile(std::string_view folderSubPath, std::string_view fileName) {
  return join(getMusicPath(folderSubPath), fileName);
}

std::string KaleiFileUtils::getBrowserPathForUserProjects() { return getMusicPath("/Quarlo/Projects"); }
std::string KaleiFileUtils::getBrowserPathForUserModules() { return getMusicPath("/Quarlo/Modules"); }
std::string KaleiFileUtils::getBrowserPathForUserStacks() { return getMusicPath(kStacks); }
std::string KaleiFileUtils::getBrowserPathForUserAudio() { return getMusicPath("/Quarlo/Audio"); }
std::string KaleiFileUtils::getBrowserPathForMidi() { return getMusicPath("/Quarlo/MIDI"); }
std::string KaleiFileUtils::getBrowserPathForFavorites() { return getMusicPath("/Quarlo/Favorites"); }
std::string KaleiFileUtils::getPathnameForControllerSpecs() { return getMusicPath("/Quarlo/Controller Setups"); }
std::string KaleiFileUtils::getPathnameForSupportFiles() { return getMusicPath(kSupportFiles); }
std::string KaleiFileUtils::getPathnameForSpeechSamples() { return getMusicPath("/Quarlo/Speech Samples"); }
std::string KaleiFileUtils::getPathnameForPluginRecordings() { return getMusicPath("/Quarlo/Plug-In Recordings"); }

// This folder lies below the music folder, not in the one that
// platform::applicationSupportFolder() names. The prefix ends in a slash, so subPath comes without
// one: "Modules" becomes "/Quarlo/Application Support/Kaleidorum/Modules" behind the music folder.
std::string KaleiFileUtils::getAppSupportPath(std::string_view subPath) {
  return getMusicPath(std::string("/Quarlo/Application Support/Kaleidorum/").append(subPath));
}
std::string KaleiFileUtils::getBrowserPathForFactoryModules() { return getAppSupportPath("Modules"); }
std::string KaleiFileUtils::getBrowserPathForDemoProjects() { return getAppSupportPath("DemoProjects"); }
std::string KaleiFileUtils::getBrowserPathForFactoryStacks() { return getAppSupportPath("Stacks"); }
std::string KaleiFileUtils::getBrowserPathForFactoryAudio() { return getAppSupportPath("AudioSamples"); }

std::string KaleiFileUtils::getPathnameForPatchbaySetup() {
  return getPathForQuarloMusicFile(kSupportFiles, "MidiDeviceMap.kmo");
}
std::string KaleiFileUtils::getPathnameForAuInfoCache() {
  return getPathForQuarloMusicFile(kSupportFiles, "AuInfoCache.kmo");
}

// The name holds the local time down to the second, so a later call gives another path. Keep the
// result to write to the same file again.
std::string KaleiFileUtils::getAutoSavePathForUntitledSession() {
  return getPathForQuarloMusicFile("/Quarlo/Support Files/Auto Save",
                                   "Untitled-" + platform::localTime("%d%b%y-%H%M%S") + "-AutoSave.kmp");
}

std::string KaleiFileUtils::libraryExportPathForStack(std::string_view category, std::string_view stackName) {
  std::string folder(kStacks);
  // An empty category puts the file directly into the Stacks folder. The folder is still relative
  // here; getPathForQuarloMusicFile() puts the music folder before it and creates the category's
  // folder if needed.
  if (!category.empty()) folder = join(folder, pathComponent(std::string(category)));
  return getPathForQuarloMusicFile(folder, pathComponent(std::string(stackName)) + ".kstk");
}

void KaleiFileUtils::createKaleidorumAppSupportDirIfNeeded() {
  const std::string support = platform::applicationSupportFolder();
  if (!support.empty()) platform::makeFolders(support + "/Quarlo/Kaleidorum");
}

// These three answer the full path of a file, not a folder, and are empty if there is no place for
// logs.
std::string KaleiFileUtils::getMainLogfileBaseDir() { return logFile("KaleidorumLog.txt"); }
std::string KaleiFileUtils::getRWDLogfileBaseDir() { return logFile("KaleidorumRWDLog.txt"); }
std::string KaleiFileUtils::getAULogfileBaseDir() { return logFile("KaleidorumPluginLog.txt"); }

bool KaleiFileUtils::isKalProjectFile(std::string_view path) { return hasExtension(path, "KMP"); }
bool KaleiFileUtils::isKalStackFile(std::string_view path) { return hasExtension(path, "KSTK"); }
bool KaleiFileUtils::isKalModuleFile(std::string_view path) { return hasExtension(path, "KMOD"); }
bool KaleiFileUtils::isMediaFolder(std::string_view path) { return hasExtension(path, "MEDIA"); }

}  // namespace quarlo_model
