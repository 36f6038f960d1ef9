/*
 * Works controls through a TestWindow with clicks, keys, wheel and drops, then checks their state
 * and what they reported. Form puts fields, buttons, radio buttons and a menu into one view and
 * logs their actions in order, so a test can tell both that something was reported and when. The
 * outline's test takes its rows from Names, which makes new items at each call, so that rows can
 * be known again by name but not by pointer. Points are in the coordinates of the view that is
 * named with them, with y upwards.
 */
#include <gmock/gmock.h>

#include "platform/ui/buttons.h"
#include "platform/ui/outline_view.h"
#include "platform/ui/pop_up_button.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_field.h"
#include "support/mouse.h"
#include "support/record_canvas.h"

namespace ui {
namespace {

using testing::ElementsAre;

// The actions keep a pointer to this Form and write to its log, so it must stay where it was made.
struct Form {
  Form() {
    auto body = make<View>(Rect{0, 0, 300, 200});
    // Tab doesn't follow this order: from name it goes to menu, at the same height, and only then
    // to place below.
    for (const Ref<View>& view : std::vector<Ref<View>>{name, place, ok, cancel, one, two, menu})
      body->addSubview(view);
    ok->setKey(Return);
    cancel->setKey(Escape);
    auto note = [this](const char* what) { return [this, what] { log.push_back(what); }; };
    name->action = note("name");
    place->action = note("place");
    ok->action = note("ok");
    cancel->action = note("cancel");
    menu->action = note("menu");
    two->action = note("two");
    one->setRadio(true);
    two->setRadio(true);
    one->setOn(true);
    // The line counts as an entry, so "B" has index 2.
    menu->setItems({{"A", 10}, {"--"}, {"B", 20}});
    test = std::make_unique<TestWindow>(body);
  }
  Ref<TextField> name = make<TextField>(Rect{10, 160, 100, 20}), place = make<TextField>(Rect{10, 130, 100, 20});
  Ref<PushButton> ok = make<PushButton>(Rect{200, 10, 90, 24}, "OK");
  Ref<PushButton> cancel = make<PushButton>(Rect{100, 10, 90, 24}, "Cancel");
  Ref<CheckBox> one = make<CheckBox>(Rect{10, 100, 90, 20}, "One"), two = make<CheckBox>(Rect{10, 80, 90, 20}, "Two");
  Ref<PopUpButton> menu = make<PopUpButton>(Rect{150, 160, 100, 24});
  std::vector<std::string> log;
  // Declared last and so destroyed first, while the controls and the log still exist.
  std::unique_ptr<TestWindow> test;
};

TEST(Controls, AFieldReportsWhenItIsLeftAndReturnPressesTheDefaultButton) {
  Form form;
  form.test->click(*form.name, {5, 5});
  form.test->type(U"ab\t");
  EXPECT_EQ(form.name->text(), "ab");
  EXPECT_EQ(form.test->surface->editing, nullptr) << "the menu beside the field is next";
  form.test->type(U"\t");
  EXPECT_EQ(form.test->surface->editing, form.place.get());
  EXPECT_THAT(form.log, ElementsAre("name"));
  // Return first ends the editing, which reports "place", and then presses the button that has
  // Return as its key. An action of that button thus finds the field's new text.
  form.test->type(U"c\r");
  EXPECT_THAT(form.log, ElementsAre("name", "place", "ok"));

  form.log.clear();
  form.test->click(*form.name, {5, 5});
  // Escape drops the "x" without a report from the field, then presses the button that has Escape
  // as its key.
  form.test->type(std::u32string{U'x', Escape});
  EXPECT_EQ(form.name->text(), "ab");
  EXPECT_THAT(form.log, ElementsAre("cancel"));

  form.log.clear();
  form.test->click(*form.name, {5, 5});
  form.test->type(U"x");
  // Unlike Escape, hiding the view around the field ends the editing with a report.
  form.name->superview()->setHidden(true);  // as when its page is left
  EXPECT_FALSE(form.name->isEditing());
  EXPECT_THAT(form.log, ElementsAre("name"));
}

TEST(TextView, ShowsAPathThatIsTooWideWhole) {
  const FontAttrs font;
  constexpr double kWidth = 100;
  const std::string text = "The file /home/jörg/Musik/größer/als/jede/Zeile/Song.kmp could not be read.";
  std::string joined;
  const auto lines = brokenLines(text, kWidth, font);
  for (const std::string& line : lines) {
    EXPECT_LE(textSize(line, font).w, kWidth) << line;
    joined += line;
  }
  // A break may swallow a space, so spaces are left out on both sides. What remains must match
  // letter for letter: nothing lost or doubled, no "ö" of two bytes cut up with a piece missing.
  std::string letters = text;
  for (std::string* both : {&letters, &joined}) std::erase(*both, ' ');
  EXPECT_EQ(joined, letters);
  // The path begins a line of its own instead of filling up the first one.
  EXPECT_EQ(lines.front(), "The file");
}

TEST(Controls, ButtonsCheckBoxesAndMenusReportOnlyTheUser) {
  Form form;
  form.test->press(*form.ok, {5, 5});
  // 50 to the left of "OK" is 150 in the form, which is over "Cancel". That button must not answer
  // to the release either, as the press wasn't its own.
  form.test->drag(*form.ok, {-50, 5});
  form.test->release();
  EXPECT_TRUE(form.log.empty()) << "released beside the button";

  form.test->click(*form.two, {5, 5});
  EXPECT_FALSE(form.one->on());
  // The second click changes nothing and so reports nothing: the log has "two" once.
  form.test->click(*form.two, {5, 5});
  EXPECT_TRUE(form.two->on()) << "a radio button can't be switched off";
  EXPECT_THAT(form.log, ElementsAre("two"));

  form.log.clear();
  // A choice made by code isn't reported, while the choice from the open menu and the arrow key
  // below are, which makes two entries.
  form.menu->selectIndex(2);
  EXPECT_EQ(form.menu->selectedTitle(), "B");
  EXPECT_TRUE(form.log.empty());
  form.test->click(*form.menu, {5, 5});
  EXPECT_TRUE(form.test->surface->menu[2].checked);
  form.test->surface->choose({0});
  EXPECT_EQ(form.menu->selectedTag(), 10);
  form.test->type(std::u32string{DownArrow});
  EXPECT_EQ(form.menu->selectedTag(), 20) << "past the line";
  EXPECT_THAT(form.log, ElementsAre("menu", "menu"));
}

// As y goes upwards, the top of the document is its greatest y: a document of 300 in a view of 100
// begins at 200. What has to stay when sizes change is the distance from the top, not y.
TEST(ScrollView, KeepsTheTopInPlaceAndTellsItsWatchers) {
  auto scroll = make<ScrollView>(Rect{0, 0, 100, 100});
  auto document = make<View>(Rect{0, 0, 80, 300});
  auto watcher = make<View>();
  TestWindow test(scroll);
  scroll->setDocumentView(document);
  EXPECT_EQ(scroll->documentVisibleRect(), (Rect{0, 200, 89, 100})) << "begins at the top";
  int moves = 0;
  scroll->whenScrolled(watcher, [&] { ++moves; });
  // One step of the wheel moves by 40, from 200 to 160, so the upper edge is at 260 of 300.
  test.wheel(*scroll, {50, 50}, -1);
  EXPECT_EQ(scroll->documentVisibleRect().y, 160);
  EXPECT_EQ(moves, 1);

  document->setFrameSize({80, 400});
  EXPECT_EQ(scroll->documentVisibleRect().maxY(), 360) << "40 above, as before";
  // The upper edge stays at 360 and the view shows more below it: y goes from 260 to 210.
  scroll->setFrameSize({100, 150});
  EXPECT_EQ(scroll->documentVisibleRect().maxY(), 360);
  scroll->scrollTo({0, 1e9});
  EXPECT_EQ(scroll->documentVisibleRect().maxY(), 400);
  // Positions that are too far end at the edge, and one that is no number at 0, so that no NaN
  // gets into the frames.
  scroll->scrollTo({0, std::nan("")});
  EXPECT_EQ(scroll->documentVisibleRect().y, 0);
  scroll->scrollRectToVisible({0, 390, 10, 10});
  EXPECT_EQ(scroll->documentVisibleRect().maxY(), 400);

  const int before = moves;
  // This was the test's only reference. The scroll view must not keep the watcher alive, nor call
  // for it once it is gone, though the next line does move from 250 to 0.
  watcher.reset();
  scroll->scrollTo({0, 0});
  EXPECT_EQ(moves, before);
}

// Names below names: "a" holds "a0" and "a1", and so on.
struct Names : OutlineSource {
  using Name = std::string;
  static Name name(const OutlineItem& item) { return item ? *std::static_pointer_cast<Name>(item) : ""; }
  // Even the names that can't be opened would have two children here; isExpandable is what ends
  // the tree, at three letters: "a", "a0", "a00".
  int numberOfChildren(const OutlineItem& item) override { return item ? 2 : 3; }
  OutlineItem child(int index, const OutlineItem& item) override {
    const Name wanted = item ? name(item) + char('0' + index) : Name(1, char('a' + index));
    return std::make_shared<Name>(wanted);  // always a new one, as after a reload from disk
  }
  bool isExpandable(const OutlineItem& item) override { return name(item).size() < 3; }
  void drawItem(const OutlineItem& item, Canvas& canvas, Rect cell, bool) override {
    canvas.text(name(item), cell.origin(), {});
  }
  std::string persistentName(const OutlineItem& item) override { return name(item); }
  void selectionChanged() override { ++selections; }
  void doubleClicked(const OutlineItem& item) override { opened = name(item); }
  DragOp validateDrop(const OutlineItem& item, const DragInfo&) override {
    return name(item) == "b" ? DragOp::Copy : DragOp::None;
  }
  // Notes the target and accepts it in one go; only a drop on no item, whose name is empty, is
  // refused.
  bool acceptDrop(const OutlineItem& item, const DragInfo&) override { return !(dropped = name(item)).empty(); }
  int selections = 0;
  Name opened, dropped;
};

TEST(OutlineView, OpensSelectsAndTakesDrops) {
  Names names;
  auto outline = make<OutlineView>(Rect{0, 0, 100, 100});
  outline->setRowHeight(10);
  outline->setSource(&names);
  outline->registerForDraggedTypes({"files"});
  auto scroll = make<ScrollView>(Rect{0, 0, 100, 100});
  scroll->setDocumentView(outline);
  outline->reload();
  TestWindow test(scroll);
  // The middle of a row of 10, counted from the top: row 0 is at 95, row 3 at 65. At 50 across the
  // click misses the arrow.
  auto row = [&](int index) { return Point{50, 95.0 - 10 * index}; };

  test.click(*outline, {8, 95});  // the arrow of "a"
  EXPECT_THAT(RecordCanvas::of(*outline).texts(), ElementsAre("a", "a0", "a1", "b", "c"));
  outline->reload();
  EXPECT_THAT(outline->expandedNames(), ElementsAre("a"));
  EXPECT_EQ(RecordCanvas::of(*outline).texts().size(), 5u) << "still open, though all items are new";

  test.click(*outline, row(1));
  EXPECT_EQ(names.name(outline->selectedItem()), "a0");
  // From "a0" down to "a1", down to "b", then the right arrow opens "b".
  test.type(std::u32string{DownArrow, DownArrow, RightArrow});
  EXPECT_EQ(names.name(outline->selectedItem()), "b");
  EXPECT_TRUE(outline->isExpanded(outline->selectedItem()));
  test.click(*outline, row(3), 0, 2);
  EXPECT_EQ(names.opened, "b");

  Pasteboard files;
  files.files = {"/tmp/a.kmod"};
  // Row 0 is "a", for which validateDrop answers None; row 3 is "b", as "a" is still open with its
  // two names.
  EXPECT_FALSE(test.drop(*outline, row(0), files));
  EXPECT_TRUE(test.drop(*outline, row(3), files));
  EXPECT_EQ(names.dropped, "b");
  outline->setSource(nullptr);
}

TEST(TabView, ShowsOnePage) {
  auto tabs = make<TabView>(Rect{0, 0, 300, 124});
  auto first = make<View>(), second = make<View>();
  tabs->addPage("MIDI", first);    // 8 pixels a character and 24 around
  tabs->addPage("Audio", second);  // from 8 + 56 + 2
  int reports = 0;
  tabs->action = [&] { ++reports; };
  TestWindow test(tabs);
  EXPECT_EQ(first->frame(), (Rect{0, 0, 300, 100}));
  EXPECT_TRUE(second->hidden());
  // Above the page, which is 100 high, and in the second tab: "MIDI" takes 4 * 8 + 24 = 56 from 8
  // on, so "Audio" begins at 66.
  test.click(*tabs, {70, 110});
  EXPECT_TRUE(first->hidden());
  EXPECT_FALSE(second->hidden());
  EXPECT_EQ(reports, 1);
}

}  // namespace
}  // namespace ui
