/*
 * Tests how views are resized, drawn and given their input. Views draw into a RecordCanvas, which
 * keeps each fill as a line of text, so that a test can check the order as well as the area. A
 * TestWindow sends presses, drags, keys and drops, and the Sheet views under it log what reaches
 * them. Most expectations are therefore lists of what happened, in order.
 */
#include "platform/ui/view.h"

#include <gmock/gmock.h>

#include "platform/ui/app.h"
#include "support/mouse.h"
#include "support/record_canvas.h"

namespace ui {
namespace {

using testing::ElementsAre;

// Fills just the dirty rectangle it is handed, so a recorded line shows exactly which part of the
// view was asked for. With opaque false, what lies behind it has to be drawn as well; with letsGo
// false it refuses to give up the keyboard.
struct Sheet : View {
  Sheet(Rect frame, Color color, bool opaque = true) : View(frame), color(color), opaque(opaque) {}
  bool isOpaque() const override { return opaque; }
  void drawRect(Canvas& canvas, Rect dirty) override { canvas.fill(dirty, color); }
  void mouseDown(const Event& e) override { log.push_back("down"); }
  void mouseDragged(const Event& e) override { log.push_back("dragged"); }
  void mouseUp(const Event& e) override { log.push_back("up"); }
  bool acceptsFirstResponder() const override { return true; }
  bool resignFirstResponder() override { return letsGo; }
  DragOp draggingUpdated(const DragInfo&) override { return DragOp::Copy; }
  void draggingExited() override { log.push_back("exited"); }
  bool performDragOperation(const DragInfo&) override {
    log.push_back("dropped");
    return true;
  }
  Color color;
  bool opaque, letsGo = true;
  std::vector<std::string> log;
};

const Color kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1};

TEST(View, FlexiblePartsShareTheSuperviewsGrowth) {
  // The superview grows by 30 x 60, and the flexible parts of an axis share that equally, whatever
  // their size. With left, width and right flexible each gets 10, so x goes from 10 to 20 and the
  // width from 20 to 30. With bottom and top flexible each gets 30, so y goes from 10 to 40.
  // Without a flag nothing moves.
  struct Case {
    unsigned mask;
    Rect after;  // {10, 10, 20, 20} in 100 x 100 growing to 130 x 160
  };
  const Case cases[] = {
      {0, {10, 10, 20, 20}},
      {FlexWidth | FlexHeight, {10, 10, 50, 80}},
      {FlexLeft | FlexBottom, {40, 70, 20, 20}},
      {FlexLeft | FlexWidth | FlexRight, {20, 10, 30, 20}},
      {FlexBottom | FlexTop, {10, 40, 20, 20}},
  };
  for (const Case& c : cases) {
    auto parent = make<View>(Rect{0, 0, 100, 100});
    auto child = make<View>(Rect{10, 10, 20, 20});
    child->setResizeMask(c.mask);
    parent->addSubview(child);
    parent->setFrameSize({130, 160});
    EXPECT_EQ(child->frame(), c.after) << c.mask;
  }
}

TEST(View, DrawsBackToFrontInsideTheDirtyArea) {
  auto back = make<Sheet>(Rect{0, 0, 100, 100}, kRed);
  auto hidden = make<Sheet>(Rect{0, 0, 50, 50}, kBlue);
  auto front = make<Sheet>(Rect{40, 40, 20, 20}, kGreen);
  back->addSubview(hidden);
  back->addSubview(front);
  hidden->setHidden(true);
  RecordCanvas canvas;
  back->draw(canvas, {0, 0, 50, 50});
  // The front sheet reaches from 40 to 60 but the dirty area ends at 50, so 10 x 10 of it is left.
  // The hidden sheet lies wholly inside the area and still leaves no line.
  EXPECT_THAT(canvas.lines(), ElementsAre("fill 0 0 50 50 #ff0000", "fill 40 40 10 10 #00ff00"));
}

TEST(Window, RedrawsOnlyWhatChangedAndWhatLiesOverIt) {
  auto root = make<Sheet>(Rect{0, 0, 200, 100}, kRed);
  auto panel = make<Sheet>(Rect{10, 10, 80, 80}, kGreen);
  auto label = make<Sheet>(Rect{5, 5, 20, 10}, kBlue, false);
  auto overlay = make<Sheet>(Rect{30, 0, 10, 100}, Color{1, 1, 1, 0.5f}, false);
  root->addSubview(panel);
  panel->addSubview(label);
  root->addSubview(overlay);
  TestWindow test(root);
  RecordCanvas all;
  EXPECT_EQ(test.window->drawDirty(all), (Rect{0, 0, 200, 100}));

  // The first drawing has used up the dirty area, so a second one finds nothing to do.
  RecordCanvas nothing;
  EXPECT_TRUE(test.window->drawDirty(nothing).empty());

  // The label is see-through: its panel comes first, the root behind the panel doesn't.
  label->setNeedsDisplay({0, 0, 10, 10});
  RecordCanvas part;
  // The area is in the window's coordinates: the label's 5 plus the panel's 10 make 15. It ends at
  // x = 25, short of the overlay at 30, so the overlay isn't drawn.
  EXPECT_EQ(test.window->drawDirty(part), (Rect{15, 15, 10, 10}));
  EXPECT_THAT(part.lines(), ElementsAre("fill 15 15 10 10 #00ff00", "fill 15 15 10 10 #0000ff"));

  // Below the overlay all must be drawn again.
  label->setNeedsDisplay();
  RecordCanvas under;
  test.window->drawDirty(under);
  // The whole label reaches from 15 to 35 and so 5 under the overlay, which is drawn last and cut
  // to that strip.
  EXPECT_THAT(under.lines(), ElementsAre("fill 15 15 20 10 #ff0000", "fill 15 15 20 10 #00ff00",
                                         "fill 15 15 20 10 #0000ff", "fill 30 15 5 10 #ffffff80"));
}

TEST(Window, ManyChangedNeighboursAreOneWalk) {
  auto root = make<Sheet>(Rect{0, 0, 320, 10}, kRed);
  std::vector<Ref<Sheet>> steps;
  for (int i = 0; i < 32; ++i) {
    // Each is 9 wide in a place of 10, so the changed areas don't touch and can't simply be joined
    // edge to edge.
    steps.push_back(make<Sheet>(Rect{i * 10.0, 0, 9, 10}, kBlue, false));
    root->addSubview(steps.back());
  }
  TestWindow test(root);
  RecordCanvas first;
  test.window->drawDirty(first);
  for (const auto& step : steps) step->setNeedsDisplay();
  RecordCanvas again;
  test.window->drawDirty(again);
  // One fill of the root and one for each of the 32 steps. Were each step drawn by a walk of its
  // own, the root would be filled again under each, as the steps are see-through, and there would
  // be 64.
  EXPECT_EQ(again.all("fill").size(), 33u);
}

TEST(Window, ThePressedViewGetsDragAndReleaseWhereverTheyAre) {
  auto root = make<Sheet>(Rect{0, 0, 100, 100}, kRed);
  auto knob = make<Sheet>(Rect{10, 10, 20, 20}, kBlue);
  root->addSubview(knob);
  TestWindow test(root);
  test.press(*knob, {5, 5});
  test.drag(*root, {90, 90});
  // The last argument is the button. While the first one is held, this press reaches neither the
  // root below the mouse nor the knob.
  test.press(*root, {90, 90}, 0, 1, 1);  // the other button waits
  test.release();
  EXPECT_THAT(knob->log, ElementsAre("down", "dragged", "up"));
  EXPECT_TRUE(root->log.empty());
  EXPECT_EQ(test.window->firstResponder(), knob.get());
}

TEST(Window, AMenuOnAPressLeavesNoButtonDown) {
  struct MenuButton : Sheet {
    using Sheet::Sheet;
    void mouseDown(const Event& e) override {
      Sheet::mouseDown(e);
      // The path counts entries from 0, so choosing {1} gives 1 and not B's tag 7.
      popUpMenu({{"A"}, {"B", 7}}, toWindow(Point{0, 0}), *this, [this](auto path) { chosen = path[0]; });
    }
    int chosen = -1;
  };
  auto button = make<MenuButton>(Rect{0, 0, 50, 20}, kRed);
  TestWindow test(button);
  test.press(*button, {5, 5});
  // The menu swallows the real release, so the button must hear its "up" as the menu opens. The
  // release sent afterwards must not add a second one.
  EXPECT_THAT(button->log, ElementsAre("down", "up"));
  test.release();
  EXPECT_EQ(button->log.size(), 2u);
  test.surface->choose({1});
  EXPECT_EQ(button->chosen, 1);

  test.click(*button, {5, 5});
  // Copied out, to be called once the button is gone. Both the window and the test have to let go
  // of the button first, and the callback, which holds a bare this, must then not run.
  const auto choose = test.surface->choose;
  test.window->setContentView(nullptr);
  button.reset();
  choose({0});  // its owner is gone: nobody hears it
}

TEST(Window, KeysGoUpTheResponderChain) {
  struct Controller : Responder {
    void keyDown(const Event& e) override { keys += e.keys; }
    std::u32string keys;
  };
  auto controller = make<Controller>();
  auto root = make<Sheet>(Rect{0, 0, 100, 100}, kRed);
  auto panel = make<View>(Rect{0, 0, 50, 50});
  auto field = make<Sheet>(Rect{0, 0, 10, 10}, kBlue);
  root->addSubview(panel);
  panel->addSubview(field);
  // The panel's keys now go to the controller instead of on to the root. Neither the field nor the
  // panel handles them, so both letters end there.
  panel->setNextResponder(controller);
  TestWindow test(root);
  ASSERT_TRUE(test.window->makeFirstResponder(field.get()));
  test.type(U"ab");
  EXPECT_EQ(controller->keys, U"ab");

  field->letsGo = false;
  EXPECT_FALSE(test.window->makeFirstResponder(root.get()));
  // A view may refuse to hand the keyboard over, but not to leave the window, and then the window
  // must not keep pointing to it.
  field->removeFromSuperview();  // can't be refused
  EXPECT_EQ(test.window->firstResponder(), nullptr);
}

TEST(Window, ADropGoesToTheFrontmostViewThatTakesItsType) {
  auto root = make<Sheet>(Rect{0, 0, 100, 100}, kRed);
  auto panel = make<Sheet>(Rect{0, 0, 50, 50}, kGreen);
  auto label = make<Sheet>(Rect{0, 0, 20, 20}, kBlue);
  root->addSubview(panel);
  panel->addSubview(label);
  root->registerForDraggedTypes({"files"});
  panel->registerForDraggedTypes({"Module"});
  TestWindow test(root);
  Pasteboard module, file, other;
  module.data.push_back({"Module", "x"});
  file.files = {"/a.mid"};
  other.data.push_back({"Other", ""});

  // The label is in front but has registered no type, so the search goes on to the panel behind
  // it.
  EXPECT_EQ(test.dragOver(*label, {5, 5}, module), DragOp::Copy);
  EXPECT_EQ(test.dragOver(*root, {80, 80}, module), DragOp::None);
  EXPECT_THAT(panel->log, ElementsAre("exited"));
  // The panel takes no files and is passed over, so the drop ends at the root.
  EXPECT_TRUE(test.drop(*label, {5, 5}, file));
  EXPECT_THAT(root->log, ElementsAre("dropped"));
  EXPECT_FALSE(test.drop(*label, {5, 5}, other));
}

TEST(Window, EachPressAndKeyIsOneGesture) {
  auto root = make<Sheet>(Rect{0, 0, 100, 100}, kRed);
  TestWindow test(root);
  int handled = 0;
  App::afterInput([&] { ++handled; });
  const uint64_t before = App::gesture();
  test.press(*root, {5, 5});
  const uint64_t pressed = App::gesture();
  test.drag(*root, {9, 9});
  test.release();
  EXPECT_EQ(App::gesture(), pressed);
  EXPECT_EQ(pressed, before + 1);
  test.wheel(*root, {5, 5}, 1);
  // A drag and a release belong to the press before them and keep its number, while a turn of the
  // wheel starts a new one. The callback counts events and not gestures: press, drag, release and
  // wheel make 4.
  EXPECT_EQ(App::gesture(), pressed + 1);
  EXPECT_EQ(handled, 4);
  // The callback refers to a local of this test, so it has to go before the test returns.
  App::afterInput(nullptr);
}

}  // namespace
}  // namespace ui
