// What becomes of a loop: its layers through undo, a crash, a lost disk, and the limits for files. LOOPER_EVENING in
// the environment says how often the last test does something, and LOOPER_SEED makes it another evening.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>

#include "platform/zip.h"
#include "support/child_process.h"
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
  // The project may lie in a folder below, as in "stick/Song"; the ending is added here.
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
  // Gives -1 as long as the last notice is no integer, so that a missing notice can't pass for 0
  // or 1.
  int noticeOf(unsigned propertyId) { return quarlo_base::integerOr(lastNotice(propertyId), -1); }

  // The program dies, and what it has kept by itself is recovered.
  void crash() {
    autoSave();
    close();
    ASSERT_TRUE(recovers());
  }
  void autoSave() {
    // recovers() takes only archives whose time is at least one more than that of the project, so
    // the project is made an hour older before the archive is written.
    fs::last_write_time(song(), fs::file_time_type::clock::now() - std::chrono::hours(1));  // and not in this second
    post([&](MemoryManager* mm) {
      return OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), {}, kOlAutoSaveSession, nullptr,
                                           quarlo_base::EntityRef::newEntityRef(mm, session()->getEntityId()));
    });
    settle();
  }
  bool recovers() {  // false: nothing newer than the project was kept
    const std::string kept = folder / "Song.media/AutoSave/";
    std::string archive;
    // The bound rises with each archive that fits, so the newest one wins whatever the order of
    // the names; of two with the same time the later in the list is taken.
    for (int64_t newest = platform::factsOf(song()).modified + 1; const std::string& name : platform::entriesOf(kept)) {
      const int64_t time = platform::factsOf(kept + name).modified;
      if (name.find("-AutoSave") == std::string::npos || !name.ends_with(".zip") || time < newest) continue;
      newest = time;
      archive = kept + name;
    }
    const std::string unpacked = archive + "-unpacked";
    // Anything but zero from unzip counts as a failure, and the caller is then told that nothing
    // was kept.
    if (archive.empty() || platform::unzip(archive, unpacked)) return false;
    for (const std::string& name : platform::entriesOf(unpacked))
      if (name.ends_with(".kmp"))
        post([&](MemoryManager* mm) {
          auto* command = ModelEditCommand::newOpenSessionCmd(mm, String::newFromCString(mm, unpacked + "/" + name),
                                                              ui(), dispatcher(), 0);
          command->setArg(String::newFromCString(mm, song()));
          return command;
        });
    settle();
    return sampler();
  }
  // Saves first, so what is heard afterwards has gone through the project file and its samples.
  void reopen() {
    save(song());
    close();
    open(song());
    ASSERT_TRUE(sampler());
  }
};

