// The library itself, through its entry point.
#include <gmock/gmock.h>

#include <clocale>
#include <random>

#include "hosts/edited_instance.h"
#include "hosts/vst_host.h"
#include "support/realtime_guard.h"
#include "support/test_data.h"

namespace quarlo_plugin {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Host : VstHost {
  explicit Host(int blockSize = 256) : VstHost(builtFile("plugins/KaleidorumVST.so"), blockSize) {}
  // Largest magnitude in the first frames of all output channels. std::max(most, NaN) would return
  // most and hide the NaN, so a sample that is not finite sets the result to kUnwritten instead.
  float peak(int frames) const {
    float most = 0;
    for (const auto& channel : out)
      for (const float sample : std::span(channel.data(), size_t(frames)))
        most = std::isfinite(sample) ? std::max(most, std::abs(sample)) : kUnwritten;
    return most;
  }
};

// Builds each state once and keeps it. Inserting into a std::map moves no other element, so
// callers may hold the reference across later calls. Nothing locks the map: threads must be given
// a state fetched before they start.
const std::vector<uint8_t>& stateWith(unsigned content) {
  static std::map<unsigned, std::vector<uint8_t>> states;
  if (!states.contains(content)) states[content] = stateOfStackWith(content);
  return states[content];
}

// In frames, at 120 beats a minute and 48000 frames a second: 48000 * 60 / 120 = 24000. A note
// lasts an eighth of a beat.
constexpr int kBeat = 24000, kNoteLength = 3000;

// Frames count from the latest play. The sizes are asserted first because the loop indexes both
// lists by wanted.
void expectNotesAt(const std::vector<PlayedMidi>& played, const std::vector<int64_t>& wanted) {
  const std::vector<int64_t> ons = framesOf(played, 0x90), offs = framesOf(played, 0x80);
  ASSERT_EQ(ons.size(), wanted.size()) << testing::PrintToString(played);
  ASSERT_EQ(offs.size(), wanted.size()) << testing::PrintToString(played);
  for (size_t i = 0; i < wanted.size(); ++i) {
    // Never early and at most 16 frames late: a difference of 0 to 16 is within 8 of 8.
    EXPECT_NEAR(double(ons[i] - wanted[i]), 8, 8);
    // The end may be up to 32 frames late, as the delays of both ends add up.
    EXPECT_NEAR(double(offs[i] - wanted[i] - kNoteLength), 16, 16);
  }
}

void expectTheSequence(Host& host) {
  host.play();
  // Stops 100 frames before the fifth beat, long after the fourth note has ended at 75000.
  host.run(4 * kBeat - 100);
  expectNotesAt(host.played, {0, kBeat, 2 * kBeat, 3 * kBeat});
}

TEST(Vst, SaysWhatItIs) {
  Host host;
  EXPECT_EQ(host.plug->id, 0x51724b33);
  EXPECT_EQ(host.plug->flags, 1 + 16 + 32 + 256);
  EXPECT_EQ(host.text(vst::kGetEffectName), "Kaleidorum4");
  EXPECT_EQ(host.text(vst::kGetProgramName), "Untitled");
  EXPECT_EQ(host.call(vst::kCanDo, const_cast<char*>("sendVstMidiEvent")), 1);
  EXPECT_EQ(host.call(vst::kCanDo, const_cast<char*>("bypass")), -1);
  // rest is filled beforehand to show that the plug-in writes the label and leaves the remainder
  // of the host's struct alone.
  vst::Pin pin{.rest = "the host's"};
  EXPECT_TRUE(host.call(vst::kGetOutputPin, &pin, 0, 1));
  EXPECT_STREQ(pin.label, "Vstx 2");
  EXPECT_STREQ(pin.rest, "the host's");
  EXPECT_FALSE(host.call(vst::kGetOutputPin, &pin, 0, 2));
  EXPECT_THAT(host.getChunk(), IsEmpty());
  // No results are compared here; the calls only have to return although they get a null pointer.
  for (int32_t op = 2; op < 100; ++op)
    if (op != vst::kOpenEditor) host.call(op);  // without their pointers

  vst::Arrangement two{.channels = 2}, six{.channels = 6}, tooMany{.channels = 13}, *in = nullptr, *out = nullptr;
  EXPECT_TRUE(host.call(vst::kSetArrangement, &two, intptr_t(&two)));
  EXPECT_FALSE(host.call(vst::kSetArrangement, &tooMany, intptr_t(&tooMany)));
  EXPECT_FALSE(host.call(vst::kSetArrangement, &two, intptr_t(&six)));
  // Asserted, since the plug-in fills in both pointers and the next line follows them. Both report
  // six channels, even after two were accepted.
  ASSERT_TRUE(host.call(vst::kGetArrangement, &out, intptr_t(&in)));
  EXPECT_EQ(std::pair(in->channels, out->channels), std::pair(6, 6));
}

// Time ----------------------------------------------------------------------------------------------------------------

TEST(Vst, PlaysInTimeWithBlocksOfAnyLength) {
  std::mt19937 random(1);
  // 0 stands for a random length from 0 to 1499 in each block, repeatable through the fixed seed.
  // 4096 and many of the random lengths exceed the 512 that the host is made with.
  for (const int frames : {512, 441, 100, 7, 1, 4096, 0}) {
    SCOPED_TRACE(frames);
    Host host(512);
    host.load(stateWith(kSequence));
    host.play();
    // Blocks of one frame get two beats only, which takes 36000 calls instead of 84000.
    const int beats = frames == 1 ? 2 : 4;
    while (host.frame < (beats - 0.5) * kBeat) host.render(frames ? frames : int(random() % 1500));
    std::vector<int64_t> wanted{0, kBeat, 2 * kBeat, 3 * kBeat};
    wanted.resize(size_t(beats));
    expectNotesAt(host.played, wanted);
    EXPECT_THAT(host.played.at(0).bytes, ElementsAre(0x90, 0x3c, 0x40));
  }
}

TEST(Vst, FollowsTheTransport) {
  Host host;
  host.load(stateWith(kSequence));
  // From 7.5 the next beat is half a beat away, at frame 12000; the one after it, at 36000, lies
  // beyond the run.
  host.play(7.5);
  host.run(kBeat);
  expectNotesAt(host.played, {kBeat / 2});

  for (int again = 0; again < 2; ++again) {  // the second time from only a little further on
    host.play();
    host.run(1024);
    host.stop();
    host.run(512);
    EXPECT_THAT(framesOf(host.played, 0x90), ElementsAre(testing::Le(16)));
    // The note would last 3000 frames, so an end at 1024 comes from the stop, at the first frame
    // of the stopped block.
    EXPECT_THAT(framesOf(host.played, 0x80), ElementsAre(1024));
  }

  for (const int frames : {kBeat / 2, 1020, 1023, 1024, 1025}) {  // a count-in; some end with a block
    SCOPED_TRACE(frames);
    // A position before zero: 1024 frames early is -1024 / 24000 quarters. Nothing may sound until
    // zero is reached, at frame 1024, which is just where the fourth block of 256 ends; 1023 and
    // 1025 fall to either side.
    host.play(-double(frames) / kBeat);
    host.run(frames + kBeat / 2);
    expectNotesAt(host.played, {frames});
  }

  host.play(0);  // a loop of one beat, whose end cuts a block
  // 24000 is 93 blocks of 256 and one of 192. The position then jumps back to 0 while the frames
  // run on, so each round adds a note one kBeat later.
  for (int round = 0; round < 3; ++round, host.time.quarters = 0) host.run(kBeat);
  expectNotesAt(host.played, {0, kBeat, 2 * kBeat});
}

TEST(Vst, TakesAnotherFormatBeforeOrAfterItsState) {
  for (const bool hasArrived : {false, true}) {
    Host host(512);
    // load sees to it that the state has arrived, while setChunk alone lets the new format
    // overtake it.
    hasArrived ? host.load(stateWith(kSequence | kTone)) : host.setChunk(stateWith(kSequence | kTone));
    // The assignment inside the call keeps the host's own block size equal to the one it
    // announces.
    host.setFormat(96000, host.blockSize = 2048);
    host.setFormat(0, -1);  // refused
    // The tone shows that the state is in use, so that both cases start playing from the same
    // point.
    ASSERT_TRUE(within(20, [&] { return host.render(2048), host.peak(2048) > 0.1f; }));
    host.play();
    host.run(96000 - 100);
    // At 96000 frames a second a beat takes 48000, so two notes fit, which makes four messages
    // with their ends.
    EXPECT_THAT(framesOf(host.played, 0x90), ElementsAre(testing::Le(16), testing::AnyOf(48000, 48008)));
    EXPECT_EQ(host.played.size(), 4u);
  }
}

TEST(Vst, SurvivesAHostThatTalksNonsense) {
  const std::function<void(Host&)> kCases[] = {
      [](Host& h) { h.time.tempo = 0; },        [](Host& h) { h.time.tempo = NAN; },
      [](Host& h) { h.time.tempo = -120; },     [](Host& h) { h.time.upper = h.time.lower = 0; },
      [](Host& h) { h.time.quarters = 1e300; }, [](Host& h) { h.time.quarters = -INFINITY; },
      [](Host& h) { h.time.quarters = 9e6; },   [](Host& h) { h.time.flags = vst::Time::kPlaying; },
      [](Host& h) { h.hasTime = false; },       [](Host& h) { h.in[0][5] = NAN; }};
  Host host;
  host.load(stateWith(kSequence | kTone | kThrough));
  const vst::Time sane = host.time;
  for (const auto& spoil : kCases) {
    host.play();
    host.run(512);
    spoil(host);
    // An empty block meets the spoilt values first, then blocks with frames do.
    host.render(0);
    host.run(2048);
    // With kThrough the input reaches the output, so a NaN let in would show here. The message
    // gives the index of the case.
    EXPECT_LT(host.peak(256), 2) << &spoil - kCases;
    host.time = sane;
    host.hasTime = true;
    host.run(512);
  }
  // After all the cases the same instance still has to keep exact time.
  expectTheSequence(host);
}

// MIDI and audio through ----------------------------------------------------------------------------------------------

TEST(Vst, PassesOnWhatTheHostPlays) {
  Host host;
  host.send(std::vector<PlayedMidi>(1000, {0, {0x90, 1, 1}}));  // to no stack
  host.render(256);
  host.load(stateWith(kThrough));
  host.play();
  host.send({{100, {0x90, 0x40, 0x64}}, {100, {0xf8, 0, 0}}, {9999, {0x80, 0x40, 0x10}}});
  host.render(256);
  // Frames are rounded down to a multiple of 8, so 100 becomes 96. 9999 lies outside the block of
  // 256 and is moved to its last step, 248. The clock byte 0xf8 is dropped.
  EXPECT_THAT(host.played, ElementsAre(PlayedMidi{96, {0x90, 0x40, 0x64}}, PlayedMidi{248, {0x80, 0x40, 0x10}}));

  for (const int spread : {0, 8}) {  // all at once; over a block that is played in parts
    std::vector<PlayedMidi> many;
    // The number is split over both data bytes, so each message differs and a lost or swapped one
    // shows. With a spread of 8 the last is at 4792, inside the 4800, and no frame needs rounding.
    for (int i = 0; i < 600; ++i) many.push_back({i * spread, {0xb0, uint8_t(i / 128), uint8_t(i % 128)}});
    host.play();
    host.send(many);
    host.render(4800);
    EXPECT_EQ(host.played, many);
  }

  host.play(8);
  host.render(1);
  host.send({{0, {0xc0, 5, 0}}});
  // Covers frames 1 to 3, so the message waits for the next multiple of 8 and comes out at frame
  // 8.
  host.run(3);  // no control frame begins here
  host.run(256);
  EXPECT_THAT(host.played, ElementsAre(PlayedMidi{8, {0xc0, 5, 0}}));

  for (int i = 0; i < 1000; ++i) host.in[1][size_t(i)] = float(i) / 1000;
  host.render(1000);
  // Only the second input carries the ramp; silence in the first output shows that the channels
  // stay apart.
  EXPECT_EQ(host.out[0][999], 0);
  EXPECT_NEAR(host.out[1][999], 0.999, 0.01);
}

TEST(Vst, ShowsThatItIsAliveOnceASecond) {
  Host host;
  host.run(400 * 256);
  // Each message stands at the start of the block that holds the full second: 48000 lies in block
  // 187, which starts at 47872, and 96000 is exactly the start of block 375.
  EXPECT_THAT(host.played, ElementsAre(PlayedMidi{187 * 256, {0xfe, 0, 0}}, PlayedMidi{375 * 256, {0xfe, 0, 0}}));
  EXPECT_EQ(host.peak(256), 0);
}

TEST(Vst, LeavesNoNoteOn) {
  // Four ways in which a sounding stack can lose its chance to end its notes: a stop and a new
  // state, a new state alone, a new format, and closing.
  const std::function<void(Host&)> kEnds[] = {[](Host& h) { h.stop(), h.load(stateWith(kTone)); },
                                              [](Host& h) { h.setChunk(stateWith(kTone)), h.load(stateWith(kTone)); },
                                              [](Host& h) { h.setFormat(VstHost::kRate, 256), h.stop(), h.render(8); },
                                              [](Host& h) { h.close(); }};
  for (const auto& end : kEnds) {
    Host host;
    host.load(stateWith(kSequence | kThrough));
    host.play();
    host.send({{0, {0x93, 0x40, 0x64}}});
    host.render(256);
    // One note from the sequence and one passed through on another channel, whose note-off the
    // host never sends.
    ASSERT_GE(notesLeftOn(host.played), 2);
    // At this tempo a beat takes 2880000 frames and a note 360000, so an end seen here can only
    // come from what end does.
    host.time.tempo = 1;  // they would not end by themselves
    end(host);
    EXPECT_EQ(notesLeftOn(host.played), 0) << testing::PrintToString(host.played);
  }
}

// State ---------------------------------------------------------------------------------------------------------------

TEST(Vst, KeepsItsState) {
  Host first, second;
  first.setChunk(stateWith(kSequence));
  // The chunk is asked for straight after it was set, so it must be complete without a render in
  // between.
  second.setChunk(first.getChunk());  // with no block between
  first.load(second.getChunk());
  EXPECT_EQ(first.text(vst::kGetProgramName), "Lead");
  first.call(vst::kSetProgramName, const_cast<char*>("A name that is too long for a host"));
  // 23 characters are left, which with the closing zero fill 24 bytes.
  EXPECT_EQ(first.text(vst::kGetProgramName), "A name that is too long");

  const std::vector<uint8_t> chunk = first.getChunk();
  // These checks pin the layout byte by byte: the start, bytes 28 to 43, and 4096 zeros at the
  // end. A change here changes what hosts have saved.
  EXPECT_THAT(std::span(chunk).first(8), ElementsAre(0x32, 0x62, 0x70, 0x6b, 0x6d, 0x6c, 0x69, 0x66));
  EXPECT_THAT(std::span(chunk).subspan(28, 16),
              ElementsAre(0x2c, 1, 0, 0, 0x40, 0x9c, 0, 0, 0, 0, 0, 0, 0, 0, 0x4f, 0x43));
  EXPECT_THAT(std::span(chunk).last(4096), testing::Each(0));
  second.load(chunk);
  EXPECT_EQ(second.text(vst::kGetProgramName), "A name that is too long");
  expectTheSequence(second);
}

TEST(Vst, ANewStatePlaysInTheNextBlock) {
  Host host(1024);
  for (const double rate : {48000., 44100.}) {  // as a host does that renders a project to a file
    host.setFormat(rate, 1024);
    host.setChunk(stateWith(kTone));
    // Nothing is retried: the very first block after setChunk must already hold the tone, also
    // when it replaces a stack that plays.
    host.render(1024);
    EXPECT_GT(host.peak(1024), 0.01f);
  }
}

TEST(Vst, AStackThatArrivesJoinsAHostThatPlays) {
  Host host;
  host.play(2.25);
  // Time nearly stands still while the stack loads: beat 3 is 0.75 * 2880000 = 2160000 frames
  // away, so it should not pass unheard.
  host.time.tempo = 1;
  host.load(stateWith(kSequence));
  host.time.tempo = 120;
  const double beat = host.time.quarters;
  host.play(beat);
  host.run(kBeat);
  // Had the position stayed at 2.25, the note would come at 0.75 * 24000 = 18000. Beat 4 lies
  // beyond the run.
  expectNotesAt(host.played, {int64_t((3 - beat) * kBeat)});
}

TEST(Vst, AnUnreadableStateCostsNothing) {
  const std::vector<uint8_t>& good = stateWith(kTone);
  std::vector<std::vector<uint8_t>> bad{{}, {'1', 'b', 'p', 'k'}};
  // Pieces cut off at every hundred bytes, always shorter than the whole.
  for (size_t size = 100; size < good.size(); size += 100) bad.emplace_back(good.begin(), good.begin() + long(size));
  std::mt19937 random(2);
  // Random bytes replace everything, or all but the first 4 or 44, so that some damage lies behind
  // a start that is still intact.
  for (const size_t kept : {0, 4, 44}) {
    bad.emplace_back(good);
    std::generate(bad.back().begin() + long(kept), bad.back().end(), [&] { return uint8_t(random()); });
  }

  Host host;
  host.setChunk(bad[1]);
  EXPECT_EQ(host.getChunk(), bad[1]);  // it has nothing better
  host.load(stateWith(kSequence));
  // The damaged states derive from a tone and the good one is a sequence, so accepting any piece
  // of them would cost the notes expected below.
  for (const auto& bytes : bad) host.setChunk(bytes);
  Host other;
  // The chunk handed out after the failures must be the last good state, not the bytes that were
  // refused.
  other.load(host.getChunk());
  expectTheSequence(host);
  expectTheSequence(other);
}

// Many ----------------------------------------------------------------------------------------------------------------

TEST(Vst, FortyOnFourThreadsPlayAsOneSlow) {
  std::vector<std::unique_ptr<Host>> hosts(40);
  // Fetched before the threads start, as stateWith takes no lock.
  const std::vector<uint8_t>& state = stateWith(kSequence);
  std::vector<std::jthread> threads;
  for (size_t first = 0; first < 4; ++first) {
    threads.emplace_back([&, first] {
      // Each thread keeps to every fourth host, such as 1, 5, 9, so no two threads touch the same
      // element.
      for (size_t i = first; i < hosts.size(); i += 4) hosts[i] = std::make_unique<Host>();
      for (size_t i = first; i < hosts.size(); i += 4) hosts[i]->load(state);
      for (size_t i = first; i < hosts.size(); i += 4) hosts[i]->play();
      // 350 blocks are 89600 frames: past the fourth note and short of the fifth beat at 96000.
      for (int block = 0; block < 350; ++block)
        for (size_t i = first; i < hosts.size(); i += 4) hosts[i]->render(256);
    });
  }
  // Destroying a jthread joins it, so the hosts are read only after all rendering is done.
  threads.clear();
  expectNotesAt(hosts[0]->played, {0, kBeat, 2 * kBeat, 3 * kBeat});
  for (const auto& host : hosts) EXPECT_EQ(host->played, hosts[0]->played);
  // With forty alive another gets no plug; once one is gone there is room again.
  EXPECT_FALSE(Host().plug);
  hosts.pop_back();
  EXPECT_TRUE(Host().plug);
}

// Finds a line such as "Threads:", skips the name and its colon, and lets stol pass over the
// blanks and stop at a unit. Gives 0 when no line matches.
long ofThisProcess(const std::string& fact) {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);)
    if (line.starts_with(fact)) return std::stol(line.substr(fact.size() + 1));
  return 0;
}

