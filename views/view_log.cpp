/*
 * Each levelled method formats its arguments through one shared function, which drops lines below
 * the object's effective level and passes the rest to the platform log.
 */
#include "views/view_log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <string>

#include "platform/log_file.h"

namespace {

std::atomic<int> level{3};

enum Level { Debug = 2, Info, Warn, Error, UserWarn, UserError, Panic };
// Indexed by Level, so the order must match; the two empty entries fill 0 and 1.
constexpr const char* kPrefixes[] = {"", "", "    ", "INF ", "WRN ", "ERR ", "UWRN ", "UERR ", "PNK  "};

void writeLine(const ViewLog& log, Level of, const char* format, va_list arguments) {
  // An equal level passes: at 3, Info is written and Debug dropped.
  if (log.effLogLevel() > of) return;
  char text[1024];
  // Cuts text to 1023 characters; a line end lost that way is added back below.
  std::vsnprintf(text, sizeof text, format, arguments);
  std::string line = std::string(kPrefixes[of]) + text;
  if (!line.ends_with('\n')) line += '\n';
  platform::writeLog(line);
}

}  // namespace

void ViewLog::setLogLevel(int newLevel) { level = newLevel; }
// 0 gives Error (5), which still lets UserWarn, UserError and Panic through.
void ViewLog::setLogLevelFromPrefs(int preference) { level = preference == 0 ? Error : preference == 1 ? Info : Debug; }
int ViewLog::logLevel() { return level; }

// va_start works only inside the variadic function itself, so every method needs this body.
#define LEVELLED(name, of)                            \
  void ViewLog::name(const char* format, ...) const { \
    va_list arguments;                                \
    va_start(arguments, format);                      \
    writeLine(*this, of, format, arguments);          \
    va_end(arguments);                                \
  }
LEVELLED(debug, Debug)
LEVELLED(info, Info)
LEVELLED(warn, Warn)
LEVELLED(error, Error)
LEVELLED(userWarn, UserWarn)
LEVELLED(userError, UserError)
LEVELLED(panic, Panic)
#undef LEVELLED
