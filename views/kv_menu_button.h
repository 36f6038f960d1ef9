#pragma once
#include "views/kv_view.h"

// Shows the selected item of a menu and opens it.
class KVMenuButton : public KVView {
 public:
  enum MenuMode { Title = 0, Gear = 1 };  // what the button shows

  explicit KVMenuButton(ui::Rect frame = {});

  void setKVMenu(ui::Ref<KVMenu>);
  const ui::Ref<KVMenu>& getKVMenu() const { return _kvMenu; }

  // The value is the selected item's tag. It can be set before the menu is there.
  void setIntValue(int tag) override { setIntValueForTag(tag, _tag); }
  void setIntValueForTag(int itemTag, int tag) override;
  void setFloatValueForTag(float, int tag) override {}
  void setObjectValueIndexForTag(const ObjectValue&, int index, int tag) override;
  int intValue() const { return _selectedItemTag; }
  int prevIntValue() const override { return _prevTagValue; }
  int undoFlags() const override { return Undoable | PrevIsInt; }
  std::string stringValueForIntValue(int value) const override;

  // Select without a report; false when the menu has no such item
  bool selectItem(const KVMenuItem*);
  bool selectItemWithTag(int tag);
  bool selectItemWithTitle(const std::string&);
  bool selectItemWithObjectValue(const ObjectValue&);
  ui::Ref<KVMenuItem> selectedItem() const;
  int selectedItemTag() const { return _selectedItemTag; }
  std::string selectedItemTitle() const;
  int numItems() const { return _kvMenu ? _kvMenu->numItems() : 0; }
  void setMenuMode(MenuMode);
  MenuMode menuMode() const { return _menuMode; }

  int styleScope() const override { return style::MenuButtonScope; }
  void setupStyles() override;
  std::vector<int> colorStyleKeys() const override;

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void chooseItem(const KVMenuItem&);  // of its own menu, as the user does
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  void takeTag(int tag);
  double menuOffset() const;

  ui::Ref<KVMenu> _kvMenu;
  int _selectedItemTag = 0, _prevTagValue = 0;
  MenuMode _menuMode = Title;
};
