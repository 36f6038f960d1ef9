// Backups, and work that is not in the project's file yet. Both are archives whose names say all that counts, so no
// clock decides what is offered after a crash:
//   Song-27Dec26-101500-Backup.zip                       nobody waits for it
//   Song-27Dec26-102000-AutoSave-4711-93812-1a2b3c4d.zip  work of that process (platform::processMark), begun from the
//                                                        project's file while it had that fingerprint
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <iomanip>
#include <locale>
#include <optional>
#include <sstream>

#include "model/media/files/file_names.h"
#include "model/media/files/file_utils.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/kalei_file.h"
#include "platform/files.h"
#include "platform/stable_id.h"
#include "platform/system.h"
#include "platform/zip.h"

namespace quarlo_model {

namespace {

constexpr std::string_view kAutoSave = "-AutoSave", kBackup = "-Backup";
constexpr const char* kStamp = "%d%b%y-%H%M%S";

// Mostly read from the name of an archive. A default one, with no archive and written at 0, stands
// for nothing found in the search for recovery.
struct KeptWork {
  std::string archive;
  std::string begin;         // the path up to what the archive is
  std::string program;       // "": of a time when names did not say it
  unsigned fingerprint = 0;  // of the project's file
  int64_t written = 0;
};

// A file that can't be read counts as an empty one. The id is cut to an unsigned, so that what
// marksOf() writes in hexadecimal is read back in full by keptWorkIn().
unsigned fingerprintOf(const std::string& project) {
  constexpr uint64_t kLongest = uint64_t(1) << 31;
  return unsigned(platform::stableId(platform::readFile(project, kLongest).value_or(""), 0));
}

// What follows "-AutoSave".
std::string marksOf(const std::string& program, const std::string& project) {
  char fingerprint[16];
  std::snprintf(fingerprint, sizeof fingerprint, "-%x", fingerprintOf(project));
  return "-" + program + fingerprint;
}

// A copied folder has the time of the copying, but names keep their own. The second one of a second ends in "_2".
int64_t timeInName(const std::string& begin) {
  // As in 27Dec26-101500; it must change together with kStamp.
  constexpr size_t kStampLength = 14;
  // Looks for the underscore only behind the last dash: Song_A-27Dec26-101500_2 loses its _2,
  // while the one in the project's name stays.
  const std::string dated = begin.substr(0, begin.find('_', begin.rfind('-') + 1));
  // The minimum keeps the start within the string when the name is shorter than a stamp.
  std::istringstream stamp(dated.substr(dated.size() - std::min(dated.size(), kStampLength)));
  // Month names are read in English whatever the user's locale is.
  stamp.imbue(std::locale::classic());
  std::tm time{};
  stamp >> std::get_time(&time, kStamp);
  // Lets mktime() find out whether daylight saving time applied.
  time.tm_isdst = -1;
  // An unreadable stamp gives 0, and the search for recovery passes over work with that time.
  return stamp ? int64_t(std::mktime(&time)) : 0;
}

std::optional<KeptWork> keptWorkIn(const std::string& archive) {
  const std::string stem(withoutExtension(archive));
  const size_t at = stem.rfind(kAutoSave);
  // The mark has to be in the file's own name; one in the name of a folder above doesn't count.
  if (at == std::string::npos || at < stem.rfind('/')) return {};
  KeptWork work{archive, stem.substr(0, at), "", 0, platform::factsOf(archive).modified};
  const std::string marks = stem.substr(at + kAutoSave.size());
  if (marks.empty()) {
    // The earlier time wins, so a fresh copy of an old archive doesn't look new.
    work.written = std::min(work.written, timeInName(work.begin));
    return work;
  }
  unsigned process = 0, length = 0;
  unsigned long long start = 0;
  // %n stores how far the scan came but doesn't count as a result, hence 3. Comparing that length
  // with the marks rejects names with anything behind the fingerprint.
  if (std::sscanf(marks.c_str(), "-%u-%llu-%x%n", &process, &start, &work.fingerprint, &length) != 3) return {};
  if (length != marks.size()) return {};
  // Drops the first dash and everything from the last one: -4711-93812-1a2b3c4d leaves 4711-93812,
  // the form that is compared with a program's mark.
  work.program = marks.substr(1, marks.rfind('-') - 1);
  return work;
}

std::vector<std::string> archivesIn(const std::string& folder) {
  std::vector<std::string> archives;
  for (const std::string& name : platform::entriesOf(folder))
    if (extensionOf(name) == "zip") archives.push_back(folder + "/" + name);
  return archives;
}

// Without its extension.
std::string freeName(const std::string& begin, std::string_view purpose) {
  std::string stem = begin + std::string(purpose);
  // The number goes before the purpose, as in Song-27Dec26-101500_2-Backup, where timeInName() can
  // strip it and the purpose still ends the stem.
  for (int n = 2; platform::factsOf(stem + ".zip").exists; ++n)
    stem = begin + "_" + std::to_string(n) + std::string(purpose);
  return stem;
}

}  // namespace

// Names ---------------------------------------------------------------------------------------------------------------

std::string KaleiFile::datedPath(std::string_view purpose) const {
  const std::string folder = path_.empty() ? "" : getAutoSavePath();
  if (folder.empty()) return "";
  // The name is checked as a .zip but returned as a .kmp, because zip() puts the archive beside
  // the project under the same stem.
  return freeName(folder + "/" + getProjectName() + "-" + platform::localTime(kStamp), purpose) + ".kmp";
}

std::string KaleiFile::getBackupPathForSession() const { return datedPath(kBackup); }

std::string KaleiFile::getAutoSavePathForSession() const {
  const std::string path = path_.empty() ? KaleiFileUtils::getAutoSavePathForUntitledSession() : datedPath(kAutoSave);
  if (path.empty()) return "";
  // The fingerprint is that of the project's file at this moment, so the name has to be made
  // before that file is written again.
  return std::string(withoutExtension(path)) + marksOf(platform::processMark(), path_) + ".kmp";
}

bool KaleiFile::zip(bool withMediaFolder) const {
  const std::string archive = std::string(withoutExtension(path_)) + ".zip";
  const std::error_code failure = platform::zipFile(archive, path_, withMediaFolder ? basicGetMediaPath() : "");
  if (failure) error("KaleiFile.zip, %s: %s\n", archive.c_str(), failure.message().c_str());
  return !failure;
}

// What is kept --------------------------------------------------------------------------------------------------------

std::string KaleiFile::archiveFolder() const {
  if (!path_.empty()) return getAutoSavePath();
  const std::string untitled = KaleiFileUtils::getAutoSavePathForUntitledSession();
  return untitled.substr(0, untitled.rfind('/'));
}

void KaleiFile::cleanUpAutosaveFiles(size_t keep) const {
  std::vector<std::pair<int64_t, std::string>> archives;
  // Negated times make the ascending sort put the newest first; equal times go by name.
  for (const std::string& archive : archivesIn(archiveFolder()))
    archives.emplace_back(-platform::factsOf(archive).modified, archive);
  std::ranges::sort(archives);
  // Archives marked with a program count towards the number to keep, although they are not deleted
  // here. If 3 of the newest 10 are marked and keep is 10, only 7 unmarked ones remain.
  for (size_t i = keep; i < archives.size(); ++i)
    if (const auto work = keptWorkIn(archives[i].second); !work || work->program.empty())  // else nobody has answered
      FileUtils::deleteFile(archives[i].second);
}

std::string KaleiFile::getCandidateAutoSaveProjectForRecovery(const std::string& program) const {
  const bool exists = platform::factsOf(path_).exists;
  const unsigned fingerprint = exists ? fingerprintOf(path_) : 0;
  KeptWork newest;
  for (const std::string& archive : archivesIn(archiveFolder())) {
    const std::optional<KeptWork> work = keptWorkIn(archive);
    // This also drops work with a time of 0 or less, as newest starts at 0. Of two with the same
    // time the first one found stays.
    if (!work || work->written <= newest.written) continue;
    // Unmarked work is judged by its time, marked work by the fingerprint alone. If the project's
    // file is gone, marked work stays eligible whatever its fingerprint.
    if (work->program.empty() ? work->written <= getModificationTime() : exists && work->fingerprint != fingerprint)
      continue;  // it is in the project's file, or was left behind by that
    // Work of another program that still runs is left to that program.
    if (work->program == program || !platform::isRunning(work->program)) newest = *work;
  }
  return newest.archive;
}

// The work is renamed, not deleted: Song-27Dec26-102000-Backup.zip is no longer offered for
// recovery, and cleanUpAutosaveFiles() may remove it later.
void KaleiFile::dismissAutoSavesOf(const std::string& program, const std::string& except) const {
  for (const std::string& archive : archivesIn(archiveFolder()))
    if (const auto work = keptWorkIn(archive); work && work->program == program && archive != except)
      platform::moveFile(archive, freeName(work->begin, kBackup) + ".zip");
}

void KaleiFile::handOverAutoSave(const std::string& archive, const std::string& heir) const {
  const std::optional<KeptWork> work = keptWorkIn(archive);
  if (!work) return;
  // The new marks carry the present fingerprint of the project's file, so the search for recovery
  // accepts the work under its new name as long as that file doesn't change.
  const std::string name = freeName(work->begin, std::string(kAutoSave) + marksOf(heir, path_)) + ".zip";
  // Has to come before the dismissal, which spares only the new name. Without an heir nothing
  // moves, and this archive becomes a backup with the others.
  if (!heir.empty()) platform::moveFile(archive, name);
  dismissAutoSavesOf(work->program, name);
}

}  // namespace quarlo_model
