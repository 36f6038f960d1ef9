#include "platform/memory.h"

#include <errno.h>
#include <stdint.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>

namespace platform {

void* allocPages(size_t bytes, bool lock, int& lockError) noexcept {
  lockError = 0;
  void* pages = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (pages == MAP_FAILED) return nullptr;
  if (!lock) return pages;
  // Where locking isn't allowed the pages are at least there: their first use costs no page fault.
  const auto pageSize = size_t(sysconf(_SC_PAGESIZE));
  for (size_t at = 0; at < bytes; at += pageSize) static_cast<volatile char*>(pages)[at] = 0;
  if (mlock(pages, bytes) != 0) lockError = errno;
  return pages;
}

// While one call takes or makes pages, every other thread that needs some waits; a long sample has tens of thousands.
// So they go by slices, as they come one by one.
void freePages(void* pages, size_t bytes) noexcept {
  constexpr size_t kSlice = 2 << 20;
  for (size_t at = 0; pages && at < bytes; at += kSlice)
    munmap(static_cast<char*>(pages) + at, std::min(kSlice, bytes - at));
}

size_t lockedMemoryLimit() noexcept {
  rlimit limit{};
  if (getrlimit(RLIMIT_MEMLOCK, &limit) != 0) return 0;
  return limit.rlim_cur == RLIM_INFINITY ? SIZE_MAX : size_t(limit.rlim_cur);
}

namespace {
// The limit does not bind a process that was given the right to lock. Addresses without pages cost nothing to ask for.
bool mayLockWithoutLimit() noexcept {
  const size_t limit = lockedMemoryLimit();
  if (limit == SIZE_MAX) return true;
  void* range = mmap(nullptr, limit + 1, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_LOCKED, -1, 0);
  return range != MAP_FAILED && munmap(range, limit + 1) == 0;
}
}  // namespace

bool lockAllMemory() noexcept { return mayLockWithoutLimit() && mlockall(MCL_CURRENT | MCL_FUTURE) == 0; }

}  // namespace platform
