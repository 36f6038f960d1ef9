/*
 * Draws item pickers, tab buttons and list views filled with made-up entries. One delegate,
 * Presets, answers the questions of both the pickers and the lists, and uses the tag of a list to
 * decide which kind of rows it gets. The views hold no data of their own here, so the delegate
 * must live until the sheet is saved.
 */
#include "gallery/sheet.h"
#include "views/kv_item_picker.h"
#include "views/kv_list_view.h"
#include "views/kv_project_list_item.h"
#include "views/kv_tabs_button.h"
#include "views/palette.h"

namespace {

// It has no state: each answer is computed from the item, the column or the tag of the list. The
// number of items must match the number of names in labelForItem(), which are indexed without a
// check.
struct Presets : ViewDelegate {
  int numItemsForPicker(int) override { return 5; }
  std::string labelForItem(int item, int column, int) override {
    constexpr const char* kNames[] = {"Intro", "Verse with a long name indeed", "Break", "Chorus", "Outro"};
    return column == 0 ? kNames[item] : column == 1 ? std::to_string(item + 1) : column == 5 ? "4" : "";
  }
  std::optional<ui::Color> colorForItem(int item, int) override { return ui::Color::hsb(item * 0.17, 0.7, 0.9); }
  // Items 0 to 4 get 0, 1, 2, 3 and 0, so each combination of the two lowest bits turns up.
  int flagsForItem(int item, int) override { return item % 4; }
  // The counts are 0, 1, -1, 3 and 4; item 2 stands for the negative case.
  int loopCountForItem(int item, int) override { return item == 2 ? -1 : item; }

  int numRowsForListView(KVListView&) override { return 4; }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView& list) override {
    if (list.tag() == 0) {
      auto item = ui::make<KVSimpleListItem>();
      item->setTitle("Row " + std::to_string(row + 1));
      return item;
    }
    auto item = ui::make<KVProjectListItem>(ui::Rect{0, 0, 260, 45});
    item->layout();
    item->setTitle("Night Drive " + std::to_string(row + 1));
    item->setDate("12 Mar 2025");
    item->setPath("Music/Projects");
    return item;
  }
  // The heights go with the rows made above: 45 is also the height of the frame given to a project
  // item.
  double heightForRow(int, KVListView& list) override { return list.tag() == 0 ? 24 : 45; }
};

}  // namespace

Sheet listSheet() {
  // Static because the views get its address and are drawn by Sheet::save(), after this function
  // has returned.
  static Presets presets;
  Sheet sheet("lists");
  sheet.row("Picker");
  const auto picker = [&](const char* caption, const std::function<void(KVItemPicker&)>& prepare) {
    sheet.add<KVItemPicker>({180, 180}, caption, [&](KVItemPicker& picker) {
      picker.setDelegate(&presets);
      picker.setBackgroundColor(paletteColor("k3StackBg"));
      picker.setDetail1Color(paletteColor("k3StackMod"));
      picker.setDetail2Color(paletteColor("k3MainSel"));
      picker.setSelectedItem(1);
      prepare(picker);
    });
  };
  picker("compact", [](KVItemPicker&) {});
  picker("compact, flat", [](KVItemPicker& picker) { picker.setViewStyle(KVView::Flat); });
  picker("big", [](KVItemPicker& picker) {
    picker.setIsBigPresetPicker(true);
    picker.setItemHeight(30);
    picker.setAllowsMove(true);
  });
  picker("playlist", [](KVItemPicker& picker) {
    picker.setIsBigPresetPicker(true);
    picker.setItemHeight(30);
    picker.setEnablePlaylist(true);
  });

  sheet.row("Tabs");
  // The same five tabs are drawn at two widths, to show how they share too little room. `count`
  // may be at most the number of names below.
  const auto tabs = [&](double width, const char* caption, int count) {
    sheet.add<KVTabsButton>({width, 23}, caption, [&](KVTabsButton& tabs) {
      tabs.setBackgroundColor(paletteColor("k3StackBg"));
      constexpr const char* kNames[] = {"Drums", "Bass", "Lead Synth", "Pads", "Voices"};
      for (int i = 0; i < count; ++i) tabs.addItem(kNames[i], ui::Color::hsb(i * 0.17, 0.35, 0.7));
      tabs.setIntValue(1);
    });
  };
  tabs(380, "room enough", 5);
  tabs(180, "squeezed", 5);

  sheet.row("List");
  for (const auto style : {KVListItem::Filled, KVListItem::Framed, KVListItem::Unmarked})
    sheet.add<KVListView>({160, 110}, "selection style " + std::to_string(style), [&](KVListView& list) {
      list.setDelegate(&presets);
      list.setSelectionDrawStyle(style);
      // The delegate supplies the rows, so it is set before reload(), and a row is selected once
      // the rows are there.
      list.reload();
      list.selectItemAtIndex(1);
    });
  sheet.add<KVListView>({260, 110}, "projects", [&](KVListView& list) {
    // The tag comes before the delegate and reload(), because Presets reads it to choose the kind
    // and height of the rows.
    list.setTag(1);
    list.setDelegate(&presets);
    list.reload();
    list.selectItemAtIndex(0);
  });
  return sheet;
}
