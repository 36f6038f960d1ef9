#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/ui/geometry.h"
#include "platform/ui/ref.h"
#include "views/kv_menu_item.h"
#include "views/view_log.h"

class KVView;

// The choices of a menu button, a context menu or a picker, with the tags that controllers read. One model can serve
// many views: each keeps its own selection by tag.
class KVMenu : public std::enable_shared_from_this<KVMenu>, public ViewLog {
 public:
  explicit KVMenu(int refNum = 0, ui::Size size = {}) : _refNum(refNum), _size(size) {}

  void addItem(ui::Ref<KVMenuItem>);
  ui::Ref<KVMenuItem> addItemWithTitle(std::string title, int tag = 0);
  void removeAllItems();  // the title and tag maps stay until they are built again
  void sortItemsByTitle();

  int numItems() const { return int(_items.size()); }
  ui::Ref<KVMenuItem> itemAtIndex(int index) const;  // null outside the items, as all that search and don't find
  int tagAtIndex(int index) const;                   // -1 without an item
  ui::Ref<KVMenuItem> itemWithTitle(std::string_view title) const;
  ui::Ref<KVMenuItem> itemWithTag(int tag) const;

  void selectItemAtIndex(int index);
  bool selectItem(const KVMenuItem* wanted);  // also inside sub-menus: their entry is selected with them
  bool selectItemWithTag(int tag);
  bool selectItemWithTitle(const std::string& title);
  bool selectItemWithObjectValue(const ObjectValue&);
  int selectedItemIndex() const { return _selectedIndex; }
  ui::Ref<KVMenuItem> selectedItem() const;
  int selectedItemTag() const;  // 0 without a selected item
  std::string selectedItemTitle() const;

  // The maps cover sub-menus and answer the last item of a repeated tag or title; without them a search finds the
  // first.
  void buildIndexingMaps();
  void buildTagToItemMap();
  void buildTitleToItemMap();

  const std::string& menuKey() const { return _menuKey; }
  void setMenuKey(std::string key) { _menuKey = std::move(key); }
  int refNum() const { return _refNum; }
  void setRefNum(int refNum) { _refNum = refNum; }
  ui::Size size() const { return _size; }

  // Pops the menu up; `chosen` is called for a choice that is made while the view lives.
  void openMenuAt(ui::Point inWindow, KVView& forView, std::function<void(const KVMenuItem&)> chosen);

 private:
  template <class Visit>
  void visitItems(const Visit& visit) const;

  std::vector<ui::Ref<KVMenuItem>> _items;
  std::string _menuKey;
  int _refNum;
  ui::Size _size;
  int _selectedIndex = 0;
  bool _hasTitleMap = false, _hasTagMap = false;
  std::unordered_map<std::string, ui::Ref<KVMenuItem>> _title2ItemMap;
  std::unordered_map<int, ui::Ref<KVMenuItem>> _tag2ItemMap;
};
