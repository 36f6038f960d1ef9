/*
 * Drives installing, deinstalling and the renewal at the start against a scratch build folder
 * whose files all hold "first", so that a later "other" or "theirs" tells which copy lies at a
 * place. The fixture lays out that build before each of its tests, and Installation copies from it
 * into the library and home folders and notes the outcome as a number per component in the
 * settings. Another test takes the default build folder, to see that a real build has what is
 * needed. The last one starts the program and presses the buttons of the preferences dialog.
 */
#include "oc_ctl/app/installation.h"

#include <filesystem>
#include <fstream>

#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/support/studio.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/ui/tab_view.h"
#include "support/test_files.h"
#include "views/kv_button.h"
#include "views/kv_label.h"

namespace {

class Installing : public testing::Test {
 protected:
  Installing() {
    for (const char* file :
         {"plugins/KaleidorumVST.so", "plugins/KaleidorumVST.engine", "plugins/KaleidorumAU.so",
          "plugins/KaleidorumAU.engine", "plugins/KaleidorumAUMX.so", "plugins/KaleidorumAUMX.engine",
          "rewire/Kaleidorum4RW.so", "kaleidorum-probe", "resources/images/Knob.png"})
      write(build + file, "first");
    write(scratch.path() + "/sources/Rack.view", "first");
    // Rack.view lies outside the build and is reached through a link, so the tests see whether the
    // file itself is copied. The link needs build/resources to exist, which the write of Knob.png
    // above has made.
    std::filesystem::create_directory_symlink(scratch.path() + "/sources", build + "resources/views");
  }
  // Makes the missing folders first, since a stream creates none. The stream is a temporary, so
  // the content is on disk when the call returns, and whatever the file held before is gone.
  static void write(const std::string& path, const std::string& content) {
    platform::makeFolders(std::filesystem::path(path).parent_path());
    std::ofstream(path) << content;
  }

  // The order matters, as members are built from top to bottom: build needs the path of scratch,
  // and installation needs settings and build.
  ScratchFolder scratch;
  const std::string build = scratch.path() + "/build/", plugIns = platform::libraryFolder() + "/Plug-Ins/",
                    link = platform::homeFolder() + "/.vst/KaleidorumVST.so";
  const platform::Settings settings;
  const Installation installation{settings, build};
};

TEST_F(Installing, LeavesNothingThatNeedsTheBuildFolder) {
  for (const auto component : {Installation::kAu, Installation::kVst, Installation::kRwd}) {
    EXPECT_FALSE(installation.isInstalled(component));
    EXPECT_EQ(installation.install(component), "");
    EXPECT_TRUE(installation.isInstalled(component));
  }
  for (const char* key : {"InstallAU", "InstallVST", "InstallRWD"}) EXPECT_EQ(settings.number(key), 1);
  // With the build and the linked sources gone, a place that merely pointed back at them could no
  // longer be read as "first".
  platform::removeFile(build);
  platform::removeFile(scratch.path() + "/sources");
  for (const std::string& path :
       {link, plugIns + "KaleidorumVST.engine", plugIns + "KaleidorumAUMX.so", plugIns + "resources/views/Rack.view",
        platform::libraryFolder() + "/Devices/Kaleidorum4RW.so"})
    EXPECT_EQ(contentOf(path), "first") << path;
}

TEST_F(Installing, IsUndoneForOurOwnFilesAlone) {
  installation.install(Installation::kVst);
  installation.install(Installation::kAu);
  write(platform::homeFolder() + "/.vst/Other.so", "theirs");
  EXPECT_EQ(installation.deinstall(Installation::kVst), "");
  EXPECT_EQ(settings.number("InstallVST"), 0);
  EXPECT_EQ(platform::entriesOf(platform::homeFolder() + "/.vst"), std::vector<std::string>{"Other.so"});
  // Both plug-ins share the resources folder, so taking one away must leave it for the other. Once
  // the second goes too, the folder must be empty.
  EXPECT_TRUE(installation.isInstalled(Installation::kAu)) << "it still has the resources";
  EXPECT_EQ(installation.deinstall(Installation::kAu), "");
  EXPECT_TRUE(platform::entriesOf(plugIns).empty());

  // Our own link is gone by now, so this makes a plain file of foreign content under our name.
  // Installing must refuse to replace it, and deinstalling must leave it where it is.
  write(link, "theirs");
  EXPECT_NE(installation.install(Installation::kVst), "");
  installation.deinstall(Installation::kVst);
  EXPECT_EQ(contentOf(link), "theirs");
}

TEST_F(Installing, ThatFailsIsToldAndNotNoted) {
  // A file where the folder should be makes the first install fail at the target, and the removed
  // plug-in below makes the second fail at the source. Each message must name the path concerned.
  write(platform::homeFolder() + "/.vst", "no folder");
  EXPECT_NE(installation.install(Installation::kVst).find("/.vst"), std::string::npos);
  platform::removeFile(build + "plugins/KaleidorumAUMX.so");
  EXPECT_NE(installation.install(Installation::kAu).find("KaleidorumAUMX.so"), std::string::npos);
  EXPECT_FALSE(installation.isInstalled(Installation::kVst));
  EXPECT_FALSE(settings.number("InstallVST") || settings.number("InstallAU"));
  // KaleidorumAU.so and its engine were there to copy, yet a failed install may leave no part of
  // itself behind.
  EXPECT_TRUE(platform::entriesOf(plugIns).empty());
}

TEST_F(Installing, IsRenewedAtTheStartWhereItIsWanted) {
  installation.install(Installation::kVst);
  installation.install(Installation::kAu);
  // A missing number and a 0 mean different things: the VST without an entry is renewed below,
  // while the AU set to 0 keeps its old file.
  settings.remove("InstallVST");
  settings.set("InstallAU", 0);
  // Keeps the old file open across the renewal. It still reads "first" afterwards, which holds if
  // a new file takes the place of the old one, but not if the old one is overwritten.
  std::ifstream loaded(link);  // by a host
  for (const char* file : {"plugins/KaleidorumVST.so", "plugins/KaleidorumAU.so"}) write(build + file, "other");
  // An outdated copy does not count as installed, although a file is there.
  EXPECT_FALSE(installation.isInstalled(Installation::kVst));

  EXPECT_EQ(installation.checkInstallation(), "");
  EXPECT_EQ(contentOf(link), "other");
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(loaded), {}), "first");
  EXPECT_EQ(contentOf(plugIns + "KaleidorumAU.so"), "first");
  EXPECT_FALSE(installation.isInstalled(Installation::kRwd));

  // Here the plug-ins are up to date and just a resource differs, which the check must notice too.
  write(build + "resources/views/Rack.view", "other");
  installation.checkInstallation();
  EXPECT_EQ(contentOf(plugIns + "resources/views/Rack.view"), "other");
}

