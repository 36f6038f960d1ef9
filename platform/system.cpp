#include "platform/system.h"

#include <locale.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

namespace platform {

void osVersion(int& major, int& minor, int& fix) {
  major = minor = fix = 0;
  utsname system{};
  if (uname(&system) == 0) std::sscanf(system.release, "%d.%d.%d", &major, &minor, &fix);
}

uint64_t physicalMemory() { return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGE_SIZE)); }

std::string hostProgramName() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error).filename().string();
}

std::string localTime(const char* format, std::time_t when) {
  static const locale_t english = newlocale(LC_ALL_MASK, "C", nullptr);
  std::tm local{};
  localtime_r(&when, &local);
  char text[256];
  return {text, strftime_l(text, sizeof text, format, &local, english)};
}

}  // namespace platform
