/*
 * Checks where the product's folders lie, when they are created, and how names given by the user
 * become file names. The fixture points HOME at a scratch folder for each test and puts the
 * environment back afterwards, so the path functions can create folders without touching the real
 * home. The plain FileNames tests need no folder, as they only turn strings into strings.
 */
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "model/media/files/file_names.h"
#include "model/media/files/kalei_file_utils.h"
#include "support/scratch_folder.h"

using namespace quarlo_model;
namespace fs = std::filesystem;

namespace {

// A home folder of the test's own.
class ProductFolders : public testing::Test {
 protected:
  void SetUp() override {
    // The XDG variables are cleared too, so that HOME alone can decide the paths.
    for (const char* variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME"}) {
      const char* value = std::getenv(variable);
      // The value is copied before unsetenv, after which the pointer from getenv may no longer be
      // valid.
      before.emplace_back(variable, value ? value : "");
      ::unsetenv(variable);
    }
    ::setenv("HOME", home.c_str(), 1);
  }
  void TearDown() override {
    // An empty saved value stands for a variable that was not set, so it is unset again rather
    // than set to nothing.
    for (auto& [name, value] : before) value.empty() ? ::unsetenv(name) : ::setenv(name, value.c_str(), 1);
  }

  // Must stay above home, which is initialized from it; members are built in the order of their
  // declaration.
  const ScratchFolder scratch;
  const std::string home = scratch.path();
  std::vector<std::pair<const char*, std::string>> before;
};

TEST_F(ProductFolders, AreMadeWhenAskedFor) {
  const std::string music = home + "/Music/Quarlo";
  EXPECT_FALSE(fs::exists(music));
  EXPECT_EQ(KaleiFileUtils::getBrowserPathForUserProjects(), music + "/Projects");
  EXPECT_TRUE(fs::is_directory(music + "/Projects"));
  EXPECT_EQ(KaleiFileUtils::getBrowserPathForFactoryAudio(), music + "/Application Support/Kaleidorum/AudioSamples");

  // Asking for a file's path makes the folder around it but not the file, hence the empty folder
  // here and the missing log below.
  EXPECT_EQ(KaleiFileUtils::getPathnameForPatchbaySetup(), music + "/Support Files/MidiDeviceMap.kmo");
  EXPECT_TRUE(fs::is_empty(music + "/Support Files"));

  const std::string log = KaleiFileUtils::getMainLogfileBaseDir();
  EXPECT_TRUE(log.ends_with("/Logs/KaleidorumLog.txt"));
  EXPECT_TRUE(fs::is_directory(fs::path(log).parent_path()));
  EXPECT_FALSE(fs::exists(log));
}

TEST_F(ProductFolders, StackNamesStayInTheStacksFolder) {
  const std::string stacks = home + "/Music/Quarlo/Stacks/";
  // An empty folder name puts the stack straight into Stacks. It does not become "_", as an empty
  // name does in safeFileName.
  EXPECT_EQ(KaleiFileUtils::libraryExportPathForStack("", "Lead"), stacks + "Lead.kstk");
  EXPECT_TRUE(fs::is_empty(stacks));
  EXPECT_EQ(KaleiFileUtils::libraryExportPathForStack("Bass", "Bass/Lead"), stacks + "Bass/Bass_Lead.kstk");
  // The folder ".." turns into "_", and each slash in the name into "_", so neither part can climb
  // out of Stacks.
  EXPECT_EQ(KaleiFileUtils::libraryExportPathForStack("..", "../../x"), stacks + "_/.._.._x.kstk");
  EXPECT_TRUE(fs::is_directory(stacks + "Bass"));
  // Brackets and colons stay here, though safeFileName replaces them.
  EXPECT_EQ(KaleiFileUtils::libraryExportPathForStack("Keys (old)", "A: [dark]"), stacks + "Keys (old)/A: [dark].kstk");
}

TEST_F(ProductFolders, AutoSavesAreNamedByTheirTime) {
  const std::string path = KaleiFileUtils::getAutoSavePathForUntitledSession();
  EXPECT_THAT(path,
              testing::MatchesRegex(".*/Support Files/Auto Save/Untitled-[0-9]+[A-Z][a-z]+[0-9]+-[0-9]+-AutoSave.kmp"));
}

TEST(FileNames, SafeOnAnyDisk) {
  // The last name has 201 bytes and ends in a two-byte character. Both of its bytes go, so that
  // shortening leaves no half of a UTF-8 character.
  const std::pair<std::string, std::string> cases[] = {{"Lead 1.2", "Lead 1.2"},
                                                       {"a/b\\c:d(e)", "a_b_c_d_e_"},
                                                       {"", "_"},
                                                       {"...", "_"},
                                                       {".x", ".x"},
                                                       {std::string(199, 'x') + "\xc3\xa4", std::string(199, 'x')}};
  for (auto& [name, safe] : cases) EXPECT_EQ(safeFileName(name), safe);
}

TEST(FileNames, OnlyTheLastExtensionCounts) {
  // Case is ignored and so is a slash at the end, but a dot in a parent folder does not count, and
  // ".kmp" is a name without an extension.
  const struct {
    const char *path, *extension;
    bool same;
  } cases[] = {{"/a/x.KSTK", "KSTK", true}, {"/a/x.kstk.bak", "KSTK", false},
               {"x.Kmp", "KMP", true},      {"/a/x.media/", "MEDIA", true},
               {"/a.kmp/x", "KMP", false},  {".kmp", "KMP", false},
               {"", "KMP", false}};
  for (auto& c : cases) EXPECT_EQ(hasExtension(c.path, c.extension), c.same) << c.path;
}

}  // namespace
