/*
 * Keeps a menu's items and which one is selected, finds items by index, title, tag or value, and
 * pops the menu up. Selection is an index per menu; for an item in a sub-menu, every menu on the
 * way to it stores its own index, and selectedItem follows that chain down. The title and tag maps
 * are snapshots, to be built again after items, titles or tags change. A popup works on a copy of
 * the item lists, so a choice still finds its item.
 */
#include "views/kv_menu.h"

#include <strings.h>
#include <algorithm>

#include "platform/ui/menus.h"
#include "views/kv_view.h"

using ui::Ref;

void KVMenu::addItem(Ref<KVMenuItem> item) {
  // The link is null unless a shared pointer already owns the menu, so create the menu with
  // make_shared before adding items.
  item->setSuperMenu(weak_from_this().lock());
  _items.push_back(std::move(item));
}

Ref<KVMenuItem> KVMenu::addItemWithTitle(std::string title, int tag) {
  auto item = std::make_shared<KVMenuItem>(std::move(title), tag);
  addItem(item);
  return item;
}

void KVMenu::removeAllItems() {
  _items.clear();
  _selectedIndex = -1;
}

void KVMenu::sortItemsByTitle() {
  // Ignores case, and equal titles keep their order. The selected index stays where it is,
  // whatever item moves there.
  std::stable_sort(_items.begin(), _items.end(),
                   [](const auto& a, const auto& b) { return strcasecmp(a->title().c_str(), b->title().c_str()) < 0; });
}

Ref<KVMenuItem> KVMenu::itemAtIndex(int index) const {
  return index >= 0 && index < numItems() ? _items[index] : nullptr;
}

int KVMenu::tagAtIndex(int index) const {
  const auto item = itemAtIndex(index);
  return item ? item->tag() : -1;
}

Ref<KVMenuItem> KVMenu::itemWithTitle(std::string_view title) const {
  const auto found = std::ranges::find_if(_items, [&](const auto& item) { return item->title() == title; });
  return found == _items.end() ? nullptr : *found;
}

Ref<KVMenuItem> KVMenu::itemWithTag(int tag) const {
  // Once built, the map alone answers: an item added later isn't found by tag until the next
  // build.
  if (_hasTagMap) {
    const auto found = _tag2ItemMap.find(tag);
    return found == _tag2ItemMap.end() ? nullptr : found->second;
  }
  // All items of this level come before those in sub-menus, even if a sub-menu stands earlier in
  // the list.
  const auto found = std::ranges::find_if(_items, [&](const auto& item) { return item->tag() == tag; });
  if (found != _items.end()) return *found;
  for (const auto& item : _items)
    if (auto inside = item->subMenu() ? item->subMenu()->itemWithTag(tag) : nullptr) return inside;
  return nullptr;
}

void KVMenu::selectItemAtIndex(int index) {
  if (index >= 0 && index < numItems())
    _selectedIndex = index;
  else
    error("KVMenu: bad setSelItem: %d", index);
}

bool KVMenu::selectItem(const KVMenuItem* wanted) {
  if (!wanted) return false;
  for (int i = 0; i < numItems(); ++i) {
    const auto& sub = _items[i]->subMenu();
    // An entry with a sub-menu can't be selected itself; it stands for what is inside. Indexes are
    // set on the way back from a match, so a failed search changes no menu. Item 1 in the sub-menu
    // of entry 2 leaves 1 there and 2 here.
    if (sub ? sub->selectItem(wanted) : _items[i].get() == wanted) {
      _selectedIndex = i;
      return true;
    }
  }
  return false;
}

bool KVMenu::selectItemWithTag(int tag) {
  // The map gives one item for the tag, which is then found by identity. The loop below takes the
  // first match in list order, going into sub-menus as it meets them.
  if (_hasTagMap) return selectItem(itemWithTag(tag).get());
  for (int i = 0; i < numItems(); ++i) {
    const auto& sub = _items[i]->subMenu();
    if (sub ? sub->selectItemWithTag(tag) : _items[i]->tag() == tag) {
      _selectedIndex = i;
      return true;
    }
  }
  return false;
}

