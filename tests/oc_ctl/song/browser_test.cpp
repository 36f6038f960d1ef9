// The library's browser on real folders.
#include <gmock/gmock.h>

#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/browser/browser_tree.h"
#include "oc_ctl/browser/kc_browser_ctlr.h"
#include "oc_ctl/song/song_fixture.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "platform/ui/text_field.h"
#include "support/test_files.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_multi_button.h"

namespace {

using quarlo_model::KaleiFileUtils;
using Texts = std::vector<std::string>;

// Drives the library's browser panel in a running program, with real files written into the user's
// folders. A test makes its files, browse() shows the panel in a mode, select() finds an item by
// its path in the tree, and preview() reads back what the panel says about it. The program works
// in passes, so settle(), did() and run() give it time to answer before a check. Whether a sound
// plays is read from the audio device's output.
class Browser : public Song {
 protected:
  KCBrowserCtlr& panel() { return rack().browserCtlr(); }
  void browse(BrowseMode mode) {
    rack().showBrowser(true);
    panel().setBrowseMode(mode, nullptr);
  }
  // Walks up from the item to the root, which has no parent and is not opened itself. did() then
  // lets the panel follow, so preview() can be read right after. Gives false when the tree doesn't
  // know the path.
  bool select(const std::string& outlinePath) {  // and opens the folders above it
    BrowserTree& tree = panel().shownTree();
    quarlo_model::KMBrowserItem* item = tree.root().itemForOutlinePath(outlinePath);
    if (!item) return false;
    for (auto* above = item->parent(); above->parent(); above = above->parent())
      tree.outline().setExpanded(above->shared_from_this(), true);
    tree.outline().select(item->shared_from_this());
    did();
    return true;
  }
  // Empty fields are left out, so an exact comparison also proves that no further text is shown.
  Texts preview() {
    Texts texts;
    for (const auto* field : allIn<ui::TextControl>(*panel().bodyView()))
      if (!field->text().empty()) texts.push_back(field->text());
    return texts;
  }
  // 110250 samples at 44100 a second are 2.5 seconds. A level other than 0 makes a constant
  // signal, which one sample is enough to tell from silence.
  static void writeSound(const std::string& path, float level = 0) {
    writeSoundFile(path, std::vector(110250, level), 44100);
  }
};

TEST_F(Browser, FollowsTheDiskAndKeepsItsSelection) {
  const std::string sounds = KaleiFileUtils::getBrowserPathForUserAudio() + "/Voices";
  platform::makeFolders(sounds);
  // The link leads back into the folder it lies in, so a listing that followed it without a limit
  // would never end.
  std::filesystem::create_directory_symlink(sounds, sounds + "/Again");
  writeSound(sounds + "/Front.wav");
  browse(BrowseMode::Audio);
  ASSERT_TRUE(select("/Audio/User Audio/Voices/Front.wav"));
  const Texts described{"Front", "WAV", "44.10/16", " 2.50s Mono"};
  EXPECT_EQ(preview(), described);
  // Twenty bytes hold the RIFF header of 12 and the first chunk's header of 8, so no value of the
  // format is left to describe.
  platform::writeFile(sounds + "/Cut.wav", platform::readFile(sounds + "/Front.wav", 1 << 20)->substr(0, 20));
  settle();
  savePicture("browser");
  ASSERT_TRUE(panel().shownTree().selectedItem());
  EXPECT_EQ(preview(), described);
  const auto answers =
      hand.answerByChance([](size_t) { return size_t(0); });  // the engine may say that it can't read it
  ASSERT_TRUE(select("/Audio/User Audio/Voices/Cut.wav"));
  EXPECT_EQ(preview(), (Texts{"Cut", "WAV"}));
}

TEST_F(Browser, ListsAFolderOfTheUsersWhenItIsOpened) {
  const std::string takes = KaleiFileUtils::getBrowserPathForFavorites() + "/Takes";
  platform::makeFolders(takes);
  writeSound(takes + "/One.wav");
  browse(BrowseMode::Files);
  ASSERT_TRUE(select("/Files/Favorites/Takes/One.wav"));
  writeSound(takes + "/Two.wav");
  // select() has opened this folder already, so it must be closed first to be opened once more.
  const auto folder = panel().shownTree().root().itemForOutlinePath("/Files/Favorites/Takes")->shared_from_this();
  for (const bool open : {false, true}) panel().shownTree().outline().setExpanded(folder, open);
  EXPECT_TRUE(select("/Files/Favorites/Takes/Two.wav"));
}

TEST_F(Browser, ASoundEndsWhenItsButtonGoes) {
  const std::string sounds = KaleiFileUtils::getBrowserPathForUserAudio();
  platform::makeFolders(sounds);
  writeSound(sounds + "/Loud.wav", 0.5f);
  // The sound lasts 2.5 seconds and is asked about after 0.3 and 0.6 seconds, so silence the
  // second time comes from hiding the button, not from the sound's end.
  const auto plays = [&] {
    run(0.3);
    const auto& heard = device->output(1);
    return std::ranges::any_of(heard, [](float sample) { return sample != 0; });
  };
  const std::function<void()> hide[] = {[&] { rack().showBrowser(false); }, [&] { browse(BrowseMode::Midi); },
                                        [&] { session().navigateToView(Panel::Mixer); }};
  for (const auto& hideIt : hide) {
    session().navigateToView(Panel::Rack);
    browse(BrowseMode::Audio);
    panel().shownTree().outline().select(nullptr);
    ASSERT_TRUE(select("/Audio/User Audio/Loud.wav"));
    auto& buttons = *firstIn<KVMultiButton>(*panel().bodyView(), [](auto& view) { return view.tag() == -101; });
    EXPECT_EQ(buttons.intValue(), 0);
    // This point lies in the right half, which starts the sound; a later test stops one with a
    // click at a quarter of the width.
    hand.click(buttons, {buttons.frame().w * 0.75, 9});
    EXPECT_TRUE(plays());
    hideIt();
    EXPECT_FALSE(plays());
  }
}

TEST_F(Browser, AnExportedStackIsDescribedAndImported) {
  stack().exportGroupWithName("Groove", "", "A ^pgood^p one");
  did();
  platform::writeFile(KaleiFileUtils::getBrowserPathForUserStacks() + "/Cut.kstk", "kpt1");
  browse(BrowseMode::Stacks);
  ASSERT_TRUE(select("/Stacks/User Stacks/Groove"));
  EXPECT_EQ(preview().size(), 4u);
  panel().openItem(*panel().shownTree().selectedItem());
  did();
  EXPECT_EQ(rack().numGroups(), 3);
  ASSERT_TRUE(select("/Stacks/User Stacks/Cut"));
  EXPECT_EQ(preview(), Texts{"Cut"});
}

TEST_F(Browser, TheFocusedEditorLoadsWhatIsChosenUntilItGoes) {
  KCModuleCtlr& lfo = addModule("Qz05_Lfo");
  auto& level = lfo.out<KVKnob>("_levelAKnob");
  const float stored = level.floatValue();
  lfo.startExportPresetToPath(lfo.preferredExportPath() + "/Plain.kmod");
  did();
  // The preset holds the knob's first value, so the knob must move away from it before loading can
  // be seen. With 1 stored it goes to 0.6; only 0.2 would stay as it is.
  lfo.viewChangedFloatValue(level.tag(), stored / 2 + 0.1f);
  hand.click(lfo.out<ui::View>("_presetWell"));
  ASSERT_EQ(panel().focusedCtlr().get(), &lfo);
  panel().setAutoLoad(true);
  level.setFloatValue(stored / 2 + 0.1f);
  ASSERT_TRUE(select("/Focused/Plain.kmod"));
  run(0.3);
  EXPECT_FLOAT_EQ(level.floatValue(), stored);
  savePicture("browser-focus");
  stack().deleteModule(lfo.moduleEid());
  did();
  EXPECT_STREQ(panel().shownTree().kind().title, "Modules");
}

TEST_F(Browser, AnEditorLoadsNothingWhileAnotherStackIsShown) {
  const std::string sounds = KaleiFileUtils::getBrowserPathForUserAudio();
  platform::makeFolders(sounds);
  for (const char* name : {"/Kick.wav", "/Snare.wav"}) writeSound(sounds + name);
  KCModuleCtlr& kit = addModule("Qz05_DrumKit");
  hand.click(kit.out<ui::View>("drumWaveform3"));
  kit.setBodyVisible(false, true);
  did();
  ASSERT_EQ(panel().focusedCtlr().get(), &kit);
  // The kit keeps the focus while its stack is out of sight, so Kick must not reach it. Back at
  // place 1, the same kind of choice loads Snare.
  rack().showGroupAt(0);
  did();
  ASSERT_TRUE(select("/Audio/User Audio/Kick.wav"));
  run(0.3);
  EXPECT_EQ(kit.out<KVLabel>("sampleLbl3").stringValue(), "");
  rack().showGroupAt(1);
  did();
  ASSERT_TRUE(select("/Audio/User Audio/Snare.wav"));
  run(0.3);
  EXPECT_EQ(kit.out<KVLabel>("sampleLbl3").stringValue(), "Snare") << "it has kept the focus";
}

TEST_F(Browser, APresetIsFiledDescribedAndDraggedOut) {
  KCModuleCtlr& lfo = addModule("Qz05_Lfo");
  const std::string loose = folder.path() + "/Loose.kmod", presets = lfo.preferredExportPath();
  lfo.startExportPresetToPath(loose);
  did();
  hand.click(lfo.out<ui::View>("_presetWell"));
  ui::Pasteboard dropped;
  dropped.files = {loose};
  hand.pressInDialog("Export");
  ASSERT_TRUE(panel().acceptDrop(dropped));
  settle();
  did();
  run(1.2);
  ASSERT_TRUE(select("/Focused/LFO-1.kmod"));
  EXPECT_EQ(preview().at(1), "LFO Preset");
  ui::Pasteboard dragged;
  ASSERT_TRUE(panel().writeItem(*panel().shownTree().selectedItem(), true, dragged));
  EXPECT_EQ(dragged.files, Texts{presets + "/LFO-1.kmod"});
  EXPECT_TRUE(dragged.has("KaleiModulePresetRef"));
  EXPECT_FALSE(panel().acceptDrop(dragged)) << "it is in the library already";

  platform::writeFile(presets + "/Cut.kmod", platform::readFile(dragged.files[0], 1 << 20)->substr(0, 20));
  run(1.2);
  ASSERT_TRUE(select("/Focused/Cut.kmod"));
  EXPECT_EQ(preview(), Texts{"Cut"});
}

TEST_F(Browser, SettingsThatAreReplacedLeaveTheirSoundsToTheSongs) {
  KCModuleCtlr& player = addModule("Qz05_AudioPlayer");
  const std::string stored = player.preferredExportPath() + "/Loops", loop = folder / "Loop.wav";
  // Each call writes a sound of the same name with another level, loads it into the player and
  // stores the player's settings, so the two presets use different sounds that are both called
  // Loop.wav.
  const auto storeLoop = [&](float level, const std::string& path) {
    std::filesystem::remove(loop);
    writeSound(loop, level);
    hand.nameFileInDialog(loop);
    hand.click(player.out<ui::View>("loadSampleBtn"));
    did();
    player.startExportPresetToPath(path);
    did();
  };
  storeLoop(0.5f, stored + ".kmod");
  const std::string old = contentOf(stored + ".media/AudioSamples/Loop.wav");
  storeLoop(0.25f, folder / "Loose.kmod");

  hand.click(player.out<ui::View>("_presetWell"));
  ui::Pasteboard dropped;
  dropped.files = {folder / "Loose.kmod"};
  // The name Loops makes the dropped preset replace the stored one. The old sound must stay under
  // its name, so the new one is filed as Loop-1.wav and the preset points there.
  hand.inNextDialog([&](ui::Window& dialog) {
    firstIn<ui::TextField>(*dialog.contentView(), [](auto& field) { return field.editable(); })->setText("Loops");
    hand.pressButton(dialog, "Export");
  });
  ASSERT_TRUE(panel().acceptDrop(dropped));
  settle();
  did();
  // Compared inside EXPECT_TRUE, so a failure doesn't print whole sound files.
  EXPECT_TRUE(contentOf(stored + ".media/AudioSamples/Loop.wav") == old);
  EXPECT_TRUE(contentOf(stored + ".media/AudioSamples/Loop-1.wav") == contentOf(loop));
  EXPECT_NE(contentOf(stored + ".kmod").find("./Loop-1.wav"), std::string::npos);
}

TEST_F(Browser, ASoundIsHeardUntilItIsStoppedAndAnyOtherFileIsDescribed) {
  const std::string sounds = KaleiFileUtils::getBrowserPathForUserAudio();
  platform::makeFolders(sounds);
  writeSound(sounds + "/Level.wav", 0.5f);
  platform::writeFile(sounds + "/Notes.txt", "four");
  browse(BrowseMode::Audio);
  ASSERT_TRUE(select("/Audio/User Audio/Level.wav"));
  const KVMultiButton& buttons = *allIn<KVMultiButton>(*panel().bodyView()).at(0);
  const auto levelAfterPressing = [&](double place) {
    hand.click(buttons, {buttons.frame().w * place, buttons.frame().h / 2});
    run(0.5);
    return std::abs(device->output(0)[0]);
  };
  EXPECT_GT(levelAfterPressing(0.75), 0.1f);
  // With the half second before, 3 seconds have gone by, more than the sound's 2.5.
  run(2.5);
  EXPECT_EQ(device->output(0)[0], 0);
  EXPECT_GT(levelAfterPressing(0.75), 0.1f) << "once more";
  EXPECT_LT(levelAfterPressing(0.25), 1e-4f);
  ASSERT_TRUE(select("/Audio/User Audio/Notes.txt"));
  EXPECT_THAT(preview(), testing::IsSupersetOf({"Notes.txt", "4 bytes"}));
  savePicture("browser-file");
}

TEST(BrowserRules, Sizes) {
  // 1023 bytes are 0.999 KB, which rounds to 1.0, so the unit changes one byte before 1024; in the
  // same way 1023 KB become 1.0 MB. There is no step from GB to a larger unit: 3 << 40 bytes are
  // 3072.0 GB.
  EXPECT_EQ(browser::stringFromFileSize(1022), "1022 bytes");
  EXPECT_EQ(browser::stringFromFileSize(1023), "1.0 KB");
  EXPECT_EQ(browser::stringFromFileSize(1023 * 1024), "1.0 MB");
  EXPECT_EQ(browser::stringFromFileSize(uint64_t(3) << 40), "3072.0 GB");
}

}  // namespace
