/*
 * Checks how a project file finds, names and copies what lies in the media folder beside it. Tests
 * put real files into a temporary folder, ask a KaleiFile about them and then look at the disk
 * again, so the folder is the state they share. Samples go through copyAudioFileToMediaFolder,
 * which returns a path to store, an empty string or nullopt. Auto-saves are offered by program
 * mark and by the project's contents, so there the order of the writes matters.
 */
#include "model/rack/document/kalei_file.h"

#include <utime.h>

#include <filesystem>

#include "platform/files.h"
#include "platform/system.h"
#include "platform/zip.h"
#include "support/child_process.h"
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
  static void touch(const std::string& path, int64_t seconds) {
    const utimbuf times{seconds, seconds};
    utime(path.c_str(), &times);
  }
  const std::string folder = testing::TempDir() + "KaleiFile" + std::to_string(getpid());
};

TEST_F(KaleiFiles, TakesGoOnFromTheHighest) {
  // Without a media folder the answer is -1, and asking must not create one. A recording whose
  // name has no take number gives 0.
  EXPECT_EQ(file("/Song.kmp")->getHighestRecTakeNumber(), -1);
  EXPECT_FALSE(platform::factsOf(folder + "/Song.media").exists);
  put("/Song.media/Recordings/Song-Audio-3.wav");
  EXPECT_EQ(file("/Song.kmp")->getHighestRecTakeNumber(), 0);
  // Take7_2 counts as take 7, and the search goes into subfolders, where it finds 12. The text
  // file with 99 must not count.
  for (const char* name : {"Song-Audio-Take7_2.wav", "old/Song-MIDI-Take12.mid", "notes-Take99.txt"})
    put("/Song.media/Recordings/" + std::string(name));
  EXPECT_EQ(file("/Song.kmp")->getHighestRecTakeNumber(), 12);
}

TEST_F(KaleiFiles, NoRecordingReplacesAnother) {
  const KaleiFile* song = file("/Song.kmp");
  const std::string first = song->getMidiRecPathName("Lead", 7);
  EXPECT_EQ(first, folder + "/Song.media/Recordings/Song-Lead-Take7.mid");
  platform::writeFile(first, "x");
  // The first name is taken by now, so the same take gets _2. Take 0 is raised to 1, and a slash
  // in the given name becomes an underscore, which keeps the result one file in the folder.
  EXPECT_EQ(song->getMidiRecPathName("Lead", 7), folder + "/Song.media/Recordings/Song-Lead-Take7_2.mid");
  EXPECT_EQ(song->getMidiRecPathName("Lead", 0), folder + "/Song.media/Recordings/Song-Lead-Take1.mid");
  EXPECT_EQ(song->getAudioRecFileName("../Lead", 1, kWaveFile), "Song-.._Lead-Take1.wav");
}

TEST_F(KaleiFiles, SamplesOfOneNameBothSurvive) {
  const KaleiFile* song = file("/Song.kmp");
  // Both contents have four characters, so an equal name and size are not enough to take one
  // sample for the other.
  const std::string kickA = put("/a/Kick.aiff", "deep"), kickB = put("/b/Kick.aiff", "high");
  for (int save = 0; save < 2; ++save) {  // a second save copies nothing
    EXPECT_EQ(song->copyAudioFileToMediaFolder(kickA, ""), "./Kick.aiff");
    EXPECT_EQ(song->copyAudioFileToMediaFolder(kickB, ""), "./Kick-1.aiff");
  }
  EXPECT_EQ(platform::entriesOf(song->getAudioSamplesPath()).size(), 2u);
  EXPECT_EQ(contentOf(folder + "/Song.media/AudioSamples/Kick.aiff"), "deep");
  EXPECT_EQ(contentOf(folder + "/Song.media/AudioSamples/Kick-1.aiff"), "high");
  EXPECT_EQ(song->autoRelateAudioFilePath("./Kick.aiff"), folder + "/Song.media/AudioSamples/Kick.aiff");
  EXPECT_EQ(song->copyAudioFileToMediaFolder(folder + "/nowhere.aiff", ""), std::nullopt);
}

TEST_F(KaleiFiles, SaveAsTakesTheSamplesAlong) {
  put("/Song.media/AudioSamples/drums/Kick.aiff", "deep");
  const KaleiFile* copy = file("/Copy.kmp");
  // The relative path is looked up in the media folder of the project given second. An empty
  // result means that the copy exists and the stored path can stay, while nullopt means failure.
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
  // From AudioSamples the first two paths climb to the x beside the projects, the third leaves the
  // absolute /x once its ./ is gone, and the others name folders instead of a file.
  for (const char* path : {"./../../x", "./a/../../../x", ".//x", "./..", "./", "./."})
    EXPECT_EQ(file("/Copy.kmp")->copyAudioFileToMediaFolder(path, folder + "/Song.kmp"), std::nullopt) << path;
  EXPECT_EQ(contentOf(folder + "/x"), "mine");
  EXPECT_EQ(platform::filesBelow(folder + "/Copy.media").size(), 0u);
}

