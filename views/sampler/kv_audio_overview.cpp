/*
 * Turns presses and drags on the strip into a new zoom range. mouseDown decides which part is
 * taken and keeps the range and the grip of that moment; mouseDragged works from those, not from
 * the last drag, then stores the new values and reports them to the delegate. drawRect lays the
 * handle images over the base class's waveform.
 */
#include "views/sampler/kv_audio_overview.h"

#include "views/image_series.h"
#include "views/kv_view_manager.h"

using ui::Rect;

KVAudioOverview::KVAudioOverview(Rect frame) : KVAudioView(frame) {
  _yMargin = 1;
  _handleWidth = 5;
  // The base constructor has registered for files, so this empty list has to come after it.
  registerForDraggedTypes({});
}

std::span<const KVAudioView::Value> KVAudioOverview::taggedValues() const {
  // The base class needs LooperMode, RecOn and Cleared to know when to hide the waveform.
  static constexpr Value kTagged[] = {ZoomStart, ZoomEnd, LooperMode, RecOn, Cleared};
  return kTagged;
}

Rect KVAudioOverview::zoomBothThumbRect() const {
  const double start = axis().pixelOf({zoomRange().start}).x, end = axis().pixelOf({zoomRange().end}).x;
  return {start, 0, end - start, bounds().h};
}

// The edges lie outside the window, so that a narrow one can still be taken by either.
Rect KVAudioOverview::zoomStartThumbRect() const {
  return {zoomBothThumbRect().x - _handleWidth - 1, 0, _handleWidth, bounds().h};
}

// With the window from 100 to 140, the start edge takes 94 to 99 and this one 139 to 144.
Rect KVAudioOverview::zoomEndThumbRect() const { return {zoomBothThumbRect().maxX() - 1, 0, _handleWidth, bounds().h}; }

void KVAudioOverview::drawRect(ui::Canvas& canvas, Rect dirty) {
  constexpr double kWindowHeight = 20;
  KVAudioView::drawRect(canvas, dirty);
  const Rect window = zoomBothThumbRect().inset(-margin(), 0);
  auto& skin = KVViewManager::instance();
  drawImageSeriesHorizRect(canvas, {std::round(window.x), 0, std::round(window.w), kWindowHeight},
                           skin.getImage(imageNamed("AudioHandle22Left")),
                           skin.getImage(imageNamed("AudioHandle22Center")),
                           skin.getImage(imageNamed("AudioHandle22Right")), 1, kWindowHeight, 1);
}

void KVAudioOverview::mouseDown(const ui::Event& event) {
  if (!takesPress(event)) return;
  const ui::Point at = convert(event);
  // The end edge overlaps the window by a point, so the edges are tested before the window.
  _dragMode = zoomStartThumbRect().contains(at)  ? StartEdge
              : zoomEndThumbRect().contains(at)  ? EndEdge
              : zoomBothThumbRect().contains(at) ? Window
                                                 : NoDrag;
  _taken = zoomRange();
  _grip = {at.x, axis().pixelOf({_dragMode == EndEdge ? _taken.end : _taken.start})};
}

void KVAudioOverview::mouseDragged(const ui::Event& event) {
  if (!takesDrag(event) || _dragMode == NoDrag) return;
  const wave::Axis axis = this->axis();
  const double start = axis.pixelOf({_taken.start}).x, end = axis.pixelOf({_taken.end}).x;
  const double lowest = _dragMode == EndEdge ? start + 1 : axis.left;
  // An edge stops one point from the other. The window stops when its end meets the right side: 40
  // wide on an axis from 5 to 205, its start goes up to 165.
  const double highest = _dragMode == StartEdge ? end - 1 : axis.right() - (_dragMode == Window ? end - start : 0);
  const float to = axis.fullOf(_grip.follow(convert(event).x, event.has(ui::Shift), lowest, highest)).percent;
  setValue(_dragMode == EndEdge ? ZoomEnd : ZoomStart, to);
  // Keeps the width of the press: 20 to 50 with its start moved to 60 ends at 90. Both values are
  // set before either is reported.
  if (_dragMode == Window) setValue(ZoomEnd, wave::heldPercent(to + _taken.end - _taken.start));
  if (_dragMode != EndEdge) report(ZoomStart);
  if (_dragMode != StartEdge) report(ZoomEnd);
}
