/*
 * Draws one clip and turns presses on it into selection and drags. A press settles the selection
 * and the drag mode, each drag event sends the distance since the last one through the timeline to
 * all tracks, and the release of a clone drag has the clones inserted. The clip's own span changes
 * only when setSpan is called on it in return.
 */
#include "oc_ctl/tracks/kv_preset_clip.h"

#include "oc_ctl/tracks/kv_timeline.h"
#include "views/fitted_text.h"
#include "views/palette.h"

using timeline::DragMode;

KVPresetClip::KVPresetClip(KVTimeline& line, timeline::Clip clip, std::string title)
    : KVView(line.frameRectForClip(clip.span)), timeline_(line), clip_(clip) {
  _label = std::move(title);
  _borderColor = paletteColor("Gray0Clr");
}

void KVPresetClip::setSpan(timeline::Span span) {
  clip_.span = span;
  recalcFrame();
}

void KVPresetClip::recalcFrame() { setFrame(timeline_.frameRectForClip(clip_.span)); }

void KVPresetClip::setSelected(bool selected) {
  if (std::exchange(selected_, selected) != selected) setNeedsDisplay();
}

void KVPresetClip::drawRect(ui::Canvas& canvas, ui::Rect dirty) {
  constexpr double kHandle = 4;
  const ui::Color white = ui::Color::white(1);
  const ui::Color body = timeline_.bodyColorForClip(*this);
  canvas.fill(dirty, body);
  ui::FontAttrs font = fontAttrs();
  font.color = readableOn(body, white);
  canvas.text(_label, {4, 3}, font);
  canvas.frame(bounds(), selected_ ? white : _borderColor.value_or(white));
  if (!selected_) return;
  for (const double x : {0.0, bounds().w - kHandle}) canvas.fill(ui::Rect{x, 0, kHandle, kHandle}, white);
}

// Only a clip that was selected before has edges to take hold of.
DragMode KVPresetClip::dragModeAt(const ui::Event& event) const {
  constexpr double kEdge = 10;
  const double x = convert(event).x;
  // In a clip 30 pixels wide, x 5 takes the start, 25 the end, and 15 moves it. Below 20 pixels
  // the two zones overlap and the start wins.
  if (selected_ && !event.has(ui::Shift)) {
    if (x < kEdge) return DragMode::Start;
    if (x > bounds().w - kEdge) return DragMode::End;
  }
  return event.has(ui::Option) ? DragMode::Clone : DragMode::Move;
}

void KVPresetClip::mouseDown(const ui::Event& event) {
  dragMode_.reset();
  if (isContextualMenuEvent(event)) return rightMouseDown(event);
  if (event.has(ui::Command)) return timeline_.track().editPresetWithId(presetId());
  // Must be read before the selection changes below, or a first press near an edge would resize
  // the clip at once.
  const DragMode mode = dragModeAt(event);
  if (event.has(ui::Shift)) {
    setSelected(!selected_);
  } else if (!selected_) {
    timeline_.unselectAll();
    setSelected(true);
  }
  // Shift has just taken this clip out of the selection. Without a drag mode, the drag events that
  // follow do nothing.
  if (!selected_) return;
  dragMode_ = mode;
  dragCurrX_ = timeline_.convert(event).x;
  timeline_.beginDragging();
}

void KVPresetClip::mouseDragged(const ui::Event& event) {
  if (!dragMode_) return;
  // Cloning unselects this original, so the clones are made once, on the first drag event. Its
  // dragMode_ stays set, and it goes on steering them.
  if (dragMode_ == DragMode::Clone && selected_)
    timeline_.tracks().ctlrCloneSelectedClips();  // they take the selection
  const ui::Point at = timeline_.convert(event);
  timeline_.ctlrMoveSelectedClipsBy(at.x - std::exchange(dragCurrX_, at.x), *dragMode_);
  timeline_.scrollToVisible({at.x, 0, 1, timeline_.bounds().h});
}

void KVPresetClip::mouseUp(const ui::Event&) {
  if (std::exchange(dragMode_, std::nullopt) == DragMode::Clone) timeline_.tracks().ctlrInsertClonedClips();
}

void KVPresetClip::rightMouseDown(const ui::Event& event) { timeline_.rightMouseDown(event); }
