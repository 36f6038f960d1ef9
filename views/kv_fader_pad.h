#pragma once
#include "views/kv_gridded_view.h"

// A fader for a target; the bar shows the current value on its way to it. Quantized, it takes that many steps a unit.
class KVFaderPad : public KVGriddedView {
 public:
  explicit KVFaderPad(ui::Rect frame = {});

  void setTargValueTag(int tag) { _targTag = tag; }
  void setQuantizeTag(int tag) { _quantizeTag = tag; }
  int getNumTags() const override { return 3; }
  int getTagAtIndex(int index) const override;
  int paramTagForCtxMenu() const override { return _targTag; }  // what the hand moves
  void setMinValue(float min);
  void setMaxValue(float max);
  float minValue() const { return _minValue; }
  float maxValue() const { return _maxValue; }
  void setFloatValueForTag(float value, int tag) override;
  void setIntValueForTag(int value, int tag) override { setFloatValueForTag(float(value), tag); }

  int styleScope() const override { return style::FaderPadScope; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;

 private:
  double shareOfValue(float value) const;

  int _targTag = 0, _quantizeTag = 0;
  bool _quantize = false;
  float _minValue = 0, _maxValue = 1, _currValue = 0, _targValue = 0;
};
