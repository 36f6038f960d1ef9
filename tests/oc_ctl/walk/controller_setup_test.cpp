// From a keyboard that was just plugged in to a knob of it that moves a parameter.
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/remote/setup_types.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/remote/kv_control_list_item.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "oc_ctl/support/studio.h"

namespace {

class ControllerSetup : public Studio {
 protected:
  ControllerSetup() { startProgram(); }
  // Removes the folder of stored setups, so that a keyboard saved here isn't known to the next
  // test.
  ~ControllerSetup() override {
    std::filesystem::remove_all(quarlo_model::KaleiFileUtils::getPathnameForControllerSpecs());
  }
  template <class T>
  static void all(ui::View& view, std::vector<T*>& found) {
    // A match is added before its subviews are searched, so indices follow the order of the view
    // tree. A hidden subview is left out with everything inside it; the view that the search
    // starts from isn't checked.
    if (auto* one = dynamic_cast<T*>(&view)) found.push_back(one);
    for (const auto& inside : view.subviews())
      if (!inside->hidden()) all(*inside, found);
  }
  // Needs window to be set, as it goes through that window's content view.
  template <class T>
  std::vector<T*> all() {
    std::vector<T*> found;
    all(*window->contentView(), found);
    return found;
  }
  ui::Window* window = nullptr;
};

TEST_F(ControllerSetup, MakesAKeyboardKnown) {
  program->menuChosen(kControllerSetup);
  settle();
  window = hand.window("Controller Setup");
  ASSERT_TRUE(window);
  savePicture(*window, "controllers-none");
  hand.choose(*all<KVMenuButton>().at(0), "Add Setup: Generic MIDI");
  ASSERT_EQ(all<KVSimpleListItem>().size(), 1u);
  EXPECT_EQ(all<KVSimpleListItem>()[0]->title(), "Generic_MIDI_1");
  auto rows = all<KVControlListItem>();
  ASSERT_GT(rows.size(), 8u);

  // Learning needs to know the device.
  hand.pressInDialog("Ok");
  hand.click(*findIn<KVButton>(*rows[0], KVControlListItem::LearnTag));
  run(0.2);
  EXPECT_EQ(findIn<KVButton>(*rows[0], KVControlListItem::LearnTag)->intValue(), 0);
  hand.choose(*findIn<KVMenuButton>(*window->contentView(), 2), "Keys");

  // One after the other: a knob that goes on moving isn't taken for the next.
  hand.click(*findIn<KVButton>(*window->contentView(), 9));
  // Controller 74 sends three values and 75 sends one. If each message filled a row, the second
  // row would get 74 again instead of 75.
  for (const uint8_t value : {1, 2, 3}) play({0xB0, 74, value});
  play({0xB0, 75, 1});
  EXPECT_EQ(findIn<KVNumberBox>(*rows[0], KVControlListItem::NumberTag)->intValue(), 74);
  EXPECT_EQ(findIn<KVNumberBox>(*rows[1], KVControlListItem::NumberTag)->intValue(), 75);
  hand.click(*findIn<KVButton>(*window->contentView(), 9));
  savePicture(*window, "controllers");
  hand.pressButton(*window, "Save");
  settle();

  rack().insertModuleWithRef("Qz05_Lfo", -1, 0);
  program->finishPass();
  settle();
  auto& level = editor("Qz05_Lfo")->out<KVKnob>("_levelAKnob");
  hand.chooseInContextualMenu(level, "Learn MIDI CC");
  // The first message teaches the knob its controller and the second moves it: 32 of 127 is about
  // 0.252.
  play({0xB0, 74, 64});
  play({0xB0, 74, 32});
  EXPECT_NEAR(level.floatValue(), 32 / 127.f, 0.01f);

  // The answer is prepared before the click that asks for it. After that the list of setups must
  // be empty.
  hand.pressInDialog("Ok");
  hand.click(*findIn<KVButton>(*window->contentView(), 1));
  run(0.2);
  EXPECT_TRUE(all<KVSimpleListItem>().empty());
  // With the mapping still in force, 127 would turn the knob to 1. It has to stay at about 0.252.
  play({0xB0, 74, 127});
  EXPECT_NEAR(level.floatValue(), 32 / 127.f, 0.01f) << "nobody listens to it any more";
}

}  // namespace
