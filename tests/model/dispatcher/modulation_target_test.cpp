// A modulator finds its target by itself, with no editor to remind it.
#include "model/modules/audio/effects/filters.h"
#include "model/modules/cv/dual_lfo.h"
#include "support/hosted_fixture.h"

namespace quarlo_module {
namespace {

class ModulatedProject : public HostedFixture {
 protected:
  ModulatedProject() : HostedFixture([] { return nullptr; }) {
    askFor(DualLfo::kClass.refString);
    askFor(MultiFilter::kClass.refString);
    duplicateStack();
  }
  StandardModule* lfo(unsigned index) { return stack(index)->getModule(stack(index)->getNumModules() - 3); }
  StandardModule* filter(unsigned index) { return stack(index)->getModule(stack(index)->getNumModules() - 2); }
  void aimAt(StandardModule* target) {
    setParam(lfo(1), kModTargetModule, int(target->getModuleId()));
    setParam(lfo(1), kModTargetParam, int(MultiFilter::kCutoff));
  }
  bool cutoffMoves(unsigned index) {
    command(session()->getMasterClock(), quarlo_event::kClockStart);
    const float before = filter(index)->getFloatParamById(MultiFilter::kCutoff);
    run(100);
    return filter(index)->getFloatParamById(MultiFilter::kCutoff) != before;
  }
};

TEST_F(ModulatedProject, ALaterModuleIsMovedOnceTheProjectIsOpenedAgain) {
  for (const unsigned index : {1, 2}) {
    aimAt(filter(index));
    ASSERT_TRUE(cutoffMoves(index));
    save(folder / "Song.kmp");
    reopen(folder / "Song.kmp");
    EXPECT_TRUE(cutoffMoves(index)) << "in stack " << index;
  }
}

TEST_F(ModulatedProject, TheCopyOfAStackIsMovedToo) {
  aimAt(filter(1));
  duplicateStack();
  EXPECT_TRUE(cutoffMoves(3));
}

}  // namespace
}  // namespace quarlo_module
