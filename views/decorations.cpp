/*
 * Draws the views that dress a panel, in colours taken from the palette, from styles or fixed
 * here. The drawing methods work from bounds() and hold no state of their own; the setters store a
 * value and ask for a redraw. The neon block builds on the plain one: it paints the block first
 * and its outlines over it.
 */
#include "views/decorations.h"

#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Rect;

void KVDecoration::setupStyles() {
  readStyles({style::MainColor, style::AltColor, style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor,
              style::BorderStyle, style::TopRightCorner, style::TopLeftCorner, style::BottomRightCorner,
              style::BottomLeftCorner, style::BgStyle, style::CornerRadius});
}

std::vector<int> KVDecoration::colorStyleKeys() const {
  return {style::MainColor, style::AltColor, style::BgColor, style::BorderColor};
}

KVBlock::KVBlock(Rect frame) : KVDecoration(frame) {
  _viewStyle = InsetOutline;
  _bgColor = paletteColor("k3ModStdBg");
  _borderStyle = style::NoBorder;
}

void KVBlock::drawRect(Canvas& canvas, Rect dirty) {
  drawBackground(canvas, dirty);
  drawBorder(canvas, bounds());
}

void KVNeonBlock::setDrawNeon(bool draw) {
  _drawNeon = draw;
  setNeedsDisplay();
}

void KVNeonBlock::setEnableNeon(bool enable) {
  _enableNeon = enable;
  setNeedsDisplay();
}

void KVNeonBlock::drawRect(Canvas& canvas, Rect dirty) {
  KVBlock::drawRect(canvas, dirty);
  // Both switches have to be on and a main colour set, otherwise just the plain block shows.
  if (!_drawNeon || !_enableNeon || !_mainColor) return;
  const Corners round = Corners::all(Corner::Rounded);
  // Three strokes make the glow: a full one at inset 1, then two wider ones further in, at 30 and
  // 12 percent.
  for (const auto& [inset, width, alpha] : {std::tuple(1.0, 2.0, 1.0), {2.5, 3.0, 0.3}, {4.0, 3.0, 0.12}})
    canvas.stroke(borderOutline(bounds().inset(inset), round, _radius), _mainColor->withAlpha(alpha), width);
}

void KVNeonBlock::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  // The click leaves _drawNeon as it was; the outline changes through the two setters.
  _delegate->viewChangedIntValue(_tag, 0);
}

KVBevel::KVBevel(Rect frame) : KVDecoration(frame) {
  _mainColor = paletteColor("Gray4Clr");
  _altColor = paletteColor("Gray0Clr");
}

void KVBevel::drawRect(Canvas& canvas, Rect) {
  const Rect area = bounds();
  const bool across = area.w >= area.h;
  // A view as wide as high counts as horizontal. Heights grow upwards, so at 2 points high the
  // main colour takes the bottom row and the alternate the one above it.
  if (_altColor) canvas.fill(across ? Rect{0, 1, area.w, area.h - 1} : Rect{0, 0, 1, area.h}, *_altColor);
  if (_mainColor) canvas.fill(across ? Rect{0, 0, area.w, 1} : Rect{1, 0, area.w - 1, area.h}, *_mainColor);
}

KVGradient::KVGradient(Rect frame) : KVDecoration(frame), _imageIndex(imageNamed("GradientHorizA-5x16")) {}

void KVGradient::setGradientImage(int index) {
  _imageIndex = index;
  setNeedsDisplay();
}

void KVGradient::drawRect(Canvas& canvas, Rect) {
  // An index that yields no picture leaves the view undrawn.
  if (const auto image = KVViewManager::instance().getImage(_imageIndex)) canvas.image(*image, bounds());
}

KVOverlay::KVOverlay(Rect frame) : KVDecoration(frame) { _borderStyle = style::NoBorder; }

void KVOverlay::drawRect(Canvas& canvas, Rect) {
  const ui::Color orange{1, 0.5f, 0};
  // Above 40 points the label gets the big font and is lifted by 5; at 40 or less it is small and
  // sits on the lower edge.
  const bool tall = bounds().h > 40;
  canvas.fill(bounds(), ui::Color::white(0, 0.5));
  canvas.frame(bounds(), orange);
  canvas.frame(bounds().inset(1), orange);
  drawString(canvas, _label, {5, tall ? 5.0 : 0.0}, namedFont(tall ? "KVDragRectBigFont" : "KVDragRectSmallFont"));
}

void KVWiper::drawRect(Canvas& canvas, Rect) { canvas.frame(bounds(), ui::Color::white(1)); }
