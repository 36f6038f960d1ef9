/*
 * Shows a piano keyboard and plays it with the mouse. Sounding notes stand in _offsets as key
 * numbers counted from the leftmost key, with kFree in empty slots; drawing lights the keys found
 * there. Incoming values lose _valueOffset on their way into a slot, and played notes get it back
 * in addKeyOffset before report sends them to the delegate. Presses and drags find their key in
 * the rectangles that recalcLayout makes.
 */
#include "views/kv_keyboard.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "views/fonts.h"
#include "views/palette.h"

using ui::Point;
using ui::Rect;

namespace {
// Bit n stands for key n of an octave from C: 1, 3, 6, 8 and 10 are black. Key 13 counts as 1.
constexpr bool isBlack(int key) { return (0b010101001010 >> key % 12) & 1; }
}  // namespace

KVKeyboard::KVKeyboard(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("Gray9Clr");
  _borderColor = paletteColor("Gray1Clr");
  _fontAttrs = namedFont("KTinyLabelFont");
  _offsets.fill(kFree);
}

// Values

int KVKeyboard::getTagAtIndex(int index) const {
  const int tags[] = {_tag, _modeTag, _holdTag, _octaveTag};
  return index >= 0 && index < 4 ? tags[index] : 0;
}

void KVKeyboard::setIntValueForTag(int value, int tag) {
  if (tag == _tag) return setIntValueIndexForTag(value, 0, tag);
  if (tag == _modeTag) _mode = value;
  if (tag == _holdTag) _hold = value;
  if (tag == _octaveTag) _baseOctave = value;
  setNeedsDisplay();
}

void KVKeyboard::setIntValueIndexForTag(int value, int index, int tag) {
  // The two setters pass on just what the other one handles, so they can't call each other without
  // end.
  if (tag != _tag) return setIntValueForTag(value, tag);
  const int slot = _indexType == TagIndex ? 0 : index;
  if (slot < 0 || slot >= kNumSlots) return;
  // With no offset, -1 empties the slot. With an offset of 60, a value of 64 lights key 4.
  _offsets[slot] = value == -1 && _valueOffset == 0 ? kFree : value - _valueOffset;
  setNeedsDisplay();
}

void KVKeyboard::setNumOctaves(int octaves) {
  _numOctaves = std::clamp(octaves, 1, 10);
  setNeedsLayoutRecalc(true);
  setNeedsDisplay();
}

void KVKeyboard::setShowKeyLabels(bool show) {
  _showKeyLabels = show;
  setNeedsDisplay();
}

void KVKeyboard::report(int slot, int value) {
  // With TagIndex the slot means nothing to the delegate, so the index of the tag is sent, or 0 if
  // that is negative.
  _delegate->viewChangedIndexIntValueModFlags(_tag, _indexType == TagIndex ? std::max(_tagIndex, 0) : slot, value, 0);
  setNeedsDisplay();
}

bool KVKeyboard::isSounding(int noteOffset) const { return std::ranges::count(_offsets, noteOffset) > 0; }

void KVKeyboard::addKeyOffset(int noteOffset) {
  // Frees the note first so that it can't take a second slot when played again.
  clearKeyOffset(noteOffset);
  if (_mode != Poly) clearAllOffsets();
  const auto free = std::ranges::find(_offsets, kFree);
  // With all slots taken in Poly, the new note is dropped and nothing is reported.
  if (free == _offsets.end()) return;
  *free = noteOffset;
  report(int(free - _offsets.begin()), noteOffset + _valueOffset);
}

void KVKeyboard::clearKeyOffset(int noteOffset) {
  const auto found = std::ranges::find(_offsets, noteOffset);
  if (found == _offsets.end()) return;
  *found = kFree;
  // The release is sent as a bare -1, without _valueOffset. With TagIndex nothing is sent, so the
  // delegate keeps the last note.
  if (_indexType == SlotIndex) report(int(found - _offsets.begin()), -1);
}

void KVKeyboard::clearAllOffsets() {
  // Goes through clearKeyOffset so that each release is reported where slots are.
  for (int slot = 0; slot < kNumSlots; ++slot)
    if (_offsets[slot] != kFree) clearKeyOffset(_offsets[slot]);
}

