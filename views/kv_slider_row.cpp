/*
 * Draws a thumb for each visible step and lets the strip beyond them edit which steps play. Values
 * and skips arrive by tag or setter and are kept in _steps as given, apart from rounding; they are
 * scaled to the current range only when drawn. Setters for a single step mark just its column, and
 * drawRect repaints the columns that meet the dirty rect. In the strip, mouseDown picks a marker
 * or toggles a skip, mouseDragged moves the picked marker, and mouseUp ends the drag. Changes are
 * applied here first and then reported to the delegate.
 */
#include "views/kv_slider_row.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "views/fonts.h"
#include "views/kv_image_manager.h"
#include "views/kv_slider_row2.h"
#include "views/numbers.h"
#include "views/palette.h"

using ui::Point;
using ui::Rect;

namespace {

constexpr double kMarkerStripHeight = 12;
const ui::Color kStartMarkerColor = ui::Color::hsb(123 / 360.0, 0.93, 0.66),
                kEndMarkerColor = ui::Color::hsb(359 / 360.0, 1, 1), kSilentThumbColor = ui::Color::white(0.65);

// A row for each LabelDisplayMode. Labels stand so far right of their thumb: among few steps, and among 32.
struct ValueLabels {
  KVSliderRow2::RangeMode range;
  double negative, others, crowdedNegative, crowdedOthers;
};
// Indexed by the mode's number, so the rows must keep the order of the enum.
constexpr ValueLabels kValueLabels[] = {
    {KVSliderRow2::OneOctave, 1, 3, 0, 1},     {KVSliderRow2::TwoOctaves, 1, 3, 0, 1},
    {KVSliderRow2::FourOctaves, 1, 3, 0, 1},   {KVSliderRow2::OneTo16, 3, 3, 3, 3},
    {KVSliderRow2::Bipolar, -3, -2, -2, 0},    {KVSliderRow2::Unipolar, -2, -2, 0, 0},
    {KVSliderRow2::MidiRange, -2, -2, -2, -2},
};
// Gives null for an unknown mode: setLabelDisplayMode then keeps the old range, and
// drawSliderValue draws nothing.
const ValueLabels* valueLabelsFor(int mode) {
  return mode >= 0 && mode < int(std::size(kValueLabels)) ? &kValueLabels[mode] : nullptr;
}

// From the top of the marker's middle round one side to its bottom.
ui::Path halfLens(Rect marker, double middle, double controlX, double edge) {
  ui::Path half;
  half.moveTo({middle, marker.maxY()});
  half.curveTo({controlX, marker.maxY()}, {controlX, marker.maxY() - 2}, {edge, marker.midY()});
  half.curveTo({controlX, marker.y + 2}, {controlX, marker.y}, {middle, marker.y});
  half.close();
  return half;
}

}  // namespace

KVSliderRow::KVSliderRow(Rect frame) : KVView(frame) {
  _bgColor = paletteColor("SeqBlueClr");
  _fontAttrs = _valueFontAttrs = namedFont("SuperWhite");
  setPrimaryColor(ui::Color::hsb(0.9, 0.5, 1));
  // Must follow setPrimaryColor, which sets this colour as well.
  _ledMrkColor = ui::Color::hsb(0.9, 0.5, 0.3);
}

// Values

int KVSliderRow::getTagAtIndex(int index) const {
  const int tags[] = {_tag, _startStepTag, _endStepTag, _skipStepTag, _labelDisplayTag};
  return index >= 0 && index < int(std::size(tags)) ? tags[index] : 0;
}

void KVSliderRow::setIntValueForTag(int value, int tag) {
  if (tag == _currStepTag)
    setCurrStep(value);
  else if (tag == _labelDisplayTag)
    setLabelDisplayMode(value);
}

void KVSliderRow::setIntValueIndexForTag(int value, int index, int tag) {
  // Only the view's own tag has a value for each step; for the other tags the index is dropped.
  tag == _tag ? setSliderValue(float(value), index) : setIntValueForTag(value, tag);
}

void KVSliderRow::setFloatValueIndexForTag(float value, int index, int tag) {
  if (tag == _tag) setSliderValue(value, index);
}

