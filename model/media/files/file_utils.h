#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace quarlo_model {

// What the product does with files of its own and of the user, beyond platform/files.h. Paths are "" when the folder
// that they need is missing. Any thread but the render thread.
class FileUtils {
 public:
  // By the extension; other files are opened to see.
  static bool isAudioFile(const std::string& path);
  static bool isMidiFile(std::string_view path);
  static bool isAuPresetFile(std::string_view path);
  static std::string getFileNameNoExt(std::string_view path);

  static void deleteFile(const std::string& path);        // a failure is logged
  static bool copyFileToTmpDir(const std::string& path);  // under its own name

  // The first name that is free: "name-1", "name-2" and so on, without folder or extension.
  static std::string uniqueify(const std::string& folder, const std::string& name, std::string_view extension);
  // Paths of files that don't exist yet, in the user's temporary folder.
  static std::string getFullPathForTmpFile(const std::string& first, const std::string& second, std::string_view folder,
                                           std::string_view extension, unsigned number);
  static std::string getFullPathForTmpMidiClip(const std::string& stack, const std::string& module, unsigned number);
  static std::string getFullPathForTmpModulePreset(const std::string& stack, const std::string& module,
                                                   unsigned number);
  static std::string getFullPathForTmpAudioFile(const std::string& name, std::string_view extension);

  static std::string getTmpSamplesPath();  // of this process alone: what a crash has left takes no room there
  static std::string getAutoRecSamplesPath();
  static std::string getPathnameForDiagnosticReports();
  static std::string getPathnameForCrashReports();

  static float sizeOfAllFilesInDirectory(const std::string& folder);  // megabytes, without sub-folders
  static void printFileListing(const std::string& folder);            // at the debug level
  static constexpr uint64_t bytesPerMB() { return 1 << 20; }
  static constexpr uint64_t bytesPerGB() { return 1 << 30; }
};

}  // namespace quarlo_model
