/*
 * Derives the paths of a project's media from the path of its file, and finds names there that are
 * still free. The naming methods build a beginning from the project, track or buffer and let
 * firstFree count up until neither the disk nor a given set has the path. A name is only found,
 * not reserved: until a file is made, the same question gets the same answer, unless the caller
 * passes the names already given. Asking for a folder may create it, while the basic paths are
 * plain text.
 */
#include "model/rack/document/kalei_file.h"

#include <algorithm>
#include <charconv>

#include "model/media/files/file_names.h"
#include "platform/files.h"
#include "platform/system.h"

namespace quarlo_model {

namespace {
// The first name of a path that nothing has or had: name(1), name(2) ...
template <class Name>
std::string firstFree(const std::string& folder, Name name, const std::set<std::string>& had = {}) {
  // The name has to change with n, or this never ends. The set holds whole paths, but the answer
  // is the bare name, which callers join to the folder themselves.
  for (int n = 1;; ++n) {
    const std::string candidate = name(n), path = folder + "/" + candidate;
    if (!had.contains(path) && !platform::factsOf(path).exists) return candidate;
  }
}

const char* extensionFor(unsigned fileType) {
  switch (fileType) {
    case kWaveFile:
      return "wav";
    case kMp3File:
      return "mp3";
    case kM4aFile:
      return "m4a";
    default:
      return "aiff";
  }
}
}  // namespace

std::string KaleiFile::mediaPathFor(std::string_view projectPath) {
  return std::string(withoutExtension(projectPath)) + ".media";
}

std::string KaleiFile::getProjectName() const { return std::string(withoutExtension(fileNameOf(path_))); }

// Nothing is made where the project's own folder is gone, as with a disk that was taken out.
std::string KaleiFile::folder(const char* name) const {
  // For "/a/Song.kmp" home is "/a/". Without a slash rfind gives npos, and adding 1 wraps it to 0,
  // so home is empty and the current folder is checked instead.
  const std::string path = basicGetMediaPath() + name, home = path_.substr(0, path_.rfind('/') + 1);
  return !path_.empty() && platform::factsOf(home.empty() ? "." : home).folder && platform::makeFolders(path) ? path
                                                                                                              : "";
}

int64_t KaleiFile::getModificationTime() const { return path_.empty() ? 0 : platform::factsOf(path_).modified; }

uint64_t KaleiFile::freeDiskSpaceInBytes() const { return platform::freeBytesAt(path_); }

// Recordings ----------------------------------------------------------------------------------------------------------

int KaleiFile::getHighestRecTakeNumber() const {
  // Uses the basic path, so that looking for takes doesn't create a folder. A recording without a
  // readable take number counts as 0, which keeps it apart from the -1 for no recordings.
  int highest = -1;
  for (const std::string& file : platform::filesBelow(basicGetAudioRecordingPath())) {
    static constexpr const char* kRecorded[] = {"AIFF", "MID", "WAV", "CAF", "MP3", "M4A"};
    if (std::none_of(std::begin(kRecorded), std::end(kRecorded), [&](auto* e) { return hasExtension(file, e); }))
      continue;
    const std::string_view name = withoutExtension(fileNameOf(file));
    // The part after the last hyphen, or the whole name if it has none, since npos + 1 is 0.
    const std::string_view last = name.substr(name.rfind('-') + 1);
    int take = 0;
    // Parsing stops at the first character that is no digit, so "Song-Bass-Take7_2" counts as take
    // 7. Where no number follows or it is too big for an int, take stays 0.
    if (last.starts_with("Take")) std::from_chars(last.data() + 4, last.data() + last.size(), take);
    highest = std::max(highest, take);
  }
  return highest;
}

// The extension is part of the name that is tested, so Take7.wav doesn't keep Take7.mid from being
// used.
std::string KaleiFile::recordingName(std::string_view name, unsigned take, const char* extension) const {
  const std::string begin = getProjectName() + "-" + safeFileName(std::string(name)) + "-Take";
  const std::string recordings = getAudioRecordingPath();
  if (take == 0) return firstFree(recordings, [&](int n) { return begin + std::to_string(n) + "." + extension; });
  return firstFree(recordings, [&](int n) {  // armed twice in one run: Take7, Take7_2
    return begin + std::to_string(take) + (n > 1 ? "_" + std::to_string(n) : "") + "." + extension;
  });
}

std::string KaleiFile::getMidiRecPathName(std::string_view name, unsigned take) const {
  // The folder is created inside recordingName, so the basic path is enough here.
  return basicGetAudioRecordingPath() + "/" + recordingName(name, take, "mid");
}

std::string KaleiFile::getAudioRecFileName(std::string_view name, unsigned take, unsigned fileType) const {
  return recordingName(name, take, extensionFor(fileType));
}

// Sample files --------------------------------------------------------------------------------------------------------

std::string KaleiFile::getUniqueFileName(const std::string& folder, std::string_view name,
                                         const std::set<std::string>& given) {
  const std::string begin = safeFileName(std::string(name)) + "-";
  return firstFree(
      folder, [&](int n) { return begin + std::to_string(n) + ".aiff"; }, given);
}

std::string KaleiFile::getAudioSampleFileName(std::string_view name, const std::string& lost) const {
  // Works on a copy, so the place of the lost file stays kept for later calls. The disk is still
  // checked: if the lost file is back, its name is not given out.
  std::set<std::string> kept = keptSamples_;
  // keepSampleName stores its paths through the same conversion; without it here the entry might
  // not be found.
  kept.erase(autoRelateAudioFilePath(lost));
  return getUniqueFileName(getAudioSamplesPath(), getProjectName() + "-" + std::string(name), kept);
}

std::string KaleiFile::getAutoSaveSampleFileName(std::string_view name, const std::string& folder, int buffer,
                                                 unsigned fileType, const std::set<std::string>& given) const {
  // The count at the end starts anew for another buffer or day, as both are part of the beginning.
  const std::string begin =
      safeFileName(std::string(name)) + "-Buff" + std::to_string(buffer) + "_" + platform::localTime("%d-%m-%Y") + "_";
  return firstFree(
      folder, [&](int n) { return begin + std::to_string(n) + "." + extensionFor(fileType); }, given);
}

}  // namespace quarlo_model
