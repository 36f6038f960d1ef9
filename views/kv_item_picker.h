#pragma once
#include "views/drop_feedback.h"
#include "views/kv_view.h"

// A list of presets or the like. Its delegate owns the items; the picker's tag tells it which picker asks.
class KVItemPicker : public KVView {
 public:
  explicit KVItemPicker(ui::Rect frame = {});

  void setRefNum(int refNum) { setTag(refNum); }
  int numItems() const { return _delegate->numItemsForPicker(_tag); }
  int selectedItem() const { return _selectedItem; }
  void setSelectedItem(int item);
  bool isMovingItem() const { return _movingItem; }  // it is selected for that, without a word to the delegate
  void setIntValue(int value) override { setSelectedItem(value); }
  float itemHeight() const { return _itemHeight; }
  void setItemHeight(float height);
  void setEnablePlaylist(bool enable);                    // play counts and loops beside each item
  void setIsBigPresetPicker(bool big);                    // two lines an item
  void setAllowsMove(bool allow) { _allowMove = allow; }  // by the handle at the right
  void setAllowEdit(bool allow) { _editAllowed = allow; }
  void setAllowDoubleClick(bool allow) { _allowDoubleClick = allow; }
  void setPlayTimeMenu(ui::Ref<KVMenu> menu) { _playTimeMenu = std::move(menu); }
  void setLoopCountMenu(ui::Ref<KVMenu> menu) { _loopCountMenu = std::move(menu); }

  bool isOpaque() const override { return true; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override { _movingItem = false; }
  int subItemIndexAt(ui::Point) const override;
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

  // Of an item
  ui::Rect itemRect(int item) const;
  ui::Rect playCountRect(int item) const;
  ui::Rect loopButtonRect(int item) const;

 private:
  void drawItem(ui::Canvas&, int item, double y, ui::Color text, bool moveIcon);
  void drawLoop(ui::Canvas&, int item);
  bool playlistPressed(ui::Point, int item);
  void showMenu(const ui::Ref<KVMenu>&, int item, int selectedTag);

  int _selectedItem = 0, _itemDragOffset = -1;
  float _itemHeight = 20;
  bool _enablePlaylist = false, _isBigPresetPicker = false;
  bool _allowMove = false, _movingItem = false, _editAllowed = false, _allowDoubleClick = false;
  ui::Ref<KVMenu> _playTimeMenu, _loopCountMenu;
  DropFeedback _dropFeedback;
};
