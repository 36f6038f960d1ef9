// Draws the pictures of the views' skin as PNG files into a folder: draw_images FOLDER
// With QT_SCALE_FACTOR=2 it draws the large ones for fine screens, "name@2x.png".
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/app.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "views/view_images.h"

using ui::Canvas;
using ui::Color;
using ui::Path;
using ui::Point;
using ui::Rect;
using ui::Size;

namespace {

using Draw = std::function<void(Canvas&, Size)>;

// `draw` is called with `size` when the file is written, long after the picture was registered, so
// it must own whatever it captures.
struct Picture {
  Size size;
  Draw draw;
};
// The keys are views and don't own their text, so names must be literals or entries of
// kViewImages, never temporary strings. Assigning the same name twice keeps the later picture.
std::map<std::string_view, Picture> pictures;

// The first number given to Color::white is the grey level and the second the opacity: these two
// are tints to lay over other colours.
Color white(double alpha) { return Color::white(1, alpha); }
Color black(double alpha) { return Color::white(0, alpha); }
const Color kLight = Color::white(0.85), kDim = Color::white(0.5), kFaint = Color::white(0.36),
            kDark = Color::white(0.14);
// Hues run from 0 to 1. The .0 in 360.0 matters, since 40 / 360 in whole numbers would be 0.
const Color kAmber = Color::hsb(40 / 360.0, 0.84, 0.9), kRed = Color::hsb(0.99, 0.8, 0.9),
            kGreen = Color::hsb(0.36, 0.7, 0.8), kBlue = Color::hsb(0.58, 0.65, 0.95),
            kSteel = Color::hsb(0.61, 0.27, 0.65);

// Faces that are cut into pieces: the views put them together again at any size.

// `names` row by row from the top, "" for a piece that nobody asks for; widths from the left, heights from the bottom.
void cut(std::vector<std::string_view> names, std::vector<double> widths, std::vector<double> heights, Draw face) {
  // The face is drawn at its full size for each piece, so the sums are needed before the first
  // piece is registered.
  Size whole;
  for (double width : widths) whole.w += width;
  for (double height : heights) whole.h += height;
  double y = 0;
  // Rows run from the bottom, as y does. The step adds the height of the row just finished and
  // also runs after `continue`, so an unnamed piece still takes up its space.
  for (size_t row = 0; row < heights.size(); y += heights[row++]) {
    double x = 0;
    for (size_t column = 0; column < widths.size(); x += widths[column++]) {
      // Names run from the top, so the row is turned round: with three rows and three columns the
      // bottom left piece is (3 - 1 - 0) * 3 + 0 = 6. `names` must hold one entry for each piece,
      // empty ones included.
      const std::string_view name = names[(heights.size() - 1 - row) * widths.size() + column];
      if (name.empty()) continue;
      // Everything is captured by value because the drawing happens after cut() has returned. The
      // piece's own size goes unused; the face must see the whole one, or each piece would get its
      // own corners and border.
      pictures[name] = {{widths[column], heights[row]}, [=](Canvas& canvas, Size) {
                          // Moves the piece's lower left corner to the origin, and the rest of the
                          // face falls outside the picture. For EmbossRight18, with widths 3, 8
                          // and 3, x is 11, so columns 11 to 13 of 14 remain.
                          canvas.translate({-x, -y});
                          face(canvas, whole);
                        }};
    }
  }
}

void line(Canvas& canvas, Rect outer, double radius, Color color) {
  // A stroke lies half on each side of its path. Half a unit inside the edge, a stroke 1 wide
  // covers exactly the outermost row of pixels instead of blurring over two.
  canvas.stroke(radius > 0 ? Path::roundRect(outer.inset(0.5), radius) : Path::rect(outer.inset(0.5)), color, 1);
}

// `strength` multiplies opacities only. The strongest is the border's 0.62, so values up to about
// 1.6 keep it within 1.
Draw raised(double radius, double strength = 1) {
  return [=](Canvas& canvas, Size size) {
    const Rect all{0, 0, size.w, size.h};
    // The clip rounds the shading's corners. It is lifted again before the border, which has its
    // own rounded path.
    canvas.save();
    canvas.clip(Path::roundRect(all, radius));
    canvas.gradient(all, black(0.16 * strength), white(0.1 * strength));
    // The light and dark rows lie one unit in from the top and bottom, because the border covers
    // the outermost rows.
    canvas.fill(Rect{1, size.h - 2, size.w - 2, 1}, white(0.22 * strength));
    canvas.fill(Rect{1, 1, size.w - 2, 1}, black(0.18 * strength));
    canvas.restore();
    line(canvas, all, radius, black(0.62 * strength));
  };
}

// For faces that are tiled upwards: all shading lies in the top and bottom pieces.
Draw raisedTall(double radius, double strength = 1) {
  return [=](Canvas& canvas, Size size) {
    const Rect all{0, 0, size.w, size.h};
    canvas.save();
    canvas.clip(Path::roundRect(all, radius));
    // The shading takes 3 units below the top border and 3 above the bottom one, so end pieces
    // need a height of at least 4. With heights 4, 8 and 4 it fills 12 to 15 and 1 to 4, and the
    // middle piece stays even and can be repeated.
    canvas.gradient({0, size.h - 4, size.w, 3}, white(0), white(0.22 * strength));
    canvas.gradient({0, 1, size.w, 3}, black(0.24 * strength), black(0));
    canvas.restore();
    line(canvas, all, radius, black(0.62 * strength));
  };
}

// The light comes from above, so the shadow falls inside the top edge and a light row lies under
// the bottom one. The shadow is 5 high, so a top piece must be at least 5 high to hold all of it.
Draw sunken(double radius, Color edge = black(0.6)) {
  return [=](Canvas& canvas, Size size) {
    const Rect all{0, 0, size.w, size.h};
    canvas.save();
    canvas.clip(Path::roundRect(all, radius));
    canvas.gradient({0, size.h - 5, size.w, 5}, black(0), black(0.3));
    canvas.fill(Rect{0, 0, size.w, 1}, white(0.16));
    canvas.restore();
    // The border starts at 1 and not at 0, to leave the light row at the bottom uncovered.
    line(canvas, {0, 1, size.w, size.h - 1}, radius, edge);
  };
}

Draw thumb(bool vertical) {
  return [=](Canvas& canvas, Size size) {
    raised(3)(canvas, size);
    for (int i = -1; i <= 1; ++i) {  // ribs to grip
      // Rounding down keeps the ribs on whole pixels. For a height of 11 the middle is 5, and the
      // ribs lie at 3, 5 and 7, with 3 units free on either side.
      const double at = std::floor((vertical ? size.h : size.w) / 2) + 2 * i;
      canvas.fill(vertical ? Rect{5, at, size.w - 10, 1} : Rect{at, 5, 1, size.h - 10}, black(0.25));
    }
  };
}

// The dark ground goes first, since sunken() paints only shadow, light row and border and leaves
// the middle clear.
Draw track() {
  return [](Canvas& canvas, Size size) {
    const Rect all{0, 0, size.w, size.h};
    canvas.fill(Path::roundRect(all, 4), black(0.28));
    sunken(4, black(0.45))(canvas, size);
  };
}

void addFaces() {
  // In each call the corner pieces are larger than the radius, so the curve ends inside them and
  // the middle pieces hold straight edges only. Keep that when changing a radius or a width.
  cut({"EmbossLeft18", "EmbossCenter18", "EmbossRight18"}, {3, 8, 3}, {18}, raised(2.5));
  // One column: the names run from the top, while the heights run from the bottom. The two end
  // heights are equal here, so the order shows only in the names.
  cut({"EmbossVBtnTop19", "EmbossVBtnCenter19", "EmbossVBtnBottom19"}, {19}, {4, 8, 4}, raisedTall(3));
  cut({"EmbossVBtnTopLeft", "EmbossVBtnTopMiddle", "EmbossVBtnTopRight", "EmbossVBtnCenterLeft",
       "EmbossVBtnCenterMiddle", "EmbossVBtnCenterRight", "EmbossVBtnBottomLeft", "EmbossVBtnBottomMiddle",
       "EmbossVBtnBottomRight"},
      {4, 8, 4}, {4, 8, 4}, raisedTall(3, 1.1));
  cut({"EmbossBlockTopLeft", "EmbossBlockTopMiddle", "EmbossBlockTopRight", "EmbossBlockCenterLeft",
       "EmbossBlockCenterMiddle", "EmbossBlockCenterRight", "EmbossBlockBottomLeft", "EmbossBlockBottomMiddle",
       "EmbossBlockBottomRight"},
      {6, 8, 6}, {6, 8, 6}, raisedTall(5));
  cut({"InsetBlockLeftTop", "InsetBlockCenterTop", "InsetBlockRightTop", "InsetBlockLeftMiddle",
       "InsetBlockCenterMiddle", "InsetBlockRightMiddle", "InsetBlockLeftBottom", "InsetBlockCenterBottom",
       "InsetBlockRightBottom"},
      {6, 8, 6}, {6, 8, 6}, sunken(4));
  // The centre has no name, so no file is made for it and only the frame exists.
  cut({"InsetEdgeTopLeft", "InsetEdgeTop", "InsetEdgeTopRight", "InsetEdgeLeft", "", "InsetEdgeRight",
       "InsetEdgeBottomLeft", "InsetEdgeBottom", "InsetEdgeBottomRight"},
      {10, 8, 10}, {10, 8, 10}, sunken(8));
  cut({"EmbossCurve10-TopLeft", "EmbossCurve10-Top", "EmbossCurve10-TopRight", "EmbossCurve10-Left", "",
       "EmbossCurve10-Right", "EmbossCurve10-BottomLeft", "EmbossCurve10-Bottom", "EmbossCurve10-BottomRight"},
      {10, 8, 10}, {10, 8, 10}, raisedTall(9));
  // Only the four corners are named; the edges and the centre are left out.
  cut({"PillowEmbossSquare10-TopLeft", "", "PillowEmbossSquare10-TopRight", "", "", "",
       "PillowEmbossSquare10-BottomLeft", "", "PillowEmbossSquare10-BottomRight"},
      {10, 8, 10}, {10, 8, 10}, raisedTall(1.5));
  cut({"InsetField18-Left", "InsetField18-Center", "InsetField18-Right"}, {3, 8, 3}, {18}, sunken(2.5));
  // The same field as above, with an amber border in place of the black one.
  cut({"InsetField18Lit-Left", "InsetField18Lit-Center", "InsetField18Lit-Right"}, {3, 8, 3}, {18},
      sunken(2.5, kAmber));

  // A middle 1 wide is enough, since the raised face doesn't change from left to right between its
  // corners.
  cut({"EmbossHorizScrollerThumbLeft16", "EmbossHorizScrollerThumbCenter16", "EmbossHorizScrollerThumbRight16"},
      {5, 1, 5}, {16}, raised(3));
  cut({"EmbossHorizGutterLeft16", "EmbossHorizGutterCenter16", "EmbossHorizGutterRight16"}, {5, 6, 5}, {16}, track());
  cut({"EmbossVertScrollerThumbTop16", "EmbossVertScrollerThumbCenter16", "EmbossVertScrollerThumbBottom16"}, {16},
      {5, 1, 5}, raised(3));
  cut({"EmbossVertGutterTop", "EmbossVertGutterCenter", "EmbossVertGutterBottom"}, {16}, {5, 6, 5}, track());
  // This one is never stretched, so it is registered whole instead of going through cut().
  pictures["EmbossSeqThumb11"] = {{11, 11}, thumb(true)};
  cut({"EmbossPresetBlockLeft30", "EmbossPresetBlockCenter30", "EmbossPresetBlockRight30"}, {5, 8, 5}, {30}, raised(4));
  cut({"AudioHandle22Left", "AudioHandle22Center", "AudioHandle22Right"}, {6, 8, 6}, {22},
      [](Canvas& canvas, Size size) {
        canvas.fill(Path::roundRect({0, 0, size.w, size.h}, 4), kAmber.withAlpha(0.22));
        line(canvas, {0, 0, size.w, size.h}, 4, kAmber.withAlpha(0.9));
      });

  // `cell` and `chosen` share size and shape and differ only in colour and opacity, so one can
  // take the other's place without anything moving.
  const Draw cell = [](Canvas& canvas, Size size) {
    canvas.fill(Path::roundRect({0, 0, size.w, size.h}, 4), kSteel.withAlpha(0.35));
    line(canvas, {0, 0, size.w, size.h}, 4, white(0.14));
  };
  const Draw chosen = [](Canvas& canvas, Size size) {
    canvas.fill(Path::roundRect({0, 0, size.w, size.h}, 4), kAmber.withAlpha(0.85));
    line(canvas, {0, 0, size.w, size.h}, 4, white(0.3));
  };
  cut({"BrowserCellLeft", "BrowserCellCenter", "BrowserCellRight"}, {5, 8, 5}, {18}, cell);
  cut({"BrowserCellSelLeft", "BrowserCellSelCenter", "BrowserCellSelRight"}, {5, 8, 5}, {18}, chosen);

  pictures["BarrelLeft"] = {{6, 8}, [](Canvas& canvas, Size size) {
                              // Darkest at the outer edge: the opacity falls from 0.42 by 0.07 a
                              // column and ends at 0.07 in the sixth. A picture wider than 6 would
                              // need a smaller step to stay above 0.
                              for (int x = 0; x < size.w; ++x)
                                canvas.fill(Rect{double(x), 0, 1, size.h}, black(0.42 - 0.07 * x));
                            }};
  pictures["BarrelRight"] = {{6, 8}, [](Canvas& canvas, Size size) {
                               // The mirror image of BarrelLeft: x + 1 gives 0.07 in the first
                               // column and 0.42 in the sixth.
                               for (int x = 0; x < size.w; ++x)
                                 canvas.fill(Rect{double(x), 0, 1, size.h}, black(0.07 * (x + 1)));
                             }};
  pictures["BarrelTop"] = {{8, 6}, [](Canvas& canvas, Size size) {
                             canvas.gradient({0, 0, size.w, size.h}, black(0), black(0.42));
                           }};
  pictures["BarrelBottom"] = {{8, 6}, [](Canvas& canvas, Size size) {
                                canvas.gradient({0, 0, size.w, size.h}, black(0.42), black(0));
                              }};
  pictures["TightStripe17"] = {{4, 17}, [](Canvas& canvas, Size size) {
                                 // Every second row is dark, from 0 to 16. The odd height of 17
                                 // makes both the bottom and the top row dark.
                                 for (int y = 0; y < size.h; y += 2)
                                   canvas.fill(Rect{0, double(y), size.w, 1}, black(0.22));
                               }};
  // A and B are the same two greys in opposite order.
  pictures["GradientHorizA-5x16"] = {{5, 16}, [](Canvas& canvas, Size size) {
                                       canvas.gradient({0, 0, size.w, size.h}, Color::white(0.2), Color::white(0.34));
                                     }};
  pictures["GradientHorizB-5x16"] = {{5, 16}, [](Canvas& canvas, Size size) {
                                       canvas.gradient({0, 0, size.w, size.h}, Color::white(0.34), Color::white(0.2));
                                     }};
}

// A cap in the middle; the value's arc shows through the ring around it.
void addKnob(std::string_view name, double width) {
  pictures[name] = {{width, width}, [](Canvas& canvas, Size size) {
                      // `arc` is the radius of the ring's middle line. It is rounded down to a
                      // whole number, as 6 for width 22 and 13 for width 46; only width 25 keeps a
                      // fraction, 8.125.
                      const double middle = size.w / 2, arc = size.w == 25 ? 0.325 * size.w : std::trunc(0.3 * size.w);
                      // `half` is half the width of the ring's clear part, and `cap` the radius
                      // left inside its inner rim. Width 40 gives arc 12, half 2 and cap 9.
                      const double half = size.w >= 35 ? 2 : 1.5, cap = arc - half - 1;
                      const auto circle = [&](double r) { return Path::oval({middle - r, middle - r, 2 * r, 2 * r}); };
                      Path gap;
                      // Clockwise from 235 to -55 degrees is a sweep of 290, which leaves an
                      // opening of 70 centred at the bottom.
                      gap.arc({middle, middle}, arc, 235, -55, true);
                      // The extra 2 makes room for a rim of 1 on each side. At width 40 the stroke
                      // covers radii 9 to 15, so it begins right where the cap ends.
                      canvas.stroke(gap, black(0.1), 2 * half + 2, true);
                      // The rims lie on the outer units of that stroke: at width 40 on 9 to 10 and
                      // 14 to 15, with 10 to 14 left faint for the value's arc.
                      for (double edge : {arc - half - 0.5, arc + half + 0.5}) {
                        Path rim;
                        rim.arc({middle, middle}, edge, 235, -55, true);
                        canvas.stroke(rim, black(0.3), 1);
                      }
                      // Below 30 there is too little room outside the ring, so smaller knobs get
                      // no scale.
                      if (size.w >= 30)
                        for (int i = 0; i <= 10; ++i) {  // a scale around it
                          // Ten steps of 29 degrees span the same 290 as the ring, from 235 to
                          // -55. Ticks 0, 5 and 10 are longer and brighter, and tick 5 stands at
                          // 90 degrees, straight up.
                          const double angle = (235 - 29 * i) * 3.14159265358979 / 180, out = i % 5 ? 3.5 : 4.5;
                          const Point way{std::cos(angle), std::sin(angle)};
                          // The limit keeps a tick inside the picture. At width 30 a long tick
                          // just reaches it: 9 + 1.5 + 4.5 = 15, half the width.
                          const double from = arc + half + 2.5, to = std::min(arc + half + out, middle);
                          Path tick;
                          tick.moveTo({middle + way.x * from, middle + way.y * from});
                          tick.lineTo({middle + way.x * to, middle + way.y * to});
                          canvas.stroke(tick, white(i % 5 ? 0.3 : 0.5), 1);
                        }
                      canvas.save();
                      canvas.clip(circle(cap));
                      // The gradient fills a box as high as the cap, and the clip cuts the circle
                      // out of it. The clip is lifted before the outline is drawn.
                      canvas.gradient({0, middle - cap, size.w, 2 * cap}, Color::white(0.2), Color::white(0.46));
                      canvas.restore();
                      canvas.stroke(circle(cap - 0.5), black(0.65), 1);
                      Path shine;
                      // Runs over the top, from 150 to 30 degrees. The outline covers the cap's
                      // last unit, and this radius puts the shine on the unit just inside it.
                      shine.arc({middle, middle}, cap - 1.5, 150, 30, true);
                      canvas.stroke(shine, white(0.35), 1);
                    }};
}

// Signs

using Points = std::vector<Point>;

// There is no moveTo, so the first lineTo on an empty path has to start the shape at that corner.
// Closing it gives the outline its last side when it is stroked.
Path polygon(const Points& corners) {
  Path path;
  for (const Point& corner : corners) path.lineTo(corner);
  path.close();
  return path;
}

// Left open, unlike polygon(), so that stroking it draws no line back from the last point to the
// first.
Path strokePath(const Points& points) {
  Path path;
  for (const Point& point : points) path.lineTo(point);
  return path;
}

using Sign = std::function<void(Canvas&, Color)>;  // in a square of 12

// The path is copied into the sign, so a sign can be kept in a constant and copied into many
// pictures.
Sign filled(Path path) {
  return [=](Canvas& canvas, Color color) { canvas.fill(path, color); };
}
// Each path is stroked by itself, so separate lines are not joined.
Sign drawn(std::vector<Path> paths, double width = 1.5) {
  return [=](Canvas& canvas, Color color) {
    for (const Path& path : paths) canvas.stroke(path, color, width, true);
  };
}
// Takes two signs; one with three parts nests a second call. `b` is painted over `a`, in the same
// colour.
Sign both(Sign a, Sign b) {
  return [=](Canvas& canvas, Color color) {
    a(canvas, color);
    b(canvas, color);
  };
}

// Angles are in degrees, counted from the right and growing counterclockwise; `clockwise` only
// chooses which way round the arc goes from `from` to `to`.
Path arcAround(Point centre, double radius, double from, double to, bool clockwise = false) {
  Path path;
  path.arc(centre, radius, from, to, clockwise);
  return path;
}

const Sign kPlay = filled(polygon({{2, 1}, {2, 11}, {11, 6}}));
const Sign kPause = both(filled(Path::rect({2, 1, 3, 10})), filled(Path::rect({7, 1, 3, 10})));
const Sign kDot = filled(Path::oval({1, 1, 10, 10}));
const Sign kRing = drawn({Path::oval({1.5, 1.5, 9, 9})}, 2);
const Sign kLoop =
    both(drawn({arcAround({6, 6}, 4, 60, -220, true)}), filled(polygon({{6.5, 12}, {6.5, 7}, {10.5, 9.5}})));
// kLoop mirrored about x = 6: an angle a becomes 180 - a, so 60 and -220 turn into 120 and 400,
// and an x of 6.5 becomes 5.5. The direction turns round as well. Change the two together.
const Sign kLoopBack =
    both(drawn({arcAround({6, 6}, 4, 120, 400)}), filled(polygon({{5.5, 12}, {5.5, 7}, {1.5, 9.5}})));
const Sign kArrowUp = filled(polygon({{1, 3}, {11, 3}, {6, 10}})),
           kArrowDown = filled(polygon({{1, 9}, {11, 9}, {6, 2}}));
const Sign kArrowLeft = filled(polygon({{9, 1}, {9, 11}, {2, 6}})),
           kArrowRight = filled(polygon({{3, 1}, {3, 11}, {10, 6}}));
const Sign kPlus = drawn({strokePath({{6, 2}, {6, 10}}), strokePath({{2, 6}, {10, 6}})}, 2);
const Sign kTimes = drawn({strokePath({{3, 3}, {9, 9}}), strokePath({{3, 9}, {9, 3}})}, 2);
const Sign kUndo =
    both(drawn({arcAround({6.5, 4.5}, 3.5, 130, -40, true)}), filled(polygon({{1, 8}, {6, 10.5}, {5.5, 5}})));
// kUndo mirrored in the same way: centre 6.5 becomes 5.5, and angles 130 and -40 become 50 and
// 220.
const Sign kRedo = both(drawn({arcAround({5.5, 4.5}, 3.5, 50, 220)}), filled(polygon({{11, 8}, {6, 10.5}, {6.5, 5}})));
const Sign kSwap =
    both(drawn({strokePath({{1, 8}, {8, 8}}), strokePath({{4, 4}, {11, 4}})}),
         both(filled(polygon({{8, 5.5}, {8, 10.5}, {11.5, 8}})), filled(polygon({{4, 1.5}, {4, 6.5}, {0.5, 4}}))));
const Sign kBin =
    both(filled(Path::rect({3, 1, 6, 7})), drawn({strokePath({{2, 9.5}, {10, 9.5}}), strokePath({{5, 11}, {7, 11}})}));
const Sign kLink = drawn({Path::roundRect({0.8, 4, 6, 4}, 2), Path::roundRect({5.2, 4, 6, 4}, 2)});
// The bars stand 2 apart, so the thinner line of 1.2 leaves gaps of 0.8; the usual 1.5 would
// nearly close them.
const Sign kWave = drawn({strokePath({{1, 5}, {1, 7}}), strokePath({{3, 3}, {3, 9}}), strokePath({{5, 1}, {5, 11}}),
                          strokePath({{7, 4}, {7, 8}}), strokePath({{9, 2}, {9, 10}}), strokePath({{11, 5}, {11, 7}})},
                         1.2);
const Sign kNote = both(filled(Path::oval({1.5, 1, 5, 4})), drawn({strokePath({{6, 3}, {6, 11}, {10, 9}})}));
const Sign kModule = both(drawn({Path::roundRect({1, 1.5, 10, 9}, 1.5)}, 1.2), filled(Path::oval({4, 4, 4, 4})));
// Three bars 2.5 high at steps of 3.3, which leaves gaps of 0.8.
const Sign kStack =
    both(filled(Path::roundRect({1, 8, 10, 2.5}, 1)),
         both(filled(Path::roundRect({1, 4.7, 10, 2.5}, 1)), filled(Path::roundRect({1, 1.4, 10, 2.5}, 1))));
const Sign kFolder =
    both(filled(Path::roundRect({0.5, 1.5, 11, 7.5}, 1)), filled(Path::roundRect({0.5, 7, 5, 3.5}, 1)));
const Sign kPage = both(drawn({polygon({{2.5, 1}, {9.5, 1}, {9.5, 8}, {6.5, 11}, {2.5, 11}})}, 1.2),
                        drawn({strokePath({{4.5, 4}, {7.5, 4}}), strokePath({{4.5, 6.5}, {7.5, 6.5}})}, 1));
const Sign kFilm = both(drawn({Path::rect({1, 2, 10, 8})}, 1.2), filled(polygon({{4.5, 4}, {4.5, 8}, {8.5, 6}})));
const Sign kMail = drawn({Path::rect({0.8, 2, 10.4, 8}), strokePath({{1, 9.5}, {6, 5}, {11, 9.5}})}, 1.2);
const Sign kSearch = both(drawn({Path::oval({1, 4, 7, 7})}), drawn({strokePath({{7.5, 4.5}, {11, 1}})}, 2));
// The arrow points down at the bar, for taking something in; kGive has the same bar with the arrow
// pointing up and away from it.
const Sign kTake = both(drawn({strokePath({{6, 11}, {6, 6}})}, 2),
                        both(filled(polygon({{2.5, 7}, {9.5, 7}, {6, 3}})), filled(Path::rect({1, 0.5, 10, 1.5}))));
const Sign kGive = both(drawn({strokePath({{6, 4}, {6, 8}})}, 2),
                        both(filled(polygon({{2.5, 7}, {9.5, 7}, {6, 11}})), filled(Path::rect({1, 0.5, 10, 1.5}))));
const Sign kOpen = drawn({strokePath({{4, 2}, {8, 6}, {4, 10}})}, 2),
           kShut = drawn({strokePath({{8, 2}, {4, 6}, {8, 10}})}, 2);
// The two angles point away from each other here, and towards each other in kCollapse.
const Sign kExpand = drawn({strokePath({{2, 7}, {6, 11}, {10, 7}}), strokePath({{2, 5}, {6, 1}, {10, 5}})});
const Sign kCollapse = drawn({strokePath({{2, 11}, {6, 7}, {10, 11}}), strokePath({{2, 1}, {6, 5}, {10, 1}})});
const Sign kNone = drawn({Path::oval({1.5, 1.5, 9, 9}), strokePath({{3, 3}, {9, 9}})});
// The half disc has the ring's own centre and radius, 4.5, so their edges meet. The arc from -90
// to 90 runs round the right side and close() adds the upright diameter. The function is called on
// the spot because a path with an arc takes several statements.
const Sign kInvert = both(drawn({Path::oval({1.5, 1.5, 9, 9})}), filled([] {
                            Path half;
                            half.arc({6, 6}, 4.5, -90, 90);
                            half.close();
                            return half;
                          }()));

void drawSign(Canvas& canvas, Size size, const Sign& sign, Color color) {
  // Centres the square of 12 without scaling it, rounded down to whole pixels: 20 by 14 gives an
  // offset of 4 and 1. The shift is not undone, so the sign has to be the last thing a picture
  // draws.
  canvas.translate({std::floor((size.w - 12) / 2), std::floor((size.h - 12) / 2)});
  sign(canvas, color);
}

void addSign(std::string_view name, Size size, Sign sign, Color color) {
  pictures[name] = {size, [=](Canvas& canvas, Size size) { drawSign(canvas, size, sign, color); }};
}

// A small button with its sign, as lit, unlit and disabled.
void addKey(std::string_view on, std::string_view off, std::string_view disabled, Sign sign, Color color) {
  // An empty name means that the key has no such state. The inner function copies the sign and the
  // colours, because it runs after addKey() has returned.
  const auto add = [&](std::string_view name, Color face, Color mark) {
    if (name.empty()) return;
    pictures[name] = {{30, 18}, [=](Canvas& canvas, Size size) {
                        // The face must come first: raised() lays only translucent shading over
                        // it.
                        canvas.fill(Path::roundRect({0, 0, size.w, size.h}, 3), face);
                        raised(3)(canvas, size);
                        drawSign(canvas, size, sign, mark);
                      }};
  };
  // Lit, the colour fills the face and the sign is dark; unlit, the face is grey and the sign
  // takes the colour, slightly lightened. Disabled uses two close greys and no colour at all.
  add(on, color, kDark);
  add(off, kFaint, color.blended(0.15, white(1)));
  add(disabled, Color::white(0.28), Color::white(0.42));
}

void addSigns() {
  const Size mark{11, 11}, small{12, 12}, normal{16, 16}, icon{20, 14}, big{36, 26};
  // Drawn for a square of 11 and used without drawSign(), whose rounding would shift an 11 wide
  // picture by -1. With neither start nor end it gives a line along the top and one along the
  // bottom.
  const auto bracket = [](bool start, bool end) {
    std::vector<Path> lines;
    if (start) lines.push_back(strokePath({{5, 1.5}, {2, 1.5}, {2, 9.5}, {5, 9.5}}));
    if (end) lines.push_back(strokePath({{6, 1.5}, {9, 1.5}, {9, 9.5}, {6, 9.5}}));
    if (!start && !end) lines = {strokePath({{1.5, 1.5}, {9.5, 1.5}}), strokePath({{1.5, 9.5}, {9.5, 9.5}})};
    return drawn(lines, 1.6);
  };
  const auto loopMark = [&](std::string_view name, bool start, bool end, Color color) {
    // The sign is made at once and stored in the picture, since `bracket` is gone by the time
    // anything is drawn.
    pictures[name] = {mark, [sign = bracket(start, end), color](Canvas& canvas, Size) { sign(canvas, color); }};
  };
  loopMark("LoopStartBlack-11x11", true, false, kDark);
  loopMark("LoopEndBlack-11x11", false, true, kDark);
  loopMark("LoopThruBlack-11x11", false, false, kDark);
  loopMark("LoopStartWhite-11x11", true, false, white(1));
  loopMark("LoopEndWhite-11x11", false, true, white(1));
  loopMark("LoopThruWhite-11x11", false, false, white(1));

  const auto handle = [&](std::string_view name, Points shape) {
    // The shapes keep 1.5 away from the edges, so the outline, which reaches 0.5 beyond the path,
    // isn't cut off.
    pictures[name] = {{12, 14}, [shape](Canvas& canvas, Size) {
                        canvas.fill(polygon(shape), kAmber);
                        canvas.stroke(polygon(shape), black(0.6), 1);
                      }};
  };
  handle("EmbossStartButton", {{1.5, 1.5}, {1.5, 12.5}, {10.5, 7}});
  handle("EmbossEndButton", {{10.5, 1.5}, {10.5, 12.5}, {1.5, 7}});
  handle("EmbossStartEndButton", {{6, 1.5}, {1.5, 7}, {6, 12.5}, {10.5, 7}});

  addSign("WhiteUpArrow", small, kArrowUp, kLight);
  addSign("WhiteDownArrow", small, kArrowDown, kLight);
  addSign("WhiteLeftArrow", small, kArrowLeft, kLight);
  addSign("WhiteRightArrow", small, kArrowRight, kLight);
  addSign("RedUpArrow", small, kArrowUp, kRed);
  addSign("GreenUpArrow", small, kArrowUp, kGreen);
  addSign("BlueUpArrow", small, kArrowUp, kBlue);
  addSign("SampleLinkOn", normal, kLink, kAmber);
  addSign("SampleLinkOff", normal, kLink, kDim);
  addSign("InvertSymbol", normal, kInvert, kLight);
  addSign("NullSymbol", normal, kNone, kLight);
  addSign("CollapseAll", normal, kCollapse, kLight);
  addSign("ExpandAll", normal, kExpand, kLight);
  addSign("MailIcon", normal, kMail, kLight);
  addSign("ZoneOpen", normal, kOpen, kLight);
  addSign("ZoneClose", normal, kShut, kLight);
  addSign("ShowInFinder", normal, kSearch, kLight);
  addSign("Navigator-Doc", normal, kPage, kLight);
  addSign("Navigator-Video", normal, kFilm, kLight);
  addSign("Playlist-ExitLoopLt", {24, 18}, kRedo, white(1));
  addSign("Playlist-ExitLoopDk", {24, 18}, kRedo, kDark);

  // The dot's radius is 2.5 and the ring begins at 3.5, so a gap of 1 stays between them.
  addSign("AudioRecOn", normal, both(kRing, filled(Path::oval({3.5, 3.5, 5, 5}))), kRed);
  addSign("AudioRecOff", normal, kRing, kDim);
  addSign("MidiRecOn-2", normal, kNote, kRed);
  addSign("MidiRecOff", normal, kNote, kDim);
  addSign("TransRec", normal, kDot, kRed);
  addSign("TransRta", normal, kStack, kRed);
  addSign("RtaPlay", normal, kPlay, kGreen);
  addSign("RtaPause", normal, kPause, kAmber);
  addSign("RtaRec", normal, kDot, kRed);

  // These four have a single state, so only the lit picture is made.
  addKey("LoopFwd", "", "", kLoop, kSteel);
  addKey("LoopBwd", "", "", kLoopBack, kSteel);
  addKey("LoopPlay", "", "", kLoop, kAmber);
  addKey("OneShotPlay", "", "", kPlay, kAmber);
  addKey("ZonePlayOn", "ZonePlayOff", "", kPlay, kGreen);
  addKey("RecOn", "RecOff", "RecDisabled", kDot, kRed);
  addKey("OverdubOn", "OverdubOff", "OverdubDisabled", kPlus, kRed);
  addKey("MultiplyOn", "MultiplyOff", "MultiplyDisabled", kTimes, kAmber);
  addKey("ReplaceOn", "ReplaceOff", "ReplaceDisabled", kSwap, kAmber);
  addKey("UndoOn", "UndoOff", "UndoDisabled", kUndo, kBlue);
  addKey("RedoOn", "RedoOff", "RedoDisabled", kRedo, kBlue);
  addKey("ClearOn", "ClearOff", "ClearDisabled", kBin, kSteel);

  // What a sampler is set up for: a sign on a plate.
  const auto mode = [&](std::string_view name, Color color, std::function<void(Canvas&, Color)> draw) {
    // `draw` works in the plate's own coordinates, 44 by 36 with the centre at {22, 18}; nothing
    // is centred for it.
    pictures[name] = {{44, 36}, [=](Canvas& canvas, Size size) {
                        canvas.fill(Path::roundRect({0, 0, size.w, size.h}, 5), color.withAlpha(0.16));
                        line(canvas, {0, 0, size.w, size.h}, 5, color.withAlpha(0.6));
                        draw(canvas, color);
                      }};
  };
  // Each height reaches both up and down from the middle line at 18, so a bar is twice as tall as
  // its number. Eight bars fill 7 to 37 and leave 7 free on each side.
  const auto bars = [](Canvas& canvas, Color color, std::vector<double> heights) {
    for (size_t i = 0; i < heights.size(); ++i)
      canvas.fill(Rect{7 + 4.0 * i, 18 - heights[i], 2, 2 * heights[i]}, color);
  };
  mode("SamplerMode", kGreen, [=](Canvas& canvas, Color color) { bars(canvas, color, {12, 10, 8, 6, 5, 3, 2, 1}); });
  mode("SlicerMode", kBlue, [=](Canvas& canvas, Color color) {
    // The zeros leave the places at 7 + 4 * 2 = 15 and 7 + 4 * 5 = 27 empty, and the light cutting
    // lines stand exactly there. Move the two together.
    bars(canvas, color, {8, 4, 0, 8, 4, 0, 8, 4});
    for (const double x : {15, 27}) canvas.fill(Rect{x, 4, 1, 28}, kLight);
  });
  mode("LooperMode", kRed, [](Canvas& canvas, Color color) {
    Path lap;
    // Counterclockwise from 130 to 450 degrees is a sweep of 320. It ends at the top, at {22, 28},
    // where the arrowhead points left, the way the lap is heading.
    lap.arc({22, 18}, 10, 130, 450);
    canvas.stroke(lap, color, 2.5, true);
    canvas.fill(polygon({{23, 23.5}, {23, 32.5}, {17, 28}}), color);
  });
  mode("CustomMode", kAmber, [](Canvas& canvas, Color color) {
    // Each point gives the left side of a slot and the bottom of its handle. The handle is 6 wide
    // over a slot of 2, so starting 2 further left centres it.
    for (const Point knob : {Point{12, 22}, {21, 11}, {30, 18}}) {
      canvas.fill(Rect{knob.x, 6, 2, 24}, color.withAlpha(0.55));
      canvas.fill(Rect{knob.x - 2, knob.y, 6, 4}, color);
    }
  });

  // One sign serves two pictures: a large one for the tab and a small one for the row. Only the
  // margin grows, since the sign itself stays 12 wide.
  struct Kind {
    std::string_view tab, row;
    Sign sign;
  };
  for (const Kind& kind : {Kind{"Browser-Modules", "ModulesIcon", kModule},
                           {"Browser-Stacks", "StacksIcon", kStack},
                           {"Browser-Audio", "AudioIcon", kWave},
                           {"Browser-Midi", "MidiIcon", kNote},
                           {"Browser-Files", "FilesIcon", kPage},
                           {"", "FolderIcon", kFolder}}) {
    // Folders have no tab, so they get only the row picture, and that in steel to stand out from
    // the others.
    if (!kind.tab.empty()) addSign(kind.tab, big, kind.sign, kLight);
    addSign(kind.row, icon, kind.sign, kind.tab.empty() ? kSteel : kLight);
  }

  const auto well = [&](std::string_view name, Sign sign, Color color, double strength) {
    pictures[name] = {{30, 18}, [=](Canvas& canvas, Size size) {
                        // Starts at 1, like the border of sunken(), so the light row at the bottom
                        // stays free of the fill.
                        canvas.fill(Path::roundRect({0, 1, size.w, size.h - 1}, 3), color.withAlpha(strength));
                        sunken(3, black(0.5))(canvas, size);
                        // Strong fills get a dark sign and weak ones a light sign, to keep it
                        // readable: 0.85 gives dark, 0.5 light.
                        drawSign(canvas, size, sign, strength > 0.6 ? kDark : kLight);
                      }};
  };
  well("MidiClipWellEmpty", kNote, black(1), 0.2);
  well("MidiClipWellWritable", kTake, kSteel, 0.5);
  well("MidiClipWellFresh", kNote, kGreen, 0.85);
  well("MidiClipWellStale", kNote, kAmber, 0.85);
  well("MidiClipWellDropActive", kTake, kAmber, 0.95);
  well("MidiClipDragOut", kNote, kGreen, 1);
  well("ModulePresetDragOut", kGive, kSteel, 0.5);
  well("ModulePresetDragActive", kGive, kAmber, 0.95);
  well("ModulePresetDragFresh", kGive, kGreen, 0.85);
}

}  // namespace

