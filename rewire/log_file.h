#pragma once
#include <string>

namespace rewire {

// While it exists, what the process prints goes to a file: a host shows nobody what a device has to say.
class LogFile {
 public:
  explicit LogFile(const std::string& path);  // the last one is kept beside it
  ~LogFile();
  LogFile(const LogFile&) = delete;

 private:
  int output_ = -1, errors_ = -1;  // where they went before
};

}  // namespace rewire
