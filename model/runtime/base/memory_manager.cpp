#include "model/runtime/base/memory_manager.h"

#include <bit>
#include <cstdlib>
#include <mutex>
#include <new>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/log.h"
#include "model/runtime/base/object.h"

namespace quarlo_base {

[[gnu::tls_model("initial-exec")]] constinit thread_local MemoryManager* currentMemory = nullptr;

MemoryManager::MemoryManager(size_t maxBlockSize, bool lockMemory)
    : maxBlockSize_(maxBlockSize),
      lockMemory_(lockMemory),
      pools_(new std::atomic<MemoryPool2*>[getKeySizeForMemSize(maxBlockSize) + 1]()) {
  keptBlocks_.resize(4096);  // with their pages
  keptBlocks_.clear();
}

MemoryManager::~MemoryManager() {
  emptyPoolForGood();
  freeReturnedBlocks();
  service();
  for (MemoryPool2* pool = newestPool_; pool;) {
    MemoryPool2* next = pool->nextPool;
    delete pool;
    pool = next;
  }
}

void* MemoryManager::allocFirstOrLarge(size_t size) {
  if (size == 0) {
    print("MEM ERR,, attempt to allocate 0-length mem block!\n");
    return nullptr;
  }
  if (size <= maxBlockSize_) return poolForSize(size)->alloc();
  print(
      "MEM ERR, MemMgr.poolForSize, too large for this memory manager (MALLOC instead), this: %p size: %zu domain: "
      "%p\n",
      static_cast<void*>(this), size, static_cast<void*>(domain_));
  print(".. domainId: %u\n", domainId_);
  numLarge_.fetch_add(1, std::memory_order_relaxed);
  return std::malloc(size);
}

void MemoryManager::setDomain(Domain* domain) {
  domain_ = domain;
  domainId_ = domain ? domain->getDomainId() : 0;
}

void MemoryManager::sendHome(size_t size, void* block) {
  if (size > maxBlockSize_ && !(currentMemory && currentMemory->renders_)) {
    std::free(block);
    numLarge_.fetch_sub(1, std::memory_order_release);  // last: a retired manager may end with it
    return;
  }
  auto* returned = static_cast<Returned*>(block);
  returned->size = size;
  (size <= maxBlockSize_ ? returned_ : returnedLarge_).push(returned);
}

bool MemoryManager::emptyPool() {
  if (pool_.empty()) return false;
  oldPool_.swap(pool_);
  for (Object* object : oldPool_) object->release();
  oldPool_.clear();
  return true;
}

void MemoryManager::emptyPoolForGood() {
  while (emptyPool()) {
  }
  for (ArrayList* list : std::exchange(dwindling_, {})) list->release();
  decltype(pool_)().swap(pool_);  // with their storage
  decltype(pool_)().swap(oldPool_);
}

void MemoryManager::unpool(Object* object) {
  for (size_t held = std::erase(pool_, object); held > 0; --held) object->release();
}

void MemoryManager::releaseGradually(ArrayList* list) {
  if (!renders_ || list->refCount() > 1) return;
  list->retain();
  dwindling_.push_back(list);
}

// Not in a hold: its end would take them all at once.
void MemoryManager::releaseSome() {
  constexpr unsigned kInOnePass = 8;  // a sequencer's preset takes some 7 microseconds
  for (unsigned n = 0; n < kInOnePass && !dwindling_.empty() && !hold_; ++n) {
    if (ArrayList* list = dwindling_.back(); list->isEmpty()) {
      dwindling_.pop_back();
      list->release();
    } else {
      list->removeItemAt(list->size() - 1);
    }
  }
}

void MemoryManager::hold() {
  static std::atomic<uint16_t> lastHold{0};
  if (++numHolds_ > 1) return;
  do hold_ = ++lastHold;
  while (hold_ == 0);
}

void MemoryManager::endHold() {
  if (--numHolds_ > 0) return;
  hold_ = 0;
  Object::endKept(std::exchange(keptObjects_, nullptr));
  for (void* block : keptBlocks_) freeBlock(block);
  keptBlocks_.clear();
}

void MemoryManager::freeReturnedBlocks() {
  for (Returned *block = returned_.takeAll(), *next; block; block = next) {
    next = block->next;
    poolOf(block->size).load(std::memory_order_relaxed)->free(block);
  }
  if (!renders_ && !returnedLarge_.empty()) freeLargeBlocks();  // nobody else may serve this domain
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

namespace {
// The blocks that one pass may take. Most go to a copy of a preset: small objects, and for each sequencer some forty
// lists of 16 to 128 steps.
size_t reserveFor(size_t size) {
  constexpr size_t kListOf16 = 272, kListOf32 = 528, kListOf128 = 4096, kSmallBytes = 128 << 10, kLists = 192;
  if (size <= kListOf16) return kSmallBytes / size;
  if (size == kListOf32) return kLists;
  return size <= MemoryManager::kLargestObject ? 1 : size <= kListOf128 ? kLists : 2 * kSmallBytes / size;
}
}  // namespace

void MemoryManager::prepare() {
  const size_t largest = std::min<size_t>(512 << 10, maxBlockSize_);  // the news of a doubled chord sequence
  renders_ = true;
  for (size_t size = 16; size <= largest; size += size < kLargestObject ? 16 : size) {
    MemoryPool2* pool = poolForSize(size);
    pool->setReserve(reserveFor(size));
    pool->service();
  }
}

MemoryPool2* MemoryManager::poolForSize(size_t size) {
  auto& entry = poolOf(size);
  MemoryPool2* pool = entry.load(std::memory_order_relaxed);
  if (!pool) {
    pool =
        new MemoryPool2(blockSizeForObjectSize(pooledSize(size)), chunkMultForPageSize(pooledSize(size)), lockMemory_);
    pool->nextPool = newestPool_.load(std::memory_order_relaxed);
    entry.store(pool, std::memory_order_relaxed);
    newestPool_.store(pool, std::memory_order_release);
  }
  return pool;
}

size_t MemoryManager::numLiveBlocks() {
  freeReturnedBlocks();
  freeLargeBlocks();
  size_t live = numLarge_.load(std::memory_order_acquire);
  for (MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool) live += pool->numAllocated();
  return live;
}

unsigned MemoryManager::memoryCheck() {
  unsigned faults = 0;
  for (MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool) faults += pool->memoryCheck();
  return faults;
}

MemoryManager::Traffic MemoryManager::traffic() const {
  Traffic sum;
  for (const MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool) {
    sum.allocs += pool->numAllocs();
    sum.frees += pool->numFrees();
  }
  return sum;
}

void MemoryManager::printReport() {
  print("MemoryManager Report: %p\n", static_cast<void*>(this));
  print("  domain: %p id: %u\n", static_cast<void*>(domain_), domainId_);
  print("  maxPoolSize: %zu\n", maxBlockSize_);
  print("  numMemoryPools (MAX): %zu\n", getNumMemoryPools());
  print("  recent allocs: %zu frees: %zu\n", getNumRecentAllocs(), getNumRecentFrees());
  print(
      "MemPool     |  size  | tAllocd| tFreed |currAllc|currFree|currNew |numChks | ChMult | TotBlks|Errors| C1 | C2 "
      "|\n");
  clearRecentStats();
  size_t total = 0, numPools = 0;
  for (MemoryPool2* pool = newestPool_; pool; pool = pool->nextPool, ++numPools) {
    pool->printReport();
    total += pool->totalMem();
  }
  print("  _numMemoryPools (ACTUAL): %zu\n", numPools);
  print("  TOTAL MEM: %4.2f (MB)\n", double(total) / 1048576);
  print("MemoryManager: %p REPORT DONE\n", static_cast<void*>(this));
}

namespace {
std::mutex retiredMutex;
std::vector<std::unique_ptr<MemoryManager>> retired;
}  // namespace

void MemoryManager::retire(std::unique_ptr<MemoryManager> manager) {
  manager->setDomain(nullptr);
  manager->setCheckThread(false);
  const size_t live = manager->numLiveBlocks();
  if (live == 0) return;
  print("MemoryManager: %p, %zu blocks are still in use elsewhere\n", static_cast<void*>(manager.get()), live);
  std::lock_guard lock(retiredMutex);
  retired.push_back(std::move(manager));
}

void MemoryManager::serviceRetired() {
  std::lock_guard lock(retiredMutex);
  std::erase_if(retired, [](auto& manager) { return manager->numLiveBlocks() == 0; });
}

namespace {
struct alignas(16) BlockHeader {
  MemoryManager* home;  // null: the system's heap
  uint32_t size;        // header included
  uint16_t bornInHold;
};
}  // namespace

void* allocBlock(size_t size) {
  size += sizeof(BlockHeader);
  if (size > MemoryManager::kLargestObject) size = std::bit_ceil(size);  // few sizes, all prepared, for whatever grows
  MemoryManager* home = currentMemory;
  void* block = size > UINT32_MAX ? nullptr : home ? home->allocUnfilled(size) : std::malloc(size);
  if (!block) throw std::bad_alloc();
  return new (block) BlockHeader{home, uint32_t(size), home ? home->currentHold() : uint16_t(0)} + 1;
}

void freeBlock(void* block) {
  BlockHeader* header = static_cast<BlockHeader*>(block) - 1;
  if (MemoryManager* here = currentMemory; here && here->currentHold() && here->currentHold() != header->bornInHold) {
    here->keepUntilEndOfHold(block);
  } else if (header->home) {
    header->home->free(header->size, header);
  } else {
    std::free(header);
  }
}

}  // namespace quarlo_base
