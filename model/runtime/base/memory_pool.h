#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "model/runtime/base/inbox.h"

#if defined(__SANITIZE_ADDRESS__)  // as g++ says it
#define POISONED_POOLS
#elif defined(__has_feature)
#if __has_feature(address_sanitizer)  // as clang does
#define POISONED_POOLS
#endif
#endif
#ifdef POISONED_POOLS
#include <sanitizer/asan_interface.h>
#endif

namespace quarlo_base {

// A pool of equal blocks, cut from chunks. It belongs to one thread; only service() may run on another.
// Free blocks wait in a ring outside of themselves: what was freed first comes out first, so that a write into a freed
// block has time to show, and can't break the pool.
class MemoryPool2 {
 public:
  MemoryPool2(size_t blockSize, unsigned chunkMult, bool lockMemory);
  ~MemoryPool2();

  // Only the first eight bytes are zero. Null when the system has no memory left.
  void* alloc() {
    while (head_ != tail_ || refill()) {
      void* block = ring_[head_++ & mask_];
      unpoison(block, blockSize_);
      if (*static_cast<uint64_t*>(block) == 0) return block;
      reportWrittenTo(block);  // somebody still uses it: it is never handed out again
    }
    return nullptr;
  }
  void free(void* block) {
    if (tail_ - head_ == numBlocks_) return reportTooMany(block);
    *static_cast<uint64_t*>(block) = 0;
    poison(block, blockSize_);
    ring_[tail_++ & mask_] = block;
  }
  void service();                  // keeps fresh chunks ready, so that alloc() needn't ask the system
  void setReserve(size_t blocks);  // at least so many, from the next service() on

  size_t getBlockSize() const { return blockSize_; }
  size_t numAllocated() const { return numBlocks_ - (tail_ - head_) - numLost_; }
  size_t numAllocs() const { return head_; }
  size_t numFrees() const { return tail_ - numBlocks_; }
  size_t totalMem() const { return numChunks_.load(std::memory_order_relaxed) * blockSize_ * chunkMult_; }
  unsigned memoryCheck() const { return unsigned(errorCount_); }  // number of faults found
  void printReport() const;

  MemoryPool2* nextPool = nullptr;

 private:
  struct Chunk {
    Chunk* next = nullptr;
    char* memory = nullptr;
    std::unique_ptr<void*[]> ring;  // for all blocks up to this chunk's, where the ring before is too small
    size_t ringSize = 0;
  };

#ifdef POISONED_POOLS  // a pool would hide a use after free otherwise
  static void poison(void* block, size_t size) { ASAN_POISON_MEMORY_REGION(block, size); }
  static void unpoison(void* block, size_t size) { ASAN_UNPOISON_MEMORY_REGION(block, size); }
#else
  static void poison(void*, size_t) {}
  static void unpoison(void*, size_t) {}
#endif

  Chunk* allocateChunk();
  Chunk* nextChunk();
  bool refill();
  void reportWrittenTo(void* block);
  void reportTooMany(void* block);

  const size_t blockSize_;
  const unsigned chunkMult_;
  const bool lockMemory_;
  void** ring_ = nullptr;  // a power of two
  size_t mask_ = 0;
  size_t head_ = 0, tail_ = 0;  // only grow
  size_t numBlocks_ = 0, numLost_ = 0, errorCount_ = 0;
  Chunk* chunks_ = nullptr;
  Inbox<Chunk, &Chunk::next> freshChunks_;
  Chunk* spareChunks_ = nullptr;  // taken from those, oldest first; one at a time joins the ring, which stays short
  std::atomic<size_t> numChunks_{0}, numSpare_{0}, reserve_{1};  // in chunks; the spare ones with the fresh
};

}  // namespace quarlo_base