TEST(InstallingThisBuild, FindsAllThatItNeeds) {
  const Installation installation{platform::Settings()};
  for (const auto component : {Installation::kAu, Installation::kVst, Installation::kRwd})
    EXPECT_EQ(installation.install(component), "");
}

class InstallButtons : public Studio {};

TEST_F(InstallButtons, ActAtOnceAndTellWhatIsThere) {
  constexpr int kInstallDevice = 20, kUninstallDevice = 23;
  startProgram();
  const std::string devices = platform::libraryFolder() + "/Devices";
  // The handler is set before the menu is chosen at the end, and the one for the message before
  // the click that raises it, because each waits for the next dialog to open.
  hand.inNextDialog([&](ui::Window& dialog) {
    ui::View& all = *dialog.contentView();
    allIn<ui::TabView>(all).at(0)->selectPage(3);
    // Searches anew at each call, as the label's text changes with the buttons.
    const auto installed = [&] {
      return firstIn<KVLabel>(all, [](auto& l) { return l.stringValue() == "INSTALLED"; });
    };
    platform::makeFolders(platform::libraryFolder());
    // A file in place of the folder makes the install fail. Once it is removed, the same button
    // must succeed.
    platform::writeFile(devices, "no folder");
    hand.inNextDialog([&](ui::Window& message) {
      savePicture(message, "installation-failed");
      hand.pressButton(message, "Ok");
    });
    hand.click(*findIn<KVButton>(all, kInstallDevice));
    EXPECT_FALSE(installed());

    platform::removeFile(devices);
    hand.click(*findIn<KVButton>(all, kInstallDevice));
    EXPECT_TRUE(installed());
    EXPECT_EQ(program->settings().number("InstallRWD"), 1);
    savePicture(dialog, "preferences-plug-ins");
    hand.click(*findIn<KVButton>(all, kUninstallDevice));
    EXPECT_FALSE(installed());
    EXPECT_TRUE(platform::entriesOf(devices).empty());
    hand.pressButton(dialog, "Cancel");
  });
  program->menuChosen(kPreferences);
}

}  // namespace
