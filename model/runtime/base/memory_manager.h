#pragma once
#include <algorithm>
#include <atomic>
#include <bit>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "model/runtime/base/inbox.h"
#include "model/runtime/base/memory_pool.h"

namespace quarlo_base {

class ArrayList;
class Domain;
class MemoryManager;
class Object;

// The manager of the domain that the calling thread runs; null outside any domain.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local MemoryManager* currentMemory;

// Storage for containers: taken from the calling thread's domain, given back to where it came from.
void* allocBlock(size_t size);
void freeBlock(void* block);

// Lets the standard containers live in the domains' pools, so that they can grow on the render thread.
template <class T>
struct PoolAllocator {
  using value_type = T;
  PoolAllocator() = default;
  template <class U>
  PoolAllocator(const PoolAllocator<U>&) {}
  T* allocate(size_t n) { return static_cast<T*>(allocBlock(n * sizeof(T))); }
  void deallocate(T* p, size_t) { freeBlock(p); }
  bool operator==(const PoolAllocator&) const { return true; }
};

// The allocator of one domain: a pool for each size class of 16 bytes. Its thread allocates and frees without a lock or
// a system call; blocks that other threads let go travel home through an inbox.
class MemoryManager {
 public:
  explicit MemoryManager(size_t maxBlockSize = 2097152, bool lockMemory = false);
  ~MemoryManager();
  MemoryManager(const MemoryManager&) = delete;

  // The domain's thread: at least `size` bytes, 16-byte aligned.
  void* alloc(size_t size) {
    void* block = allocUnfilled(size);
    if (block) std::memset(block, 0, size);
    return block;
  }
  void* allocUnfilled(size_t size) {
    assert(!checkThread_ || currentMemory == this);
    if (size <= maxBlockSize_) {
      if (MemoryPool2* pool = poolOf(size).load(std::memory_order_relaxed)) return pool->alloc();
    }
    return allocFirstOrLarge(size);
  }
  void free(size_t size, void* block) {  // any thread: the size asked for in alloc()
    if (currentMemory == this && size <= maxBlockSize_)
      return poolOf(size).load(std::memory_order_relaxed)->free(block);
    sendHome(size, block);
  }

  void freeReturnedBlocks();  // the domain's thread, once a pass: takes in what other threads let go
  void service();             // the dispatcher's thread: fresh chunks, so that alloc() never waits for the system
  void prepare();             // before the audio starts: pools for all objects and for growing lists, some 6 MB

  // The autorelease pool: it holds a reference of each, which the caller gives it, until the end of the pass.
  void pool(Object* object) { pool_.push_back(object); }
  bool emptyPool();  // false: there was nothing. What is pooled meanwhile stays for the next time.
  void emptyPoolForGood();
  void unpool(Object*);  // gives up each reference that the pool has of it
  size_t poolSize() const { return pool_.size(); }

  // For a list of costly things that nothing else knows any more, on the domain's thread. One that renders keeps the
  // list, and lets a few of them go in each pass.
  void releaseGradually(ArrayList*);
  void releaseSome();

  // While another thread reads this domain's objects (see OfflineCommand), nothing that it may see can disappear: what
  // is let go stays until the last hold ends, unless it is younger than the hold. The domain's thread.
  void hold();
  void endHold();
  bool isHeld() const { return hold_; }
  uint16_t currentHold() const { return hold_; }                                              // 0: none
  Object* keepUntilEndOfHold(Object* object) { return std::exchange(keptObjects_, object); }  // chained by the object
  void keepUntilEndOfHold(void* block) { keptBlocks_.push_back(block); }                      // of allocBlock()

  void setDomain(Domain*);
  unsigned getDomainId() const { return domainId_; }  // 0 without a domain
  Domain* getDomain() const { return domain_; }
  void setCheckThread(bool check) {
    checkThread_ = check;
  }  // from then on alloc() asserts that it runs on its own thread

  size_t numLiveBlocks();  // handed out and not back yet; call it while no other thread uses the manager
  unsigned memoryCheck();
  size_t getNumMemoryPools() const { return getKeySizeForMemSize(maxBlockSize_) + 1; }  // that there can be
  size_t getNumRecentAllocs() const { return traffic().allocs - lastTraffic_.allocs; }
  size_t getNumRecentFrees() const { return traffic().frees - lastTraffic_.frees; }
  void clearRecentStats() { lastTraffic_ = traffic(); }
  void printReport();  // clears the recent counts

  // Ends a manager. One whose blocks are still held elsewhere lives on until the last is home (serviceRetired() looks).
  static void retire(std::unique_ptr<MemoryManager>);
  static void serviceRetired();

  static constexpr size_t kLargestObject = 1024;
  static constexpr size_t getKeySizeForMemSize(size_t size) { return (size + 15) / 16; }
  static constexpr size_t blockSizeForObjectSize(size_t size) { return getKeySizeForMemSize(size) * 16; }
  static constexpr unsigned chunkMultForPageSize(size_t size) { return size <= 512 ? 128 : size <= 4096 ? 16 : 2; }

 private:
  struct Returned {  // lies in the freed block itself
    Returned* next;
    size_t size;
  };

  struct Traffic {
    size_t allocs = 0, frees = 0;
  };

  Traffic traffic() const;  // of all pools, since they were made
  // Large blocks come in few sizes, so that all of them can be prepared.
  size_t pooledSize(size_t size) const {
    return size <= kLargestObject ? size : std::min(std::bit_ceil(size), maxBlockSize_);
  }
  std::atomic<MemoryPool2*>& poolOf(size_t size) { return pools_[getKeySizeForMemSize(pooledSize(size))]; }
  MemoryPool2* poolForSize(size_t size);
  void* allocFirstOrLarge(size_t size);
  void sendHome(size_t size, void* block);
  void freeLargeBlocks();

  const size_t maxBlockSize_;
  const bool lockMemory_;
  std::vector<Object*, PoolAllocator<Object*>> pool_, oldPool_;
  std::vector<ArrayList*, PoolAllocator<ArrayList*>> dwindling_;  // with a reference of each
  int numHolds_ = 0;
  uint16_t hold_ = 0;
  Object* keptObjects_ = nullptr;
  std::vector<void*> keptBlocks_;  // what old containers grew out of; with room made beforehand
  bool checkThread_ = false;
  bool renders_ = false;  // its thread must not call the system: since prepare()
  Domain* domain_ = nullptr;
  unsigned domainId_ = 0;
  Traffic lastTraffic_;
  std::unique_ptr<std::atomic<MemoryPool2*>[]> pools_;  // by size class
  std::atomic<MemoryPool2*> newestPool_{nullptr};
  Inbox<Returned, &Returned::next> returned_;
  Inbox<Returned, &Returned::next> returnedLarge_;  // from the system's heap, let go by a thread that renders
  std::atomic<size_t> numLarge_{0};
};

using PoolText = std::basic_string<char, std::char_traits<char>, PoolAllocator<char>>;

}  // namespace quarlo_base
