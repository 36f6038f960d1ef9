/*
 * Draws the steps of a phrase from left to right, a line where each begins and a red bar for each
 * of its notes; without a source only the background is drawn.
 */
#include "views/kv_seq_view.h"

#include "model/runtime/events/midi_event.h"
#include "platform/midi_bytes.h"
#include "views/palette.h"

KVSeqView::KVSeqView(ui::Rect frame) : KVView(frame) { _mainColor = paletteColor("Gray4Clr"); }

ui::Rect KVSeqView::rectForEvent(const Event& event) const {
  constexpr double kRowHeight = 18, kNoteWidth = 30, kNoteHeight = 15;
  if (event.type != quarlo_event::kNoteOn) return {0, 0, 1, 1};
  // Middle C starts at half the height, and each semitone shifts the bar by 18.
  return {0, (double(event.args[0]) - midi::kMiddleC) * kRowHeight + bounds().h / 2, kNoteWidth, kNoteHeight};
}

void KVSeqView::drawRect(ui::Canvas& canvas, ui::Rect dirty) {
  constexpr double kMargin = 8, kPointsPerBeat = 128;
  canvas.fill(dirty, ui::Color::white(1 / 3.f));
  const auto source = _dataSource.lock();
  double x = kMargin;
  for (int step = 0; source && step < source->numSteps(); ++step) {
    canvas.fill(ui::Rect{x, kMargin, 1, bounds().h - 2 * kMargin}, ui::Color::white(0));
    for (int i = 0; i < source->numEventsAtStep(step); ++i)
      if (const Event event = source->atStep(step, i); event.type == quarlo_event::kNoteOn)
        canvas.fill(rectForEvent(event).moved({x, 0}), ui::Color{1, 0, 0});
    // Half a beat takes 64, so such steps begin at 8, 72 and 136.
    x += source->beatLengthForStep(step) * kPointsPerBeat;
  }
}
