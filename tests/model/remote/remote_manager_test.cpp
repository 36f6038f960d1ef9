/*
 * Calls the engine's remote manager directly and checks what the engine and the session hold
 * afterwards. Handler calls go through act(), which makes them in the engine's domain and then
 * lets the fixture run. The tests cover the transport, the limits of the main volume and the
 * references that the manager gives up.
 */
#include "model/remote/remote_manager.h"

#include "model/rack/document/master_clock.h"
#include "model/runtime/events/model_edit.h"
#include "support/controller_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::Float;

class RemoteManagerTest : public ControllerFixture {
 protected:
  RemoteManagerTest() {
    save([](MemoryManager* mm) { return newSetup(mm, 21, "Box"); });
    manager = app->getEngine().getRemotes().get(0);
  }
  // The scope ends with the inner block, so f() has left the engine's domain before run() starts.
  template <class F>
  void act(F f) {  // as the engine does when the device asks for it
    {
      const quarlo_base::DomainScope scope(app->getEngine());
      f();
    }
    run();
  }
  RemoteManager* manager;
};

TEST_F(RemoteManagerTest, TogglesTheTransportUnlessAnotherMachineLeads) {
  constexpr unsigned kExtSyncStatus = 422;
  const auto toggle = [this] {
    act([this] { manager->toggleTransport(); });
    return manager->transportRunning();
  };
  EXPECT_TRUE(toggle());
  EXPECT_FALSE(toggle());
  // The transport stands still here, so a toggle that still worked would return true.
  session()->getMasterClock()->setIntParamById(kExtSyncStatus, 1);
  EXPECT_FALSE(toggle());
}

TEST_F(RemoteManagerTest, MovesTheMainVolume) {
  // An absolute 127 means 110. As relative values 64 steps up and 65 steps down, and the result is
  // held in range: 109.8 ends at 110 and 0.3 at 0.
  const struct {
    float before, value;
    bool relative;
    float after;
  } cases[] = {{50, 127, false, 110}, {50, 0, false, 0}, {109.8f, 64, true, 110}, {0.3f, 65, true, 0}};
  for (const auto& c : cases) {
    act([&] {
      AppEngine& engine = app->getEngine();
      engine.setProperty(kMainVolume, 0, Float::newFloat(engine.mm(), c.before), nullptr);
      manager->handleMixerMainVolumeKnob(c.value, c.relative);
      const auto* volume = dynamic_cast<Float*>(engine.getProperty(kMainVolume, 0, nullptr));
      EXPECT_NEAR(volume->getFloatValue(), c.after, 1e-4) << c.value;
    });
  }
}

// Also while their device is away: a stack that nobody plays any more would stay in memory.
TEST_F(RemoteManagerTest, LetsGoOfWhatLeaves) {
  ASSERT_FALSE(manager->getEnabled());
  // These references keep both objects alive after they leave the session; a count of 1 then means
  // that nobody else holds them.
  Ref<Group> stack = session()->getGroup(1);
  Ref<StandardModule> module = stack->getModule(1);
  const auto focus = [&] {
    act([&] {
      manager->setCurrGroup(stack, 1);
      manager->setCurrModule(stack->getModule(1));
    });
  };
  focus();
  send(deleteCommand(module));
  EXPECT_FALSE(manager->getCurrModule());
  EXPECT_TRUE(manager->getCurrGroup());
  run();
  EXPECT_EQ(module->refCount(), 1);
  act([&] { module = nullptr; });

  focus();
  send(closeCommand());
  EXPECT_FALSE(manager->getCurrGroup());
  EXPECT_FALSE(manager->getCurrModule());
  run();
  EXPECT_EQ(stack->refCount(), 1);
  act([&] { stack = nullptr; });
}

}  // namespace
}  // namespace quarlo_model
