#include "model/rack/document/kalei_file.h"

#include <utime.h>

#include <filesystem>

#include "platform/files.h"
#include "platform/zip.h"
#include "support/domain_fixture.h"
#include "support/test_files.h"

using namespace quarlo_model;

namespace {

class KaleiFiles : public DomainFixture {
 protected:
  KaleiFiles() { std::filesystem::create_directories(folder + "/a"); }
  ~KaleiFiles() override { platform::removeFile(folder); }
  KaleiFile* file(const std::string& name) { return KaleiFile::newFile(mm(), folder + name); }
  std::string put(const std::string& name, const std::string& content = "x") {
    std::filesystem::create_directories(std::filesystem::path(folder + name).parent_path());
    EXPECT_FALSE(platform::writeFile(folder + name, content));
    return folder + name;
  }
  const std::string folder = testing::TempDir() + "kalei_file_" + std::to_string(getpid());
};

TEST_F(KaleiFiles, TakesGoOnFromTheHighest) {
  EXPECT_EQ(file("/Song.kmp")->getHighestRecTakeNumber(), -1);
  EXPECT_FALSE(platform::factsOf(folder + "/Song.media").exists);
  put("/Song.media/Recordings/Song-Audio-3.wav");
  EXPECT_EQ(file("/Song.kmp")->getHighestRecTakeNumber(), 0);
  for (const char* name : {"Song-Audio-Take7_2.wav", "old/Song-MIDI-Take12.mid", "notes-Take99.txt"})
    put("/Song.media/Recordings/" + std::string(name));
  EXPECT_EQ(file("/Song.kmp")->getHighestRecTakeNumber(), 12);
}

TEST_F(KaleiFiles, NoRecordingReplacesAnother) {
  const KaleiFile* song = file("/Song.kmp");
  const std::string first = song->getMidiRecPathName("Lead", 7);
  EXPECT_EQ(first, folder + "/Song.media/Recordings/Song-Lead-Take7.mid");
  platform::writeFile(first, "x");
  EXPECT_EQ(song->getMidiRecPathName("Lead", 7), folder + "/Song.media/Recordings/Song-Lead-Take7_2.mid");
  EXPECT_EQ(song->getMidiRecPathName("Lead", 0), folder + "/Song.media/Recordings/Song-Lead-Take1.mid");
  EXPECT_EQ(song->getAudioRecFileName("../Lead", 1, kWaveFile), "Song-.._Lead-Take1.wav");
}

TEST_F(KaleiFiles, SamplesOfOneNameBothSurvive) {
  const KaleiFile* song = file("/Song.kmp");
  const std::string kickA = put("/a/Kick.aiff", "deep"), kickB = put("/b/Kick.aiff", "high");
  for (int save = 0; save < 2; ++save) {  // a second save copies nothing
    EXPECT_EQ(song->copyAudioFileToMediaFolder(kickA, ""), "./Kick.aiff");
    EXPECT_EQ(song->copyAudioFileToMediaFolder(kickB, ""), "./Kick-1.aiff");
  }
  EXPECT_EQ(platform::entriesOf(song->getAudioSamplesPath()).size(), 2u);
  EXPECT_EQ(contentOf(folder + "/Song.media/AudioSamples/Kick.aiff"), "deep");
  EXPECT_EQ(contentOf(folder + "/Song.media/AudioSamples/Kick-1.aiff"), "high");
  EXPECT_EQ(song->autoRelateAudioFilePath("./Kick.aiff"), folder + "/Song.media/AudioSamples/Kick.aiff");
  EXPECT_EQ(song->copyAudioFileToMediaFolder(folder + "/nowhere.aiff", ""), "");
}

TEST_F(KaleiFiles, SaveAsTakesTheSamplesAlong) {
  put("/Song.media/AudioSamples/drums/Kick.aiff", "deep");
  const KaleiFile* copy = file("/Copy.kmp");
  EXPECT_EQ(copy->copyAudioFileToMediaFolder("./drums/Kick.aiff", folder + "/Song.kmp"), "");
  EXPECT_EQ(contentOf(folder + "/Copy.media/AudioSamples/drums/Kick.aiff"), "deep");

  put("/Other.media/AudioSamples/drums/Kick.aiff", "another project's");
  EXPECT_EQ(file("/Other.kmp")->copyAudioFileToMediaFolder("./drums/Kick.aiff", folder + "/Song.kmp"),
            "./drums/Kick-1.aiff");
  EXPECT_EQ(contentOf(folder + "/Other.media/AudioSamples/drums/Kick.aiff"), "another project's");
}

TEST_F(KaleiFiles, NothingIsWrittenOutsideTheMediaFolder) {
  put("/Song.media/secret", "old");
  put("/Song.media/AudioSamples/x", "new");
  put("/x", "mine");
  for (const char* path : {"./../../x", "./a/../../../x", ".//x", "./..", "./", "./."})
    EXPECT_EQ(file("/Copy.kmp")->copyAudioFileToMediaFolder(path, folder + "/Song.kmp"), "") << path;
  EXPECT_EQ(contentOf(folder + "/x"), "mine");
  EXPECT_EQ(platform::filesBelow(folder + "/Copy.media").size(), 0u);
}

TEST_F(KaleiFiles, AutoSavesAreCleanedUpAndOffered) {
  const std::string path = put("/Song.kmp", "song");
  const KaleiFile* song = file("/Song.kmp");
  EXPECT_EQ(song->getCandidateAutoSaveProjectForRecovery(), "");
  const int64_t now = platform::factsOf(path).modified;
  for (int age = 0; age < 20; ++age) {
    const std::string archive = put("/Song.media/AutoSave/" + std::to_string(age) + ".zip");
    const utimbuf times{now - age, now - age + 1};
    utime(archive.c_str(), &times);
  }
  EXPECT_EQ(song->getCandidateAutoSaveProjectForRecovery(), folder + "/Song.media/AutoSave/0.zip");
  song->cleanUpAutosaveFiles(15);
  EXPECT_EQ(platform::entriesOf(song->getAutoSavePath()).size(), 15u);
  EXPECT_TRUE(platform::factsOf(folder + "/Song.media/AutoSave/14.zip").exists);
}

TEST_F(KaleiFiles, ArchivesHoldProjectsOfAnyName) {
  put("/-T.kmp", "song");
  ASSERT_TRUE(file("/-T.kmp")->zip(true));
  ASSERT_FALSE(platform::unzip(folder + "/-T.zip", folder + "/out"));
  EXPECT_EQ(contentOf(folder + "/out/-T.kmp"), "song");
  EXPECT_FALSE(file("/missing.kmp")->zip(false));
}

}  // namespace
