/*
 * Tests timers and work put off with App::later on a clock that the test moves by hand. The
 * fixture puts a variable in place of TimerQueue::now, and pass() advances it and fires what is
 * due, so no test waits in real time. A ModalScope plays the part of an open dialog.
 */
#include "platform/ui/timer.h"

#include <gtest/gtest.h>

#include <memory>

#include "platform/ui/app.h"
#include "platform/ui/tenant.h"
#include "platform/ui/timer_queue.h"

namespace ui {

struct TimerTest : testing::Test {
  TimerTest() {
    TimerQueue::now = [this] { return time; };
  }
  ~TimerTest() override { TimerQueue::now = real; }
  // Goes on in steps of at most 0.01 s, and the 1e-9 keeps a rounding rest from costing one more.
  // A timer's call may come back in here: the end is local but the time is shared, so a nested
  // pass also brings the outer one nearer to its end.
  void pass(double seconds) {
    for (const double end = time + seconds; time < end - 1e-9;) {
      time = std::min(end, time + 0.01);
      TimerQueue::fireDue();
    }
  }
  // Set before the constructor's body replaces the clock, so this is the one the destructor puts
  // back.
  std::function<double()> real = TimerQueue::now;
  double time = 100;
};

TEST_F(TimerTest, RestsWhileAModalLoopRuns) {
  int ticks = 0, progress = 0;
  Timer tick(0.1, true, [&] { ++ticks; });
  Timer always(
      0.1, true, [&] { ++progress; }, true);
  pass(1.005);
  EXPECT_NEAR(ticks, 10, 1);
  {
    const ModalScope dialog;
    const int before = ticks;
    pass(1);
    EXPECT_EQ(ticks, before);
    EXPECT_NEAR(progress, 20, 2);
  }
  const int before = ticks;
  pass(0.3);
  EXPECT_NEAR(ticks - before, 4, 1);  // the missed ones don't come all at once
}

TEST_F(TimerTest, MayEndItselfAndRunALoopInItsCall) {
  std::unique_ptr<Timer> once, repeating;
  int calls = 0, nested = 0;
  repeating = std::make_unique<Timer>(
      0.1, true,
      [&] {
        ++calls;
        pass(0.5);  // as a dialog does: this timer must not come again inside its own call
        repeating.reset();
      },
      true);
  once = std::make_unique<Timer>(
      0.2, false, [&] { ++nested; }, true);
  pass(2);
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(nested, 1);
  EXPECT_FALSE(TimerQueue::wait());
}

// Each may ask the user something, and so may whoever called.
TEST_F(TimerTest, WhatIsLeftForLaterComesInOrderAndNeverInsideADialog) {
  std::string said;
  const auto ask = [&](char question) {
    const ModalScope dialog;
    said += question;
    pass(0.1);
    said += '.';
  };
  App::later([&] {
    ask('a');
    App::later([&] { ask('d'); });
  });
  App::later([&] { ask('b'); });
  App::later([&] { said += 'c'; });
  // While '0' is asked nothing queued may run. Then a's own dialog holds b back, and d, which a
  // queues meanwhile, lines up behind c. As c asks nothing, no dot follows it.
  ask('0');
  pass(1);
  EXPECT_EQ(said, "0.a.b.cd.");
}

TEST_F(TimerTest, ATenantTakesAlongWhatItLeftForLater) {
  const auto tenant = std::make_shared<Tenant>();
  const auto held = std::make_shared<int>();
  const ModalScope dialogOfAnother;
  {
    const TenantScope scope(tenant);
    App::later([held] { ADD_FAILURE(); });
    tenant->leave();
    EXPECT_EQ(held.use_count(), 1) << "its objects live in pools that end with it";
  }
  pass(0.1);
}

}  // namespace ui
