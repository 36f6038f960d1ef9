/*
 * Reads, copies, moves and replaces files so that a target gets its new content whole. New content
 * is first written under a hidden name in the target's folder, flushed to the disk and then
 * renamed into place; the folder is flushed last, so that the new name lasts too. Copies and moves
 * share install() for the rename, while writeFile() goes through FileReplacement, which also
 * clears away what killed processes left behind. Failures come back as error codes or empty
 * results.
 */
#include "platform/files.h"

#include <errno.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "platform/host_time.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

std::error_code lastError() { return {errno, std::generic_category()}; }

// A new hidden name in the same folder, so that a rename to the target never leaves the file system.
constexpr const char* kUnfinished = ".tmp";
std::string neighbourOf(const std::string& path, const char* kind = kUnfinished) {
  static std::atomic<unsigned> count{0};
  // Gives names like ".~4711-0-123456.tmp". removeLeftovers() reads the process number back, so it
  // must stay first. The counter keeps names within a process apart, and the time helps against
  // those of an earlier process with the same number.
  const std::string name = ".~" + std::to_string(getpid()) + "-" + std::to_string(count++) + "-" +
                           std::to_string(hostTime() / 1000 % 1'000'000) + kind;
  return (fs::path(path).parent_path() / name).string();
}

// What a killed process was writing here. On a shared folder its number says nothing about processes elsewhere: only
// what nobody has touched for a while goes.
void removeLeftovers(const fs::path& folder) {
  constexpr time_t kAbandonedSeconds = 600;
  for (const std::string& name : entriesOf(folder.empty() ? "." : folder.string())) {
    int process = 0;
    // Items set aside as ".old" by install() don't match and stay: after a crash between its two
    // renames such an item may be the only one left.
    if (!name.starts_with(".~") || !name.ends_with(kUnfinished)) continue;
    std::from_chars(name.data() + 2, name.data() + name.size(), process);
    // Also catches names without a number. To kill(), 0 and negative numbers mean whole groups of
    // processes.
    if (process <= 0) continue;
    const std::string path = (folder / name).string();
    struct stat facts {};
    // Only ESRCH says that the process is gone; EPERM, for one, means that it lives under another
    // user.
    if (kill(process, 0) == 0 || errno != ESRCH || lstat(path.c_str(), &facts) != 0) continue;
    if (facts.st_uid == geteuid() && time(nullptr) - facts.st_mtime > kAbandonedSeconds) removeFile(path);
  }
}

// The path without a slash at its end, which would make a folder's name empty.
std::string trimmed(const std::string& path) {
  // "a//" becomes "a", "/" stays "/", and an empty path stays empty.
  const size_t last = path.find_last_not_of('/');
  return last == std::string::npos ? path.substr(0, 1) : path.substr(0, last + 1);
}

std::error_code flush(const std::string& path, int (*how)(int)) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return lastError();
  // The error is taken before close(), which may change errno.
  const std::error_code error = how(file) == 0 ? std::error_code() : lastError();
  close(file);
  return error;
}

void flushFolderOf(const std::string& path) {
  const fs::path folder = fs::path(path).parent_path();
  flush(folder.empty() ? "." : folder.string(), fsync);  // some file systems can't: the rename is whole all the same
}

// Puts a finished item in its place; an older one leaves only when the new one is there.
std::error_code install(const std::string& from, const std::string& to, IfExists ifExists) {
  if (ifExists == IfExists::fail) {
    // Check and rename are one step here, so nobody can put an item there in between.
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
    if (errno != EINVAL) return lastError();  // EINVAL: a file system without this form
    if (struct stat there{}; lstat(to.c_str(), &there) == 0) return {EEXIST, std::generic_category()};
  }
  if (rename(from.c_str(), to.c_str()) == 0) return {};
  const std::error_code error = lastError();
  // These four codes tell of a folder on either side: a file over a folder, a folder over a file,
  // or a folder over one that isn't empty. Any other error is final.
  if (errno != EISDIR && errno != ENOTDIR && errno != ENOTEMPTY && errno != EEXIST) return error;

  // A folder takes part: it can't be renamed over, so the old item steps aside first.
  const std::string aside = neighbourOf(to, ".old");
  if (rename(to.c_str(), aside.c_str()) != 0) return error;
  if (rename(from.c_str(), to.c_str()) != 0) {
    const std::error_code failure = lastError();
    // The old item returns to its place, and the caller hears why the new one could not take it.
    rename(aside.c_str(), to.c_str());
    return failure;
  }
  // The new item is in place by now, so trouble with deleting the old one is not reported.
  removeFile(aside);
  return {};
}

