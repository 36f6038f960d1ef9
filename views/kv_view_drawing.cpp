/*
 * Paints the parts that make up a view's look: background, border, picture skins and text.
 * Colours, corners and styles come from the view's own fields, pictures from KVViewManager by
 * index. A gradient background and a rounded border both clip the canvas to the outline from
 * borderPath, and that clip holds for later drawing, so the order of calls matters. The skins take
 * only the size of the area they are given and draw from the origin, with y growing upwards.
 */
#include <cmath>

#include "views/image_series.h"
#include "views/kv_view.h"
#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::FontAttrs;
using ui::Point;
using ui::Rect;

// Background and border

const ui::Path& KVView::borderPath() {
  // The outline is built at the first request and then kept. Nothing here notices a change of
  // bounds, corners, radius or view style, so code that changes one of them must also clear
  // _borderPath.
  if (!_borderPath)
    _borderPath = borderOutline(_viewStyle == InsetOutline ? bounds().inset(1) : bounds(), _corners, _radius);
  return *_borderPath;
}

void KVView::drawBackground(Canvas& canvas, Rect area) { drawBackground(canvas, area, _bgColor, _bg2Color); }

void KVView::drawBackground(Canvas& canvas, Rect area, Color color) { drawBackground(canvas, area, color, color); }

void KVView::drawBackground(Canvas& canvas, Rect area, Color from, Color to) {
  // Without a first colour nothing is painted, even if the second one is set.
  if (!drawBackground() || _bgStyle == style::NoBackground || !from) return;
  if (backgroundGradient()) {
    canvas.clip(borderPath());  // stays for all that the view draws from here on
    // A missing second colour falls back to the first, which makes the gradient a single flat
    // colour.
    const ui::Color other = to.value_or(*from);
    const bool up = _bgStyle == style::GradientUp;
    // The gradient spans the bounds and not the area to redraw, so that a partial redraw gets the
    // same shades as a full one.
    canvas.gradient(bounds(), up ? *from : other, up ? other : *from);
  } else if (_corners.square()) {
    // Only square corners allow filling just the area asked for; rounded ones need the whole
    // outline.
    canvas.fill(area, *from);
  } else {
    canvas.fill(borderPath(), *from);
  }
}

void KVView::drawEmbossBackground(Canvas& canvas, Rect area, Color color) {
  // Leaves 2 free at the left, right and bottom and 1 at the top: an area of 50 by 18 is filled
  // with 46 by 15.
  if (color) canvas.fill(Rect{area.x + 2, area.y + 2, area.w - 4, area.h - 3}, *color);
}

void KVView::drawBorder(Canvas& canvas, Rect) {
  // The grey replaces the border colour of a disabled view, so such a view gets a border even if
  // it has no colour of its own. Only NoBorder prevents that.
  const Color color = _enabled ? _borderColor : paletteColor("Gray5Clr");
  if (_borderStyle == style::NoBorder || !color) return;
  const Rect area = bounds();
  const auto edge = [&](double left, double low, double width, double height) {
    canvas.frame(Rect{left, low, width, height}, *color);
  };
  if (_corners.square()) {
    // The flags for single edges count only with square corners; a rounded border is drawn all
    // round.
    if (drawingFlag(AllEdges) == AllEdges) return canvas.frame(area, *color);
    if (drawingFlag(TopEdge)) edge(area.x, area.maxY() - 1, area.w, 1);
    if (drawingFlag(LeftEdge)) edge(area.x, area.y, 1, area.h);
    if (drawingFlag(BottomEdge)) edge(area.x, area.y, area.w, 1);
    if (drawingFlag(RightEdge)) edge(area.maxX() - 1, area.y, 1, area.h);
    return;
  }
  canvas.clip(borderPath());  // stays for all that the view draws from here on
  canvas.stroke(borderPath(), *color);
  // The straight edges stop short of a corner that isn't square, by 0.9 of the radius. With a
  // radius of 10 and all corners round, the top edge of a view 100 wide starts at 9 and is 82
  // long.
  const auto cut = [this](Corner corner) { return corner == Corner::Square ? 0.0 : 0.9 * _radius; };
  const double topLeft = cut(_corners.topLeft), topRight = cut(_corners.topRight);
  const double lowLeft = cut(_corners.bottomLeft), lowRight = cut(_corners.bottomRight);
  edge(area.x + topLeft, area.maxY() - 1, area.w - topLeft - topRight, 1);
  edge(area.x, area.y + lowLeft, 1, area.h - lowLeft - topLeft);
  edge(area.x + lowLeft, area.y, area.w - lowLeft - lowRight, 1);
  edge(area.maxX() - 1, area.y + lowRight, 1, area.h - lowRight - topRight);
}