void KVSliderRow::setSliderValue(float value, int step) {
  // Cuts toward zero: 3.7 becomes 3 and -3.7 becomes -3.
  if (_quantise) value = std::trunc(value);
  // NaN has to be refused by name: it differs even from itself, so the comparison would let it
  // through on each call.
  if (!isStep(step) || std::isnan(value) || value == _steps[step].value) return;
  _steps[step].value = value;
  setNeedsDisplay(columnRect(step));
}

void KVSliderRow::setSliderSkipValue(int step, bool skip) {
  // isStep must come first, because the exchange already writes to the array.
  if (isStep(step) && std::exchange(_steps[step].skipped, skip) != skip) setNeedsDisplay(columnRect(step));
}

void KVSliderRow::setSliderSkipValues(std::span<const int> skips) {
  for (int step = 0; step < int(skips.size()); ++step) setSliderSkipValue(step, skips[step] != 0);
}

// Just the colours of two thumbs change, so their rects are enough. A step that doesn't exist,
// such as -1, has an empty rect and leaves no thumb lit.
void KVSliderRow::setCurrStep(int step) {
  for (const int changed : {std::exchange(_activeSlider, step), step}) setNeedsDisplay(thumbRectForSlider(changed));
}

// The steps in between come into the zone, or leave it; all do when it begins or ceases to wrap round.
void KVSliderRow::moveMarker(int& marker, int step) {
  if (!isStep(step) || step == marker) return;
  // Read before the exchange, since marker refers to _startStep or _endStep itself.
  const bool wrapped = _startStep > _endStep;
  const int before = std::exchange(marker, step);
  _steps[step].skipped = false;
  if (wrapped != (_startStep > _endStep)) return setNeedsDisplay();
  // Moving the end from 15 to 10 in a zone that starts at 0 repaints columns 10 to 15.
  for (int between = std::min(before, step); between <= std::max(before, step); ++between)
    setNeedsDisplay(columnRect(between));
}

// With start 12, end 3 and count 16, steps 0 to 3 and 12 to 15 are active. The count matters only
// when the zone wraps.
bool KVSliderRow::stepInActiveZone(int step, int start, int end, int count) {
  if (start <= end) return step >= start && step <= end;
  return (step >= 0 && step <= end) || (step >= start && step < count);
}

// Stored values may lie outside the range, hence the clamp. In a range of -12 to 12, 0 gives 0.5.
// The step must exist.
float KVSliderRow::scaledValue(int step) const {
  return std::clamp((_steps[step].value - _minValue) / (_maxValue - _minValue), 0.f, 1.f);
}

// Look

void KVSliderRow::setNumVisibleSliders(int count) {
  constexpr Pitch kPitches[] = {{16, 31, 16, 15}, {24, 21, 12, 8}, {32, 16, 10, 3}};
  _numVisibleSliders = std::clamp(count, 1, kMaxSteps);
  // A count without an entry keeps the last pitch: 20 after 16 still places steps 31 apart.
  if (const auto pitch = std::ranges::find(kPitches, _numVisibleSliders, &Pitch::steps); pitch != std::end(kPitches))
    _pitch = *pitch;
  setNeedsDisplay();
}

void KVSliderRow::setLabelDisplayMode(int mode) {
  _labelDisplayMode = mode;
  if (const ValueLabels* labels = valueLabelsFor(mode)) {
    // Ranges come from KVSliderRow2, so both kinds of row agree on what a mode means.
    const KVSliderRow2::Range range = KVSliderRow2::rangeOf(labels->range, _minLabelIsOff);
    _minValue = range.min;
    _maxValue = range.max;
    _quantise = range.quantize;
  }
  setNeedsDisplay();
}

void KVSliderRow::setMinLabelIsOff(bool off) {
  _minLabelIsOff = off;
  setLabelDisplayMode(_labelDisplayMode);
}

void KVSliderRow::setType(int rowType) {
  _type = rowType;
  setNeedsDisplay();
}

// Only the brightness is scaled: a colour with brightness 1 gives 0.65 for thumbs that aren't
// current and 0.5 for the line across them.
void KVSliderRow::setPrimaryColor(ui::Color color) {
  const auto dimmed = [&](double by) {
    return ui::Color::hsb(color.hue(), color.saturation(), color.brightness() * by);
  };
  _ledColor = color;
  _ledOffColor = dimmed(0.65);
  _ledMrkColor = dimmed(0.5);
  setNeedsDisplay();
}

