/*
 * Reduces whole or fractional parameter values to one on/off state.
 */
#pragma once
#include "views/kv_view.h"

// A light that follows a parameter.
class KVLed : public KVView {
 public:
  explicit KVLed(ui::Rect frame = {}) : KVView(frame) { _viewStyle = Flat; }
  int intValue() const { return _on; }
  void setIntValue(int value) override;
  // Compared before any conversion to int, so 0.4 lights it; -1 doesn't, though setIntValue(-1)
  // does.
  void setFloatValue(float value) override { setIntValue(value > 0); }
  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  bool _on = false;
};
