/*
 * Holds one menu entry: its text and tag, an optional object value and sub-menu, and a link back
 * to the menu it was added to.
 */
#pragma once
#include <string>

#include "platform/ui/ref.h"
#include "views/object_value.h"

// Declared, not included: kv_menu.h includes this header.
class KVMenu;

// One line of a menu. The title "--" makes it a separator.
class KVMenuItem {
 public:
  explicit KVMenuItem(std::string title, int tag = 0) : _title(std::move(title)), _tag(tag) {}

  const std::string& title() const { return _title; }
  void setTitle(std::string title) { _title = std::move(title); }
  int tag() const { return _tag; }
  void setTag(int tag) { _tag = tag; }
  const ObjectValue& objectValue() const { return _objectValue; }
  void setObjectValue(ObjectValue value) { _objectValue = std::move(value); }
  const ui::Ref<KVMenu>& subMenu() const { return _subMenu; }
  void setSubMenu(ui::Ref<KVMenu> menu) { _subMenu = std::move(menu); }
  bool enabled() const { return _enabled; }
  void setEnabled(bool enabled) { _enabled = enabled; }

  ui::Ref<KVMenu> superMenu() const { return _superMenu.lock(); }
  // An item added to two menus points to the later one.
  void setSuperMenu(const ui::Ref<KVMenu>& menu) { _superMenu = menu; }
  void selectSelf();  // in the menu that it stands in

 private:
  std::string _title;
  int _tag;
  ObjectValue _objectValue;
  ui::Ref<KVMenu> _subMenu;
  // Weak, because the menu owns its items: a strong link back would keep both alive forever.
  std::weak_ptr<KVMenu> _superMenu;
  bool _enabled = true;
};
