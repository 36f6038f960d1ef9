/*
 * Tests what the platform layer says about the system and its processes, how it allocates and
 * locks memory, and its arithmetic on vectors of floats. Tests that lower a limit or give up
 * rights do so in a child process, because this could not be undone for the tests that follow.
 * Such a child reports a failure by its exit code.
 */
#include "platform/system.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/resource.h>
#include <time.h>

#include <algorithm>
#include <vector>

#include "platform/memory.h"
#include "platform/vector.h"
#include "support/child_process.h"

using namespace platform;

TEST(System, KnowsItselfAndTheTime) {
  int major = 0, minor = 0, fix = 0;
  osVersion(major, minor, fix);
  EXPECT_GT(major, 2);
  EXPECT_GT(physicalMemory(), 1u << 28);
  EXPECT_EQ(hostProgramName(), "platform_tests");
  setenv("TZ", "UTC-1", 1);
  tzset();
  // In TZ the sign counts westward, so UTC-1 is an hour ahead of UTC: 13:25:01 becomes 14:25:01.
  EXPECT_EQ(localTime("%d%b%y-%H%M%S", 1741353901), "07Mar25-142501");
}

TEST(System, TellsAProcessFromALaterOneOfItsNumber) {
  // The mark starts with the process number, but the number alone is not enough: the same number
  // with a different rest counts as not running.
  const std::string self = processMark();
  EXPECT_TRUE(self.starts_with(std::to_string(getpid()) + "-")) << self;
  EXPECT_TRUE(isRunning(self));
  EXPECT_FALSE(isRunning(self + "1"));
  EXPECT_FALSE(isRunning(""));
  const pid_t child = fork();
  if (child == 0) _exit(0);
  siginfo_t ended;
  // WNOWAIT leaves the ended child uncollected, so its number is still taken when its mark is
  // asked for.
  waitid(P_PID, id_t(child), &ended, WEXITED | WNOWAIT);
  EXPECT_EQ(processMark(child), "") << "it has ended, though nobody has asked how";
  waitpid(child, nullptr, 0);
  EXPECT_EQ(processMark(child), "");
}

TEST(Memory, PagesThatCantBeLockedAreUsable) {
  EXPECT_TRUE(ChildProcess([] {
                const rlimit none{0, 0};
                setrlimit(RLIMIT_MEMLOCK, &none);
                int error = -1;
                auto* pages = static_cast<char*>(allocPages(10'000, false, error));
                // Failing to lock is no error here: the pages are still delivered.
                if (!pages || error != 0 || lockedMemoryLimit() != 0) _exit(1);
                // Pages start at a multiple of 4096 and hold zeros. 10,000 bytes reach into a
                // third page, and the last of them has to be writable too.
                if (size_t(pages) % 4096 != 0 || std::count(pages, pages + 10'000, 0) != 10'000) _exit(1);
                pages[9'999] = 1;
                freePages(pages, 10'000);
                if (allocPages(size_t(1) << 60, false, error)) _exit(1);
              }).succeeds());
}

// Under a limit, locked future pages would soon be refused.
TEST(Memory, AllIsLockedOnlyWhereNoLimitBinds) {
  EXPECT_TRUE(ChildProcess([] {
                constexpr uid_t kNobody = 65534;
                constexpr size_t kLimit = 1 << 16;
                const rlimit limit{kLimit, kLimit};
                setrlimit(RLIMIT_MEMLOCK, &limit);
                // Root may lock memory beyond the limit, so it first becomes an ordinary user.
                // Where that is impossible, the test ends without a verdict.
                if (geteuid() == 0 && setuid(kNobody) != 0) return;
                int error = 0;
                // Had lockAllMemory() locked future pages too, these 131,072 bytes would exceed
                // the limit of 65,536 and be refused.
                if (lockAllMemory() || !allocPages(2 * kLimit, false, error)) _exit(1);
              }).succeeds());
}

TEST(Vector, EveryLengthAndInPlace) {
  // Lengths from 0 to 39 cover whole groups of a vector unit as well as odd remainders. One more
  // element behind the end shows whether a function writes too far.
  for (size_t count = 0; count < 40; ++count) {
    std::vector<float> a(count + 1), b(count + 1), out(count + 1, 7);
    for (size_t i = 0; i <= count; ++i) a[i] = float(i + 1), b[i] = float(2 * i) - 5;
    const auto expect = [&](const std::vector<float>& got, float untouched, auto value) {
      for (size_t i = 0; i < count; ++i) ASSERT_EQ(got[i], value(i)) << i << " of " << count;
      ASSERT_EQ(got[count], untouched);
    };
    multiply(out.data(), a.data(), b.data(), count);
    expect(out, 7, [&](size_t i) { return a[i] * b[i]; });
    scale(out.data(), a.data(), 0.5f, count);
    addScaled(out.data(), b.data(), 2, count);
    // Source and target are the same here. For i = 0, with a = 1 and b = -5, out goes from 0.5 to
    // -9.5 and is doubled to -19.
    add(out.data(), out.data(), count);
    expect(out, 7, [&](size_t i) { return 2 * (a[i] * 0.5f + b[i] * 2); });
    fill(out.data(), 3, count);
    expect(out, 7, [](size_t) { return 3.0f; });
  }
}
