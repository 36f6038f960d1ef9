/*
 * Sorts files by kind, deletes and copies them, and finds paths for temporary files and
 * recordings. Most functions that make up a new path share two helpers: insideFolder makes a
 * folder when it is missing, and firstFree counts up until no file has the name. An empty string
 * stands for a folder that couldn't be had, and is passed on to the caller in place of a path.
 */
#include "model/media/files/file_utils.h"

#include "model/media/files/file_names.h"
#include "model/runtime/base/log.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/sound_file.h"
#include "platform/system.h"

namespace quarlo_model {
namespace {

// Appends the name as it is, so the separator must come from one side: names for the temporary
// folder bring none, the one for the music folder begins with a slash.
std::string insideFolder(std::string folder, std::string_view name) {  // made when it is missing
  if (folder.empty()) return folder;
  folder += name;
  return platform::makeFolders(folder) ? folder : "";
}

// Only picks a path and makes no file: with the start Kick_ and the extension wav it tries
// Kick_1.wav, then Kick_2.wav.
std::string firstFree(const std::string& start, std::string_view extension) {
  for (int k = 1;; ++k) {
    std::string path = start + std::to_string(k) + "." + std::string(extension);
    if (!platform::factsOf(path).exists) return path;
  }
}

}  // namespace

// The listed endings settle it by name alone; for the rest the platform is asked whether it can
// open the file as sound.
bool FileUtils::isAudioFile(const std::string& path) {
  for (const char* sound : {"AIF", "AIFF", "WAV", "SD2", "MP3", "M4A"})
    if (hasExtension(path, sound)) return true;
  for (const char* other : {"KMOD", "KSTK", "TXT", "MIDI", "KMP", "MEDIA"})
    if (hasExtension(path, other)) return false;
  return platform::canOpenSoundFile(path);
}

bool FileUtils::isMidiFile(std::string_view path) { return hasExtension(path, "MID"); }
bool FileUtils::isAuPresetFile(std::string_view path) { return hasExtension(path, "AUPRESET"); }

std::string FileUtils::getFileNameNoExt(std::string_view path) {
  return std::string(withoutExtension(fileNameOf(path)));
}

void FileUtils::deleteFile(const std::string& path) {
  if (const std::error_code failure = platform::removeFile(path))
    quarlo_base::logLine(quarlo_base::kLogError, "FileUtils error deleting file, %s: %s\n", path.c_str(),
                         failure.message().c_str());
}

bool FileUtils::copyFileToTmpDir(const std::string& path) {
  const std::string folder = platform::temporaryFolder();
  // What copyFile returns stands for an error, so a false result means that the copy was made.
  return !folder.empty() && !platform::copyFile(path, folder + std::string(fileNameOf(path)));
}

// Returns the name with its number, without folder or extension: Take becomes Take-1, or Take-2
// when Take-1 is there. Once -1 to -9998 are all taken, the name comes back unnumbered.
std::string FileUtils::uniqueify(const std::string& folder, const std::string& name, std::string_view extension) {
  constexpr int kMostNames = 9999;
  for (int k = 1; k < kMostNames; ++k) {
    const std::string numbered = name + "-" + std::to_string(k);
    if (!platform::factsOf(folder + "/" + numbered + "." + std::string(extension)).exists) return numbered;
  }
  return name;
}

std::string FileUtils::getFullPathForTmpFile(const std::string& first, const std::string& second,
                                             std::string_view folder, std::string_view extension, unsigned number) {
  const std::string path = insideFolder(platform::temporaryFolder(), folder);
  if (path.empty()) return path;
  // Bass, Seq, number 2 and the extension mid give Bass_Seq_2_1.mid, where the last 1 is the count
  // of firstFree.
  return firstFree(path + "/" + safeFileName(first + "_" + second) + "_" + std::to_string(number) + "_", extension);
}

std::string FileUtils::getFullPathForTmpMidiClip(const std::string& stack, const std::string& module, unsigned number) {
  return getFullPathForTmpFile(stack, module, "MidiClips", "mid", number);
}

std::string FileUtils::getFullPathForTmpModulePreset(const std::string& stack, const std::string& module,
                                                     unsigned number) {
  return getFullPathForTmpFile(stack, module, "ModulePresets", "kmod", number);
}

std::string FileUtils::getFullPathForTmpAudioFile(const std::string& name, std::string_view extension) {
  const std::string folder = platform::temporaryFolder();
  return folder.empty() ? folder : firstFree(folder + safeFileName(name) + "_", extension);
}

std::string FileUtils::getTmpSamplesPath() {
  return insideFolder(platform::temporaryFolder(), "Samples/" + platform::processMark());
}
std::string FileUtils::getAutoRecSamplesPath() {
  return insideFolder(platform::musicFolder(), "/Quarlo/Velmora-Samples");
}

// The folder is only named here, not made.
std::string FileUtils::getPathnameForDiagnosticReports() {
  const std::string library = platform::libraryFolder();
  return library.empty() ? library : library + "/Logs/DiagnosticReports";
}
std::string FileUtils::getPathnameForCrashReports() {
  const std::string library = platform::libraryFolder();
  return library.empty() ? library : library + "/Logs/CrashReporter";
}

float FileUtils::sizeOfAllFilesInDirectory(const std::string& folder) {
  // Summed as double: a float can't hold every whole number above 16,777,216, so small files could
  // be lost from a large sum. Folders inside are neither counted nor entered.
  double bytes = 0;
  for (const std::string& name : platform::entriesOf(folder)) {
    const platform::FileFacts facts = platform::factsOf(folder + "/" + name);
    if (!facts.folder) bytes += double(facts.size);
  }
  return float(bytes / bytesPerMB());
}

void FileUtils::printFileListing(const std::string& folder) {
  quarlo_base::logLine(quarlo_base::kLogDebug, "FileListing: %s\n", folder.c_str());
  for (const std::string& name : platform::entriesOf(folder)) {
    const platform::FileFacts facts = platform::factsOf(folder + "/" + name);
    quarlo_base::logLine(quarlo_base::kLogDebug, "File: %s size: %lu mod: %s\n", name.c_str(), facts.size,
                         platform::localTime("%A, %d %B %Y %H:%M:%S %Z", facts.modified).c_str());
  }
}

}  // namespace quarlo_model
