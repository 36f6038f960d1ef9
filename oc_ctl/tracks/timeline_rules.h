#pragma once
#include <optional>

// How beats lie on a timeline, and what may be done to the clips on it.
namespace timeline {

inline constexpr int kLengthInBeats = 4000;
inline constexpr int kBeatsPerBar = 4;     // whatever the clock's metre
inline constexpr double kLeftMargin = 10;  // pixels before beat 0

// Zoom. Level 0 is the closest view.
inline constexpr int kFirstZoomLevel = 1, kMaxZoomLevel = 13;
double pixelsPerBeatAt(int zoomLevel);

struct Scale {
  double pixelsPerBeat = pixelsPerBeatAt(kFirstZoomLevel);

  double width() const { return kLengthInBeats * pixelsPerBeat; }
  double xOf(double beat) const { return kLeftMargin + beat * pixelsPerBeat; }
  // 0 in the margin
  int nearestBeatBefore(double x) const;
  int nearestBeatAfter(double x) const;
  int barStartAt(double x) const { return nearestBeatBefore(x) / kBeatsPerBar * kBeatsPerBar; }
  // The grid: beats from line to line
  int beatsPerMinorDiv() const;
  int beatsPerMajorDiv() const;
  static constexpr int kBeatsPerSuperDiv = 64;
};

// Where the view's left edge goes so that it follows a wiper at `x`; none: the wiper is well in sight.
std::optional<double> autoscrollTarget(double x, double visibleLeft, double visibleWidth, double pixelsPerBeat);

// Turns the pixels of a drag into whole beats, and keeps the rest for the next step.
class BeatDrag {
 public:
  int beatsFor(double pixels, double pixelsPerBeat);

 private:
  double remainder_ = 0;
};

enum class DragMode { Move = 1, Clone = 2, Start = 3, End = 4 };

struct Span {
  double start = 0, end = 0;
  bool operator==(const Span&) const = default;

  bool covers(double beat) const { return start <= beat && beat < end; }
  std::optional<Span> draggedBy(int beats, DragMode) const;  // none: before beat 0, or resized to less than 2 beats
  bool isCaughtBy(Span rubberBand) const;                    // by one of its edges
  bool isInTheWayOf(Span recorded) const;                    // the same, but it may touch
};

// A block of the stack's timeline. Its id is the engine's, from 1.
struct Clip {
  int id = 0, presetId = 0;
  Span span;
  bool operator==(const Clip&) const = default;
};

}  // namespace timeline
