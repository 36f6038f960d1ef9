/*
 * Asks the kernel and the C library about the machine, the running program, other processes and
 * the local time. The functions stand alone, except that isRunning() builds a process's mark anew
 * through processMark() and compares.
 */
#include "platform/system.h"

#include <locale.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>

namespace platform {

void osVersion(int& major, int& minor, int& fix) {
  major = minor = fix = 0;
  utsname system{};
  // What doesn't match stays 0: "6.8.0-45-generic" gives 6, 8 and 0, "6.8" leaves the last at 0.
  if (uname(&system) == 0) std::sscanf(system.release, "%d.%d.%d", &major, &minor, &fix);
}

uint64_t physicalMemory() { return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE)); }

std::string hostProgramName() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error).filename().string();
}

std::string processMark(int process) {
  if (process <= 0) process = getpid();
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(
      std::fopen(("/proc/" + std::to_string(process) + "/stat").c_str(), "r"), std::fclose);
  char text[1024] = {};
  if (!file || !std::fgets(text, sizeof text, file.get())) return "";
  // A program's name may itself hold spaces and brackets, so the fields are counted from the last
  // bracket.
  const char* const afterName = std::strrchr(text, ')');  // which may hold anything
  char state = 0;
  unsigned long long start = 0;
  if (!afterName ||
      std::sscanf(afterName, ") %c%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%*s%llu", &state, &start) != 2)
    return "";
  // A zombie still has its entry in /proc, but counts as ended.
  return state == 'Z' || state == 'X' ? "" : std::to_string(process) + "-" + std::to_string(start);
}

bool isRunning(const std::string& mark) {
  const int process = std::atoi(mark.c_str());
  // atoi stops at the dash, so "4711-93812" asks for 4711; a later process of that number has
  // another start and doesn't match.
  return process > 0 && processMark(process) == mark;
}

std::string localTime(const char* format, std::time_t when) {
  static const locale_t english = newlocale(LC_ALL_MASK, "C", nullptr);
  std::tm local{};
  localtime_r(&when, &local);
  char text[256];
  return {text, strftime_l(text, sizeof text, format, &local, english)};
}

}  // namespace platform
