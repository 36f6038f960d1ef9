/*
 * Draws labels, markers, a selection and playing positions over a waveform, and carries out the
 * drags that change them. Derived views call the drawing methods in the order they want, and pass
 * a press to takeMarkerOrSelect(), the moves to trackMouse() and the release to endDrag(). The
 * press sets either _draggedMarker or _selecting, which decides what the moves do. Places are kept
 * relative to the buffer and turned into pixels through axis(), so they hold when the zoom
 * changes. A marker is reported while it moves, a selection only at the end.
 */
#include "views/sampler/kv_marked_audio_view.h"

#include <ranges>

#include "views/fitted_text.h"
#include "views/kv_view_manager.h"

using ui::Rect;

// The array has no initial values of its own; -1 keeps every tap out of sight until it is set.
KVMarkedAudioView::KVMarkedAudioView(Rect frame) : KVAudioView(frame) { _playbackTaps.fill(-1); }

void KVMarkedAudioView::setLabelAt(Label place, std::string text) {
  if (text == _labels[place].text) return;
  _labels[place].text = std::move(text);
  setNeedsDisplay();
}

void KVMarkedAudioView::setPlaybackTap(int tap, float percent) {
  if (tap < 0 || tap >= kNumPlaybackTaps || _playbackTaps[size_t(tap)] == percent) return;
  _playbackTaps[size_t(tap)] = percent;
  setNeedsDisplay();
}

void KVMarkedAudioView::setSampleLoopMarkersVisible(bool visible) {
  if (std::exchange(_markersVisible, visible) != visible) setNeedsDisplay();
}

// Places --------------------------------------------------------------------------------------------------------------

std::span<const KVAudioView::Value> KVMarkedAudioView::markers() const {
  // Where thumbs overlap, the first in the list takes the press. drawMarkers() goes through it
  // backwards, so that the same marker is also the one on top.
  static constexpr Value kWithLength[] = {SampleStart, LoopLength}, kWithLoop[] = {SampleStart, LoopStart, LoopEnd};
  if (!markersAreDrawn()) return {};
  if (value(SampleBoundsMode)) return kWithLoop;
  return kWithLength;
}

wave::Full KVMarkedAudioView::placeOf(Value marker) const {
  // A loop length is counted from the sample start, so its marker stands at the sum: start 0.2 and
  // length 0.3 give 0.5. trackMouse() takes the start off again.
  return {wave::heldPercent(value(marker) + (marker == LoopLength ? value(SampleStart) : 0))};
}

Rect KVMarkedAudioView::thumbRect(Value marker) const {
  return {axis().pixelOf(placeOf(marker)).x - _handleWidth / 2 + 0.5, margin(), _handleWidth, 2 * yRange()};
}

bool KVMarkedAudioView::selectionValid() const {
  // The least length is a hundredth of what is shown, so it shrinks as the view zooms in. Without
  // a selection both ends are -1 and the difference is 0, which is too short for any range that is
  // not empty.
  return selectionEnd() - selectionStart() >= (shownRange().end - shownRange().start) / 100;
}

void KVMarkedAudioView::endSelection() {
  if (std::exchange(_selection, {})) setNeedsDisplay();
}

// Drawing -------------------------------------------------------------------------------------------------------------

// It holds a file's name, which can be of any length, and ends before its neighbour.
double KVMarkedAudioView::roomForUpperLeftLabel() const {
  const auto widthOf = [this](Label place) { return ui::textSize(_labels[place].text, _labels[place].font).w; };
  const double row = bounds().w - 4 * margin(), gap = 2 * margin();
  // A centred label leaves half of the remaining row on each side; otherwise only the upper right
  // label takes room. In a view 420 wide with a margin of 5, the row is 400 and the gap 10, so a
  // centre label of 100 leaves 140.
  return (_labels[UpperCenter].text.empty() ? row - widthOf(UpperRight) : (row - widthOf(UpperCenter)) / 2) - gap;
}

