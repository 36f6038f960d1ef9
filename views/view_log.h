#pragma once

// Levelled lines on standard output, for everything that draws. A format's own line end is optional.
class ViewLog {
 public:
  static void setLogLevel(int level);                // of the whole program; 3 until told otherwise
  static void setLogLevelFromPrefs(int preference);  // "LogLevel": 0 errors only, 1 the usual, else all
  static int logLevel();

  virtual int effLogLevel() const { return logLevel(); }

  [[gnu::format(printf, 2, 3)]] void debug(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void info(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void warn(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void error(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void userWarn(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void userError(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void panic(const char* format, ...) const;

 protected:
  ~ViewLog() = default;
};
