/*
 * Hands out equal blocks of memory and takes them back, asking the system only for whole chunks.
 * Nodes travel round three lists: alloc() moves one from the free list to the allocated ones,
 * free() moves one from there to the end of a queue, and refill() turns that queue into the free
 * list once the old one is used up. If the queue is empty too, refill() takes the chunks that
 * service() made ready, or makes one itself.
 */
#include "model/base/memory_pool.h"

#include <cstring>
#include <new>

#include "model/base/log.h"
#include "platform/memory.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#define POISON(block, size) ASAN_POISON_MEMORY_REGION(block, size)  // a pool would hide a use after free otherwise
#define UNPOISON(block, size) ASAN_UNPOISON_MEMORY_REGION(block, size)
#else
#define POISON(block, size)
#define UNPOISON(block, size)
#endif

namespace quarlo_base {

MemoryPool2::MemoryPool2(size_t blockSize, unsigned chunkMult, bool lockMemory)
    : blockSize_(blockSize), chunkMult_(chunkMult), lockMemory_(lockMemory) {}

MemoryPool2::~MemoryPool2() {
  const auto release = [this](Chunk* chunk) {
    while (chunk) {
      // The link is read before the chunk that holds it is deleted.
      Chunk* next = chunk->next;
      UNPOISON(chunk->memory, blockSize_ * chunkMult_);
      platform::freePages(chunk->memory, blockSize_ * chunkMult_);
      delete chunk;
      chunk = next;
    }
  };
  release(chunks_);
  release(freshChunks_.takeAll());
}

void* MemoryPool2::alloc() {
  while (freeBlocks_ || refill()) {
    MPNode* node = freeBlocks_;
    freeBlocks_ = node->next;
    void* block = node->mem;
    UNPOISON(block, blockSize_);
    // A block must come back with its first eight bytes zero. If a late write left a 1 there, the
    // block is dropped together with its node, the error is counted, and the loop tries the next
    // one.
    if (*static_cast<uint64_t*>(block) != 0) {
      ++errorCount_;
      print("MEM ERR, MP2, block already allocated! %p\n", block);
      continue;  // somebody still writes to it: it is never handed out again
    }
    node->mem = nullptr;
    node->next = allocatedNodes_;
    allocatedNodes_ = node;
    ++numAllocs_;
    return block;
  }
  ++errorCount_;
  print("MEM ERR, MP2 PANIC, cannot alloc memory!\n");
  return nullptr;
}

// The node taken is the first of the allocated ones, whichever block it carried before: nodes are
// interchangeable while their blocks are out, so no search is needed.
void MemoryPool2::free(void* block) {
  MPNode* node = allocatedNodes_;
  if (!node) {
    ++errorCount_;
    print("MEM ERR, MP2.free, out of MPNodes size: %zu block: %p!\n", blockSize_, block);
    return;
  }
  allocatedNodes_ = node->next;
  node->mem = block;
  node->next = nullptr;
  (nearlyFreeLast_ ? nearlyFreeLast_->next : nearlyFreeFirst_) = node;
  nearlyFreeLast_ = node;
  ++numFrees_;
  POISON(block, blockSize_);
}

// What was freed first comes out first, so that a write into a freed block has time to show.
bool MemoryPool2::refill() {
  if (nearlyFreeFirst_) {
    freeBlocks_ = nearlyFreeFirst_;
    nearlyFreeFirst_ = nearlyFreeLast_ = nullptr;
    return true;
  }
  Chunk* fresh = freshChunks_.takeAll();
  if (!fresh) fresh = allocateChunk();
  while (fresh) {
    Chunk* next = fresh->next;
    fresh->next = chunks_;
    chunks_ = fresh;
    // The last node of the chunk leads on to what was free before. With four blocks to a chunk,
    // nodes 0 to 3 are already linked, and node 3 gets the old head, which is null for the first
    // chunk.
    fresh->nodes[chunkMult_ - 1].next = freeBlocks_;
    freeBlocks_ = fresh->nodes.get();
    fresh = next;
  }
  return freeBlocks_;
}

MemoryPool2::Chunk* MemoryPool2::allocateChunk() {
  int lockError = 0;
  void* memory = platform::allocPages(blockSize_ * chunkMult_, lockMemory_, lockError);
  if (!memory) {
    print("MEM ERR, MP2, mem pool malloc failed!, blockSize: %zu\n", blockSize_);
    return nullptr;
  }
  auto* chunk = new Chunk;
  chunk->memory = memory;
  chunk->nodes = std::make_unique<MPNode[]>(chunkMult_);
  for (unsigned i = 0; i < chunkMult_; ++i) {
    // With blocks of 64 bytes, node 3 stands for the bytes from 192 to 255.
    chunk->nodes[i].mem = static_cast<char*>(memory) + i * blockSize_;
    if (i + 1 < chunkMult_) chunk->nodes[i].next = &chunk->nodes[i + 1];
  }
  POISON(memory, blockSize_ * chunkMult_);
  numChunks_.fetch_add(1, std::memory_order_relaxed);
  return chunk;
}

// Shares only the inbox and the atomic chunk count with the thread that owns the pool, so it must
// leave the node lists alone.
void MemoryPool2::service() {
  if (!freshChunks_.empty()) return;
  if (Chunk* chunk = allocateChunk()) freshChunks_.push(chunk);
}

size_t MemoryPool2::count(const MPNode* node) {
  size_t n = 0;
  for (; node; node = node->next) ++n;
  return n;
}

// Past errors stay counted, so each later call reports them again. After 10 allocs and 4 frees, 6
// nodes must be on the allocated list.
unsigned MemoryPool2::memoryCheck() const {
  unsigned faults = unsigned(errorCount_);
  if (count(allocatedNodes_) != numAllocated()) {
    ++faults;
    print("MEM ERR, MemoryPool2, alloc count NOT OK, size: %zu numAllocs: %zu numFree: %zu numAllocated: %zu\n",
          blockSize_, numAllocs_, numFrees_, count(allocatedNodes_));
  }
  return faults;
}

void MemoryPool2::printReport() const {
  print("%8zu %8zu %8zu %8zu %8zu %8zu %8zu %8u %8zu\n", blockSize_, numAllocs_, numFrees_, numAllocated(),
        count(freeBlocks_), count(nearlyFreeFirst_), numChunks_.load(std::memory_order_relaxed), chunkMult_,
        errorCount_);
}

}  // namespace quarlo_base
