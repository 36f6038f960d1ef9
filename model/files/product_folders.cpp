/*
 * Turns the product's folders, logs and exports into full paths below the user's Music or Library
 * folder. The paths into Music go through musicPath(), which makes the folder on the way; an empty
 * string stands for no path and is passed on by each function.
 */
#include "model/files/product_folders.h"

#include "model/files/file_names.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"

namespace quarlo_model {
namespace {

// Each path begins with a slash because it is joined directly to the Music folder. There is no
// default case, so compilers that check enum switches can warn when a new folder has no path.
const char* subPathOf(ProductFolder folder) {
  switch (folder) {
    case ProductFolder::userProjects:
      return "/Quarlo/Projects";
    case ProductFolder::userModules:
      return "/Quarlo/Modules";
    case ProductFolder::userStacks:
      return "/Quarlo/Stacks";
    case ProductFolder::userAudio:
      return "/Quarlo/Audio";
    case ProductFolder::midi:
      return "/Quarlo/MIDI";
    case ProductFolder::favorites:
      return "/Quarlo/Favorites";
    case ProductFolder::controllerSetups:
      return "/Quarlo/Controller Setups";
    case ProductFolder::supportFiles:
      return "/Quarlo/Support Files";
    case ProductFolder::autoSaves:
      return "/Quarlo/Support Files/Auto Save";
    case ProductFolder::speechSamples:
      return "/Quarlo/Speech Samples";
    case ProductFolder::factoryModules:
      return "/Quarlo/Application Support/Kaleidorum/Modules";
    case ProductFolder::demoProjects:
      return "/Quarlo/Application Support/Kaleidorum/DemoProjects";
    case ProductFolder::factoryStacks:
      return "/Quarlo/Application Support/Kaleidorum/Stacks";
    case ProductFolder::factoryAudio:
      return "/Quarlo/Application Support/Kaleidorum/AudioSamples";
  }
  return "";
}

const char* nameOf(Log log) {
  switch (log) {
    case Log::application:
      return "/KaleidorumLog.txt";
    case Log::rewireDevice:
      return "/KaleidorumRWDLog.txt";
    case Log::plugin:
      return "/KaleidorumPluginLog.txt";
  }
  return "";
}

}  // namespace

std::string musicPath(const std::string& subPath) {
  const std::string music = platform::musicFolder();
  // Without this check the subpath would stand alone and point to the root of the disk.
  if (music.empty()) return "";
  platform::makeFolders(music + subPath);  // a failure shows when the file is used, and is reported there
  return music + subPath;
}

std::string pathOf(ProductFolder folder) { return musicPath(subPathOf(folder)); }

std::string autoSavePathForUntitled() {
  const std::string folder = pathOf(ProductFolder::autoSaves);
  if (folder.empty()) return "";
  // The time goes down to the second, so two calls within one second give the same path.
  return folder + "/Untitled-" + platform::localTime("%d%b%y-%H%M%S") + "-AutoSave.kmp";
}

std::string exportPathForStack(const std::string& category, const std::string& stackName) {
  const std::string stacks = subPathOf(ProductFolder::userStacks);
  // Without a category the stack lies directly in the Stacks folder. Category Bass and stack Deep
  // give Stacks/Bass/Deep.kstk, if safeFileName() leaves both as they are. Each part is made safe
  // before the slashes are added.
  const std::string folder = musicPath(category.empty() ? stacks : stacks + "/" + safeFileName(category));
  return folder.empty() ? "" : folder + "/" + safeFileName(stackName) + ".kstk";
}

std::string pathOf(Log log) {
  const std::string library = platform::libraryFolder();
  // Unlike musicPath(), this gives no path when the folder cannot be made.
  if (library.empty() || !platform::makeFolders(library + "/Logs")) return "";
  return library + "/Logs" + nameOf(log);
}

}  // namespace quarlo_model