// Look

void KVKeyboard::setFrame(Rect frame) {
  KVView::setFrame(frame);
  setNeedsLayoutRecalc(true);
}

void KVKeyboard::recalcLayout() {
  const ui::Size size = bounds().size();
  // The extra white key is the C that closes the top octave: 2 octaves have 15 white keys, 25 in
  // all.
  const int numWhite = 7 * _numOctaves + 1;
  const double width = size.w / numWhite, blackWidth = std::round(0.62 * width), blackFrom = std::round(0.38 * size.h);
  // Neighbours share a rounded edge, so no gaps appear: 100 wide with 15 white keys gives edges 0,
  // 7, 13 and 20.
  const auto edge = [&](int white) { return std::round(white * width); };
  _keys.clear();
  int white = 0;
  for (int key = 0; key <= 12 * _numOctaves; ++key) {
    if (isBlack(key))
      _keys.push_back({std::round(white * width - blackWidth / 2), blackFrom, blackWidth, size.h - blackFrom});
    else
      _keys.push_back({edge(white), 0, edge(white + 1) - edge(white), size.h}), ++white;
  }
  KVView::recalcLayout();
}

void KVKeyboard::drawRect(ui::Canvas& canvas, Rect) {
  if (needsLayout()) recalcLayout();
  const ui::Color lit = _mainColor.value_or(ui::Color{1, 0.5f, 0}), dark = _borderColor.value_or(ui::Color{});
  if (_bgColor) canvas.fill(bounds(), *_bgColor);
  // White keys first, since the black ones overlap them.
  for (const bool black : {false, true}) {
    for (int key = 0; key < int(_keys.size()); ++key) {
      if (isBlack(key) != black) continue;
      const Rect area = _keys[key];
      const bool down = isSounding(key);
      if (black) {
        canvas.fill(area, down ? lit.blended(0.15, ui::Color{}) : dark);
        if (!down) canvas.fill(Rect{area.x + 1, area.y + 2, area.w - 2, 1}, ui::Color::white(1, 0.25));
      } else {
        if (down) canvas.fill(area, lit);
        canvas.fill(Rect{area.x, 0, 1, area.h}, dark);
        // Key 12 with a _baseOctave of 5 is labelled C4; keys under 8 wide have no room for it.
        if (_showKeyLabels && key % 12 == 0 && area.w >= 8)
          canvas.text("C" + std::to_string(key / 12 + _baseOctave - 2), {area.x + 2, 1}, _fontAttrs);
      }
    }
  }
  canvas.frame(bounds(), dark);
}

// Mouse

int KVKeyboard::keyAt(Point at) const {
  if (!bounds().contains(at)) return -1;
  // Black keys are tried first because they lie on top of the white ones.
  for (const bool black : {true, false})
    for (int key = 0; key < int(_keys.size()); ++key)
      if (isBlack(key) == black && _keys[key].contains(at)) return key;
  return -1;
}

void KVKeyboard::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (!_enabled) return;
  if (needsLayout()) recalcLayout();
  const int key = keyAt(convert(event));
  if (key < 0) return;
  _pressedKey = key;
  // With hold, a second press is what ends a note.
  if (_hold && _indexType == SlotIndex && isSounding(key))
    clearKeyOffset(key);
  else
    addKeyOffset(key);
}

void KVKeyboard::mouseDragged(const ui::Event& event) {
  const int key = keyAt(convert(event));
  // Off the keys nothing changes, so the last key sounds on until the pointer reaches another or
  // the button is let go.
  if (_pressedKey < 0 || key < 0 || key == _pressedKey) return;
  if (!_hold) clearKeyOffset(_pressedKey);
  _pressedKey = key;
  addKeyOffset(key);
}

void KVKeyboard::mouseUp(const ui::Event& event) {
  // Forgets the key at once, so that later drags do nothing until a new press.
  const int key = std::exchange(_pressedKey, -1);
  if (key < 0) return KVView::mouseUp(event);
  if (!_hold) clearKeyOffset(key);
}
