#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/ui/geometry.h"

namespace ui {

class View;

struct MenuEntry {
  std::string title;  // "--": a line
  int tag = 0;
  bool enabled = true;
  bool checked = false;
  std::string keys;  // in a menu bar: "Ctrl+Shift+S"
  std::vector<MenuEntry> sub;
};

// `chosen` gets the index at each level, outermost first; it is not called when the menu is dismissed or the owner
// gone.
void popUpMenu(std::vector<MenuEntry>, Point inWindow, View& owner, std::function<void(std::vector<int> path)> chosen);

}  // namespace ui
