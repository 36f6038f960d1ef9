#pragma once
#include <functional>
#include <string>

#include "platform/system.h"

namespace quarlo_model {

// What the program runs on.
class SystemUtils {
 public:
  void readSystemVersion() { platform::osVersion(major_, minor_, fix_); }
  int majorVersion() const { return major_; }  // 0 until it has been read
  int minorVersion() const { return minor_; }
  int fixVersion() const { return fix_; }

  void readSystemMemoryStats() {
    if (const uint64_t bytes = platform::physicalMemory()) totalGigs_ = double(bytes >> 20) / 1024;
  }
  double totalSystemMemoryGigs() const { return totalGigs_; }

 private:
  int major_ = 0, minor_ = 0, fix_ = 0;
  double totalGigs_ = 1;
};

// Tells the start-up window how far a long piece of work has come. Called on the thread that works.
using StatusUpdate = std::function<void(const std::string& text)>;

}  // namespace quarlo_model
