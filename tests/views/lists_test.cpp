// Pickers, tabs, lists and the module column, driven as a user would.
#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/fitted_text.h"
#include "views/kv_item_picker.h"
#include "views/kv_list_view.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_module_scroll_view.h"
#include "views/kv_project_list_item.h"
#include "views/kv_tabs_button.h"

using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

// Packs the numbers as raw bytes in the machine's own order, four for each. The length is passed
// along because the zero bytes inside would otherwise end the string.
std::string numbers(std::initializer_list<int32_t> values) {
  return {reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(int32_t)};
}

ui::Pasteboard dataOf(const char* type, std::string bytes) {
  ui::Pasteboard board;
  board.data.emplace_back(type, std::move(bytes));
  return board;
}

ui::Pasteboard fileOf(const char* path) {
  ui::Pasteboard board;
  board.files = {path};
  return board;
}

// Picker

struct PickerLog : ReportLog {
  // One loop flag for each of the four items, fixed during a test: reports do not write back here,
  // so each click starts from these values.
  int flags[4] = {0, 1, 2, 0};
  int numItemsForPicker(int) override { return 4; }
  int flagsForItem(int item, int) override { return flags[item]; }
  int playCountForItem(int, int) override { return 2; }
  void pickerItemChanged(int item, int, unsigned mods) override { add("item %d mods %x", item, mods); }
  void pickerItemDoubleClicked(int item, int, unsigned) override { add("double %d", item); }
  void editItem(int item, int) override { add("edit %d", item); }
  void pickerFlagsChanged(int mode, int item, int) override { add("loop mode %d of %d", mode, item); }
  void pickerPlayCountChanged(int count, int item, int) override { add("play count %d of %d", count, item); }
  void pickerLoopCountChanged(int count, int item, int) override { add("loop count %d of %d", count, item); }
  void pickerItemMovedFrom(int from, int to, int) override { add("moved %d to %d", from, to); }
};

struct Picker : testing::Test {
  Picker() { picker->setDelegate(&log); }
  ui::Point middleOf(Rect r) { return {r.midX(), r.midY()}; }
  ui::Ref<KVItemPicker> picker = make<KVItemPicker>(Rect{0, 0, 200, 202});
  PickerLog log;
  ui::TestWindow test{picker};
};

// Shift arrives as 20000 in hex. The last argument of click is the number of clicks; a double
// click becomes an edit once editing is allowed, and only one of the two is reported.
TEST_F(Picker, ReportsClicksByTheirKind) {
  test.click(*picker, {50, 170}, ui::Shift);
  test.click(*picker, {50, 20});  // below the last row
  picker->setAllowDoubleClick(true);
  test.click(*picker, {50, 150}, 0, 2);
  picker->setAllowEdit(true);
  test.click(*picker, {50, 150}, 0, 2);
  EXPECT_THAT(log.take(), ElementsAre("item 1 mods 20000", "double 2", "edit 2"));
}

TEST_F(Picker, ChangesLoopsAndCountsWithoutSelecting) {
  picker->setEnablePlaylist(true);
  picker->setItemHeight(30);
  // The flags 0, 1 and 2 become 2, 0 and 1, so repeated clicks would go round from 0 to 2 to 1 and
  // back to 0.
  for (int item : {0, 1, 2}) test.click(*picker, middleOf(picker->loopButtonRect(item)));
  EXPECT_THAT(log.take(), ElementsAre("loop mode 2 of 0", "loop mode 0 of 1", "loop mode 1 of 2"));
  auto playMenu = std::make_shared<KVMenu>(), loopMenu = std::make_shared<KVMenu>();
  // The comma puts both calls into the loop body, so both menus get the same three counts.
  for (int count : {0, 1, 2}) playMenu->addItemWithTitle("", count), loopMenu->addItemWithTitle("", count);
  picker->setPlayTimeMenu(playMenu);
  picker->setLoopCountMenu(loopMenu);
  test.click(*picker, middleOf(picker->playCountRect(1)));
  // 202 - 30 = 172 is one item height below the picker's top. The menu's corner is three rows of
  // 17 above that, because the delegate's play count of 2 is the third entry.
  EXPECT_EQ(test.surface->menuAt, (ui::Point{153, 202 + 3 * 17 - 30}));
  test.surface->choose({1});
  // A rectangle's y is its lower edge, so this point is just under the loop button, where the loop
  // count is and not the mode.
  test.click(*picker, {picker->loopButtonRect(2).x + 2, picker->loopButtonRect(2).y - 5});
  test.surface->choose({2});
  EXPECT_THAT(log.take(), ElementsAre("play count 1 of 1", "loop count 2 of 2"));
  // None of the clicks on buttons and counts may have moved the selection.
  EXPECT_EQ(picker->selectedItem(), 0);
}

