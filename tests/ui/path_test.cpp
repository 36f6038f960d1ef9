/*
 * Builds paths with arcs and checks their end points and bounds, which show where a curve begins,
 * ends and passes.
 */
#include "platform/ui/path.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ui {

TEST(Path, RoundsACornerOnItsInnerSide) {
  struct Case {
    const char* name;
    Point start, corner, toward, from, to;
  };
  // At a right angle the curve begins and ends one radius from the corner: with 5 and a corner at
  // 40,10 that is 35,10 and 40,5.
  const Case cases[] = {
      {"top right, clockwise", {20, 10}, {40, 10}, {40, 0}, {35, 10}, {40, 5}},
      {"bottom right", {40, 8}, {40, 0}, {0, 0}, {40, 5}, {35, 0}},
      {"top left, counter-clockwise", {20, 10}, {0, 10}, {0, 0}, {5, 10}, {0, 5}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Path path;
    path.moveTo(c.start);
    path.arcTo(c.corner, c.toward, 5);
    // The move, the line up to the curve, and the curve.
    ASSERT_EQ(path.segments().size(), 3u);
    EXPECT_NEAR(path.segments()[1].to.x, c.from.x, 1e-9);
    EXPECT_NEAR(path.segments()[1].to.y, c.from.y, 1e-9);
    EXPECT_NEAR(path.current().x, c.to.x, 1e-9);
    EXPECT_NEAR(path.current().y, c.to.y, 1e-9);
    // The curve stays between the corner and its chord.
    const Rect box = path.bounds();
    EXPECT_LE(box.maxX(), 40 + 1e-9);
    EXPECT_LE(box.maxY(), 10 + 1e-9);
    EXPECT_GE(box.x, -1e-9);
    EXPECT_GE(box.y, -1e-9);
  }
}

TEST(Path, ArcTurnsTheWayItIsTold) {
  Path gap;  // from 60 to 120 degrees the long way round, below the centre
  // The long way passes 270 degrees, so its lowest point is 7 - 4 = 3; the short way stays above 7
  // + 4 * sin 60 = 10.46.
  gap.arc({8, 7}, 4, 60, 120, true);
  EXPECT_NEAR(gap.bounds().y, 3, 0.1);
  Path top;
  top.arc({8, 7}, 4, 60, 120);
  EXPECT_GT(top.bounds().y, 10);
  EXPECT_NEAR(gap.current().x, top.current().x, 1e-9);
}

}  // namespace ui
