// What a musician does first: a new project, a sequencer from the library, play.
#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/rack/document/document_events.h"
#include "model/rack/stack_io/placeholder.h"
#include "model/runtime/events/offline_command.h"
#include "support/application_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using namespace quarlo_module;

// Plays on the fixture's simulated audio and MIDI devices. Commands go through the program as a
// window would send them, while set() reaches into the engine's domain directly.
class FirstNotes : public ApplicationFixture {
 protected:
  void addSequencer() { send(createCommand("Qz05_MonoNote", kAfterInput)); }
  void set(StandardModule* module, unsigned id, int value) {
    const quarlo_base::DomainScope scope(app->getEngine());
    module->setIntParamById(id, value);
  }
  StandardModule* clock() { return session()->getMasterClock(); }
  // Asking also empties the list, so each call returns what was played since the one before. Some
  // tests call it just to discard old notes.
  std::vector<platform::TimedMidi> heard() { return midi->sent(midi->destinations()[0].address); }
  // Note-ons a beat apart, each with its note-off.
  void expectBeat(const std::vector<platform::TimedMidi>& sent, uint64_t begin) {
    // Three notes are compared, each with a note-on and a note-off.
    ASSERT_GE(sent.size(), 6u);
    for (size_t i = 0; i < 6; ++i) {
      EXPECT_EQ(sent[i].bytes, (std::vector<uint8_t>{uint8_t(i % 2 ? 0x80 : 0x90), 60, 64})) << i;
      // At 120 BPM a beat lasts 0.5 s and the note 0.0625 s of it. For i = 3, the second note-off,
      // that is 1 * 0.5 + 0.0625 = 0.5625 s after the start.
      const double due = double(i / 2) * 0.5 + (i % 2 ? 0.0625 : 0);
      EXPECT_NEAR(double(sent[i].hostNs - begin) * 1e-9, due, 0.001) << i;
    }
  }
};

TEST_F(FirstNotes, ANewProjectPlaysASequencerFromTheLibrary) {
  app->createSession("Song");
  run();
  addSequencer();
  ASSERT_STREQ(session()->getGroup(1)->getModule(1)->nameText(), "MonoNote");
  set(clock(), GrooveClock::kRunState, 1);
  // The clock was just started, so the time of the next block is where the first beat belongs.
  uint64_t begin = device->next().hostNs;
  run(1200);
  expectBeat(heard(), begin);

  // Saved while it plays, it comes back standing, and plays again.
  const std::string path = folder.path() + "/Song.kmp";
  send(saveCommand(path));
  send(closeCommand());
  app->openSession(path);
  run(100);
  // Drops what was still played before the project was closed, so that the silence can be checked
  // below.
  heard();
  ASSERT_TRUE(session());
  EXPECT_EQ(clock()->getIntParamById(GrooveClock::kRunState), 0);
  run(1200);
  EXPECT_TRUE(heard().empty());
  set(clock(), GrooveClock::kRunState, 1);
  begin = device->next().hostNs;
  run(1200);
  expectBeat(heard(), begin);
}

// At 120 BPM the loop begins with a block, else mostly inside one.
TEST_F(FirstNotes, APresetsNotesCanBeTakenAwayWhereTheSongLoopsWithIt) {
  app->createSession("Song");
  run();
  addSequencer();
  const auto setLoop = [&](unsigned id, int value) {
    inEngine([&] { clock()->setProperty(id, 0, Integer::newInteger(clock()->mm(), value), nullptr); });
  };
  setLoop(GrooveClock::kTransLoopMode, 1);
  setLoop(GrooveClock::kTransLoopEnd, 2);
  for (const float tempo : {120.f, 173.f}) {
    SCOPED_TRACE(tempo);
    inEngine([&] {
      // Each tempo has to record its own clip; the one from the round before would otherwise pass
      // for a result.
      session()->getGroup(1)->getPresetDetail(0)->midiClip = nullptr;
      clock()->setFloatParamById(GrooveClock::kTempo, tempo);
    });
    set(clock(), GrooveClock::kRunState, 1);
    // Long enough for the loop to come round, which must not add the same notes again.
    run(4600);
    set(clock(), GrooveClock::kRunState, 0);
    run();
    const MidiClip* clip = session()->getGroup(1)->getPresetDetail(0)->midiClip;
    ASSERT_TRUE(clip);
    // Four notes, each with its on and off.
    ASSERT_EQ(clip->size(), 8u);
    double lastEnd = 0;
    clip->read(7, lastEnd);
    // Clip times are in beats and so do not depend on the tempo: the fourth note begins at 3 and
    // lasts an eighth of a beat, which makes 3.125.
    EXPECT_NEAR(lastEnd, 3.125, 0.01);
  }
}

