// The patchbay editor with the real dispatcher and engine.
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/song/song_fixture.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_field.h"
#include "views/kv_menu_button.h"

namespace {

// Changes ports, devices and buses in the patchbay dialog and checks what becomes of sounding
// notes, of the menus and of the next start. edit() opens the dialog, hands one page to the test
// and saves; offers() then looks for a port in a strip's menu. On a page, the same index among the
// text fields and the device menus means the same port. The tests that expect a message after Save
// answer two dialogs in turn, without edit().
class PatchbayEditor : public Song {
 protected:
  // The setup is a file that outlives the program, so it is removed for the next test. remove_all
  // also takes the folder that the last test puts at that path.
  ~PatchbayEditor() override {
    std::filesystem::remove_all(quarlo_model::KaleiFileUtils::getPathnameForPatchbaySetup());
  }
  void edit(int page, const std::function<void(ui::View&)>& change) {
    // This must be set before the command below, which opens the dialog.
    hand.inNextDialog([&](ui::Window& window) {
      auto& tabs = *allIn<ui::TabView>(*window.contentView()).at(0);
      tabs.selectPage(page);
      change(*tabs.subviews().at(size_t(page)));
      savePicture(window, "patchbay");
      hand.pressButton(window, "Save");
    });
    command(kPatchbaySetup);
    run(0.3);
  }
  bool offers(const std::string& name) {
    return strip().out<KVMenuButton>("_midiOutputMenu").getKVMenu()->itemWithTitle(name) != nullptr;
  }
  static constexpr int kAudioOutPage = 1, kMidiOutPage = 3, kMidiBusPage = 5;
};

TEST_F(PatchbayEditor, APortGetsAnotherNameAndDeviceWhileANoteSounds) {
  const uint32_t synth = midi->addDestination("Organ"), other = midi->addDestination("Other");
  run(0.3);
  session().navigateToView(Panel::Mixer);
  hand.choose(strip().out<ui::View>("_midiOutputMenu"), "Organ");
  addModule("Qz05_MonoNote");
  KCTransportCtlr& bar = session().transportCtlr();
  bar.viewChangedFloatValue(bar.tagOf("_bpmNumBox"), 10);  // a note lasts for seconds
  command(kStartStop);
  // The mask drops the channel, so 0x93 counts as 0x90, a note-on.
  const auto notes = [this](uint32_t device, int status) {
    int sounding = 0;
    for (const auto& message : midi->sent(device)) sounding += (message.bytes[0] & 0xF0) == status;
    return sounding;
  };
  ASSERT_EQ(notes(synth, 0x90), 1);
  edit(kMidiOutPage, [](ui::View& page) {
    const auto names = allIn<ui::TextField>(page);
    const auto row = size_t(std::ranges::find(names, "Organ", &ui::TextField::text) - names.begin());
    names.at(row)->setText("Bass");
    KVMenuButton& device = *allIn<KVMenuButton>(page).at(row);
    device.chooseItem(*device.getKVMenu()->itemWithTitle("Other"));
  });
  // At 10 beats a minute a beat lasts 6 seconds, so the note still sounds when the port changes
  // its device. The note-off must go where the note-on went.
  EXPECT_EQ(notes(synth, 0x80), 1);
  // Four beats a second, so the run that follows has time for new notes.
  bar.viewChangedFloatValue(bar.tagOf("_bpmNumBox"), 240);
  run(1);
  EXPECT_GT(notes(other, 0x90), 0);
  midi->addDestination("Third");
  run(0.3);
  EXPECT_EQ(strip().out<KVMenuButton>("_midiOutputMenu").selectedItemTitle(), "Bass");
  endProgram();
  startProgram();
  EXPECT_TRUE(offers("Bass"));
}

TEST_F(PatchbayEditor, APortThatIsNamedAfterAnUnpluggedDeviceTakesTheNextOnesName) {
  const uint32_t organ = midi->addDestination("Organ");
  midi->addDestination("Other");
  run(0.3);
  midi->remove(organ);
  run(0.3);
  size_t row = 0;
  edit(kMidiOutPage, [&](ui::View& page) {
    const auto names = allIn<ui::TextField>(page);
    row = size_t(std::ranges::find(names, "Organ", &ui::TextField::text) - names.begin());
    KVMenuButton& device = *allIn<KVMenuButton>(page).at(row);
    EXPECT_EQ(device.selectedItemTitle(), "Offline");
    // Only the device is chosen and the text is left alone. The port still had its old device's
    // name, so it must be called Synth when the dialog is opened again.
    device.chooseItem(*device.getKVMenu()->itemWithTitle("Synth"));
  });
  edit(kMidiOutPage, [&](ui::View& page) { EXPECT_EQ(allIn<ui::TextField>(page).at(row)->text(), "Synth"); });
}

TEST_F(PatchbayEditor, APedalThatIsDownIsLetGoOnTheDeviceThatAPortLeaves) {
  const uint32_t synth = midi->destinations()[0].address;
  addModule("Qz05_NoteQuantizer");  // leads the input to the output
  hand.choose(editor("Qz05_GroupIn")->out<ui::View>("_midiInMenu"), "Keys");
  // Controller 64 is the sustain pedal and 127 means down. When the port leaves the device, the
  // same controller must follow with 0, or notes there would be held on.
  play({0xB0, 64, 127});
  ASSERT_EQ(midi->sent(synth).size(), 1u);
  edit(kMidiOutPage, [](ui::View& page) {
    KVMenuButton& device = *allIn<KVMenuButton>(page).at(0);
    device.chooseItem(*device.getKVMenu()->itemWithTitle("Offline"));
  });
  const auto sent = midi->sent(synth);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].bytes, (std::vector<uint8_t>{0xB0, 64, 0}));
}

