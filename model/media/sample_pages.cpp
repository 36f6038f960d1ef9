/*
 * Allocates blocks of sample memory that count their users, and frees them in a separate step: the
 * last user's letGo only puts a block on a shared list, which freeUnused empties.
 */
#include "model/media/sample_pages.h"

#include <new>

#include "model/runtime/base/inbox.h"
#include "platform/memory.h"

namespace quarlo_model {

namespace {
constinit quarlo_base::Inbox<SamplePages, &SamplePages::nextUnused> unused;
}  // namespace

SamplePages* SamplePages::alloc(size_t bytes, bool lock) {
  // The object lies at the front of its own block, so the stored size includes it.
  bytes += sizeof(SamplePages);
  int lockError = 0;  // usable all the same
  void* pages = platform::allocPages(bytes, lock, lockError);
  if (!pages) return nullptr;
  return new (pages) SamplePages(bytes);
}

void SamplePages::letGo() {
  if (users_.fetch_sub(1, std::memory_order_acq_rel) == 1) unused.push(this);
}

unsigned SamplePages::freeUnused() {
  unsigned freed = 0;
  for (SamplePages *pages = unused.takeAll(), *next; pages; pages = next, ++freed) {
    // The link lies inside the pages, so it is read before they go.
    next = pages->nextUnused;
    platform::freePages(pages, pages->bytes_);
  }
  return freed;
}

}  // namespace quarlo_model
