#include "model/runtime/base/logger.h"

#include <cstring>

#include "platform/system.h"

namespace quarlo_base {

namespace {
const char* filePrefixOf(unsigned level) {
  constexpr const char* kOfLevel[] = {"", "", "     ", "INFO ", "WARN ", "ERR  ", "UWRN ", "UERR ", "PNK  "};
  return level < std::size(kOfLevel) ? kOfLevel[level] : "";
}
}  // namespace

Logger* Logger::newLogger(MemoryManager* mm, String* fileName) {
  Logger* logger = make(mm);
  logger->fileName_ = fileName;
  return logger;
}

void Logger::openLogFile() {
  if (!fileName_) return;
  closeLogFile();
  quarlo_base::print("Logger.openLogFile: %s\n", fileName_->getCString());
  file_ = std::fopen(fileName_->getCString(), "we");
}

void Logger::closeLogFile() {
  if (!file_) return;
  quarlo_base::print("Logger.closeLogFile: %s\n", fileName_->getCString());
  std::fclose(std::exchange(file_, nullptr));
}

void Logger::log(unsigned level, const char* format, va_list arguments) {
  if (!file_) return;
  std::fputs(filePrefixOf(level), file_);
  std::vfprintf(file_, format, arguments);
  flushLogFile();
}

void Logger::logBulk(const char* text) {
  if (file_) std::fputs(text, file_);
  flushLogFile();
}

void Logger::flushLogFile() {
  if (file_) std::fflush(file_);
}

unsigned Logger::logToBuffer(char* buffer, unsigned size, unsigned level, const char* format, va_list arguments) {
  if (size == 0) return 0;
  std::snprintf(buffer, size, "%s", filePrefixOf(level));
  const size_t prefix = std::strlen(buffer);
  std::vsnprintf(buffer + prefix, size - prefix, format, arguments);
  return unsigned(std::strlen(buffer));
}

void Logger::logToStdErr(unsigned domainId, unsigned level, const char* format, va_list arguments) {
  std::fprintf(stderr, "[%3u] ", domainId);
  if (level >= kLogDebug && level <= kLogPanic) {
    std::fprintf(stderr, "%s %s", platform::localTime("%H:%M:%S").c_str(),
                 level == kLogDebug ? "SERR " : filePrefixOf(level));
  }
  std::vfprintf(stderr, format, arguments);
}

}  // namespace quarlo_base
