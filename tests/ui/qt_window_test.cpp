/*
 * Opens windows through the ui layer on Qt and checks their sizes, places and text. The tests pump
 * the event loop before they look at what a window has become, but expect the end of an edit as
 * soon as close() returns.
 */
#include <gtest/gtest.h>

#include "platform/ui/text_field.h"
#include "platform/ui/window.h"
#include "support/qt_app.h"

namespace {

using QtWindow = ui::QtTest;

TEST_F(QtWindow, OfFixedSizeKeepsItsContentsUnderAMenu) {
  const ui::Ref<ui::Window> window = ui::Window::open({300, 200}, "Fixed");
  window->setResizable(false);
  window->show();
  ui::MenuEntry menu;
  menu.title = "Project";
  window->setMenuBar({menu}, [](int) {});
  ui::App::pump();
  EXPECT_EQ(window->size().w, 300);
  EXPECT_EQ(window->size().h, 200);
}

// As on a laptop that was unplugged from a large screen.
TEST_F(QtWindow, IsAllOnTheScreen) {
  const ui::Ref<ui::Window> window = ui::Window::open({5000, 700}, "Large");
  window->setPosition({3000, 900});
  window->show();
  ui::App::pump();
  // The screen is taken to be 1920 x 1200. A width of 5000 is cut to it, which leaves 0 as the x,
  // while 700 rows fit and must stay. From y = 900 they would end at 1600, so the window has to
  // move up.
  EXPECT_EQ(window->size().w, 1920);
  EXPECT_EQ(window->size().h, 700);
  EXPECT_EQ(window->position().x, 0);
  EXPECT_LT(window->position().y, 1200 - 700);
}

TEST_F(QtWindow, TakesWhatWasTypedWhenItClosesOrLosesTheKeyboard) {
  const ui::Ref<ui::Window> window = ui::Window::open({300, 200}, "Typed in"),
                            other = ui::Window::open({9, 9}, "Other");
  const auto field = ui::make<ui::TextField>(ui::Rect{0, 0, 100, 20});
  window->setContentView(ui::make<ui::View>(ui::Rect{}));
  window->contentView()->addSubview(field);
  std::string entered;
  field->action = [&] { entered = field->text(); };
  const auto type = [&](const char* text) {
    window->show();
    ui::App::pump();
    ASSERT_TRUE(window->makeFirstResponder(field.get()));
    field->typed(text);
  };
  type("One");
  other->show();
  ui::App::pump();
  EXPECT_EQ(entered, "One");
  type("Two");
  window->close();
  EXPECT_EQ(entered, "Two");
}

}  // namespace
