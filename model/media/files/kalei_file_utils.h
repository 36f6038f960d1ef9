#pragma once
#include <string>
#include <string_view>

#include "model/runtime/base/type_code.h"

namespace quarlo_base {
class ArrayList;
class MemoryManager;
}  // namespace quarlo_base

namespace quarlo_model {

// The functions that speak of these are defined on their floors, and only called from there upwards.
class ControllerSpec;
class Module;

// Where the product keeps its files, and how it knows them. Folders are made when they are asked for; all paths are ""
// when the user has no Music folder. Any thread that may touch files.
class KaleiFileUtils {
 public:
  static std::string getMusicPath(std::string_view subPath = "");  // subPath begins with a slash
  static std::string getPathForQuarloMusicFile(std::string_view folderSubPath, std::string_view fileName);

  static std::string getBrowserPathForUserProjects();
  static std::string getBrowserPathForUserModules();
  static std::string getBrowserPathForUserStacks();
  static std::string getBrowserPathForUserAudio();
  static std::string getBrowserPathForMidi();
  static std::string getBrowserPathForFavorites();
  static std::string getPathnameForControllerSpecs();
  static std::string getPathnameForSupportFiles();
  static std::string getPathnameForSpeechSamples();
  static std::string getPathnameForPluginRecordings();

  static std::string getAppSupportPath(std::string_view subPath);  // what came with the product
  static std::string getBrowserPathForFactoryModules();
  static std::string getBrowserPathForDemoProjects();
  static std::string getBrowserPathForFactoryStacks();
  static std::string getBrowserPathForFactoryAudio();

  static std::string getPathnameForPatchbaySetup();
  static std::string getPathnameForAuInfoCache();
  static constexpr uint32_t getPatchbaySetupMagicCode() { return quarlo_base::typeCode("kps1"); }
  static constexpr uint32_t getAuInfoCacheMagicCode() { return quarlo_base::typeCode("aui1"); }
  static constexpr uint32_t getControllerSpecMagicCode() { return quarlo_base::typeCode("qcs1"); }

  static std::string getAutoSavePathForUntitledSession();
  static std::string libraryExportPathForStack(std::string_view category, std::string_view stackName);
  static void createKaleidorumAppSupportDirIfNeeded();

  static std::string getMainLogfileBaseDir();  // the log files themselves
  static std::string getRWDLogfileBaseDir();
  static std::string getAULogfileBaseDir();

  // By the last extension, in any letter case.
  static bool isKalProjectFile(std::string_view path);
  static bool isKalStackFile(std::string_view path);
  static bool isKalModuleFile(std::string_view path);
  static bool isMediaFolder(std::string_view path);

  // Controller set-ups: those of the user's folder in the order of their names, without what can't be read.
  static void readAllControllerSpecs(quarlo_base::MemoryManager*, quarlo_base::ArrayList* specs);
  static ControllerSpec* readControllerSpecFile(quarlo_base::MemoryManager*, const std::string& path);  // null: none
  // Under the set-up's name; the file that it came from goes when it has another. False: all is as before.
  static bool saveControllerSpecFile(ControllerSpec*);
  static bool writeControllerSpecFile(ControllerSpec*, const std::string& path);  // a copy, wherever

  // The notes and controllers of the first track that has any, as MidiEvents with their beats: 129 at most.
  // Null with an error code: 1 empty or above 5 MB, 2 can't be opened.
  static quarlo_base::ArrayList* readMidiFileAsEventList(quarlo_base::MemoryManager*, const std::string& path,
                                                         int& errorCode);

  // The module of a module file, its entities in the given scope; null when there is none. Whoever only looks at it
  // calls removeFromDomain() afterwards.
  static Module* readModule(quarlo_base::MemoryManager*, const std::string& path, unsigned scope);
};

}  // namespace quarlo_model
