#pragma once
#include <cstdint>
#include <ctime>
#include <string>

namespace platform {

void osVersion(int& major, int& minor, int& fix);  // of the kernel
uint64_t physicalMemory();                         // bytes
std::string hostProgramName();                     // file name of the running program: in a plug-in, that of its host

// A process by its number and its start, "4711-93812": numbers are given again. Without a number this one; "": it does
// not run.
std::string processMark(int process = 0);
bool isRunning(const std::string& processMark);

// strftime text of the local time, with English names whatever the locale: "%d%b%y-%H%M%S" gives "07Mar25-142501".
std::string localTime(const char* format, std::time_t when = std::time(nullptr));

}  // namespace platform
