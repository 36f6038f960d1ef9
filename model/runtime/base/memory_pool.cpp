#include "model/runtime/base/memory_pool.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "model/runtime/base/log.h"
#include "platform/memory.h"

namespace quarlo_base {

MemoryPool2::MemoryPool2(size_t blockSize, unsigned chunkMult, bool lockMemory)
    : blockSize_(blockSize), chunkMult_(chunkMult), lockMemory_(lockMemory) {}

MemoryPool2::~MemoryPool2() {
  const auto release = [this](Chunk* chunk) {
    while (chunk) {
      Chunk* next = chunk->next;
      unpoison(chunk->memory, blockSize_ * chunkMult_);
      platform::freePages(chunk->memory, blockSize_ * chunkMult_);
      delete chunk;
      chunk = next;
    }
  };
  release(chunks_);
  release(spareChunks_);
  release(freshChunks_.takeAll());
}

MemoryPool2::Chunk* MemoryPool2::nextChunk() {
  if (!spareChunks_) spareChunks_ = freshChunks_.takeAll();
  if (!spareChunks_) return allocateChunk();
  numSpare_.fetch_sub(1, std::memory_order_relaxed);
  return std::exchange(spareChunks_, spareChunks_->next);
}

// No block is free when this is called, so the ring can change its place.
bool MemoryPool2::refill() {
  if (Chunk* chunk = nextChunk()) {
    chunk->next = chunks_;
    chunks_ = chunk;
    numBlocks_ += chunkMult_;
    if (!ring_ || numBlocks_ > mask_ + 1) {
      if (chunk->ringSize < numBlocks_) {  // an earlier chunk brings the larger ring, but isn't here yet
        chunk->ringSize = std::bit_ceil(numBlocks_);
        chunk->ring = std::make_unique<void*[]>(chunk->ringSize);
      }
      void** larger = chunk->ring.get();
      const size_t mask = chunk->ringSize - 1;
      for (size_t i = head_; i != tail_; ++i) larger[i & mask] = ring_[i & mask_];
      ring_ = larger;
      mask_ = mask;
    }
    for (unsigned i = 0; i < chunkMult_; ++i) ring_[tail_++ & mask_] = chunk->memory + i * blockSize_;
  }
  if (head_ != tail_) return true;
  ++errorCount_;
  print("MEM ERR, MP2 PANIC, cannot alloc memory!\n");
  return false;
}

MemoryPool2::Chunk* MemoryPool2::allocateChunk() {
  int lockError = 0;
  void* memory = platform::allocPages(blockSize_ * chunkMult_, lockMemory_, lockError);
  if (!memory) {
    print("MEM ERR, MP2, mem pool malloc failed!, blockSize: %zu\n", blockSize_);
    return nullptr;
  }
  static std::atomic<bool> reported{false};
  if (lockError && !reported.exchange(true)) {
    print("MEM ERR MemoryPool2.allocateNewBlocks, MLOCK FAILED, buff: %p ERR: %d\n", memory, lockError);
  }
  poison(memory, blockSize_ * chunkMult_);
  auto* chunk = new Chunk;
  chunk->memory = static_cast<char*>(memory);
  const size_t before = numChunks_.fetch_add(1, std::memory_order_relaxed);
  const size_t ringSize = std::bit_ceil((before + 1) * chunkMult_);
  if (before == 0 || ringSize != std::bit_ceil(before * chunkMult_)) {
    chunk->ringSize = ringSize;
    chunk->ring = std::make_unique<void*[]>(ringSize);
  }
  return chunk;
}

void MemoryPool2::service() {
  while (numSpare_.load(std::memory_order_relaxed) < reserve_.load(std::memory_order_relaxed)) {
    Chunk* chunk = allocateChunk();
    if (!chunk) return;
    numSpare_.fetch_add(1, std::memory_order_relaxed);
    freshChunks_.push(chunk);
  }
}

void MemoryPool2::setReserve(size_t blocks) {
  reserve_.store(std::max<size_t>(1, (blocks + chunkMult_ - 1) / chunkMult_), std::memory_order_relaxed);
}

void MemoryPool2::reportWrittenTo(void* block) {
  ++errorCount_;
  ++numLost_;
  print("MEM ERR, MP2, block already allocated! %p\n", block);
}

void MemoryPool2::reportTooMany(void* block) {
  ++errorCount_;
  print("MEM ERR, MP2.free, out of MPNodes size: %zu block: %p!\n", blockSize_, block);
}

void MemoryPool2::printReport() const {
  const size_t numChunks = numChunks_.load(std::memory_order_relaxed), total = numChunks * chunkMult_;
  const size_t numFree = tail_ - head_, numNew = total - numBlocks_;
  const bool allocsAddUp = numAllocs() - numFrees() == numAllocated();
  const bool blocksAddUp = numAllocated() + numFree + numNew == total;
  print("%12p %8zu %8zu %8zu %8zu %8zu %8zu %8zu %8u %8zu %8zu   %d    %d\n", static_cast<const void*>(this),
        blockSize_, numAllocs(), numFrees(), numAllocated(), numFree, numNew, numChunks, chunkMult_, total, errorCount_,
        allocsAddUp, blocksAddUp);
}

}  // namespace quarlo_base