TEST_F(LoopFiles, ARecoveredProjectHasTheSavedLoopWhateverWasUndoneSince) {
  beginLooper(1);
  const Sound loop = take(0.5f);
  save(song());
  overdub(0.25f);
  EXPECT_TRUE(press(kLoopUndo) == loop);
  // The undo has led back to the very state that the project has on disk, so there is nothing left
  // to save for it.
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
  // The take that was undone must not be written as well.
  EXPECT_EQ(savedSamples().size(), 1u);
  // With the automatic recordings gone, the loop can only come from the project's own folder.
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
    // A cleared loop is not an empty buffer: it gets a length again that is well above the 4800
    // frames of the take, here more than 5800.
    EXPECT_GT(audioOf(0).size(), kLoop + 1000u);
  };
  clear();
  EXPECT_TRUE(press(kLoopUndo) == loop);
  EXPECT_EQ(noticeOf(kPropCleared), 0);

  const Sound sum = overdub(0.25f);
  clear();
  // 100 frames are too few for a take, so the loop stays cleared and the undo after it still
  // brings the sum back.
  hold(kRecOn, 100);  // a slip of the foot
  settle();
  EXPECT_EQ(noticeOf(kPropCleared), 1);
  EXPECT_TRUE(press(kLoopUndo) == sum);
  clear();
  take(0.125f);
  // A take over a cleared loop makes the clear no step of its own: the first undo goes from the
  // take straight to the sum, and the second from there to the loop.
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
  // This file has another sample rate than the recordings, so undo and redo must bring back the
  // rate along with the sound.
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
  // So short a press records nothing, and the save in reopen() must go on naming the missing file.
  // Otherwise the loop would be gone for good although its file comes back.
  hold(kRecOn, 100);  // a slip of the foot
  reopen();
  fs::rename(away, sample);
  reopen();
  EXPECT_TRUE(audioOf(0) == loop) << "it was only away";

  close();
  // This time the file never returns, and a real take must replace it in the project.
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
    // The save falls a third of the way into a further lap. For a loop of 24000 frames that is
    // after 32000 and 56000 frames, and the copies must hold 24000 and 48000.
    play(unsigned(loop * laps + loop / 3));
    save(folder / "Copy" + std::to_string(laps) + ".kmp");
    // Takes the multiply back, so that the second round starts from the same single loop as the
    // first.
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
  // Both presses reach the engine while the dispatcher is held, so it learns of the undo only when
  // the clear has been pressed too. The clear has to stand, and one undo then brings back the sum
  // and not the first take.
  for (unsigned id : {kLoopUndo, kLoopClear}) inEngine([&] { sampler()->setIntParamById(id, 0, 1); });
  play(512);
  dispatcherIsHeld = false;
  settle();
  EXPECT_TRUE(sampler()->getBufferInfo(0)->isCleared);
  EXPECT_TRUE(press(kLoopUndo) == sum);
}

TEST_F(LoopFiles, ABufferThatIsNoLoopHasNothingToUndo) {
  // Unlike the other buffers here this one never gets kLooperMode, so takes leave no layers behind
  // that the loop buttons could move between.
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
  // Tells the dispatcher, in the place of the sampler's usual sender, how much sample memory is in
  // use. The message is made with the memory of the user interface, hence the scope around it.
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
  // The undo that was refused has not been used up: both takes still count, and the same press
  // works once the memory is free.
  EXPECT_EQ(quarlo_base::integerOr(as<quarlo_base::ArrayList>(lastNotice(kPropUndoCounts))->get(0), 0), 2);
  othersUse(0);
  EXPECT_TRUE(press(kLoopUndo) == first);
}

TEST_F(LoopFiles, SavingElsewhereRescuesWhatALostStickHad) {
  platform::makeFolders(folder / "stick");
  beginLooper(1);
  const Sound loop = take(0.5f);
  save(folder / "stick/Song.kmp");
  // The only project that has the loop is now out of reach under its path, so the next save can't
  // simply copy the sample from there.
  fs::rename(folder / "stick", folder / "pulled");
  save(song());
  EXPECT_EQ(userError(), "");
  EXPECT_EQ(savedSamples().size(), 1u);
  close();
  open(song());
  EXPECT_TRUE(audioOf(0) == loop);
}

