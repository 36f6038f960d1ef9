#include <gtest/gtest.h>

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

}  // namespace
