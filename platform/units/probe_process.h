#pragma once
#include <sys/types.h>

#include <chrono>
#include <deque>
#include <string>

#include "platform/property_list.h"

namespace platform {

// One run of the probe: the program that reads and loads the plug-ins of others first, so that one which crashes or
// hangs takes nothing with it. It reads its request from its standard input, and writes reports, each ended by a zero,
// to a pipe of their own: plug-ins print. At its end it is killed, with whatever it has started.
class ProbeProcess {
 public:
  static constexpr int kReportDescriptor = 3;
  static std::string installedProgram();  // "": there is none

  ProbeProcess(const std::string& program, const PropertyList& request, std::chrono::milliseconds longestSilence);
  ~ProbeProcess();
  ProbeProcess(const ProbeProcess&) = delete;
  bool hasStarted() const { return id_ > 0; }

  std::optional<PropertyList> takeReport();  // never waits
  std::optional<PropertyList> awaitReport();
  bool isOver() const { return over_ && reports_.empty(); }  // no report will come: it has ended, or is silent too long
  bool wasTooSlow() const { return tooSlow_; }               // the latter

 private:
  using Clock = std::chrono::steady_clock;
  void start(const std::string& program, int request, int reportPipe);
  void read();

  const std::chrono::milliseconds longestSilence_;
  Clock::time_point lastHeard_ = Clock::now();
  pid_t id_ = -1;
  int pipe_ = -1;
  bool over_ = false, tooSlow_ = false;
  std::string unfinished_;
  std::deque<PropertyList> reports_;
};

}  // namespace platform
