/*
 * Shows the zoomed part of a buffer and edits its slices, markers and selection with the mouse.
 * mouseDown settles on a _dragMode from the modifier keys, the edit mode and what lies under the
 * pointer; mouseDragged follows that mode, and mouseUp ends whatever the press began. Slices
 * belong to the editor, which may be absent, so the view asks for them anew and keeps just the
 * index of the selected one. That index holds until the list is sorted or shortened, and is then
 * set to -1.
 */
#include "views/sampler/kv_audio_wave_view.h"

#include "views/fitted_text.h"
#include "views/fonts.h"
#include "views/palette.h"

using ui::Rect;

namespace {
constexpr ui::Color kWaveOrange{1, 0.5f, 0}, kWaveRed{1, 0.2f, 0.2f};
}

KVAudioWaveView::KVAudioWaveView(Rect frame) : KVMarkedAudioView(frame) {
  const ui::FontAttrs& usual = namedFont("KVMedFont");
  const auto font = [&](double size, ui::Color color, bool bold) {
    return ui::FontAttrs{usual.face, size, color, bold};
  };
  _labels[UpperLeft] = _labels[UpperRight] = {"", usual, true};
  _labels[UpperCenter] = _labels[LowerCenter] = {"", font(12, ui::Color::white(0.75), false), true};
  _labels[Center] = {"", font(20, ui::Color::white(0.85), false), true};
  _labels[LowerLeft] = {"", font(10, kWaveOrange, true), true};
  _labels[LowerRight] = {"", font(10, kWaveRed, true), true};
  _fontAttrs = namedFont("KGroupTitleFont");
}

std::span<const KVAudioView::Value> KVAudioWaveView::taggedValues() const {
  // The order gives the indices of getTagAtIndex, starting at 1, so a value moved here changes its
  // index.
  static constexpr Value kTagged[] = {ZoomStart,        ZoomEnd,    SampleStart, LoopStart,   LoopEnd,
                                      SampleBoundsMode, RecLoc,     EnableRec,   BoundsQuant, LoopLength,
                                      ZoneLockedToRec,  LooperMode, RecOn,       Cleared};
  return kTagged;
}

void KVAudioWaveView::setEditMode(EditMode mode) {
  _editMode = mode;
  // A slice or a selection from the old mode would have no meaning in the new one, so both are
  // dropped.
  _selectedSlice = -1;
  endSelection();
  setNeedsDisplay();
}

void KVAudioWaveView::selectSliceAtIndex(int slice) {
  if (_dragMode == SliceDrag) return;  // the hand keeps the one that it has
  _selectedSlice = slice;
  setNeedsDisplay();
}

void KVAudioWaveView::setSliceColor(ui::Color color) {
  _sliceColor = color;
  setNeedsDisplay();
}

// Gives an empty list if there is no editor or it has no slices, so callers can loop without a
// test for null.
const SliceList& KVAudioWaveView::slices() const {
  static const SliceList none;
  const SliceList* list = editor() ? editor()->slices() : nullptr;
  return list ? *list : none;
}

Rect KVAudioWaveView::rectForSlice(int slice) const {
  // A slice ends where the next one starts, so for the last slice startOf is asked for an index
  // one past the end.
  const double from = axis().pixelOf(slices().startOf(slice)).x, to = axis().pixelOf(slices().startOf(slice + 1)).x;
  return {from, margin(), to - from, 2 * yRange()};
}

// The strip that takes hold of a slice's start, centred on it: a start at 100 can be taken from 95
// to 105.
Rect KVAudioWaveView::dragRectForSlice(int slice) const {
  constexpr double kWidth = 10;
  return {rectForSlice(slice).x - kWidth / 2, margin(), kWidth, 2 * yRange()};
}

// Drawing -------------------------------------------------------------------------------------------------------------

void KVAudioWaveView::fillColumns() {
  _columns.assign(size_t(std::ceil(waveWidth())), {});
  // Unlike the base class, which fills the columns from the whole buffer, this spreads the zoomed
  // range over them.
  if (const auto cache = _dataSource.lock(); cache && !_columns.empty()) cache->fill(_columns, zoomRange());
}

bool KVAudioWaveView::markersAreDrawn() const {
  return _editMode == Markers && sampleLoopMarkersVisible() && !value(ZoneLockedToRec);
}

