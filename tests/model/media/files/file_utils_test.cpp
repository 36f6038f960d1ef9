/*
 * Checks the naming helpers of FileUtils against real files in a folder that each test makes for
 * itself and removes afterwards.
 */
#include "model/media/files/file_utils.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/files.h"

namespace quarlo_model {
namespace {

class FileUtilsTest : public testing::Test {
 protected:
  FileUtilsTest() { std::filesystem::create_directories(folder); }
  ~FileUtilsTest() override { std::filesystem::remove_all(folder); }
  void write(const std::string& name, std::string_view content = "x") {
    EXPECT_FALSE(platform::writeFile(folder + "/" + name, content));
  }
  // The process id keeps test programs that run at the same time apart, as the destructor removes
  // the whole folder.
  const std::string folder = std::filesystem::temp_directory_path() / ("file_utils_" + std::to_string(getpid()));
};

TEST_F(FileUtilsTest, FreeNamesAreCountedUp) {
  write("x-1.kmod");
  write("x-2.kmod");
  write("x-3.mid");
  // A number is taken only by a file of the same extension: x-3.mid leaves 3 free for kmod.
  EXPECT_EQ(FileUtils::uniqueify(folder, "x", "kmod"), "x-3");
}

TEST_F(FileUtilsTest, TemporaryPathsAreFreeAndStayInTheirFolder) {
  const std::string first = FileUtils::getFullPathForTmpMidiClip("../Bass/Lead", "Seq", 4);
  ASSERT_FALSE(first.empty());
  EXPECT_TRUE(first.ends_with("/MidiClips/.._Bass_Lead_Seq_4_1.mid"));
  ASSERT_FALSE(platform::writeFile(first, "x"));
  EXPECT_TRUE(FileUtils::getFullPathForTmpMidiClip("../Bass/Lead", "Seq", 4).ends_with("_4_2.mid"));
  // This file is not in the fixture's folder, so the destructor does not remove it; left behind,
  // it could make the next run start at _2.
  platform::removeFile(first);
}

TEST_F(FileUtilsTest, SoundFilesAreKnownByNameOrContent) {
  EXPECT_TRUE(FileUtils::isAudioFile("missing.WAV"));
  EXPECT_FALSE(FileUtils::isAudioFile("song.kmp"));
  EXPECT_TRUE(FileUtils::isAudioFile("missing.m4a"));
  write("notes", "these are no sounds");
  EXPECT_FALSE(FileUtils::isAudioFile(folder + "/notes"));
  EXPECT_EQ(FileUtils::getFileNameNoExt("/a.b/song.one.mid"), "song.one");
}

}  // namespace
}  // namespace quarlo_model
