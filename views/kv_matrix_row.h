#pragma once
#include <cstdint>

#include "views/kv_row.h"

// Cells that are on or off; row 0 is the lowest. A step's value is the mask of its rows that are on.
class KVMatrixRow : public KVRow {
 public:
  explicit KVMatrixRow(ui::Rect frame = {});

  void setNumColsNumRows(int cols, int rows) override;
  int intStepValueAt(int step) const { return step >= 0 && step < _numCols ? int(_masks[step]) : 0; }
  void setIntValueIndexForTag(int value, int index, int tag) override;
  void setRowColorIndex(Color color, int row);
  void setMainLabelIndex(std::string label, int row);
  void setFirstRowNumber(int row) { _firstRowNumber = row; }  // where several stand on each other
  enum LabelMode { NoLabels, RowLabels };
  void setLabelMode(int mode);
  void setPelgramScale(bool pelgram);                         // lines between groups of 16 rows in place of octaves

  int styleScope() const override { return style::MatrixRowScope; }
  int prevIntValueAtIndex(int index) const override { return int(_prevMask); }
  int undoFlags() const override { return Undoable | PrevIsInt; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;

 private:
  double rowHeight() const { return bounds().h / _numRows; }
  void toggleAt(ui::Point);

  struct Row {
    Color color;
    std::string label;
  };
  std::vector<uint32_t> _masks = std::vector<uint32_t>(16);
  uint32_t _prevMask = 0;  // of the step that was changed last
  std::vector<Row> _rows = std::vector<Row>(1);
  int _labelMode = NoLabels, _firstRowNumber = 0, _lastStep = -1, _lastRow = -1;
  bool _pelgramScale = false, _switchesOn = false;
};
