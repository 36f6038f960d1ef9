/*
 * Up to eight offsets are kept by local step, 0 to 7, and shown as diamonds that the mouse can
 * drag. The view answers to two tags, its own for the offsets and a second one for the groove
 * length. Reports from the contextual menu add the base index to the local step, so that they name
 * an entry of the longer parameter.
 */
#pragma once
#include <array>
#include <cmath>

#include "views/kv_view.h"

// The groove of eight sixteenths: a diamond for each, dragged sideways, in percent of a step. It shows the entries from
// baseIndex on of a longer parameter; steps past the groove's length are grey.
class KVTimingScale : public KVView {
 public:
  static constexpr int kMaxSteps = 8;

  explicit KVTimingScale(ui::Rect frame = {});
  void init() override;

  int numTimeDivisions() const { return _numTimeDivisions; }
  // The lower limit keeps stepWidth from dividing by zero, the upper one keeps steps inside the
  // arrays: 0 becomes 1 and 12 becomes 8.
  void setNumTimeDivisions(int count) { _numTimeDivisions = limitIntValue(count, 1, kMaxSteps); }
  void setColor(ui::Color color) { setMainColor(color); }  // of the diamonds
  void setFirstStepFixed(bool fixed) { _firstStepFixed = fixed; }
  void setStartingStepLabelNum(int num) { _startingStepLabelNum = num; }
  void setBaseIndex(int index) { _baseIndex = index; }
  void setGrooveLenTag(int tag) { _grooveLenTag = tag; }
  void setGrooveLength(int beats);
  // The step is not checked, so callers must stay within 0 to 7.
  float timingOffset(int step) const { return _timingOffsets[step]; }
  void setTimingOffsetAtIndex(float percent, int step);
  void setAllTimingValues(const std::array<float, kMaxSteps>&);

  int getNumTags() const override { return 2; }
  int getTagAtIndex(int index) const override { return index == 0 ? _tag : index == 1 ? _grooveLenTag : 0; }
  void setIntValueForTag(int value, int tag) override;
  void setFloatValueIndexForTag(float value, int index, int tag) override;

  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override {}
  void rightMouseDown(const ui::Event&) override;
  int subItemIndexAt(ui::Point) const override;  // the step

 protected:
  // With a base index of 8, a menu on local step 3 reports index 11.
  int contextIndex() const override { return _baseIndex + _contextStep; }

 private:
  enum Mark { Down, Mid, Up, Off };
  void drawDiamond(ui::Canvas&, ui::Point, Mark);
  // Whole pixels only: a width of 100 with 8 steps gives 12, which leaves 4 pixels over.
  double stepWidth() const { return std::trunc(bounds().w / _numTimeDivisions); }
  // Only step 0 can be locked in place.
  bool canMove(int step) const { return step > 0 || !_firstStepFixed; }

  std::array<float, kMaxSteps> _timingOffsets{};
  std::array<double, kMaxSteps> _diamondXLocations;  // left edges as last drawn
  double _horizonY = 0, _mouseDownX = 0;
  int _numTimeDivisions = kMaxSteps, _baseIndex = 0, _startingStepLabelNum = 1, _grooveLength = 1, _grooveLenTag = 0;
  int _trackingDiamond = -1, _contextStep = 0;
  bool _firstStepFixed = false;
};
