// The whole road: a clock leads, a sequencer plays, a device hears its notes when they are due.
#include <gmock/gmock.h>
#include <jack/midiport.h>

#include <atomic>
#include <thread>

#include "model/engine/audio_host.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/mono_note.h"
#include "platform/host_time.h"
#include "support/child_process.h"
#include "support/engine_fixture.h"
#include "support/jack_server.h"
#include "support/other_programs.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// Puts a real clock and a real sequencer in place of the test modules. play() builds the project
// and sets it running, so start() must come before it, and a test must let passes run after it, by
// hand or through a host.
class FirstSound : public EngineFixture {
 protected:
  // Hides the fixture's function of the same name, so it has to call that itself. The modules'
  // descriptions must exist before play() creates the modules.
  static void SetUpTestSuite() {
    EngineFixture::SetUpTestSuite();
    GrooveClock::createModuleMeta();
    MonoNote::createModuleMeta();
  }
  // A new project with a sequencer as the library makes it: a short note on each beat.
  void play() {
    addSessionWithClock<GrooveClock, MonoNote>();
    // The changes below are made directly on the engine's objects, so they are made in its domain.
    const DomainScope scope(*engine);
    notes = as<MonoNote>(module(1, 1));
    grooveClock = as<GrooveClock>(engine->getSession(0)->getMasterClock());
    quarlo_model::connectModule(notes, true);
    // Four steps apart are a beat, so the notes fall on steps 0, 4, 8 and 12, each half a step
    // long.
    for (unsigned step : {0, 4, 8, 12}) notes->setFloatParamById(kNsGateLenID, step, 0.5f);
    notes->setIntParamById(kNsStepLengthModeID, kStepLengthByTable);
    notes->setIntParamById(kSeqTriggerQuantizeID, 1);
    // The clock starts last, when the sequencer is fully set up.
    grooveClock->setIntParamById(GrooveClock::kRunState, 1);
  }
  MonoNote* notes = nullptr;
  GrooveClock* grooveClock = nullptr;
};

TEST_F(FirstSound, NotesReachTheDeviceWhenTheyAreDue) {
  start(44100, 2, 512);
  play();
  // The time of the first frame to come, taken before the passes, since all due times count from
  // it.
  const uint64_t begin = device->next().hostNs;
  midi.sent(synth);
  // 215 passes of 512 frames are about 2.5 seconds, enough for five beats and so for more than the
  // four notes compared below.
  run(43 * 5);
  const auto sent = midi.sent(synth);
  ASSERT_GE(sent.size(), 8u);
  for (size_t i = 0; i < 8; ++i) {
    const bool on = i % 2 == 0;
    EXPECT_EQ(sent[i].bytes, (std::vector<uint8_t>{uint8_t(on ? 0x90 : 0x80), 60, 64})) << i;
    // Counted in slots of 8 frames. A beat of half a second is 22050 frames or 2756.25 slots. Half
    // a sixteenth is 344.5 slots, so the note ends with slot 345. The second note thus begins at
    // 2756.25 and ends at 3101.25.
    const double frames = double(i / 2) * 2756.25 + (on ? 0 : 345);
    // A slot lasts 8 / 44100 s, about 181405 ns, so a note may be off by two slots.
    EXPECT_NEAR(double(sent[i].hostNs - begin), frames * 8e9 / 44100, 2 * 181405) << i;
  }
}

TEST_F(FirstSound, AStopEndsTheNoteAndReturnsToTheStart) {
  start(44100, 2, 512);
  play();
  // Two passes are 1024 frames, while the note would last about 2760. It still sounds when the
  // stop comes, so its end must be the stop's doing.
  run(2);
  {
    const DomainScope scope(*engine);
    notes->setIntParamById(kSeqRunStateID, 0);  // its own switch stops everything
  }
  run(100);
  const auto sent = midi.sent(synth);
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[1].bytes[0], 0x80);
  EXPECT_EQ(grooveClock->getCurrBeat(), 0);
}