// The lost folder is copied back over the new one and overwrites files of the same name. A later
// loop survives this only if it was not given the name of a lost file. One round saves once
// between the loss and the next take, the other does not.
TEST_F(LoopFiles, AFolderThatComesBackReplacesNoLaterLoop) {
  for (const bool isSavedUnchanged : {true, false}) {
    beginLooper(1);
    take(0.5f);
    save(song());
    fs::rename(folder / "Song.media", folder / "away");
    if (isSavedUnchanged) save(song());
    Sound last;
    for (const float level : {0.25f, 0.125f}) {
      last = take(level);
      save(song());
    }
    close();
    fs::copy(folder / "away", folder / "Song.media",
             fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    open(song());
    EXPECT_TRUE(audioOf(0) == last) << isSavedUnchanged;
    close();
    for (const char* name : {"away", "Song.media", "Song.kmp"}) fs::remove_all(folder / name);
  }
}

// Appending makes 9600 frames out of 4800. Were they saved under the name of the first file, the
// old folder that is copied back would cut the loop to its first half.
TEST_F(LoopFiles, ALongerLoopDoesNotTakeTheNameOfItsFirstFile) {
  beginLooper(1);
  take(0.5f);
  save(song());
  load(0, {soundFile("Kick.aiff", kLoop, [](long) { return 0.25f; })}, quarlo_model::kAppendToBuffer);
  const Sound both = audioOf(0);
  EXPECT_EQ(both.size(), 2 * kLoop);
  fs::rename(folder / "Song.media", folder / "away");
  save(song());
  close();
  fs::copy(folder / "away", folder / "Song.media", fs::copy_options::recursive | fs::copy_options::overwrite_existing);
  open(song());
  EXPECT_TRUE(audioOf(0) == both);
}

TEST_F(LoopFiles, AProjectIsSavedAlsoWhenItsSampleWasALinkToALostDisk) {
  beginLooper(1);
  const std::string samples = folder / "Song.media/AudioSamples/", disk = folder / "disk";
  for (const std::string& place : {samples, disk}) platform::makeFolders(place);
  // The link lies in the project's own sample folder, so the sample looks as if it were already
  // saved there. Once the disk is gone the link leads nowhere, and the project needs a real file.
  fs::create_symlink(soundFile("disk/Kick.aiff", kLoop, [](long) { return 0.5f; }), samples + "Kick.aiff");
  load(0, {samples + "Kick.aiff"});
  const Sound kick = audioOf(0);
  save(song());
  fs::remove_all(disk);
  reopen();
  EXPECT_EQ(kick.size(), kLoop);
  EXPECT_TRUE(audioOf(0) == kick);
}

TEST_F(LoopFiles, AStackFromElsewhereTakesNoNameOfALostLoop) {
  platform::makeFolders(folder / "old");
  beginLooper(1);
  const Sound other = take(0.25f);
  save(folder / "old/Song.kmp");
  const std::string exported = folder / "Stack.kstk";
  post([&](MemoryManager* mm) {
    return OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), {}, kOlExportGroup,
                                         listOf({text(exported)})(mm),
                                         quarlo_base::EntityRef::newEntityRef(mm, stack()->getEntityId()));
  });
  settle();
  take(0.5f);
  save(song());
  // The test needs this clash: the stack and the project have different sounds under the same file
  // name.
  ASSERT_EQ(savedSamples("Stack"), savedSamples());
  close();
  fs::rename(folder / "Song.media", folder / "away");
  // The loop is missing now, but its name must stay taken. If the imported stack got it, the
  // project would play the stack's sound as its own loop.
  open(song());
  post([&](MemoryManager* mm) {
    return ModelEditCommand::newImportStackFromLibraryCmd(mm, String::newFromCString(mm, exported), ui(), dispatcher(),
                                                          session()->getEntityId(), 0);
  });
  settle();
  fs::remove_all(folder / "Stack.media");
  reopen();
  EXPECT_EQ(savedSamples().size(), 1u);
  EXPECT_FALSE(audioOf(0) == other);
}

TEST_F(LoopFiles, ASaveThatFailedHalfwayLeavesAllLoopsToTheNext) {
  beginLooper(2);
  command(kAddBuffer);
  settle();
  for (unsigned id : {kRecEnable, kLooperMode}) set(id, 1, 1);
  const Sound loop = take(0.5f);
  feed(0.25f);
  hold(kRecOn, 48000, 1);
  settle();
  const Sound longer = audioOf(1);

  rlimit room;  // for the first loop
  getrlimit(RLIMIT_FSIZE, &room);
  // The limit has room for the file of the 4800 frames but not for that of the 48000. Only the
  // soft limit is lowered, because a hard limit that has been lowered can't be raised again
  // without privileges.
  const rlimit little{100'000, room.rlim_max};
  // By default this signal ends the process when a file grows too large; ignored, it lets the
  // write fail with an error that the save can report.
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &little);
  platform::makeFolders(folder / "stick");
  save(folder / "stick/Song.kmp");
  setrlimit(RLIMIT_FSIZE, &room);
  std::signal(SIGXFSZ, before);
  EXPECT_THAT(userError(), testing::HasSubstr("could not save your project"));
  EXPECT_EQ(savedSamples("stick/Song").size(), 1u);

  // The first loop did reach the stick before the save failed. This save must write it all the
  // same and not rely on the file there, which is removed before the project is opened.
  save(song());
  close();
  fs::remove_all(folder / "stick");
  open(song());
  EXPECT_TRUE(audioOf(0) == loop);
  EXPECT_TRUE(audioOf(1) == longer);
}

