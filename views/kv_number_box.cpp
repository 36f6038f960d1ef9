/*
 * Edits a number, or a note shown by its name, by dragging or typing. Dragging changes _floatValue
 * at once and reports each change. Typing collects a pending entry in _typed, which is shown black
 * on white and becomes the value only when it is committed: by Return or Enter, by a key the box
 * doesn't use, or by losing the focus. Escape drops it. activeValue() is what the user sees,
 * _floatValue what was last settled.
 */
#include "views/kv_number_box.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "model/runtime/notes.h"
#include "platform/ui/window.h"
#include "views/file_values.h"
#include "views/fitted_text.h"
#include "views/kv_view_manager.h"
#include "views/numbers.h"

using ui::Canvas;
using ui::Event;
using ui::Rect;

KVNumberBox::KVNumberBox(Rect frame) : KVView(frame) {
  _bgColor = paletteColor("k3ModStdBg");
  _fontAttrs = namedFont("KVMedFont");
}

// Value

int KVNumberBox::intValue() const { return toInt(_floatValue); }

// Neither limits the value nor reports it, and a pending entry stays as it is.
void KVNumberBox::setFloatValue(float value) {
  _floatValue = value;
  setNeedsDisplay();
}

float KVNumberBox::activeValue() const {
  if (const auto* number = std::get_if<TypedNumber>(&_typed)) return float(number->value());
  if (const auto* note = std::get_if<TypedNote>(&_typed)) return float(note->noteNum());
  return _floatValue;
}

void KVNumberBox::setActiveValue(float value) {
  // While an entry is pending, the new value replaces that entry, with as many decimals, and
  // nothing is reported yet. Otherwise it takes effect and is reported at once. Limits are left to
  // the caller.
  if (hasPendingValue()) {
    const auto* number = std::get_if<TypedNumber>(&_typed);
    _typed = TypedNumber::of(value, number ? number->decimals() : 0);
    return setNeedsDisplay();
  }
  _prevValue = _floatValue;
  setFloatValue(value);
  report();
}

void KVNumberBox::makeNextValueActive() {
  if (!hasPendingValue()) return;
  setNextValue();
  report();
}

void KVNumberBox::setNextValue() {
  // Typed values are limited only here: 200 with a maximum of 127 becomes 127. The entry has to be
  // cleared afterwards, since activeValue() reads it.
  _prevValue = std::exchange(_floatValue, limitFloatValue(activeValue(), _minValue, _maxValue));
  abortNextValue();
}

void KVNumberBox::abortNextValue() {
  _typed = {};
  setNeedsDisplay();
}

void KVNumberBox::report() {
  // The binding decides which call the delegate gets, which may differ from the mode that the box
  // edits in.
  if (bindingMode() == Whole)
    _delegate->viewChangedIntValue(_tag, intValue());
  else
    _delegate->viewChangedFloatValue(_tag, _floatValue);
}

// Settings

void KVNumberBox::setMode(NumberMode mode) {
  // Has to come before setPrecision below, which sets the increment only in Decimal mode.
  _mode = mode;
  if (mode == Whole) {
    _floatValue = std::trunc(_floatValue);
    _valueIncrement = 1;
  } else {
    setPrecision(_precision);
  }
}

void KVNumberBox::setPrecision(int decimals) {
  constexpr float kIncrements[] = {1, 0.1f, 0.01f, 0.001f, 0.0001f};
  _precision = decimals;
  // Two decimals give steps of 0.01, and so does a number outside of 0 to 4. In Whole mode the
  // precision is only stored until setMode needs it, so the two can be set in either order.
  if (_mode == Decimal) _valueIncrement = kIncrements[decimals >= 0 && decimals <= 4 ? decimals : 2];
}

void KVNumberBox::setDisplayMode(DisplayMode mode) {
  _displayMode = mode;
  setNeedsDisplay();
}

// Look

void KVNumberBox::setupStyles() {
  readStyles({style::MainColor, style::BgColor, style::BorderColor, style::TextColor});
}

std::vector<int> KVNumberBox::colorStyleKeys() const {
  return {style::MainColor, style::BgColor, style::BorderColor, style::TextColor};
}

