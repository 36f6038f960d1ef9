/*
 * Exercises what the base view gives to its subclasses: checking MIDI texts, the contextual menu,
 * the link to the delegate, keyboard focus, moving in edit mode, level conversion and borders.
 * Events go through a test window to the view under the mouse or in focus, and the results are
 * read from a log or a recording canvas. Coordinates start at the bottom left, so a larger y is
 * higher up.
 */
#include "views/kv_view.h"

#include <gmock/gmock.h>

#include "support/mouse.h"
#include "support/record_canvas.h"
#include "support/report_log.h"
#include "views/kv_view_manager.h"

using testing::ElementsAre;
using testing::IsEmpty;
using ui::make;
using ui::Rect;

namespace {

// The using lines make the inherited drawing methods public here and take over the constructors.
// Background comes before border, so the border stays on top.
struct Sheet : KVView {
  using KVView::borderPath;
  using KVView::drawBackground;
  using KVView::drawBorder;
  using KVView::KVView;
  void drawRect(ui::Canvas& canvas, Rect dirty) override {
    drawBackground(canvas, dirty);
    drawBorder(canvas, dirty);
    canvas.fill(Rect{0, 0, 1, 1}, {});
  }
};

// A valid text is made of two-digit hex bytes, in either case, with one space between them. The
// limit counts characters, spaces included: "90 7F" has five and fails at 4.
TEST(KVView, ChecksMidiByteTexts) {
  struct Case {
    const char* text;
    int maxLength;
    bool valid;
  };
  // The first entry spells out Case because the list gets its type from it; the bare braces after
  // it have none of their own.
  for (const Case& c : {Case{"90 7F", 5, true},
                        {"90 7f", 5, true},
                        {"F0", 5, true},
                        {"90 7F", 4, false},
                        {"90 7", 5, false},
                        {"907F", 5, false},
                        {"90-7F", 5, false},
                        {"9G 7F", 5, false},
                        {"", 5, false}})
    EXPECT_EQ(KVView::validateMidiString(c.text, c.maxLength), c.valid) << c.text;
}

// Control opens the menu, but Control with Option does not, while a right click opens it whatever
// the keys. The menu appears 8 to the right of the mouse, at 18 for a click at 10. The tag index
// of -1 is reported as 0.
TEST(KVView, OpensItsMenuAndReportsTheChoice) {
  auto view = make<KVView>(Rect{0, 0, 100, 40});
  ReportLog log;
  view->setDelegate(&log);
  view->setTag(7);
  view->setTagIndex(-1);
  view->setContextualMenu(KVViewManager::instance().getMenu("ParamDetailMenu"));
  ui::TestWindow test(view);
  test.click(*view, {10, 10}, ui::Control | ui::Option);
  EXPECT_THAT(test.surface->menu, IsEmpty());
  test.click(*view, {10, 10}, ui::Control);
  EXPECT_EQ(test.surface->menu.size(), 6u);
  // Emptied so that the choice below depends on the right click filling it again.
  test.surface->menu.clear();
  test.rightClick(*view, {10, 10}, ui::Control | ui::Option);
  EXPECT_EQ(test.surface->menuAt, (ui::Point{18, 10}));
  test.surface->choose({4});
  EXPECT_THAT(log.lines, ElementsAre("7[0] menu ParamDetailMenu 5"));
}

// The log dies at the end of the inner block while the view lives on. The view must then answer
// null and not a pointer to the dead log.
TEST(KVView, SurvivesItsDelegate) {
  auto view = make<KVView>(Rect{0, 0, 10, 10});
  {
    ReportLog log;
    view->setDelegate(&log);
    EXPECT_EQ(view->delegate(), &log);
  }
  EXPECT_EQ(view->delegate(), nullptr);
  EXPECT_EQ(view->styleTable(), nullptr);
}

TEST(KVView, MovesTheFocusToNeighboursWithControlAndArrows) {
  auto root = make<KVView>(Rect{0, 0, 100, 40});
  auto left = make<KVView>(Rect{0, 0, 50, 40}), right = make<KVView>(Rect{50, 0, 50, 40});
  root->addSubview(left);
  root->addSubview(right);
  // The first argument is the neighbour on the left; the others stay empty, so Control with the up
  // arrow has nowhere to go. An arrow without Control must not move the focus either.
  right->setKeyViews(left, nullptr, nullptr, nullptr);
  ui::TestWindow test(root);
  test.window->makeFirstResponder(right.get());
  test.type(std::u32string(1, ui::UpArrow), ui::Control);
  test.type(std::u32string(1, ui::LeftArrow));
  EXPECT_EQ(test.window->firstResponder(), right.get());
  test.type(std::u32string(1, ui::LeftArrow), ui::Control);
  EXPECT_EQ(test.window->firstResponder(), left.get());
}

TEST(KVView, StaysInsideItsParentInEditMode) {
  struct Movable : KVView {
    using KVView::KVView;
    void mouseDown(const ui::Event& e) override { resizeViewMouseDown(e); }
    void mouseDragged(const ui::Event& e) override { resizeViewMouseDragged(e); }
  };
  auto panel = make<KVView>(Rect{0, 0, 200, 100});
  auto view = make<Movable>(Rect{50, 50, 20, 10});
  ReportLog log;
  view->setDelegate(&log);
  panel->addSubview(view);
  ui::TestWindow test(panel);
  // The press is 5 in from the view's corner, and that distance is kept: dragging by 10 and 5
  // moves the frame from 50, 50 to 60, 55. Far drags stop where the view still fits, at 200 - 20 =
  // 180 and 100 - 10 = 90, or at 0.
  test.press(*panel, {55, 55});
  test.drag(*panel, {65, 60});
  EXPECT_EQ(view->frame(), (Rect{60, 55, 20, 10}));
  test.drag(*panel, {500, 500});
  EXPECT_EQ(view->frame(), (Rect{180, 90, 20, 10}));
  test.drag(*panel, {-500, -500});
  EXPECT_EQ(view->frame(), (Rect{0, 0, 20, 10}));
  EXPECT_THAT(log.lines, ElementsAre("touched in edit mode", "moved", "moved", "moved"));
}

// Read together, the two Level results put 1 outside at 40 inside and 10 outside at 50 inside. In
// the default mode the value passes unchanged.
TEST(KVView, ConvertsLevels) {
  KVView view;
  EXPECT_EQ(view.convertExternalValueToInternal(10), 10);
  view.setValueMode(KVView::Level);
  EXPECT_FLOAT_EQ(view.convertExternalValueToInternal(10), 50);
  EXPECT_FLOAT_EQ(view.convertInternalValueToExternal(40), 1);
}

TEST(KVView, DrawsTheChosenEdgesWhileItsCornersAreSquare) {
  auto view = make<Sheet>(Rect{0, 0, 40, 20});
  view->setBackgroundColor(ui::Color{1, 1, 1});
  view->setBorderColor(ui::Color{1, 0, 0});
  EXPECT_THAT(ui::RecordCanvas::of(*view).lines("frame"), ElementsAre("frame 0 0 40 20 #ff0000"));
  EXPECT_TRUE(view->isOpaque());
  // With an edge switched off, the single frame gives way to a strip for each remaining edge:
  // left, bottom and right.
  view->clearDrawingFlag(KVView::TopEdge);
  EXPECT_THAT(ui::RecordCanvas::of(*view).lines("frame"),
              ElementsAre("frame 0 0 1 20 #ff0000", "frame 0 0 40 1 #ff0000", "frame 39 0 1 20 #ff0000"));
  // A corner that is not square brings the cleared top edge back. The top and right strips stop
  // 4.5 short of the cut, at 35.5 and 15.5, and the view no longer covers its whole rectangle.
  view->setTopRightCornerStyle(Corner::Cut);
  EXPECT_FALSE(view->isOpaque());
  EXPECT_THAT(ui::RecordCanvas::of(*view).lines("frame"),
              ElementsAre("frame 0 19 35.5 1 #ff0000", "frame 0 0 1 20 #ff0000", "frame 0 0 40 1 #ff0000",
                          "frame 39 0 1 15.5 #ff0000"));
  view->setDrawBackground(false);
  EXPECT_THAT(ui::RecordCanvas::of(*view).all("fillPath"), IsEmpty());
}

// The outline starts in the middle of the top edge and runs clockwise. A cut of 5 takes the top
// right corner from {35, 20} to {40, 15}.
TEST(BorderOutline, CutsAndRoundsCorners) {
  using Op = ui::Path::Op;
  const auto cut = borderOutline({0, 0, 40, 20}, {.topRight = Corner::Cut}, 5);
  const std::vector<ui::Path::Segment> expected{{Op::Move, {20, 20}}, {Op::Line, {35, 20}}, {Op::Line, {40, 15}},
                                                {Op::Line, {40, 0}},  {Op::Line, {0, 0}},   {Op::Line, {0, 20}},
                                                {Op::Close, {20, 20}}};
  ASSERT_EQ(cut.segments().size(), expected.size());
  // Stops before the last segment, because the point stored with Close is not part of the promise.
  for (size_t i = 0; i + 1 < expected.size(); ++i) EXPECT_EQ(cut.segments()[i].to, expected[i].to) << i;
  const auto round = borderOutline({0, 0, 40, 20}, {.bottomLeft = Corner::Rounded}, 5);
  // Segments 0 to 2 are the start and the two square corners on the right, so segment 3 is the
  // line along the bottom, which ends 5 before the left edge.
  EXPECT_NEAR(round.segments()[3].to.x, 5, 1e-9);  // where the curve begins
  EXPECT_EQ(std::ranges::count(round.segments(), Op::Curve, &ui::Path::Segment::op), 1);
}

}  // namespace
