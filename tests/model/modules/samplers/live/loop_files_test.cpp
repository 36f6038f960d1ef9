// What becomes of a loop: its layers through undo, a crash, a lost disk, and the limits for files.
#include <gmock/gmock.h>

#include <filesystem>

#include "model/rack/document/kalei_file.h"
#include "platform/zip.h"
#include "support/sampler_fixture.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;
namespace fs = std::filesystem;

class LoopFiles : public SamplerFixture {
 protected:
  static constexpr unsigned kLoop = 4800, kZone = 1;
  using Sound = std::vector<float>;

  std::string song() { return folder / "Song.kmp"; }
  std::vector<std::string> savedSamples(const std::string& project = "Song") {
    return platform::entriesOf(folder / project + ".media/AudioSamples");
  }
  Sound take(float level, unsigned frames = kLoop) {
    feed(level);
    hold(kRecOn, frames);
    settle();
    return audioOf(0);
  }
  Sound overdub(float level) {
    feed(level);
    hold(kOverdub, kLoop);
    settle();
    return audioOf(0);
  }
  Sound press(unsigned button) {
    set(button, 0, 1);
    settle();
    return audioOf(0);
  }
  int noticeOf(unsigned propertyId) { return quarlo_base::integerOr(lastNotice(propertyId), -1); }

  // The program dies, and what it has kept by itself is recovered.
  void crash() {
    fs::last_write_time(song(), fs::file_time_type::clock::now() - std::chrono::hours(1));
    post([&](MemoryManager* mm) {
      return OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), {}, kOlAutoSaveSession, nullptr,
                                           quarlo_base::EntityRef::newEntityRef(mm, session()->getEntityId()));
    });
    settle();
    close();
    const std::string recovered = folder / "Recovered" + std::to_string(++crashes_);
    {
      const quarlo_base::DomainScope scope(app->getUi());
      const auto* file = quarlo_model::KaleiFile::newFile(app->getUi().mm(), song());
      ASSERT_FALSE(platform::unzip(file->getCandidateAutoSaveProjectForRecovery(), recovered));
    }
    for (const std::string& name : platform::entriesOf(recovered))
      if (name.ends_with(".kmp"))
        post([&](MemoryManager* mm) {
          auto* command = ModelEditCommand::newOpenSessionCmd(mm, String::newFromCString(mm, recovered + "/" + name),
                                                              ui(), dispatcher(), 0);
          command->setArg(String::newFromCString(mm, song()));
          return command;
        });
    settle();
    ASSERT_TRUE(sampler());
  }
  void reopen() {
    save(song());
    close();
    open(song());
    ASSERT_TRUE(sampler());
  }

 private:
  int crashes_ = 0;
};

TEST_F(LoopFiles, ARecoveredProjectHasTheSavedLoopWhateverWasUndoneSince) {
  beginLooper(1);
  const Sound loop = take(0.5f);
  save(song());
  overdub(0.25f);
  EXPECT_TRUE(press(kLoopUndo) == loop);
  EXPECT_FALSE(sampler()->getBufferInfo(0)->isUnsaved());
  crash();
  EXPECT_TRUE(audioOf(0) == loop);
}

TEST_F(LoopFiles, AnUndoneTakeThatTheUserKeepsIsSavedWithTheProject) {
  beginLooper(1);
  set(kAutoSave, 0, 1);
  const Sound loop = take(0.5f);
  take(0.25f);
  press(kLoopUndo);
  save(song());
  EXPECT_EQ(savedSamples().size(), 1u);
  for (const std::string& take : platform::entriesOf(FileUtils::getAutoRecSamplesPath()))
    platform::removeFile(FileUtils::getAutoRecSamplesPath() + "/" + take);
  close();
  open(song());
  EXPECT_TRUE(audioOf(0) == loop);
}

TEST_F(LoopFiles, UndoBringsAClearedLoopBack) {
  beginLooper(1);
  for (unsigned id : {kPropCanUndo, kPropCleared}) listenTo(id);
  const Sound loop = take(0.5f);
  EXPECT_EQ(noticeOf(kPropCanUndo), 0);
  const auto clear = [&] {
    press(kLoopClear);
    EXPECT_EQ(noticeOf(kPropCanUndo), 1);
    EXPECT_EQ(noticeOf(kPropCleared), 1);
    EXPECT_GT(audioOf(0).size(), kLoop + 1000u);
  };
  clear();
  EXPECT_TRUE(press(kLoopUndo) == loop);
  EXPECT_EQ(noticeOf(kPropCleared), 0);

  const Sound sum = overdub(0.25f);
  clear();
  hold(kRecOn, 100);  // a slip of the foot
  settle();
  EXPECT_EQ(noticeOf(kPropCleared), 1);
  EXPECT_TRUE(press(kLoopUndo) == sum);
  clear();
  take(0.125f);
  EXPECT_TRUE(press(kLoopUndo) == sum);
  EXPECT_TRUE(press(kLoopUndo) == loop);

  clear();  // and what was cleared on purpose stays so
  reopen();
  EXPECT_EQ(peakOf(audioOf(0)), 0);
}

