/*
 * Takes the place of the C library's functions for heap memory and for waiting, counts the calls
 * that a marked thread makes, and then lets the library do the work. A RealtimeScope marks its
 * thread by setting a thread-local pointer to the faults to count in; on other threads the pointer
 * is null and calls pass uncounted. The first fault also writes a backtrace.
 */
#include "support/realtime_guard.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <pthread.h>
#include <semaphore.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <utility>

namespace {
// Needs no constructor at run time, so malloc can read it however early it is called.
constinit thread_local RealtimeFaults* current = nullptr;
}

// Scopes may nest: the inner one counts in its own faults, and the outer one resumes when it ends.
// They must end in reverse order on the thread that began them.
RealtimeScope::RealtimeScope(RealtimeFaults& faults) : outer_(std::exchange(current, &faults)) {}
RealtimeScope::~RealtimeScope() { current = outer_; }

#ifndef SANITIZED
namespace {

void count(std::atomic<int> RealtimeFaults::*kind) {
  if (!current) return;
  RealtimeFaults* faults = std::exchange(current, nullptr);  // the report may allocate
  // Only a fault that finds all counts at 0 is traced; later ones just add to the counts.
  if (faults->total() == 0) {
    void* calls[32];
    backtrace_symbols_fd(calls, backtrace(calls, 32), STDERR_FILENO);
  }
  ++(faults->*kind);
  current = faults;
}

// Counts, then calls the C library's own function of that name.
template <class Function, class... Arguments>
int lockThrough(std::atomic<Function*>& real, const char* name, Arguments... arguments) {
  count(&RealtimeFaults::locks);
  // Looked up at the first call and kept. Two threads that get here together store the same
  // address.
  if (!real) real = reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
  return real.load()(arguments...);
}

}  // namespace

#define EXPORTED extern "C" [[gnu::visibility("default")]]

extern "C" {
// Called by these names because dlsym may itself allocate, and would then come back into the
// malloc below.
void* __libc_malloc(size_t);
void* __libc_calloc(size_t, size_t);
void* __libc_realloc(void*, size_t);
void* __libc_memalign(size_t, size_t);
void __libc_free(void*);
}

EXPORTED void* malloc(size_t bytes) {
  count(&RealtimeFaults::allocations);
  return __libc_malloc(bytes);
}
EXPORTED void* calloc(size_t items, size_t bytes) {
  count(&RealtimeFaults::allocations);
  return __libc_calloc(items, bytes);
}
EXPORTED void* realloc(void* block, size_t bytes) {
  count(&RealtimeFaults::allocations);
  return __libc_realloc(block, bytes);
}
EXPORTED void* aligned_alloc(size_t alignment, size_t bytes) {
  count(&RealtimeFaults::allocations);
  return __libc_memalign(alignment, bytes);
}
EXPORTED int posix_memalign(void** block, size_t alignment, size_t bytes) {
  count(&RealtimeFaults::allocations);
  *block = __libc_memalign(alignment, bytes);
  // This function reports failure by its result, not through errno.
  return *block ? 0 : ENOMEM;
}
EXPORTED void free(void* block) {
  // Freeing null does nothing, so it is no fault.
  if (block) count(&RealtimeFaults::frees);
  __libc_free(block);
}

EXPORTED int pthread_mutex_lock(pthread_mutex_t* mutex) {
  // Constant initialization spares this static the hidden guard that could itself take a lock.
  static constinit std::atomic<int (*)(pthread_mutex_t*)> real;
  return lockThrough(real, "pthread_mutex_lock", mutex);
}
EXPORTED int pthread_rwlock_rdlock(pthread_rwlock_t* lock) {
  static constinit std::atomic<int (*)(pthread_rwlock_t*)> real;
  return lockThrough(real, "pthread_rwlock_rdlock", lock);
}
EXPORTED int pthread_rwlock_wrlock(pthread_rwlock_t* lock) {
  static constinit std::atomic<int (*)(pthread_rwlock_t*)> real;
  return lockThrough(real, "pthread_rwlock_wrlock", lock);
}
EXPORTED int pthread_cond_wait(pthread_cond_t* condition, pthread_mutex_t* mutex) {
  static constinit std::atomic<int (*)(pthread_cond_t*, pthread_mutex_t*)> real;
  return lockThrough(real, "pthread_cond_wait", condition, mutex);
}
EXPORTED int sem_wait(sem_t* semaphore) {
  static constinit std::atomic<int (*)(sem_t*)> real;
  return lockThrough(real, "sem_wait", semaphore);
}
#endif