std::string KVNumberBox::valueText() const {
  const float value = activeValue();
  if (_displayMode != Number) return quarlo_model::K2NoteNameFromNum(toInt(value));
  if (_mode == Whole || _precision == 0) return std::to_string(toInt(value));
  const auto* typed = std::get_if<TypedNumber>(&_typed);
  // Formatting the value would not show a minus that was typed ahead of its digits, so this case
  // has its own text.
  if (value == 0 && typed && typed->negative()) return "-0.0";
  char text[64];
  std::snprintf(text, sizeof text, "%.*f", _precision >= 1 && _precision <= 4 ? _precision : 2, value);
  return text;
}

// Without a border nothing but the frame of the keyboard's holder lies on the edge.
bool KVNumberBox::isOpaque() const { return _bgColor && _bgColor->a == 1 && (_viewStyle == Skinned || drawBorder()); }

void KVNumberBox::drawRect(Canvas& canvas, Rect) {
  const Rect area = bounds();
  const ui::Color white = ui::Color::white(1);
  const bool pending = hasPendingValue();
  if (_viewStyle == Skinned) {
    if (_bgColor) canvas.fill(area, *_bgColor);
    if (pending) canvas.fill(area.inset(3, 2), white);
    _isResponder ? drawInsetFieldBorderLit(canvas, area) : drawInsetFieldBorder(canvas, area);
  } else {
    if (_bgColor) canvas.fill(area.inset(1), pending ? white : *_bgColor);
    drawBorder(canvas, area);
    if (_isResponder) canvas.frame(area, responderColor());
  }
  // Aligned to the right with 5 free behind the text and at least 2 before it: in a box 50 wide, a
  // text of 20 starts at 25.
  const auto [text, font, width] = fitText(valueText(), _fontAttrs, area.w - 7, false);
  const ui::Point at{area.w - 5 - width, double(_valueYOffset)};
  if (!pending) return drawString(canvas, text, at, font);
  ui::FontAttrs black = font;
  black.color = ui::Color::white(0);
  canvas.text(text, at, black);
}

// Mouse

float KVNumberBox::dragStep(const Event& event) const {
  // Whole numbers and ranges of up to 10 move by the plain increment. Wider decimal ranges move by
  // 1, with Shift by 0.1 and with Shift and Option by 0.01; a precision of 4 makes both ten times
  // finer, and a precision of 1 stops at 0.1.
  if (_mode != Decimal || _maxValue - _minValue <= 10) return _valueIncrement;
  if (!event.has(ui::Shift) || _precision == 0) return 1;
  const bool fine = event.has(ui::Option);
  if (_precision == 4) return fine ? 0.001f : 0.01f;
  return fine && _precision > 1 ? 0.01f : 0.1f;
}

void KVNumberBox::trackMouse(const Event& event) {
  // Measured from where the button went down and applied to _prevValue, not to the last value, so
  // steps don't add up and dragging back restores the start.
  const ui::Point by = convert(event) - _mouseDownAt;
  const int dx = toInt(by.x), dy = toInt(by.y);
  // In Whole mode 10 pixels are 2 steps. For notes, 25 up and 31 to the right give 2 semitones and
  // 2 octaves, 26 in all, as the division by 15 comes before the times 12.
  const int pixels = _mode == Whole ? 4 : 1;                                    // a step
  const int steps = _displayMode != Number            ? dy / 10 + dx / 15 * 12  // semitones, octaves
                    : std::abs(by.y) > std::abs(by.x) ? dy / pixels
                                                      : dx / pixels;
  // A value from elsewhere may lie outside of the bounds: a click leaves it there.
  const float value = steps ? limitFloatValue(_prevValue + steps * dragStep(event), _minValue, _maxValue) : _prevValue;
  // Most movements within a step change nothing and must not be reported again.
  if (std::exchange(_floatValue, value) == value) return;
  setNeedsDisplay();
  report();
}

void KVNumberBox::mouseDown(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (_readonly) return;
  if (event.clicks >= 2 && _allowNoteNameMode) return setDisplayMode(_displayMode == Number ? NoteName : Number);
  _dragging = true;
  _mouseDownAt = convert(event);
  if (window()) window()->makeFirstResponder(this);
  // Taken after the focus has moved: another number box that loses it commits and reports its
  // entry first, which may still change this value.
  _prevValue = _floatValue;
}

