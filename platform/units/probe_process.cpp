/*
 * Runs another program with a request as its input, and collects the reports that it sends back
 * through a pipe. Both takeReport and awaitReport go through read, which cuts what has arrived
 * into reports and notes when no more will come. The end of the pipe, an unreadable or overlong
 * report and too long a silence all count as the end.
 */
#include "platform/units/probe_process.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

namespace platform {

// By the file that holds this code, which may be a library in another maker's program.
std::string ProbeProcess::installedProgram() {
  namespace fs = std::filesystem;
  Dl_info binary{};
  dladdr(reinterpret_cast<const void*>(&ProbeProcess::installedProgram), &binary);
  for (const char* file : {binary.dli_fname ? binary.dli_fname : "", "/proc/self/exe"}) {
    std::error_code failure;
    const fs::path folder = fs::canonical(file, failure).parent_path();
    // From /usr/lib this looks in /usr/lib, /usr/libexec/kaleidorum and /usr. Links are resolved
    // first, so the places are relative to the real file.
    for (const char* place : {".", "../libexec/kaleidorum", ".."})
      if (const fs::path program = folder / place / "kaleidorum-probe"; !failure && access(program.c_str(), X_OK) == 0)
        return program.lexically_normal();
  }
  return "";
}

ProbeProcess::ProbeProcess(const std::string& program, const PropertyList& request,
                           std::chrono::milliseconds longestSilence)
    : longestSilence_(longestSilence) {
  const std::string text = propertyListText(request).value_or("");
  const int file = memfd_create("probe request", MFD_CLOEXEC);  // a pipe would make us wait for its reader
  int ends[2];
  // Unlike write, pwrite leaves the file's position at 0. The child shares that position, and so
  // reads from the start.
  if (file >= 0 && pwrite(file, text.data(), text.size(), 0) == ssize_t(text.size()) && pipe2(ends, O_CLOEXEC) == 0) {
    pipe_ = ends[0];
    fcntl(pipe_, F_SETFL, O_NONBLOCK);
    start(program, file, ends[1]);
    // While we held a writing end, read would never see the pipe's end.
    close(ends[1]);
  }
  if (file >= 0) close(file);
  over_ = !hasStarted();
}

void ProbeProcess::start(const std::string& program, int request, int reportPipe) {
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, request, STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, reportPipe, kReportDescriptor);
  for (const int stream : {STDOUT_FILENO, STDERR_FILENO})
    posix_spawn_file_actions_addopen(&files, stream, "/dev/null", O_WRONLY, 0);
  // Has to follow the copying, as it may close the descriptors copied from.
  posix_spawn_file_actions_addclosefrom_np(&files, kReportDescriptor + 1);  // the sound card, our sockets

  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t none;
  sigemptyset(&none);
  posix_spawnattr_setsigmask(&attributes, &none);
  // A group of its own lets the destructor kill the children of the probe too.
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK);

  char* const arguments[] = {const_cast<char*>(program.c_str()), nullptr};
  if (posix_spawn(&id_, program.c_str(), &files, &attributes, arguments, environ) != 0) id_ = -1;
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
}

ProbeProcess::~ProbeProcess() {
  if (pipe_ >= 0) close(pipe_);
  if (!hasStarted()) return;
  kill(-id_, SIGKILL);
  kill(id_, SIGKILL);  // a plug-in may have left the group
  // Until it has been waited for, its id can't pass to another process, so the kills above hit the
  // right one.
  while (waitpid(id_, nullptr, 0) < 0 && errno == EINTR) {
  }
}

void ProbeProcess::read() {
  constexpr size_t kLongestReport = 64 << 20;
  char block[65536];
  while (!over_ && reports_.empty()) {
    const ssize_t got = ::read(pipe_, block, sizeof block);
    if (got <= 0) {
      // Only a pipe with nothing to read can be too slow. The clock restarts with each whole
      // report, not with mere bytes.
      tooSlow_ = got < 0 && Clock::now() - lastHeard_ > longestSilence_;
      over_ = got == 0 || tooSlow_;
      return;
    }
    unfinished_.append(block, size_t(got));
    // One block may hold several reports: from "A", zero, "B", zero, "C" come two, and "C" waits
    // for its end. A report that can't be parsed ends the run, but those before it can still be
    // taken.
    for (size_t end; !over_ && (end = unfinished_.find('\0')) != std::string::npos; unfinished_.erase(0, end + 1)) {
      std::optional<PropertyList> report = parsePropertyList(std::string_view(unfinished_).substr(0, end));
      if (report) reports_.push_back(std::move(*report));
      over_ = !report;
      lastHeard_ = Clock::now();
    }
    over_ |= unfinished_.size() > kLongestReport;
  }
}

std::optional<PropertyList> ProbeProcess::takeReport() {
  read();
  if (reports_.empty()) return {};
  PropertyList report = std::move(reports_.front());
  reports_.pop_front();
  return report;
}

std::optional<PropertyList> ProbeProcess::awaitReport() {
  constexpr int kLookAgainMs = 50;
  for (;;) {
    if (auto report = takeReport(); report || isOver()) return report;
    pollfd waited{pipe_, POLLIN, 0};
    // The wait is short because silence wakes nobody: only the next look finds that it has lasted
    // too long.
    poll(&waited, 1, kLookAgainMs);
  }
}

}  // namespace platform
