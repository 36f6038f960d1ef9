// A modulator finds its target by itself, with no editor to remind it.
#include "model/dispatcher/entity_handover.h"
#include "model/modules/audio/effects/filters.h"
#include "model/modules/cv/dual_lfo.h"
#include "model/modules/hosted/panel/custom_panel.h"
#include "support/hosted_fixture.h"

namespace quarlo_module {
namespace {

// Stacks 1 and 2 both hold a modulator followed by a filter, just before the output. The index
// arithmetic below rests on that order: third from the end is the modulator, second from the end
// the filter.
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
  // Waits for the cutoff itself to change instead of comparing ids, so a target that is stored but
  // not followed fails as well.
  bool cutoffMoves(unsigned index) {
    command(session()->getMasterClock(), quarlo_event::kClockStart);
    const float before = filter(index)->getFloatParamById(MultiFilter::kCutoff);
    return runUntil([&] { return filter(index)->getFloatParamById(MultiFilter::kCutoff) != before; });
  }
};

TEST_F(ModulatedProject, ALaterModuleIsMovedOnceTheProjectIsOpenedAgain) {
  // Stack 1 holds the modulator itself and stack 2 is a later one. The second round works on the
  // project that the first has reopened.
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
  // The copy becomes stack 3, behind the two that the fixture makes. Only the first modulator was
  // aimed, at its own neighbour, so this filter moves only if the copied modulator points to the
  // copied filter.
  EXPECT_TRUE(cutoffMoves(3));
}

TEST_F(ModulatedProject, ATargetWithAHighIdIsKeptInACopy) {
  for (int n = 0; n < 1000; ++n) {  // as if so many modules had come and gone
    const quarlo_base::DomainScope scope(app->getDispatcher());
    quarlo_base::Entity* gone = quarlo_base::Entity::make(app->getDispatcher().mm());
    gone->init(stack()->getEntityId().scope, kModuleEntity);
    gone->removeFromDomain();
  }
  // The first filter got its id before the loop; its replacement takes the same place in the stack
  // with an id above 1000.
  remove(filter(1));
  askFor(MultiFilter::kClass.refString);
  ASSERT_GT(filter(1)->getModuleId(), 1000u);
  aimAt(filter(1));
  duplicateStack();
  EXPECT_TRUE(cutoffMoves(3));
}

TEST_F(ModulatedProject, TheCopyOfAPanelTurnsTheCopysKnobs) {
  // Returns a reference, so that the test can set a knob's target as well as read it.
  const auto targetOfKnob = [&](unsigned index, unsigned knob) -> int32_t& {
    auto& panel = dynamic_cast<CustomPanel&>(*stack(index)->getModule(stack(index)->getNumModules() - 2));
    return panel.getPanelSpec()->getControlSpecWithParam(kFirstCustomParam + knob)->targetModuleId;
  };
  // Both ids are read now, because the panel will take the second place from the end, where
  // filter(1) looks.
  const auto inside = int(filter(1)->getModuleId()), outside = int(filter(2)->getModuleId());
  {
    Dispatcher& hub = app->getDispatcher();
    const quarlo_base::DomainScope scope(hub);
    const NewScope ofProject(hub, stack()->getEntityId().scope);
    auto* request = ModelEditCommand::newCreateModuleCmd(hub.mm(), nullptr, ui(), {}, stack()->getEntityId(), 0);
    request->setIndex(-1);
    sendToEngine(hub, CustomPanel::newModule(hub.mm()), request);  // the library hides it
  }
  run();
  targetOfKnob(1, 0) = inside;
  targetOfKnob(1, 1) = outside;
  duplicateStack();
  // Knob 0 pointed into the copied stack and must now name a filter inside stack 3. Knob 1 pointed
  // outside it and keeps its id.
  EXPECT_TRUE(dynamic_cast<MultiFilter*>(stack(3)->getModuleByModId(unsigned(targetOfKnob(3, 0)))));
  EXPECT_EQ(targetOfKnob(3, 1), outside);
  EXPECT_EQ(targetOfKnob(1, 0), inside);
  remove(filter(2));
  EXPECT_EQ(targetOfKnob(1, 1), ControlSpec::kNoTarget) << "another module may get its number";
  EXPECT_EQ(targetOfKnob(1, 0), inside);
}

}  // namespace
}  // namespace quarlo_module