void KVSliderRow::setValueLabelHeight(double height) {
  _valueLabelHeight = height;
  // Fetched anew so that a size from an earlier call doesn't linger; with height 0 the font keeps
  // its own size.
  _valueFontAttrs = namedFont("KSliderRowValueFont");
  if (height > 0) _valueFontAttrs.size = height;
  setNeedsDisplay();
}

void KVSliderRow::showStepLabels(bool show) {
  _showStepLabels = show;
  setNeedsDisplay();
}

void KVSliderRow::showValueLabels(bool show) {
  _showValueLabels = show;
  setNeedsDisplay();
}

// Places

Rect KVSliderRow::sliderArea() const {
  // With both kinds of label, a label height of 12 and a view 120 high, 28 are taken: the area
  // starts at 14, is 92 high and ends at 106, where the strip begins.
  const double taken = (_showStepLabels ? kMarkerStripHeight : 0) + (_showValueLabels ? _valueLabelHeight + 4 : 6);
  return {0, _valueLabelHeight > 0 ? _valueLabelHeight + 2 : 4, bounds().w, std::round(bounds().h - taken)};
}

Rect KVSliderRow::thumbRectForSlider(int step) const {
  if (!isStep(step)) return {};
  const Rect area = sliderArea();
  const double height = isSmall() ? 7 : 10;
  // The thumb's own height is taken off first, so the highest value still fits. In an area 92 high
  // that starts at 14, a thumb of 10 at half the range stands at 41 + 14 = 55.
  return {xOf(step), std::trunc((area.h - height) * scaledValue(step)) + area.y, _pitch.sliderWidth, height};
}

Rect KVSliderRow::columnRect(int step) const {
  constexpr double kOverhang = 4;  // of its label
  // Columns overlap their neighbours, so marking one makes drawRect repaint those beside it too.
  return {xOf(step) - kOverhang, 0, _pitch.ctlWidth + 2 * kOverhang, bounds().h};
}

// The left margin isn't subtracted: at each listed pitch, margin and thumb together fit into one
// column width. Rounding down turns a point left of the view into -1, where a plain cast would
// give step 0.
int KVSliderRow::columnAt(Point at) const { return int(std::floor(at.x / _pitch.ctlWidth)); }

// Drawing

void KVSliderRow::drawRect(ui::Canvas& canvas, Rect dirty) {
  if (const auto background = KVImageManager::instance().getImageForSeqType(
          _type, RowBackground::kInFours, _labelDisplayMode, _numVisibleSliders, bounds().size()))
    canvas.image(*background, Point{0, 0});
  if (rowBackgroundHasStepNumbers(_type)) drawStartAndEndStepIndicators(canvas, dirty);
  for (int step = 0; step < _numVisibleSliders; ++step) {
    if (columnRect(step).intersection(dirty).empty()) continue;
    const bool plays = stepInActiveZone(step, _startStep, _endStep, _numVisibleSliders) && !_steps[step].skipped;
    const Rect thumb = thumbRectForSlider(step);
    // Silence goes before position: a skipped step stays pale even while it is the current one.
    canvas.fill(thumb, !plays ? kSilentThumbColor : step == _activeSlider ? _ledColor : _ledOffColor);
    canvas.fill(Rect{thumb.x, thumb.y + (isSmall() ? 3 : 5), thumb.w, 1}, _ledMrkColor);
    if (_showValueLabels) drawSliderValue(canvas, step);
  }
}

void KVSliderRow::drawStartAndEndStepIndicators(ui::Canvas& canvas, Rect dirty) {
  for (const int step : {_startStep, _endStep}) {
    // Except in the crowded layout, the marker starts one pixel further right and is wider.
    const Rect marker{xOf(step) + !isCrowded(), sliderArea().maxY() + 1, isCrowded() ? 12. : 14., kMarkerStripHeight};
    if (marker.intersection(dirty).empty()) continue;
    // Two markers on one step share a single shape, the start's colour on the left half and the
    // end's on the right. Returning here keeps the second pass from painting it again.
    if (_startStep == _endStep) {
      const double middle = marker.x + std::floor(marker.w / 2);
      canvas.fill(halfLens(marker, middle, marker.x + 1, marker.x), kStartMarkerColor);
      canvas.fill(halfLens(marker, middle, middle + 6, marker.maxX()), kEndMarkerColor);
      return drawStepLabelForStep(canvas, step, marker.y);
    }
    canvas.fill(ui::Path::oval(marker), step == _startStep ? kStartMarkerColor : kEndMarkerColor);
    // Comes after the fill, which would otherwise cover the number.
    drawStepLabelForStep(canvas, step, marker.y);
  }
}

