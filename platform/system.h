#pragma once
#include <cstdint>
#include <ctime>
#include <string>

namespace platform {

void osVersion(int& major, int& minor, int& fix);  // of the kernel
uint64_t physicalMemory();                         // bytes
std::string hostProgramName();                     // file name of the running program: in a plug-in, that of its host

// strftime text of the local time, with English names whatever the locale: "%d%b%y-%H%M%S" gives "07Mar25-142501".
std::string localTime(const char* format, std::time_t when = std::time(nullptr));

}  // namespace platform
