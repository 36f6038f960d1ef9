/*
 * Draws small icons from a table of shapes. shapes() builds the table at its first use with the
 * path helpers; drawIcon() looks an icon up, picks one colour for it and draws its filled path,
 * its lines and its bars in that order. Coordinates in the table count from the point the caller
 * gives.
 */
#include "views/vector_icons.h"

#include <cmath>
#include <initializer_list>
#include <map>
#include <vector>

#include "views/palette.h"

using ui::Color;
using ui::Path;
using ui::Point;
using ui::Rect;

namespace {

// What one icon consists of. A part that its table entry leaves out stays empty and is not drawn.
struct Shape {
  Path filled, lines;
  double lineWidth = 2;
  std::vector<Rect> bars;
  // Comes before the colour a caller gives, so RedRecord stays red while Record follows the
  // caller.
  std::optional<Color> ownColor;
};

// Needs at least one corner to start from.
void addPolygon(Path& path, std::initializer_list<Point> corners) {
  path.moveTo(*corners.begin());
  for (auto corner = corners.begin() + 1; corner != corners.end(); ++corner) path.lineTo(*corner);
  path.close();
}

Path polygons(std::initializer_list<std::initializer_list<Point>> all) {
  Path path;
  for (const auto& corners : all) addPolygon(path, corners);
  return path;
}

Path strokes(std::initializer_list<std::pair<Point, Point>> all) {
  Path path;
  // Each pair begins with its own moveTo, so the lines are not joined to each other.
  for (const auto& [from, to] : all) {
    path.moveTo(from);
    path.lineTo(to);
  }
  return path;
}

// A circle of diameter 5 around 7.5, 7.5 with eight teeth. The teeth are single lines without
// area, so the path is meant for stroking.
Path gear() {
  Path path = Path::oval({5, 5, 5, 5});
  path.append(strokes({{{7.5, 10}, {7.5, 13}},
                       {{7.5, 5}, {7.5, 2}},
                       {{5, 7.5}, {2, 7.5}},
                       {{10, 7.5}, {13, 7.5}},
                       {{6, 9}, {4, 11}},
                       {{9, 9}, {11, 11}},
                       {{6, 6}, {4, 4}},
                       {{9, 6}, {11, 4}}}));
  return path;
}

Shape power(Color color) {
  Path path;
  path.arc({8, 7}, 4, 60, 120, true);
  path.append(strokes({{{8, 13}, {8, 7}}}));
  return {.lines = path, .ownColor = color};
}

const std::map<Icon, Shape>& shapes() {
  // Built once, so the palette colours named here stay those of the first call.
  static const std::map<Icon, Shape> all{
      {Icon::RightArrow, {.filled = polygons({{{4, 4}, {4, 12}, {11, 8}}})}},
      {Icon::DownArrow, {.filled = polygons({{{3, 11}, {12, 11}, {7, 2}}})}},
      {Icon::MoveVert,
       {.filled = polygons({{{5, 9}, {8, 13}, {11, 9}}, {{5, 6}, {8, 2}, {11, 6}}}), .bars = {{3, 7, 10, 1}}}},
      {Icon::Play, {.filled = polygons({{{2, 2}, {2, 13}, {11, 7}}})}},
      {Icon::Stop, {.bars = {{4, 3, 9, 9}}}},
      {Icon::Record, {.filled = Path::oval({3, 3, 9, 9})}},
      {Icon::Reset, {.filled = polygons({{{13, 2}, {13, 13}, {6, 7}}}), .bars = {{4, 2, 2, 11}}}},
      {Icon::PowerOn, power({0, 1, 0})},
      {Icon::PowerOff, power(paletteColor("Gray00Clr"))},
      {Icon::Close,
       {.lines = strokes({{{0, 0}, {15, 15}}, {{0, 15}, {15, 0}}}),
        .lineWidth = 3,
        .ownColor = paletteColor("Gray6Clr")}},
      {Icon::SmallX, {.lines = strokes({{{3, 3}, {10, 10}}, {{3, 10}, {10, 3}}})}},
      {Icon::GearMenu, {.filled = polygons({{{15, 10}, {17.25, 5}, {21, 10}}}), .lines = gear()}},
      {Icon::StdMenu, {.filled = polygons({{{0, 8}, {2.25, 12}, {5, 8}}, {{0, 7}, {2.25, 3}, {5, 7}}})}},
      {Icon::Gear, {.lines = gear()}},
      {Icon::Diamond, {.filled = polygons({{{3, 10}, {7, 14}, {11, 10}, {7, 6}}})}},
      {Icon::PowerYellow, power({1, 1, 0})},
      {Icon::SmallPlay, {.filled = polygons({{{3, 3}, {3, 11}, {9, 5}}})}},
      {Icon::RedRecord, {.filled = Path::oval({3, 3, 9, 9}), .ownColor = Color{1, 0, 0}}},
      {Icon::Edit, {.bars = {{4, 8, 5, 1}, {4, 6, 5, 1}, {4, 4, 5, 1}, {4, 4, 1, 4}}}}};
  return all;
}

}  // namespace

void drawIcon(ui::Canvas& canvas, Icon icon, Point at, std::optional<Color> given) {
  const auto found = shapes().find(icon);
  // An icon without a table entry draws nothing.
  if (found == shapes().end()) return;
  const Shape& shape = found->second;
  const Color color = shape.ownColor ? *shape.ownColor : given.value_or(paletteColor("Gray1Clr"));
  if (!shape.filled.empty()) canvas.fill(shape.filled.moved(at), color);
  if (!shape.lines.empty()) canvas.stroke(shape.lines.moved(at), color, shape.lineWidth);
  // The bars have whole coordinates, and rounding the point keeps them whole. The paths are not
  // rounded: at x 10.4 the bar of Reset starts at 14, but the tip of its triangle lies at 16.4.
  const Point onPixels{std::round(at.x), std::round(at.y)};
  for (const Rect& bar : shape.bars) canvas.fill(bar.moved(onPixels), color);
}
