/*
 * Tests that the application starts, makes a project and answers requests sent to its dispatcher.
 * The first test builds the application itself, with a handler that lists what the UI domain is
 * told, and calls pass until the session is ready. The others leave that to the fixture: they act,
 * let it run, and then look at the session or at the events it has recorded.
 */
#include <thread>

#include "model/rack/document/document_events.h"
#include "support/application_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

// No device, no display, no folder: within a few seconds a project renders.
TEST(Application, StartsWithNothingAroundIt) {
  std::vector<std::string> steps;
  Application app(Surroundings::ofThisMachine("Kaleidorum test"), [&](const char* step) { steps.push_back(step); });
  EXPECT_EQ(steps, (std::vector<std::string>{"Bootstrapping", "Reading Preferences", "Reading Audio Units",
                                             "Reading Modules", "Starting Render Engine"}));
  std::vector<unsigned> told;
  // Registered before start, so that no event of the start or of the new session is missed.
  app.getUi().registerEventHandlerProc([&](Event* event) { told.push_back(event->getEventType()); });
  app.start();
  app.createSession("Untitled");
  const auto isDone = [&] { return std::ranges::count(told, unsigned(kSessionUiState)) > 0; };
  // Waits for at most about 500 * 10 ms, or five seconds, besides the time of the passes. The
  // sleep lets other threads work, and pass lets the application handle what they send.
  for (int i = 0; i < 500 && !isDone(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    app.pass();
  }
  EXPECT_TRUE(isDone());
  // By the time the session's UI state has come, the session must have been announced once and not
  // again.
  EXPECT_EQ(std::ranges::count(told, unsigned(kAddSession)), 1);
}

class ApplicationTest : public ApplicationFixture {};

TEST_F(ApplicationTest, ANewProjectHasAClockAndAStackToFill) {
  app->createSession("Song");
  run();
  ASSERT_TRUE(session());
  EXPECT_STREQ(session()->nameText(), "Song");
  ASSERT_EQ(session()->getNumGroups(), 2u);
  EXPECT_STREQ(session()->getGroup(0)->nameText(), "Clock");
  EXPECT_EQ(session()->getGroup(0)->getType(), kClockStack);
  const Group* stack = session()->getGroup(1);
  ASSERT_EQ(stack->getNumModules(), 5u);
  EXPECT_STREQ(stack->getModule(1)->nameText(), "Drag a Note Sequencer Here");
  // Counted from zero: the new stack is current, not the clock before it.
  EXPECT_EQ(session()->getCurrGroupOffset(), 1);
  EXPECT_TRUE(stack->isInRenderLoop());
  EXPECT_EQ(count(kAddSession), 1u);
  // One for the clock and one for the stack.
  EXPECT_EQ(count(kGroupAdded), 2u);
}

TEST_F(ApplicationTest, NewClocksSyncAsTheSettingsOfTheProgramSay) {
  constexpr unsigned kSmpteFormat = 372;
  // Set before the session is made, since the test is about what a new clock starts with.
  app->getDispatcher().getSettings().set("SmpteFormat", 1);
  app->createSession("Song");
  run();
  EXPECT_EQ(session()->getGroup(0)->getModule(1)->getIntParamById(kSmpteFormat), 1);
}

TEST_F(ApplicationTest, APlainRequestMayComeAsACommand) {
  send([&](MemoryManager* mm) {
    // The request usually comes as a StandardMessage, as in the next test; the same type in a
    // StandardCommand must get one answer too.
    return StandardCommand::newStandardCmd(mm, ui(), dispatcher(), kProductVersion, nullptr,
                                           Integer::newInteger(mm, 40000));
  });
  EXPECT_EQ(count(kProductVersion), 1u);

  // The capture begins just before the send, because the complaint is printed while it is handled.
  // This request comes as a plain Command, which must be reported by its number.
  testing::internal::CaptureStdout();
  send([&](MemoryManager* mm) { return Command::newCmd(mm, ui(), dispatcher(), kCreateSession, 0); });
  EXPECT_NE(testing::internal::GetCapturedStdout().find("event 1001 has an unexpected class"), std::string::npos);
}

// Threads without a link to the dispatcher reach it too. It tells windows of another build which one it is.
TEST_F(ApplicationTest, AnyThreadCanGiveTheDispatcherAnEvent) {
  std::thread([this] {
    const quarlo_base::HeapScope heap;
    // Made without a memory manager, since this thread has no domain of its own to take one from.
    // The address names the UI as the sender, which is where the answer goes.
    auto* event = StandardMessage::make(nullptr, quarlo_base::kRetained);
    event->address(ui(), dispatcher(), kProductVersion);
    app->getDispatcher().addExtraEvent(event, nullptr);
  }).join();
  // The thread has been joined, so the event is already with the dispatcher when the application
  // runs.
  run();
  const auto* answer = find<StandardMessage>(kProductVersion);
  ASSERT_TRUE(answer);
  EXPECT_EQ(dynamic_cast<quarlo_base::Integer*>(answer->getValue())->getIntValue(), 40000);
}

}  // namespace
}  // namespace quarlo_model