void KVSliderRow::drawStepLabelForStep(ui::Canvas& canvas, int step, double y) {
  drawStepNumber(canvas, step, _numVisibleSliders, {xOf(step), y},
                 _numVisibleSliders <= 24 ? _fontAttrs : _valueFontAttrs);
}

void KVSliderRow::drawSliderValue(ui::Canvas& canvas, int step) {
  const ValueLabels* labels = valueLabelsFor(_labelDisplayMode);
  if (!labels) return;
  const ui::FontAttrs& font = isCrowded() ? namedFont("KSliderRowSmallFont") : _valueFontAttrs;
  // Whatever lies within the lowest hundredth of the range counts as off. In a range of 0 to 16, 0
  // shows dashes, while 1 scales to 6 and shows its number.
  if (_minLabelIsOff && int(scaledValue(step) * 100) == 0) return canvas.text("--", {xOf(step) + 6, 0}, font);
  const float value = _steps[step].value;
  char text[24];
  if (_quantise)
    std::snprintf(text, sizeof text, "%d", toInt(value));
  else
    std::snprintf(text, sizeof text, isCrowded() ? "%1.1f" : "%3.2f", value);
  const double offset = value < 0 ? (isCrowded() ? labels->crowdedNegative : labels->negative)
                                  : (isCrowded() ? labels->crowdedOthers : labels->others);
  canvas.text(text, {xOf(step) + offset, 0}, font);
}

// Mouse

void KVSliderRow::mouseDown(const ui::Event& event) {
  const Point at = convert(event);
  const int step = columnAt(at);
  _dragMode = NoDrag;
  // Presses on the thumbs do nothing, and those with Control wait for mouseUp.
  if (event.has(ui::Control) || step < 0 || step >= _numVisibleSliders || at.y <= sliderArea().maxY()) return;
  if (step == _endStep || step == _startStep) {  // on one step the end marker lies on top
    _dragMode = step == _endStep ? EndMarker : StartMarker;
  } else if (event.has(ui::Option) || (event.clicks > 0 && event.clicks % 2 == 0)) {
    // A double click toggles once, because only even click counts get here; a single click needs
    // Option.
    setSliderSkipValue(step, !_steps[step].skipped);
    _delegate->viewChangedIndexIntValueModFlags(_skipStepTag, step, _steps[step].skipped, 0);
  }
}

void KVSliderRow::mouseDragged(const ui::Event& event) {
  const int step = columnAt(convert(event));
  int& marker = _dragMode == EndMarker ? _endStep : _startStep;
  // The height isn't tested, so a drag goes on when the pointer leaves the strip. The delegate
  // hears of it only when the step changes.
  if (_dragMode == NoDrag || event.has(ui::Control) || step < 0 || step >= _numVisibleSliders || step == marker) return;
  // The markers may pass each other, which turns the zone into one that wraps.
  moveMarker(marker, step);
  _delegate->viewChangedIndexIntValueModFlags(_dragMode == EndMarker ? _endStepTag : _startStepTag, 0, step, 0);
}

// With Control the controller opens the contextual menu of what was hit.
void KVSliderRow::mouseUp(const ui::Event& event) {
  _dragMode = NoDrag;
  if (!event.has(ui::Control)) return;
  const Point at = convert(event);
  // Clamped because a release may fall beside the visible columns.
  const int step = std::clamp(columnAt(at), 0, _numVisibleSliders - 1);
  if (at.y <= sliderArea().maxY()) return _delegate->viewChangedIndexFloatValueModFlags(_tag, step, 0, event.mods);
  if (step != _startStep && step != _endStep)
    return _delegate->viewChangedIndexIntValueModFlags(_skipStepTag, step, 0, event.mods);
  _delegate->viewChangedIndexIntValueModFlags(step == _startStep ? _startStepTag : _endStepTag, 0, 0, event.mods);
}
