/*
 * Connects a remote controller to modules and watches both directions. A knob position goes
 * through the current page to a parameter and is scaled to its range; a changed parameter goes
 * back to the knob that shows it, once the module is asked to update its remotes. The controller
 * has to be initialised and focused on the module first, as the module keeps a page and its state
 * for each remote. The last test moves the focus from module to module within a stack.
 */
#include "model/rack/module/module_remote_info.h"
#include "model/rack/module/module_type.h"
#include "model/rack/stack_io/placeholder.h"
#include "model/remote/remote_manager.h"
#include "support/project_fixture.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

// Ten values that knobs can reach.
class Knobby final : public ModuleType<Knobby> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tknb"), "Knobby", "Knobby"}, "Knobby", "Test_Knobby"};
  enum Param : unsigned { kLevel = 1, kHidden, kSteps, kCvIn = 83 };
  // Level and the nine steps make the ten values. Hidden lacks kPfAssignable and gets no knob, so
  // the steps follow directly after Level.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kLevel, "Level", kPfAssignable, 0, 10, 0), intParam(kHidden, "Hidden", 0, 0, 1, 0),
              intParam(kSteps, "Steps", kPfAssignable | kPfList, 0, 127, 0, 9)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn}};
};

// Eight knobs that say what they show.
class KnobBox final : public Class<KnobBox, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("tbox"), "KnobBox", "KnobBox"};
  bool isKfbCtlr() const override { return true; }
  // Nothing is drawn: each call is kept in order, so a test sees which knobs were told and how
  // often.
  void updateKnob(unsigned knob, float position, ParamValue, ParamType) override { shown.push_back({knob, position}); }
  void updateAllDisplays() override { ++redraws; }
  std::vector<std::pair<unsigned, float>> shown;
  int redraws = 0;
};

class RemoteHooks : public StackFixture {
 protected:
  static void SetUpTestSuite() { Knobby::createModuleMeta(); }
  RemoteHooks() {
    box->init(ControllerSpec::make(mm()), false);
    module = add<Knobby>();
    module->setRemoteManagerFocused(box, true);
  }
  // The controller leaves while the domain of the fixture still stands; the base class is torn
  // down only after this body.
  ~RemoteHooks() override {
    box->removeFromDomain();
    box = nullptr;
  }
  // Made before the constructor's body runs, which already needs it.
  Ref<KnobBox> box = KnobBox::make(mm());
  Knobby* module = nullptr;
};

TEST_F(RemoteHooks, KnobsMoveTheParametersOfTheirPage) {
  EXPECT_EQ(module->getModuleRemoteInfo(box)->getNumPageRemotes(), 2u);  // eight, and two
  module->setKnobParamForRemote(box, 0, 0.5f);
  // Half of the range 0 to 10.
  EXPECT_EQ(module->getFloatParamById(Knobby::kLevel), 5);
  module->selectNextPageForRemote(box);
  module->selectNextPageForRemote(box);  // there is no further one
  // Only a real change of page redraws; the second call has no effect.
  EXPECT_EQ(box->redraws, 1);
  // The first page holds Level and steps 0 to 6, so on the second one knob 0 is step 7 and knob 1
  // is step 8. Full position gives the maximum, 127.
  module->setKnobParamForRemote(box, 1, 1);
  module->setKnobParamForRemote(box, 2, 1);  // a knob without a parameter
  EXPECT_EQ(module->getIntParamById(Knobby::kSteps, 8), 127);
  EXPECT_EQ(module->getParamInfoForRemoteKnob(box, 1).index, 8u);
  EXPECT_EQ(module->getParamInfoForRemoteKnob(box, 2).name, nullptr);

  module->selectPageForRemote(box, 0.5f, true);  // the middle of eight places
  // 0.5 * 8 is 4. The position is spread over eight places, not over the two pages that the module
  // has.
  EXPECT_EQ(module->getModuleRemoteInfo(box)->currPage, 4u);
  module->selectPageForRemote(box, 0.9f, false);
  EXPECT_EQ(module->getModuleRemoteInfo(box)->currPage, 0u);
}

TEST_F(RemoteHooks, KnobsShowWhatChanged) {
  module->setFloatParamById(Knobby::kLevel, 2.5f);
  module->setIntParamById(Knobby::kSteps, 8, 127);  // on the other page
  module->updateRemotesForChangedParams();
  // 2.5 of 10 is position 0.25 on knob 0. Step 8 changed as well, but its page isn't shown, so no
  // knob is told.
  EXPECT_EQ(box->shown, (std::vector<std::pair<unsigned, float>>{{0, 0.25f}}));
  module->setRemoteManagerFocused(box, false);
  module->updateRemotesForChangedParams();
  EXPECT_EQ(box->shown.size(), 1u);
}

class ControllersInAStack : public ProjectFixture {};

TEST_F(ControllersInAStack, StepPastFreeSlots) {
  quarlo_module::Placeholder::createModuleMeta();
  Group* stack = addStack("Lead");  // its input, a module, its output
  // The free slot goes in at 1 and moves the module to 2 and the output to 3. Stepping on from the
  // input must land on 2, stepping back on 0, and before the first there is nothing.
  stack->addModule(quarlo_module::Placeholder::newModule(mm()), 1);
  const Ref<KnobBox> box = KnobBox::make(mm());
  box->init(ControllerSpec::make(mm()), false);
  EXPECT_EQ(stack->selectNextModuleForRemote(box), stack->getModule(2));
  EXPECT_EQ(stack->selectPrevModuleForRemote(box), stack->getModule(0));
  EXPECT_EQ(stack->selectPrevModuleForRemote(box), nullptr);
  box->removeFromDomain();
}

}  // namespace
}  // namespace quarlo_model
