#pragma once
#include "views/drop_feedback.h"
#include "views/kv_tab_item.h"
#include "views/kv_view.h"

// Tabs standing on a bar in the selected tab's colour. They can be renamed and dragged into another order; the owner
// moves what they stand for, and then the tab.
class KVTabsButton : public KVView {
 public:
  explicit KVTabsButton(ui::Rect frame = {});
  void init() override;

  void addItem(std::string title, Color color = {});  // its tag is the number of tabs before it
  void addItem(std::string title, Color color, int tag);
  void insertItem(std::string title, int index, Color color, int tag);
  void moveItemAt(int from, int to);
  void removeItemAtIndex(int index);
  void removeAllItems();
  int numTabs() const { return int(_tabItems.size()); }
  ui::Ref<KVTabItem> getTabItem(int index) const;  // null outside the tabs
  ui::Ref<KVTabItem> tabItemWithTag(int tag) const;
  ui::Ref<KVTabItem> tabItemWithTitle(const std::string& title) const;
  void setTitleForItemWithTag(std::string title, int tag);
  void setColorForItemWithTag(Color color, int tag);

  int intValue() const { return _selectedItem; }
  void setIntValue(int index) override;
  void selectTabWithTag(int tag);
  int selectedItemTag() const;  // 0 without a selected tab
  float tabHeight() const { return _tabHeight; }
  void setTabHeight(float height);
  Color colorForItem(int index) const;
  int selectedItemForOffset(double x) const;  // -1 beside the tabs

  void recalcLayout() override;
  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

 private:
  void drawTabItem(ui::Canvas&, int index, double x, bool selected);

  std::vector<ui::Ref<KVTabItem>> _tabItems;
  float _tabHeight = 15;
  int _selectedItem = 0, _itemDragOffset = -1;
  DropFeedback _dropFeedback;
};
