// Buttons, labels and boxes, driven as a user would.
#include <gmock/gmock.h>

#include "platform/ui/scroll_view.h"
#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_port_box.h"
#include "views/kv_slider.h"
#include "views/kv_tabs_button.h"

using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

// Puts controls under one root, each with a tag and with the log as its delegate. The log writes
// what they report as text, such as "1 = 1" for a value of 1 from tag 1, and take() hands the
// lines over and starts afresh, so each check sees what is new since the last.
struct Buttons : testing::Test {
  template <class Widget>
  ui::Ref<Widget> add(int tag, Rect frame) {
    auto view = make<Widget>(frame);
    view->setTag(tag);
    view->setDelegate(&log);
    root->addSubview(view);
    return view;
  }
  ReportLog log;
  ui::Ref<KVView> root = make<KVView>(Rect{0, 0, 300, 100});
  ui::TestWindow test{root};
};

TEST_F(Buttons, APressEndsWhateverKeysAreDown) {
  auto button = add<KVButton>(1, {0, 0, 60, 18});
  auto slider = add<KVSlider>(2, {0, 20, 100, 16});
  button->setMode(KVButton::Momentary);
  slider->setMomentary(true);
  // Control and Option give a press another meaning, as the tests below show. Here they go down
  // only after the press, and the release must still bring a momentary control back to 0, or it
  // would hang.
  for (const uint32_t key : {ui::Control, ui::Option}) {
    test.press(*button, {5, 5});
    test.release(key);
    EXPECT_THAT(log.take(), ElementsAre("1 = 1", "1 = 0"));
    test.press(*slider, {90, 5});
    test.release(key);
    EXPECT_EQ(log.take().back(), "2 = 0f");
  }
}

TEST_F(Buttons, AChoiceOfTheContextualMenuIsNoValue) {
  const auto menuOf = [](const char* key, int tag) {
    auto menu = std::make_shared<KVMenu>();
    menu->setMenuKey(key);
    menu->addItemWithTitle("Only", tag);
    return menu;
  };
  auto button = add<KVMenuButton>(1, {0, 0, 60, 18});
  button->setKVMenu(menuOf("Values", 5));
  button->setContextualMenu(menuOf("Learn", 7));
  test.click(*button, {5, 5}, ui::Control);
  test.surface->choose({0});
  // The report names the menu's key and the entry's tag, 7, and the button's value isn't touched.
  // A choice from the ordinary menu is a value: there the tag 5 is reported as such.
  EXPECT_THAT(log.take(), ElementsAre("1[0] menu Learn 7"));
  test.click(*button, {5, 5});
  test.surface->choose({0});
  EXPECT_THAT(log.take(), ElementsAre("opens menu", "1 = 5"));
}

TEST_F(Buttons, SegmentsLieAsTheOrientationSays) {
  auto segments = add<KVMultiButton>(1, {0, 0, 60, 60});
  for (const char* title : {"A", "B"}) segments->addItem(title);
  segments->setOrientation(KVView::Horizontal);
  // Two segments share 60, so each is 30 long and 50 lies in the second. Upright they run from the
  // top down while y counts from the bottom, so the same point is in the first.
  EXPECT_EQ(segments->subItemIndexAt({50, 50}), 1);
  segments->setOrientation(KVView::Vertical);
  EXPECT_EQ(segments->subItemIndexAt({50, 50}), 0);
}

TEST_F(Buttons, ATabGrowsWithItsTitle) {
  auto tabs = add<KVTabsButton>(1, {0, 0, 300, 22});
  tabs->addItem("A");
  ui::RecordCanvas::of(*tabs);
  const float narrow = tabs->getTabItem(0)->tabWidth();
  tabs->getTabItem(0)->setTitle("A longer one");
  // Drawn once more before the width is read again, so that both widths are those of a drawn tab.
  ui::RecordCanvas::of(*tabs);
  EXPECT_GT(tabs->getTabItem(0)->tabWidth(), narrow + 40);
}

