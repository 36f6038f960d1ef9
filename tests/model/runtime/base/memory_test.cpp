/*
 * Exercises memory from single pools up to whole managers and the counted objects that live in
 * them. Managers are tested with blocks freed on another thread, after retirement and while a
 * realtime domain is current. A DomainScope sets the domain the thread works for, and finishPass()
 * is where postponed releases get done. New objects are also held by a pool until a pass ends, so
 * reference counts are read after one.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include <cstring>
#include <thread>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/memory_manager.h"
#include "support/domain_fixture.h"

namespace quarlo_base {
namespace {

TEST(MemorySizes, GrowByBlocksOf16) {
  // Sizes round up to a multiple of 16, so 17 becomes 32 and 513 becomes 528. The cases sit on
  // both sides of 512 and 4096, where a chunk drops from 128 blocks to 16 and then to 2.
  const struct {
    size_t size, block;
    unsigned blocksPerChunk;
  } cases[] = {{1, 16, 128},   {16, 16, 128},    {17, 32, 128},  {512, 512, 128},
               {513, 528, 16}, {4096, 4096, 16}, {4097, 4112, 2}};
  for (const auto& c : cases) {
    EXPECT_EQ(MemoryManager::blockSizeForObjectSize(c.size), c.block);
    EXPECT_EQ(MemoryManager::chunkMultForPageSize(c.size), c.blocksPerChunk);
  }
}

TEST(MemoryPools, GiveOutFreedBlocksInOrderAndZeroed) {
  MemoryPool2 pool(32, 3, false);
  void* blocks[3];
  for (void*& block : blocks) block = pool.alloc();
  for (void* block : blocks) {
    std::memset(block, 0, 32);
    pool.free(block);
  }
  for (void* block : blocks) EXPECT_EQ(pool.alloc(), block);
}

#ifndef SANITIZED  // there the write itself is caught
TEST(MemoryPools, NeverGiveOutABlockThatSomebodyStillWritesTo) {
  MemoryPool2 pool(32, 2, false);
  void *a = pool.alloc(), *b = pool.alloc();
  pool.free(a);
  pool.free(b);
  *static_cast<uint64_t*>(a) = 7;
  // The 7 written after the release shows that a is still in use. The pool passes it over, though
  // it was freed first, and memoryCheck() counts it.
  EXPECT_EQ(pool.alloc(), b);
  EXPECT_NE(pool.alloc(), a);
  EXPECT_EQ(pool.memoryCheck(), 1u);
}
#endif

TEST(MemoryManagers, TakeBackWhatOtherThreadsLetGo) {
  MemoryManager memory;
  Domain domain(memory, kEngineDomain);
  DomainScope scope(domain);
  const size_t before = memory.numLiveBlocks();
  std::vector<std::pair<size_t, void*>> blocks;
  for (size_t size : {1, 16, 100, 5000, 3000000}) blocks.emplace_back(size, memory.alloc(size));
  EXPECT_EQ(memory.numLiveBlocks(), before + 5);
  // This thread enters no DomainScope, so the blocks are let go from outside the manager's domain.
  // The join() ensures that all five are freed before the count is read.
  std::thread([&] {
    for (auto [size, block] : blocks) {
      std::memset(block, 0xff, size);
      memory.free(size, block);
    }
  }).join();
  EXPECT_EQ(memory.numLiveBlocks(), before);
  auto* again = static_cast<char*>(memory.alloc(100));
  EXPECT_EQ(std::count(again, again + 100, 0), 100);
  memory.free(100, again);
}

TEST(MemoryManagers, LiveOnUntilTheirLastBlockIsHome) {
  auto memory = std::make_unique<MemoryManager>();
  MemoryManager* manager = memory.get();
  void* block = manager->alloc(64);
  MemoryManager::retire(std::move(memory));
  // One block is still out, so this call must leave the manager alive; the raw pointer depends on
  // that.
  MemoryManager::serviceRetired();
  std::memset(block, 1, 64);  // still there
  manager->free(64, block);
  MemoryManager::serviceRetired();
}

// Each holds the next: a chain that a naive release would follow down the whole stack.
class Link : public Class<Link, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("link"), "Link", "Link"};
  void fields(Fields& f) override {
    f.segment();
    f.ref(next);
  }
  Object* clone() override { return copy(); }
  Ref<Link> next;
};

class Objects : public DomainFixture {};

TEST_F(Objects, LongChainsEndWithoutDeepCalls) {
  Ref<Link> first;
  for (int i = 0; i < 1000000; ++i) {
    Ref<Link> link = Link::make(mm());
    link->next = first;
    first = link;
    // Passes in between drop the pool's references, which would otherwise pile up to a million.
    if (i % 1000 == 0) domain->finishPass();
  }
}

TEST_F(Objects, CopiesHoldCopies) {
  Ref<Link> first = Link::make(mm());
  first->next = Link::make(mm());
  Ref<Link> copy = cloneOf(first);
  pass();
  EXPECT_NE(copy->next, first->next);
  EXPECT_EQ(copy->refCount(), 1);
  EXPECT_EQ(copy->next->refCount(), 1);
  EXPECT_EQ(first->next->refCount(), 1);
  EXPECT_FALSE(copy->next->next);
}

TEST_F(Objects, ACycleIsWalkedOnce) {
  Ref<Link> a = Link::make(mm()), b = Link::make(mm());
  a->next = b;
  b->next = a;
  int visits = 0;
  Walk::over(a, [&](Object*) { ++visits; });
  EXPECT_EQ(visits, 2);
  // Counted references can't free a cycle, so it is opened by hand.
  a->next = nullptr;
}

TEST(MemoryManagers, LargeBlocksGoBackAtOnceUnlessTheThreadRenders) {
  constexpr size_t kLarge = 3 << 20;
  // Adds mapped and ordinary heap bytes, since malloc may serve a large block from either.
  const auto heapInUse = [] { return mallinfo2().hblkhd + mallinfo2().uordblks; };
  MemoryManager windowMemory, engineMemory;
  Domain window(windowMemory, kUiDomain), engine(engineMemory, kEngineDomain);
  engine.setRealtime();
  const DomainScope scope(window);
  testing::internal::CaptureStdout();
  const size_t before = heapInUse();
  for (int i = 0; i < 10; ++i) windowMemory.free(kLarge, windowMemory.alloc(kLarge));
  EXPECT_LT(heapInUse(), before + kLarge);

  void* block = windowMemory.alloc(kLarge);
  const size_t withBlock = heapInUse();
  {
    // With a realtime domain current, free() only sets the block aside; the window's own pass
    // returns it later.
    const DomainScope rendering(engine);
    windowMemory.free(kLarge, block);
  }
  EXPECT_EQ(heapInUse(), withBlock);
  window.finishPass();  // nobody serves a window
  EXPECT_LT(heapInUse(), before + kLarge);
  EXPECT_NE(testing::internal::GetCapturedStdout().find("too large for this memory manager"), std::string::npos);
}

TEST(MemoryManagers, OneThatRendersLetsAListGoOverManyPasses) {
  constexpr int kItems = 100;
  MemoryManager memory;
  Domain engine(memory, kEngineDomain);
  engine.setRealtime();
  const DomainScope scope(engine);
  const Ref<ArrayList> item = ArrayList::newArray(&memory);
  ArrayList* list = ArrayList::newArray(&memory);
  for (int i = 0; i < kItems; ++i) list->add(item);
  memory.releaseGradually(list);
  // The pass runs before the count is read. Leaving out the reference in item gives those of the
  // list, 100 at first.
  const auto leftAfterAPass = [&] { return engine.finishPass(), item->refCount() - 1; };

  memory.hold();
  EXPECT_EQ(leftAfterAPass(), kItems);
  memory.endHold();
  // Counts the passes after endHold(), including the last. At ten items a pass the counts would
  // run 90, 80 and so on to 0, which makes 10 passes; 6 to 99 are accepted.
  int passes = 1;
  while (leftAfterAPass() > 0) ASSERT_LT(++passes, kItems);
  EXPECT_GT(passes, 5);
}

TEST(MemoryManagers, ReportWhatHappenedSinceTheLastReport) {
  MemoryManager memory(1024);
  void *first = memory.alloc(64), *second = memory.alloc(64);
  memory.free(64, first);
  memory.freeReturnedBlocks();
  testing::internal::CaptureStdout();
  memory.printReport();
  const std::string report = testing::internal::GetCapturedStdout();
  for (const char* part : {"(MAX): 65\n", "recent allocs: 2 frees: 1\n", "0   1    1\n", "(ACTUAL): 1\n"})
    EXPECT_NE(report.find(part), std::string::npos) << report;
  EXPECT_EQ(memory.getNumRecentAllocs(), 0u);
  memory.free(64, second);
}

}  // namespace
}  // namespace quarlo_base
