#pragma once
#include "oc_ctl/tracks/kv_beat_grid.h"

// The bar numbers above the timelines, and a thumb at the play position. Dragged and let go, the thumb reports its beat
// as a float under the ruler's tag.
class KVTimelineRuler final : public KVBeatGrid {
 public:
  static constexpr double kHeight = 30;
  KVTimelineRuler();

  void showBeat(double beat);  // not while the thumb is held
  ui::Rect wiperRect() const;
  std::string positionText() const;  // "bar:beat" of the thumb, from 1

  bool isOpaque() const override { return true; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;

 private:
  double wiperBeat_ = 0;  // whole while it is dragged
  bool dragging_ = false;
};
