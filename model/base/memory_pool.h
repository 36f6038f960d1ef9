#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "model/base/inbox.h"

namespace quarlo_base {

// A pool of equal blocks, cut from chunks. It belongs to one thread; only service() may run on another.
// A node stands for each block, so that a write into a freed block can't break the pool's own lists.
class MemoryPool2 {
 public:
  MemoryPool2(size_t blockSize, unsigned chunkMult, bool lockMemory);
  ~MemoryPool2();

  void* alloc();           // zero-filled, or null when the system has no memory left
  void free(void* block);  // the caller has cleared it
  void service();          // keeps a fresh chunk ready, so that alloc() needn't ask the system

  size_t getBlockSize() const { return blockSize_; }
  size_t numAllocated() const { return numAllocs_ - numFrees_; }
  size_t totalMem() const { return numChunks_.load(std::memory_order_relaxed) * blockSize_ * chunkMult_; }
  unsigned memoryCheck() const;  // number of faults found
  void printReport() const;

  MemoryPool2* nextPool = nullptr;

 private:
  struct MPNode {
    MPNode* next = nullptr;
    void* mem = nullptr;  // null while the block is handed out
  };
  struct Chunk {
    Chunk* next = nullptr;
    void* memory = nullptr;
    std::unique_ptr<MPNode[]> nodes;
  };

  Chunk* allocateChunk();
  bool refill();
  static size_t count(const MPNode*);

  const size_t blockSize_;
  const unsigned chunkMult_;
  const bool lockMemory_;
  MPNode* freeBlocks_ = nullptr;
  MPNode* nearlyFreeFirst_ = nullptr;  // freed since freeBlocks_ was last refilled, oldest first
  MPNode* nearlyFreeLast_ = nullptr;
  MPNode* allocatedNodes_ = nullptr;  // their blocks are handed out
  Inbox<Chunk, &Chunk::next> freshChunks_;
  Chunk* chunks_ = nullptr;
  std::atomic<size_t> numChunks_{0};
  size_t numAllocs_ = 0, numFrees_ = 0, errorCount_ = 0;
};

}  // namespace quarlo_base
