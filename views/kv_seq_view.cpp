#include "views/kv_seq_view.h"

#include "views/palette.h"

KVSeqView::KVSeqView(ui::Rect frame) : KVView(frame) { _mainColor = paletteColor("Gray4Clr"); }

ui::Rect KVSeqView::rectForEvent(const Event& event) const {
  constexpr double kMiddleNote = 60, kRowHeight = 18, kNoteWidth = 30, kNoteHeight = 15;
  if (event.type != kNoteOn) return {0, 0, 1, 1};
  return {0, (event.args[0] - kMiddleNote) * kRowHeight + bounds().h / 2, kNoteWidth, kNoteHeight};
}

void KVSeqView::drawRect(ui::Canvas& canvas, ui::Rect dirty) {
  constexpr double kMargin = 8, kPointsPerBeat = 128;
  canvas.fill(dirty, ui::Color::white(1 / 3.f));
  const auto source = _dataSource.lock();
  double x = kMargin;
  for (int step = 0; source && step < source->numSteps(); ++step) {
    canvas.fill(ui::Rect{x, kMargin, 1, bounds().h - 2 * kMargin}, ui::Color::white(0));
    for (int i = 0; i < source->numEventsAtStep(step); ++i)
      if (const Event event = source->atStep(step, i); event.type == kNoteOn)
        canvas.fill(rectForEvent(event).moved({x, 0}), ui::Color{1, 0, 0});
    x += source->beatLengthForStep(step) * kPointsPerBeat;
  }
}
