/*
 * Plays and records through a real JACK server, started anew for each test, and skips the tests
 * where none can be used. Sine stands for the program's own audio: the stream calls its render,
 * and the samples reach the ports of OtherProgram, a second client that keeps what it hears and
 * exchanges MIDI with the MidiSystem under test. Both are called on threads of the audio side, so
 * the tests talk to them through atomics and poll with within, whose first argument is the limit
 * in seconds. Much of the rest stops, kills or replaces servers, clients and ports and checks that
 * streams and MIDI links recover.
 */
#include <gtest/gtest.h>
#include <jack/midiport.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cmath>
#include <functional>
#include <set>

#include "platform/audio.h"
#include "platform/host_time.h"
#include "platform/jack_client.h"
#include "platform/midi.h"
#include "support/jack_server.h"
#include "support/within.h"

using namespace platform;
using Bytes = std::vector<uint8_t>;

// The library calls it with a lock in its hands, for each client that has gone.
static std::atomic<bool> unmapsSlowly{false};
// Defined in the program with default visibility, it comes before the C library's own in the
// dynamic lookup, so the JACK library's calls land here too. It makes the system call directly,
// since calling munmap would call itself.
extern "C" [[gnu::visibility("default")]] int munmap(void* address, size_t size) noexcept {
  if (unmapsSlowly) std::this_thread::sleep_for(std::chrono::milliseconds(50));
  return int(syscall(SYS_munmap, address, size));
}

