// The two libraries, through their entry points.
#include <gmock/gmock.h>
#include <jack/midiport.h>

#include "hosts/au_host.h"
#include "hosts/edited_instance.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/sequencers/mono_note.h"
#include "support/jack_server.h"
#include "support/realtime_guard.h"
#include "support/test_data.h"

namespace quarlo_plugin {
namespace {

using testing::ElementsAre;
using testing::Le;

// One loaded library with the calls that the tests repeat. An assertion that fails inside start
// only leaves start, so the test that called it goes on.
struct Unit : AuHost {
  explicit Unit(const std::string& name) : AuHost(builtFile("plugins/" + name + ".so"), name) {}
  void start(unsigned content) { start(stateOfStackWith(content)); }
  // The state has to be restored before initialize. Until the stack plays, save hands back the
  // very bytes that were restored. A state that the plugin wrote itself could come out the same
  // once loaded, so two zeros are added: a saved state that differs from the padded one shows that
  // the stack has taken over.
  void start(std::vector<uint8_t> state) {
    state.resize(state.size() + 2);  // it is answered until the stack plays
    ASSERT_EQ(restore(state), au::kOk);
    ASSERT_EQ(call(au::kInitialize), au::kOk);
    ASSERT_TRUE(within(20, [&] { return render(8), save() != state; }));
    render(8);
  }
  std::string outputName() { return (*get<const char* const*>(au::kMidiOutputCallbackInfo))[0]; }
  float parameter(uint32_t id) {
    // A failed call leaves NAN here, which equals no number, so a comparison in a test fails
    // instead of passing by chance.
    float value = NAN;
    call(au::kGetParameter, id, au::kGlobal, 0u, &value);
    return value;
  }
  au::Status setParameter(uint32_t id, float value) { return call(au::kSetParameter, id, au::kGlobal, 0u, value, 0u); }
};

constexpr const char *kInstrument = "KaleidorumAU", *kEffect = "KaleidorumAUMX";
// One beat at 120 a minute and 48000 frames a second: 48000 * 60 / 120.
constexpr int kFramesOfBeat = 24000;
// The place of the sequencer's own id 36 in the list of ListsTheSequencersParameters, counted from
// 1. It moves the played note: 3 turns 60 into 63.
constexpr uint32_t kKeyParameter = 11;

// Each test runs once for either library, with a host made anew.
class Au : public testing::TestWithParam<const char*> {
 protected:
  Unit host{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Both, Au, testing::Values(kInstrument, kEffect));

TEST_P(Au, TakesAStateBeforeItIsInitialized) {
  const std::vector<uint8_t> state = stateOfStackWith(kSequence);
  EXPECT_EQ(host.render(64), au::kUninitialized);
  // An empty state is accepted, but leaves the flags at 0.
  EXPECT_EQ(host.restore({}), au::kOk);
  EXPECT_EQ(host.get<uint32_t>(kPluginFlags), 0u);
  EXPECT_EQ(host.restore(state, "Verse"), au::kOk);
  // Nothing has been loaded yet, so the bytes come back as they were given, without the name
  // Verse.
  EXPECT_EQ(host.save(), state);
  EXPECT_EQ(host.get<uint64_t>(kPluginEngine), 0u);

  ASSERT_EQ(host.call(au::kInitialize), au::kOk);
  EXPECT_EQ(host.get<uint32_t>(kPluginFlags), kPluginHasModel);
  // Loading goes on without the host rendering, and the end of it shows as a state that the stack
  // has written itself.
  ASSERT_TRUE(within(20, [&] { return host.save() != state; }));  // no block comes
  for (const uint32_t id : {kPluginUiDomain, kPluginEngine, kPluginGroupEid, kPluginGroupInEid, kPluginGroupOutEid})
    EXPECT_NE(host.get<uint64_t>(id).value_or(0), 0u) << id;
  EXPECT_EQ(host.get<entityId>(kPluginGroupEid)->domain, 20);
  const std::vector<uint8_t> saved = host.save();
  EXPECT_THAT(std::string(saved.begin(), saved.end()), AllOf(testing::StartsWith("2bpk"), testing::HasSubstr("Verse")));
  // The name given on restoring replaces the stack's own, which is Lead. Verse is one letter
  // longer, hence one byte more.
  EXPECT_EQ(saved.size(), state.size() + 1);

  EXPECT_EQ(host.call(au::kInitialize), au::kOk);
  std::ifstream log(quarlo_model::KaleiFileUtils::getAULogfileBaseDir() + ".last");  // the state's maker came later
  EXPECT_THAT(std::string(std::istreambuf_iterator<char>(log), {}), testing::HasSubstr("invalid state on initialize!"));
}

TEST_P(Au, FollowsTheTransport) {
  host.start(kSequence);
  host.play();
  host.run(kFramesOfBeat + 4096);
  // The run ended at frame 28096, which is beat 1.1707. Going back 0.2 leads to 0.9707, and beat 1
  // is then 704 frames away, so its note sounds a second time at 28800.
  host.beat -= 0.2;  // before that beat again
  host.run(1024);
  host.playing = false;
  host.run(256);
  EXPECT_THAT(framesOf(host.played, 0x90),
              ElementsAre(Le(16), testing::AnyOf(24000, 24008), testing::AnyOf(28800, 28808)));
  // The note ends with the first frame of the first block that stands, not somewhere later in that
  // block.
  EXPECT_EQ(framesOf(host.played, 0x80).back(), kFramesOfBeat + 4096 + 1024);

  au::HostCallbacks onlyBeats = host.callbacks();
  // Without this callback the plugin can tell a stop only from a beat that no longer moves on.
  onlyBeats.transportState = nullptr;
  host.set(au::kHostCallbacks, onlyBeats);
  host.play(8);
  host.run(512);
  host.playing = false;
  host.run(512);
  EXPECT_THAT(framesOf(host.played, 0x90), ElementsAre(Le(16)));
  // The block at 512 still has a later beat than the one at 256, so it seems to play. The block at
  // 768 repeats the beat of 512, and there the note ends.
  EXPECT_THAT(framesOf(host.played, 0x80), ElementsAre(768));  // the first block whose beat is that of the one before
}

TEST(AuInstrument, SoundsOnBothChannels) {
  Unit host(kInstrument);
  host.start(kTone);
  host.run(4096);
  host.render(512);
  // The buffers are as long as the longest block, so only the 512 frames just rendered are looked
  // at.
  for (const auto& channel : host.out) EXPECT_GT(std::ranges::max(std::span(channel).first(512)), 0.1f);
}

TEST_P(Au, PassesOnWhatTheHostPlays) {
  host.start(kThrough);
  host.play();
  uint32_t note = 0;
  const au::NoteParams params{2, 61, 100};
  // Group 2 becomes the channel in the status byte: 0x92 at frame 16, and 0x82 at frame 24 for the
  // note number that this call stores.
  host.call(au::kStartNote, 0u, 2u, &note, 16u, &params);
  host.call(au::kStopNote, 2u, note, 24u);
  host.midi(0x91, 60, 0, 32);
  // The release velocity of 99 is not kept; the note off comes out with 0.
  host.midi(0x80, 60, 99, 40);
  host.midi(0xe0, 1, 2, 48);
  // Neither these three controllers nor the key pressure after them may come out.
  for (const uint32_t controller : {120, 121, 123}) host.midi(0xb0, controller, 0);
  host.midi(0xa0, 60, 1);
  // Given for frame 200, the program change comes at frame 0, ahead of the notes, and with one
  // data byte.
  host.midi(0xc0, 7, 0, 200);
  host.render(256);
  EXPECT_THAT(host.played,
              ElementsAre(PlayedMidi{0, {0xc0, 7}}, PlayedMidi{16, {0x92, 61, 100}}, PlayedMidi{24, {0x82, 61, 0}},
                          PlayedMidi{32, {0x91, 60, 0}}, PlayedMidi{40, {0x80, 60, 0}}, PlayedMidi{48, {0xe0, 1, 2}}));

  std::vector<PlayedMidi> many;  // more than a packet holds, and than a list
  // A hundred messages share each frame from 0 to 72 in steps of 8, so their order within a frame
  // is tested too. Each pair of data bytes occurs once: message 999 is controller 7 with value
  // 103. The controllers stay at 7 or below, clear of those that are held back above.
  for (int i = 0; i < 1000; ++i) many.push_back({i / 100 * 8, {0xb0, uint8_t(i / 128), uint8_t(i % 128)}});
  host.play();
  for (const auto& [at, bytes] : many) host.midi(bytes[0], bytes[1], bytes[2], uint32_t(at));
  host.render(256);
  EXPECT_EQ(host.played, many);

  // Stands for an input of the host, and fills every channel with a constant that can be
  // recognised at the far end.
  const au::Render half = [](void*, uint32_t*, const au::TimeStamp*, uint32_t, uint32_t frames, au::BufferList* list) {
    for (uint32_t c = 0; c < list->count; ++c) std::fill_n(static_cast<float*>(list->buffers[c].data), frames, 0.5f);
    return au::Status{au::kOk};
  };
  Unit next(GetParam());  // in a chain
  next.start(kThrough);
  host.set(au::kRenderCallback, au::RenderCallback{half}, au::kInput);
  // The second unit pulls its input from the first, which pulls from the callback, so one render
  // call runs through both.
  next.set(au::kMakeConnection, au::Connection{host.unit}, au::kInput);
  for (int block = 0; block < 3; ++block) EXPECT_EQ(next.render(4000), au::kOk);  // longer than announced
  // The last frame of the long block shows that it was filled to its end.
  EXPECT_NEAR(next.out[1][3999], 0.5, 0.01);
}

TEST_P(Au, ListsTheSequencersParameters) {
  // There is no stack yet, so not even the first parameter exists.
  EXPECT_EQ(host.setParameter(1, 0), au::kInvalidParameter);
  host.start(kSequence);
  uint32_t size = 0;
  host.call(au::kGetPropertyInfo, uint32_t{au::kParameterList}, au::kGlobal, 0u, &size, static_cast<bool*>(nullptr));
  EXPECT_EQ(size, 19 * sizeof(uint32_t));
  const auto ids = *host.get<std::array<uint32_t, 19>>(au::kParameterList);
  const quarlo_model::ModuleMeta* type = quarlo_model::lookupModuleMetaByRef("Qz05_MonoNote");
  uint32_t id = 0;
  // The order of this list makes the numbers that the host sees: 130 is parameter 1, and 56 is
  // parameter 19. Moving an entry would give a host another parameter under a number it already
  // knows.
  for (const unsigned own : {130, 14, 15, 20, 19, 166, 167, 550, 17, 33, 36, 37, 424, 5002, 5003, 29, 31, 200, 56}) {
    EXPECT_EQ(ids[id], id + 1);
    // From here on id counts from 1, as the host does; the check before it still needed the index
    // from 0.
    const au::ParameterInfo info = host.get<au::ParameterInfo>(au::kParameterInfo, ++id).value();
    EXPECT_EQ(info.name, type->getParamMetaForParamId(own)->displayName->str());
    EXPECT_EQ(host.parameter(id), info.initial) << info.name;
    // The caller owns this string and has to release it.
    std::free(info.wholeName);
  }
  // The numbers just outside the list at both ends.
  for (const uint32_t none : {0, 20}) EXPECT_FALSE(host.get<au::ParameterInfo>(au::kParameterInfo, none));

  EXPECT_EQ(host.setParameter(kKeyParameter, 3), au::kOk);
  EXPECT_EQ(host.parameter(kKeyParameter), 3);
  Unit reopened(GetParam());
  // The change has to be in the state although no block has taken it to the engine yet.
  reopened.start(host.save());  // with no block between
  reopened.play();
  reopened.run(256);
  EXPECT_THAT(reopened.played.at(0).bytes, ElementsAre(0x90, 63, 64));

  // Far beyond the range; once blocks have run, the value read back may be 12 at most.
  host.setParameter(kKeyParameter, 1e9);
  host.run(4096);
  EXPECT_LE(host.parameter(kKeyParameter), 12);
}

TEST_P(Au, ChangesItsFormatOnlyWhileItDoesNotRun) {
  EXPECT_EQ(host.set(au::kSampleRate, 0.0, au::kOutput), au::kFormatNotSupported);
  EXPECT_EQ(host.set(au::kMaxFrames, 0u), au::kInvalidPropertyValue);
  // A single channel is refused at the latest by initialize, and the two-channel format has to be
  // set before a start can succeed.
  host.set(au::kStreamFormat, au::StreamFormat{.channels = 1}, au::kOutput);
  EXPECT_EQ(host.call(au::kInitialize), au::kFormatNotSupported);
  host.set(au::kStreamFormat, au::StreamFormat{.sampleRate = 22050}, au::kOutput);
  host.start(kSequence | kTone);
  EXPECT_EQ(host.set(au::kSampleRate, AuHost::kRate, au::kOutput), au::kPropertyNotWritable);
  EXPECT_EQ(host.get<double>(au::kTailTime), 3000);

  host.play();
  host.run(256);
  host.call(au::kUninitialize);
  // Rate and block length can be changed now, between uninitialize and initialize; above, the
  // running unit refused the rate.
  host.set(au::kSampleRate, AuHost::kRate, au::kOutput);
  host.set(au::kMaxFrames, 2048u);
  host.call(au::kInitialize);
  host.playing = false;
  // A note was sounding when the unit was uninitialized. Its end has to be out by this first
  // block, though the host stands.
  host.render(2048);
  EXPECT_EQ(notesLeftOn(host.played), 0);
  host.play();
  host.run(kFramesOfBeat + 256);
  EXPECT_THAT(framesOf(host.played, 0x90), ElementsAre(Le(16), testing::AnyOf(24000, 24008)));
  // Closing in the middle of a note has to end it as well.
  host.close();
  EXPECT_EQ(notesLeftOn(host.played), 0);
}

TEST_P(Au, TheEntryLeadsToTheSameFunctions) {
  au::Interface* unit = nullptr;
  // Packs each argument, pointers included, into 64 bits and gives their size in bytes. The unit
  // is captured by reference, so the calls after open pass on what open stored there.
  const auto enter = [&](int16_t selector, auto... arguments) {
    const au::EntryCall call{0, sizeof...(arguments) * 8, selector, {uint64_t(arguments)...}};
    return host.entry(&call, unit);
  };
  ASSERT_EQ(enter(au::kOpen, 0, &unit), au::kOk);
  // This compares pointers, not letters. It holds because the suite was given these very
  // constants.
  EXPECT_EQ(enter(au::kVersion), GetParam() == kInstrument ? 0x00050004 : 0x00055000);
  EXPECT_EQ(enter(au::kCanDo, au::kRender), 1);
  EXPECT_EQ(enter(99), au::kUnimplemented);
  // Render takes five arguments, as below; a call with one is turned away by its size.
  EXPECT_EQ(enter(au::kRender, 0), au::kBadArgument);
  EXPECT_EQ(enter(au::kInitialize), au::kOk);
  float value = 0;
  EXPECT_EQ(enter(au::kGetParameter, 1, au::kGlobal, 0, &value), au::kInvalidParameter);
  uint32_t flags = 0;
  const au::TimeStamp time{};
  // With no memory from the host, the unit has to put in buffers of its own, and they are silent
  // without a stack.
  au::BufferList list{2};  // without buffers
  ASSERT_EQ(enter(au::kRender, &flags, &time, 0, 64, &list), au::kOk);
  EXPECT_EQ(static_cast<float*>(list.buffers[1].data)[63], 0);
  EXPECT_EQ(enter(au::kClose), au::kOk);
}

TEST_P(Au, OnlyTheInstrumentPlaysAhead) {
  platform::Settings().set({{"SchedulingAutoAdjust", true}, {"SchedulingFineAdjust", 88}});
  host.start(kSequence);
  host.play(0.5);
  host.run(kFramesOfBeat);
  // From beat 0.5 the next beat is 12000 frames away. The instrument plays it 600 frames early,
  // the effect on time.
  EXPECT_NEAR(double(framesOf(host.played, 0x90).at(0)), GetParam() == kInstrument ? 12000 - 600 : 12000, 16);
}

TEST_P(Au, NeitherWaitsNorAllocatesWhileItPlays) {
  host.start(kSequence | kTone | kThrough);
  // The host's own callback collects messages in a vector, which would allocate within the guarded
  // scope.
  host.set(au::kMidiOutputCallback, au::MidiCallback{});
  host.play();
  RealtimeFaults faults;
  for (int block = 0; block < 400; ++block) {
    const RealtimeScope realtime(faults);
    host.midi(block % 2 ? 0x80 : 0x90, 60, 100);
    // Turns 0 into 1 and anything else into 0, so every block brings a change.
    host.setParameter(kKeyParameter, host.parameter(kKeyParameter) == 0);
    host.render(256);
  }
  EXPECT_EQ(faults.total(), 0);
}

TEST(AuThreads, SavingWhileItPlaysDropsNoBlockSlow) {
  Unit host(kInstrument), reopened(kInstrument);
  host.start(kSequence | kTone);
  host.play();
  host.run(4096);
  const size_t size = host.save().size();
  std::atomic<int> silent{0}, blocks{0};
  std::jthread player([&](std::stop_token end) {
    using Clock = std::chrono::steady_clock;
    for (auto last = Clock::now(); !end.stop_requested(); ++blocks) {
      host.render(256);
      const auto now = Clock::now();
      // The exchange stores the new time in any case, so one late block does not make the next one
      // late.
      const bool wasLate =
          now - std::exchange(last, now) > std::chrono::milliseconds(150);  // on a machine that is busy
      silent += !wasLate && std::ranges::count(host.out[0], 0.f) == AuHost::kLongestBlock;
      // A block of 256 frames lasts about 5300 microseconds at 48000, so the player runs much
      // faster than a real host but still leaves gaps for the saving thread.
      std::this_thread::sleep_for(std::chrono::microseconds(300));
    }
  });
  std::jthread knobs([&](std::stop_token end) {
    for (int turn = 0; !end.stop_requested(); ++turn, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
      host.setParameter(kKeyParameter + uint32_t(turn % 2), float(turn % 7));
  });
  // Should this fail, the two threads are stopped and joined first, as they were declared after
  // the host and the counters that they use.
  ASSERT_TRUE(within(20, [&] { return blocks > 1; }));
  for (int i = 0; i < 1000; ++i) ASSERT_GE(host.save().size(), size);  // it keeps what it has played
  reopened.start(host.save());
  EXPECT_EQ(silent, 0);
}

TEST(AuWithJack, EachInstrumentHasAPortOfItsOwn) {
  if (const char* why = JackServer::whyUnusable()) GTEST_SKIP() << why;
  EditedInstance().storeSetup("listener keys");
  const JackServer server;
  const std::vector<uint8_t> state = stateOfStackWith(kSequence);
  Unit first(kInstrument), second(kInstrument), effect(kEffect);
  // Before it is initialized, an instrument bears the general name; a numbered port comes with the
  // start. The effect keeps the general name throughout.
  EXPECT_EQ(first.outputName(), "Kaleidorum AU");
  for (Unit* unit : {&first, &second, &effect}) unit->start(state);
  EXPECT_EQ(first.outputName(), "KaleidorumAU Out 1");
  EXPECT_EQ(second.outputName(), "KaleidorumAU Out 2");
  EXPECT_EQ(effect.outputName(), "Kaleidorum AU");

  // The client has to stay the first member, since the port is registered with it. JACK calls back
  // on a thread of its own, hence the atomic counters.
  struct Listener {
    jack_client_t* client = jack_client_open("listener", JackNoStartServer, nullptr);
    jack_port_t* port = jack_port_register(client, "in", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
    std::atomic<int> ons{0}, offs{0};
    ~Listener() { jack_client_close(client); }
  } listener;
  jack_set_process_callback(
      listener.client,
      [](jack_nframes_t frames, void* self) {
        auto& l = *static_cast<Listener*>(self);
        jack_midi_event_t event;
        // Anything but a note on of the first channel counts as an off.
        for (uint32_t i = 0; jack_midi_event_get(&event, jack_port_get_buffer(l.port, frames), i) == 0; ++i)
          ++(event.buffer[0] == 0x90 ? l.ons : l.offs);
        return 0;
      },
      &listener);
  jack_port_t* keys = jack_port_register(listener.client, "keys", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
  jack_port_t* track = jack_port_register(listener.client, "track", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
  // JACK connects only ports of an active client.
  jack_activate(listener.client);
  const auto portsLike = [&](const char* pattern) {
    const char** names = jack_get_ports(listener.client, pattern, nullptr, 0);
    int count = 0;
    while (names && names[count]) ++count;
    jack_free(names);
    return count;
  };
  const char** ports = jack_get_ports(listener.client, "KaleidorumAU Out", nullptr, JackPortIsOutput);
  ASSERT_TRUE(ports && ports[1]);
  EXPECT_FALSE(ports[2]);
  EXPECT_THAT(ports[1], testing::EndsWith("Out 2"));
  // Only the second instrument is heard, so of the two notes played below one arrives.
  jack_connect(listener.client, ports[1], jack_port_name(listener.port));
  jack_free(ports);
  ASSERT_TRUE(within(10, [&] { return jack_port_connected(listener.port); }));

  for (Unit* unit : {&first, &second}) {
    unit->play();
    unit->render(256);
  }
  EXPECT_TRUE(within(10, [&] { return listener.ons == 1; }));
  second.close();
  EXPECT_TRUE(within(10, [&] { return listener.offs >= 1; }));  // after an xrun it comes again
  // The number of the closed instrument is free again, and the next one takes it instead of 3.
  Unit third(kInstrument);
  third.call(au::kInitialize);
  EXPECT_EQ(third.outputName(), "KaleidorumAU Out 2");
  EXPECT_TRUE(within(10, [&] { return portsLike("KaleidorumAU Out") == 2; }));  // the one before has gone

  // Each library links to the controller of a set-up, and to no other port of its host.
  EXPECT_TRUE(within(10, [&] { return jack_port_connected(keys) == 2; }));
  EXPECT_EQ(jack_port_connected(track), 0);
  EXPECT_EQ(portsLike("QuarloPluginEngine.*:midi"), 2);
}

}  // namespace
}  // namespace quarlo_plugin