// Later layers cover earlier ones. The drop marker comes last because it dims the whole view.
void KVAudioWaveView::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawGround(canvas);
  drawWaveform(canvas, dirty);
  drawLabels(canvas);
  if (_editMode == Slices) drawSlices(canvas);
  drawMarkers(canvas);
  drawSelection(canvas);
  if ((value(EnableRec) || value(LooperMode)) && showsWaveform()) drawLine(canvas, {value(RecLoc)}, kWaveOrange);
  drawPlaybackTaps(canvas);
  if (_isDragTarget) drawDropMarker(canvas);
}

void KVAudioWaveView::drawSlices(ui::Canvas& canvas) {
  for (const float start : slices().starts()) drawLine(canvas, {start}, _sliceColor);
  // A slice can reach past the view when zoomed in, so its highlight is cut to the bounds. It is
  // left out while the slice is being dragged.
  if (_selectedSlice >= 0 && _selectedSlice < slices().size() && _dragMode != SliceDrag)
    canvas.fill(rectForSlice(_selectedSlice).intersection(bounds()), _sliceColor.withAlpha(0.35));
}

void KVAudioWaveView::drawDropMarker(ui::Canvas& canvas) {
  struct Region {
    DropType type;
    const char* text;
    ui::Color highlight;
  };
  static constexpr Region kRegions[] = {{Replace, "Replace Buffer", kWaveRed},
                                        {ReplaceWithZones, "Replace & Make New Zone(s)", kWaveOrange},
                                        {Append, "Append To Buffer", {0, 1, 0}},
                                        {AppendWithZones, "Append & Make New Zone(s)", {0.3f, 0.55f, 1}}};
  canvas.fill(bounds(), ui::Color::white(0.1, 0.7));
  const double width = std::trunc(bounds().w / 2), height = std::trunc(bounds().h / (_allowNewZonesOnDrop ? 2 : 1));
  for (const auto& [type, text, highlight] : kRegions) {
    const bool withZones = type == ReplaceWithZones || type == AppendWithZones;
    if (withZones && !_allowNewZonesOnDrop) continue;
    // Relies on the order of DropType, with both kinds of Append after both kinds of Replace. In a
    // view of 400 by 200 with new zones allowed, Append gets x 200 to 400 and y 100 to 200;
    // without them it gets the full height.
    const Rect area{type >= Append ? width : 0, withZones ? 0 : bounds().h - height, width, height};
    ui::FontAttrs font = _fontAttrs;
    font.color = type == _dndType ? highlight : paletteColor("Gray7Clr");
    if (!area.inset(5).empty()) canvas.stroke(ui::Path::roundRect(area.inset(5), 10), font.color);
    const FittedText fitted = fitText(text, font, width - 20);
    canvas.text(fitted.text, {area.x + 10, area.maxY() - 22}, fitted.font);
  }
}

// Must split the view as drawDropMarker does, or a drop would do something other than the lit
// region says. In a view of 400 by 200 with new zones allowed, a drop at 300, 50 is
// AppendWithZones.
int KVAudioWaveView::dropTypeAt(ui::Point at) const {
  const bool withZones = _allowNewZonesOnDrop && at.y < std::trunc(bounds().h / 2);
  if (at.x < std::trunc(bounds().w / 2)) return withZones ? ReplaceWithZones : Replace;
  return withZones ? AppendWithZones : Append;
}

// Mouse and keys ------------------------------------------------------------------------------------------------------

void KVAudioWaveView::mouseDown(const ui::Event& event) {
  if (!takesPress(event)) return;
  endSelection();
  _dragStartPoint = convert(event);
  _dragMode = OtherDrag;
  // Option is tested first, so it zooms in either edit mode.
  if (event.has(ui::Option)) {
    _dragMode = ZoomDrag;
    _origZoom = zoomRange();
  } else if (_editMode == Slices) {
    if (editor()) pressAmongSlices(event, *editor());
  } else {
    // Shift plays from the pressed place, and the press still goes on to take a marker or select.
    if (event.has(ui::Shift) && editor()) editor()->scrubPlayToLoc(axis().fullOf({_dragStartPoint.x}));
    takeMarkerOrSelect(_dragStartPoint);
  }
}

