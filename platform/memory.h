#pragma once
#include <cstddef>

namespace platform {

// Zeroed and page-aligned; null when there is no memory. Pages that could not be locked are usable all the same:
// lockError is the errno of the lock, 0 when it holds or was not asked for.
void* allocPages(size_t bytes, bool lock, int& lockError) noexcept;
void freePages(void* pages, size_t bytes) noexcept;
size_t lockedMemoryLimit() noexcept;  // bytes that this process may lock; SIZE_MAX without a limit

// Makes all pages of the process resident and keeps them so, future ones too: code, stacks, other makers' libraries.
// Only for a process of our own. False, and nothing is changed, where the system sets a limit: what was allocated past
// it would be refused.
bool lockAllMemory() noexcept;

}  // namespace platform