TEST_F(PatchbayEditor, AnAudioPairIsSwitchedOffForTheNextStart) {
  endProgram();
  outputs = 4;
  startProgram();
  std::string told;
  hand.inNextDialog([&](ui::Window& window) {
    auto& page = *allIn<ui::TabView>(*window.contentView()).at(0)->subviews().at(kAudioOutPage);
    allIn<KVMenuButton>(page).at(0)->selectItemWithTitle("Disabled");
    hand.rest = {};
    hand.pressButton(window, "Save");
  });
  command(kPatchbaySetup);
  // The message comes after Save, during the run below, so its answer can still be set here.
  hand.inNextDialog([&](ui::Window& window) {
    told = window.title();
    hand.pressButton(window, "Ok");
  });
  run(0.3);
  EXPECT_EQ(told, "Restart Required");
  const auto offered = [&] {
    return strip().out<KVMenuButton>("_audioOutputMenu").getKVMenu()->itemWithTitle("Out 3-4");
  };
  endProgram();
  startProgram();
  EXPECT_FALSE(offered());
}

TEST_F(PatchbayEditor, ARenamedBusIsStillABus) {
  edit(kMidiBusPage, [](ui::View& page) { allIn<ui::TextField>(page).at(0)->setText("Drums"); });
  // Stacks are offered the bus under its new name, but it must not turn up among the external
  // ports.
  EXPECT_TRUE(offers("Drums"));
  EXPECT_FALSE(program->externalMidiOutputMenu()->itemWithTitle("Drums"));
}

TEST_F(PatchbayEditor, AFailedSaveIsToldAndChangesNothing) {
  const std::string path = quarlo_model::KaleiFileUtils::getPathnameForPatchbaySetup();
  std::filesystem::remove(path);
  // A folder with something in it now stands at the setup's path, so no file can be written there
  // and Save must fail.
  std::filesystem::create_directories(path + "/in the way");
  bool told = false;
  hand.inNextDialog([&](ui::Window& window) {
    allIn<ui::TextField>(*window.contentView()).at(2)->setText("Lost");
    hand.rest = {};
    hand.pressButton(window, "Save");
  });
  command(kPatchbaySetup);
  hand.inNextDialog([&](ui::Window& window) {
    told = window.title() == "Error";
    hand.pressButton(window, "Ok");
  });
  run(0.3);
  EXPECT_TRUE(told);
  EXPECT_FALSE(offers("Lost"));
}

}  // namespace
