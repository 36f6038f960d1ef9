#pragma once
#include <string>
#include <string_view>

namespace platform {

// Where all that we have to say goes: into the log file while one is open, else to standard output. Any thread that
// doesn't render; the texts of two threads don't mix.
void writeLog(std::string_view text);

// Keeps the log file open. A process has one: the first LogFile opens it, and it is closed with the last, so each
// instance of a plug-in may hold one. Standard output and error stay as they are: they may be a host's.
class LogFile {
 public:
  explicit LogFile(const std::string& path);  // the log of the run before is kept beside it, as path + ".last"
  ~LogFile();
  LogFile(const LogFile&) = delete;

  // For our own program only: what libraries print goes into the file too, until the process ends.
  void takeOverStandardStreams();
};

}  // namespace platform
