#pragma once
#include <vector>

#include "views/kv_view.h"

// Two octaves of keys, one above the other, with a marker that follows the mouse.
class KVVertKeyboard : public KVView {
 public:
  explicit KVVertKeyboard(ui::Rect frame = {});

  void setModeTag(int tag) { _modeTag = tag; }
  void setHoldTag(int tag) { _holdTag = tag; }
  void setOctaveTag(int tag) { _octaveTag = tag; }
  void setInputOffsetTag(int tag) { _inputOffsetTag = tag; }
  int getNumTags() const override { return 5; }
  int getTagAtIndex(int index) const override;
  void setIntValueForTag(int value, int tag) override;
  void setIntValueIndexForTag(int value, int index, int tag) override;  // its own tag: the offset in a slot; -1: none

  int numNotes() const;
  int noteOffset() const { return _noteOffset; }  // of the marker, from the middle key
  void clearAllOffsets();

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;

 private:
  double cellHeight() const;

  std::vector<int> _offsets;
  int _modeTag = 0, _holdTag = 0, _octaveTag = 0, _inputOffsetTag = 0;
  int _mode = 0, _hold = 0, _baseOctave = 0, _noteOffset = 0;
};
