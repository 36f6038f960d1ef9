/*
 * Feeds a SyncFollower with MIDI clock or time code, from hand-written bytes or from a SyncSender,
 * and checks tempo, position and transport notices; SMPTE frame arithmetic is tested beside it. No
 * real time passes, as the tests invent their host times in nanoseconds. Bytes go in through
 * bytesArrived, poll gathers them into one notice, and beatAt reads the position for a given time.
 * Output keeps what the sender posts with its due times, to be compared or handed on to the
 * follower.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "model/modules/clock/clock_position.h"
#include "model/modules/clock/smpte.h"
#include "model/modules/clock/sync_follower.h"
#include "model/modules/clock/sync_sender.h"

namespace music {
namespace {

using Bytes = std::vector<uint8_t>;
constexpr uint64_t kSecond = 1'000'000'000;

platform::BlockTime at(uint64_t hostNs) { return {0, hostNs, 44100}; }

struct Output : platform::MidiOut {
  bool post(uint64_t dueNs, std::span<const uint8_t> message) noexcept override {
    sent.push_back({dueNs, {message.begin(), message.end()}});
    return true;
  }
  std::vector<platform::TimedMidi> sent;
};

TEST(SyncFollower, SettlesOnAJitteringClock) {
  std::mt19937 random(7);
  std::uniform_int_distribution<int> jitter(-1'000'000, 1'000'000);
  SyncFollower follower;
  follower.follow(SyncKind::midiClock, 3);
  follower.bytesArrived(kSecond / 2, Bytes{0xFA});
  for (int tick = 0; tick < 24 * 16; ++tick) {
    const uint64_t due = kSecond + tick * 25'000'000ull;  // 100 beats a minute
    follower.bytesArrived(due + jitter(random), Bytes{0xF8});
    // The poll comes 2 ms after the tick is due, later than the worst jitter of 1 ms, so the tick
    // has arrived by then. The start byte alone starts nothing; the first tick after it does.
    const SyncNotice notice = follower.poll(at(due + 2'000'000));
    EXPECT_EQ(notice.started, tick == 0);
    if (tick < 24) continue;
    EXPECT_NEAR(follower.tempo(), 100, 0.5);
    EXPECT_NEAR(follower.beatAt(at(due)), tick / 24.0, 0.002);
  }
  // The cable is pulled: the position soon holds.
  const uint64_t end = kSecond + 24 * 16 * 25'000'000ull;
  // Sixteen beats were sent; a position that ran on at 100 BPM would stand near 116 a minute
  // later.
  EXPECT_LT(follower.beatAt(at(end + 60 * kSecond)), 17.1);
}

TEST(SyncFollower, FollowsANewTempoWithinATenthOfASecond) {
  SyncFollower follower;
  follower.follow(SyncKind::midiClock, 3);
  uint64_t now = kSecond;
  const auto tick = [&](double tempo) {
    now += static_cast<uint64_t>(60e9 / 24 / tempo);
    follower.bytesArrived(now, Bytes{0xF8});
    follower.poll(at(now));
  };
  for (int i = 0; i < 48; ++i) tick(120);
  EXPECT_NEAR(follower.tempo(), 120, 0.01);
  // Four ticks at 60 BPM, 41.7 ms apart, must be enough to drop the old tempo.
  for (int i = 0; i < 4; ++i) tick(60);
  EXPECT_NEAR(follower.tempo(), 60, 0.01);
}

TEST(SyncFollower, Transport) {
  SyncFollower follower;
  follower.follow(SyncKind::midiClock, 3);
  // A song position counts sixteenths, low seven bits first: 8 of them are beat 2. It moves the
  // follower without starting it.
  follower.bytesArrived(1, Bytes{0xF2, 8, 0});
  SyncNotice notice = follower.poll(at(2));
  EXPECT_TRUE(notice.located);
  EXPECT_FALSE(notice.started);
  EXPECT_EQ(notice.beat, 2);
  EXPECT_EQ(follower.beatAt(at(3)), 2);

  follower.bytesArrived(10, Bytes{0xFB});
  follower.bytesArrived(20, Bytes{0xF8});
  EXPECT_TRUE(follower.poll(at(30)).started);
  EXPECT_EQ(follower.beatAt(at(30)), 2);

  // Stop, start and tick fall between two polls, so the notice reports only where they lead: a
  // fresh start at beat 0.
  follower.bytesArrived(40, Bytes{0xFC});
  follower.bytesArrived(50, Bytes{0xFA});
  follower.bytesArrived(60, Bytes{0xF8});
  notice = follower.poll(at(70));
  EXPECT_TRUE(notice.started && notice.located);
  EXPECT_FALSE(notice.stopped);
  EXPECT_EQ(notice.beat, 0);
}

TEST(Smpte, DropFrameLabelsFollowTheWallClock) {
  // Minute 0 uses up 60 * 30 = 1800 labels, and minute 1 skips the frame labels 0 and 1, so frame
  // 1800 is labelled 2. Ten minutes make 18000 - 9 * 2 = 17982 frames, as minute 10 skips nothing.
  EXPECT_EQ(frameOfTimeCode({0, 1, 0, 2}, 2), 1800);
  EXPECT_EQ(timeCodeOfFrame(1800, 2), (TimeCode{0, 1, 0, 2}));
  EXPECT_EQ(timeCodeOfFrame(17982, 2), (TimeCode{0, 10, 0, 0}));
  for (int format = 0; format < 6; ++format) {
    for (int64_t frame = 0; frame < 60000; ++frame) {
      ASSERT_EQ(frameOfTimeCode(timeCodeOfFrame(frame, format), format), frame) << format;
    }
  }
}

struct SyncKindTest : testing::TestWithParam<SyncKind> {};
INSTANTIATE_TEST_SUITE_P(Kinds, SyncKindTest, testing::Values(SyncKind::midiClock, SyncKind::timeCode));

// What the sender says is understood by the follower: start, position, a jump, the end.
TEST_P(SyncKindTest, FollowerUnderstandsTheSender) {
  constexpr double kTempo = 90, kMsPerFrame = 8000.0 / 44100;
  constexpr int kFrames = 64;
  const double perFrame = beatsPerFrame(kTempo, kMsPerFrame);
  Output output;
  platform::MidiOut* outputs[] = {&output};
  SyncSender sender;
  SyncFollower follower;
  follower.follow(GetParam(), 1);
  follower.setTempo(kTempo);
  sender.start(GetParam(), 1, outputs, 5.1, kTempo);

  double beat = 5.1;
  uint64_t now = 10 * kSecond;
  int starts = 0, locates = 0, stops = 0;
  std::vector<double> beats(kFrames);
  const auto play = [&](int blocks) {
    for (int block = 0; block < blocks; ++block) {
      // Each value is the position after its frame, so once now has moved on by a block, beat and
      // now mean the same moment.
      for (double& b : beats) b = beat += perFrame;
      sender.block(at(now), beats, kMsPerFrame, kTempo);
      now += static_cast<uint64_t>(kFrames * kMsPerFrame * 1e6);
      for (const auto& message : output.sent) follower.bytesArrived(message.hostNs, message.bytes);
      output.sent.clear();
      const SyncNotice notice = follower.poll(at(now));
      starts += notice.started;
      locates += notice.located;
    }
  };
  play(200);
  EXPECT_EQ(starts, 1);
  EXPECT_NEAR(follower.beatAt(at(now)), beat, 0.01);
  EXPECT_NEAR(follower.tempo(), kTempo, 0.1);

  locates = 0;
  beat = 0;
  play(200);
  EXPECT_GE(locates, 1);
  EXPECT_NEAR(follower.beatAt(at(now)), beat, 0.01);

  sender.stop(now);
  EXPECT_TRUE(GetParam() == SyncKind::timeCode || output.sent.back().bytes == Bytes{0xFC});
  for (const auto& message : output.sent) follower.bytesArrived(message.hostNs, message.bytes);
  // Time code has no stop message, so the follower must conclude the end from silence; 50 polls of
  // 10 ms give it half a second.
  for (int i = 0; i < 50; ++i) stops += follower.poll(at(now += kSecond / 100)).stopped;
  EXPECT_EQ(stops, 1);
  output.sent.clear();
  sender.block(at(now), beats, kMsPerFrame, kTempo);
  EXPECT_TRUE(output.sent.empty());
}

TEST(SyncSender, TicksLeaveOnTime) {
  Output output;
  platform::MidiOut* outputs[] = {&output};
  SyncSender sender;
  sender.start(SyncKind::midiClock, 3, outputs, 0, 120);
  // The last value is 5513 * 16 / 44100 = 2.0002 beats, just past tick 48, so the ticks 0 to 48
  // leave. The tolerance of 0.2 ms below is a little over one control frame of 0.18 ms.
  std::vector<double> beats(5513);  // one second, a value every 8 frames
  for (size_t i = 0; i < beats.size(); ++i) beats[i] = static_cast<double>(i + 1) * 2 * 8 / 44100;
  sender.block(at(kSecond), beats, 8000.0 / 44100, 120);
  ASSERT_EQ(output.sent.size(), 50u);  // start and 49 ticks: two beats in one second
  EXPECT_EQ(output.sent[0].bytes, Bytes{0xFA});
  for (size_t i = 1; i < output.sent.size(); ++i) {
    EXPECT_EQ(output.sent[i].bytes, Bytes{0xF8});
    const double due = 1e9 + static_cast<double>(i - 1) * 1e9 / 48;
    EXPECT_NEAR(static_cast<double>(output.sent[i].hostNs), due, 200'000);
  }
}

}  // namespace
}  // namespace music
