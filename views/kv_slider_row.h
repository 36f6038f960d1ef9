#pragma once
#include <array>
#include <span>

#include "views/kv_view.h"

// Up to 32 steps of a sequence, each a thumb as high as its value. From the bottom: the values' labels, the thumbs, and
// a strip with the steps' numbers. Values only come from the model; the user drags the markers of the first and the
// last step in the strip, and skips steps there.
class KVSliderRow : public KVView {
 public:
  static constexpr int kMaxSteps = 32;
  enum LabelDisplayMode { OneOctave, TwoOctaves, FourOctaves, OneTo16, Bipolar, Unipolar, MidiRange };

  explicit KVSliderRow(ui::Rect frame = {});

  void setStartStepTag(int tag) { _startStepTag = tag; }
  void setEndStepTag(int tag) { _endStepTag = tag; }
  void setSkipStepTag(int tag) { _skipStepTag = tag; }
  void setCurrStepTag(int tag) { _currStepTag = tag; }
  void setLabelDisplayTag(int tag) { _labelDisplayTag = tag; }
  int getNumTags() const override { return 5; }
  int getTagAtIndex(int index) const override;
  void setIntValueForTag(int value, int tag) override;
  void setIntValueIndexForTag(int value, int index, int tag) override;
  void setFloatValueIndexForTag(float value, int index, int tag) override;

  // Steps that it doesn't have are ignored.
  void setSliderValue(float value, int step);
  void setSliderSkipValue(int step, bool skip);
  void setSliderSkipValues(std::span<const int>);
  void setCurrStep(int step);
  void setStartStep(int step) { moveMarker(_startStep, step); }  // its step is skipped no longer
  void setEndStep(int step) { moveMarker(_endStep, step); }
  int activeSlider() const { return _activeSlider; }
  int startStep() const { return _startStep; }
  int endStep() const { return _endStep; }
  static bool stepInActiveZone(int step, int start, int end, int count);  // one that ends before it starts wraps round

  void setNumVisibleSliders(int count);  // 16, 24 and 32 have a pitch of their own
  int numVisibleSliders() const { return _numVisibleSliders; }
  void setLabelDisplayMode(int mode);  // and with it the range
  void setMinLabelIsOff(bool off);     // one more step below the range means off
  bool quantise() const { return _quantise; }
  void setType(int rowType);  // see RowBackground
  void setPrimaryColor(ui::Color);
  void setValueLabelHeight(double height);
  void showStepLabels(bool show);
  void showValueLabels(bool show);

  ui::Rect thumbRectForSlider(int step) const;
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;

 private:
  struct Step {
    float value = 0;
    bool skipped = false;
  };
  struct Pitch {
    int steps;
    double ctlWidth, sliderWidth, leftMargin;
  };
  enum DragMode { NoDrag, StartMarker, EndMarker };

  static bool isStep(int step) { return step >= 0 && step < kMaxSteps; }
  void moveMarker(int& marker, int step);
  float scaledValue(int step) const;  // 0 to 1

  bool isSmall() const { return bounds().h < 100; }
  bool isCrowded() const { return _numVisibleSliders >= kMaxSteps; }
  double xOf(int step) const { return step * _pitch.ctlWidth + _pitch.leftMargin; }
  ui::Rect sliderArea() const;
  ui::Rect columnRect(int step) const;
  int columnAt(ui::Point) const;  // may lie beside the visible ones

  void drawStartAndEndStepIndicators(ui::Canvas&, ui::Rect dirty);
  void drawStepLabelForStep(ui::Canvas&, int step, double y);
  void drawSliderValue(ui::Canvas&, int step);

  std::array<Step, kMaxSteps> _steps;
  Pitch _pitch{16, 31, 16, 15};
  int _numVisibleSliders = 16, _activeSlider = 0, _startStep = 0, _endStep = 15;
  int _type = 0, _labelDisplayMode = OneOctave;
  float _minValue = -12, _maxValue = 12;
  bool _quantise = true, _minLabelIsOff = false, _showStepLabels = true, _showValueLabels = true;
  double _valueLabelHeight = 12;
  DragMode _dragMode = NoDrag;
  ui::Color _ledColor, _ledOffColor, _ledMrkColor;
  ui::FontAttrs _valueFontAttrs;
  int _startStepTag = 0, _endStepTag = 0, _skipStepTag = 0, _currStepTag = 0, _labelDisplayTag = 0;
};
