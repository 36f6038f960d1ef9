#pragma once
#include <gtest/gtest.h>

#include "support/realtime_guard.h"
#include "support/studio.h"

// A studio for a test. At the end nothing of the engine's is left.
class EngineFixture : public testing::Test, protected Studio {
 protected:
  static void SetUpTestSuite() { makeModuleTypes(); }
  EngineFixture() { client = &audioThread; }
  ~EngineFixture() override {
    shutDown();
    EXPECT_EQ(engineMemory.numLiveBlocks(), 0u) << "objects that nobody let go";
    EXPECT_EQ(quarlo_base::AtomicQueue::numSharedSends.exchange(0), 0u) << "events whose sender kept a part of them";
  }

  // Counts what a real-time thread may not do.
  struct AudioThread final : platform::AudioClient {
    explicit AudioThread(Studio& s) : studio(s) {}
    void render(const platform::AudioBlock& block) noexcept override {
      if (!faults) return studio.engine->render(block);
      const RealtimeScope realtime(*faults);
      studio.engine->render(block);
    }
    Studio& studio;
    RealtimeFaults* faults = nullptr;
  } audioThread{*this};
};