// Adds the modules one by one and checks which of them the last one's input was connected to
// without being told.
TEST_F(FirstNotes, ANewModuleHearsTheOneThatWasAddedForIt) {
  constexpr unsigned kCvIn = 83, kMidiIn = 191;
  const struct {
    std::vector<const char*> added;
    const char* source;  // of the last one's
    unsigned input;
  } cases[] = {{{"Qz05_MonoNote", "Qz05_Lfo", "Qz05_PitchBender"}, "Qz05_Lfo", kCvIn},
               {{"Qz05_PtchSeq", "Qz05_GateSeq", "Qz05_NoteGen", "Qz05_MidiToCtl"}, "Qz05_NoteGen", kMidiIn}};
  for (const auto& c : cases) {
    app->createSession("Song");
    run();
    // Fetched on each use, since every case has a session of its own.
    const auto stack = [this] { return session()->getGroup(1); };
    while (stack()->getNumModules() > 2) send(deleteCommand(stack()->getModule(1)));  // the hints
    for (const char* type : c.added) send(createCommand(type, kWhereItBelongs));
    // The stack ends with its output, so the newest module is the last but one.
    StandardModule* last = stack()->getModule(stack()->getNumModules() - 2);
    ASSERT_STREQ(last->getRefString()->getCString(), c.added.back());
    const Port* source = last->getPortByParamId(c.input)->getConnectedPort(0);
    ASSERT_TRUE(source);
    EXPECT_STREQ(source->getModule()->getRefString()->getCString(), c.source);
    send(closeCommand());
  }
}

TEST_F(FirstNotes, PatternsAreGenerated) {
  app->createSession("Song");
  run();
  addSequencer();
  run();
  StandardModule* notes = session()->getGroup(1)->getModule(1);
  const quarlo_base::DomainScope scope(app->getEngine());
  // A fixed seed makes the generated patterns the same in every run.
  notes->getRandomNumberGenerator()->setSeed(1);
  const auto* names = dynamic_cast<ArrayList*>(notes->getProperty(1067, 0, nullptr));
  ASSERT_TRUE(names);
  for (size_t i = 0; i < names->size(); ++i) {
    // The pattern is chosen by its index in the list of names; reading its name back confirms the
    // choice.
    notes->setProperty(1068, 0, Integer::newInteger(notes->mm(), int(i)), nullptr);
    EXPECT_TRUE(names->get<String>(i)->equals(notes->getProperty(1066, 0, nullptr)));
    // A copy is needed because generating changes the current preset in place.
    const Ref<Preset> before = cloneOf(notes->currPreset());
    // Pressed and released like a button, so that the next round sees a new press.
    for (const int pressed : {1, 0}) notes->setIntParamById(kSeqGenerateNowID, pressed);
    // Counts differences over three lanes of 16 steps, 48 values. One is enough, as a pattern need
    // not touch every lane.
    int changes = 0;
    for (const unsigned lane : {kSeqStepValueID, kNsVelocityID, kNsGateLenID})
      for (unsigned step = 0; step < 16; ++step)
        changes += before->getParamById(lane, step) != notes->getParamById(lane, step);
    EXPECT_GT(changes, 0) << names->get<String>(i)->getCString();
  }
}

TEST_F(FirstNotes, ASequencerThatIsDeletedEndsItsNote) {
  app->createSession("Song");
  run();
  addSequencer();
  set(clock(), GrooveClock::kRunState, 1);
  // Short enough that the first note has begun and not yet ended.
  run(4);
  ASSERT_EQ(heard().size(), 1u);
  {
    const quarlo_base::DomainScope scope(app->getEngine());
    Group* stack = session()->getGroup(1);
    stack->deleteModule(stack->getModule(1)->getEntityId(), true);
  }
  run(4);
  const auto sent = heard();
  // The note-on was already taken by heard() above, so this is the note-off alone. Without it the
  // note would hang in the device.
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].bytes[0], 0x80);
}

}  // namespace
}  // namespace quarlo_model
