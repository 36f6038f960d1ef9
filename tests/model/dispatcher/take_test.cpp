
/*
 * Records takes through the whole application, then reads the written files back and checks audio
 * by its length in frames and MIDI by its beat times. Takes of the main mix are begun by clock
 * messages from the UI, while takes of a stack follow the master clock's record and run state,
 * which is set directly or led by incoming MIDI clock. The tests share an order: create a session,
 * save it as Song.kmp, enable recording, move the transport, then look into Song.media/Recordings
 * beside the saved project. Lengths are counted in passes of 64 frames, so 100 passes make 6400
 * frames.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/modules/clock/groove_clock.h"
#include "model/rack/document/document_events.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/property.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "support/application_fixture.h"
#include "support/test_files.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class TakeTest : public ApplicationFixture {
 protected:
  // Posts a clock event from the UI to the engine. The message is made from the UI's memory, hence
  // the UI's domain around it. Nothing is run here, so a test has to run passes afterwards to see
  // the effect.
  void say(unsigned clockEvent) {
    const quarlo_base::DomainScope scope(app->getUi());
    auto* message = ClockMessage::make(app->getUi().mm());
    message->address(ui(), app->getEngine().getEntityId(), clockEvent);
    app->getUi().sendMessage(message);
    app->getUi().finishPass();
  }
  // Takes a maker instead of a finished command, so that the command is built inside the UI's
  // domain and from its memory manager. The same maker can then serve many times, as the save in
  // the last test does.
  template <class Make>
  void ask(Make make) {
    const quarlo_base::DomainScope scope(app->getUi());
    app->getUi().sendCommand(make(app->getUi().mm()));
    app->getUi().finishPass();
  }
};

TEST_F(TakeTest, ATakeOfTheMixEndsWithItsProject) {
  const entityId engine = app->getEngine().getEntityId();
  app->createSession("Song");
  run();
  send(saveCommand(folder / "Song.kmp"));
  send([&](MemoryManager* mm) {
    return PropertyCommand::newSetPropertyCmd(mm, ui(), engine, kMainRecEnable, nullptr,
                                              quarlo_base::Integer::newInteger(mm, 1));
  });
  say(kClockStart);
  run(50);
  say(kClockStart);  // it is the same take
  run(50);
  send(closeCommand());
  app->createSession("Next");
  // The engine goes on for 1000 passes with another project open. None of them may reach the old
  // take, which stays at 50 + 50 passes although no stop was ever sent.
  run(1000);
  const std::string recordings = folder / "Song.media/Recordings";
  int status = 0;
  // On an empty folder at(0) throws, which fails the test instead of reading past the end of the
  // list.
  const auto take = platform::SoundFile::open(recordings + "/" + platform::entriesOf(recordings).at(0), status);
  ASSERT_TRUE(take) << status;
  EXPECT_EQ(take->facts().frames, 100 * 64);
}

TEST_F(TakeTest, AStacksAudioAndMidiTakesAreWholeWhenItIsDeleted) {
  app->createSession("Song");
  run();
  send(saveCommand(folder / "Song.kmp"));
  const entityId stack = session()->getGroup(1)->getEntityId();
  for (const unsigned id : {kGroupAudioRecEnable, kGroupMidiRecEnable})
    send([&](MemoryManager* mm) {
      return PropertyCommand::newSetPropertyCmd(mm, ui(), stack, id, nullptr, quarlo_base::Integer::newInteger(mm, 1));
    });
  {
    // The clock is changed directly and not by a command, so this has to happen in the engine's
    // domain. Record is set before the run state, so that it is already on when the transport
    // starts.
    const quarlo_base::DomainScope scope(app->getEngine());
    session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRecord, 1);
    session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRunState, 1);
  }
  run(100);
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newDeleteGroupCmd(mm, ui(), session()->getEntityId(), stack, 0);
  });
  const std::string recordings = folder / "Song.media/Recordings";
  const auto takes = platform::entriesOf(recordings);
  ASSERT_EQ(takes.size(), 2u);
  for (const std::string& name : takes) {
    if (name.ends_with(".mid")) {
      // FF 2F 00 is the end-of-track event of a standard MIDI file, so finding it last shows that
      // the file was completed. The length 3 has to be given because the bytes include a zero,
      // where a plain C string would end.
      EXPECT_TRUE(contentOf(recordings + "/" + name).ends_with(std::string("\xff\x2f\0", 3)));
      continue;
    }
    int status = 0;
    const auto take = platform::SoundFile::open(recordings + "/" + name, status);
    ASSERT_TRUE(take) << status;
    // Of the 100 passes run before the deletion, one may be missing.
    EXPECT_GE(take->facts().frames, 99 * 64);
  }
}

// A sequencer plays a note on each beat, and where it is sent.
TEST_F(TakeTest, AMidiTakeHoldsWhatWasPlayedWhereverTheSongJumps) {
  app->createSession("Song");
  run();
  send(createCommand("Qz05_MonoNote", kAfterInput));
  send(saveCommand(folder / "Song.kmp"));
  const entityId stack = session()->getGroup(1)->getEntityId();
  send([&](MemoryManager* mm) {
    return PropertyCommand::newSetPropertyCmd(mm, ui(), stack, kGroupMidiRecEnable, nullptr,
                                              quarlo_base::Integer::newInteger(mm, 1));
  });
  StandardModule* clock = session()->getMasterClock();
  const auto setClock = [&](unsigned id, int value) {
    inEngine([&] { clock->setProperty(id, 0, quarlo_base::Integer::newInteger(clock->mm(), value), nullptr); });
  };
  // No bars means no loop, and an empty locatesTo means no jump, which is different from a jump to
  // beat 0. The notes are counted from the start of the take and not by song position, so a loop
  // leaves them at 0 to 5.
  const struct {
    int barsInLoop;
    std::optional<double> locatesTo;
    std::vector<double> notes;
  } cases[] = {{0, {}, {0, 1, 2, 3, 4, 5}},
               {1, {}, {0, 1, 2, 3, 4, 5}},
               {0, 0, {0, 1, 2, 2.5, 3.5, 4.5, 5.5}},
               {0, 32, {0, 1, 2, 2.5, 3.5, 4.5, 5.5}}};
  const auto play = [&](bool plays) {
    inEngine([&] { clock->setIntParamById(quarlo_module::GrooveClock::kRunState, plays); });
  };
  inEngine([&] { clock->setIntParamById(quarlo_module::GrooveClock::kRecord, 1); });
  const std::string recordings = folder / "Song.media/Recordings";
  for (const auto& [barsInLoop, locatesTo, notes] : cases) {
    SCOPED_TRACE(testing::Message() << barsInLoop << " " << locatesTo.value_or(-1));
    // Each case must find exactly one take, so those of the case before are removed first.
    for (const std::string& old : platform::entriesOf(recordings)) std::filesystem::remove(recordings + "/" + old);
    setClock(quarlo_module::GrooveClock::kTransLoopMode, barsInLoop > 0);
    setClock(quarlo_module::GrooveClock::kTransLoopEnd, 1 + barsInLoop);
    // 375 passes of 64 frames are 24000 frames, half a second at 48000 per second, which is one
    // beat at 120 beats per minute.
    constexpr unsigned kPassesInBeat = 375;
    play(true);
    // Integer division gives 937 passes here, or 2.499 beats, and 1218 below, together about 5.75
    // beats. Without a jump the notes of beats 0 to 5 fall inside. A jump goes to a whole beat, 0
    // or 32, so a note sounds at once, at about 2.5, and then at 3.5, 4.5 and 5.5. The tolerance
    // of 0.01 covers the rounding.
    run(kPassesInBeat * 5 / 2);
    if (locatesTo) inEngine([&] { clock->locate(*locatesTo); });
    run(kPassesInBeat * 13 / 4);
    play(false);
    run();
    const auto takes = platform::entriesOf(recordings);
    ASSERT_EQ(takes.size(), 1u);
    const quarlo_base::DomainScope scope(app->getUi());
    int error = 0;
    std::vector<double> played;
    for (const auto& event :
         *KaleiFileUtils::readMidiFileAsEventList(app->getUi().mm(), recordings + "/" + takes[0], error))
      if (const auto* note = as<MidiEvent>(event.get()); note->isNoteOnEquivalent())
        played.push_back(note->getBeatTime());
    EXPECT_THAT(played, testing::Pointwise(testing::DoubleNear(0.01), notes));
  }
}

// It begins anew with each take, and once its ticks come late, all at once.
TEST_F(TakeTest, AMidiTakeIsInTimeWithTheProgramThatLeads) {
  using quarlo_module::GrooveClock;
  app->createSession("Song");
  run();
  send(createCommand("Qz05_MonoNote", kAfterInput));
  send(saveCommand(folder / "Song.kmp"));
  // Sync is wired and enabled, but the run state is left alone: the start byte that arrives later
  // has to set the transport going.
  inEngine([&] {
    Group* stack = session()->getGroup(1);
    stack->setProperty(kGroupMidiRecEnable, 0, quarlo_base::Integer::newInteger(stack->mm(), 1), nullptr);
    StandardModule* clock = session()->getMasterClock();
    clock->addPortRefParam(GrooveClock::kSyncIn,
                           quarlo_primitive::PortRef{kMidiPort, kOutputPort, 0, quarlo_primitive::kEnginePatchbay});
    clock->updateConnections(GrooveClock::kSyncIn);
    for (const unsigned id : {GrooveClock::kSyncEnable, GrooveClock::kRecord}) clock->setIntParamById(id, 1);
  });
  // The time stamp is given by the caller and may lie before the moment of the call, which is how
  // late ticks keep their distinct times.
  const auto arrive = [&](uint64_t ns, uint8_t byte) { midi->play(midi->sources()[0].address, {&byte, 1}, ns); };
  // MIDI clock has 24 ticks to a beat, so 20.83 ms between ticks is 120 beats per minute. A byte
  // of 10 bits takes 320 microseconds at MIDI's 31250 bits per second.
  constexpr uint64_t kTickNs = 20'833'333, kByteNs = 320'000;
  // Ticks 50 to 52 are held back and come together with tick 53. In all 132 ticks are sent, or 5.5
  // beats, so the last beat reached is beat 5.
  constexpr int kLate = 50, kWhenAllCome = 53, kTicks = 24 * 5 + 12;
  for (const unsigned frames : {64u, 64u, 512u}) {
    const uint64_t begin = device->next().hostNs + 1'000'000;
    arrive(begin - kByteNs, 0xFA);
    for (int tick = 0; tick < kTicks; ++tick) {
      const uint64_t due = begin + uint64_t(tick) * kTickNs;
      // The device is run by hand until its next block starts at or after the tick is due, and the
      // recorder gets its own pass after each block. With 512 frames a block lasts 10.7 ms, half
      // the distance between ticks.
      while (device->next().hostNs < due) {
        device->run(frames);
        app->getTakeRecorder().pass();
      }
      if (tick < kLate || tick > kWhenAllCome) arrive(due, 0xF8);
      // Sends ticks 50, 51, 52 and 53 in this order, one byte time apart, ending exactly when 53
      // is due: 50 is stamped three byte times earlier, or 0.96 ms. The line above leaves out all
      // four, so none is sent twice.
      for (int late = kLate; tick == kWhenAllCome && late <= tick; ++late)
        arrive(due - uint64_t(tick - late) * kByteNs, 0xF8);
    }
    arrive(device->next().hostNs, 0xFC);
    run(100);
  }
  const std::string recordings = folder / "Song.media/Recordings";
  const auto takes = platform::entriesOf(recordings);
  ASSERT_EQ(takes.size(), 3u);
  const quarlo_base::DomainScope scope(app->getUi());
  for (const std::string& take : takes) {
    int error = 0;
    const auto* events = KaleiFileUtils::readMidiFileAsEventList(app->getUi().mm(), recordings + "/" + take, error);
    // The event before the last has to lie at beat 5 in each of the three takes. A take that kept
    // counting from the one before would be far off, and 0.05 beats, or 25 ms, is little more than
    // one tick.
    EXPECT_NEAR(events->get<MidiEvent>(events->size() - 2)->getBeatTime(), 5, 0.05) << take;
  }
}

// As one that is longer than its kind of file can be.
TEST_F(TakeTest, ATakeGoesOnInTheNextFileWhenOneIsFull) {
  app->createSession("Song");
  run();
  send(saveCommand(folder / "Song.kmp"));
  send([&](MemoryManager* mm) {
    return PropertyCommand::newSetPropertyCmd(mm, ui(), app->getEngine().getEntityId(), kMainRecEnable, nullptr,
                                              quarlo_base::Integer::newInteger(mm, 1));
  });
  rlimit unlimited{};
  getrlimit(RLIMIT_FSIZE, &unlimited);
  // Writing past the file size limit raises SIGXFSZ, which would end the process by default.
  // Ignored, it lets the write fail with an error that the recorder can act on.
  const auto previous = std::signal(SIGXFSZ, SIG_IGN);
  // Lowers just the soft limit to a million bytes. The hard limit is kept, since a process without
  // privileges could not raise it again.
  const rlimit small{1'000'000, unlimited.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  forget();
  say(kClockStart);
  run(4000);
  say(kClockStop);
  run();
  // The limit goes back before the signal handler, so the default action is not in force while
  // files are still limited. Both hold for the whole process and are restored ahead of the checks,
  // because a failing ASSERT returns at once.
  setrlimit(RLIMIT_FSIZE, &unlimited);
  std::signal(SIGXFSZ, previous);
  const std::string recordings = folder / "Song.media/Recordings";
  int64_t frames = 0;
  const auto takes = platform::entriesOf(recordings);
  EXPECT_EQ(takes.size(), 2u);
  for (const std::string& name : takes) {
    int status = 0;
    const auto take = platform::SoundFile::open(recordings + "/" + name, status);
    ASSERT_TRUE(take) << status;
    frames += take->facts().frames;
  }
  // The lengths of both files have to add up to the 4000 passes, so no frame is lost or written
  // twice where one file ends and the next begins.
  EXPECT_EQ(frames, 4000 * 64);
  EXPECT_EQ(count(kUserError), 0u);
}

TEST_F(TakeTest, ATakeWithoutAFolderIsToldWithThePlaceThatWasMeant) {
  app->createSession("Song");
  run();
  send(saveCommand(folder / "Song.kmp"));
  const std::string recordings = folder / "Song.media/Recordings";
  // A plain file takes the name of the folder, so no folder can be made there and no take can be
  // opened inside it.
  ASSERT_FALSE(platform::writeFile(recordings, "in the way"));
  const entityId stack = session()->getGroup(1)->getEntityId();
  for (const unsigned id : {kGroupAudioRecEnable, kGroupMidiRecEnable})
    send([&](MemoryManager* mm) {
      return PropertyCommand::newSetPropertyCmd(mm, ui(), stack, id, nullptr, quarlo_base::Integer::newInteger(mm, 1));
    });
  inEngine([&] {
    session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRecord, 1);
    session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRunState, 1);
  });
  run();
  // Both complaints are joined into one text, so the order in which audio and MIDI fail does not
  // matter.
  std::string complaints;
  for (const auto& event : told)
    if (event->getEventType() == kUserError) complaints += textOf(as<StandardMessage>(event.get())->getValue());
  EXPECT_THAT(complaints, testing::AllOf(testing::HasSubstr("the audio file: " + recordings + "/Song-"),
                                         testing::HasSubstr("the midi file: " + recordings + "/Song-")));
}

// The dispatcher is busy all the time, longer at a stretch than a port has room for.
TEST_F(TakeTest, NothingIsMissingWhileProjectsAreReadAndSaved) {
  const std::string song = folder.path() + "/Song.kmp";
  const entityId engine = app->getEngine().getEntityId();
  const auto save = saveCommand(song);
  app->createSession("Song");
  run();
  send(save);
  send([&](MemoryManager* mm) {
    return PropertyCommand::newSetPropertyCmd(mm, ui(), engine, kMainRecEnable, nullptr,
                                              quarlo_base::Integer::newInteger(mm, 1));
  });

  unsigned passes = 6000;  // 8 seconds of music
  {
    using std::chrono::milliseconds;
    // Each pass of the dispatcher is followed by 300 ms of sleep on its thread, so saves and
    // opened projects are slow to be answered while the device goes on. The recorder has a thread
    // of its own and does not wait for this.
    const PassThread dispatcherThread(milliseconds(2), [this] {
      app->getDispatcher().pass(0);
      std::this_thread::sleep_for(milliseconds(300));
    });
    const PassThread recorderThread(milliseconds(1), [this] { app->getTakeRecorder().pass(); });
    say(kClockStart);
    for (unsigned i = 0; i < 6000; ++i) {
      device->run(64);
      // Saves and opens the project six times, at passes 0, 1000 and so on up to 5000, without
      // waiting for either to be done.
      if (i % 1000 == 0) {
        ask(save);
        app->openSession(song);
      }
      // The device runs without real-time pacing here, so short rests give the other threads time
      // to keep up.
      if (i % 64 == 0) std::this_thread::sleep_for(milliseconds(5));
    }
    // The stop is sent once the engine's event handler is free. Each pass spent waiting is
    // recorded too and has to be counted: 40 more would make 6040 * 64 = 386560 frames.
    for (; app->getEngine().eventHandlerLocked(); ++passes) {  // saving, or setting a project going
      device->run(64);
      std::this_thread::sleep_for(milliseconds(1));
    }
    say(kClockStop);
    // This pass takes in the stop and is left out of the count, as it must add nothing to the
    // take. The sleep after it gives the recorder's thread time to write what is left.
    device->run(64);
    std::this_thread::sleep_for(milliseconds(50));
  }
  const std::string recordings = folder.path() + "/Song.media/Recordings";
  const auto takes = platform::entriesOf(recordings);
  ASSERT_EQ(takes.size(), 1u);
  int status = 0;
  const auto take = platform::SoundFile::open(recordings + "/" + takes[0], status);
  ASSERT_TRUE(take) << status;
  EXPECT_EQ(take->facts().frames, int64_t(passes) * 64);
  EXPECT_EQ(take->facts().channels, 2);
  EXPECT_EQ(take->facts().rate, 48000);  // the device's, not that of the preferences
}

}  // namespace
}  // namespace quarlo_model