void KVMarkedAudioView::drawLabels(ui::Canvas& canvas) {
  const double top = bounds().h - 20, bottom = 3, middle = bounds().h / 2 - 10;
  const ui::Point places[NumLabels] = {{0, top},    {1, top},      {0.5, top},   {0, bottom},
                                       {1, bottom}, {0.5, bottom}, {0.5, middle}};  // x: from left to right
  for (size_t i = 0; i < NumLabels; ++i) {
    const Text& label = _labels[i];
    if (label.text.empty()) continue;
    const auto [text, font, width] =
        fitText(label.text, label.font, i == UpperLeft ? roomForUpperLeftLabel() : bounds().w);
    const double room = bounds().w - 4 * margin() - width;
    // The x of a place is the share of the free room to the left of the text. With width 420,
    // margin 5 and a text of 100, the room is 300: at 1 the text runs from 310 to 410, as far from
    // the right edge as a text at 0 is from the left.
    const ui::Point at{std::round(2 * margin() + places[i].x * room), places[i].y};
    if (label.shadow) {  // a loud waveform is as bright as the text
      const ui::Color shade = _bgColor.value_or(ui::Color{}).withAlpha(0.7);
      canvas.fill(Rect{at.x - 2, at.y, std::ceil(width) + 4, std::ceil(ui::textSize(text, font).h)}, shade);
    }
    canvas.text(text, at, font);
  }
}

void KVMarkedAudioView::drawMarkers(ui::Canvas& canvas) {
  struct Look {
    ui::Color color;
    int picture;
  };
  for (const Value marker : markers() | std::views::reverse) {
    // Loop end and loop length share the red look, as only one of them is in the list at a time.
    const Look look = marker == SampleStart ? Look{{0, 1, 0}, imageNamed("GreenUpArrow")}
                      : marker == LoopStart ? Look{{0.2f, 0.45f, 1}, imageNamed("BlueUpArrow")}
                                            : Look{{1, 0, 0}, imageNamed("RedUpArrow")};
    drawLine(canvas, placeOf(marker), look.color);
    const Rect thumb = thumbRect(marker);
    const auto picture = KVViewManager::instance().getImage(look.picture);
    if (picture && thumb.intersects(bounds()))
      canvas.image(*picture, ui::Point{std::round(thumb.midX() - picture->size().w / 2), thumb.y});
  }
}

void KVMarkedAudioView::drawSelection(ui::Canvas& canvas) {
  if (!selectionValid()) return;
  const double from = axis().pixelOf({selectionStart()}).x, to = axis().pixelOf({selectionEnd()}).x;
  canvas.fill(Rect{from, margin(), to - from, 2 * yRange()}, ui::Color::white(1, 0.4));
}

void KVMarkedAudioView::drawPlaybackTaps(ui::Canvas& canvas) {
  for (const float tap : _playbackTaps)
    if (tap > 0) drawLine(canvas, {tap}, ui::Color::white(1));
}

// Mouse ---------------------------------------------------------------------------------------------------------------

void KVMarkedAudioView::takeMarkerOrSelect(ui::Point at) {
  for (const Value marker : markers()) {
    if (!thumbRect(marker).contains(at)) continue;
    _draggedMarker = marker;
    // The thumb is wider than the line, so the press can be beside the marker's own pixel. Both
    // places are kept for the drag to start from.
    _grip = {at.x, axis().pixelOf(placeOf(marker))};
    return;
  }
  const float from = axis().fullOf({at.x}).percent;
  // Both ends start at the same point, so a mere click makes a selection that selectionValid()
  // refuses.
  _selection = {from, from};
  _selecting = true;
}

void KVMarkedAudioView::trackMouse(const ui::Event& event) {
  const double x = convert(event).x;
  // Both are tested because endSelection() removes the range without ending the drag.
  if (_selecting && _selection) {
    _selection->to = axis().fullOf({x}).percent;
    setNeedsDisplay();
  } else if (_draggedMarker && markersAreDrawn()) {
    const Value marker = *_draggedMarker;
    const float to = axis().fullOf(_grip.follow(x, event.has(ui::Shift), axis().left, axis().right())).percent;
    // The start is taken off before rounding, so it is the length that is quantized, not the place
    // of its end.
    setValue(marker, wave::quantized(marker == LoopLength ? to - value(SampleStart) : to, value(BoundsQuant)));
    report(marker);
  }
}

void KVMarkedAudioView::endDrag(bool tellSelection) {
  _draggedMarker.reset();
  auto* listener = dynamic_cast<WaveSelectionDelegate*>(delegate());
  // The exchange has to stand first: after a false operand it would be skipped, and the selecting
  // would go on past the release. It also clears the flag before the listener is called.
  if (std::exchange(_selecting, false) && tellSelection && listener) listener->selectionChanged(*this);
}
