/*
 * Draws a waveform whose columns are pushed in from outside as pairs of floats.
 * updateAudioSamples() stores the pairs in _points and moves the record line, and fillColumns()
 * later makes one column of each pair. Presses and drags go on to the marker and selection
 * handling of the base class.
 */
#include "views/sampler/kv_audio_waveform2.h"

#include "views/fonts.h"

KVAudioWaveform2::KVAudioWaveform2(ui::Rect frame) : KVMarkedAudioView(frame) {
  _waveColor = {223 / 255.f, 171 / 255.f, 0};
  _dropOperation = ui::DragOp::Copy;
  setValue(SampleBoundsMode, 1);
  for (Text& label : _labels) {
    label.font = namedFont("KGroupTitleFont");
    label.font.color = ui::Color::white(0.75);
  }
}

std::span<const KVAudioView::Value> KVAudioWaveform2::taggedValues() const {
  static constexpr Value kTagged[] = {SampleStart, LoopStart, LoopEnd};
  return kTagged;
}

void KVAudioWaveform2::updateAudioSamples(std::span<const float> values, int startIndex, bool allNew) {
  const int count = int(values.size());
  // Subtracting keeps the test from overflowing, as startIndex + count could.
  if (startIndex < 0 || count > maxNumPoints() - startIndex)
    return error("KVAudioWaveform2 setAudioSamples, size: %d start: %d TOO BIG!\n", count, startIndex);
  // The store only grows. Values left over from a wider view stay in it, and fillColumns() stops
  // before them.
  _points.resize(std::max(_points.size(), size_t(maxNumPoints())));
  std::ranges::copy(values, _points.begin() + startIndex);
  if (allNew) _numPoints = count;
  // Two values make a column: 20 values from index 100 on put the line at column 60.
  _recColumn = (startIndex + count) / 2;
  setNeedsDisplay();
}

void KVAudioWaveform2::fillColumns() {
  _columns.assign(size_t(maxNumPoints() / 2), {});
  for (size_t i = 0; i < std::min(_columns.size(), _points.size() / 2); ++i) {
    // The two ends may come in either order.
    const auto [low, high] = std::minmax(_points[2 * i], _points[2 * i + 1]);
    _columns[i] = {low, high};
  }
}

void KVAudioWaveform2::drawRect(ui::Canvas& canvas, ui::Rect dirty) {
  constexpr ui::Color kPurple{0.5f, 0, 0.5f};
  drawGround(canvas);
  drawLabels(canvas);
  drawWaveform(canvas, dirty);
  drawLine(canvas, axis().fullOf({margin() + _recColumn}), kPurple);
  drawMarkers(canvas);
  drawSelection(canvas);
  drawPlaybackTaps(canvas);
  if (_isDragTarget) canvas.frame(bounds(), responderColor());
}

void KVAudioWaveform2::mouseDown(const ui::Event& event) {
  if (!takesPress(event)) return;
  endSelection();
  takeMarkerOrSelect(convert(event));
}

void KVAudioWaveform2::mouseDragged(const ui::Event& event) {
  if (takesDrag(event)) trackMouse(event);
}
