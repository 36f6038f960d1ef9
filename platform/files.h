#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

// Nothing here throws; a default std::error_code is success. Any thread but the render thread.
namespace platform {

struct FileFacts {
  bool exists = false, folder = false, hidden = false;  // hidden: the name begins with a point
  uint64_t size = 0;
  int64_t modified = 0;  // seconds since 1970
};
FileFacts factsOf(const std::string& path);                      // links followed; a missing file has default facts
std::vector<std::string> entriesOf(const std::string& folder);   // names, from A to Z whatever their case
std::vector<std::string> filesBelow(const std::string& folder);  // full paths of the whole tree, links not followed
uint64_t freeBytesAt(const std::string& path);                   // for this user, on the file system of the path
std::optional<std::string> linkTarget(const std::string& path);  // end of the chain; none: no link, or a broken one

bool makeFolders(const std::string& path);  // with missing parents; whether a folder is there afterwards

// Files and whole folders. The new item appears at `to` whole or not at all, and a failure keeps what was there.
// Onto itself, by whatever path: success, nothing done.
enum class IfExists { replace, fail };
std::error_code copyFile(const std::string& from, const std::string& to, IfExists = IfExists::replace);
std::error_code moveFile(const std::string& from, const std::string& to, IfExists = IfExists::replace);
std::error_code removeFile(const std::string& path);  // a folder with all that is in it; missing = an error

std::optional<std::string> readFile(const std::string& path, uint64_t limit);  // none: unreadable, or longer than limit
std::error_code writeFile(const std::string& path, std::string_view content);  // through a FileReplacement
bool haveSameBytes(const std::string& a, const std::string& b);                // false: also if one is unreadable

// New content for a file that appears whole or not at all: write to path(), close it, then commit(). Without commit
// the destructor drops what was written and the old file stays.
class FileReplacement {
 public:
  explicit FileReplacement(const std::string& target);  // a link is followed: its end is replaced, the link stays
  ~FileReplacement();
  FileReplacement(const FileReplacement&) = delete;
  FileReplacement& operator=(const FileReplacement&) = delete;
  const std::string& path() const { return path_; }  // a new name in the target's folder; nothing is there yet
  std::error_code commit();                          // flush to disk, take over the old file's rights, rename

 private:
  std::string target_, path_;
};

}  // namespace platform
