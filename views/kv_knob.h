#pragma once
#include "views/kv_view.h"

// A rotary control, turned by dragging up and down. Its values are kept on the view's own scale (value mode).
class KVKnob : public KVView {
 public:
  enum IndicatorMode { FromMinimum = 0, FromTop = 1 };  // where the arc begins

  explicit KVKnob(ui::Rect frame = {});

  float floatValue() const { return convertInternalValueToExternal(_currValue); }
  int intValue() const;
  void setFloatValue(float) override;  // a value outside the bounds is refused
  void setIntValue(int value) override { setFloatValue(float(value)); }
  void rawSetFloatValue(float internal);
  void setMinValue(float internal);
  void setMaxValue(float internal);
  float minValue() const { return _minValue; }
  float maxValue() const { return _maxValue; }
  float currKnobAngle() const;  // degrees, counter-clockwise from the right
  float prevFloatValue() const override { return convertInternalValueToExternal(_prevCtlValue); }
  int undoFlags() const override { return Undoable | PrevIsFloat; }
  void setIndicatorMode(IndicatorMode);
  void setBackgroundPath(ui::Path path) { _bgPath = std::move(path); }  // until its size changes, as the next
  void setGutterPath(ui::Path path) { _gutterPath = std::move(path); }

  int styleScope() const override { return style::KnobScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  void setFrame(ui::Rect) override;
  void recalcLayout() override;
  bool isOpaque() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  ui::Path valueArc(double radius) const;
  void trackMouse(const ui::Event&);

  float _currValue = 0.5, _prevCtlValue = 0.5, _minValue = 0, _maxValue = 1;
  float _basePixel = 0, _prevAngle = 0;
  float _prevDragValue =
      0;  // what the last step reached: a value that the controller sets meanwhile doesn't disturb it
  bool _dragging = false;
  IndicatorMode _indicatorMode = FromMinimum;
  ui::Path _bgPath, _gutterPath;
};
