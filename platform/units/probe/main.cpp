// The probe (see ProbeProcess). Whatever goes wrong here ends it, and that is its answer.
#include <fcntl.h>
#include <malloc.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>
#include <sstream>

#include "platform/units/lv2/lv2_probe.h"
#include "platform/units/probe_process.h"

int main() {
  constexpr int kReports = platform::ProbeProcess::kReportDescriptor;
  FILE* reports = fdopen(kReports, "w");
  if (!reports) {
    std::fputs("Kaleidorum starts this program itself, to try plug-ins.\n", stderr);
    return 1;
  }
  fcntl(kReports, F_SETFD, FD_CLOEXEC);
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // a plug-in that hangs doesn't outlive a program that has crashed
  const rlimit noCoreFile{0, 0};
  setrlimit(RLIMIT_CORE, &noCoreFile);

  // A new process's memory is all zeros, that of the program is not: a plug-in that counts on zeros is to fail here.
  constexpr int kUsedMemory = 0xA5;
  mallopt(M_PERTURB, kUsedMemory);

  std::ostringstream text;
  text << std::cin.rdbuf();
  if (const auto request = platform::parsePropertyList(text.view()))
    platform::answerLv2Request(*request, [reports](const platform::PropertyList& report) {
      const std::string xml = platform::propertyListText(report).value_or("");
      std::fwrite(xml.c_str(), 1, xml.size() + 1, reports);
      std::fflush(reports);
    });
  _exit(0);  // what plug-ins have left for the end of the process is not run
}
