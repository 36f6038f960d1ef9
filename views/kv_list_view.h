#pragma once
#include "platform/ui/scroll_view.h"
#include "views/drop_feedback.h"
#include "views/kv_list_item.h"

// Rows that the delegate makes, one below the other; asked for again at each reload.
class KVListView : public KVView, private ViewDelegate {
 public:
  explicit KVListView(ui::Rect frame = {}) : KVListView(frame, false) {}
  ~KVListView() override;
  void init() override;

  void reload();  // keeps its place, and the selected index where it still exists
  int numberOfListItems() const { return int(_items.size()); }
  ui::Ref<KVListItem> listItemAtIndex(int index) const;       // null outside the items
  int indexOfListItem(const KVListItem&) const;               // -1: not in this list
  int indexOfSelectedItem() const { return _selectedIndex; }  // -1: none
  ui::Ref<KVListItem> selectedItem() const { return listItemAtIndex(_selectedIndex); }
  void selectItemAtIndex(int index);  // without a report
  void scrollToItem(int index);
  void setSelectionDrawStyle(KVListItem::SelectionStyle);
  void setScrollerColor(Color color) { setBackgroundColor(color); }
  bool setFileValue(std::string_view key, std::string_view value) override;  // hint: why the list is empty

  void setFrame(ui::Rect) override;
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  bool acceptsFirstResponder() const override { return false; }
  void setPasteboardDataType(std::string type) override;  // items can be dragged to other places in the list
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override { _dropFeedback.hide(); }
  bool performDragOperation(const ui::DragInfo&) override;

  ui::Ref<KVStyleTable> styleTable() override { return KVView::styleTable(); }  // the items' too

  // From the items
  void itemPressed(KVListItem&);
  void itemDragged(KVListItem&);

 protected:
  KVListView(ui::Rect frame, bool horizontal) : KVView(frame), _horizontal(horizontal) {}

 private:
  void viewChangedIntValue(int tag, int value) override { _delegate->viewChangedIntValue(tag, value); }
  void viewChangedIntValueListItem(int tag, int value, KVListItem&) override;
  void viewChangedListItemIntValue(int tag, KVListItem&, int value) override;
  void viewChangedListItemFloatValue(int tag, KVListItem&, float value) override;
  void viewChangedListItemObjectValue(int tag, KVListItem&, const ObjectValue&) override;

  void forgetItems();
  int dropIndexAt(ui::Point) const;

  const bool _horizontal;
  std::vector<ui::Ref<KVListItem>> _items;
  int _selectedIndex = -1, _dropIndex = 0;
  KVListItem::SelectionStyle _selectionDrawStyle = KVListItem::Filled;
  ui::Ref<ui::ScrollView> _scrollView;
  ui::Ref<ui::View> _content;
  DropFeedback _dropFeedback;
  std::string _hint;
};

// The same in columns, side by side.
class KVHorizListView : public KVListView {
 public:
  explicit KVHorizListView(ui::Rect frame = {}) : KVListView(frame, true) {}
};
