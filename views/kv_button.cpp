#include "views/kv_button.h"

#include <cmath>
#include <utility>

#include "views/file_values.h"
#include "views/fitted_text.h"
#include "views/kv_view_manager.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;

KVButton::KVButton(Rect frame) : KVView(frame) {
  _highlightedText = true;
  _bgColor = paletteColor("k3ModStdBg");
  _fontAttrs = namedFont("KVMedFont");
}

// Value

void KVButton::setIntValue(int value) {
  const int on = value != 0;
  if (on == _intValue) return;
  _intValue = on;
  setNeedsDisplay();
  if (!on) return;
  for (const auto& related : _relatedBtns)
    if (const auto button = related.lock()) button->setIntValue(0);
}

std::string KVButton::stringValueForIntValue(int value) const {
  if (value == 1) return _label.empty() ? "on" : _label;
  if (!_offLabel.empty()) return _offLabel;
  return _label.empty() ? "off" : _label + " off";
}

void KVButton::setEnabled(bool enabled) {
  if (!enabled) setIntValue(0);
  KVView::setEnabled(enabled);
}

void KVButton::addRelatedBtn(const ui::Ref<KVButton>& button) { _relatedBtns.push_back(button); }

void KVButton::setupAsCheckbox() {
  setOnIconType(Icon::Diamond);
  setOffIconType(Icon::Diamond);
  _centerIcon = false;
  setDrawBorder(false);
}

// Look

void KVButton::setupStyles() {
  readStyles({style::MainColor, style::AltColor, style::BgColor, style::Bg2Color, style::BorderColor, style::TextColor,
              style::BorderStyle, style::TopRightCorner, style::TopLeftCorner, style::BottomRightCorner,
              style::BottomLeftCorner, style::BgStyle, style::CornerRadius});
}

std::vector<int> KVButton::colorStyleKeys() const {
  return {style::MainColor, style::BgColor, style::BorderColor, style::TextColor};
}

void KVButton::drawIconOrImage(Canvas& canvas) {
  const int imageId = !_enabled && _disabledImageId ? _disabledImageId
                      : _intValue && _onImageId     ? _onImageId
                                                    : _offImageId;
  if (imageId)
    if (const auto image = KVViewManager::instance().getImage(imageId)) canvas.image(*image, ui::Point{0, 0});

  const Icon own = _intValue ? _onIconType : _offIconType;
  const ui::Size size = bounds().size();
  const bool leftCorner = _corners.topLeft != Corner::Square || _corners.bottomLeft != Corner::Square;
  ui::Point at{leftCorner && size.w > 15 ? 3.0 : 0.0, 0};
  if (_centerIcon && size.w > 15) at.x = size.w / 2 - 7.5;
  if (_centerIcon && size.h > 15) at.y = size.h / 2 - 7.5;
  drawIcon(canvas, own != Icon::None ? own : _iconType, at, _intValue ? _detail1Color : _detail2Color);
}

void KVButton::drawRect(Canvas& canvas, Rect) {
  const Rect area = bounds();
  if (_viewStyle == Skinned) {
    if (_bgColor) canvas.fill(area, *_bgColor);
    if (_intValue) drawEmbossBackground(canvas, area, _mainColor);
    area.h <= 18 ? drawEmbossBorder(canvas, area) : drawEmbossVertBorder(canvas, area);
  } else {
    _intValue ? drawBackground(canvas, area, _mainColor, _altColor) : drawBackground(canvas, area);
    drawBorder(canvas, area);
  }
  drawIconOrImage(canvas);
  if (!_label.empty()) {
    const std::string& text = _intValue || _offLabel.empty() ? _label : _offLabel;
    const FittedText fitted = fitText(text, _fontAttrs, area.w - 4);
    const double y = _viewStyle == Skinned ? 3 : 1;
    const ui::Point at{std::trunc((area.w - fitted.width) / 2), y};
    drawString(canvas, fitted.text, at, fitted.font, _intValue);
  }
  if (inEditMode()) drawResizeControls(canvas);
}

// Mouse

void KVButton::mouseDown(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (inEditMode()) return resizeViewMouseDown(event);
  if (!_enabled) return;
  if (event.has(ui::Option)) return _delegate->setDefaultValueForView(_tag);
  _held = _mode == Momentary;
  setIntValue(_held || !_intValue);
  _delegate->viewChangedIntValue(_tag, _intValue);
}

void KVButton::mouseDragged(const Event& event) {
  if (inEditMode()) resizeViewMouseDragged(event);
}

// A press that went on always ends, whatever keys are down by now.
void KVButton::mouseUp(const Event&) {
  if (!std::exchange(_held, false)) return;
  setIntValue(0);
  _delegate->viewChangedIntValue(_tag, 0);
}

bool KVButton::setFileValue(std::string_view key, std::string_view value) {
  if (key == "momentary")
    setMode(ui::flagIn(value) ? Momentary : Toggle);
  else if (key == "on")
    setOnImageId(imageIn(value));
  else if (key == "off")
    setOffImageId(imageIn(value));
  else
    return KVView::setFileValue(key, value);
  return true;
}
