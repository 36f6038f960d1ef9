/*
 * Holds the values of a waveform view, paints the waveform and takes dropped sound files. Values
 * come in by tag and end in setValue, which asks for a redraw when something changed; drawing then
 * fetches the columns afresh from the data source, which the view doesn't own. Drags leave their
 * state in _isDragTarget and _dndType for the drawing code, and a drop goes to the delegate.
 * Subclasses change the tags, the range, the columns and the drop regions by overriding the
 * virtual methods.
 */
#include "views/sampler/kv_audio_view.h"

#include "views/palette.h"

using ui::Rect;

KVAudioView::KVAudioView(Rect frame) : KVGriddedView(frame) {
  _bgColor = paletteColor("Gray1Clr");
  setMargin(5);
  // The array starts at zero, so the ends need their 100 percent here. A BoundsQuant of -1 leaves
  // dragged markers without steps.
  _values[ZoomEnd] = _values[LoopEnd] = _values[LoopLength] = 100;
  _values[BoundsQuant] = -1;
  registerForDraggedTypes({std::string(ui::Pasteboard::kFiles)});
}

// Values --------------------------------------------------------------------------------------------------------------

std::span<const KVAudioView::Value> KVAudioView::taggedValues() const {
  static constexpr Value kTagged[] = {ZoomStart, ZoomEnd};
  return kTagged;
}

// Index 0 is the view's own tag and the values follow, so index 2 gives the second of
// taggedValues(). An index out of range gives 0, the same as a value without a tag.
int KVAudioView::getTagAtIndex(int index) const {
  if (index == 0) return _tag;
  return index > 0 && index < getNumTags() ? _tags[taggedValues()[size_t(index - 1)]] : 0;
}

// Tag 0 stands for no tag; without the test, a 0 would set the untagged values. The loop goes on
// after a match, so values that share a tag change together.
void KVAudioView::setFloatValueForTag(float value, int tag) {
  for (const Value tagged : taggedValues())
    if (tag && _tags[tagged] == tag) setValue(tagged, value);
}

void KVAudioView::setValue(Value which, float value) {
  // Comes before the test for equal values, so that RecOn ends Cleared even if it was on already.
  if (which == RecOn && value) endCleared();
  if ((which == Cleared && !value) || !std::isfinite(value) || _values[which] == value) return;
  _values[which] = value;
  setNeedsDisplay();
}

void KVAudioView::endCleared() {
  if (std::exchange(_values[Cleared], 0.f)) setNeedsDisplay();
}

// Drawing -------------------------------------------------------------------------------------------------------------

void KVAudioView::fillColumns() {
  // The columns get default contents first, which they keep if the cache is gone.
  _columns.assign(size_t(std::ceil(waveWidth())), {});
  if (const auto cache = _dataSource.lock()) cache->fillOverview(_columns);
}

// In whole points, which is what a canvas fills fastest; neighbours of one height are filled together.
void KVAudioView::drawWaveform(ui::Canvas& canvas, Rect dirty) {
  // Done even if the waveform is hidden, so that columns() keeps up.
  fillColumns();
  if (!showsWaveform()) return;
  // reach is the sample value that gets to the view's edge: with a height of 100 and a _yMargin of
  // 5 it is 50 / 45, about 1.11. Louder samples are cut there.
  const double baseY = bounds().h / 2, scale = yRange(), reach = baseY / std::max(scale, 1.0);
  const auto heightOf = [&](double sample) { return std::round(baseY + std::clamp(sample, -reach, reach) * scale); };
  const size_t end = size_t(std::clamp(std::ceil(dirty.maxX() - margin()), 0.0, double(_columns.size())));
  Rect run;
  for (size_t column = size_t(std::max(dirty.x - margin(), 0.0)); column < end; ++column) {
    // Silence still gets a line one point high. This also keeps the first column from joining the
    // empty run, whose height is 0.
    const double low = heightOf(_columns[column].low), height = std::max(heightOf(_columns[column].high) - low, 1.0);
    if (low == run.y && height == run.h) {
      ++run.w;
      continue;
    }
    if (!run.empty()) canvas.fill(run, _waveColor);
    run = {margin() + double(column), low, 1, height};
  }
  if (!run.empty()) canvas.fill(run, _waveColor);
}

void KVAudioView::drawLine(ui::Canvas& canvas, wave::Full at, ui::Color color) {
  const double x = std::round(axis().pixelOf(at).x);
  if (x >= 0 && x < bounds().w) canvas.fill(Rect{x, margin(), 1, 2 * yRange()}, color);
}

void KVAudioView::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawGround(canvas);
  drawWaveform(canvas, dirty);
  if (_isDragTarget) canvas.frame(bounds(), responderColor());
}

// Mouse ---------------------------------------------------------------------------------------------------------------

bool KVAudioView::takesPress(const ui::Event& event) {
  if (isContextualMenuEvent(event)) {
    KVView::mouseDown(event);
    return false;
  }
  // The delegate hears of the press even if the view is disabled or in edit mode.
  _delegate->viewTouched(*this);
  if (inEditMode()) resizeViewMouseDown(event);
  return _enabled && !inEditMode();
}

bool KVAudioView::takesDrag(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return false;
  if (inEditMode()) resizeViewMouseDragged(event);
  return _enabled && !inEditMode();
}

// Drops ---------------------------------------------------------------------------------------------------------------

const std::vector<std::string>* KVAudioView::soundFilesOf(const ui::DragInfo& info) const {
  const auto* files = info.data.listFor(ui::Pasteboard::kFiles);
  return files && _delegate->canLoadFile(files->front()) ? files : nullptr;
}

ui::DragOp KVAudioView::draggingUpdated(const ui::DragInfo& info) {
  const bool takes = soundFilesOf(info);
  const int type = dropTypeAt(fromWindow(info.at));
  // Updates can come with each move of the mouse, so a redraw waits for a change of answer or
  // region.
  if (takes != _isDragTarget || type != _dndType) setNeedsDisplay();
  _isDragTarget = takes;
  _dndType = type;
  return takes ? _dropOperation : ui::DragOp::None;
}

void KVAudioView::draggingExited() {
  _isDragTarget = false;
  setNeedsDisplay();
}

bool KVAudioView::performDragOperation(const ui::DragInfo& info) {
  // Takes the mark away even if the drop is refused below.
  draggingExited();
  const auto* files = soundFilesOf(info);
  if (!files) return false;
  // The region is worked out again from the place of the drop, not taken from _dndType.
  _delegate->viewChangedIndexDraggedFilesFromBrowser(_tag, dropTypeAt(fromWindow(info.at)), *files,
                                                     info.data.has("Browser"));
  return true;
}
