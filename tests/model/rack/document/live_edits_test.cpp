/*
 * Edits a project while it plays and counts what the passes ask of the operating system, which
 * must be nothing. LiveEdits hands its passes to the watch function, which opens a RealtimeScope
 * around each one that reports to a shared RealtimeFaults. Filling a project happens before the
 * watch is set and so is not counted. The last test lets the dispatcher work in its own thread, so
 * it waits for results instead of reading them at once.
 */
#include "support/live_edits.h"

#include <gtest/gtest.h>

#include "support/realtime_guard.h"

namespace quarlo_model {
namespace {

TEST(LiveEdits, AskNothingOfTheSystemWhilePlaying) {
  LiveEdits stage;
  {
    const quarlo_base::DomainScope scope(*stage.stack()->getDomain());
    // A short name could lie inside the string object and hide an allocation made by copying it.
    stage.stack()->getPresetDetail(stage.stack()->getCurrPresetNum())->name =
        String::newFromCString(stage.stack()->mm(), "A name too long to lie in a string itself-1");
  }
  RealtimeFaults faults;
  stage.watch = [&](const auto& pass) {
    const RealtimeScope realtime(faults);
    pass();
  };
  const auto faultsOf = [&](void (LiveEdits::*edit)()) {
    // The total adds up over the whole test, so an edit is judged by the difference.
    const int before = faults.total();
    (stage.*edit)();
    return faults.total() - before;
  };
  const unsigned modules = stage.stack()->getNumModules();
  constexpr void (LiveEdits::*kAdditions[])() = {&LiveEdits::addModule, &LiveEdits::addEffect};
  for (int round = 0; round < 3; ++round) {
    SCOPED_TRACE(round);
    for (void (LiveEdits::*const add)() : kAdditions) {
      EXPECT_EQ(faultsOf(add), 0);
      ASSERT_EQ(stage.stack()->getNumModules(), modules + 1);
      const StandardModule* added = stage.stack()->getModule(1);
      EXPECT_EQ(faultsOf(&LiveEdits::moveModule), 0);
      // The same object at the next place shows a move and not a new module.
      EXPECT_EQ(stage.stack()->getModule(2), added);
      EXPECT_EQ(faultsOf(&LiveEdits::deleteModule), 0);
      EXPECT_EQ(stage.stack()->getNumModules(), modules);
    }
    EXPECT_EQ(faultsOf(&LiveEdits::copyPreset), 0);
    EXPECT_EQ(stage.stack()->getNumPresets(), LiveEdits::kPresets + 1 + unsigned(round));
    EXPECT_EQ(faultsOf(&LiveEdits::importMidi), 0);
    EXPECT_EQ(faultsOf(&LiveEdits::duplicateStack), 0);
    // Each round leaves its copy in the session, so round 0 finds it at 2, round 1 at 3 and round
    // 2 at 4.
    const Group* copy = stage.session()->getGroup(2 + size_t(round));
    ASSERT_TRUE(copy && copy->isInRenderLoop());
    EXPECT_EQ(copy->getModule(1)->numPresets(), stage.stack()->getNumPresets());
  }
  stage.addChords();
  for (int round = 0; round < 3; ++round) {
    EXPECT_EQ(faultsOf(&LiveEdits::shiftChords), 0);
    EXPECT_EQ(faultsOf(&LiveEdits::undoShift), 0);
  }
  EXPECT_EQ(faultsOf(&LiveEdits::deleteLastPreset), 0);
  EXPECT_EQ(faultsOf(&LiveEdits::deleteLastStack), 0);
  EXPECT_TRUE(stage.session()->getMasterClockRunning());
}

TEST(LiveEdits, SlowlyAFullProjectIsClosedAndOpenedWithoutTheSystem) {
  LiveEdits stage;
  stage.fillProject();
  RealtimeFaults faults;
  stage.watch = [&](const auto& pass) {
    const RealtimeScope realtime(faults);
    pass();
  };
  stage.closeProject();
  EXPECT_EQ(faults.total(), 0);
  stage.openProject();
  EXPECT_EQ(faults.total(), 0);
  ASSERT_TRUE(stage.session());
  EXPECT_EQ(stage.session()->getNumGroups(), LiveEdits::kStacks + 1);
  // faults is destroyed before stage, so the watch that refers to it has to go first.
  stage.watch = nullptr;
}

// The original goes from preset to preset while the dispatcher copies it.
TEST(LiveEdits, AStackIsDuplicatedBesideTheEngine) {
  LiveEdits stage;
  Group* original = stage.stack();
  RealtimeFaults faults;
  unsigned passes = 0;
  stage.watch = [&](const auto& pass) {
    const RealtimeScope realtime(faults);
    {
      const quarlo_base::DomainScope scope(*original->getDomain());
      // Before each pass another preset is queued, beginning with 1 and wrapping to 0 at kPresets.
      original->queueSetPreset(++passes % LiveEdits::kPresets, 1);
    }
    pass();
  };
  stage.startDispatcherThread();
  for (int round = 0; round < 3; ++round) {
    stage.duplicateStack();
    Session* session = stage.session();
    ASSERT_TRUE(
        stage.playUntil([&] { return session->getNumGroups() == 3 && session->getGroup(2)->isInRenderLoop(); }));
    const Group* copy = session->getGroup(2);
    ASSERT_EQ(copy->getNumModules(), original->getNumModules());
    for (unsigned i = 1; i <= LiveEdits::kSequencers; ++i) {
      EXPECT_EQ(copy->getModule(i)->numPresets(), LiveEdits::kPresets);
      // A copy taken in the midst of a change could have modules on different presets.
      EXPECT_EQ(copy->getModule(i)->currPresetNum(), copy->getCurrPresetNum());
    }
    stage.deleteLastStack();
    // Without this wait the old copy could satisfy the next round's condition of three groups.
    ASSERT_TRUE(stage.playUntil([&] { return session->getNumGroups() == 2; }));
  }
  EXPECT_EQ(faults.total(), 0);
  stage.watch = nullptr;
}

}  // namespace
}  // namespace quarlo_model