// Four loops, and a musician who records, changes his mind, saves, and loses the program again and again.
class LooperEvening : public LoopFiles {
 protected:
  static constexpr unsigned kLoops = 4;
  struct Loop {  // as he knows it
    // The sounds that undo and redo can reach, in the order of the sampler's own history.
    std::vector<Sound> states;
    // 0 as long as the list is empty; otherwise the current state is states[current - 1].
    size_t current = 0;  // from 1
    // Differs from the current state in the list once the loop has been worn, until leave() brings
    // the two together.
    Sound now;
    // isLost means that the newest layer found no room for its file: it is heard but not in the
    // list, and step() expects undo and redo to do nothing.
    bool isCleared = false, isLost = false;
  };
  using Loops = std::array<Sound, kLoops>;

  // n must be at least 1. The choices of an evening come from this one generator, so the same seed
  // makes them again.
  unsigned below(unsigned n) { return unsigned(chance_() % n); }
  std::string truth() { return folder / "truth"; }
  // Keeps what the saved project must sound like, as a length and the samples for each loop; a
  // cleared loop has length 0. The file is written under another name and then renamed, so that
  // the old truth stays whole until the new one is complete.
  void remember() {
    std::ofstream file(truth() + "~", std::ios::binary);
    for (const Loop& loop : loops_) {
      const Sound heard = loop.isCleared ? Sound() : loop.now;
      const uint64_t size = heard.size();
      file.write(reinterpret_cast<const char*>(&size), sizeof size);
      file.write(reinterpret_cast<const char*>(heard.data()), std::streamsize(size * sizeof(float)));
    }
    file.close();
    fs::rename(truth() + "~", truth());
  }
  void comeBack() {
    // A recovered project is held to the same truth as a saved one, because remember() runs after
    // a save and not after an automatic one.
    recovered_ = recovers();
    if (!recovered_) open(song());
    ASSERT_TRUE(sampler());
    std::ifstream file(truth(), std::ios::binary);
    for (unsigned b = 0; b < kLoops; ++b) {
      uint64_t size = 0;
      file.read(reinterpret_cast<char*>(&size), sizeof size);
      Sound saved(size);
      file.read(reinterpret_cast<char*>(saved.data()), std::streamsize(size * sizeof(float)));
      loops_[b].now = audioOf(b);
      // A loop without sound comes back as a silent buffer that has a length, so it can't be
      // compared with an empty one; only its peak must be 0.
      if (size)
        ASSERT_TRUE(loops_[b].now == saved) << "loop " << b << (recovered_ ? " recovered" : " reopened");
      else
        ASSERT_EQ(peakOf(loops_[b].now), 0) << b;
    }
  }

