#pragma once
#include "views/kv_row.h"

// The steps' numbers, with markers for the first and the last step that play, skips, and a cursor for recording.
// Markers are dragged; a double-click or an option-click skips a step.
class KVStepLabelRow : public KVRow {
 public:
  explicit KVStepLabelRow(ui::Rect frame = {});

  void setShowCursor(bool show);
  ui::Rect startStepRect() const { return columnRect(_startStep); }
  ui::Rect endStepRect() const { return columnRect(_endStep); }

  int styleScope() const override { return style::StepLabelRowScope; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;

 protected:
  void setCursor(int step) override;

 private:
  enum Drag { NoDrag, StartMarker, EndMarker };
  Drag _drag = NoDrag;
  int _cursor = 0, _stepBefore = 0;
  bool _showCursor = false;
};