int main(int count, char** arguments) {
  ui::App::start(count, arguments);
  if (count != 2) {
    std::fputs("usage: draw_images FOLDER\n", stderr);
    return 2;
  }
  addFaces();
  // The key is the entry from kViewImages and not the joined string, which is a temporary that
  // would leave the map with a dangling name. A width that the list doesn't name is skipped.
  for (int width : {22, 25, 30, 35, 40, 46})
    for (std::string_view name : kViewImages)
      if (name == "EmbossKnob" + std::to_string(width)) addKnob(name, width);
  addSigns();
  const char* scale = std::getenv("QT_SCALE_FACTOR");
  // Only the exact text "2" changes the ending; any other value, even "2.0", gives plain names.
  const std::string ending = scale && std::string_view(scale) == "2" ? "@2x.png" : ".png";
  pictures["GeneralButton-250"] = {{250, 20}, raised(3)};
  // Runs before anything is written, so a missing picture stops the tool with the folder
  // untouched. The check goes one way: a picture that the list doesn't name is still written.
  for (std::string_view name : kViewImages) {
    if (pictures.contains(name)) continue;
    std::fprintf(stderr, "nothing draws %s\n", std::string(name).c_str());
    return 1;
  }
  for (const auto& [name, picture] : pictures) {
    const std::string path = std::string(arguments[1]) + "/" + std::string(name) + ending;
    const auto draw = [&](Canvas& canvas) { picture.draw(canvas, picture.size); };
    // The first failure ends the run with 1, and files written before it stay in the folder.
    if (ui::Image::draw(picture.size, draw)->save(path)) continue;
    std::fprintf(stderr, "can't write %s\n", path.c_str());
    return 1;
  }
}
