#pragma once
#include "oc_ctl/tracks/timeline_rules.h"
#include "views/kv_view.h"

// What timelines and their ruler have in common: beats from left to right. Such a view is up to 64,000 pixels wide, so
// it draws what is dirty and no more.
class KVBeatGrid : public KVView {
 public:
  explicit KVBeatGrid(double height) : KVView({0, 0, timeline::Scale().width(), height}) {}

  const timeline::Scale& scale() const { return scale_; }
  virtual void setPixelsPerBeat(double);

  int styleScope() const override { return kTimelineScope; }
  std::vector<int> colorStyleKeys() const override { return {style::MainColor, style::BgColor, style::BorderColor}; }

 protected:
  void drawGround(ui::Canvas&, ui::Rect dirty);
  void drawGrid(ui::Canvas&, ui::Rect dirty, bool withBarNumbers);

 private:
  static constexpr int kTimelineScope = 17;
  timeline::Scale scale_;
};