int KVAudioWaveView::lastSliceAt(ui::Point at, Rect (KVAudioWaveView::*rectOf)(int) const) const {
  // Goes from the last slice to the first, so where two strips overlap the later slice wins. With
  // starts at 100 and 104, a press at 101 takes the second. The result is -1 if nothing is hit.
  int slice = slices().size() - 1;
  while (slice >= 0 && !(this->*rectOf)(slice).contains(at)) --slice;
  return slice;
}

void KVAudioWaveView::pressAmongSlices(const ui::Event& event, AudioWaveDelegate& editor) {
  const ui::Point at = _dragStartPoint;
  const auto sliceToDrag = [&] { return lastSliceAt(at, &KVAudioWaveView::dragRectForSlice); };
  // Command inserts a slice wherever the press is; a double click does so only away from the
  // existing starts.
  if (event.has(ui::Command) || (event.clicks == 2 && !event.has(ui::Shift) && sliceToDrag() < 0))
    editor.insertSliceForLoc(axis().fullOf({at.x}));
  setNeedsDisplay();
  // Looks again after the insertion, so a new slice under the pointer can be dragged in the same
  // press. Starts are tried before the slices' bodies, which they overlap.
  if (const int taken = sliceToDrag(); taken >= 0) {
    _selectedSlice = taken;
    _dragMode = SliceDrag;
    _grip = {at.x, {rectForSlice(taken).x}};
  } else if (const int pressed = lastSliceAt(at, &KVAudioWaveView::rectForSlice); pressed >= 0) {
    editor.selectSlice(pressed);
    _selectedSlice = pressed;
    if (!event.has(ui::Shift)) return;
    _dragMode = SlicePlays;
    // The index is kept so that mouseUp stops the slice that was started, even if the selection
    // changes in between.
    editor.playSlice(_playingSlice = pressed, true);
  }
}

void KVAudioWaveView::mouseDragged(const ui::Event& event) {
  if (!takesDrag(event)) return;
  const ui::Point at = convert(event);
  AudioWaveDelegate* editor = this->editor();
  if (_dragMode == ZoomDrag) {
    // Worked out from the zoom and the place of the press, so small moves don't add up errors.
    if (editor) editor->zoomTo(_origZoom.dragged(at.y - _dragStartPoint.y));
  } else if (_dragMode == SliceDrag && editor) {
    editor->moveSlice(_selectedSlice,
                      axis().fullOf(_grip.follow(at.x, event.has(ui::Shift), axis().left, axis().right())));
    // The list isn't sorted until mouseUp, since sorting during the drag could make _selectedSlice
    // point to another slice.
    _sliceMoved = true;
    setNeedsDisplay();
  } else if (_editMode == Markers && event.has(ui::Command)) {
    if (editor) editor->scrubPlayToLoc(axis().fullOf({at.x}));
  } else if (!(selecting() && event.has(ui::Shift))) {
    // Not reached while Shift is held during a selection, so the selection stays as it is.
    trackMouse(event);
  }
}

// What a press began ends here, whatever keys are down by now.
void KVAudioWaveView::mouseUp(const ui::Event&) {
  endDrag(selectionValid());
  // The mode is reset whether or not a slice was playing, so the next press starts afresh.
  if (std::exchange(_dragMode, OtherDrag) == SlicePlays && editor()) editor()->playSlice(_playingSlice, false);
  if (std::exchange(_sliceMoved, false)) {
    if (editor()) editor()->sortSlices();
    // After sorting, the old index may belong to another slice.
    _selectedSlice = -1;
  }
  setNeedsDisplay();
}

void KVAudioWaveView::keyDown(const ui::Event& event) {
  const bool deletes =
      std::ranges::any_of(event.keys, [](char32_t key) { return key == ui::Backspace || key == ui::Delete; });
  // Keys that don't delete a slice go on to the base class.
  if (!deletes || event.has(ui::Control) || _editMode != Slices || _selectedSlice < 0 || !editor())
    return KVView::keyDown(event);
  // The selection is already -1 when the editor is called, so nothing it does in turn can meet the
  // index of the deleted slice.
  editor()->deleteSlice(std::exchange(_selectedSlice, -1));
  setNeedsDisplay();
}

void KVAudioWaveView::showContextualMenuAt(ui::Point at) {
  // Without a valid selection the request ends here and no menu is opened.
  if (_allowContextualMenu && selectionValid()) KVView::showContextualMenuAt(at);
}
