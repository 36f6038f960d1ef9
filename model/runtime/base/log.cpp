#include "model/runtime/base/log.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>

#include "model/runtime/base/domain.h"
#include "platform/log_file.h"
#include "platform/system.h"

namespace quarlo_base {

namespace {

constexpr const char* kPrefixes[] = {"", "TRACE ", "     ", "INFO ", "WARN ", "ERR  ", "UWRN ", "UERR ", "PANIC  "};

double secondsSince1970() {
  return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

double millisecondsWithin(double time) { return 1000 * std::fmod(time, 1); }

std::string formattedV(const char* format, va_list arguments) {
  va_list forSize;
  va_copy(forSize, arguments);
  std::string text(size_t(std::max(0, std::vsnprintf(nullptr, 0, format, forSize))), 0);
  va_end(forSize);
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  return text;
}

std::string headOfLine(unsigned domainId, unsigned level, double time) {
  char domain[16], milliseconds[16] = "";
  std::snprintf(domain, sizeof domain, "[%3u] ", domainId);
  if (level < kLogTrace || level > kLogPanic) return domain;
  if (level == kLogTrace) std::snprintf(milliseconds, sizeof milliseconds, "%10.2f ", millisecondsWithin(time));
  return domain + platform::localTime("%H:%M:%S ", std::time_t(time)) + milliseconds + kPrefixes[level];
}

LogRing* currentRing() {
  Domain* domain = Domain::current();
  return domain ? domain->logRing() : nullptr;
}

}  // namespace

void printV(const char* format, va_list arguments) {
  if (LogRing* ring = currentRing()) return ring->add(0, 0, format, arguments);
  platform::writeLog(formattedV(format, arguments));
}

void print(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  printV(format, arguments);
  va_end(arguments);
}

void printLine(unsigned domainId, unsigned level, const char* format, va_list arguments) {
  if (LogRing* ring = currentRing()) return ring->add(domainId, level, format, arguments);
  platform::writeLog(headOfLine(domainId, level, secondsSince1970()) + formattedV(format, arguments));
}

void logLine(LogLevel level, const char* format, ...) {
  const Domain* domain = Domain::current();
  if (domain && domain->getLogLevel() > level) return;
  va_list arguments;
  va_start(arguments, format);
  printLine(domain ? domain->getDomainId() : 0, level, format, arguments);
  va_end(arguments);
}

void printTime() {
  const double now = secondsSince1970();
  if (currentRing())
    return print("TIME: %.0f %10.2f\n", std::floor(now), millisecondsWithin(now));  // dates take a lock
  print("TIME: %s %10.2f\n", platform::localTime("%d%b%y-%H:%M:%S", std::time_t(now)).c_str(), millisecondsWithin(now));
}

void print4Chars(uint32_t value) {
  char text[5] = {};
  for (int i = 0; i < 4; ++i, value >>= 8) text[i] = uint8_t(value) >= ' ' && uint8_t(value) <= '~' ? char(value) : '.';
  print("%s", text);
}

void dumpMemory(const void* address, size_t length) {
  constexpr size_t kLine = 16;
  print("dump mem at : %p for %zu (%zu) bytes\n", address, length, (length + kLine - 1) / kLine * kLine);
  for (size_t at = 0; at < length; at += kLine) {
    int32_t words[4] = {};  // the last line is filled up with zeros
    std::memcpy(words, static_cast<const char*>(address) + at, std::min(kLine, length - at));
    print("%12d %12d %12d %12d   |", words[0], words[1], words[2], words[3]);
    for (const int32_t word : words) print4Chars(uint32_t(word));
    print("|\n");
  }
  print("\n");
}

LogRing::LogRing() : entries_(new Ring()) {}  // zeroed: the render thread finds its pages there

void LogRing::add(unsigned domainId, unsigned level, const char* format, va_list arguments) {
  const bool hadRoom = entries_->write([&](Entry& entry) {
    entry.time = secondsSince1970();
    entry.domainId = domainId;
    entry.level = level;
    std::vsnprintf(entry.text, sizeof entry.text, format, arguments);
  });
  if (!hadRoom) lost_.fetch_add(1, std::memory_order_relaxed);
}

void LogRing::writeOut() {
  entries_->read([](const Entry& entry) {
    platform::writeLog(entry.level ? headOfLine(entry.domainId, entry.level, entry.time) + entry.text : entry.text);
  });
  if (const size_t lost = lost_.exchange(0, std::memory_order_relaxed))
    platform::writeLog(std::to_string(lost) + " log lines lost\n");
}

}  // namespace quarlo_base