// No clock decides: a laptop that also runs another system may have been hours ahead, and copies have the time of the
// copying.
TEST_F(KaleiFiles, OnlyWorkThatTheProjectLacksIsOffered) {
  put("/Song.kmp", "song");
  const KaleiFile* song = file("/Song.kmp");
  const std::string me = platform::processMark();
  // Gives just the file name. With no offer rfind returns npos, and npos + 1 wraps to 0, so the
  // empty string stays empty.
  const auto offered = [&](const std::string& program = "1-1") {
    const std::string archive = song->getCandidateAutoSaveProjectForRecovery(program);
    return archive.substr(archive.rfind('/') + 1);
  };
  const auto keep = [&](int64_t seconds) {
    const std::string path = song->getAutoSavePathForSession();
    const std::string archive = path.substr(0, path.size() - 4) + ".zip";
    platform::writeFile(archive, "x");
    touch(archive, seconds);
    return archive.substr(archive.rfind('/') + 1);
  };
  const int64_t now = platform::factsOf(song->getFilePath()).modified;
  put("/Song.media/AutoSave/Song-27Dec26-101500-Backup.zip");
  EXPECT_EQ(offered(), "");
  const std::string kept = keep(now - 5000);
  EXPECT_EQ(offered(), "") << "its program still runs";
  EXPECT_EQ(offered(me), kept);

  // The child ends after its auto-save, so no running program holds the archive and others may be
  // offered it.
  ChildProcess([&] { keep(now - 4000); }).succeeds();
  const std::string crashed = offered();
  EXPECT_NE(crashed, "");
  // Other contents in the project withdraw the offers, and writing the old contents back restores
  // them, although the file is then newer still.
  put("/Song.kmp", "saved since");
  EXPECT_EQ(offered(me), "");
  put("/Song.kmp", "song");

  song->handOverAutoSave(song->getAutoSavePath() + "/" + crashed, me);
  EXPECT_EQ(offered(), "");
  EXPECT_NE(offered(me), kept) << "the newer one";
  song->dismissAutoSavesOf(me);
  EXPECT_EQ(offered(me), "");
  EXPECT_EQ(platform::entriesOf(song->getAutoSavePath()).size(), 3u) << "nothing is deleted";
}

TEST_F(KaleiFiles, OldAutoSavesAreFoundToo) {
  for (const char* name : {"Song", "Song_v2"})
    for (const char* number : {"", "_2"}) {
      const std::string song = put("/" + std::string(name) + ".kmp", "song");
      const std::string archive =
          put("/" + std::string(name) + ".media/AutoSave/" + name + "-27Dec20-101500" + number + "-AutoSave.zip");
      const auto offered = [&] { return KaleiFile::newFile(mm(), song)->getCandidateAutoSaveProjectForRecovery(""); };
      const int64_t written = 1609064100;  // in the time zone of the name, give or take a day
      // 100'000 seconds are more than the 86'400 of a day, so the time zone cannot change the
      // result. The archive was written just now in both cases, so its file time cannot make the
      // difference.
      touch(song, written - 100'000);
      EXPECT_EQ(offered(), archive);
      touch(song, written + 100'000);
      EXPECT_EQ(offered(), "") << "the folder was copied: the archive's file is newer, but not what it holds";
      platform::removeFile(archive);
    }
}

TEST_F(KaleiFiles, OnlySoManyArchivesStay) {
  const int64_t now = platform::factsOf(put("/Song.kmp")).modified;
  for (int age = 0; age < 20; ++age) touch(put("/Song.media/AutoSave/" + std::to_string(age) + ".zip"), now - age);
  const KaleiFile* song = file("/Song.kmp");
  // Ages run from 0 to 19 seconds, so the 15 newest are 0 to 14, and archive 14 is the oldest that
  // must remain.
  song->cleanUpAutosaveFiles(15);
  EXPECT_EQ(platform::entriesOf(song->getAutoSavePath()).size(), 15u);
  EXPECT_TRUE(platform::factsOf(folder + "/Song.media/AutoSave/14.zip").exists);
}

TEST_F(KaleiFiles, ArchivesHoldProjectsOfAnyName) {
  // A name that begins with a dash could be read as an option if it reached a command line as it
  // is.
  put("/-T.kmp", "song");
  ASSERT_TRUE(file("/-T.kmp")->zip(true));
  ASSERT_FALSE(platform::unzip(folder + "/-T.zip", folder + "/out"));
  EXPECT_EQ(contentOf(folder + "/out/-T.kmp"), "song");
  EXPECT_FALSE(file("/missing.kmp")->zip(false));
}

}  // namespace