bool isBelow(const fs::path& item, const fs::path& folder) {
  // Compares whole names, not letters: "/a/b" is below "/a", but "/ab" is not. A path also counts
  // as below itself.
  return std::mismatch(folder.begin(), folder.end(), item.begin(), item.end()).first == folder.end();
}

// What copying and moving refuse, or have nothing to do for.
enum class Relation { apart, same, nested };
Relation relationOf(const std::string& from, const std::string& to) {
  std::error_code error;
  // Links to one file are the same item, whatever their paths. If the target doesn't exist yet
  // this sets an error, and the paths decide.
  if (fs::equivalent(from, to, error) && !error) return Relation::same;
  const fs::path a = fs::weakly_canonical(from, error), b = fs::weakly_canonical(to, error);
  // Both directions are refused: a folder copied into itself would meet its own copy, and a target
  // that holds the source would be replaced together with it.
  return isBelow(a, b) || isBelow(b, a) ? Relation::nested : Relation::apart;
}

}  // namespace

FileFacts factsOf(const std::string& path) {
  struct stat facts {};
  // Follows links, so a link whose target is missing counts as not there.
  if (stat(path.c_str(), &facts) != 0) return {};
  const std::string name = fs::path(trimmed(path)).filename().string();
  return {.exists = true,
          .folder = S_ISDIR(facts.st_mode),
          .hidden = name.starts_with('.') && name != "." && name != "..",
          .size = uint64_t(facts.st_size),
          .modified = facts.st_mtime};
}

