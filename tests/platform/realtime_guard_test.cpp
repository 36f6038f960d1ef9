/*
 * Checks that heap use and locking are counted only on a thread, and only while, a RealtimeScope
 * stands there.
 */
#include "support/realtime_guard.h"

#include <gtest/gtest.h>

#include <mutex>
#include <thread>

#ifndef SANITIZED
namespace {
// Out of the optimizer's sight, which would leave the pair out.
[[gnu::noipa]] int* allocate() { return new int; }
}  // namespace

TEST(RealtimeGuard, CountsOnlyWhatAMarkedThreadDoes) {
  std::mutex mutex;
  RealtimeFaults faults;
  std::thread([] { delete allocate(); }).join();
  {
    RealtimeScope scope(faults);
    // try_lock() can't wait, so neither it nor the unlock counts as a fault, unlike the lock_guard
    // further down.
    EXPECT_TRUE(mutex.try_lock());
    mutex.unlock();
  }
  EXPECT_EQ(faults.total(), 0);

  {
    RealtimeScope scope(faults);
    delete allocate();
    std::lock_guard lock(mutex);
  }
  delete allocate();
  EXPECT_EQ(faults.allocations, 1);
  EXPECT_EQ(faults.frees, 1);
  EXPECT_EQ(faults.locks, 1);
}
#endif
