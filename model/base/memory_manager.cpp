/*
 * Gives out memory, from pools up to maxBlockSize_ and from calloc above it. allocBlock() takes it
 * from the thread's currentMemory and notes that manager in a header, through which freeBlock()
 * finds the way home from whatever thread it runs on. Small blocks let go on another thread, and
 * all large ones, wait in lists until the manager collects them. A manager that still has live
 * blocks when it is retired is kept until they have come back.
 */
#include "model/base/memory_manager.h"

#include <bit>
#include <cassert>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>
#include <vector>

#include "model/base/log.h"
#include "model/base/object.h"

namespace quarlo_base {

[[gnu::tls_model("initial-exec")]] constinit thread_local MemoryManager* currentMemory = nullptr;

MemoryManager::MemoryManager(size_t maxBlockSize, bool lockMemory)
    : maxBlockSize_(maxBlockSize),
      lockMemory_(lockMemory),
      pools_(new std::atomic<MemoryPool2*>[getKeySizeForMemSize(maxBlockSize) + 1]()) {
  // Space in advance, so that a hold of up to 8192 entries does not make these vectors grow.
  heldBlocks_.reserve(8192);
  heldObjects_.reserve(8192);
}

MemoryManager::~MemoryManager() {
  freeReturnedBlocks();
  service();
  for (MemoryPool2* pool = newestPool_; pool;) {
    MemoryPool2* next = pool->nextPool;
    delete pool;
    pool = next;
  }
}

void* MemoryManager::alloc(size_t size) {
  assert(!checkThread_ || currentMemory == this);
  if (size == 0) {
    print("MEM ERR,, attempt to allocate 0-length mem block!\n");
    return nullptr;
  }
  if (size <= maxBlockSize_) return poolForSize(size)->alloc();
  numLarge_.fetch_add(1, std::memory_order_relaxed);
  return std::calloc(1, size);
}

// size must be the one given to alloc(), as it picks the pool. During a hold the owner's blocks
// are only noted. Otherwise its small ones go back to the pool at once; the rest are queued, with
// the link and the size written into the block itself.
void MemoryManager::free(size_t size, void* block) {
  if (holds_ && currentMemory == this) return heldBlocks_.push_back({block, size});
  if (size <= maxBlockSize_ && currentMemory == this) return freeLocal(size, block);
  if (size <= maxBlockSize_) std::memset(block, 0, size);  // here, not on the render thread
  auto* returned = static_cast<Returned*>(block);
  returned->size = size;
  (size <= maxBlockSize_ ? returned_ : returnedLarge_).push(returned);
}

void MemoryManager::freeLocal(size_t size, void* block) {
  std::memset(block, 0, size);
  pools_[getKeySizeForMemSize(size)].load(std::memory_order_relaxed)->free(block);
}

// Only the end of the outermost hold acts. holds_ is then 0, so free() no longer adds to the list
// being walked; the objects go by index, which stays valid if endRelease() appends.
void MemoryManager::endHold() {
  if (--holds_ > 0) return;
  for (size_t i = 0; i < heldObjects_.size(); ++i) heldObjects_[i]->endRelease();
  for (const HeldBlock& held : heldBlocks_) free(held.size, held.block);
  heldObjects_.clear();
  heldBlocks_.clear();
}

void MemoryManager::freeReturnedBlocks() {
  for (Returned *block = returned_.takeAll(), *next; block; block = next) {
    // Link and size are read before the memset below wipes them.
    next = block->next;
    const size_t size = block->size;
    std::memset(block, 0, sizeof(Returned));  // the rest was cleared by whoever let it go
    pools_[getKeySizeForMemSize(size)].load(std::memory_order_relaxed)->free(block);
  }
}

void MemoryManager::service() {
  for (MemoryPool2* pool = newestPool_.load(std::memory_order_acquire); pool; pool = pool->nextPool) pool->service();
  freeLargeBlocks();
}

void MemoryManager::freeLargeBlocks() {
  for (Returned *block = returnedLarge_.takeAll(), *next; block; block = next) {
    next = block->next;
    std::free(block);
    numLarge_.fetch_sub(1, std::memory_order_relaxed);
  }
}

void MemoryManager::prepare() {
  for (size_t size = 16; size <= kLargestObject; size += 16) poolForSize(size)->service();
  // The powers of two match allocBlock()'s rounding of larger sizes.
  for (size_t size = 2 * kLargestObject; size <= 65536; size *= 2) poolForSize(size)->service();
}

MemoryPool2* MemoryManager::poolForSize(size_t size) {
  auto& entry = pools_[getKeySizeForMemSize(size)];
  MemoryPool2* pool = entry.load(std::memory_order_relaxed);
  if (!pool) {
    pool = new MemoryPool2(blockSizeForObjectSize(size), chunkMultForPageSize(size), lockMemory_);
    // Linked before the release store below, so that service() on another thread, which loads with
    // acquire, sees a complete pool.
    pool->nextPool = newestPool_.load(std::memory_order_relaxed);
    entry.store(pool, std::memory_order_relaxed);
    newestPool_.store(pool, std::memory_order_release);
  }
  return pool;
}

// Returned blocks are collected first, or they would still count as live.
size_t MemoryManager::numLiveBlocks() {
  freeReturnedBlocks();
  freeLargeBlocks();
  size_t live = numLarge_.load(std::memory_order_relaxed);
  for (MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool) live += pool->numAllocated();
  return live;
}

unsigned MemoryManager::memoryCheck() {
  unsigned faults = 0;
  for (MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool) faults += pool->memoryCheck();
  return faults;
}

void MemoryManager::printReport() {
  print("MemoryManager Report: %p\n", static_cast<void*>(this));
  print("  size  | tAllocd| tFreed |currAllc|currFree|nearFree|numChks | ChMult |Errors\n");
  size_t total = 0;
  for (MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool) {
    pool->printReport();
    total += pool->totalMem();
  }
  print("  TOTAL MEM: %4.2f (MB)\n", double(total) / 1048576);
}

namespace {
std::mutex retiredMutex;
std::vector<std::unique_ptr<MemoryManager>> retired;
}  // namespace

// Blocks in use point home to the manager, so it is kept until serviceRetired() finds none;
// without any it is destroyed on return.
void MemoryManager::retire(std::unique_ptr<MemoryManager> manager) {
  manager->setDomain(nullptr);
  manager->setCheckThread(false);
  manager->service();
  const size_t live = manager->numLiveBlocks();
  if (live == 0) return;
  print("MemoryManager: %p, %zu blocks are still in use elsewhere\n", static_cast<void*>(manager.get()), live);
  std::lock_guard lock(retiredMutex);
  retired.push_back(std::move(manager));
}

void MemoryManager::serviceRetired() {
  std::lock_guard lock(retiredMutex);
  std::erase_if(retired, [](auto& manager) {
    manager->service();
    return manager->numLiveBlocks() == 0;
  });
}

namespace {
struct alignas(16) BlockHeader {
  MemoryManager* home;  // null: the system's heap
  size_t size;          // header included
};
}  // namespace

void* allocBlock(size_t size) {
  size += sizeof(BlockHeader);
  // With a 16-byte header, a request for 5000 bytes becomes 5016 and, if that is above
  // kLargestObject, 8192.
  if (size > MemoryManager::kLargestObject) size = std::bit_ceil(size);  // few sizes, all prepared, for whatever grows
  void* block = currentMemory ? currentMemory->alloc(size) : std::calloc(1, size);
  if (!block) throw std::bad_alloc();
  return new (block) BlockHeader{currentMemory, size} + 1;
}

// block must come from allocBlock() and not be null, since the header is read from just before it.
void freeBlock(void* block) {
  BlockHeader* header = static_cast<BlockHeader*>(block) - 1;
  if (header->home) {
    header->home->free(header->size, header);
  } else {
    std::free(header);
  }
}

}  // namespace quarlo_base