std::vector<std::string> entriesOf(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    names.push_back(entry->path().filename().string());
  std::ranges::sort(names, [](const std::string& a, const std::string& b) {  // the file system's order is by hash
    const auto small = [](unsigned char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
    // Names that differ only in case are ordered by their bytes, or sort would take them for
    // equal: "b", "a", "A" become "A", "a", "b". Only ASCII letters are folded.
    return std::ranges::equal(a, b, {}, small, small) ? a < b
                                                      : std::ranges::lexicographical_compare(a, b, {}, small, small);
  });
  return names;
}

std::vector<std::string> filesBelow(const std::string& folder) {
  std::vector<std::string> paths;
  // The second code keeps a failed look at one entry from ending the whole walk.
  std::error_code error, unknown;
  const auto options = fs::directory_options::skip_permission_denied;
  for (fs::recursive_directory_iterator entry(folder, options, error), end; !error && entry != end;
       entry.increment(error))
    if (!entry->is_directory(unknown)) paths.push_back(entry->path().string());
  return paths;
}

uint64_t freeBytesAt(const std::string& path) {
  struct statvfs system {};
  return statvfs(path.c_str(), &system) == 0 ? uint64_t(system.f_bavail) * system.f_frsize : 0;
}

std::optional<std::string> linkTarget(const std::string& path) {
  std::error_code error;
  // With a slash at its end the path would mean the folder behind the link, not the link.
  if (!fs::is_symlink(fs::symlink_status(trimmed(path), error))) return std::nullopt;
  const fs::path end = fs::canonical(path, error);
  return error ? std::nullopt : std::optional(end.string());
}

bool makeFolders(const std::string& path) {
  std::error_code error;
  fs::create_directories(trimmed(path), error);
  // What counts is that the folder is there now, whether it was made here or before.
  return fs::is_directory(path, error);
}

std::error_code copyFile(const std::string& source, const std::string& target, IfExists ifExists) {
  std::error_code error;
  // A link given as the source is followed, so its target is copied; links inside a copied folder
  // stay links.
  const std::string from = fs::canonical(source, error).string(), to = trimmed(target);
  if (error) return error;
  switch (relationOf(from, to)) {
    case Relation::same:
      return {};
    case Relation::nested:
      return std::make_error_code(std::errc::invalid_argument);
    case Relation::apart:
      break;
  }
  const std::string copy = neighbourOf(to);
  const bool folder = fs::is_directory(from, error);
  if (folder) {
    fs::copy(from, copy, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
    // fsync on a folder would not cover the files in it, so the whole file system is flushed.
    if (!error) error = flush(copy, syncfs);
  } else {
    fs::copy_file(from, copy, error);
    if (!error) error = flush(copy, fsync);
  }
  if (std::error_code ignored; !error) fs::last_write_time(copy, fs::last_write_time(from, ignored), ignored);
  if (!error) error = install(copy, to, ifExists);
  if (error)
    removeFile(copy);
  else
    flushFolderOf(to);
  return error;
}

std::error_code moveFile(const std::string& source, const std::string& target, IfExists ifExists) {
  const std::string from = trimmed(source), to = trimmed(target);
  switch (relationOf(from, to)) {
    case Relation::same:
      return {};
    case Relation::nested:
      return std::make_error_code(std::errc::invalid_argument);
    case Relation::apart:
      break;
  }
  std::error_code error = install(from, to, ifExists);
  // A rename can't cross file systems. Then the item is copied, and the source goes only once the
  // copy is in place; if that removal fails, the error comes back although the target is complete.
  if (error != std::errc::cross_device_link) return error;
  error = copyFile(from, to, ifExists);
  return error ? error : removeFile(from);
}

std::error_code removeFile(const std::string& path) {
  const std::string item = trimmed(path);
  struct stat facts {};
  // remove_all doesn't treat a missing item as an error, so this check reports it. lstat sees a
  // link itself, which is then removed without its target.
  if (lstat(item.c_str(), &facts) != 0) return lastError();
  std::error_code error;
  fs::remove_all(item, error);
  return error;
}

std::optional<std::string> readFile(const std::string& path, uint64_t limit) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe must not make the caller wait
  if (file < 0) return std::nullopt;
  struct stat facts {};
  std::optional<std::string> content;
  if (fstat(file, &facts) == 0 && S_ISREG(facts.st_mode) && uint64_t(facts.st_size) <= limit) {
    content.emplace();
    char block[65536];
    ssize_t got = 0;
    while (content->size() <= limit && (got = read(file, block, sizeof block)) > 0) content->append(block, size_t(got));
    // The limit is checked again because a file may grow while it is read, or hold more than the
    // size it states.
    if (got < 0 || content->size() > limit) content.reset();
  }
  close(file);
  return content;
}

bool haveSameBytes(const std::string& a, const std::string& b) {
  if (factsOf(a).size != factsOf(b).size) return false;
  constexpr std::streamsize kBlock = 65536;
  std::ifstream fileA(a, std::ios::binary), fileB(b, std::ios::binary);
  std::string blockA(kBlock, 0), blockB(kBlock, 0);
  while (fileA && fileB) {
    fileA.read(blockA.data(), kBlock);
    fileB.read(blockB.data(), kBlock);
    // Whole blocks can be compared even after a short last read: behind its end both still hold
    // the same bytes from the round before, or zeros.
    if (fileA.gcount() != fileB.gcount() || blockA != blockB) return false;
  }
  // A file that could not be opened or read has not reached its end, so the answer is false; two
  // empty files are equal.
  return fileA.eof() && fileB.eof();
}

std::error_code writeFile(const std::string& path, std::string_view content) {
  // Until commit() succeeds, each return below leaves the old file untouched, and the destructor
  // deletes the unfinished one.
  FileReplacement replacement(path);
  const int file = open(replacement.path().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (file < 0) return lastError();
  std::error_code error;
  while (!content.empty() && !error) {
    const ssize_t written = write(file, content.data(), content.size());
    // write() may take only a part; the loop goes on with the rest.
    if (written >= 0)
      content.remove_prefix(size_t(written));
    else if (errno != EINTR)
      error = lastError();
  }
  // Some file systems report a failed write only on closing.
  if (close(file) != 0 && !error) error = lastError();
  return error ? error : replacement.commit();
}

// A link is followed to its end, so that the file behind it is replaced and the link survives. The
// new file lies beside that end, where a rename can reach it.
FileReplacement::FileReplacement(const std::string& target)
    : target_(linkTarget(target).value_or(target)), path_(neighbourOf(target_)) {
  removeLeftovers(fs::path(target_).parent_path());
}

FileReplacement::~FileReplacement() {
  if (!path_.empty()) unlink(path_.c_str());
}

std::error_code FileReplacement::commit() {
  struct stat old {};
  // The new file takes over the old one's permissions before it becomes visible; the mask drops
  // the file type, so 0100644 gives 0644.
  if (stat(target_.c_str(), &old) == 0 && chmod(path_.c_str(), old.st_mode & 07777) != 0) return lastError();
  // The content must be on the disk before the rename, or a crash could leave the new name with
  // incomplete content. The caller has to have written everything by now.
  if (std::error_code error = flush(path_, fsync)) return error;
  if (rename(path_.c_str(), target_.c_str()) != 0) return lastError();
  // From here on the destructor has nothing to delete.
  path_.clear();
  flushFolderOf(target_);
  return {};
}

}  // namespace platform
