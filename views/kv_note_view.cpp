/*
 * Draws the delegate's steps and notes as a piano roll and turns a press into a toggled note. Time
 * runs to the right, pitch upwards in equal rows. Both drawRect and mouseDown find a step by
 * adding up the same truncated widths from the left, so a press hits the step that is seen there;
 * a change to one needs the other.
 */
#include "views/kv_note_view.h"

#include <algorithm>
#include <cmath>

#include "platform/midi_bytes.h"
#include "views/palette.h"

using ui::Rect;

namespace {}

KVNoteView::KVNoteView(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _bgColor = paletteColor("SeqBlueClr");
  _bg2Color = _bgColor->blended(0.2, ui::Color::white(0));
}

void KVNoteView::setCellWidth(double width) {
  _cellWidth = width;
  setNeedsDisplay();
}

double KVNoteView::widthOfStepForLength(float ticks, float ppqn) const {
  // ppqn counts ticks in a quarter, which is four cells: at 480, 120 ticks in cells of 32 give 32.
  // A ppqn of 0 gives no width.
  return ppqn > 0 ? std::trunc(ticks * 4 * _cellWidth / ppqn) : 0;
}

void KVNoteView::drawRect(ui::Canvas& canvas, Rect dirty) {
  const double height = bounds().h / midi::kNotes;
  const auto row = [&](int note) {
    const double y = std::round(note * height);
    // Both edges are rounded, not the height, so neighbours meet without gaps. In a view 300 high,
    // row 0 covers 0 to 2 and row 1 covers 2 to 5.
    return Rect{0, y, bounds().w, std::round((note + 1) * height) - y};
  };
  if (_bgColor) canvas.fill(dirty, *_bgColor);
  const int low = std::clamp(int(dirty.y / height), 0, midi::kNotes),
            high = std::clamp(int(std::ceil(dirty.maxY() / height)), 0, midi::kNotes);
  for (int note = low; note < high; ++note) {
    // One bit for each semitone from C, the lowest first: 61 % 12 is 1, whose bit is set, so C
    // sharp is black.
    const bool black = 0b010101001010 >> note % 12 & 1;
    const Rect place = row(note).intersection(dirty);
    if (black && _bg2Color) canvas.fill(place, *_bg2Color);
    canvas.fill(Rect{dirty.x, row(note).y, dirty.w, 1}, ui::Color::white(0, note % 12 == 0 ? 0.6 : 0.2));
  }
  const float ppqn = _delegate->ppqn();
  double x = 0;
  for (int step = 0, steps = _delegate->numberOfStepsInSeq(); step < steps && x < dirty.maxX(); ++step) {
    for (int i = 0, notes = _delegate->numNotesForStep(step); i < notes; ++i) {
      const auto note = _delegate->paramsForStep(step, i);
      // Only notes in the rows to be redrawn are painted.
      if (!note || note->pitch < low || note->pitch >= high) continue;
      const Rect line = row(note->pitch);
      const double from = x + widthOfStepForLength(note->startOffset, ppqn);
      const Rect bar{from, line.y + 1, std::max(widthOfStepForLength(note->length, ppqn), 2.0), line.h - 1};
      canvas.fill(bar, ui::Color{1, 0.5f, 0}.blended(0.4 * (1 - note->velocity), ui::Color{}));
      if (note->flags != 0) canvas.frame(bar, ui::Color::white(1));
    }
    x += widthOfStepForLength(_delegate->lengthOfStepInTicks(step), ppqn);
    canvas.fill(Rect{x, dirty.y, 1, dirty.h}, ui::Color::white(0, step % 4 == 3 ? 0.5 : 0.2));
  }
}

void KVNoteView::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  const ui::Point at = convert(event);
  const float ppqn = _delegate->ppqn();
  double x = 0;
  for (int step = 0, steps = _delegate->numberOfStepsInSeq(); step < steps; ++step) {
    x += widthOfStepForLength(_delegate->lengthOfStepInTicks(step), ppqn);
    // The first step that ends to the right of the point is the one; a press behind the last step
    // does nothing.
    if (at.x >= x) continue;
    _delegate->toggleActionAtStep(step, limitIntValue(int(at.y * midi::kNotes / bounds().h), 0, midi::kNotes - 1));
    return setNeedsDisplay();
  }
}
