#include "model/runtime/base/log.h"

#include <cstdio>
#include <cstring>
#include <ctime>

#include "model/runtime/base/domain.h"

namespace quarlo_base {

namespace {

constexpr const char* kPrefixes[] = {"", "TRACE ", "     ", "INFO ", "WARN ", "ERR  ", "UWRN ", "UERR ", "PANIC  "};

const char* prefixOf(unsigned level) { return level < std::size(kPrefixes) ? kPrefixes[level] : ""; }

void writeHead(unsigned domainId, unsigned level, time_t when) {
  tm local{};
  localtime_r(&when, &local);
  char time[16];
  std::strftime(time, sizeof time, "%H:%M:%S", &local);
  std::printf("[%3u] %s %s", domainId, time, prefixOf(level));
}

LogRing* currentRing() {
  Domain* domain = Domain::current();
  return domain ? domain->logRing() : nullptr;
}

}  // namespace

void printV(const char* format, va_list arguments) {
  if (LogRing* ring = currentRing()) {
    ring->add(0, 0, format, arguments);
  } else {
    std::vprintf(format, arguments);
  }
}

void print(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  printV(format, arguments);
  va_end(arguments);
}

void printLine(unsigned domainId, unsigned level, const char* format, va_list arguments) {
  if (LogRing* ring = currentRing()) return ring->add(domainId, level, format, arguments);
  writeHead(domainId, level, std::time(nullptr));
  std::vprintf(format, arguments);
}

LogRing::LogRing() : entries_(new Entry[kEntries]) {}

void LogRing::add(unsigned domainId, unsigned level, const char* format, va_list arguments) {
  const size_t at = written_.load(std::memory_order_relaxed);
  if (at - read_.load(std::memory_order_acquire) == kEntries) {
    lost_.fetch_add(1, std::memory_order_relaxed);
    return;
  }
  Entry& entry = entries_[at % kEntries];
  timespec now{};
  clock_gettime(CLOCK_REALTIME_COARSE, &now);
  entry.time = now.tv_sec;
  entry.domainId = domainId;
  entry.level = level;
  std::vsnprintf(entry.text, sizeof entry.text, format, arguments);
  written_.store(at + 1, std::memory_order_release);
}

void LogRing::writeOut() {
  size_t at = read_.load(std::memory_order_relaxed);
  for (const size_t end = written_.load(std::memory_order_acquire); at != end; ++at) {
    const Entry& entry = entries_[at % kEntries];
    if (entry.level) writeHead(entry.domainId, entry.level, entry.time);
    std::fputs(entry.text, stdout);
    read_.store(at + 1, std::memory_order_release);
  }
  if (const size_t lost = lost_.exchange(0, std::memory_order_relaxed)) std::printf("%zu log lines lost\n", lost);
}

}  // namespace quarlo_base
