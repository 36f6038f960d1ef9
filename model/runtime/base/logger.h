#pragma once
#include <cstdio>

#include "model/runtime/base/string.h"

namespace quarlo_base {

// A file of its own for the blocks of text that a domain is sent (see Domain::setLogger). Not for a thread that
// renders. No call adds a line end, and none writes while no file is open.
class Logger : public Class<Logger, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("logr"), "Logger", "Logger"};
  static Logger* newLogger(MemoryManager*, String* fileName);
  void fields(Fields& f) override { f.own(fileName_); }
  void print() const override { quarlo_base::print("Logger"); }

  void openLogFile();  // replaces a file that is there
  void closeLogFile();
  void log(unsigned level, const char* format, va_list);  // the level's prefix and the text, without time or domain
  void logBulk(const char* text);
  void flushLogFile();

  // A line as log() writes it, cut to `size` with its zero. Answers its length.
  static unsigned logToBuffer(char* buffer, unsigned size, unsigned level, const char* format, va_list);
  // A line with domain, time and level: where all others go, or to standard error.
  static void logToStdOut(unsigned domainId, unsigned level, const char* format, va_list arguments) {
    printLine(domainId, level, format, arguments);
  }
  static void logToStdErr(unsigned domainId, unsigned level, const char* format, va_list);

 protected:
  void deInit() override { closeLogFile(); }

 private:
  Ref<String> fileName_;
  std::FILE* file_ = nullptr;
};

}  // namespace quarlo_base
