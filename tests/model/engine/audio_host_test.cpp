/*
 * Runs the engine under an AudioHost, with a real JACK server or with no device, and checks that
 * it goes on rendering, answering and saving while servers come, hang and die. The sound is
 * rendered outside the test's thread, which meanwhile plays the dispatcher in within(). The other
 * helpers wait through within(), and a second JACK client listens to what really arrives. The
 * engine is started before a host is made on it, and the host goes before the server and the
 * outputs it uses.
 */
#include "model/engine/audio_host.h"

#include <jack/midiport.h>

#include <cmath>
#include <functional>
#include <thread>

#include "model/runtime/events/param_change.h"
#include "platform/host_time.h"
#include "support/engine_fixture.h"
#include "support/jack_server.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::Float;
using quarlo_module::TestClock;
using quarlo_module::TestTone;

// Another program on the server, that listens to our sound and MIDI and changes the server's settings.
class Listener {
 public:
  // Needs a running server, since JackNoStartServer keeps the library from launching one. The port
  // names matter: tests connect to "listener:audio" and search the MIDI destinations for "synth".
  Listener() {
    jack = jack_client_open("listener", JackNoStartServer, nullptr);
    audio_ = jack_port_register(jack, "audio", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
    midi_ = jack_port_register(jack, "synth", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
    jack_set_process_callback(
        jack,
        [](jack_nframes_t frames, void* self) {
          auto& listener = *static_cast<Listener*>(self);
          listener.level = static_cast<const float*>(jack_port_get_buffer(listener.audio_, frames))[frames - 1];
          // Stored after the level, so whoever sees a new block size here also sees a level from
          // that block or a later one.
          listener.frames = frames;
          listener.compare(frames);
          return 0;
        },
        this);
    jack_activate(jack);
  }
  ~Listener() { jack_client_close(jack); }
  jack_client_t* jack;
  // Atomic, because JACK's own thread writes these while the test's thread reads them.
  std::atomic<float> level{0};
  std::atomic<unsigned> frames{0};

  std::atomic<unsigned> together{0}, apart{0};  // notes and clicks at the same frame, and not

 private:
  // Sorts a block by whether its first MIDI event and its first click agree within one frame. A
  // note at 72 and a click at 73 count as together, a click without a note as apart. A block with
  // neither counts as nothing.
  void compare(jack_nframes_t frames) {
    const float* audio = static_cast<const float*>(jack_port_get_buffer(audio_, frames));
    void* midi = jack_port_get_buffer(midi_, frames);
    // The steady tone stays near 0.5, so a sample above 0.9 is a click. Without one the search
    // ends at the block's end and click equals frames.
    const auto click = jack_nframes_t(std::find_if(audio, audio + frames, [](float v) { return v > 0.9f; }) - audio);
    jack_midi_event_t note{};
    const bool played = jack_midi_event_get(&note, midi, 0) == 0;
    if (played || click < frames) ++(played && std::abs(int(note.time) - int(click)) <= 1 ? together : apart);
  }
  jack_port_t *audio_, *midi_;
};

class AudioHostTest : public EngineFixture {
 protected:
  ~AudioHostTest() override { host = nullptr; }
  // The dispatcher's loop, until something is so.
  bool within(double seconds, const std::function<bool()>& what) {
    // Waits in these tests must go through this loop, because nothing else here calls runOthers()
    // and supervise(): a plain sleep would leave the host without supervision. The condition is
    // tried once per round, after both calls.
    for (const uint64_t end = platform::hostTime() + uint64_t(seconds * 1e9); platform::hostTime() < end;) {
      runOthers();
      host->supervise();
      if (what()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return false;
  }
  // Asks the engine for its main volume and waits up to five seconds for the reply. Old replies
  // are cleared first, so a true result means that commands still make the whole way there and
  // back.
  bool answers() {
    window.properties.clear();
    {
      // The scope ends before the wait, which runs the dispatcher's side and not the window's.
      const DomainScope scope(window);
      window.sendCommand(
          PropertyCommand::newGetPropertyCmd(&windowMemory, window.getEntityId(), engine->getEntityId(), kMainVolume));
      window.finishPass();
    }
    return within(5, [&] { return !window.properties.empty(); });
  }
  // Looks at everything received since the list was last cleared, so an older message of the same
  // type would satisfy it too.
  bool hears(unsigned type) {
    return within(5, [&] { return std::ranges::count(window.received, type); });
  }
  void save(const std::string& path) {
    // Without this the second save in a loop would be taken as done because of the first one's
    // message.
    window.received.clear();
    send([&](auto* mm) {
      return OfflineCommand::newOfflineCmd(mm, window.getEntityId(), engine->getEntityId(), engine->getEntityId(),
                                           kOlSaveSession, String::newFromCString(mm, path), nullptr);
    });
  }
  std::unique_ptr<AudioHost> host;
};

// Also what the thread sanitizer looks at: a project comes, changes and is saved while it renders.
TEST_F(AudioHostTest, WithoutADeviceTheEngineWorksAllTheSame) {
  start(48000, 2, 256);
  host = std::make_unique<AudioHost>(*engine);
  // The device asked for here is 0, and the host reports the offline device as the one it really
  // uses.
  EXPECT_EQ(host->open(0, 0, 256).device, platform::kOfflineDevice);
  host->startAudio();
  sendSession<TestClock, TestTone>();
  EXPECT_TRUE(hears(kAddSession));
  ScratchFolder folder;
  for (int i = 0; i < 5; ++i) {
    EXPECT_TRUE(answers());
    save(folder / "song.kmp");
    EXPECT_TRUE(hears(kOlSaveSessionDone));
  }
}

class JackHostTest : public AudioHostTest {
 protected:
  void SetUp() override {
    // A skip in SetUp() also keeps the test's body from running, so the tests below can rely on a
    // usable JACK.
    if (const char* why = JackServer::whyUnusable()) GTEST_SKIP() << why;
  }
};

TEST_F(JackHostTest, SoundAndMidiLeaveTogether) {
  JackServer server;
  Listener listener;
  const auto system = platform::MidiSystem::open("Kaleidorum");
  // The listener must exist by now, as its "synth" port is the destination that is looked for.
  for (const auto& port : system->destinations())
    if (port.name.find("synth") != std::string::npos) synthOut = system->openOutput(port.address);
  ASSERT_TRUE(synthOut);
  start(48000, 2, 256);
  addSession<TestTone>();
  host = std::make_unique<AudioHost>(*engine);
  host->open(platform::kJackDevice, 0, 256);
  host->startAudio();
  ASSERT_TRUE(within(5, [&] { return listener.frames > 0; }));
  ASSERT_EQ(jack_connect(listener.jack, "Kaleidorum:out 1", "listener:audio"), 0);
  EXPECT_TRUE(within(5, [&] { return std::abs(listener.level - 0.5f) < 1e-3; }));
  // The audio is already running, so the parameter goes as a command and is not set on the module
  // directly. Slot 9 begins with frame 72, as a slot has 8 frames, and lies well inside a block of
  // 256.
  send([&](auto* mm) {
    return ParamChangeCommand::newSetParamCmd(mm, hub.getEntityId(), module(1, 1)->getEntityId(),
                                              quarlo_module::TestTone::kFrame, 0, 9, 0);
  });
  EXPECT_TRUE(within(5, [&] { return listener.together >= 100; }));
  EXPECT_LE(listener.apart, 2u) << "of " << listener.together;
  // The host stops before the output goes that it plays to. The output belongs to the fixture and
  // would otherwise outlive the local MIDI system that opened it.
  host = nullptr;
  synthOut = nullptr;
}

TEST_F(JackHostTest, AStartWithoutADeviceTakesTheFirstThatComes) {
  const JackServer server;
  start(48000, 2, 256);
  host = std::make_unique<AudioHost>(*engine);
  // The server is already there, but open() reports the offline device; the change to JACK comes
  // later, under supervision.
  EXPECT_EQ(host->open(AudioHost::kFirstToCome, 0, 256).device, platform::kOfflineDevice);
  host->startAudio();
  EXPECT_TRUE(within(12, [&] { return host->facts().device == platform::kJackDevice; }));
  EXPECT_TRUE(answers());
  host = nullptr;
}

TEST_F(JackHostTest, GoesOnWhateverTheServerDoes) {
  auto server = std::make_unique<JackServer>();
  start(48000, 2, 256);
  addSession<TestTone>();
  host = std::make_unique<AudioHost>(*engine);
  // The server's block size wins: 512 is asked for, 256 is what the host gets and reports.
  const auto facts = host->open(platform::kJackDevice, 0, 512);
  EXPECT_EQ(facts.frames, 256u);
  host->startAudio();
  {
    Listener listener;
    ASSERT_TRUE(within(5, [&] { return listener.frames > 0; }));
    ASSERT_EQ(jack_connect(listener.jack, "Kaleidorum:out 1", "listener:audio"), 0);
    EXPECT_TRUE(within(5, [&] { return std::abs(listener.level - 0.5f) < 1e-3; }));
    // One size that is no power of two, one longer than the engine was started with and one
    // shorter.
    for (const unsigned frames : {300u, 1024u, 64u}) {
      ASSERT_EQ(jack_set_buffer_size(listener.jack, frames), 0);
      EXPECT_TRUE(within(5, [&] { return listener.frames == frames; }));
      EXPECT_TRUE(within(5, [&] { return std::abs(listener.level - 0.5f) < 1e-3; })) << frames;
      EXPECT_TRUE(answers()) << frames;
    }
    // The listener is still connected when the server dies, and the engine must answer without
    // waiting for the fallback to be confirmed.
    server->kill();
  }
  EXPECT_TRUE(answers());
  EXPECT_TRUE(within(5, [&] { return host->facts().device == platform::kOfflineDevice; }));
  ScratchFolder folder;
  save(folder / "saved.kmp");
  EXPECT_TRUE(hears(kOlSaveSessionDone));

  // Emptied first, because a plain assignment would build the new server while the old object
  // still exists.
  server = nullptr;
  server = std::make_unique<JackServer>();  // it is started again
  EXPECT_TRUE(within(12, [&] { return host->facts().device != platform::kOfflineDevice; }));
  EXPECT_TRUE(answers());
  host = nullptr;
}

TEST_F(JackHostTest, PlaysOnUntilASlowServerHasOpenedItsDevice) {
  start(48000, 2, 256);
  host = std::make_unique<AudioHost>(*engine);
  // Asking for JACK without a server is no failure: the host begins offline and keeps the wish.
  EXPECT_EQ(host->open(platform::kJackDevice, 0, 256).device, platform::kOfflineDevice);
  host->startAudio();
  JackServer server;
  const auto midi = platform::MidiSystem::open("Kaleidorum");
  server.hang();
  double silence = 0;
  // Needs a thread of its own, since the test's thread is busy supervising. The silence is read
  // before the server goes on, so it tells how the engine fared during the hang.
  std::thread patience([&] {
    std::this_thread::sleep_for(std::chrono::seconds(2));
    silence = engine->secondsOfSilence();
    server.goOn();
  });
  // An ASSERT would return here with the thread still running, and destroying a joinable
  // std::thread ends the program. The value of silence may be read only after the join.
  EXPECT_TRUE(within(12, [&] { return host->facts().device == platform::kJackDevice; }));
  patience.join();
  EXPECT_LT(silence, Engine::kStandstillSeconds);
  EXPECT_TRUE(answers());
  host = nullptr;
}

TEST_F(JackHostTest, WaitsForNoServerThatHangs) {
  auto server = std::make_unique<JackServer>();
  start(48000, 2, 256);
  addSession<TestTone>();
  host = std::make_unique<AudioHost>(*engine);
  EXPECT_EQ(host->open(platform::kJackDevice, 0, 256).device, platform::kJackDevice);
  host->startAudio();
  EXPECT_TRUE(answers());
  // A server that hangs is still alive and closes no connection, so the host has to notice by
  // itself that nothing comes any more.
  server->hang();
  EXPECT_TRUE(within(12, [&] { return host->facts().device == platform::kOfflineDevice; }));
  ScratchFolder folder;
  save(folder / "saved.kmp");
  EXPECT_TRUE(hears(kOlSaveSessionDone));

  server->kill();
  server = nullptr;
  server = std::make_unique<JackServer>();
  EXPECT_TRUE(within(12, [&] { return host->facts().device == platform::kJackDevice; }));
  EXPECT_TRUE(answers());
  host = nullptr;
}

}  // namespace
}  // namespace quarlo_model
