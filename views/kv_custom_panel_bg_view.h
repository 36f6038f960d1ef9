#pragma once
#include "views/kv_view.h"

// The ground on which the controls of a custom panel stand.
class KVCustomPanelBgView : public KVView {
 public:
  using KVView::KVView;
  bool isOpaque() const override { return _bgColor.has_value(); }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas& canvas, ui::Rect dirty) override {
    if (_bgColor) canvas.fill(dirty, *_bgColor);
  }
};
