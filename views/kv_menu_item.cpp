/*
 * Selects an item by its tag through the menu holding it.
 */
#include "views/kv_menu_item.h"

#include "views/kv_menu.h"

void KVMenuItem::selectSelf() {
  if (const auto menu = superMenu()) menu->selectItemWithTag(_tag);
}