// Skins

namespace {

// A negative index is a legal way to say that there is no picture. It is caught here because
// getImage would print an error for it.
Picture picture(int index) { return index < 0 ? nullptr : KVViewManager::instance().getImage(index); }

// A row of two caps, the centre stretched between them.
void drawCappedRow(Canvas& canvas, Rect area, int left, double opacity) {
  // The left cap, the centre and the right cap must follow each other in the image table, as only
  // the index of the first is passed.
  const Picture caps[] = {picture(left), picture(left + 1), picture(left + 2)};
  // One missing picture suppresses the whole row, so no half-drawn frame appears.
  for (const Picture& cap : caps)
    if (!cap) return;
  const double leftWidth = caps[0]->size().w, rightWidth = caps[2]->size().w;
  const double height = std::min(area.h, caps[0]->size().h);  // a lower view keeps its top edge
  canvas.image(*caps[0], Rect{0, 0, leftWidth, height}, opacity);
  // The centre is left out when the caps fill the width. Two caps of 6 in a view 10 wide overlap,
  // the right one starting at 4 and drawn on top.
  if (area.w > leftWidth + rightWidth)
    canvas.image(*caps[1], Rect{leftWidth, 0, area.w - leftWidth - rightWidth, height}, opacity);
  canvas.image(*caps[2], Rect{area.w - rightWidth, 0, rightWidth, height}, opacity);
}

struct Column {
  static constexpr int kNothing = -1;
  // Names become indexes during compilation, so drawing a column searches for no names. An empty
  // centre name becomes kNothing, for which picture() gives null. Inside the parentheses the names
  // mean the parameters, not the members.
  consteval Column(std::string_view bottom, std::string_view center, std::string_view top)
      : bottom(imageNamed(bottom)), center(center.empty() ? kNothing : imageNamed(center)), top(imageNamed(top)) {}
  int bottom, center, top;
};

// The outer columns are as wide as their lowest pictures.
void drawColumns(Canvas& canvas, Rect area, Column left, Column middle, Column right, double opacity) {
  const auto width = [](int index) {
    const Picture image = picture(index);
    // A side without its lowest picture counts as 0 wide, and the middle column takes over its
    // space.
    return image ? image->size().w : 0;
  };
  const double leftWidth = width(left.bottom), rightWidth = width(right.bottom);
  const Rect column{0, 0, area.w, area.h};
  const auto draw = [&](Column images, double x, double columnWidth) {
    drawImageSeriesVertRect(canvas, column, picture(images.bottom), picture(images.center), picture(images.top), x,
                            columnWidth, opacity);
  };
  draw(left, 0, leftWidth);
  // The middle gets what the sides leave: with sides of 10 in an area 100 wide it starts at 10 and
  // is 80 wide.
  draw(middle, leftWidth, area.w - leftWidth - rightWidth);
  draw(right, area.w - rightWidth, rightWidth);
}

}  // namespace

void KVView::drawEmbossBorder(Canvas& canvas, Rect area) {
  drawCappedRow(canvas, area, imageNamed("EmbossLeft18"), _enabled ? 1 : 0.5);
}

void KVView::drawInsetFieldBorder(Canvas& canvas, Rect area) {
  drawCappedRow(canvas, area, imageNamed("InsetField18-Left"), 1);
}

void KVView::drawInsetFieldBorderLit(Canvas& canvas, Rect area) {
  drawCappedRow(canvas, area, imageNamed("InsetField18Lit-Left"), 1);
}

void KVView::drawTightStripe17Background(Canvas& canvas, Rect area) {
  // Stretched to the width but kept at the picture's own height, so a higher view is covered only
  // in its lower part.
  if (const Picture stripe = picture(imageNamed("TightStripe17")))
    canvas.image(*stripe, Rect{0, 0, area.w, stripe->size().h}, 0.7);
}

void KVView::drawEmbossVertBorder(Canvas& canvas, Rect area) {
  drawColumns(canvas, area, {"EmbossVBtnBottomLeft", "EmbossVBtnCenterLeft", "EmbossVBtnTopLeft"},
              {"EmbossVBtnBottomMiddle", "EmbossVBtnCenterMiddle", "EmbossVBtnTopMiddle"},
              {"EmbossVBtnBottomRight", "EmbossVBtnCenterRight", "EmbossVBtnTopRight"}, 0.8);
}

