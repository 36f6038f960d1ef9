/*
 * Draws push buttons, segmented buttons, menu buttons and a port box in various states onto one
 * sheet. The helpers take a size and a callback that gives the look, add a view for each state and
 * set that state themselves. Sheet::add runs the callback before it returns, so the lambdas may
 * capture locals by reference. A view lands in the row that sheet.row() opened last, so the order
 * of the calls is the order in the picture.
 */
#include "gallery/sheet.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_port_box.h"
#include "views/kv_view_manager.h"

namespace {

using Prepare = std::function<void(KVButton&)>;

// The state is set after `prepare`, so a value or an enabled flag set in `prepare` would be
// overwritten here.
void addButtons(Sheet& sheet, ui::Size size, const Prepare& prepare) {
  const auto state = [&](const char* caption, int value, bool enabled) {
    sheet.add<KVButton>(size, caption, [&](KVButton& button) {
      prepare(button);
      button.setEnabled(enabled);
      button.setIntValue(value);
    });
  };
  state("off", 0, true);
  state("on", 1, true);
  state("disabled", 0, false);
}

void addSegments(Sheet& sheet, ui::Size size, const std::function<void(KVMultiButton&)>& prepare) {
  for (int state = 0; state < 4; ++state) {
    constexpr const char* kCaptions[] = {"first", "middle", "last", "disabled"};
    sheet.add<KVMultiButton>(size, kCaptions[state], [&](KVMultiButton& button) {
      for (const char* title : {"Sine", "Sqr", "Saw", "S&H"}) button.addItem(title);
      prepare(button);
      // States 0 to 3 give the values 0, 1, 3 and 0: the first, second and last of the four
      // segments, then the first again for the disabled button.
      button.setIntValue(state % 3 == 2 ? 3 : state % 3);
      button.setEnabled(state != 3);
    });
  }
}

}  // namespace

Sheet buttonSheet() {
  Sheet sheet("buttons");
  const Corners round{Corner::Rounded, Corner::Rounded, Corner::Rounded, Corner::Rounded};
  const Corners cut{Corner::Cut, Corner::Square, Corner::Square, Corner::Cut};

  sheet.row("Button");
  addButtons(sheet, {60, 18}, [](KVButton& button) { button.setLabel("Loop"); });
  addButtons(sheet, {36, 18}, [](KVButton& button) { button.setIconType(Icon::Play); });
  sheet.add<KVButton>({60, 18}, "long text", [](KVButton& button) { button.setLabel("Randomize All"); });
  sheet.row("Button, tall");
  addButtons(sheet, {60, 30}, [](KVButton& button) { button.setLabel("Record"); });
  sheet.row("Button, flat");
  addButtons(sheet, {60, 15}, [&](KVButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setLabel("Hold");
  });
  addButtons(sheet, {60, 15}, [&](KVButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setCorners(round);
    button.setLabel("Mono");
  });
  addButtons(sheet, {24, 24}, [&](KVButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setCorners(cut);
    button.setIconType(Icon::Record);
  });
  sheet.row("Button, pictures");
  for (const char* name : {"Rec", "Overdub", "Multiply", "Replace", "Undo", "Redo", "Clear"}) {
    // The id of a picture is its index in kViewImages, where the names are composed as "RecOn",
    // "RecOff" and "RecDisabled". The search ends at a match, so a name added to the list above
    // needs an entry there with each of the three endings.
    const auto find = [&](const char* state) {
      int index = 0;
      while (kViewImages[index] != std::string(name) + state) ++index;
      return index;
    };
    // State 0 is off, 1 is on and 2 is disabled. The name stands below the first of the three
    // alone.
    for (int state = 0; state < 3; ++state)
      sheet.add<KVButton>({30, 18}, state ? "" : name, [&](KVButton& button) {
        button.setViewStyle(KVView::Flat);
        button.setDrawBorder(false);
        button.setDrawBackground(false);
        button.setOnImageId(find("On"));
        button.setOffImageId(find("Off"));
        button.setDisabledImageId(find("Disabled"));
        button.setIntValue(state == 1);
        if (state == 2) button.setEnabled(false);
      });
  }
  sheet.row("Checkbox");
  addButtons(sheet, {15, 15}, [](KVButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setupAsCheckbox();
  });

  sheet.row("Segments");
  addSegments(sheet, {140, 18}, [](KVMultiButton&) {});
  sheet.row("Segments, flat");
  addSegments(sheet, {140, 15}, [&](KVMultiButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setCorners(round);
  });
  sheet.row("Column");
  addSegments(sheet, {44, 64}, [](KVMultiButton&) {});
  addSegments(sheet, {44, 60}, [&](KVMultiButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setCorners(round);
  });

  sheet.row("Menu button");
  // Here `prepare` runs last, unlike in addButtons(), so a caller can replace the menu or the
  // value set before it.
  const auto menu = [&](ui::Size size, const char* caption, const std::function<void(KVMenuButton&)>& prepare) {
    sheet.add<KVMenuButton>(size, caption, [&](KVMenuButton& button) {
      button.setKVMenu(KVViewManager::instance().getMenu("noteSeqRunMode"));
      button.setIntValue(2);
      prepare(button);
    });
  };
  menu({100, 18}, "skinned", [](KVMenuButton&) {});
  menu({60, 18}, "narrow", [](KVMenuButton&) {});
  menu({100, 15}, "flat", [](KVMenuButton& button) { button.setViewStyle(KVView::Flat); });
  menu({100, 15}, "flat, border", [](KVMenuButton& button) {
    button.setViewStyle(KVView::Flat);
    button.setDrawBorder(true);
  });
  menu({100, 18}, "disabled", [](KVMenuButton& button) { button.setEnabled(false); });
  menu({30, 18}, "gear", [](KVMenuButton& button) { button.setMenuMode(KVMenuButton::Gear); });
  sheet.row("Port box");
  sheet.add<KVPortBox>({170, 20}, "CV out");
  return sheet;
}
