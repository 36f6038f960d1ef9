/*
 * Holds one track's clips and turns gestures on them, or on the ground between them, into edits.
 * Whatever concerns the selection goes up to Tracks, which can call back into the same methods
 * here on each timeline; edits to clips that the engine knows go to Track, and the view changes at
 * once without waiting for an answer. A clone carries a negative id until updateClipId gives it
 * the engine's, and until then it is left out of moves, deletions by selection and further
 * cloning, except for the drag that made it.
 */
#include "oc_ctl/tracks/kv_timeline.h"

#include <cmath>

#include "views/palette.h"

using timeline::DragMode;
using timeline::Span;

KVTimeline::KVTimeline(Tracks& tracks, Track& track) : KVBeatGrid(kHeight), tracks_(tracks), track_(track) {
  _bgColor = paletteColor("MedDarkBgColor");
  _bg2Color = paletteColor("Gray0Clr");
  _borderColor = paletteColor("Gray3Clr");
  _altColor = paletteColor("Gray1Clr");
  _detail1Color = paletteColor("Gray4Clr");
  _detail2Color = paletteColor("Gray6Clr");
}

// Look ----------------------------------------------------------------------------------------------------------------

void KVTimeline::setPixelsPerBeat(double pixels) {
  // The scale has to change first, because recalcFrame reads it through frameRectForClip.
  KVBeatGrid::setPixelsPerBeat(pixels);
  for (const auto& clip : allClips_) clip->recalcFrame();
}

ui::Rect KVTimeline::frameRectForClip(Span span) const {
  constexpr double kBottomMargin = 3, kClipHeight = 20;
  const double left = std::floor(scale().xOf(span.start)), right = std::floor(scale().xOf(span.end));  // as the grid
  // Both edges are floored before the width is taken, so that clips which meet leave no gap: 100.6
  // to 140.2 gives x 100 and width 40, and the next one begins at 140. At least one pixel remains
  // at any zoom.
  return {left, kBottomMargin, std::max(right - left, 1.0), kClipHeight};
}

void KVTimeline::setTrackEnabled(bool enabled) {
  trackEnabled_ = enabled;
  setNeedsDisplay();
}

void KVTimeline::setGroupColor(ui::Color color) {
  groupColor_ = color;
  setNeedsDisplay();
}

ui::Color KVTimeline::bodyColorForClip(const KVPresetClip& clip) const {
  if (!tracks_.enableArrangement()) return paletteColor("Gray3Clr");
  // While the track records, clips light up as the play position passes their start, whether or
  // not the track is enabled.
  const bool plays = track_.isRecording() ? clip.span().start < tracks_.currBeat() : trackEnabled_;
  return plays ? groupColor_ : paletteColor("Gray5Clr");
}

void KVTimeline::drawRect(ui::Canvas& canvas, ui::Rect dirty) {
  drawGround(canvas, dirty);
  // Between ground and grid, so that the lines stay visible across the selected range.
  if (selectionMode_ != SelectionMode::None && _detail2Color) {
    const double left = scale().xOf(selectionRange_.start), right = scale().xOf(selectionRange_.end);
    canvas.fill(ui::Rect{left, 0, right - left, bounds().h}.intersection(dirty), *_detail2Color);
  }
  drawGrid(canvas, dirty, false);
}

// Clips ---------------------------------------------------------------------------------------------------------------

KVTimeline::Clips KVTimeline::selectedClips() const {
  Clips selected;
  std::ranges::copy_if(allClips_, std::back_inserter(selected), &KVPresetClip::selected);
  return selected;
}

KVPresetClip* KVTimeline::clipWithId(int clipId) const {
  const auto found = std::ranges::find(allClips_, clipId, &KVPresetClip::clipId);
  return found == allClips_.end() ? nullptr : found->get();
}

// The reference returned stays good when the vector grows, as only the Refs in it move. It must
// not be used after deleteClip.
KVPresetClip& KVTimeline::addClip(const timeline::Clip& clip, std::string title) {
  allClips_.push_back(ui::make<KVPresetClip>(*this, clip, std::move(title)));
  addSubview(allClips_.back());
  return *allClips_.back();
}