TEST_F(Buttons, ToggleOrFollowTheMouse) {
  auto toggle = add<KVButton>(1, {0, 0, 60, 18}), momentary = add<KVButton>(2, {60, 0, 60, 18});
  momentary->setMode(KVButton::Momentary);
  test.click(*toggle, {5, 5});
  test.click(*toggle, {5, 5});
  test.click(*momentary, {5, 5});
  EXPECT_THAT(log.take(), ElementsAre("1 = 1", "1 = 0", "2 = 1", "2 = 0"));
  toggle->setIntValue(5);
  // A toggle knows just 0 and 1, so any 5 becomes 1.
  EXPECT_EQ(toggle->intValue(), 1);
  toggle->setEnabled(false);
  // A disabled button reads as off, although it was on.
  EXPECT_EQ(toggle->intValue(), 0);
  test.click(*toggle, {5, 5});
  EXPECT_THAT(log.take(), IsEmpty());
  toggle->setLabel("Loop");
  EXPECT_EQ(toggle->stringValueForIntValue(0), "Loop off");
  EXPECT_EQ(momentary->stringValueForIntValue(0), "off");
}

TEST_F(Buttons, OfAGroupSwitchEachOtherOffSilently) {
  auto first = add<KVButton>(1, {0, 0, 60, 18}), second = add<KVButton>(2, {60, 0, 60, 18});
  first->addRelatedBtn(second);
  second->addRelatedBtn(first);
  test.click(*first, {5, 5});
  test.click(*second, {5, 5});
  EXPECT_EQ(first->intValue(), 0);
  // The second click sets the first button to 0 without a "1 = 0". The two name each other, so a
  // switch-off that was passed on would go round between them.
  EXPECT_THAT(log.take(), ElementsAre("1 = 1", "2 = 1"));
}

TEST_F(Buttons, OfSegmentsMapTheirValues) {
  auto button = add<KVMultiButton>(3, {0, 0, 100, 18});
  for (const char* title : {"A", "B", "C", "D"}) button->addItem(title);
  test.click(*button, {60, 5});
  test.click(*button, {60, 5});
  test.click(*button, {99.9, 5});
  // Four segments share 100, so each takes 25: x = 60 is in segment 2 and 99.9 still in 3. The
  // second click at 60 changes nothing and isn't reported.
  EXPECT_THAT(log.take(), ElementsAre("3 = 2", "3 = 3"));
  EXPECT_EQ(button->buttonWidth(), 24);
  button->setOrdering(KVMultiButton::FromLast);
  button->setValueOffset(1);
  button->setIntValue(4);
  // Values now run from 1 at the last segment to 4 at the first. Setting 4 takes off the offset,
  // which leaves 3, and counts back from segment 3, which gives 0, and that index is what intValue
  // returns. The value 5 is past the first segment and so has no title.
  EXPECT_EQ(button->intValue(), 0);
  EXPECT_EQ(button->stringValueForIntValue(4), "A");
  EXPECT_EQ(button->stringValueForIntValue(5), "");
  test.click(*button, {90, 5}, ui::Option);
  EXPECT_THAT(log.take(), ElementsAre("3 default"));
  // Higher than wide, this one stacks its segments without being told to. Three share 60, so y = 5
  // is in the lowest, which is 2, and y = 50 in the highest, which is 0.
  auto column = add<KVMultiButton>(4, {100, 0, 40, 60});
  test.click(*column, {5, 50});  // no items yet
  for (const char* title : {"A", "B", "C"}) column->addItem(title);
  test.click(*column, {5, 5});
  test.click(*column, {5, 50});
  EXPECT_THAT(log.take(), ElementsAre("4 = 2", "4 = 0"));
}

TEST(KVLabel, PlacesItsText) {
  struct Case {
    int justification, viewStyle, border;
    double height;
    ui::Point at;
  };
  // "Level" is 40 wide on this canvas. On the right it starts at 100 - 40 - 2 = 58, and in the
  // middle at (100 - 40) / 2 = 30. The lower label has a margin of 1 in place of 2.
  const Case cases[] = {{KVLabel::Right, 0, 0, 20, {58, 2}},
                        {KVLabel::Left, 0, 0, 12, {1, 1}},
                        {KVLabel::Left, 0, 0, 20, {2, 2}},
                        {KVLabel::Left, 0, 1, 20, {2, 1}},
                        {KVLabel::Centred, 1, 0, 20, {30, 3}}};
  for (const Case& c : cases) {
    auto label = make<KVLabel>(Rect{0, 0, 100, c.height});
    label->setJustification(c.justification);
    label->setViewStyle(KVView::ViewStyle(c.viewStyle));
    label->setDrawBorder(c.border);
    label->setLabel("Level");
    EXPECT_EQ(ui::RecordCanvas::of(*label).all("text").at(0).rect.origin(), c.at);
  }
  KVLabel label;
  label.setFloatValue(0.5);
  EXPECT_EQ(label.label(), "0.50");
}

