#pragma once
#include <gtest/gtest.h>

#include <memory>

#include "model/runtime/base/domain.h"
#include "support/quiet_log.h"

// Binds a domain to the test's thread, and finds leaks: at the end as many blocks are out as at the start.
class DomainFixture : public testing::Test {
 protected:
  explicit DomainFixture(unsigned domainId = quarlo_base::kEngineDomain)
      : domain(std::make_unique<quarlo_base::Domain>(memory, domainId)) {}
  ~DomainFixture() override {
    scope.reset();
    domain.reset();
    EXPECT_EQ(memory.numLiveBlocks(), 0u) << "objects that nobody let go";
    EXPECT_EQ(memory.memoryCheck(), 0u);
    EXPECT_EQ(quarlo_base::AtomicQueue::numSharedSends.exchange(0), 0u) << "events whose sender kept a part of them";
  }

  quarlo_base::MemoryManager* mm() { return &memory; }
  void pass() {
    domain->handleAllEvents();
    domain->finishPass();
  }

  quarlo_base::MemoryManager memory;
  std::unique_ptr<quarlo_base::Domain> domain;
  std::unique_ptr<quarlo_base::DomainScope> scope = std::make_unique<quarlo_base::DomainScope>(*domain);
};