namespace {

// About 0.131 radians for each sample, 48 samples for a full wave at 48 kHz.
constexpr double kStep = 2 * M_PI * 1000 / 48000;  // 1 kHz

// The phase follows from the stream's sample count, so the wave is unbroken across blocks exactly
// when that count is. It also notes the size of the last block, the total of frames, and whether
// two threads were ever in render together.
struct Sine final : AudioClient {
  void render(const AudioBlock& block) noexcept override {
    for (float* channel : block.out)
      for (unsigned i = 0; i < block.frames; ++i)
        channel[i] = float(0.5 * std::sin(kStep * double(block.time.sample + i)));
    frames = block.frames;
    rendered += block.frames;
    // exchange gives the former value: true means that another call has not yet reached the end.
    if (inside.exchange(true)) ++overlaps;
    if (onRender) onRender(block);
    inside = false;
  }
  // Called on the render thread without a lock, so the tests set it before they start the stream.
  std::function<void(const AudioBlock&)> onRender;
  std::atomic<unsigned> frames{0}, overlaps{0};
  std::atomic<uint64_t> rendered{0};
  std::atomic<bool> inside{false};
};

// Another program on the same server, written against the server's own interface.
class OtherProgram {
 public:
  OtherProgram() {
    jack = jack_client_open("other", JackNoStartServer, nullptr);
    audio = jack_port_register(jack, "audio", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
    midiIn = jack_port_register(jack, "other synth", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
    midiOut = jack_port_register(jack, "other keys", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
    // Room is taken before activation, so that cycle need not allocate on the real-time thread. 1
    // << 20 samples are about 22 seconds at 48 kHz.
    heard.reserve(1 << 20);
    arrived.reserve(10000);
    jack_set_process_callback(
        jack, [](jack_nframes_t frames, void* self) { return static_cast<OtherProgram*>(self)->cycle(frames); }, this);
    // From here on cycle runs on the library's thread, so ports and vectors must be ready.
    jack_activate(jack);
  }
  ~OtherProgram() { jack_client_close(jack); }

  int cycle(jack_nframes_t frames) {
    // A frame lasts 20.8 µs, so 512 frames sleep 5.1 of 10.7 ms. The MIDI input is read only after
    // that, late in the cycle.
    if (dawdles) std::this_thread::sleep_for(std::chrono::microseconds(10 * frames));  // half of the cycle
    const float* in = static_cast<float*>(jack_port_get_buffer(audio, frames));
    // Stops short of the reserved room, so the vector never moves while a test reads it.
    if (listening && heard.size() + frames < heard.capacity()) heard.insert(heard.end(), in, in + frames);
    count = heard.size();
    void* buffer = jack_port_get_buffer(midiIn, frames);
    for (unsigned i = 0; i < jack_midi_get_event_count(buffer); ++i) {
      jack_midi_event_t event;
      jack_midi_event_get(&event, buffer, i);
      jack_nframes_t first = 0;
      jack_time_t begin = 0, end = 0;
      float period = 0;
      jack_get_cycle_times(jack, &first, &begin, &end, &period);
      // An event's time is a frame within the cycle: 480 means 10,000 µs after its begin. The
      // number comes in two parts of 7 bits: 44 and 2 give 44 + 256 = 300.
      if (event.size >= 3)
        arrived.push_back({double(begin) + event.time * 1e6 / 48000, unsigned(event.buffer[1] | event.buffer[2] << 7)});
    }
    messages = arrived.size();
    buffer = jack_port_get_buffer(midiOut, frames);
    // Needed in each cycle, before any write, or old events could be sent again.
    jack_midi_clear_buffer(buffer);
    // exchange makes one press send once. The events must be written in the order of their frames,
    // here 1, 2, 3.
    if (press.exchange(false)) {
      const uint8_t note[] = {0x90, 64, 100}, exclusive[] = {0xf0, 1, 2, 3, 0xf7}, clock[] = {0xf8};
      jack_midi_event_write(buffer, 1, note, sizeof note);
      jack_midi_event_write(buffer, 2, exclusive, sizeof exclusive);
      jack_midi_event_write(buffer, 3, clock, sizeof clock);
    }
    return 0;
  }

  struct Arrival {
    double microseconds;  // on the server's clock
    unsigned number;
  };
  jack_client_t* jack;
  jack_port_t *audio, *midiIn, *midiOut;
  std::atomic<bool> listening{false}, press{false}, dawdles{false};
  std::atomic<size_t> count{0}, messages{0};
  std::vector<float> heard;
  std::vector<Arrival> arrived;
};

// The locals of a test, its streams and clients, are destroyed before the fixture, so they go
// while the server object still exists, unless the test itself resets it.
class Jack : public testing::Test {
 protected:
  void SetUp() override {
    // GTEST_SKIP leaves SetUp, and the test body is not run.
    if (const char* why = JackServer::whyUnusable()) GTEST_SKIP() << why;
    server = std::make_unique<JackServer>();
  }
  std::unique_ptr<JackServer> server;
};

TEST_F(Jack, AnotherProgramHearsOurSine) {
  const auto devices = listAudioDevices();
  ASSERT_EQ(devices.size(), 2u);
  EXPECT_EQ(devices[0].rates[0], 48000u);
  EXPECT_EQ(devices[0].minFrames, 256u);
  EXPECT_EQ(devices[0].maxFrames, 256u);
  Sine sine;
  const auto stream = AudioStream::open({devices[0].id, true, true, 64}, sine);
  EXPECT_EQ(stream->facts().device, devices[0].id);
  EXPECT_EQ(stream->facts().frames, 256u);  // the server's size: ours was a wish
  EXPECT_EQ(stream->facts().outputs, devices[0].outputs);
  stream->start();
  OtherProgram other;
  ASSERT_TRUE(within(5, [&] { return sine.rendered > 4800; }));
  ASSERT_EQ(jack_connect(other.jack, "Kaleidorum:out 1", "other:audio"), 0);
  // Lets the new link take effect, so that the recording does not begin with silence, which would
  // count as a break.
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  other.listening = true;
  ASSERT_TRUE(within(5, [&] { return other.count > 24000; }));
  other.listening = false;
  // Nearly four cycles of 256 frames at 5.3 ms each; a cycle that still saw listening as true is
  // over before heard is read.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  unsigned broken = 0;
  // For a pure sine of this pitch each sample is 2·cos(step) times the last one less the one
  // before it, whatever the phase. A lost, doubled or silent block breaks this at its edges.
  for (size_t i = 2; i < other.heard.size(); ++i)
    broken += std::abs(other.heard[i] - 2 * std::cos(kStep) * other.heard[i - 1] + other.heard[i - 2]) > 1e-5;
  EXPECT_EQ(broken, 0u);
  EXPECT_NEAR(*std::max_element(other.heard.begin(), other.heard.end()), 0.5, 1e-3);
  stream->stop();
  // Read once stop has returned: from then on no block may be rendered.
  const uint64_t atStop = sine.rendered;
  std::this_thread::sleep_for(std::chrono::milliseconds(30));
  EXPECT_EQ(sine.rendered, atStop);
}

TEST_F(Jack, EveryBlockSizeOfTheServerIsRendered) {
  Sine sine;
  const auto stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
  stream->start();
  OtherProgram other;
  // Starts with the size that the server already has, goes up and down, and ends with one that is
  // no power of two.
  for (unsigned frames : {256u, 1024u, 64u, 300u}) {
    ASSERT_EQ(jack_set_buffer_size(other.jack, frames), 0);
    ASSERT_TRUE(within(5, [&] { return sine.frames == frames; })) << frames;
    // Ten more blocks show that the stream keeps running at the new size and did not stall after
    // the first block.
    const uint64_t before = sine.rendered;
    EXPECT_TRUE(within(5, [&] { return sine.rendered > before + 10 * frames; })) << frames;
    EXPECT_EQ(stream->facts().frames, frames);
    EXPECT_FALSE(stream->lost());
  }
  // Larger ones come in parts.
  ASSERT_EQ(jack_set_buffer_size(other.jack, 4096), 0);
  EXPECT_TRUE(within(5, [&] { return sine.frames == kMaxBlockFrames; }));
}

TEST_F(Jack, RenderingGoesOnAfterTheServersDeath) {
  Sine sine;
  auto stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
  auto midi = MidiSystem::open("Kaleidorum");
  stream->start();
  ASSERT_TRUE(within(5, [&] { return sine.rendered > 0; }));
  EXPECT_FALSE(stream->lost());
  server->kill();
  const uint64_t killed = hostTime(), before = sine.rendered;
  // What the owner of a stream does in each of its passes.
  ASSERT_TRUE(within(5, [&] {
    // The old stream is closed before the new one opens: both render into the same Sine, and
    // overlaps must stay 0. With the server dead, the same request gives the offline device.
    if (stream->lost()) {
      stream.reset();
      stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
      stream->start();
    }
    return sine.rendered > before + 2000;
  }));
  RecordProperty("milliseconds", int((hostTime() - killed) / 1'000'000));
  EXPECT_EQ(stream->facts().device, kOfflineDevice);
  EXPECT_EQ(sine.overlaps, 0u);
  EXPECT_TRUE(midi->sources().empty());

  // A new server takes over again, for MIDI too.
  server.reset();
  server = std::make_unique<JackServer>();
  stream.reset();
  stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
  EXPECT_EQ(stream->facts().device, kJackDevice);
  OtherProgram other;
  EXPECT_TRUE(within(5, [&] { return midi->takeSetupChanged() && midi->sources().size() == 1; }));
}

TEST_F(Jack, AServerThatQuitsIsHeardToTheEnd) {
  const auto client = JackClient::get();
  // Each munmap now takes 50 ms longer, which widens the time in which the library holds its lock
  // while the server goes.
  unmapsSlowly = true;
  server->quit();
  ASSERT_TRUE(within(5, [&] { return !client->alive(); }));
  // Shared with a detached thread: if get() hangs, the test fails after five seconds instead of
  // hanging in a join, and the flag outlives the test's end.
  const auto isClosed = std::make_shared<std::atomic<bool>>(false);
  std::thread([=] { *isClosed = !JackClient::get(); }).detach();
  EXPECT_TRUE(within(5, [&] { return isClosed->load(); }));
  unmapsSlowly = false;
}

// With each new client the library frees the dead ones of the whole process.
TEST_F(Jack, AHostMayConnectAnewBesideAPlugin) {
  auto midi = MidiSystem::open("QuarloPluginEngine");
  server->quit();
  ASSERT_TRUE(within(5, [&] { return !JackClient::current(); }));
  midi->takeSetupChanged();
  server.reset();
  server = std::make_unique<JackServer>();
  const OtherProgram host;
  // The plugin's side goes only after the host's client has opened. Closing it must leave that
  // client working, which the port's lookup then shows.
  midi = nullptr;
  EXPECT_TRUE(jack_port_by_name(host.jack, "other:audio"));
}

TEST_F(Jack, MidiFindsANewServerWithoutAnyAudio) {
  const auto midi = MidiSystem::open("Kaleidorum");
  server->kill();
  server.reset();
  ASSERT_TRUE(within(5, [] { return !JackClient::current(); }));
  midi->takeSetupChanged();
  server = std::make_unique<JackServer>();
  // Opened inside the loop, once our own client is back; its atomics cannot be copied or moved, so
  // it is built in place.
  std::optional<OtherProgram> other;
  EXPECT_TRUE(within(10, [&] {
    midi->lookForServer();
    if (!other && JackClient::current()) other.emplace();  // the library serves none beside a dead one
    return midi->sources().size() == 1;
  }));
}

TEST_F(Jack, TimedMidiArrivesWithTheAudioOfItsTime) {
  OtherProgram other;
  Sine sine;
  const auto midi = MidiSystem::open("Kaleidorum");
  const auto stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
  const auto destinations = midi->destinations();
  ASSERT_EQ(destinations.size(), 1u);
  EXPECT_EQ(destinations[0].name, "other synth");
  const auto out = midi->openOutput(destinations[0].address);
  EXPECT_FALSE(midi->takeSetupChanged());  // our own ports are no news

  // Notes at uneven places, posted by the render thread in the block that they sound in. An overloaded server may lose
  // some, so more follow until a hundred have arrived.
  std::vector<uint64_t> due;
  // The lambda stops at this number, so push_back never allocates on the render thread, and the
  // index stays within the 14 bits of a note's two data bytes.
  due.reserve(10000);
  sine.onRender = [&](const AudioBlock& block) {
    if (due.size() == 10000) return;
    const uint8_t note[] = {0x90, uint8_t(due.size() & 127), uint8_t(due.size() >> 7)};
    // The frame jumps about in the block: for note 10 and 256 frames, 370 % 256 = 114, and 114 ·
    // 1,000,000 / 48 = 2,375,000 ns after the block's time.
    due.push_back(block.time.hostNs + due.size() * 37 % block.frames * 1'000'000 / 48);
    out->post(due.back(), note);
  };
  stream->start();
  ASSERT_TRUE(within(20, [&] {
    midi->takeSetupChanged();  // as the dispatcher does: a link that came too early is tried again
    return other.messages >= 100;
  }));
  // The render thread must be done with due before it is read below.
  stream->stop();

  double theirs = 0, tightest = 1e18;  // the server's clock is not the host's
  // Reads the server's clock between two readings of the host's and keeps the try with the
  // shortest gap, since the gap bounds the error. theirs is then what to add to a server time, in
  // microseconds.
  for (int i = 0; i < 1000; ++i) {
    const uint64_t before = hostTime(), now = jack_get_time(), after = hostTime();
    if (after - before >= tightest) continue;
    tightest = double(after - before);
    theirs = double(before) / 1000 - double(now);
  }
  const unsigned frames = stream->facts().frames;
  jack_latency_range_t latency;
  jack_port_get_latency_range(jack_port_by_name(other.jack, "system:playback_1"), JackPlaybackLatency, &latency);
  double worst = 0;
  for (unsigned i = 0; i < 100; ++i) {
    // Audio sounds later than the cycle it is handed over in, at least by one block: 256 frames
    // are 5333 µs. Arrival plus this delay must meet the due time to within 1 ms.
    const double heard = other.arrived[i].microseconds + theirs + std::max(frames, latency.max) * 1e6 / 48000;
    worst = std::max(worst, std::abs(heard - double(due[other.arrived[i].number]) / 1000));
  }
  RecordProperty("worst_us", int(worst));
  EXPECT_LT(worst, 1000);
}

// A port that goes is empty at once, also for those who read it later in the same cycle.
TEST_F(Jack, TheLastMessageArrivesBeforeItsPortGoes) {
  OtherProgram other;
  ASSERT_EQ(jack_set_buffer_size(other.jack, 512), 0);
  // The other program now reads its port half way through a cycle of 512 frames, which leaves time
  // for a port to vanish between the sending and the reading.
  other.dawdles = true;
  const auto midi = MidiSystem::open("Kaleidorum");
  constexpr unsigned kClosings = 20;
  for (unsigned i = 0; i < kClosings; ++i) {
    auto out = midi->openOutput(midi->destinations().at(0).address);
    ASSERT_TRUE(within(5, [&] { return jack_port_connected(other.midiIn) > 0; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    // Time 0 is long past, so the message is due at once, and the port is closed right behind it.
    out->post(0, Bytes{0x80, 64, 0});
    out = nullptr;
    // Waits until the link is gone and no news is left, so that the next round starts from rest.
    ASSERT_TRUE(within(5, [&] { return !midi->takeSetupChanged() && !jack_port_connected(other.midiIn); }));
  }
  EXPECT_GE(other.messages, kClosings - 2);  // an overloaded server may lose some
}

TEST_F(Jack, ALateCycleIsAMishapOfEachMidiOutput) {
  Sine sine;
  std::atomic<bool> dawdles{false};
  sine.onRender = [&](const AudioBlock&) {
    // exchange makes one block late, not each. 30 ms are more than five cycles of 256 frames.
    if (dawdles.exchange(false)) std::this_thread::sleep_for(std::chrono::milliseconds(30));
  };
  const auto midi = MidiSystem::open("Kaleidorum");
  const auto out = midi->publishSource("notes");
  const auto stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
  stream->start();
  const unsigned before = out->mishaps();
  dawdles = true;
  EXPECT_TRUE(within(20, [&] { return out->mishaps() != before; }));
  stream->stop();
}

// Else two copies would answer each other's ports with new ones for ever.
TEST_F(Jack, LeavesTheLinksOfAnotherCopyAlone) {
  const auto midi = MidiSystem::open("Kaleidorum");
  EXPECT_FALSE(midi->takeSetupChanged());
  jack_client_t* copy = jack_client_open("Kaleidorum-02", JackNoStartServer, nullptr);
  jack_activate(copy);
  jack_port_register(copy, "midi in 1", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
  jack_port_register(copy, "midi out 1", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
  // Nothing is expected to happen, so there is no condition to wait for; the pause gives the news
  // time to come.
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_FALSE(midi->takeSetupChanged());
  EXPECT_TRUE(midi->sources().empty() && midi->destinations().empty());
  // From the same client, but under a name of its own: this port is listed, so the client's name
  // alone does not hide a port.
  jack_port_register(copy, "Clock", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
  EXPECT_TRUE(within(5, [&] { return midi->takeSetupChanged(); }));
  EXPECT_EQ(midi->sources().size(), 1u);
  jack_client_close(copy);
}

// As PipeWire names them. The same device in another socket, or seen by ALSA, is the same.
TEST_F(Jack, ABridgedDeviceIsTheSameInEachSocket) {
  jack_client_t* bridge = jack_client_open("Midi-Bridge", JackNoStartServer, nullptr);
  const auto midi = MidiSystem::open("Kaleidorum");
  // Equal pairs fall together, so one entry at the end means the same name and the same id for
  // both sockets.
  std::set<std::pair<std::string, int32_t>> seen;
  for (const std::string socket : {"14-0-2", "14-0-5"}) {
    jack_port_t* port = jack_port_register(bridge, ("Maker Keys at usb-" + socket + ":(capture_0) Keys MIDI 1").c_str(),
                                           JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
    jack_port_set_alias(port, ("alsa:usb-" + socket).c_str());
    jack_port_set_alias(port, "Keys:Keys MIDI 1");
    // Asked while the port of just this socket exists, since it is unregistered before the next
    // one comes.
    for (const MidiPortDesc& source : midi->sources()) seen.emplace(source.name, source.uniqueId);
    jack_port_unregister(bridge, port);
  }
  jack_client_close(bridge);
  ASSERT_EQ(seen.size(), 1u);
  EXPECT_EQ(seen.begin()->first, "Keys MIDI 1");
}

// Under PipeWire a headset's ports go and come while the server lives on.
TEST_F(Jack, ACardThatComesBackIsHeardAgain) {
  Sine sine;
  jack_client_t* headset = jack_client_open("headset", JackNoStartServer, nullptr);
  jack_activate(headset);
  const auto plugIn = [&] {
    return jack_port_register(headset, "playback", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput | JackPortIsPhysical, 0);
  };
  jack_port_t* port = plugIn();
  const auto stream = AudioStream::open({kJackDevice, false, true, 256}, sine);
  stream->start();
  // The first round sees the link made at the start, the second the link to the port that came
  // back. Nobody here connects the ports; the stream has to.
  for (int times = 0; times < 2; ++times) {
    EXPECT_TRUE(within(5, [&] { return !stream->lost() && jack_port_connected(port) > 0; }));
    jack_port_unregister(headset, port);
    EXPECT_FALSE(stream->lost());
    port = plugIn();
  }
  jack_client_close(headset);
}

TEST_F(Jack, SeesThatAProgramHasQuitHoweverOftenItLooks) {
  const auto midi = MidiSystem::open("Kaleidorum");
  auto other = std::make_unique<OtherProgram>();
  ASSERT_TRUE(within(5, [&] { return midi->takeSetupChanged() && midi->sources().size() == 1; }));
  jack_deactivate(other->jack);  // the first half of quitting
  // The looks, over some 100 ms, fall between deactivating and closing. They must not use up the
  // news, or the closing would go unnoticed afterwards.
  for (int look = 0; look < 20; ++look, std::this_thread::sleep_for(std::chrono::milliseconds(5)))
    midi->takeSetupChanged();
  other = nullptr;
  EXPECT_TRUE(within(5, [&] { return midi->takeSetupChanged() && midi->sources().empty(); }));
}

TEST_F(Jack, LinksAProgramThatStartedAgainBetweenTwoLooks) {
  const auto midi = MidiSystem::open("Kaleidorum");
  auto other = std::make_unique<OtherProgram>();
  ASSERT_TRUE(within(5, [&] { return midi->sources().size() == 1 && midi->destinations().size() == 1; }));
  const auto out = midi->openOutput(midi->destinations()[0].address);
  // Holds other by reference, so after the restart it asks about the new program's ports.
  const auto isLinked = [&] {
    midi->takeSetupChanged();
    return jack_port_connected(other->midiIn) && jack_port_connected(other->midiOut);
  };
  ASSERT_TRUE(within(5, isLinked));
  // Closed first to free the client's name; otherwise JACK would give the second one another. With
  // no look in between, the same port names are there before and after.
  other = nullptr;
  other = std::make_unique<OtherProgram>();
  EXPECT_TRUE(within(5, isLinked));
}

TEST_F(Jack, HearsOtherProgramsAndTheirComingAndGoing) {
  const auto midi = MidiSystem::open("Kaleidorum");
  EXPECT_FALSE(midi->takeSetupChanged());
  // Static, as the callback is a plain function pointer and can capture nothing. Both are cleared
  // for a repeated run in the same process.
  static std::atomic<unsigned> heard;
  static std::vector<Bytes> bytes;
  heard = 0;
  bytes.clear();
  const auto input = midi->openInput(
      [](void*, uint32_t tag, uint64_t hostNs, std::span<const uint8_t> message) {
        EXPECT_EQ(tag, 5u);
        // The difference is unsigned: a stamp later than now would wrap to a huge number and fail
        // as well.
        EXPECT_LT(hostTime() - hostNs, 2'000'000'000u);  // of the same clock
        bytes.emplace_back(message.begin(), message.end());
        // Counted after the bytes are stored, so a test that sees 3 may read all three messages.
        ++heard;
      },
      nullptr);
  {
    OtherProgram other;
    ASSERT_TRUE(within(5, [&] { return midi->takeSetupChanged(); }));
    ASSERT_TRUE(within(5, [&] { return midi->sources().size() == 1; }));
    EXPECT_EQ(midi->sources()[0].name, "other keys");
    input->connect(midi->sources()[0].address, 5);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    other.press = true;
    ASSERT_TRUE(within(5, [&] { return heard == 3; }));
    EXPECT_EQ(bytes, (std::vector<Bytes>{{0x90, 64, 100}, {0xf0, 1, 2, 3, 0xf7}, {0xf8}}));
    // Takes any news still waiting, so that the next one comes from the program's going.
    midi->takeSetupChanged();
  }
  EXPECT_TRUE(within(5, [&] { return midi->takeSetupChanged(); }));
  EXPECT_TRUE(midi->sources().empty());
}

}  // namespace
