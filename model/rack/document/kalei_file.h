#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "model/media/files/k_audio_file.h"
#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// What belongs to a project file: its media folder beside it (Song.kmp has Song.media), with the recordings, samples,
// presets of hosted units, backups and auto-saves, and their names. Folders are made when they are asked for; "" where
// that fails. Not for the render thread.
class KaleiFile : public Class<KaleiFile, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("kmfl"), "KaleiFile", "KaleiFile"};
  static KaleiFile* newFile(MemoryManager* mm, std::string_view path) {
    KaleiFile* file = make(mm);
    file->path_ = path;
    return file;
  }
  Object* clone() override { return copy(); }

  const std::string& getFilePath() const { return path_; }
  std::string getProjectName() const;
  int64_t getModificationTime() const;  // seconds since 1970; 0: there is no file
  uint64_t freeDiskSpaceInBytes() const;

  std::string basicGetMediaPath() const { return mediaPathFor(path_); }  // makes nothing, as the next
  std::string basicGetAudioRecordingPath() const { return basicGetMediaPath() + "/Recordings"; }
  std::string getMediaPath() const { return folder(""); }
  std::string getAuPresetsPath() const { return folder("/AUPresets"); }
  std::string getAudioSamplesPath() const { return folder("/AudioSamples"); }
  std::string getAudioRecordingPath() const { return folder("/Recordings"); }
  std::string getAutoSavePath() const { return folder("/AutoSave"); }

  // Recordings. Take 0 is the first free one; another take that exists already is kept, and the new one named after it.
  int getHighestRecTakeNumber() const;  // -1: there are no recordings
  std::string getMidiRecPathName(std::string_view name, unsigned take) const;
  std::string getAudioRecFileName(std::string_view name, unsigned take, unsigned fileType) const;  // without folder

  // Samples. A stored path that begins with "./" is relative to the project's samples.
  std::string getAutoSaveSampleFileName(std::string_view name, const std::string& folder, int buffer, unsigned fileType,
                                        const std::set<std::string>& given) const;  // without folder
  // Of a new recording. It may have the place of a lost file that had the same audio; "": there was none.
  std::string getAudioSampleFileName(std::string_view name, const std::string& lost) const;
  static std::string getUniqueFileName(const std::string& folder, std::string_view name,
                                       const std::set<std::string>& given = {});
  bool audioFileIsFromMediaFolder(std::string_view path) const;
  // Answers the relative path of the copy; "": the stored path stays valid; nothing: the file could not be copied.
  std::optional<std::string> copyAudioFileToMediaFolder(const std::string& audioPath,
                                                        const std::string& previousProject) const;
  std::string autoRelateAudioFilePath(const std::string& path) const { return autoRelateAudioFilePath(path, path_); }
  static std::string autoRelateAudioFilePath(const std::string& path, const std::string& baseProject);
  // No new sample of this project gets that place: what had it is lost, and may come back.
  void keepSampleName(const std::string& path) { keptSamples_.insert(autoRelateAudioFilePath(path)); }
  const std::set<std::string>& keptSamples() const { return keptSamples_; }

  // Backups and auto-saves: auto_saves.cpp. Path "" stands for the projects that were never saved. Programs go by their
  // platform::processMark().
  std::string getBackupPathForSession() const;
  std::string getAutoSavePathForSession() const;  // of this program; "": there is no folder for it
  bool zip(bool withMediaFolder) const;           // Song.zip beside Song.kmp
  void cleanUpAutosaveFiles(size_t keep) const;   // the newest ones, and work that may still be on offer
  // The newest work that is not in the project's file, of that program or of one that has ended; "": there is none.
  std::string getCandidateAutoSaveProjectForRecovery(const std::string& program) const;
  void dismissAutoSavesOf(const std::string& program, const std::string& except = {}) const;  // they become backups
  // That work is another program's from now on, or nobody's (""); all else that its own program kept is dismissed.
  void handOverAutoSave(const std::string& archive, const std::string& heir) const;

 private:
  static std::string mediaPathFor(std::string_view projectPath);
  std::string folder(const char* name) const;
  std::string recordingName(std::string_view name, unsigned take, const char* extension) const;
  std::string datedPath(std::string_view purpose) const;
  std::string archiveFolder() const;

  std::string path_;
  std::set<std::string> keptSamples_;  // with their folder
};

}  // namespace quarlo_model