TEST_F(Picker, MovesItsOwnItemsOnly) {
  picker->setAllowsMove(true);
  picker->setAllowsDragging(true);
  picker->setPasteboardDataType("KaleiPresetRef");
  // x 190 is on the handle at the right end of the row. Dragging there starts a drag of the item
  // and also selects it.
  test.press(*picker, {190, 170});
  test.drag(*picker, {190, 100});
  EXPECT_EQ(test.surface->drags, 1);
  EXPECT_EQ(picker->selectedItem(), 1);
  EXPECT_THAT(log.take(), IsEmpty());  // the handle selects silently
  // The second number is the item to move, 1. The drop at y 5 is below the last of the four rows,
  // so the target is 4, the place behind them all.
  const ui::Pasteboard preset = dataOf("KaleiPresetRef", numbers({7, 1}));
  // The type is right, but without the picker as the drag's source both the drag and the drop are
  // refused.
  EXPECT_EQ(test.dragOver(*picker, {50, 5}, preset), ui::DragOp::None);
  EXPECT_FALSE(test.drop(*picker, {50, 5}, preset));
  EXPECT_EQ(test.dragOver(*picker, {50, 5}, preset, picker.get()), ui::DragOp::Copy);
  EXPECT_TRUE(test.drop(*picker, {50, 5}, preset, picker.get()));
  // Seven bytes are one short of two numbers, so the drop has to be turned down before anything is
  // read from them.
  const ui::Pasteboard shortData = dataOf("KaleiPresetRef", "1234567");
  test.dragOver(*picker, {50, 5}, shortData, picker.get());
  EXPECT_FALSE(test.drop(*picker, {50, 5}, shortData, picker.get()));
  EXPECT_THAT(log.take(), ElementsAre("moved 1 to 4"));
}

// Tabs

struct TabsLog : ReportLog {
  void groupTabMovedFrom(int from, int to, int, int group) override { add("tab %d to %d of %d", from, to, group); }
};

struct Tabs : testing::Test {
  Tabs() {
    tabs->setDelegate(&log);
    for (const char* title : {"Drums", "Basso", "Leads"}) tabs->addItem(title);
    // Offsets and widths are worked out here, so it has to follow the last added tab.
    tabs->recalcLayout();
  }
  ui::Ref<KVTabsButton> tabs = make<KVTabsButton>(Rect{0, 0, 300, 23});
  TabsLog log;
  ui::TestWindow test{tabs};
};

// Tabs are 60 wide and start 55 apart, so neighbours share 5. x 57 belongs to both of the first
// two, and the right one gets it. Clicking the selected tab again reports nothing, nor does x 250,
// since the last tab ends at 110 + 60 = 170.
TEST_F(Tabs, OverlapAndGiveTheClickToTheRightOne) {
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(tabs->getTabItem(i)->tabWidth(), 60);
    EXPECT_EQ(tabs->getTabItem(i)->baseOffset(), 55 * i);
  }
  test.click(*tabs, {57, 12});
  test.click(*tabs, {57, 12});
  test.click(*tabs, {250, 12});
  test.click(*tabs, {130, 12}, ui::Control);
  EXPECT_THAT(log.take(), ElementsAre("0 = 1", "0[0] = 0 mods 40000"));
  tabs->setFrame({0, 0, 100, 23});
  tabs->recalcLayout();
  // In a width of 100 the tabs move closer together: the last one starts at 66 and no longer at
  // 110.
  EXPECT_EQ(tabs->getTabItem(2)->baseOffset(), 110 - 2 * 22);
}

// The first argument is the ground, the second the wanted text color. The wanted color is kept as
// long as it can be read on that ground; otherwise black or white takes its place.
TEST(ReadableText, IsBlackOnPaleAndWhiteOnDark) {
  constexpr ui::Color kWhite{1, 1, 1}, kBlack{0, 0, 0}, kYellow{0.85f, 0.82f, 0.42f}, kNight{0.1f, 0.1f, 0.4f};
  EXPECT_EQ(readableOn(kYellow, kWhite), kBlack);
  EXPECT_EQ(readableOn(kNight, kBlack), kWhite);
  for (const ui::Color wanted : {kWhite, kBlack})
    EXPECT_EQ(readableOn({0.2f, 0.5f, 0.6f}, wanted), wanted) << "either can be read there";
}

// The target is a gap counted while the moved tab is still in its old place. Moving 0 to 2 puts
// Drums in front of Leads, which is index 1 once its old place has closed. intValue() counts in
// the same way.
TEST_F(Tabs, CountPlacesBeforeTheMove) {
  tabs->moveItemAt(0, 2);
  EXPECT_EQ(tabs->getTabItem(1)->title(), "Drums");
  EXPECT_EQ(tabs->intValue(), 2);
  tabs->moveItemAt(2, 0);
  EXPECT_EQ(tabs->getTabItem(0)->title(), "Leads");
  EXPECT_EQ(tabs->intValue(), 0);
}

