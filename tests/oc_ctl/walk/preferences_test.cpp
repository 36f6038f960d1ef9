/*
 * Goes through the preferences dialog as a musician would and compares what it leaves in the
 * stored settings. The dialog is modal, so a test first hands its clicks to hand.inNextDialog and
 * then opens it from the menu. Afterwards values are looked up by key in program->settings(), and
 * some also in the copies that the engine and the dispatcher work with. The buffer sizes are
 * computed without a dialog and are tested without a program.
 */
#include "oc_ctl/app/kc_prefs_ctlr.h"

#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/studio.h"
#include "platform/ui/buttons.h"
#include "platform/ui/tab_view.h"
#include "views/kv_menu_button.h"

namespace {

class Preferences : public Studio {
 protected:
  Preferences() { startProgram(); }
  // Finds a menu by an item that it offers, whatever is selected. The first match is taken, so the
  // item has to be one that no earlier menu has.
  static KVMenuButton* menuWith(ui::Window& dialog, const std::string& item) {
    return firstIn<KVMenuButton>(*dialog.contentView(),
                                 [&](auto& menu) { return menu.getKVMenu() && menu.getKVMenu()->itemWithTitle(item); });
  }
};

TEST_F(Preferences, AreWrittenAndToldWhenTheyAreSaved) {
  const auto& settings = program->settings();
  hand.inNextDialog([&](ui::Window& dialog) {
    savePicture(dialog, "preferences-audio");
    allIn<ui::TabView>(*dialog.contentView()).at(0)->selectPage(1);
    savePicture(dialog, "preferences-sync");
    firstIn<ui::CheckBox>(*dialog.contentView(), [](auto& box) {
      return box.title() == "More responsive";
    })->setOn(true);
    menuWith(dialog, "AZERTY")->selectItemWithTitle("AZERTY");
    menuWith(dialog, "CPU")->selectItemWithTitle("CPU");
    // The two sync boxes exclude each other: turning on "More responsive" must have turned "More
    // stable" off.
    for (auto* box : allIn<ui::CheckBox>(*dialog.contentView())) {
      if (box->title() == "More stable") {
        EXPECT_FALSE(box->on());
      }
      if (box->title() == "Check for updates" || box->title() == "Send crash reports") box->setOn(false);
      if (box->title().ends_with("hosted units")) box->setOn(true);
    }
    allIn<ui::TabView>(*dialog.contentView()).at(0)->selectPage(2);
    savePicture(dialog, "preferences-general");
    firstIn<ui::CheckBox>(*dialog.contentView(), [](auto& box) {
      return box.title().starts_with("Reset");
    })->setOn(false);
    auto* autoSave = menuWith(dialog, "Not While Playing");
    autoSave->selectItemWithTitle("Always");
    hand.pressButton(dialog, "Save");
  });
  program->menuChosen(kPreferences);
  settle();
  for (const char* key : {"ResetOnStop", "CheckForUpdates", "AutoSendCrashReports", "EnableMidiScheduling"})
    EXPECT_EQ(settings.flag(key), false) << key;
  for (const char* key : {"SyncResponsiveness", "DisableAudioUnitIoChecking"})
    EXPECT_EQ(settings.flag(key), true) << key;
  // Menus are stored as numbers: AZERTY as 1, CPU as 2 and Always as 1.
  EXPECT_EQ(settings.number("KeyboardLayout"), 1);
  EXPECT_EQ(settings.number("CaClockMode"), 2);
  EXPECT_EQ(settings.number("AutoSaveMode"), 1);
  // Saving must also reach the running engine and dispatcher, which keep preferences of their own.
  EXPECT_EQ(application->getEngine().getUserPrefs()->autoSaveMode, 1);
  EXPECT_EQ(application->getDispatcher().getUserPrefs()->resetOnStop, 0);

  // The same menu is changed but the dialog is cancelled, so the stored 1 has to stay.
  hand.inNextDialog([&](ui::Window& dialog) {
    menuWith(dialog, "Always")->selectItemWithTitle("Never");
    hand.pressButton(dialog, "Cancel");
  });
  program->menuChosen(kPreferences);
  EXPECT_EQ(settings.number("AutoSaveMode"), 1);
}

TEST_F(Preferences, KeepADeviceThatIsUnplugged) {
  const auto& settings = program->settings();
  // Neither device is present, so the dialog cannot offer them. Saving without a change must not
  // replace them by what it can offer.
  settings.set({{"AudioInputDevice", "Interface"}, {"AudioOutputDevice", "Interface"}});
  settings.set("AudioBufferSize", 2048);  // no size of the card that stands in
  hand.inNextDialog([&](ui::Window& dialog) { hand.pressButton(dialog, "Save"); });
  program->menuChosen(kPreferences);
  EXPECT_EQ(settings.text("AudioInputDevice"), "Interface");
  EXPECT_EQ(settings.text("AudioOutputDevice"), "Interface");
  EXPECT_EQ(settings.number("AudioBufferSize"), 2048);
  // No sample rate was set, and saving must not make one up.
  EXPECT_FALSE(settings.number("AudioSampleRate"));
}

TEST_F(Preferences, CanTakeTheSpaceBarFromTheTransport) {
  // The order matters: the disabled key must leave the transport stopped, so that the enabled one
  // then starts it. The other way round it would still be running in the second round.
  for (const bool disabled : {true, false}) {
    program->settings().set("DisableSpacebar", disabled);
    hand.key(session().window(), "Space");
    settle();
    EXPECT_EQ(application->getEngine().getRenderContext()->transportRunning, !disabled);
  }
}

TEST(BufferSizes, LieBetweenTheDevicesLimits) {
  platform::AudioDeviceDesc device;
  // 14 is no power of two, yet as the device's lower limit it is listed, followed by the powers
  // from 16 up to the upper limit, 4096.
  device.minFrames = 14;
  device.maxFrames = 4096;
  EXPECT_EQ(KCPrefsCtlr::getBufferSizesForDevice(&device),
            (std::set<unsigned>{14, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096}));
  EXPECT_TRUE(KCPrefsCtlr::getBufferSizesForDevice(nullptr).empty());
}

}  // namespace
