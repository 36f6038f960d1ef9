/*
 * Checks a ring of fixed size between one writer and one reader: when a write is refused, what a
 * limited read leaves behind, and that order holds across threads.
 */
#include "model/runtime/base/slot_ring.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace quarlo_base {
namespace {

TEST(SlotRing, KeepsItsReserveAndGivesOnlyWhatIsAskedFor) {
  SlotRing<int, 4> ring;
  const auto put = [&](int n, size_t keptFree) { return ring.write([n](int& slot) { slot = n; }, keptFree); };
  for (int n : {1, 2, 3}) EXPECT_TRUE(put(n, 1));
  // Three of four slots are taken, and this write must keep one free, so it is refused; with no
  // reserve the next one fits.
  EXPECT_FALSE(put(4, 1));
  EXPECT_TRUE(put(5, 0));
  EXPECT_FALSE(put(6, 0));

  std::vector<int> got;
  const auto take = [&](int n) { got.push_back(n); };
  ring.read(take, 2);
  EXPECT_EQ(ring.numWaiting(), 2u);
  ring.dropAll();
  EXPECT_TRUE(put(7, 0));
  ring.read(take);
  EXPECT_EQ(got, (std::vector{1, 2, 7}));
}

TEST(SlotRing, AnotherThreadGetsAllInOrder) {
  constexpr int kCount = 20000;
  SlotRing<int, 256> ring;
  const std::jthread writer([&] {
    for (int n = 0; n < kCount; ++n)
      while (!ring.write([n](int& slot) { slot = n; })) std::this_thread::yield();
  });
  int wrong = 0;
  // The callback advances next, so a lost number would keep this loop waiting.
  for (int next = 0; next < kCount; std::this_thread::yield()) ring.read([&](int n) { wrong += n != next++; });
  EXPECT_EQ(wrong, 0);
}

}  // namespace
}  // namespace quarlo_base
