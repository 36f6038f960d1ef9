// Hardware and windows show the same stack.
#include "model/remote/remote_manager.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/remote_events.h"
#include "oc_ctl/support/studio.h"

namespace {

using namespace quarlo_model;

// Starts with one module and a controller named Box, whose spec goes to the engine's dispatcher as
// a message. The tests then compare the group the controller holds with the stack the window
// shows.
class HardwareAndWindows : public Studio {
 protected:
  HardwareAndWindows() {
    startProgram();
    addModule("Qz05_MonoNote");
    Domain& window = application->getUi();
    ControllerSpec* spec = newControllerSpec(window.mm(), 20);
    spec->name = spec->uuid = quarlo_base::String::newFromCString(window.mm(), "Box");
    window.sendMessage(
        quarlo_event::StandardMessage::newStandardMsg(window.mm(), kRmUpdateRunningCtlrSpec, window.getEntityId(),
                                                      application->getDispatcher().getEntityId(), nullptr, spec));
    // controller() takes the first remote of the engine, so the message with the spec has to be
    // handled before a test begins.
    program->finishPass();
    settle();
  }
  Session& project() { return *application->getEngine().getSession(0); }
  RemoteManager& controller() { return *application->getEngine().getRemotes().get(0); }
  // Hands the key straight to the remote manager, with the number as the message's object. The
  // inner braces end the engine's scope before settle() runs.
  void press(unsigned key, int number = 0) {
    {
      const quarlo_base::DomainScope engine(application->getEngine());
      auto* mm = controller().mm();
      controller().handleEvent(quarlo_event::StandardMessage::newStandardMsg(
          mm, key, {}, {}, nullptr, quarlo_base::Integer::newInteger(mm, number)));
    }
    settle();
  }
};

TEST_F(HardwareAndWindows, GoTogether) {
  EXPECT_EQ(controller().getCurrGroup(), project().getGroup(1)) << "the stack that has something to play";
  const int clockStack = int(project().getGroup(0)->getGroupId()),
            musicStack = int(project().getGroup(1)->getGroupId());
  // First the window leads and the controller follows, then a key of the controller leads and the
  // window follows.
  rack().showGroupStackWithId(clockStack, true);
  settle();
  EXPECT_EQ(controller().getCurrGroup(), project().getGroup(0));
  press(kRmPerfNextStack);
  EXPECT_EQ(stack().groupId(), musicStack);

  hand.pressInDialog("OK");
  session().createNewGroup(kAuxStack);
  program->finishPass();
  settle();
  const int auxStack = stack().groupId();
  ASSERT_NE(auxStack, musicStack);
  rack().showGroupStackWithId(musicStack, true);
  settle();
  // The key counts from one less than the rack does: a stack at rack index 2 is number 1.
  press(kRmPerfStack, rack().indexOf(auxStack) - 1);
  EXPECT_EQ(stack().groupId(), auxStack) << "it has presets and knobs, though nothing to play";
}

// A key of the controller would clear a sequence that nobody sees.
TEST_F(HardwareAndWindows, ShowTheSameStackWhateverBecomesOfTheOthers) {
  const std::string song = folder / "Song.kmp";
  // confirmDeleteGroup() takes no index, so the stack is shown first, and the OK is prepared
  // before the question comes.
  const auto deleteStack = [&](int index) {
    rack().showGroupAt(index);
    settle();
    hand.pressInDialog("OK");
    rack().confirmDeleteGroup();
  };
  // Each step works on what the one before left, so the indices depend on the order. Two groups
  // become five with the three copies, at 0 to 4. Deleting index 1 leaves 0 to 3, which is why
  // index 3 is the last one later.
  const std::pair<const char*, std::function<void()>> kSteps[] = {
      {"duplicate", [&] { rack().duplicateGroup(); }},
      {"duplicate", [&] { rack().duplicateGroup(); }},
      {"duplicate", [&] { rack().duplicateGroup(); }},
      {"delete the first", [&] { deleteStack(1); }},
      {"move it behind", [&] { rack().groupTabMovedFrom(1, 3, 0, 0); }},
      {"move another", [&] { rack().groupTabMovedFrom(1, 2, 0, 0); }},
      {"delete the last", [&] { deleteStack(3); }},
      {"save", [&] { saveProjectAs(song); }},
      {"open", [&] { program->openProject(song); }},
  };
  for (const auto& [step, take] : kSteps) {
    take();
    program->finishPass();
    for (int i = 0; i < 5; ++i) settle();
    const Group* played = controller().getCurrGroup();
    ASSERT_TRUE(played) << step;
    EXPECT_EQ(int(played->getGroupId()), stack().groupId()) << step;
    // Compares the group itself and not its id, so a controller that holds on to a group of the
    // project from before reopening fails here.
    EXPECT_EQ(played, project().getGroup(size_t(project().getCurrGroupOffset()))) << step;
  }
}

}  // namespace
