#pragma once
#include "views/kv_view.h"

class KVListView;

// A row or column of a list. Its delegate is the list, which hands its reports on.
class KVListItem : public KVView {
 public:
  explicit KVListItem(ui::Rect frame = {});

  const std::string& title() const { return _title; }
  virtual void setTitle(std::string title);
  bool selected() const { return _selected; }
  virtual void setSelected(bool selected);
  virtual void layout() { recalcLayout(); }
  void setListView(KVListView* list, int selectionDrawStyle);

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  bool acceptsFirstResponder() const override { return false; }
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;

 protected:
  std::string _title;
  bool _selected = false;

 private:
  KVListView* _listView = nullptr;  // set while the item stands in a list
  int _selectionDrawStyle = 0;
};

// A row with one text.
class KVSimpleListItem : public KVListItem {
 public:
  explicit KVSimpleListItem(ui::Rect frame = {});
  void setFont(const ui::FontAttrs& font) { setFontAttrs(font); }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
};