TEST_F(Buttons, LabelsReportEditAndDrag) {
  auto label = add<KVLabel>(6, {0, 0, 60, 18});
  // Fresh from its constructor a label is mere text: neither a double click nor a drag gets
  // anything out of it. Each switch below turns one of these on.
  test.click(*label, {5, 5}, 0, 2);
  test.drag(*label, {20, 5});
  EXPECT_THAT(log.take(), IsEmpty());
  EXPECT_EQ(test.surface->drags, 0);
  label->setEditable(true);
  label->setNotifyOnMouseDown(true);
  label->setAllowsDragging(true);
  label->setPasteboardDataType("KaleiGroupRef");
  label->setUseDelegateImageForDrag(true);
  test.press(*label, {5, 5}, 0, 2);
  test.drag(*label, {20, 5});
  EXPECT_THAT(log.take(), ElementsAre("edit item", "6 = 0"));
  ASSERT_TRUE(test.surface->dragged.dataFor("KaleiGroupRef"));
  // The label has no data of its own to give: what is dragged comes from the delegate.
  EXPECT_EQ(*test.surface->dragged.dataFor("KaleiGroupRef"), "data 6");
  EXPECT_EQ(test.surface->dragOutside, ui::DragOp::None);
}

TEST(KVBox, DrawsItsEdges) {
  auto box = make<KVBox>(Rect{0, 0, 100, 40});
  box->setBackgroundColor({});
  box->setBorderColor(ui::Color{1, 0, 0});
  box->setAltColor(ui::Color{0, 0, 1});
  box->setBoxBorderBevel(2);
  // The background is empty, so no fill is recorded, just the four edges, each 1 thick. The left
  // one alone has the other colour.
  EXPECT_THAT(ui::RecordCanvas::of(*box).lines(), ElementsAre("frame 0 39 100 1 #ff0000", "frame 0 0 1 40 #0000ff",
                                                              "frame 0 0 100 1 #ff0000", "frame 99 0 1 40 #ff0000"));
  box->setColor(ui::Color::hsb(0.5, 1, 1));
  // Setting one colour also derives the other from it: a full saturation of 1 becomes 0.7 and a
  // full brightness of 1 becomes 0.8.
  EXPECT_NEAR(box->altColor()->saturation(), 0.7, 1e-3);
  EXPECT_NEAR(box->altColor()->brightness(), 0.8, 1e-3);
}

// A panel's keys go to its controller; the wheel goes on to what scrolls the panel.
TEST(KVBox, IsScrolledByTheWheel) {
  auto scroll = ui::make<ui::ScrollView>(ui::Rect{0, 0, 100, 100});
  auto panel = ui::make<KVBox>(ui::Rect{0, 0, 50, 500});
  scroll->setDocumentView(panel);
  const auto controller = ui::make<ui::Responder>();
  // The panel's chain now leads to the controller and no longer to the scroll view, so the wheel
  // has to find its way there by other means.
  panel->setNextResponder(controller);
  ui::TestWindow test(scroll);
  scroll->scrollTo({0, 400});
  // One turn moves the document by 40, from 400 to 360 and then to 320. The point at y = 450 is in
  // view for both turns, as 100 are shown at a time.
  for (const double y : {360, 320}) {
    test.wheel(*panel, {20, 450}, -1);
    EXPECT_EQ(scroll->documentVisibleRect().y, y);
  }
}

TEST_F(Buttons, BoxesAskForTheirStyles) {
  auto box = add<KVBox>(7, {0, 0, 100, 40});
  test.click(*box, {5, 5}, ui::Control);
  // With Option held as well the box stays silent, so one request is logged for the two clicks.
  test.click(*box, {5, 5}, ui::Control | ui::Option);
  EXPECT_THAT(log.take(), ElementsAre("edit box styles"));
}

TEST_F(Buttons, PortBoxesPassTheirMenusChoiceOn) {
  auto box = add<KVPortBox>(8, {0, 0, 160, 20});
  test.click(*box->portMenu(), {5, 5});
  test.surface->choose({2});
  // The menu inside the box is what was clicked, but the report bears the box's tag, 8.
  EXPECT_THAT(log.take(), ElementsAre("8 = 2"));
}

}  // namespace
