/*
 * Shows a sample as columns between its minimum and maximum, with up to three markers over it. A
 * press picks the nearest marker, dragging moves it and reports the value to the delegate, and the
 * release lets it go. Markers are kept in percent and turned into positions when needed, so they
 * hold their place in the sample when the view is resized. For dropped files the delegate is asked
 * first whether it can load them.
 */
#include "views/kv_audio_waveform.h"

#include <algorithm>
#include <cmath>

#include "views/palette.h"

using ui::Path;
using ui::Rect;

namespace {
// Indexed by Marker, so the order must follow that enum.
const ui::Color kMarkerColors[] = {{0.3f, 0.9f, 0.4f}, {0.4f, 0.65f, 1}, {1, 0.35f, 0.3f}};
}

KVAudioWaveform::KVAudioWaveform(Rect frame) : KVGriddedView(frame) {
  _bgColor = paletteColor("k4NavBg");
  setMargin(2);
  registerForDraggedTypes({std::string(ui::Pasteboard::kFiles)});
}

void KVAudioWaveform::setAudioSamples(const float* values, int count) {
  // A negative count is taken as 0 and empties the view.
  _samples.assign(values, values + std::max(count, 0));
  setNeedsDisplay();
}

int KVAudioWaveform::getTagAtIndex(int index) const {
  // Index 0 is the view itself and 1 to 3 are the markers, so index 2 gives the tag of LoopStart.
  if (index == 0) return _tag;
  return index > 0 && index <= NumMarkers ? _markerTags[index - 1] : 0;
}

void KVAudioWaveform::setFloatValueForTag(float value, int tag) {
  for (int marker = 0; marker < NumMarkers; ++marker) {
    // Tag 0 stands for an unused marker, so a value sent to tag 0 must not move one. The loop goes
    // on after a match, which lets markers share a tag.
    if (_markerTags[marker] != tag || tag == 0) continue;
    _markers[marker] = limitFloatValue(value, 0, 100);
    setNeedsDisplay();
  }
}

void KVAudioWaveform::drawRect(ui::Canvas& canvas, Rect) {
  drawGround(canvas);
  const Rect area = graphRect();
  const int columns = int(area.w), pairs = int(_samples.size() / 2);
  canvas.fill(Rect{area.x, std::floor(area.midY()), area.w, 1}, ui::Color::white(1, 0.15));
  if (pairs > 0 && _mainColor) {
    const auto height = [&](float value) { return area.midY() + limitFloatValue(value, -1, 1) * area.h / 2; };
    for (int x = 0; x < columns; ++x) {
      // Each column covers its share of the pairs: with 1000 pairs on 300 columns, column 1 takes
      // pairs 3 to 5. The product is made in 64 bits so that long samples don't overflow. With
      // fewer pairs than columns, each column still gets one and neighbours repeat it.
      const int from = int(int64_t(x) * pairs / columns),
                to = std::max(from + 1, int(int64_t(x + 1) * pairs / columns));
      float low = 1, high = -1;
      for (int pair = from; pair < to; ++pair) {
        low = std::min(low, _samples[2 * pair]);
        high = std::max(high, _samples[2 * pair + 1]);
      }
      // The height is at least one point, so silence still shows as a line.
      if (high >= low)
        canvas.fill(Rect{area.x + x, height(low), 1, std::max(1.0, height(high) - height(low))}, *_mainColor);
    }
  }
  for (int marker = 0; marker < NumMarkers; ++marker) {
    if (_markerTags[marker] == 0) continue;
    // The width less 1 keeps the line inside the graph at 100 percent.
    const double x = std::floor(area.x + (area.w - 1) * _markers[marker] / 100);
    canvas.fill(Rect{x, area.y, 1, area.h}, kMarkerColors[marker]);
    Path flag;  // the start's flags point into the sample, the end's back
    const double way = marker == LoopEnd ? -5 : 6;
    // The comparison adds 1 for LoopEnd, so its flag starts at the right side of the line; both
    // kinds are then 6 wide.
    flag.moveTo({x + (way < 0), area.maxY()});
    flag.lineTo({x + way, area.maxY() - 3});
    flag.lineTo({x + (way < 0), area.maxY() - 6});
    flag.close();
    canvas.fill(flag, kMarkerColors[marker]);
  }
  if (_isDragTarget) canvas.frame(bounds(), responderColor());
}

// Mouse

void KVAudioWaveform::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  _delegate->viewTouched(*this);
  _delegate->viewWantsBrowserFocus(*this);
  if (needsLayout()) recalcLayout();
  const double x = convert(event).x;
  double nearest = 6;  // pixels
  _draggedMarker = -1;
  for (int marker = 0; marker < NumMarkers; ++marker) {
    const double away = std::abs(x - xOfShare(_markers[marker] / 100));
    // On a tie the later marker wins, so where both loop markers meet, LoopEnd is picked.
    if (_markerTags[marker] == 0 || away > nearest) continue;
    nearest = away;
    _draggedMarker = marker;
  }
}

void KVAudioWaveform::mouseDragged(const ui::Event& event) {
  if (_draggedMarker < 0 || !_enabled) return;
  _markers[_draggedMarker] = float(100 * shareOfX(convert(event).x));
  setNeedsDisplay();
  _delegate->viewChangedFloatValue(_markerTags[_draggedMarker], _markers[_draggedMarker]);
}

void KVAudioWaveform::mouseUp(const ui::Event& event) {
  _draggedMarker = -1;
  KVView::mouseUp(event);
}

// Drops

ui::DragOp KVAudioWaveform::draggingUpdated(const ui::DragInfo& info) {
  const auto* files = info.data.listFor(ui::Pasteboard::kFiles);
  // The first file decides for the whole list.
  const bool takes = files && _delegate->canLoadFile(files->front());
  // Compared before the assignment, so that only a change of state asks for a redraw.
  if (takes != _isDragTarget) setNeedsDisplay();
  _isDragTarget = takes;
  return takes ? ui::DragOp::Copy : ui::DragOp::None;
}

void KVAudioWaveform::draggingExited() {
  _isDragTarget = false;
  setNeedsDisplay();
}

bool KVAudioWaveform::performDragOperation(const ui::DragInfo& info) {
  // Takes the highlight away whether or not the drop has files.
  draggingExited();
  const auto* files = info.data.listFor(ui::Pasteboard::kFiles);
  if (!files) return false;
  _delegate->viewChangedIndexDraggedFilesFromBrowser(_tag, 0, *files, info.data.has("Browser"));
  return true;
}