TEST_F(LoopFiles, ALoopFromAFileIsUndoneToAsToAnyOther) {
  beginLooper(1);
  const Sound loop = take(0.5f);
  reopen();
  overdub(0.25f);
  EXPECT_TRUE(press(kLoopUndo) == loop);
  load(0, {soundFile(
              "b.aiff", 9600, [](long) { return 0.125f; }, 44100)});
  const Sound other = audioOf(0);
  take(0.25f);
  EXPECT_TRUE(press(kLoopUndo) == other);
  EXPECT_EQ(sampler()->getBufferInfo(0)->origSampleRate, 44100);
  EXPECT_TRUE(press(kLoopUndo) == loop);
  EXPECT_EQ(sampler()->getBufferInfo(0)->origSampleRate, kRate);
  EXPECT_TRUE(press(kLoopRedo) == other);
}

TEST_F(LoopFiles, OneCanRecordWhereAFileIsMissing) {
  beginLooper(1);
  const Sound loop = take(0.5f);
  save(song());
  close();
  const std::string sample = folder / "Song.media/AudioSamples/" + savedSamples()[0], away = folder / "away.aiff";
  fs::rename(sample, away);
  open(song());
  EXPECT_THAT(userError(), testing::HasSubstr("could not read the audio file"));
  reopen();
  fs::rename(away, sample);
  reopen();
  EXPECT_TRUE(audioOf(0) == loop) << "it was only away";

  close();
  platform::removeFile(sample);
  open(song());
  const Sound news = take(0.25f);
  EXPECT_GE(news.size(), kLoop);
  reopen();
  EXPECT_TRUE(audioOf(0) == news);
}

TEST_F(LoopFiles, AProjectThatIsSavedDuringAMultiplyHasWholeLoops) {
  beginLooper(5);
  take(0.5f, 24000);
  const size_t loop = audioOf(0).size();
  for (const size_t laps : {1, 2}) {
    set(kMultiply, 0, 1);
    play(unsigned(loop * laps + loop / 3));
    save(folder / "Copy" + std::to_string(laps) + ".kmp");
    press(kLoopUndo);
  }
  close();
  for (const size_t laps : {1, 2}) {
    open(folder / "Copy" + std::to_string(laps) + ".kmp");
    EXPECT_EQ(audioOf(0).size(), loop * laps);
    close();
  }
}

TEST_F(LoopFiles, AClearIsNotTakenBackByAnEarlierUndo) {
  beginLooper(1);
  take(0.5f);
  const Sound sum = overdub(0.25f);
  dispatcherIsHeld = true;
  for (unsigned id : {kLoopUndo, kLoopClear}) inEngine([&] { sampler()->setIntParamById(id, 0, 1); });
  play(512);
  dispatcherIsHeld = false;
  settle();
  EXPECT_TRUE(sampler()->getBufferInfo(0)->isCleared);
  EXPECT_TRUE(press(kLoopUndo) == sum);
}

TEST_F(LoopFiles, ABufferThatIsNoLoopHasNothingToUndo) {
  begin();
  set(kRecEnable, 0, 1);
  set(kAutoSave, 0, 1);
  command(kMakeBlankBuffer, real(1), whole(0));
  settle();
  take(0.5f);
  const Sound both = take(0.25f);
  press(kLoopUndo);
  EXPECT_TRUE(press(kLoopRedo) == both);
  press(kLoopClear);
  EXPECT_TRUE(press(kLoopUndo) == both);
}

TEST_F(LoopFiles, AnUndoWithoutMemoryChangesNothing) {
  beginLooper(1);
  listenTo(kPropUndoCounts);
  const Sound first = take(0.5f), second = take(0.25f);
  const auto othersUse = [&](float megabytes) {
    const quarlo_base::DomainScope scope(app->getUi());
    MemoryManager* mm = app->getUi().mm();
    app->getUi().sendMessage(StandardMessage::newStandardMsg(mm, quarlo_model::kUsedSampleRamMB, {9, 4, 2, 1},
                                                             dispatcher(), nullptr,
                                                             quarlo_base::Float::newFloat(mm, megabytes)));
  };
  othersUse(2048);
  EXPECT_TRUE(press(kLoopUndo) == second);
  EXPECT_THAT(userError(), testing::HasSubstr("maximum RAM"));
  EXPECT_EQ(quarlo_base::integerOr(as<quarlo_base::ArrayList>(lastNotice(kPropUndoCounts))->get(0), 0), 2);
  othersUse(0);
  EXPECT_TRUE(press(kLoopUndo) == first);
}

TEST_F(LoopFiles, SavingElsewhereRescuesWhatALostStickHad) {
  platform::makeFolders(folder / "stick");
  beginLooper(1);
  const Sound loop = take(0.5f);
  save(folder / "stick/Song.kmp");
  fs::rename(folder / "stick", folder / "pulled");
  save(song());
  EXPECT_EQ(userError(), "");
  EXPECT_EQ(savedSamples().size(), 1u);
  close();
  open(song());
  EXPECT_TRUE(audioOf(0) == loop);
}

}  // namespace
}  // namespace quarlo_module
