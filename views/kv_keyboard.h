#pragma once
#include <array>

#include "views/kv_view.h"

// A piano keyboard. Sounding keys are note offsets in slots; the slot is the index of their reports, -1 frees it.
class KVKeyboard : public KVView {
 public:
  enum Mode { Mono = 0, Poly = 1 };
  enum IndexType { SlotIndex = 0, TagIndex = 1 };  // what the reports carry
  static constexpr int kNumSlots = 24;

  explicit KVKeyboard(ui::Rect frame = {});

  void setModeTag(int tag) { _modeTag = tag; }  // its value is a Mode
  void setHoldTag(int tag) { _holdTag = tag; }  // value 1: keys stay down until they are pressed again
  void setOctaveTag(int tag) { _octaveTag = tag; }
  int getNumTags() const override { return 4; }
  int getTagAtIndex(int index) const override;
  void setIntValueForTag(int value, int tag) override;
  void setIntValueIndexForTag(int value, int index, int tag) override;

  void setMode(int mode) { _mode = mode; }
  void setHold(int hold) { _hold = hold; }
  void setNumOctaves(int octaves);
  void setShowKeyLabels(bool show);
  void setValueOffset(int offset) { _valueOffset = offset; }  // added to each key's offset when it is reported
  void setIndexType(IndexType type) { _indexType = type; }

  void addKeyOffset(int noteOffset);
  void clearKeyOffset(int noteOffset);
  void clearAllOffsets();
  bool isSounding(int noteOffset) const;

  void setFrame(ui::Rect) override;
  void recalcLayout() override;
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  int keyAt(ui::Point) const;  // -1 beside the keys

 private:
  static constexpr int kFree = -1000;
  void report(int slot, int value);

  std::array<int, kNumSlots> _offsets;
  int _modeTag = 0, _holdTag = 0, _octaveTag = 0;
  IndexType _indexType = SlotIndex;
  int _mode = Mono, _hold = 0, _baseOctave = 0, _numOctaves = 5, _valueOffset = 0, _pressedKey = -1;
  bool _showKeyLabels = true;
  std::vector<ui::Rect> _keys;  // by note offset
};