void KVNumberBox::mouseDragged(const Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDragged(event);
  if (_dragging && !_readonly) trackMouse(event);
}

void KVNumberBox::mouseUp(const Event& event) {
  const bool dragged = std::exchange(_dragging, false);  // it ends whatever keys are down by now
  if (dragged && !isContextualMenuEvent(event) && !_readonly) trackMouse(event);
}

// Keyboard

bool KVNumberBox::resignFirstResponder() {
  // Leaving the box keeps what was typed instead of dropping it.
  makeNextValueActive();
  return KVView::resignFirstResponder();
}

void KVNumberBox::keyDown(const Event& event) {
  const bool control = event.has(ui::Control);
  // An event may bring several keys. Each is handled by itself and passed on in an event of its
  // own, so that those used here don't reach KVView as well.
  for (const char32_t key : event.keys) {
    Event one = event;
    one.keys = std::u32string(1, key);
    const bool commits = key == ui::Return || key == ui::Enter, number = _displayMode == Number;
    if (control && number && key >= '0' && key <= '9') return KVView::keyDown(one);  // a shortcut, with all of its keys
    // Return with Control neither commits nor drops the entry; it is simply passed on below.
    // Escape drops it with or without Control.
    if ((commits && !control) || key == ui::Escape) {
      commits ? makeNextValueActive() : abortNextValue();
      if (_passUpReturnAndEscape) KVView::keyDown(one);
    } else if (commits) {
      KVView::keyDown(one);
    } else if (number ? !numberKey(key) : !noteKey(key)) {
      makeNextValueActive();  // before what the key does: a song starts as it is shown
      KVView::keyDown(one);
    }
  }
  setNeedsDisplay();
}

// Answers whether the key was used; on false keyDown commits the entry and passes the key on.
bool KVNumberBox::numberKey(char32_t key) {
  // The first key that needs an entry starts an empty one in place of the shown value.
  const auto typed = [this]() -> TypedNumber& {
    if (!std::holds_alternative<TypedNumber>(_typed)) _typed = TypedNumber();
    return std::get<TypedNumber>(_typed);
  };
  // A point in Whole mode and a plus without an entry do nothing, yet count as used, so they don't
  // commit. The brackets go by 1 whatever the increment. Backspace without an entry starts an
  // empty one, while Delete goes back to the settled value.
  if (key >= '0' && key <= '9')
    typed().addDigit(key - '0', _mode == Whole ? 0 : _precision);
  else if (key == '.' || key == ',')
    _mode == Decimal ? typed().addPoint() : void();
  else if (key == '-')
    typed().setNegative(!typed().negative());
  else if (key == '+')
    hasPendingValue() ? typed().setNegative(false) : void();
  else if (key == '[')
    setActiveValue(std::max(activeValue() - 1, _minValue));
  else if (key == ']')
    setActiveValue(std::min(activeValue() + 1, _maxValue));
  else if (key == ui::Backspace)
    hasPendingValue() ? typed().removeLast() : void(_typed = TypedNumber());
  else if (key == ui::Delete)
    abortNextValue();
  else
    return false;
  return true;
}

bool KVNumberBox::noteKey(char32_t key) {
  if (key == ui::Backspace || key == ui::Delete) return true;
  auto* pending = std::get_if<TypedNote>(&_typed);
  // Works on a copy, which starts from the settled note if none is pending. A key that type()
  // refuses thus leaves the entry untouched, and keyDown can still commit it.
  TypedNote note = pending ? *pending : TypedNote(toInt(_floatValue));
  if (!note.type(key)) return false;
  _typed = note;
  return true;
}

bool KVNumberBox::setFileValue(std::string_view key, std::string_view value) {
  if (key == "mode")
    setMode(ui::choiceIn(value, {"whole", "decimal"}) == 0 ? Whole : Decimal);
  else if (key == "precision")
    setPrecision(ui::wholeIn(value, 0, 4));
  else if (key == "min")
    setMinValue(float(ui::numberIn(value)));
  else if (key == "max")
    setMaxValue(float(ui::numberIn(value)));
  else
    return KVView::setFileValue(key, value);
  return true;
}
