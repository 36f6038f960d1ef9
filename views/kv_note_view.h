#pragma once
#include "views/kv_view.h"

// A piano roll of all 128 notes. The delegate holds the notes.
class KVNoteView : public KVView {
 public:
  explicit KVNoteView(ui::Rect frame = {});
  void setCellWidth(double width);  // of a sixteenth
  double widthOfStepForLength(float ticks, float ppqn) const;

  int undoFlags() const override { return Undoable; }  // the delegate knows what was there before
  bool isOpaque() const override { return _bgColor && _bgColor->a == 1; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;

 private:
  double _cellWidth = 32;
};
