#pragma once
#include <atomic>
#include <cstddef>

namespace quarlo_model {

// The memory of long samples. Buffers on several threads can show the same. When the last of them has let go, whoever
// it was, the sample service gives the pages back to the system: no other thread waits for that.
class alignas(64) SamplePages {
 public:
  static SamplePages* alloc(size_t bytes, bool lock);  // zeroed, for one user; null when there is no memory
  float* samples() { return reinterpret_cast<float*>(this + 1); }

  void share() { users_.fetch_add(1, std::memory_order_relaxed); }
  void letGo();
  static unsigned freeUnused();  // the sample service, once a pass; answers how many

  SamplePages* nextUnused = nullptr;

 private:
  explicit SamplePages(size_t bytes) : bytes_(bytes) {}
  const size_t bytes_;  // with this header
  std::atomic<unsigned> users_{1};
};

}  // namespace quarlo_model
