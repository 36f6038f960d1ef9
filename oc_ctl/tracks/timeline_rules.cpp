/*
 * Converts between pixels and beats on a timeline and decides what a drag, a rubber band or a new
 * recording means for a clip's span. A zoom level gives the pixels per beat, and from these Scale
 * derives beats and grid spacing. Only BeatDrag changes from call to call; the rest answers from
 * its own values and arguments.
 */
#include "oc_ctl/tracks/timeline_rules.h"

#include <algorithm>
#include <cmath>

namespace timeline {

namespace {
// So that a beat's own line counts as that beat, though its x was rounded.
constexpr double kHair = 1e-9;

// pixelsPerBeat must be above 0, or no doubling reaches leastPixels. At 0.3 pixels a minor
// division takes 32 beats (9.6 pixels).
int doubledUntil(int beats, double pixelsPerBeat, double leastPixels) {
  while (beats * pixelsPerBeat < leastPixels) beats *= 2;
  return beats;
}
}  // namespace

double pixelsPerBeatAt(int zoomLevel) {
  static constexpr double kPixels[kMaxZoomLevel + 1] = {16,  12,    9,    6.75, 5,    3.75, 2.8,
                                                        2.1, 1.575, 1.18, 0.88, 0.66, 0.5,  0.3};
  // A level out of range falls back to kFirstZoomLevel instead of the nearest end.
  return kPixels[zoomLevel < 0 || zoomLevel > kMaxZoomLevel ? kFirstZoomLevel : zoomLevel];
}

int Scale::nearestBeatBefore(double x) const {
  return std::max(0, int(std::floor((x - kLeftMargin) / pixelsPerBeat + kHair)));
}

int Scale::nearestBeatAfter(double x) const {
  return std::max(0, int(std::ceil((x - kLeftMargin) / pixelsPerBeat - kHair)));
}

int Scale::beatsPerMinorDiv() const { return doubledUntil(1, pixelsPerBeat, 8); }
int Scale::beatsPerMajorDiv() const { return doubledUntil(beatsPerMinorDiv() * kBeatsPerBar, pixelsPerBeat, 32); }

std::optional<double> autoscrollTarget(double x, double visibleLeft, double visibleWidth, double pixelsPerBeat) {
  // Only the right side has a margin: with a view 800 wide from 0, x = 720 stays and 721 scrolls
  // to 641.
  const double margin = std::trunc(0.1 * visibleWidth);
  if (x >= visibleLeft && x <= visibleLeft + visibleWidth - margin) return {};
  return std::max(0.0, x - margin > pixelsPerBeat ? x - margin : x - pixelsPerBeat);
}

int BeatDrag::beatsFor(double pixels, double pixelsPerBeat) {
  remainder_ += pixels;
  if (std::abs(remainder_) <= pixelsPerBeat) return 0;
  // The cast cuts towards zero, so both directions behave alike: 30 pixels at 12 a beat give 2
  // beats and leave 6.
  const int beats = int(remainder_ / pixelsPerBeat);
  remainder_ -= beats * pixelsPerBeat;
  return beats;
}

std::optional<Span> Span::draggedBy(int beats, DragMode mode) const {
  constexpr double kShortest = 2;
  const bool resizes = mode == DragMode::Start || mode == DragMode::End;
  const Span dragged{mode == DragMode::End ? start : start + beats, mode == DragMode::Start ? end : end + beats};
  if (dragged.start < 0 || (resizes && dragged.end - dragged.start < kShortest)) return {};
  return dragged;
}

bool Span::isCaughtBy(Span band) const {
  return (start >= band.start && start <= band.end) || (end >= band.start && end <= band.end);
}

bool Span::isInTheWayOf(Span recorded) const {
  return recorded.covers(start) || (end > recorded.start && end < recorded.end);
}

}  // namespace timeline
