// Hardware and windows show the same stack.
#include "model/runtime/events/remote_events.h"
#include "model/remote/remote_manager.h"
#include "model/remote/setup_types.h"
#include "oc_ctl/support/studio.h"

namespace {

using namespace quarlo_model;

TEST_F(Studio, HardwareAndWindowsGoTogether) {
  startProgram();
  addModule("Qz05_MonoNote");
  Domain& window = application->getUi();
  ControllerSpec* spec = newControllerSpec(window.mm(), 20);
  spec->name = spec->uuid = quarlo_base::String::newFromCString(window.mm(), "Box");
  window.sendMessage(
      quarlo_event::StandardMessage::newStandardMsg(window.mm(), kRmUpdateRunningCtlrSpec, window.getEntityId(),
                                                    application->getDispatcher().getEntityId(), nullptr, spec));
  program->finishPass();
  settle();
  Session& project = *application->getEngine().getSession(0);
  RemoteManager* manager = application->getEngine().getRemotes().get(0);
  EXPECT_EQ(manager->getCurrGroup(), project.getGroup(1)) << "the stack that has something to play";

  const int clockStack = int(project.getGroup(0)->getGroupId()), musicStack = int(project.getGroup(1)->getGroupId());
  rack().showGroupStackWithId(clockStack, true);
  settle();
  EXPECT_EQ(manager->getCurrGroup(), project.getGroup(0));
  {
    const quarlo_base::DomainScope engine(application->getEngine());
    manager->handleEvent(quarlo_event::StandardMessage::newStandardMsg(manager->mm(), kRmPerfNextStack, {}, {}));
  }
  settle();
  EXPECT_EQ(stack().groupId(), musicStack);
}

}  // namespace
