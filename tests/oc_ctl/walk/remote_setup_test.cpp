// A musician makes set-ups for controllers and plays with them.
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/remote/kv_control_list_item.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/ui/text_field.h"
#include "support/udp_peer.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

namespace {

// Makes controller set-ups in their window as a musician would, then plays MIDI or sends OSC to
// see that controls are learned and parameters move. openWindow stores the window in a member, and
// the helpers look for their views inside it by tag, type or key, so it has to run before them and
// again after each restart. Typing, learning and choosing change the set-up on screen, and Save
// writes it as a .qcs file. All those files lie in one folder, which the destructor removes so
// that no set-up reaches the next test.
class RemoteSetup : public Studio {
 protected:
  static constexpr int kAddMenu = 0, kDelete = 1, kInput = 2, kKeysInput = 3, kOscPort = 8, kAuto = 9;  // tags
  ~RemoteSetup() override { std::filesystem::remove_all(setups()); }
  static std::string setups() { return quarlo_model::KaleiFileUtils::getPathnameForControllerSpecs(); }
  static bool isStored(const std::string& name) { return platform::factsOf(setups() + "/" + name + ".qcs").exists; }

  void openWindow() {
    program->menuChosen(kControllerSetup);
    program->finishPass();
    settle();
    window = hand.window("Controller Setup");
    ASSERT_TRUE(window);
  }
  void startAndOpen() {
    startProgram();
    openWindow();
  }
  template <class T>
  T& control(int tag) {
    // The result is dereferenced at once, so a view with this tag and type has to be in the
    // window.
    return *findIn<T>(*window->contentView(), tag);
  }
  void add(const std::string& type) { hand.choose(control<KVMenuButton>(kAddMenu), "Add Setup: " + type); }
  void press(const std::string& button) {
    hand.pressButton(*window, button);
    program->finishPass();
    settle();
  }
  template <class T, class Fits>
  static void visit(ui::View& view, const Fits& fits) {
    // Hidden views are passed over, so a test only finds what a musician could see at that moment.
    if (auto* found = dynamic_cast<T*>(&view); found && !view.hiddenOrInHidden()) fits(*found);
    // Goes through a copy of the list, so the loop holds even if fits changes the views.
    for (const auto& inside : std::vector(view.subviews())) visit<T>(*inside, fits);
  }
  // The name has no tag to look for: it is the first visible text field that can be edited. A
  // set-up must be open, since the result is dereferenced.
  ui::TextField& nameField() {
    ui::TextField* name = nullptr;
    visit<ui::TextField>(*window->contentView(), [&](auto& field) {
      if (field.editable() && !name) name = &field;
    });
    return *name;
  }
  void typeName(const std::string& name) {
    nameField().setText(name);
    // Setting the text is followed by the notice that typing would give, for the window to take up
    // and correct the name.
    nameField().textChanged();
  }
  std::vector<std::string> names() {
    std::vector<std::string> all;
    visit<KVListItem>(*window->contentView(), [&](auto& item) {
      // The rows of controls are list items too, so they are left out and only the titles of the
      // set-ups remain.
      if (!dynamic_cast<KVControlListItem*>(&item)) all.push_back(item.title());
    });
    return all;
  }
  KVListItem* firstSetup() {
    KVListItem* first = nullptr;
    visit<KVSimpleListItem>(*window->contentView(), [&](auto& item) {
      if (!first) first = &item;
    });
    return first;
  }
  KVControlListItem& row(int key) {
    KVControlListItem* found = nullptr;
    visit<KVControlListItem>(*window->contentView(), [&](auto& item) {
      if (item.key == key) found = &item;
    });
    return *found;
  }
  static int numberOf(KVControlListItem& row) {
    return findIn<KVNumberBox>(row, KVControlListItem::NumberTag)->intValue();
  }
  static std::string typeOf(KVControlListItem& row) {
    return findIn<KVMenuButton>(row, KVControlListItem::TypeTag)->selectedItemTitle();
  }
  void learn(int key) { hand.click(*findIn<KVButton>(row(key), KVControlListItem::LearnTag)); }