void KVTimeline::deleteClip(KVPresetClip& clip) {
  clip.removeFromSuperview();
  std::erase(allClips_, clip.ref<KVPresetClip>());
}

void KVTimeline::removeAnsweredClips() {
  // Walks a copy, because deleteClip erases from allClips_ and would invalidate the loop's
  // iterators.
  for (const auto& clip : Clips(allClips_))
    if (!clip->isProvisional()) deleteClip(*clip);
}

bool KVTimeline::updateClipId(int provisionalId, int newId) {
  KVPresetClip* clip = clipWithId(provisionalId);
  if (clip)
    clip->setClipId(newId);
  else
    error("KVTimeline updateClipId, could not find old clip: %d, newClipId: %d\n", provisionalId, newId);
  return clip;
}

void KVTimeline::updatePresetName(const std::string& name, int presetId) {
  for (const auto& clip : allClips_)
    if (clip->presetId() == presetId) clip->setLabel(name);
}

// Selection -----------------------------------------------------------------------------------------------------------

void KVTimeline::setSelectionRange(SelectionMode mode, Span range) {
  // Drag events often end in the same beat; those cost no redraw.
  if (mode == selectionMode_ && range == selectionRange_) return;
  selectionMode_ = mode;
  selectionRange_ = range;
  setNeedsDisplay();
}

void KVTimeline::clearSelection() {
  setSelectionRange(SelectionMode::None, {});
  for (const auto& clip : allClips_) clip->setSelected(false);
}

void KVTimeline::unselectAll() { tracks_.clearSelectionsExcept(nullptr); }

void KVTimeline::continueSelectionByDrag(Span beats, ui::Rect inWindow) {
  const ui::Rect band = fromWindow(inWindow);
  // A flat band of height 0 still counts if it lies inside. A track that the band has left again
  // goes back to None, so the release selects nothing there.
  const bool reached = band.y < bounds().h && band.maxY() > 0;
  setSelectionRange(reached ? SelectionMode::RubberBand : SelectionMode::None, beats);
}

void KVTimeline::endSelectionByDrag() {
  // A press without a drag leaves start and end equal and selects nothing. Clips caught are added
  // to those already selected, which is how Shift extends a selection.
  if (selectionMode_ == SelectionMode::RubberBand && selectionRange_.end > selectionRange_.start)
    for (const auto& clip : allClips_)
      if (clip->span().isCaughtBy(selectionRange_)) clip->setSelected(true);
  setSelectionRange(SelectionMode::None, {});
}

// Edits ---------------------------------------------------------------------------------------------------------------

void KVTimeline::deleteSelectedClips() {
  // selectedClips returns a vector of its own, so deleting inside the loop is no trouble.
  for (const auto& clip : selectedClips()) {
    if (clip->isProvisional()) continue;
    track_.ctlrDeleteClip(clip->clip());
    deleteClip(*clip);
  }
}

void KVTimeline::deleteClipForPresetID(int presetId) {
  for (const auto& clip : Clips(allClips_)) {
    if (clip->presetId() != presetId) continue;
    if (!clip->isProvisional()) track_.ctlrDeleteClip(clip->clip());  // else when its id comes
    deleteClip(*clip);
  }
}

void KVTimeline::cloneSelectedClips() {
  for (const auto& original : selectedClips()) {
    // The selection passes from original to clone, so the moves that follow in this drag act on
    // the clones. An original with id 7 gets a clone with id -7 at the same span, and by that id
    // its answer finds it later.
    original->setSelected(false);
    if (original->isProvisional()) continue;
    addClip({-original->clipId(), original->presetId(), original->span()}, original->label()).setSelected(true);
  }
}

void KVTimeline::ctlrMoveSelectedClipsBy(double pixels, DragMode mode) {
  // drag_ lives from one beginDragging to the next. As long as the distance comes to 0 beats, no
  // track is asked to move.
  if (const int beats = drag_.beatsFor(pixels, scale().pixelsPerBeat)) tracks_.ctlrMoveSelectedClipsBy(beats, mode);
}

