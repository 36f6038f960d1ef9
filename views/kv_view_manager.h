#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/font_attrs.h"
#include "platform/ui/image.h"
#include "views/fonts.h"
#include "views/kv_menu.h"
#include "views/kv_style_table.h"
#include "views/meter_scale.h"
#include "views/palette.h"
#include "views/port_icons.h"
#include "views/vector_icons.h"
#include "views/view_images.h"

// The look that all views of the process share: colours, fonts, pictures, menus, the root style table.
// Main thread only, after the first call.
class KVViewManager : public ViewLog {
 public:
  static KVViewManager& instance();

  ui::Color getColor(std::string_view key) const { return paletteColor(key); }
  const ui::FontAttrs& getFontAttrs(std::string_view key) const { return namedFont(key); }
  const ui::Ref<KVStyleTable>& styleTable() const { return _styleTable; }

  ui::Ref<KVMenu> getMenu(std::string_view key) const;  // null for an unknown key
  void addMenu(ui::Ref<KVMenu>, const std::string& key);

  ui::Ref<ui::Image> getImage(int index);  // null when there is none
  ui::Ref<ui::Image> iconForCableType(int portType) const;
  void makePortIcons();  // once, at the program's start

 private:
  KVViewManager();

  std::map<std::string, ui::Ref<KVMenu>, std::less<>> _menusByKey;
  struct Slot {
    ui::Ref<ui::Image> image;
    bool loaded = false;
  };
  std::vector<Slot> _images{kNumViewImages};  // read at the first use; a missing file keeps its place
  std::map<int, ui::Ref<ui::Image>> _portIcons;
  ui::Ref<KVStyleTable> _styleTable = KVStyleTable::makeRoot();
};
