/*
 * Parses descriptions of views from text and checks the frames, titles and actions that come out.
 * Mistakes don't stop the parser with an exception but are gathered as texts, so a test of a good
 * description first checks that there are none. Views are then found by the outlet name in the
 * text, either as plain views or as a wanted class.
 */
#include "platform/ui/interface_file.h"

#include <gmock/gmock.h>

#include "platform/ui/buttons.h"
#include "platform/ui/panel.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_field.h"
#include "platform/ui/view_classes.h"

namespace ui {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The text counts from the top left, while frames count y from the bottom, so each expected y
// comes from the height of the view around it.
TEST(InterfaceFile, PlacesRowsAndColumnsFromTheTopLeft) {
  auto file = InterfaceFile::parse(R"(
# A comment.
View _body 300x100
  row 8,6 gap=8
    column
      TextField  _name 80x20 text="Lead Synth" plain=yes
      row
        CheckBox _a 20x16 text="#1"  # the rest is a comment
        CheckBox _b 20x10
    column
      PushButton _go 60x24 action=goAction text="Go"
  View _scope 200,6 90x84 fix=lrtb
)",
                                   "Test.view");
  EXPECT_THAT(file.mistakes(), ElementsAre());
  ASSERT_EQ(file.views().size(), 1u);
  struct Case {
    const char* outlet;
    Rect frame;
  };
  // In a body of 100, the row begins at 100 - 6 = 94, so "_name" of 20 is at 74. "_a" follows 4
  // below: 74 - 4 - 16 = 54. "_b" is centred beside it: 54 + (16 - 10) / 2 = 57. "_go" is at 8 +
  // 80 + 8 = 96 across.
  for (const Case& c : {Case{"_name", {8, 74, 80, 20}}, Case{"_a", {8, 54, 20, 16}}, Case{"_b", {32, 57, 20, 10}},
                        Case{"_go", {96, 70, 60, 24}}, Case{"_scope", {200, 10, 90, 84}}})
    EXPECT_EQ(file.find(c.outlet)->frame(), c.frame) << c.outlet;
  EXPECT_EQ(file.out<TextField>("_name")->text(), "Lead Synth");
  EXPECT_EQ(file.out<CheckBox>("_a")->title(), "#1");

  file.views()[0]->setFrameSize({400, 150});
  EXPECT_EQ(file.find("_go")->frame(), (Rect{96, 120, 60, 24})) << "stays at the top left";
  // Held at all four edges, it takes up the whole growth of 100 by 50.
  EXPECT_EQ(file.find("_scope")->frame(), (Rect{200, 10, 190, 134})) << "grows";

  int pressed = 0;
  file.onAction("goAction", [&] { ++pressed; });
  file.out<PushButton>("_go")->press();
  EXPECT_EQ(pressed, 1);
}

TEST(InterfaceFile, ReportsMistakesWithTheirLine) {
  struct Case {
    const char* text;
    const char* mistake;
  };
  // Empty lines count, as the fourth case shows. There "_c" covers "_b" by a single pixel, and in
  // the third "_b" ends at 55 of 50.
  const Case cases[] = {
      {"View _a 50x50\n  KVNob _b", "T.view:2: unknown class 'KVNob'"},
      {"View _a 50x50\n  View _a 10x10", "T.view:2: a second '_a'"},
      {"View _a 50x50\n  View _b 45,0 10x10", "T.view:2: _b leaves _a"},
      {"View _a 50x50\n  View _b 10x10\n\n  View _c 9,9 10x10", "T.view:4: _c lies over _b"},
      {"View _a 50x50 colour=red", "T.view:1: View has no 'colour'"},
      {"View _a 50x50 10*10", "T.view:1: can't read '10*10'"},
      {"View _a 50x50\n\tView _b 10x10", "T.view:2: a tab"},
      {"row\n  View _a 5x5", "T.view:1: a row lies in no view"},
  };
  for (const Case& c : cases) {
    const auto file = InterfaceFile::parse(c.text, "T.view");
    ASSERT_FALSE(file.mistakes().empty()) << c.text;
    EXPECT_THAT(file.mistakes()[0], HasSubstr(c.mistake));
  }
  // The same overlap is no mistake when the view says that it is meant.
  EXPECT_THAT(InterfaceFile::parse("View _a 50x50\n  View _b 10x10\n  View _c 9,9 10x10 over=yes", "").mistakes(),
              ElementsAre());
  // Here the message has the file's name without folder or line.
  EXPECT_THAT(InterfaceFile::load("/nowhere/Lfo.view").mistakes(), ElementsAre("Lfo.view: can't be read"));
}

TEST(InterfaceFile, AMissingOutletStillAnswersAView) {
  auto file = InterfaceFile::parse("View _a 50x50\n  CheckBox _b 10x10", "T.view");
  // The caller gets a text field in no other view, not a null pointer, and the same one at the
  // next call, so what was set on it stays.
  const auto knob = file.out<TextField>("_b");  // of another class
  knob->setTag(7);
  EXPECT_EQ(file.out<TextField>("_b")->tag(), 7) << "always the same one";
  EXPECT_EQ(knob->superview(), nullptr);
  EXPECT_FALSE(file.has("_c"));
}

TEST(InterfaceFile, FillsPagesOfATabView) {
  auto file = InterfaceFile::parse(R"(
Panel _panel 300x200 title="Preferences"
  TabView _tabs 300x200
    View _midi title="MIDI"
      CheckBox _on 4,4 text="On"
    View - title="Audio"
)",
                                   "T.view");
  EXPECT_THAT(file.mistakes(), ElementsAre());
  const auto tabs = file.out<TabView>("_tabs");
  EXPECT_EQ(tabs->pageCount(), 2);
  EXPECT_EQ(file.find("_midi")->frame().w, 300);
  // Neither page states a size: the tab view gives it, and what was placed 4 from the top must
  // keep that distance.
  EXPECT_EQ(file.find("_on")->frame().maxY(), file.find("_midi")->frame().h - 4) << "still at the top";
}

}  // namespace
}  // namespace ui
