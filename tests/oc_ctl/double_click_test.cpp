#include <gmock/gmock.h>

#include "oc_ctl/support/hand.h"
#include "platform/ui/view.h"
#include "support/qt_app.h"

namespace {

struct ClickCounter : ui::View {
  using View::View;
  void mouseDown(const ui::Event& event) override { counts.push_back(event.clicks); }
  std::vector<int> counts;
};

using DoubleClicks = ui::QtTest;

// Handling takes no time here, and much of it where a click opens something: neither may count.
TEST_F(DoubleClicks, AreTimedAsTheUserMadeThem) {
  const auto window = ui::Window::open({200, 100}, "Clicks");
  const auto view = ui::make<ClickCounter>(ui::Rect{0, 0, 200, 100});
  window->setContentView(view);
  window->show();
  Hand hand;
  for (int slowly = 0; slowly < 2; ++slowly) hand.click(*view);
  hand.doubleClick(*view);
  EXPECT_THAT(view->counts, testing::ElementsAre(1, 1, 1, 2));
}

}  // namespace
