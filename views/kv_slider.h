/*
 * Holds one value in its own units together with the pixel that shows it. A layout, from init,
 * setFrame or setThumbRatio, has to compute the travel before the mouse can move the thumb.
 */
#pragma once
#include "views/kv_view.h"

// A linear fader. It lies along its longer side.
class KVSlider : public KVView {
 public:
  explicit KVSlider(ui::Rect frame = {});
  void init() override { recalcLayout(); }

  float floatValue() const { return _scaledValue; }
  int intValue() const;
  void setFloatValue(float) override;
  void setIntValue(int value) override { setFloatValue(float(value)); }
  // Needed when the limits or the size change, as the same value may then want another clamp or
  // pixel.
  void rawSetFloatValue(float);  // also when it didn't change
  float minValue() const { return _minValue; }
  float maxValue() const { return _maxValue; }
  void setMinValue(float);
  void setMaxValue(float);
  float pixelValueForFloatValue(float) const;
  float prevFloatValue() const override { return _prevValue; }
  int undoFlags() const override { return Undoable | PrevIsFloat; }

  void setMode(NumberMode mode) { _mode = mode; }
  void setMomentary(bool momentary) { _momentary = momentary; }  // springs back to 0
  void setRoundedThumb(bool rounded) { _roundedThumb = rounded; }
  void setQuantize(float quantize);  // whole numbers only, from 1 on
  float thumbRatio() const { return _thumbRatio; }
  void setThumbRatio(float);  // thumb length as a share of the travel; 1 hides it
  ui::Rect getCurrThumbRect() const;

  int styleScope() const override { return style::SliderScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  void setFrame(ui::Rect) override;
  void recalcLayout() override;
  bool isOpaque() const override { return _bgColor && _bgColor->a == 1; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;

 protected:
  // Runs after the new value is stored, so an override can read it with floatValue.
  virtual void notifyValueChanged();

  bool _dragging = false;

 private:
  double along(const ui::Event&) const;  // the pointer's place on the travel
  void movePixelTo(double pixel);
  // Keeps movePixelTo from dividing by a travel of 0.
  bool canMove() const { return _sliderMaxPixel > 0 && _maxValue > _minValue; }

  float _thumbWidth = 0, _thumbLength = 0, _thumbRatio = 0;
  // _pixelValue is whole after a set but may carry a fraction in a drag. _basePixel is the point
  // on the travel from which the next drag event is measured.
  float _sliderMaxPixel = 0, _pixelValue = 0, _basePixel = 0;  // thumb positions, from 0
  float _scaledValue = 0, _prevValue = 0, _minValue = 0, _maxValue = 1;
  NumberMode _mode = Decimal;
  bool _momentary = false, _roundedThumb = false, _quantize = false;
};
