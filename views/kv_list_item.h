#pragma once
#include "views/kv_view.h"

class KVListView;
namespace ui {
class TextControl;
}

// A row or column of a list. Its delegate is the list, which hands its reports on.
class KVListItem : public KVView {
 public:
  enum SelectionStyle { Filled = 0, Framed = 1, Unmarked = 2 };

  explicit KVListItem(ui::Rect frame = {});

  const std::string& title() const { return _title; }
  virtual void setTitle(std::string title);
  bool selected() const { return _selected; }
  virtual void setSelected(bool selected);
  virtual void layout() { recalcLayout(); }
  void setListView(KVListView* list, SelectionStyle);

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  bool acceptsFirstResponder() const override { return false; }
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;

 protected:
  // A text that can't be edited, made at the first call
  template <class Field>
  void addText(ui::Ref<Field>& field, ui::Rect place, double size, ui::Color color, unsigned resizeMask = 0) {
    if (!field) addCaption(field = ui::make<Field>(place), size, color, resizeMask);
  }
  std::string _title;
  bool _selected = false;

 private:
  void addCaption(const ui::Ref<ui::TextControl>&, double size, ui::Color, unsigned resizeMask);

  KVListView* _listView = nullptr;  // set while the item stands in a list
  SelectionStyle _selectionDrawStyle = Filled;
};

// A row with controls: what they report, the list's delegate hears with the row.
class KVPanelListItem : public KVListItem, private ViewDelegate {
 public:
  using KVListItem::KVListItem;
  ui::Ref<KVStyleTable> styleTable() override { return KVView::styleTable(); }

 protected:
  template <class T>
  void add(ui::Ref<T>& view, ui::Rect place, ui::Color background, unsigned resizeMask = 0) {
    view = ui::make<T>(place);
    view->setBackgroundColor(background);
    view->setResizeMask(resizeMask);
    addSubview(view);
  }
  template <class T>
  void addControl(ui::Ref<T>& view, int tag, ui::Rect place, ui::Color background, unsigned resizeMask = 0) {
    add(view, place, background, resizeMask);
    view->setTag(tag);
    view->setDelegate(this);
    if constexpr (requires { view->setValueYOffset(0); }) view->setValueYOffset(int(place.h - 12) / 2);
  }
  void viewChangedIntValue(int tag, int value) override { _delegate->viewChangedIntValueListItem(tag, value, *this); }
};

// A row with one text.
class KVSimpleListItem : public KVListItem {
 public:
  explicit KVSimpleListItem(ui::Rect frame = {});
  void setFont(const ui::FontAttrs& font) { setFontAttrs(font); }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
};
