/*
 * Fills one window with controls in many states, such as on, disabled, radio and too long, and
 * takes a picture of it. The test itself checks only the picture's size and the hue at one point;
 * the rest is for the eye, in a file written when pictures() names a folder. The outline among the
 * controls gets its rows from Tree, so Tree must be there for as long as it is the source.
 */
#include <gmock/gmock.h>

#include "platform/ui/buttons.h"
#include "platform/ui/color_well.h"
#include "platform/ui/indicators.h"
#include "platform/ui/outline_view.h"
#include "platform/ui/pop_up_button.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_field.h"
#include "platform/ui/theme.h"
#include "platform/ui/window.h"
#include "support/qt_app.h"

namespace ui {
namespace {

// Items are shared pointers to Node, passed through OutlineItem without their type. Only pointers
// made here may come back, since at() casts without a check.
struct Tree : OutlineSource {
  struct Node {
    std::string name;
    std::vector<Ref<Node>> inside;
  };
  Node root{"", {}};
  Tree() {
    for (const char* name : {"Factory Modules", "User Modules", "Home"}) {
      auto folder = std::make_shared<Node>(Node{name, {}});
      for (int i = 0; i < 6; ++i)
        folder->inside.push_back(std::make_shared<Node>(Node{std::string(name) + " " + std::to_string(i), {}}));
      root.inside.push_back(folder);
    }
  }
  // No item means the root, so the methods below need no case of their own for the top level.
  Node& at(const OutlineItem& item) { return item ? *std::static_pointer_cast<Node>(item) : root; }
  int numberOfChildren(const OutlineItem& item) override { return int(at(item).inside.size()); }
  OutlineItem child(int index, const OutlineItem& item) override { return at(item).inside[size_t(index)]; }
  bool isExpandable(const OutlineItem& item) override { return !at(item).inside.empty(); }
  void drawItem(const OutlineItem& item, Canvas& canvas, Rect cell, bool) override {
    canvas.text(at(item).name, {cell.x, theme::centredY(cell.y, cell.h, theme::font())}, theme::font());
  }
};

using ControlsPicture = QtTest;

TEST_F(ControlsPicture, ShowsEveryPlainControl) {
  auto panel = make<View>(Rect{0, 0, 520, 330});
  // Answers the view with its own class, so that setters of that class can follow in the same
  // line.
  auto add = [&](auto view) {
    panel->addSubview(view);
    return view;
  };
  auto ok = add(make<PushButton>(Rect{420, 10, 90, 24}, "OK"));
  ok->setKey(Return);
  add(make<PushButton>(Rect{320, 10, 90, 24}, "Cancel"));
  add(make<PushButton>(Rect{220, 10, 90, 24}, "Disabled"))->setEnabled(false);
  add(make<CheckBox>(Rect{10, 290, 150, 20}, "Reset on stop"))->setOn(true);
  add(make<CheckBox>(Rect{10, 266, 150, 20}, "Check for updates"));
  auto radio = add(make<CheckBox>(Rect{10, 242, 150, 20}, "More stable sync"));
  radio->setRadio(true);
  radio->setOn(true);
  auto tighter = add(make<CheckBox>(Rect{10, 218, 150, 20}, "Tighter sync"));
  tighter->setRadio(true);
  // Disabled and on at once: the picture has to show both.
  auto off = add(make<CheckBox>(Rect{10, 194, 150, 20}, "Not available"));
  off->setEnabled(false);
  off->setOn(true);
  add(make<PopUpButton>(Rect{170, 288, 150, 24}))->setTitles({"Inherit", "Custom"});
  add(make<TextField>(Rect{170, 256, 150, 22}))->setText("A name that is far too long for it");
  auto right = add(make<TextField>(Rect{170, 228, 150, 22}));
  right->setText("0.50");
  right->setAlign(TextField::Align::Right);
  add(make<TextField>(Rect{170, 200, 150, 22}))->setPlaceholder("Search");
  add(make<ColorWell>(Rect{170, 168, 52, 24}))->setColor({0.9f, 0.55f, 0.1f});
  add(make<ProgressBar>(Rect{232, 174, 88, 12}))->setValue(40);
  add(make<TextView>(Rect{10, 50, 150, 130}))
      ->setText("Comment.\nSeveral lines, broken at words, as long as there is room for them in here.");
  auto tabs = add(make<TabView>(Rect{170, 50, 150, 110}));
  tabs->addPage("Preset", make<TextView>(Rect{}));
  tabs->addPage("MIDI", make<View>(Rect{}));
  // It is destroyed before panel, which was declared earlier and still holds the outline through
  // the scroll view. That is why the source is taken away at the end.
  Tree tree;
  auto scroll = add(make<ScrollView>(Rect{330, 50, 180, 262}));
  scroll->setBackgroundColor(theme::kField);
  scroll->setScrollers(false, true);
  auto outline = make<OutlineView>(Rect{0, 0, 180, 10});
  scroll->setDocumentView(outline);
  outline->setSource(&tree);
  // With two of three folders open there are 3 + 2 * 6 = 15 rows, the selected one inside the
  // first folder.
  outline->setExpanded(tree.root.inside[0], true);
  outline->setExpanded(tree.root.inside[1], true);
  outline->select(tree.root.inside[0]->inside[1]);

  auto window = Window::open({520, 330}, "Controls");
  window->setContentView(panel);
  window->show();
  App::pump();
  const auto picture = window->picture();
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->size(), (Size{520, 330}));
  // The well spans 170 to 222 across and 168 to 192 up, counted from the bottom as frames are. The
  // hue of its colour is (0.55 - 0.1) / (0.9 - 0.1) / 6 = 0.094.
  EXPECT_NEAR(picture->colorAt({180, 180}).hue(), 0.094, 0.01) << "the colour well shows its colour";
  if (!pictures().empty()) picture->save(pictures() + "/controls.png");
  outline->setSource(nullptr);
}

}  // namespace
}  // namespace ui
