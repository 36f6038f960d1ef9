#pragma once
#include <cstddef>

namespace platform {

// Zeroed and page-aligned; null when there is no memory. Pages that could not be locked are usable all the same:
// lockError is the errno of the lock, 0 when it holds or was not asked for.
void* allocPages(size_t bytes, bool lock, int& lockError) noexcept;
void freePages(void* pages, size_t bytes) noexcept;
size_t lockedMemoryLimit() noexcept;  // bytes that this process may lock; SIZE_MAX without a limit

}  // namespace platform
