#pragma once
#include <atomic>
#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "model/runtime/base/slot_ring.h"

namespace quarlo_base {

enum LogLevel : unsigned {
  kLogTrace = 1,
  kLogDebug = 2,
  kLogInfo = 3,
  kLogWarn = 4,
  kLogError = 5,
  kLogUserWarn = 6,
  kLogUserError = 7,
  kLogPanic = 8
};

// Everything that the engine has to say goes through here, to the log file or to standard output (platform::writeLog):
// a domain that renders puts it into its ring, all others write at once.
[[gnu::format(printf, 1, 2)]] void print(const char* format, ...);
void printV(const char* format, va_list);

// A line with its domain, time and level: "[  2] 14:03:07 ERR  ...".
void printLine(unsigned domainId, unsigned level, const char* format, va_list);
// The same for code that is no object: in the name of the calling thread's domain, if its level allows.
[[gnu::format(printf, 2, 3)]] void logLine(LogLevel, const char* format, ...);

void printTime();                                     // "TIME: 07Mar25-14:03:07     512.25", with the milliseconds
void print4Chars(uint32_t value);                     // lowest byte first; a point for what can't be printed
void dumpMemory(const void* address, size_t length);  // sixteen bytes a line, as numbers and as characters

// What a render thread wants to say, kept until another thread writes it out. One writer, one reader.
class LogRing {
 public:
  LogRing();
  void add(unsigned domainId, unsigned level, const char* format,
           va_list);  // the render thread; level 0: text as it is
  void writeOut();    // another thread

 private:
  struct Entry {
    double time;  // seconds since 1970
    unsigned domainId, level;
    char text[488];
  };
  using Ring = SlotRing<Entry, 1024>;
  std::unique_ptr<Ring> entries_;
  std::atomic<size_t> lost_{0};
};

}  // namespace quarlo_base
