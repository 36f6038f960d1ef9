#pragma once
#include "views/kv_gridded_view.h"

// Two values at once: dragging sets the target, a ring shows where the current values are on their way to it.
class KVXyPad : public KVGriddedView {
 public:
  explicit KVXyPad(ui::Rect frame = {});

  void setCurrYTag(int tag) { _currYTag = tag; }
  void setTargXTag(int tag) { _targXTag = tag; }
  void setTargYTag(int tag) { _targYTag = tag; }
  int getNumTags() const override { return 4; }
  int getTagAtIndex(int index) const override;
  int paramTagForCtxMenu() const override { return _targXTag; }  // what the hand moves
  void setFloatValueForTag(float value, int tag) override;  // 0 to 1
  ui::Point currPoint() const { return _curr; }
  ui::Point targPoint() const { return _targ; }

  int styleScope() const override { return style::XyPadScope; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;

 private:
  int _currYTag = 0, _targXTag = 0, _targYTag = 0;
  ui::Point _curr, _targ;
};