  // What the list has got since goes in behind the current state: the state that was left, and then a new layer. Each
  // is missing if there was no room for its file, and a layer without one can't be left.
  void follow(unsigned b, uint32_t left, const Sound* layer = nullptr) {
    Loop& loop = loops_[b];
    const auto& history = sampler()->getBufferInfo(b)->history;
    // A sound is entered only if the sampler's history is longer than the list and its entry
    // behind the current one is of the expected kind. A first take on a blank buffer finds both:
    // the blank goes to index 0, the take to index 1, and current becomes 2. For the next take the
    // left state is already there, so only the layer is added. With A, B, C and current 1, a layer
    // D gives A, D, B, C and current 2.
    const auto hasGot = [&](const Sound& sound, bool isLeft) {
      if (history.size() <= loop.states.size() || (history.entries()[loop.current].state == left) != isLeft)
        return false;
      loop.states.insert(loop.states.begin() + long(loop.current++), sound);
      return true;
    };
    if (hasGot(loop.now, true)) loop.isLost = false;
    // The left state must have been entered first, since the layer belongs behind it.
    if (layer) loop.isLost = !hasGot(*layer, false);
    ASSERT_EQ(history.size(), loop.states.size());
    ASSERT_EQ(history.position(), loop.current);
  }
  // A worn state gets another file when it is left. If that can't be written, the one that it has stands. Answers the
  // number of the state that was left.
  template <class Action>
  uint32_t leave(unsigned b, Action action) {
    // All this has to be read before the action, which changes the current state and may change
    // the file.
    const uint32_t state = sampler()->getBufferInfo(b)->history.now();
    const size_t left = loops_[b].current;
    const Sound now = loops_[b].now;
    const auto file = [&] {
      return std::string(left ? std::string_view(sampler()->getBufferInfo(b)->history.entries()[left - 1].file->path)
                              : "");
    };
    const auto before = file();
    action();
    settle();
    // Another path shows that the worn sound has been written, so the list takes it over as well.
    // The index still fits, because new states go in behind it.
    if (file() != before) loops_[b].states[left - 1] = now;
    return state;
  }
  void layer(unsigned b, unsigned button, unsigned frames) {
    Loop& loop = loops_[b];
    const float level = 0.25f + float(below(100)) / 400;
    source()->play([=](unsigned, long frame) { return level * std::sin(float(frame)); });
    const uint32_t left = leave(b, [&] {
      // A multiply is given 60000 more frames, ten laps or more of the loops under 6000 that act()
      // allows, before its result is read.
      hold(button, frames, b);
      play(60000 * (button == kMultiply));
    });
    // What a layer sounds like is taken from the sampler and not computed; the test is whether
    // exactly this comes back later.
    const Sound heard = audioOf(b);
    follow(b, left, &heard);
    loop.now = heard;
    loop.isCleared = false;
  }
  void clearOrSlip(unsigned b, bool clears) {
    Loop& loop = loops_[b];
    // Neither a clear nor a press of under 800 frames makes a layer, so at most the state that was
    // left is new in the list.
    follow(b, leave(b, [&] { clears ? set(kLoopClear, b, 1) : hold(kRecOn, below(800), b); }));
    loop.isCleared |= clears;
  }
  // Lets the loop fade for a while with a feedback of 0 to 99. The list is left alone: the worn
  // sound belongs to the current state but has no file of its own yet.
  void wear(unsigned b) {
    if (loops_[b].isCleared) return;
    set(kFeedback, b, float(below(100)));
    play(below(5000));
    set(kFeedback, b, 100.f);
    play(2000);
    loops_[b].now = audioOf(b);
  }
  void step(unsigned b, unsigned button) {
    Loop& loop = loops_[b];
    bool moves = false;
    leave(b, [&] {
      // One or two presses reach the engine before the dispatcher may answer the first, and each
      // must still count.
      dispatcherIsHeld = true;
      for (unsigned presses = 1 + below(2); presses; --presses) {
        inEngine([&] { sampler()->setIntParamById(button, b, 1); });
        play(64);
        // On a cleared loop the first undo only lifts the clear. With current at 3, two presses
        // therefore end at 2 and not at 1.
        if (loop.isCleared && button == kLoopUndo) {
          loop.isCleared = false;
        } else if (!loop.isLost && (button == kLoopUndo ? loop.current > 1 : loop.current < loop.states.size())) {
          loop.current += button == kLoopUndo ? -1 : 1;
          loop.isCleared = false;
          moves = true;
        }
      }
      dispatcherIsHeld = false;
    });
    // Read only after leave() has put a worn sound into the list, since a step back and forth must
    // return to the worn one.
    if (moves) loop.now = loop.states[loop.current - 1];
  }
  void act() {
    // Of 100 draws, 3 are slips, 12 takes, 20 overdubs or replacements, 5 multiplies, 8 clears, 20
    // undos, 12 redos, 4 wear the loop, 4 switch kAutoSave, 6 save and 6 save automatically.
    const unsigned b = below(kLoops), what = below(100);
    SCOPED_TRACE("loop " + std::to_string(b) + ", what " + std::to_string(what));
    const auto length = unsigned(audioOf(b).size());
    if (what < 3) {
      clearOrSlip(b, false);
    } else if (what < 15) {
      layer(b, kRecOn, 1500 + below(4000));
    } else if (what < 35) {
      layer(b, below(2) ? kOverdub : kReplace, 500 + below(6000));
    } else if (what < 40) {
      if (length < 6000) layer(b, kMultiply, length + below(length));
    } else if (what < 48) {
      clearOrSlip(b, true);
    } else if (what < 80) {
      step(b, what < 68 ? kLoopUndo : kLoopRedo);
    } else if (what < 84) {
      wear(b);
    } else if (what < 88) {
      set(kAutoSave, b, int(below(2)));
    } else if (what < 94) {
      save(song());
      // Must follow the save at once, or the truth would no longer describe the project on disk.
      remember();
    } else {
      autoSave();
    }
    // All loops are compared and not only the one acted on, so an action that spills over to
    // another is noticed. For a cleared loop, now still holds the sound from before the clear, so
    // it is left out.
    for (unsigned i = 0; i < kLoops; ++i) {
      ASSERT_EQ(sampler()->getBufferInfo(i)->isCleared, loops_[i].isCleared) << i;
      if (!loops_[i].isCleared) ASSERT_TRUE(audioOf(i) == loops_[i].now) << i;
    }
  }

