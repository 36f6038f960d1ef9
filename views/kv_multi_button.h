#pragma once
#include "views/kv_view.h"

// A row or column of segments, one of them selected. Its value is the segment's number, counted from either end and
// shifted, so that it stands for any small range.
class KVMultiButton : public KVView {
 public:
  enum Ordering { FromFirst = 0, FromLast = 1 };  // the segment that values count from

  explicit KVMultiButton(ui::Rect frame = {});
  void init() override;

  int intValue() const { return _selectedItem; }  // the segment, without ordering and offset
  int selectedValue() const { return valueOfItem(_selectedItem); }
  void setIntValue(int value) override;
  int prevIntValue() const override { return valueOfItem(_prevItem); }
  int undoFlags() const override { return Undoable | PrevIsInt; }
  std::string stringValueForIntValue(int value) const override;

  void addItem(std::string title);
  void putItemAtIndex(std::string title, int index);
  void removeAllItems() { _items.clear(); }
  int numItems() const { return int(_items.size()); }
  void addIconType(Icon type) { _iconTypes.push_back(type); }  // of the next segment, in place of its title
  void removeAllIconTypes() { _iconTypes.clear(); }
  void setOrdering(Ordering ordering) { _ordering = ordering; }
  void setValueOffset(int offset) { _valueOffset = offset; }
  void setReportsAgain(bool reports) { _reportsAgain = reports; }  // also a press on the selected segment
  float buttonWidth() const;
  float buttonHeight() const;

  int styleScope() const override { return style::MultiButtonScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  int subItemIndexAt(ui::Point) const override;
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  bool vertical() const { return _orientation == Vertical; }
  double inset() const;
  int valueOfItem(int item) const;
  int itemOfValue(int value) const;
  ui::Rect selectedRect() const;
  void drawSelection(ui::Canvas&, ui::Color);
  void drawSeparators(ui::Canvas&);
  void drawItems(ui::Canvas&);

  std::vector<std::string> _items;
  std::vector<Icon> _iconTypes;
  Ordering _ordering = FromFirst;
  int _selectedItem = 0, _prevItem = 0, _valueOffset = 0;
  bool _reportsAgain = false;
};