bool KVTimeline::verifyMoveSelectedClipsBy(int beats, DragMode mode) const {
  // Changes nothing, so that each track can be asked before the first one moves. With no clip
  // selected the answer is true: such a track doesn't hold up the others. A clone drag accepts
  // only clones not yet sent, the other modes only clips with an engine id.
  return std::ranges::all_of(selectedClips(), [&](const auto& clip) {
    const bool movable = mode == DragMode::Clone ? clip->isDraggedClone() : !clip->isProvisional();
    return movable && clip->span().draggedBy(beats, mode);
  });
}

void KVTimeline::moveSelectedClipsBy(int beats, DragMode mode) {
  for (const auto& clip : selectedClips()) {
    const std::optional<Span> dragged = clip->span().draggedBy(beats, mode);
    if (!dragged) continue;
    // Has to come before setSpan, as the track is told the clip as it was along with its new span.
    if (mode != DragMode::Clone) track_.ctlrClipMoved(clip->clip(), *dragged);  // clones aren't in the engine yet
    clip->setSpan(*dragged);
  }
}

// The user ------------------------------------------------------------------------------------------------------------

void KVTimeline::mouseDown(const ui::Event& event) {
  // Spares this timeline, so that Shift can keep what is selected here. The line for Command and
  // plain presses below clears it too.
  tracks_.clearSelectionsExcept(this);
  if (isContextualMenuEvent(event)) return rightMouseDown(event);
  const bool drawsClip = event.has(ui::Command);
  if (drawsClip || !event.has(ui::Shift)) clearSelection();
  const double beat = scale().nearestBeatBefore(convert(event).x);
  selStartPoint_ = event.at;
  setSelectionRange(drawsClip ? SelectionMode::NewClip : SelectionMode::RubberBand, {beat, beat});
}

void KVTimeline::mouseDragged(const ui::Event& event) {
  if (selectionMode_ == SelectionMode::None) return;
  const double start = selectionRange_.start, end = scale().nearestBeatAfter(convert(event).x);
  // The range grows to the right only: pressed at beat 8 and dragged back to 5, it is 8 to 8,
  // which is empty.
  setSelectionRange(selectionMode_, {start, std::max(start, end)});
  // The region of a new clip concerns this track alone; only a rubber band is passed on to the
  // others.
  if (selectionMode_ != SelectionMode::RubberBand) return;
  // Passed in window coordinates, since each timeline lies elsewhere and converts the band for
  // itself.
  const ui::Point from = selStartPoint_, to = event.at;
  tracks_.ctlrContinueSelectionByDrag(
      selectionRange_,
      {std::min(from.x, to.x), std::min(from.y, to.y), std::abs(to.x - from.x), std::abs(to.y - from.y)}, this);
}

void KVTimeline::mouseUp(const ui::Event&) {
  if (selectionMode_ == SelectionMode::RubberBand) return tracks_.ctlrEndSelectionByDrag();
  // One beat is what a slight slip of the mouse gives, and it is dropped: 8 to 9 inserts nothing,
  // 8 to 10 asks for a preset.
  if (selectionMode_ == SelectionMode::NewClip && selectionRange_.end - selectionRange_.start > 1)
    track_.insertPresetClip(selectionRange_);
  setSelectionRange(SelectionMode::None, {});
}

void KVTimeline::rightMouseDown(const ui::Event& event) {
  ctxMenuX_ = convert(event).x;  // the menu opens some pixels further on, which can be many bars
  setContextualMenu(track_.contextualMenuForTimeline());
  KVBeatGrid::rightMouseDown(event);
}

void KVTimeline::keyDown(const ui::Event& event) {
  const auto deletes = [](char32_t key) { return key == ui::Backspace || key == ui::Delete; };
  if (std::ranges::any_of(event.keys, deletes)) return tracks_.ctlrDeleteSelectedClips();
  ui::View::keyDown(event);
}