  std::minstd_rand chance_;
  std::array<Loop, kLoops> loops_;
  bool recovered_ = false;
};

TEST_F(LooperEvening, SlowEachUndoAndEachProjectBringsBackWhatWasThere) {
  const auto setting = [](const char* name, int usual) {
    return std::getenv(name) ? std::atoi(std::getenv(name)) : usual;
  };
  const int total = setting("LOOPER_EVENING", 60), seed = setting("LOOPER_SEED", 0);
  begin();
  for (unsigned b = 0; b < kLoops; ++b) {
    // The first buffer is there from the start; only the others have to be added.
    if (b) command(kAddBuffer);
    settle();
    for (unsigned id : {kRecEnable, kLooperMode}) set(id, b, 1);
    command(kMakeBlankBuffer, real(1.25f), whole(int(b)));
  }
  settle();
  save(song());
  remember();
  close();
  // Each round is a program of its own with 10 to 49 actions, which takes up what the one before
  // left on disk. The last round is not shortened, so the total may be exceeded.
  for (int done = 0, more = 0; done < total; done += more) {
    SCOPED_TRACE(done);
    // The seed depends only on the evening and on the actions done so far. The first numbers of
    // this generator lie close together for neighbouring seeds, so eight are thrown away.
    chance_.seed(unsigned(seed * 10000 + done + 1));
    chance_.discard(8);
    more = 10 + int(below(40));
    ASSERT_TRUE(ChildProcess([&] {
                  // A limit of 1 to 4 MB, drawn anew for each round, lets some states find no room
                  // for their files, the case that follow() and isLost allow for.
                  app->getDispatcher().getSettings().set("maxTmpDirAudioSamplesMB", 1 + int(below(4)));
                  comeBack();
                  for (int i = 0; i < more && !HasFailure(); ++i) act();
                  // Failed checks stay in the child's memory, so the parent learns of them through
                  // the exit code.
                  if (HasFailure()) _exit(1);
                }).succeeds())
        << "and so the program ended, " << done;
  }
}

}  // namespace
}  // namespace quarlo_module
