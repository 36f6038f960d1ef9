/*
 * Draws the bar numbers and the thumb, and lets the user drag the thumb to another beat. Playback
 * moves it through showBeat, but from press to release the mouse alone does; only the release
 * reports the beat to the delegate.
 */
#include "oc_ctl/tracks/kv_timeline_ruler.h"

#include <cmath>

#include "views/fonts.h"
#include "views/palette.h"

KVTimelineRuler::KVTimelineRuler() : KVBeatGrid(kHeight) {
  _bgColor = _borderColor = paletteColor("k4NavBg2");
  _bg2Color = paletteColor("Gray1Clr");
  _detail1Color = paletteColor("Gray2Clr");
  _detail2Color = paletteColor("Gray6Clr");
  _textColor = paletteColor("Gray5Clr");
}

ui::Rect KVTimelineRuler::wiperRect() const {
  constexpr double kThumb = 28;
  // The thumb is centred on its beat, at a whole pixel.
  return {timeline::kLeftMargin + std::trunc(wiperBeat_ * scale().pixelsPerBeat) - kThumb / 2, 0, kThumb, kThumb};
}

void KVTimelineRuler::showBeat(double beat) {
  if (dragging_) return;
  const ui::Rect before = wiperRect();
  wiperBeat_ = beat;
  // Many small steps in beats end in the same pixel and need no redraw. Otherwise both places are
  // redrawn, the old one to wipe the thumb away.
  if (wiperRect() == before) return;
  setNeedsDisplay(before);
  setNeedsDisplay(wiperRect());
}

std::string KVTimelineRuler::positionText() const {
  const int beat = int(wiperBeat_);
  // Both parts count from 1, so beat 0 reads 1:1.
  return std::to_string(beat / timeline::kBeatsPerBar + 1) + ":" + std::to_string(beat % timeline::kBeatsPerBar + 1);
}

void KVTimelineRuler::drawRect(ui::Canvas& canvas, ui::Rect dirty) {
  drawGround(canvas, dirty);
  drawGrid(canvas, dirty, true);
  const ui::Rect thumb = wiperRect();
  canvas.frame(thumb, ui::Color::white(1));
  if (!dragging_) return;
  ui::FontAttrs font = namedFont("GroupName");
  font.color = {1, 1, 0};
  canvas.text(positionText(), {thumb.maxX() + 2, thumb.maxY() - 14}, font);
}

void KVTimelineRuler::mouseDown(const ui::Event& event) {
  dragging_ = _enabled && !isContextualMenuEvent(event) && wiperRect().contains(convert(event));
  if (dragging_) setNeedsDisplay();
}

void KVTimelineRuler::mouseDragged(const ui::Event& event) {
  if (!dragging_) return;
  wiperBeat_ = scale().nearestBeatBefore(convert(event).x);
  // All of it, as the position text lies outside wiperRect.
  setNeedsDisplay();
}

void KVTimelineRuler::mouseUp(const ui::Event& event) {
  // Cleared before the delegate is called, so that a showBeat from within that call is not
  // ignored.
  if (!std::exchange(dragging_, false)) return;
  setNeedsDisplay();
  _delegate->viewChangedIndexFloatValueModFlags(_tag, 0, float(std::trunc(wiperBeat_)), event.mods);
}