bool KVMenu::selectItemWithTitle(const std::string& title) {
  // This builds the tag map too, so from the first call on itemWithTag and selectItemWithTag also
  // use theirs.
  if (!_hasTitleMap) buildIndexingMaps();
  const auto found = _title2ItemMap.find(title);
  return found != _title2ItemMap.end() && selectItem(found->second.get());
}

bool KVMenu::selectItemWithObjectValue(const ObjectValue& value) {
  // Looks at this level alone, not into sub-menus.
  const auto found = std::ranges::find_if(_items, [&](const auto& item) { return item->objectValue() == value; });
  if (found == _items.end()) return false;
  _selectedIndex = int(found - _items.begin());
  return true;
}

Ref<KVMenuItem> KVMenu::selectedItem() const {
  if (_selectedIndex < 0) return nullptr;
  if (_selectedIndex >= numItems()) {
    // An empty menu with index 0 is the normal state of a new one, so it gives no warning.
    if (numItems() > 0)
      warn("KVMenu: bad setSelItem: %d itemCount: %d self: %p", _selectedIndex, numItems(),
           static_cast<const void*>(this));
    return nullptr;
  }
  const auto& item = _items[_selectedIndex];
  return item->subMenu() ? item->subMenu()->selectedItem() : item;
}

int KVMenu::selectedItemTag() const {
  const auto item = selectedItem();
  return item ? item->tag() : 0;
}

std::string KVMenu::selectedItemTitle() const {
  const auto item = selectedItem();
  return item ? item->title() : "";
}

template <class Visit>
void KVMenu::visitItems(const Visit& visit) const {
  // An entry comes before its sub-menu's items, and later visits overwrite earlier ones in the
  // maps.
  for (const auto& item : _items) {
    visit(item);
    if (item->subMenu()) item->subMenu()->visitItems(visit);
  }
}

void KVMenu::buildIndexingMaps() {
  buildTitleToItemMap();
  buildTagToItemMap();
}

void KVMenu::buildTagToItemMap() {
  _hasTagMap = true;
  _tag2ItemMap.clear();
  visitItems([this](const Ref<KVMenuItem>& item) { _tag2ItemMap[item->tag()] = item; });
}

void KVMenu::buildTitleToItemMap() {
  _hasTitleMap = true;
  _title2ItemMap.clear();
  visitItems([this](const Ref<KVMenuItem>& item) { _title2ItemMap[item->title()] = item; });
}

namespace {

// A menu's items as they were when it opened: its owner may change the model meanwhile.
struct Shown {
  // Shared ownership keeps the item alive even if the menu drops it while open.
  Ref<KVMenuItem> item;
  std::vector<Shown> sub;
};

std::vector<Shown> shownItems(const KVMenu& menu) {
  std::vector<Shown> shown;
  for (int i = 0; i < menu.numItems(); ++i) {
    const auto item = menu.itemAtIndex(i);
    shown.push_back({item, item->subMenu() ? shownItems(*item->subMenu()) : std::vector<Shown>()});
  }
  return shown;
}

// Keeps the order and nesting of `shown`, so that a path into the entries is also a path into the
// copy.
std::vector<ui::MenuEntry> menuEntries(const std::vector<Shown>& shown) {
  std::vector<ui::MenuEntry> entries;
  for (const auto& [item, sub] : shown)
    entries.push_back(
        {.title = item->title(), .tag = item->tag(), .enabled = item->enabled(), .sub = menuEntries(sub)});
  return entries;
}

}  // namespace

void KVMenu::openMenuAt(ui::Point inWindow, KVView& forView, std::function<void(const KVMenuItem&)> chosen) {
  auto shown = shownItems(*this);
  auto entries = menuEntries(shown);
  ui::popUpMenu(std::move(entries), inWindow, forView,
                [view = forView.weak_from_this(), shown = std::move(shown), chosen](const std::vector<int>& path) {
                  // The lock holds the view for the whole callback, so `chosen` may use a plain
                  // pointer to it.
                  const auto owner = view.lock();
                  if (!owner || path.empty()) return;
                  // One index for each level: {2, 0} is the first line in the sub-menu of the
                  // third.
                  const Shown* line = &shown.at(path[0]);
                  for (size_t i = 1; i < path.size(); ++i) line = &line->sub.at(path[i]);
                  chosen(*line->item);
                });
}
