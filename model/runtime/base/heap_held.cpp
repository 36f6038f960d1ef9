#include "model/runtime/base/heap_held.h"

#include <atomic>

namespace quarlo_base {

namespace {
struct Discards {
  ~Discards() { Discard::deleteAll(); }  // a plug-in is unloaded, and its host lives on
  std::atomic<Discard*> newest = nullptr;
} constinit discards;
}  // namespace

void Discard::later(Discard* discard) {
  discard->next_ = discards.newest.load(std::memory_order_relaxed);
  while (!discards.newest.compare_exchange_weak(discard->next_, discard, std::memory_order_release)) {
  }
}

void Discard::deleteAll() {
  while (Discard* chain = discards.newest.exchange(nullptr, std::memory_order_acquire))  // one may hold another
    while (chain) delete std::exchange(chain, chain->next_);
}

}  // namespace quarlo_base
