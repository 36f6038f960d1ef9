#pragma once
#include <deque>

#include "views/kv_gridded_view.h"

// A scope: values over time, the newest at the right.
class KVWaveform : public KVGriddedView {
 public:
  explicit KVWaveform(ui::Rect frame = {});
  void addDataPoint(float value);
  void setFloatValue(float value) override { addDataPoint(value); }
  void setMinValue(float min);
  void setMaxValue(float max);
  void animate();  // shows what came since

  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  std::deque<float> _points;
  float _minValue = -1, _maxValue = 1;
  bool _changed = false;
};
