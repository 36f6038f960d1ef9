#pragma once
#include "views/kv_row.h"

// Holds a panel for each step of a chord sequence.
class KVChordRow : public KVRow {
 public:
  using KVRow::KVRow;
  void drawRect(ui::Canvas& canvas, ui::Rect dirty) override { drawColumns(canvas, dirty); }
};
