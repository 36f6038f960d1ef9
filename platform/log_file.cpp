/*
 * Writes log text to one file for the whole process, or to stdout while none is open. The first
 * LogFile opens it and the last one to go closes it; those between are only counted, and their
 * paths ignored. One mutex covers all of this.
 */
#include "platform/log_file.h"

#include <unistd.h>

#include <cstdio>
#include <mutex>
#include <utility>

#include "platform/files.h"

namespace platform {
namespace {

constexpr size_t kMostInFile = 50'000'000;  // whoever sends us errors must not fill the disk

struct ProcessLog {
  std::mutex mutex;
  std::FILE* file = nullptr;
  int numHolders = 0;
  size_t room = 0;  // bytes
};
// Initialised at compile time, so constructors of other static objects can log already.
constinit ProcessLog processLog;

}  // namespace

void writeLog(std::string_view text) {
  const std::lock_guard lock(processLog.mutex);
  if (!processLog.file) {
    std::fwrite(text.data(), 1, text.size(), stdout);
    return;
  }
  if (processLog.room == 0) return;
  // With 10 bytes of room, 9 still fit; 10 bring the closing notice instead, and the room drops to
  // 0, which silences all later texts.
  const bool fits = text.size() < processLog.room;
  processLog.room -= fits ? text.size() : processLog.room;
  if (!fits) text = "THE LOG IS FULL AND ENDS HERE\n";
  std::fwrite(text.data(), 1, text.size(), processLog.file);
  std::fflush(processLog.file);  // the last lines before a crash are the ones that are wanted
}

LogFile::LogFile(const std::string& path) {
  const std::lock_guard lock(processLog.mutex);
  if (processLog.numHolders++ > 0) return;
  if (!path.empty()) {
    // Keeps the previous log under a second name. A failure is ignored, as there may be no earlier
    // one.
    moveFile(path, path + ".last");
    processLog.file = std::fopen(path.c_str(), "ae");
    processLog.room = kMostInFile;
  }
  if (!processLog.file) std::fputs("ERR: can't setup log file!\n", stderr);
}

LogFile::~LogFile() {
  const std::lock_guard lock(processLog.mutex);
  if (--processLog.numHolders == 0 && processLog.file) std::fclose(std::exchange(processLog.file, nullptr));
}

void LogFile::takeOverStandardStreams() {
  const std::lock_guard lock(processLog.mutex);
  if (!processLog.file) return;
  // Text still in buffers goes to the old targets before they are switched.
  std::fflush(nullptr);
  dup2(fileno(processLog.file), STDOUT_FILENO);
  // Without a buffer, printed text keeps its order among the lines that writeLog() flushes to the
  // same file.
  std::setvbuf(stdout, nullptr, _IONBF, 0);
  if (dup2(STDOUT_FILENO, STDERR_FILENO) < 0) std::puts("ERR: can't redirect stderr to std out!");
}

}  // namespace platform
