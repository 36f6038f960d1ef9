#include "support/live_edits.h"

#include <gtest/gtest.h>

#include "support/realtime_guard.h"

namespace quarlo_model {
namespace {

TEST(LiveEdits, AskNothingOfTheSystemWhilePlaying) {
  LiveEdits stage;
  {
    const quarlo_base::DomainScope scope(*stage.stack()->getDomain());
    stage.stack()->getPresetDetail(stage.stack()->getCurrPresetNum())->name =
        String::newFromCString(stage.stack()->mm(), "A name too long to lie in a string itself-1");
  }
  RealtimeFaults faults;
  stage.watch = [&](const auto& pass) {
    const RealtimeScope realtime(faults);
    pass();
  };
  const auto faultsOf = [&](void (LiveEdits::*edit)()) {
    const int before = faults.total();
    (stage.*edit)();
    return faults.total() - before;
  };
  const unsigned modules = stage.stack()->getNumModules();
  for (int round = 0; round < 3; ++round) {
    SCOPED_TRACE(round);
    EXPECT_EQ(faultsOf(&LiveEdits::addModule), 0);
    ASSERT_EQ(stage.stack()->getNumModules(), modules + 1);
    const StandardModule* added = stage.stack()->getModule(1);
    EXPECT_EQ(faultsOf(&LiveEdits::moveModule), 0);
    EXPECT_EQ(stage.stack()->getModule(2), added);
    EXPECT_EQ(faultsOf(&LiveEdits::deleteModule), 0);
    EXPECT_EQ(stage.stack()->getNumModules(), modules);
    EXPECT_EQ(faultsOf(&LiveEdits::copyPreset), 0);
    EXPECT_EQ(stage.stack()->getNumPresets(), LiveEdits::kPresets + 1 + unsigned(round));
    EXPECT_EQ(faultsOf(&LiveEdits::importMidi), 0);
    EXPECT_EQ(faultsOf(&LiveEdits::duplicateStack), 0);
    const Group* copy = stage.session()->getGroup(2 + size_t(round));
    ASSERT_TRUE(copy && copy->isInRenderLoop());
    EXPECT_EQ(copy->getModule(1)->numPresets(), stage.stack()->getNumPresets());
  }
  EXPECT_EQ(faultsOf(&LiveEdits::deleteLastPreset), 0);
  EXPECT_EQ(faultsOf(&LiveEdits::deleteLastStack), 0);
  EXPECT_TRUE(stage.session()->getMasterClockRunning());
}

}  // namespace
}  // namespace quarlo_model
