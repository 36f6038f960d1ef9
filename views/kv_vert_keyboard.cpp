/*
 * Draws a column of 25 keys with a round marker, and keeps a list of note offsets by slot in which
 * -1 marks an empty one. Pressing and dragging share one path, which moves the marker and leaves
 * the slots alone. The slots are filled through setIntValueIndexForTag, and releasing the mouse
 * empties them unless mode or hold is on.
 */
#include "views/kv_vert_keyboard.h"

#include <algorithm>
#include <cmath>

#include "model/runtime/notes.h"
#include "views/palette.h"

namespace {
constexpr int kVertCells = 25, kVertMiddleCell = 12, kVertLowestNote = 3, kVertMostNotes = 24, kVertNoNote = -1;
}

KVVertKeyboard::KVVertKeyboard(ui::Rect frame) : KVView(frame) {}

int KVVertKeyboard::getTagAtIndex(int index) const {
  const int tags[] = {_tag, _modeTag, _holdTag, _octaveTag, _inputOffsetTag};
  // The table must stay as long as getNumTags says, since that number is the limit here.
  return index >= 0 && index < getNumTags() ? tags[index] : 0;
}

void KVVertKeyboard::setIntValueForTag(int value, int tag) {
  if (tag == _modeTag) _mode = value;
  if (tag == _holdTag) _hold = value;
  if (tag == _octaveTag) _baseOctave = value;
  setNeedsDisplay();
}

void KVVertKeyboard::setIntValueIndexForTag(int value, int index, int tag) {
  if (tag != _tag) return setIntValueForTag(value, tag);
  if (index < 0 || index >= kVertMostNotes) return;
  // The list grows but never shrinks here: writing slot 3 of an empty list makes four slots, with
  // 0 to 2 set to -1.
  _offsets.resize(std::max(_offsets.size(), size_t(index) + 1), kVertNoNote);
  _offsets[size_t(index)] = value;
  setNeedsDisplay();
}

int KVVertKeyboard::numNotes() const { return int(std::ssize(_offsets) - std::ranges::count(_offsets, kVertNoNote)); }

void KVVertKeyboard::clearAllOffsets() {
  // The delegate hears of each slot before the list goes, because the loop takes its length from
  // it.
  for (int slot = 0; slot < std::ssize(_offsets); ++slot)
    _delegate->viewChangedIndexIntValueModFlags(_tag, slot, kVertNoNote, 0);
  _offsets.clear();
  setNeedsDisplay();
}

// At least one pixel, since mouseDragged divides by this.
double KVVertKeyboard::cellHeight() const { return std::max(std::trunc(frame().h / kVertCells), 1.0); }

void KVVertKeyboard::drawRect(ui::Canvas& canvas, ui::Rect) {
  const double width = frame().w, cell = cellHeight();
  const ui::Color dark = paletteColor("Gray1Clr");
  canvas.fill(bounds(), dark);
  canvas.fill(ui::Rect{1, 1, width - 2, frame().h - 2}, paletteColor("Gray9Clr"));
  // A black key fills its whole cell, while a white one gets just a line one pixel high at its
  // top.
  for (int key = 0; key < kVertCells; ++key)
    canvas.fill(ui::Rect{0, key * cell, width, quarlo_model::K2NoteNumIsBlackKey(key + kVertLowestNote) ? cell : 1},
                dark);
  canvas.fill(ui::Path::oval({3, (kVertMiddleCell + _noteOffset) * cell + 1, cell - 1, cell - 1}),
              ui::Color{1, 0.5f, 0});
}

void KVVertKeyboard::mouseDown(const ui::Event& event) {
  isContextualMenuEvent(event) ? KVView::mouseDown(event) : mouseDragged(event);
}

void KVVertKeyboard::mouseDragged(const ui::Event& event) {
  if (!_enabled || isContextualMenuEvent(event)) return;
  // With cells 10 high, y = 57 falls in cell 5 and gives -7, which drawRect turns back into cell
  // 5.
  _noteOffset = int(std::clamp(convert(event).y / cellHeight(), 0.0, double(kVertCells))) - kVertMiddleCell;
  setNeedsDisplay();
}

void KVVertKeyboard::mouseUp(const ui::Event&) {
  if (!_mode && !_hold) clearAllOffsets();
}