void KVView::drawInsetBlockBorder(Canvas& canvas, Rect area) {
  drawColumns(canvas, area, {"InsetBlockLeftBottom", "InsetBlockLeftMiddle", "InsetBlockLeftTop"},
              {"InsetBlockCenterBottom", "", "InsetBlockCenterTop"},
              {"InsetBlockRightBottom", "InsetBlockRightMiddle", "InsetBlockRightTop"}, 0.4);
}

void KVView::drawInsetEdgeBorder(Canvas& canvas, Rect area) {
  drawColumns(canvas, area, {"InsetEdgeBottomLeft", "InsetEdgeLeft", "InsetEdgeTopLeft"},
              {"InsetEdgeBottom", "", "InsetEdgeTop"}, {"InsetEdgeBottomRight", "InsetEdgeRight", "InsetEdgeTopRight"},
              0.7);
}

void KVView::drawPillowEmboss10Border(Canvas& canvas, Rect area) {
  constexpr Column kRoundLeft{"EmbossCurve10-BottomLeft", "EmbossCurve10-Left", "EmbossCurve10-TopLeft"};
  constexpr Column kSquareLeft{"PillowEmbossSquare10-BottomLeft", "EmbossCurve10-Left", "PillowEmbossSquare10-TopLeft"};
  constexpr Column kRoundRight{"EmbossCurve10-BottomRight", "EmbossCurve10-Right", "EmbossCurve10-TopRight"};
  constexpr Column kSquareRight{"PillowEmbossSquare10-BottomRight", "EmbossCurve10-Right",
                                "PillowEmbossSquare10-TopRight"};
  // The top corner alone chooses the pictures for its whole side; the bottom corners aren't
  // consulted. The round and square sets share their centre picture and differ only at the ends.
  const Column left = _corners.topLeft == Corner::Rounded ? kRoundLeft : kSquareLeft;
  const Column right = _corners.topRight == Corner::Rounded ? kRoundRight : kSquareRight;
  drawColumns(canvas, area, left, {"EmbossCurve10-Bottom", "", "EmbossCurve10-Top"}, right, 1);
}

void KVView::drawVertBarrelBorder(Canvas& canvas, Rect area) {
  const Picture left = picture(imageNamed("BarrelLeft")), right = picture(imageNamed("BarrelRight"));
  if (!left || !right) return;
  const Rect column{0, 0, area.w, area.h};
  // One picture serves as bottom, centre and top of the side.
  drawImageSeriesVertRect(canvas, column, left, left, left, 0, left->size().w, 0.9);
  drawImageSeriesVertRect(canvas, column, right, right, right, area.w - right->size().w, right->size().w, 1);
}

void KVView::drawHorizBarrelBorder(Canvas& canvas, Rect area) {
  const Picture top = picture(imageNamed("BarrelTop")), bottom = picture(imageNamed("BarrelBottom"));
  if (!top || !bottom) return;
  const Rect row{0, 0, area.w, area.h};
  // The upper strip starts its own height below the top edge, the lower one at 0.
  drawImageSeriesHorizRect(canvas, row, top, top, top, area.h - top->size().h, top->size().h, 0.9);
  drawImageSeriesHorizRect(canvas, row, bottom, bottom, bottom, 0, bottom->size().h, 1);
}

// Texts

void KVView::drawString(Canvas& canvas, std::string_view text, Point at, bool highlighted) {
  drawString(canvas, text, at, _fontAttrs, highlighted);
}

void KVView::drawString(Canvas& canvas, std::string_view text, Point at, const FontAttrs& given, bool highlighted) {
  FontAttrs attrs = given;
  // Highlighting wins over the view's text colour, and that wins over the colour in the given
  // attributes. A disabled view is never drawn highlighted.
  if (highlighted && _highlightedText && _enabled) {
    attrs.color = ui::Color::white(0, 0.4);
    // The translucent black copy lies one lower and must come first, so that the bright text
    // covers it.
    canvas.text(text, {at.x, at.y - 1}, attrs);
    attrs.color = paletteColor("Gray10Clr");
  } else if (_textColor) {
    attrs.color = *_textColor;
  }
  // Scales the alpha instead of replacing it, so a colour that is already translucent gets fainter
  // still: 0.5 becomes 0.225.
  if (!_enabled) attrs.color.a *= 0.45f;
  canvas.text(text, at, attrs);
}

void KVView::drawShadowString(Canvas& canvas, std::string_view text, Point at, const FontAttrs& attrs) {
  FontAttrs shadow = attrs;
  shadow.color = ui::Color::white(0);
  // The shadow goes straight to the canvas, since drawString could replace its black with the
  // view's text colour.
  canvas.text(text, {at.x + 1, at.y - 1}, shadow);
  drawString(canvas, text, at, attrs);
}