  ui::Window* window = nullptr;
};

using Names = std::vector<std::string>;

TEST_F(RemoteSetup, APreferenceOffersTheFootController) {
  // The preference has to be stored before the program starts, for the menu to offer this type.
  platform::Settings(folder / "settings").set("EnableVelmora", 1);
  startAndOpen();
  add("Velmora Footcontroller");
  EXPECT_EQ(names(), Names{"Velmora_FC_1"});
  hand.choose(control<KVMenuButton>(kInput), "Keys");
  constexpr int kRecordKey = 10, kUndoKey = 14;
  learn(kRecordKey);
  play({0xB0, 80, 127});
  learn(kUndoKey);
  // A program change carries a single data byte, so the 5 is the number that the row must show.
  play({0xC0, 5});
  EXPECT_EQ(row(kRecordKey).title(), "Record");
  EXPECT_EQ(numberOf(row(kUndoKey)), 5);
  press("Save");
  savePicture(*window, "controller-setup-foot");
  EXPECT_TRUE(isStored("Velmora_FC_1"));
}

TEST_F(RemoteSetup, AKnobOfANewControllerMovesAParameterEverAfter) {
  startAndOpen();
  savePicture(*window, "controller-setup-none");
  add("Generic MIDI");
  EXPECT_EQ(names(), Names{"Generic_MIDI_1"});
  // Without an input the first try to learn brings up a message. Learning works only after "Keys"
  // is chosen, hence the second try.
  hand.pressInDialog("Ok");  // there is no input yet
  learn(1);
  settle();
  hand.choose(control<KVMenuButton>(kInput), "Keys");
  learn(1);
  savePicture(*window, "controller-setup-learning");
  // Status 0xB3 is a control change on channel 4, for controller 21 with value 64. The row takes
  // the 21.
  play({0xB3, 21, 64});
  EXPECT_EQ(typeOf(row(1)), "MIDI CC");
  EXPECT_EQ(numberOf(row(1)), 21);
  savePicture(*window, "controller-setup-learned");
  press("Save");
  EXPECT_TRUE(isStored("Generic_MIDI_1"));
  savePicture(*window, "controller-setup-connected");
  press("Close");
  EXPECT_FALSE(window->visible());

  const char* module = "Qz05_Lfo";
  rack().insertModuleWithRef(module, -1, 0);
  program->finishPass();
  settle();
  const auto level = [&]() -> KVKnob& { return editor(module)->out<KVKnob>("_levelAKnob"); };
  hand.chooseInContextualMenu(level(), "Learn MIDI CC");
  // The first message tells the knob which controller to follow. The value is checked after the
  // second one: 32 / 127 is about 0.25.
  play({0xB0, 21, 64});
  play({0xB0, 21, 32});
  EXPECT_NEAR(level().floatValue(), 32 / 127.f, 0.01f);

  // The link between controller and parameter must come back with the project: 96 / 127 is about
  // 0.76.
  saveAndOpen();
  ASSERT_TRUE(editor(module));
  play({0xB0, 21, 96});
  EXPECT_NEAR(level().floatValue(), 96 / 127.f, 0.01f);

  openWindow();
  learn(1);
  // The second click ends the learning, so the next message goes to the parameter again instead of
  // to the row.
  learn(1);  // on second thoughts
  play({0xB0, 21, 16});
  EXPECT_NEAR(level().floatValue(), 16 / 127.f, 0.01f);
}

TEST_F(RemoteSetup, AllControlsAreLearnedOneAfterTheOther) {
  startAndOpen();
  add("Performance Controller");
  hand.choose(control<KVMenuButton>(kInput), "Keys");
  hand.click(control<KVButton>(kAuto));
  // Row 1 takes controller 7, and its repetition must not fill row 2. Note 36 goes to row 2 and
  // its release is skipped. Program 5 goes to row 3, and a note-on with velocity 0 counts as a
  // release. Controller 9 comes after learning was switched off, so row 4 stays "None".
  play({0xB0, 7, 1});
  play({0xB0, 7, 2});  // the knob still moves
  play({0x90, 36, 100});
  play({0x80, 36, 0});
  play({0xC0, 5});
  play({0x90, 36, 0});  // another way to let it go
  hand.click(control<KVButton>(kAuto));
  play({0xB0, 9, 1});
  EXPECT_EQ(typeOf(row(1)) + typeOf(row(2)) + typeOf(row(3)) + typeOf(row(4)), "MIDI CCMIDI NoteMIDI Prog ChgNone");
  // Three numbers in one: 7 * 10000 + 36 * 100 + 5 is 73605.
  EXPECT_EQ(numberOf(row(1)) * 10000 + numberOf(row(2)) * 100 + numberOf(row(3)), 73605);
  savePicture(*window, "controller-setup-performance");

  // Row 4 gets its type by hand, so the restart below checks chosen and learned rows alike.
  hand.choose(*findIn<KVMenuButton>(row(4), KVControlListItem::TypeTag), "MIDI Prog Chg");
  hand.choose(control<KVMenuButton>(kKeysInput), "Keys");
  press("Save");
  endProgram();
  startAndOpen();
  EXPECT_EQ(control<KVMenuButton>(kKeysInput).selectedItemTitle(), "Keys");
  EXPECT_EQ(typeOf(row(4)), "MIDI Prog Chg");
  EXPECT_EQ(typeOf(row(2)), "MIDI Note");
}

TEST_F(RemoteSetup, NamesAndOscPortsAreTheirOwn) {
  startAndOpen();
  add("OSC Transport");
  EXPECT_EQ(control<KVNumberBox>(kOscPort).intValue(), 2512);
  savePicture(*window, "controller-setup-osc");
  // The slash and the question mark are dropped while typing, which leaves "Tablet".
  typeName("Tab/let?");
  EXPECT_EQ(nameField().text(), "Tablet");
  press("Save");
  add("OSC Transport");
  EXPECT_EQ(names(), (Names{"Tablet", "Transport_OSC_1"}));
  // 2512 is taken by the first set-up, so the second is given the next port.
  EXPECT_EQ(control<KVNumberBox>(kOscPort).intValue(), 2513);
  typeName("Tablet");
  hand.pressInDialog("Ok");  // there is one already
  press("Save");
  // A name that is in use stops the save altogether: nothing is written under the former name
  // either.
  EXPECT_FALSE(isStored("Transport_OSC_1"));
  typeName("Phone");
  press("Save");
  typeName("Watch");
  press("Save");
  EXPECT_TRUE(isStored("Watch"));
  // Saving under a new name moves the set-up, so the file with the former name must be gone.
  EXPECT_FALSE(isStored("Phone"));

  typeName("Clock");
  // Choosing another set-up asks about the unsaved name. Cancel keeps "Clock" open, and closing
  // the window is held back in the same way.
  hand.pressInDialog("Cancel");
  hand.click(*firstSetup());
  EXPECT_EQ(nameField().text(), "Clock") << "it is still being edited";
  hand.pressInDialog("Cancel");
  press("Close");
  EXPECT_TRUE(window->visible());
  hand.pressInDialog("Ok");
  hand.click(control<KVButton>(kDelete));
  EXPECT_EQ(names(), Names{"Tablet"});
  // The set-up is called "Clock" on screen but was last saved as "Watch", and it is that file that
  // has to go.
  EXPECT_FALSE(isStored("Watch"));
  // The running controllers follow the list: only the one for "Tablet" is left.
  EXPECT_EQ(application->getDispatcher().getRemotes().size(), 1u);
  hand.pressInDialog("Ok");
  hand.click(control<KVButton>(kDelete));
  EXPECT_EQ(names(), Names{});
  EXPECT_EQ(application->getDispatcher().getRemotes().size(), 0u);
}

// Renamed, but not saved so: its file and its running controller still have the former name.
TEST_F(RemoteSetup, ARenamedSetupKeepsItsFile) {
  startAndOpen();
  add("Generic MIDI");
  press("Save");
  const std::string first = setups() + "/Generic_MIDI_1.qcs";
  const auto stored = platform::readFile(first, 1 << 20);
  typeName("Old");
  // The new name stays in the list, but the file keeps the old one. Generic_MIDI_1 is therefore
  // still taken, and the next set-up gets number 2.
  hand.pressInDialog("Don't Save");
  add("Generic MIDI");
  EXPECT_EQ(names(), (Names{"Old", "Generic_MIDI_2"}));
  typeName("Generic_MIDI_1");
  hand.pressInDialog("Ok");  // there is one already
  press("Save");
  // The refused save must not have written over the file of the other set-up, so its contents are
  // compared.
  EXPECT_EQ(platform::readFile(first, 1 << 20), stored);
  typeName("New");
  press("Save");
  // Back to "Old", whose file is still Generic_MIDI_1.qcs. Saving it now writes Old.qcs and takes
  // the former file away.
  hand.click(*firstSetup());
  press("Save");
  for (const char* name : {"Old", "New"}) EXPECT_TRUE(isStored(name)) << name;
  EXPECT_FALSE(isStored("Generic_MIDI_1"));
}

TEST_F(RemoteSetup, OscIsLearnedBeforeTheSetupIsSaved) {
  startAndOpen();
  add("OSC Transport");
  const unsigned port = UdpPeer::freePort();
  control<KVNumberBox>(kOscPort).setActiveValue(float(port));
  learn(2);
  settle();
  const UdpPeer tablet;
  using namespace std::string_literals;
  // A datagram may be lost or come before anyone listens, and the sender is not told, so it is
  // sent again and again.
  for (int i = 0; i < 20; ++i) {
    // OSC pads its strings to multiples of four bytes: "/2/go" takes eight, ",f" takes four, and
    // 3f 80 00 00 is the float 1. The s suffix keeps the zero bytes, at which a plain C string
    // would end.
    tablet.send(port, "/2/go\0\0\0,f\0\0\x3f\x80\0\0"s);
    settle();
  }
  std::string address;
  visit<ui::TextField>(row(2), [&](auto& field) { address += field.text(); });
  EXPECT_EQ(address, "/2/go");
}

TEST_F(RemoteSetup, WhatCannotBeSavedStaysChangedAndWhatIsDamagedStaysOut) {
  startAndOpen();
  add("Generic MIDI");
  press("Save");
  // A folder that is not empty stands where the file should go, so writing it fails.
  std::filesystem::create_directories(setups() + "/Full.qcs/disk");
  typeName("Full");
  hand.pressInDialog("Ok");
  press("Save");
  settle();
  // The former file may go only after the new one is written, so it is still there after the
  // failure.
  EXPECT_TRUE(isStored("Generic_MIDI_1"));
  hand.pressInDialog("Cancel");
  press("Close");
  EXPECT_TRUE(window->visible()) << "still to be saved";
}

}  // namespace
