#include "platform/memory.h"

#include <errno.h>
#include <stdint.h>
#include <sys/mman.h>
#include <sys/resource.h>

namespace platform {

void* allocPages(size_t bytes, bool lock, int& lockError) noexcept {
  lockError = 0;
  // Where locking isn't allowed the pages are at least there: their first use costs no page fault.
  const int flags = MAP_PRIVATE | MAP_ANONYMOUS | (lock ? MAP_POPULATE : 0);
  void* pages = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, flags, -1, 0);
  if (pages == MAP_FAILED) return nullptr;
  if (lock && mlock(pages, bytes) != 0) lockError = errno;
  return pages;
}

void freePages(void* pages, size_t bytes) noexcept {
  if (pages) munmap(pages, bytes);
}

size_t lockedMemoryLimit() noexcept {
  rlimit limit{};
  if (getrlimit(RLIMIT_MEMLOCK, &limit) != 0) return 0;
  return limit.rlim_cur == RLIM_INFINITY ? SIZE_MAX : size_t(limit.rlim_cur);
}

}  // namespace platform