// Rendering asks the system for nothing, whatever plays.
TEST_F(FirstSound, PlaysInRealTime) {
  start(44100, 2, 512);
  play();
  // Warms up for more than two rounds of the pattern before anything is counted.
  run(400);
  RealtimeFaults faults;
  audioThread.faults = &faults;
  run(400);
  // The counter is a local variable, so the thread must let go of it before the test ends.
  audioThread.faults = nullptr;
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(FirstSound, AnotherProgramHearsTheBeat) {
  if (const char* why = JackServer::whyUnusable()) GTEST_SKIP() << why;
  JackServer server;
  struct Synth {
    // Opened before the port below, which needs the client; members are initialised in the order
    // they are declared.
    jack_client_t* jack = jack_client_open("listener", JackNoStartServer, nullptr);
    jack_port_t* in = jack_port_register(jack, "synth", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
    jack_nframes_t notes[8] = {};
    std::atomic<unsigned> heard{0};
  } other;
  // Notes down the first eight note-ons by JACK's running frame count. The start of the block is
  // added to the event's offset, so that times from different blocks can be compared.
  jack_set_process_callback(
      other.jack,
      [](jack_nframes_t frames, void* self) {
        auto& synth = *static_cast<Synth*>(self);
        void* buffer = jack_port_get_buffer(synth.in, frames);
        jack_midi_event_t event;
        for (unsigned i = 0; jack_midi_event_get(&event, buffer, i) == 0; ++i)
          if (event.buffer[0] == 0x90 && synth.heard < 8)
            synth.notes[synth.heard++] = jack_last_frame_time(synth.jack) + event.time;
        return 0;
      },
      &other);
  jack_activate(other.jack);
  const auto system = platform::MidiSystem::open("Kaleidorum");
  for (const auto& port : system->destinations())
    if (port.name.find("synth") != std::string::npos) synthOut = system->openOutput(port.address);
  ASSERT_TRUE(synthOut);
  start(48000, 2, 256);
  play();
  auto host = std::make_unique<quarlo_model::AudioHost>(*engine);
  host->open(platform::kJackDevice, 0, 256);
  host->startAudio();
  // Does the dispatcher's work until five notes are heard, or gives up after ten seconds.
  for (const uint64_t end = platform::hostTime() + 10'000'000'000; platform::hostTime() < end && other.heard < 5;) {
    runOthers();
    host->supervise();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  ASSERT_GE(other.heard, 5u);
  // Each note is compared with the first and not with its neighbour, so a small error per beat
  // would add up and show. At 48000 a beat is 24000 frames and 48 frames are the millisecond.
  for (unsigned i = 1; i < 5; ++i)
    EXPECT_NEAR(double(other.notes[i] - other.notes[0]), i * 24000.0, 48) << "a millisecond";
  host = nullptr;
  synthOut = nullptr;
  jack_client_close(other.jack);
}

TEST_F(FirstSound, AnotherProgramFollowsOurClock) {
  if (const char* why = JackServer::whyUnusable()) GTEST_SKIP() << why;
  if (!isInstalled("jack_mclk_dump")) GTEST_SKIP() << "jack-midi-clock is not installed";
  JackServer server;
  // The follower writes what it measures into this pipe, and the reader thread below takes it
  // apart.
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  ChildProcess follower([&] {
    dup2(ends[1], STDOUT_FILENO);
    for (const int end : ends) close(end);
    // Programs usually collect their output in large blocks when it goes to a pipe; stdbuf -oL
    // makes each line arrive at once.
    execlp("stdbuf", "stdbuf", "-oL", "jack_mclk_dump", "--newline", nullptr);
  });
  // As long as this end stayed open here, the reader would never see the end of the pipe, even
  // with the follower gone.
  close(ends[1]);
  std::FILE* lines = fdopen(ends[0], "r");
  const auto system = platform::MidiSystem::open("Kaleidorum");
  // The follower needs time to register its port, so it is looked for up to 500 times, 10 ms
  // apart.
  for (int tries = 0; tries < 500 && !synthOut; ++tries) {
    for (const auto& port : system->destinations())
      if (port.name.find("mclk") != std::string::npos) synthOut = system->openOutput(port.address);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  if (!synthOut) GTEST_SKIP() << "jack_mclk_dump found no server in time";
  start(48000, 2, 256);
  play();
  {
    using namespace quarlo_model;
    const DomainScope scope(*engine);
    // play() has set the clock going. It is stopped while tempo and output change, so that the
    // follower gets one start at the final tempo. No host runs yet, so direct changes are
    // possible.
    grooveClock->setIntParamById(GrooveClock::kRunState, 0);
    grooveClock->setFloatParamById(GrooveClock::kTempo, 133);
    grooveClock->addPortRefParam(GrooveClock::kSyncOut1, PortRef{kMidiPort, kInputPort, 0, kEnginePatchbay});
    grooveClock->updateConnections(GrooveClock::kSyncOut1);
    grooveClock->setIntParamById(GrooveClock::kRunState, 1);
  }
  auto host = std::make_unique<quarlo_model::AudioHost>(*engine);
  host->open(platform::kJackDevice, 0, 256);
  host->startAudio();
  double tempo = 0;
  std::vector<double> ticks;  // frames from one to the next
  std::atomic<bool> done{false};
  // fgets() blocks, so reading has its own thread while this one supervises the host. Tempo and
  // ticks are not atomic and are read only after the join.
  std::thread reader([&] {
    char line[200];
    // 72 ticks are three beats of 24. Lines that don't give both numbers are skipped, and the end
    // of the pipe ends the loop early.
    for (int frames = 0; ticks.size() < 72 && std::fgets(line, sizeof line, lines);)
      if (std::sscanf(line, "CLK cur: %*f[BPM] flt: %lf[BPM] dt: %d", &tempo, &frames) == 2) ticks.push_back(frames);
    done = true;
  });
  for (const uint64_t end = platform::hostTime() + 20'000'000'000; !done;) {
    // Past twenty seconds the follower is killed. That closes the pipe, fgets() returns null and
    // the reader sets done, so the loop ends and the join cannot hang.
    if (platform::hostTime() > end) follower.killNow();
    system->takeSetupChanged();
    runOthers();
    host->supervise();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  reader.join();
  EXPECT_EQ(ticks.size(), 72u);
  // At 133 beats per minute a tick is due every 902.26 frames.
  EXPECT_THAT(ticks, testing::Each(testing::DoubleNear(48000 * 60 / 133.0 / 24, 48))) << "a millisecond";
  EXPECT_NEAR(tempo, 133, 0.5);
  std::fclose(lines);
  follower.killNow();
  // First the host, so that nothing renders any more, then the clock's hold on the output, then
  // the output itself.
  host = nullptr;
  {
    const DomainScope scope(*engine);
    grooveClock->setIntParamById(GrooveClock::kRunState, 0);  // it lets go of the output
  }
  synthOut = nullptr;
}

}  // namespace
}  // namespace quarlo_module