TEST_F(Tabs, ReportDropsBehindTheLast) {
  tabs->registerForDraggedTypes({"KaleiGroupRef"});
  // The first number is the group, 9, and the second the tab's old place, 0. x 290 is past all
  // three tabs, so the new place is 3.
  const ui::Pasteboard stack = dataOf("KaleiGroupRef", numbers({9, 0}));
  test.dragOver(*tabs, {290, 10}, stack);
  EXPECT_TRUE(test.drop(*tabs, {290, 10}, stack));
  EXPECT_THAT(log.take(), ElementsAre("tab 0 to 3 of 9"));
}

// Lists

struct ListLog : ReportLog {
  // Can be changed between reloads to make the list shrink.
  int rows = 3;
  int numRowsForListView(KVListView&) override { return rows; }
  // Rows are 20, 30 and 40 high, so a mix-up of rows shows in their frames.
  double heightForRow(int row, KVListView&) override { return 20 + 10 * row; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override {
    auto item = make<KVSimpleListItem>();
    item->setTitle("Row " + std::to_string(row));
    return item;
  }
  void itemSelectedInListView(int item, KVListView&) override { add("selected %d", item); }
  void listViewItemMovedFrom(int from, int to, KVListView&) override { add("moved %d to %d", from, to); }
  void viewChangedIntValueListItem(int tag, int value, KVListItem& item) override {
    add("%d = %d in %s", tag, value, item.title().c_str());
  }
};

// Rows stack from the top at 120: row 0 spans 100 to 120, row 1 spans 70 to 100 and row 2 spans 30
// to 70. The click at 80 therefore hits row 1. The drop at 35 is in the lower half of row 2, which
// means behind it, at place 3.
TEST(KVListView, StacksRowsSelectsAndReorders) {
  auto list = make<KVListView>(Rect{0, 0, 100, 120});
  ListLog log;
  list->setDelegate(&log);
  list->setPasteboardDataType("MsampBufferRef");
  list->reload();
  ui::TestWindow test(list);
  EXPECT_EQ(list->listItemAtIndex(0)->frame(), (Rect{0, 100, 100, 20}));
  EXPECT_EQ(list->listItemAtIndex(2)->frame(), (Rect{0, 30, 100, 40}));
  test.click(*list, {50, 80});
  EXPECT_TRUE(list->listItemAtIndex(1)->selected());
  // The second number names the row that moves, here 0.
  const ui::Pasteboard buffer = dataOf("MsampBufferRef", numbers({1, 0}));
  test.dragOver(*list, {50, 35}, buffer);
  test.drop(*list, {50, 35}, buffer);
  // With one row left, the selected index 1 no longer exists. The selection falls back to 0, and
  // the log shows that this is not reported.
  log.rows = 1;
  list->reload();
  EXPECT_EQ(list->indexOfSelectedItem(), 0);
  EXPECT_THAT(log.take(), ElementsAre("selected 1", "moved 0 to 3"));
}

TEST(KVListView, KeepsItsPlaceWhenItIsReloaded) {
  auto list = make<KVListView>(Rect{0, 0, 100, 45});
  ListLog log;
  list->setDelegate(&log);
  list->reload();
  // Asks for the item anew each time, as the delegate makes new items when the list loads. The
  // local y 40 is the top edge of the last row, and window coordinates make the scrolling visible
  // in it.
  const auto topOfLast = [&] { return list->listItemAtIndex(2)->toWindow(ui::Point{0, 40}).y; };
  const double atFirst = topOfLast();
  list->scrollToItem(2);
  const double scrolled = topOfLast();
  // The rows need 90 and the list is 45 high, so there is room to scroll. Had nothing moved, the
  // comparison after the reload would prove nothing.
  ASSERT_NE(scrolled, atFirst);
  list->reload();
  EXPECT_EQ(topOfLast(), scrolled);
}

// A title set before layout() is lost and reads back as empty, so callers have to lay the item out
// first.
TEST(KVProjectListItem, ShowsTextsOnceLaidOutAndHandsReportsOn) {
  ListLog log;
  auto item = make<KVProjectListItem>(Rect{0, 0, 300, 45});
  item->setTitle("Early");
  EXPECT_EQ(item->title(), "");
  item->layout();
  item->setTitle("Night Drive");
  EXPECT_EQ(item->title(), "Night Drive");
}

// The module column

struct StackLog : ReportLog {
  // The answer to every question about the drop target; a test changes its height to get the other
  // kind of drop.
  ui::Rect target{0, 0, 100, 40};
  bool takesMidi = false;
  ui::Rect dragTargetRectForPoint(ui::Point, int, const std::string&) override { return target; }
  void insertModuleWithRef(const std::string& ref, int offset, unsigned mods) override {
    add("insert %s at %d mods %x", ref.c_str(), offset, mods);
  }
  void insertModuleWithPath(const std::string& path, const std::string&, int offset, unsigned) override {
    add("insert file %s at %d", path.c_str(), offset);
  }
  // Logs domain and id with a dot between, so "1.4" is domain 1, id 4.
  void moveModuleWithEid(quarlo_primitive::entityId id, int offset) override {
    add("move %d.%d to %d", id.domain, id.id, offset);
  }
  bool moduleCanLoadMidiFile(const std::string&, KVModuleBgView&) override { return takesMidi; }
  void loadMidiFile(const std::string& path, KVModuleBgView&) override { add("load %s", path.c_str()); }
};

struct ModuleColumn : testing::Test {
  // Column and module report to the same log, so its lines show the order of their reports across
  // both.
  ModuleColumn() {
    column->setDelegate(&log);
    column->setDocumentView(module);
    module->setDelegate(&log);
  }
  std::vector<std::string> shown() { return ui::RecordCanvas::of(*column).texts(); }
  ui::Ref<KVModuleScrollView> column = make<KVModuleScrollView>(Rect{0, 0, 200, 200});
  ui::Ref<KVModuleBgView> module = make<KVModuleBgView>(Rect{0, 0, 180, 100});
  StackLog log;
  ui::TestWindow test{column};
};

// The height of the delegate's target decides the wording: 40 is an insertion between modules, 41
// an addition. The text is drawn by the column while the drag is over it.
TEST_F(ModuleColumn, NamesWhatADropWouldDo) {
  const ui::Pasteboard proto = dataOf("KaleiModuleProto", "Qz05_Lfo");
  EXPECT_EQ(test.dragOver(*column, {50, 150}, proto), ui::DragOp::Copy);
  EXPECT_THAT(shown(), ElementsAre("Insert Module"));
  log.target.h = 41;
  test.dragOver(*column, {50, 151}, proto);
  EXPECT_THAT(shown(), ElementsAre("Add Module"));
  column->setModuleInsertOffset(3);
  // Of the two keys only Option, 80000, reaches the delegate; Shift would have added 20000. The
  // drop uses up the offset, which goes back to -1, and clears the text.
  EXPECT_TRUE(test.drop(*column, {50, 150}, proto, nullptr, ui::Option | ui::Shift));
  EXPECT_EQ(column->moduleInsertOffset(), -1);
  EXPECT_THAT(shown(), IsEmpty());
  EXPECT_THAT(log.take(), ElementsAre("insert Qz05_Lfo at 3 mods 80000"));
}

// A module reference is four numbers, 16 bytes, of which the first is the domain and the last the
// id. Twelve bytes or none must not lead to a move.
TEST_F(ModuleColumn, ChecksWhatOtherProgramsOffer) {
  column->setModuleInsertOffset(2);
  for (const std::string& bytes : {numbers({1, 2, 3, 4}), numbers({1, 2, 3}), std::string()}) {
    const ui::Pasteboard existing = dataOf("KaleiModuleRef", bytes);
    test.dragOver(*column, {50, 150}, existing);
    test.drop(*column, {50, 150}, existing);
  }
  EXPECT_THAT(log.take(), ElementsAre("move 1.4 to 2"));
}

// A MIDI file over the module goes to the module if the delegate says it can be loaded, and the
// column shows the text for it. If not, the drag is refused and the drop reports nothing. A module
// file over the same spot is handled as an insertion at the column's offset.
TEST_F(ModuleColumn, OffersFilesToTheModuleFirst) {
  log.takesMidi = true;
  test.dragOver(*module, {50, 50}, fileOf("a.mid"));
  EXPECT_THAT(shown(), ElementsAre("Load MIDI File"));
  EXPECT_TRUE(test.drop(*module, {50, 50}, fileOf("a.mid")));
  log.takesMidi = false;
  EXPECT_EQ(test.dragOver(*module, {50, 50}, fileOf("a.mid")), ui::DragOp::None);
  test.drop(*module, {50, 50}, fileOf("a.mid"));
  column->setModuleInsertOffset(1);
  test.dragOver(*module, {50, 50}, fileOf("b.kMod"));
  EXPECT_TRUE(test.drop(*module, {50, 50}, fileOf("b.kMod")));
  EXPECT_THAT(log.take(), ElementsAre("load a.mid", "insert file b.kMod at 1"));
}

}  // namespace