#ifdef SANITIZED
constexpr int kRounds = 6;
#else
// Must stay above 20, since the memory check takes its starting value in round 20.
constexpr int kRounds = 100;
#endif

TEST(Vst, LeavesItsHostAsItWasSlow) {
  const std::vector<uint8_t>& state = stateWith(kSequence | kTone);
  // Copied into a string, because later setlocale calls may overwrite the buffer behind the
  // pointer.
  const std::string locale = std::setlocale(LC_ALL, nullptr);
  testing::internal::CaptureStdout();
  const long threads = ofThisProcess("Threads");
  for (const bool alone : {true, false}) {  // the dispatcher ends each time, or lives on
    const auto other = alone ? nullptr : std::make_unique<Host>();
    [[maybe_unused]] long kilobytes = 0;
    for (int round = 0; round < kRounds; ++round) {
      // The first rounds may fill caches that stay, so growth is measured over the last 80 only.
      if (round == 20) kilobytes = ofThisProcess("VmRSS");
      Host host;
      // Every other host is destroyed right after setChunk, without waiting for the state as load
      // does.
      round % 2 ? host.load(state) : host.setChunk(state);
    }
#ifndef SANITIZED
    EXPECT_LT(ofThisProcess("VmRSS") - kilobytes, 16000);  // one instance takes about as much
#endif
  }
  // Threads may take a moment to end after the last host has gone, hence the wait.
  EXPECT_TRUE(within(5, [&] { return ofThisProcess("Threads") == threads; }));
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  EXPECT_EQ(std::setlocale(LC_ALL, nullptr), locale);
}

TEST(Vst, NeitherWaitsNorAllocatesWhileItPlays) {
  Host host;
  host.load(stateWith(kSequence | kTone | kThrough));
  RealtimeFaults faults;
  // Set after load, so that what loading allocates is not counted; from here on the calls that the
  // host passes to watch run inside the scope.
  host.watch = [&](const std::function<void()>& call) {
    const RealtimeScope realtime(faults);
    call();
  };
  for (int round = 0; round < 3; ++round) {
    // Starts at 0, 7 and 14, so jumps and stops are watched as well as steady playing.
    host.play(round * 7);
    for (int block = 0; block < 200; ++block) {
      host.send({{3, {0x90, 60, 100}}, {50, {0xb0, 1, 100}}, {99, {0x80, 60, 0}}});
      host.render(256);
    }
    host.stop();
    host.run(512);
  }
  EXPECT_EQ(faults.total(), 0);
}

}  // namespace
}  // namespace quarlo_plugin
