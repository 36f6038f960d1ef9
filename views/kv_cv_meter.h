#pragma once
#include "views/kv_view.h"

// A control voltage as a bar from zero, -1 to 1 from end to end.
class KVCvMeter : public KVView {
 public:
  explicit KVCvMeter(ui::Rect frame = {});
  void setMinValue(float min) { _minValue = min; }
  void setMaxValue(float max) { _maxValue = max; }
  void setFloatValue(float) override;
  float floatValue() const { return _value; }
  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  float _minValue = -1, _maxValue = 1, _value = 0;
};
