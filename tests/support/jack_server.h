#pragma once
#include <fcntl.h>
#include <jack/jack.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>

#include "support/other_programs.h"

// A JACK server of the test's own, without a sound card. It is the default server of this process while it lives.
class JackServer {
 public:
  explicit JackServer(unsigned frames = 256) {
    takePlace();
    setenv("JACK_DEFAULT_SERVER", kName, 1);
    setenv("JACK_NO_AUDIO_RESERVATION", "1", 1);
    for (int starts = 0; starts < 5 && !start(frames); ++starts) end(SIGKILL);
  }
  ~JackServer() {
    end(SIGTERM);
    unsetenv("JACK_DEFAULT_SERVER");
    close(place_);
  }
  JackServer(const JackServer&) = delete;

  void kill() { end(SIGKILL); }  // as a crash
  void quit() { ::kill(pid_, SIGTERM); }
  void hang() { ::kill(pid_, SIGSTOP); }
  void goOn() { ::kill(pid_, SIGCONT); }

  static const char* whyUnusable() {  // a reason to skip the test; null: there is none
#ifdef __SANITIZE_THREAD__
    return "the server's library shares memory in ways that the thread sanitizer can't see";
#else
    return isInstalled("jackd") ? nullptr : "jackd is not installed";
#endif
  }

 private:
  static constexpr const char* kName = "test";
  // On a busy machine a server may end, or hang, before it serves anybody.
  bool start(unsigned frames) {
    const std::string size = std::to_string(frames);
    const pid_t parent = getpid();
    pid_ = fork();
    if (pid_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      if (getppid() != parent) _exit(1);
      const int silence = open("/dev/null", O_RDWR);
      for (int fd : {0, 1, 2}) dup2(silence, fd);
      execlp("jackd", "jackd", "--no-realtime", "--sync", "-n", kName, "-d", "dummy", "-r", "48000", "-p", size.c_str(),
             nullptr);
      _exit(127);
    }
    for (int tries = 0; tries < 60; ++tries) {
      if (answers()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return false;
  }
  // Servers of one user share files, and take each other's away when they end: there is one at a time, whatever test
  // process it belongs to.
  void takePlace() {
    const auto file = std::filesystem::temp_directory_path() / ("jack-" + std::to_string(getuid()) + "-" + kName);
    place_ = open(file.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    flock(place_, LOCK_EX);
  }
  // Asked by another process: with each new client the library frees this one's dead clients, behind their owners'
  // backs.
  static bool answers() { return std::system("jack_lsp > /dev/null 2>&1") == 0; }
  void end(int signal) {
    if (pid_ <= 0) return;
    ::kill(pid_, signal);
    for (int tries = 0; waitpid(pid_, nullptr, WNOHANG) == 0; ++tries) {
      if (tries == 300) ::kill(pid_, SIGKILL);
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    pid_ = 0;
  }

  int place_ = -1;
  pid_t pid_ = 0;
};
