/*
 * Checks how menus find and select their items, and how a button shows a menu's selection and
 * reports a choice from it. The button tests share a fixture that puts the button into a window,
 * records its reports in a log and stands in for the user who picks from the opened menu.
 */
#include "views/kv_menu.h"

#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_menu_button.h"

using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

ui::Ref<KVMenu> menuOf(std::initializer_list<std::pair<const char*, int>> items) {
  auto menu = std::make_shared<KVMenu>();
  for (const auto& [title, tag] : items) menu->addItemWithTitle(title, tag);
  return menu;
}

// The search goes down into submenus. The outer menu then selects the item that holds the submenu,
// index 0, while title and tag come from the inner item.
TEST(KVMenu, SelectsInsideSubMenus) {
  auto menu = menuOf({{"More", 0}, {"Last", 1}});
  menu->itemAtIndex(0)->setSubMenu(menuOf({{"Six", 6}, {"Seven", 7}}));
  menu->selectItemAtIndex(1);
  EXPECT_TRUE(menu->selectItemWithTag(7));
  EXPECT_EQ(menu->selectedItemIndex(), 0);
  EXPECT_EQ(menu->selectedItemTitle(), "Seven");
  EXPECT_FALSE(menu->selectItemWithTag(8));
  EXPECT_TRUE(menu->selectItemWithTitle("Six"));
  EXPECT_EQ(menu->selectedItemTag(), 6);
}

// Building the maps changes the answer for repeated tags from the first item to the last.
TEST(KVMenu, FindsTheFirstOfEqualTagsUntilItIsIndexed) {
  const auto menu = menuOf({{"First", 3}, {"Last", 3}});
  EXPECT_EQ(menu->itemWithTag(3)->title(), "First");
  menu->buildIndexingMaps();
  EXPECT_EQ(menu->itemWithTag(3)->title(), "Last");
}

// The two tag calls differ on an empty menu: tagAtIndex() answers -1, selectedItemTag() answers 0.
TEST(KVMenu, AnswersNothingWhenEmpty) {
  KVMenu menu;
  EXPECT_EQ(menu.selectedItem(), nullptr);
  EXPECT_EQ(menu.tagAtIndex(0), -1);
  menu.selectItemAtIndex(0);
  EXPECT_EQ(menu.selectedItemTag(), 0);
}

struct MenuButton : testing::Test {
  MenuButton() {
    button->setTag(5);
    button->setDelegate(&log);
    root->addSubview(button);
  }
  ui::Ref<KVView> root = make<KVView>(Rect{0, 0, 200, 100});
  ui::Ref<KVMenuButton> button = make<KVMenuButton>(Rect{20, 30, 80, 15});
  ReportLog log;
  ui::TestWindow test{root};
};

// The value 2 waits until a menu has an item for it. Once there is a menu, an unknown tag such as
// 9 leaves the choice as it was.
TEST_F(MenuButton, KeepsATagThatComesBeforeItsMenu) {
  button->setIntValue(2);
  EXPECT_EQ(button->intValue(), 2);
  button->setKVMenu(menuOf({{"One", 1}, {"Two", 2}}));
  EXPECT_EQ(button->selectedItemTitle(), "Two");
  EXPECT_FALSE(button->selectItemWithTitle("Nine"));
  button->setIntValue(9);
  EXPECT_EQ(button->intValue(), 2);
  EXPECT_THAT(ui::RecordCanvas::of(*button).texts(), ElementsAre("Two"));
}

TEST_F(MenuButton, ShowsAChoiceOutOfASubMenu) {
  const auto menu = menuOf({{"None", 0}, {"Filter", -1}});
  menu->itemAtIndex(1)->setSubMenu(menuOf({{"Cutoff", 7}}));
  button->setKVMenu(menu);
  button->setIntValue(7);
  EXPECT_THAT(ui::RecordCanvas::of(*button).texts(), ElementsAre("Cutoff"));
}

TEST_F(MenuButton, OpensItsMenuWithTheSelectionOverItAndReportsTheChoice) {
  auto menu = menuOf({{"One", 1}, {"Two", 2}, {"Port", 3}});
  menu->itemAtIndex(2)->setObjectValue("a port");
  button->setKVMenu(menu);
  button->selectItemWithTag(2);
  // An Option click asks for the default value and must not open the menu.
  test.click(*button, {5, 5}, ui::Option);
  EXPECT_THAT(test.surface->menu, IsEmpty());
  EXPECT_THAT(log.take(), ElementsAre("5 default"));
  test.click(*button, {5, 5});
  // With menu rows 17 high, 64 is 30 + 2 * 17, so the second row, which is the selected one, lies
  // over the button at y 30.
  EXPECT_EQ(test.surface->menuAt, (ui::Point{20, 64}));
  menu->removeAllItems();  // what was shown still counts
  test.surface->choose({0});
  test.surface->choose({2});
  // An item with an object value reports that object together with its tag, 3, in place of a plain
  // number.
  EXPECT_THAT(log.take(), ElementsAre("opens menu", "5 = 1", "5[3] = object a port type 1"));
  EXPECT_EQ(button->prevIntValue(), 1);
}

}  // namespace
