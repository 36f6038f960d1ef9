#pragma once
#include "views/kv_view.h"

// Base of the step rows: a column for each step of a sequence, with the part that plays, skipped steps and the step
// that plays now. It takes values under its own tag, a step's index each, and under further tags for the rest.
class KVRow : public KVView {
 public:
  enum DrawMode { Bars = 0, Lines = 2 };  // lines join the values of the steps

  explicit KVRow(ui::Rect frame = {});

  virtual void setNumColsNumRows(int cols, int rows);
  int numCols() const { return _numCols; }
  int numRows() const { return _numRows; }
  int endStep() const { return _endStep; }
  void setStartStep(int step);
  void setEndStep(int step);
  void setCurrStep(int step);
  void setSkip(int step, bool skip);
  bool skipped(int step) const { return step >= 0 && step < _numCols && _skips[step]; }
  bool stepInActiveZone(int step) const;  // a zone whose end lies before its start wraps round

  void setSkipStepTag(int tag) { _skipStepTag = tag; }
  void setStartStepTag(int tag) { _startStepTag = tag; }
  void setEndStepTag(int tag) { _endStepTag = tag; }
  void setCurrStepTag(int tag) { _currStepTag = tag; }
  void setCursorTag(int tag) { _cursorTag = tag; }
  void setStripePatternTag(int tag) { _stripePatternTag = tag; }
  int startStepTag() const { return _startStepTag; }
  int endStepTag() const { return _endStepTag; }
  int getNumTags() const override { return 7; }
  int getTagAtIndex(int index) const override;
  void setIntValueForTag(int value, int tag) override;
  void setIntValueIndexForTag(int value, int index, int tag) override;
  void setFloatValueForTag(float value, int tag) override;
  void setFloatValueIndexForTag(float value, int index, int tag) override;

  void setRedrawOnSetCurrStep(bool redraw) { _redrawOnSetCurrStep = redraw; }
  void setDrawVertStripes(bool draw);  // groups of columns in two shades
  void setStripePattern(int pattern);  // 0 to 4: groups of 1 to 5; 5 to 10: 2+3, 3+4, 4+5, 3+2, 4+3, 5+4
  void setGutterWidth(double width);   // between the columns
  void setFixedCellWidth(double width) { _fixedCellWidth = width; }
  void setDrawMode(int mode);
  double cellWidthForSeqOfSize(int steps) const;

  bool isOpaque() const override { return _bgColor && _bgColor->a == 1; }
  bool acceptsFirstResponder() const override { return false; }
  int subItemIndexAt(ui::Point) const override;  // the column, -1 beside them
  ui::Rect columnRect(int col) const;

 protected:
  virtual void setStepValue(int step, float value) {}
  virtual void setCursor(int) {}
  int contextIndex() const override { return _contextColumn; }
  void mouseDown(const ui::Event&) override;
  void rightMouseDown(const ui::Event&) override;
  double cellWidth() const { return _numCols > 0 ? bounds().w / _numCols : bounds().w; }
  void redrawColumn(int col) { setNeedsDisplay(columnRect(col)); }
  void drawColumns(ui::Canvas&, ui::Rect dirty);        // background and stripes
  std::pair<int, int> columnsIn(ui::Rect dirty) const;  // first, and one past the last

  int _numCols = 16, _numRows = 1;
  int _startStep = 0, _endStep = 15, _currStep = -1;
  int _skipStepTag = 0, _startStepTag = 0, _endStepTag = 0, _currStepTag = 0, _cursorTag = 0, _stripePatternTag = 0;
  int _drawMode = Bars;
  double _gutterWidth = 1;

 private:
  std::vector<bool> _skips = std::vector<bool>(16);
  double _fixedCellWidth = 0;
  int _stripePattern = 3, _contextColumn = 0;
  bool _redrawOnSetCurrStep = true, _drawVertStripes = false;
};
