#pragma once
#include "platform/midi_bytes.h"
#include "views/kv_row.h"

// A value for each step as a bar, drawn with the mouse.
class KVSliderRow2 : public KVRow {
 public:
  // As the menu "SeqScale". The octaves reach up and down; the custom range keeps the bounds that are set.
  enum RangeMode {
    OneOctave,
    TwoOctaves,
    FourOctaves,
    OneTo16,
    Bipolar,
    Unipolar,
    OneTo4,
    OneTo8,
    OneTo32,
    OneTo64,
    MidiRange,
    CustomRange = 999
  };
  enum LabelMode { Numeric, IntervalNumerals, IntervalNames, NoteNames, Divisions };

  struct Range {
    float min, max;
    bool quantize = true;
  };
  static Range rangeOf(RangeMode, bool minLabelIsOff);  // not of the custom range

  explicit KVSliderRow2(ui::Rect frame = {});

  void setNumColsNumRows(int cols, int rows) override;
  float stepValueAt(int step) const { return step >= 0 && step < _numCols ? _values[step] : 0; }

  void setRangeMode(int mode);
  void setLabelMode(int mode);
  void setMinValue(float min) { setMinValueMaxValueQuantizeNeedsDisplay(min, _maxValue, _quantize, true); }
  void setMaxValue(float max) { setMinValueMaxValueQuantizeNeedsDisplay(_minValue, max, _quantize, true); }
  void setMinValueMaxValueQuantizeNeedsDisplay(float min, float max, bool quantize, bool needsDisplay);
  void setQuantizeMode(int mode);   // not 0: whole numbers
  void setMinLabelIsOff(bool off);  // one more step below the range means off
  void setDrawStripes(bool draw);   // lines at the quarters of the range
  void showValueLabels(bool show);
  void drawGateLabels(bool draw);    // 0 shows "  --"
  void setLedOffColor(Color color);  // of steps that don't play
  float minValue() const { return _minValue; }
  float maxValue() const { return _maxValue; }

  void setRangeModeTag(int tag) { _rangeModeTag = tag; }
  void setLabelModeTag(int tag) { _labelModeTag = tag; }
  void setBaseNoteNumTag(int tag) { _baseNoteNumTag = tag; }
  void setMinValueTag(int tag) { _minValueTag = tag; }
  void setMaxValueTag(int tag) { _maxValueTag = tag; }
  void setQuantizeModeTag(int tag) { _quantizeModeTag = tag; }
  int getNumTags() const override { return KVRow::getNumTags() + 6; }
  int getTagAtIndex(int index) const override;
  void setIntValueForTag(int value, int tag) override { setFloatValueForTag(float(value), tag); }
  void setFloatValueForTag(float value, int tag) override;

  float prevFloatValueAtIndex(int index) const override { return index == _draggedStep ? _prevValue : 0; }
  int undoFlags() const override { return Undoable | PrevIsFloat; }
  int styleScope() const override { return style::SliderRowScope; }
  void setupStyles() override;
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;

 protected:
  void setStepValue(int step, float value) override;
  bool _drawGateLabels = false;

 private:
  ui::Rect barArea() const;
  double yOfValue(float value) const;
  std::string labelFor(float value) const;
  void setStepFrom(ui::Point, int step);

  std::vector<float> _values = std::vector<float>(16);
  float _minValue = -12, _maxValue = 12, _prevValue = 0;
  int _rangeMode = OneOctave, _labelMode = Numeric, _baseNoteNum = midi::kMiddleC, _draggedStep = -1;
  bool _quantize = true, _minLabelIsOff = false, _drawStripes = true, _showValueLabels = true;
  Color _ledOffColor;
  int _rangeModeTag = 0, _labelModeTag = 0, _baseNoteNumTag = 0, _minValueTag = 0, _maxValueTag = 0,
      _quantizeModeTag = 0;
};

// The lanes of a step's timing: gate lengths and the like.
class KVGateRow2 : public KVSliderRow2 {
 public:
  explicit KVGateRow2(ui::Rect frame = {});
  int styleScope() const override { return style::GateRowScope; }
};
