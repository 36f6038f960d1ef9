#pragma once
#include <atomic>

// What threads did while a RealtimeScope marked them. All stays 0 in sanitized builds, which bring their own malloc.
struct RealtimeFaults {
  std::atomic<int> allocations{0}, frees{0}, locks{0};  // locks: those that may wait; a try never counts
  int total() const { return allocations + frees + locks; }
};

// Marks the calling thread as real-time for the scope's life. Where the first fault came from is written to stderr as
// addresses for `addr2line -Cfie`.
class RealtimeScope {
 public:
  explicit RealtimeScope(RealtimeFaults& faults);
  ~RealtimeScope();
  RealtimeScope(const RealtimeScope&) = delete;
  RealtimeScope& operator=(const RealtimeScope&) = delete;

 private:
  RealtimeFaults* outer_;
};
