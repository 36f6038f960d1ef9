/*
 * Shows one line of text, or an icon in its place, and passes clicks and drags to the delegate.
 * Numbers are turned into text and take the same path as strings through setLabel, which asks for
 * a redraw when the text differs. Font and position are worked out at each draw from the stored
 * settings, so the setters just store and request a redraw.
 */
#include "views/kv_label.h"

#include <cstdio>

#include "views/file_values.h"
#include "views/fitted_text.h"
#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;

KVLabel::KVLabel(Rect frame) : KVView(frame) {
  clearDrawingFlag(DrawBackground | 2);
  _borderStyle = style::NoBorder;
  _fontAttrs = namedFont("KVMedFont");
}

void KVLabel::setIntValue(int value) { setLabel(std::to_string(value)); }

// Two decimals are kept, so 1.5 shows as "1.50". The largest float needs 39 digits before the
// point, which still fits the buffer.
void KVLabel::setFloatValue(float value) {
  char text[64];
  std::snprintf(text, sizeof text, "%3.2f", value);
  setLabel(text);
}

void KVLabel::setLabel(std::string text, bool notifyDelegate) {
  if (text != _label) {
    _label = std::move(text);
    setNeedsDisplay();
  }
  // The delegate is told even if the text was the same.
  if (notifyDelegate) _delegate->labelHasNewName(*this);
}

void KVLabel::setJustification(int justification) {
  _justification = justification;
  setNeedsDisplay();
}

void KVLabel::setFontAttrKey(std::string key) {
  _fontAttrKey = std::move(key);
  setNeedsDisplay();
}

void KVLabel::setSelected(bool selected) {
  _selected = selected;
  setNeedsDisplay();
}

void KVLabel::setupStyles() {
  readStyles({style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor, style::BorderStyle,
              style::TopRightCorner, style::TopLeftCorner, style::BottomRightCorner, style::BottomLeftCorner,
              style::BgStyle, style::CornerRadius});
}

std::vector<int> KVLabel::colorStyleKeys() const { return {style::BgColor, style::BorderColor, style::TextColor}; }

void KVLabel::drawRect(Canvas& canvas, Rect dirty) {
  const ui::Size size = bounds().size();
  drawBackground(canvas, dirty, _bgColor);
  drawBorder(canvas, bounds());
  if (_selected) canvas.frame(bounds(), ui::Color::white(1));
  // An icon replaces the text, but background, border and selection frame are already drawn by
  // now.
  if (_iconType != Icon::None) return drawIcon(canvas, _iconType, {0, 0}, _detail1Color);
  if (_label.empty()) return;

  const ui::FontAttrs& attrs = _fontAttrKey.empty() ? _fontAttrs : namedFont(_fontAttrKey);
  const double margin = size.h < 15 ? 1 : 2;
  // The position below must use the width of the fitted text, not of _label. In a view 60 wide, a
  // fitted width of 20 starts at 20 when centred and at 38 when right-aligned.
  const auto [text, font, width] = fitText(_label, attrs, size.w - 2);
  ui::Point at{margin, _viewStyle == Skinned ? 3 : drawBorder() ? 1 : margin};
  if (_justification == Centred) at.x = (size.w - width) / 2;
  if (_justification == Right) at.x = size.w - 2 - width;
  _drawShadow ? drawShadowString(canvas, text, at, font) : drawString(canvas, text, at, font);
}

void KVLabel::mouseDown(const Event& event) {
  debug("KVLabel, mouseDown, self: %p delegate: %p", static_cast<void*>(this), static_cast<void*>(delegate()));
  if (inEditMode()) return resizeViewMouseDown(event);
  // The second click of a double-click can both ask for the editor and send the report below.
  if (_editable && event.clicks > 1) _delegate->editViewItem(*this);
  if (_notifyOnMouseDown) _delegate->viewChangedIntValue(_tag, 0);
}

void KVLabel::mouseDragged(const Event& event) {
  if (inEditMode()) return resizeViewMouseDragged(event);
  if (!_allowDragging) return;
  debug("KVLabel, start drag");
  ui::Pasteboard data;
  data.data.emplace_back(_pboardDataType, _delegate->getPasteboardDataForViewWithTag(_tag));
  // Without an image from the delegate, the label draws itself into one through drawRect.
  const auto image = _useDelegateImageForDrag
                         ? _delegate->dragImageForViewWithTag(_tag)
                         : ui::Image::draw(bounds().size(), [this](Canvas& canvas) { drawRect(canvas, bounds()); });
  const ui::Point at = _letDelegateSetDragPoint ? _delegate->dragPointForView(*this) : ui::Point{};
  beginDrag(std::move(data), image, at, ui::DragOp::Copy);
}

bool KVLabel::setFileValue(std::string_view key, std::string_view value) {
  if (key == "align") {
    setJustification(ui::choiceIn(value, {"left", "centre", "right"}));
  } else if (key == "font") {
    fontIn(value);
    // The name is stored rather than the font; drawRect looks it up.
    setFontAttrKey(std::string(value));
  } else {
    return KVView::setFileValue(key, value);
  }
  return true;
}
