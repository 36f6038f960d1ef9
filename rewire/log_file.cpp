/*
 * Sends standard output and standard error to a file for the object's lifetime, then puts them
 * back.
 */
#include "rewire/log_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include "platform/files.h"

namespace rewire {

LogFile::LogFile(const std::string& path) {
  platform::moveFile(path, path + ".last");
  const int file = path.empty() ? -1 : open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file < 0) {
    std::printf("ERR: can't setup log file!\n");
    return;
  }
  // Text still buffered belongs to the old destination, so it must leave before the descriptors
  // change.
  std::fflush(nullptr);
  output_ = fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, 3);
  errors_ = fcntl(STDERR_FILENO, F_DUPFD_CLOEXEC, 3);
  dup2(file, STDOUT_FILENO);
  dup2(file, STDERR_FILENO);
  close(file);
}

LogFile::~LogFile() {
  std::fflush(nullptr);
  for (const auto& [before, now] : {std::pair(output_, STDOUT_FILENO), std::pair(errors_, STDERR_FILENO)}) {
    // Nothing was saved for this one, so there is nothing to put back.
    if (before < 0) continue;
    dup2(before, now);
    close(before);
  }
}

}  // namespace rewire
