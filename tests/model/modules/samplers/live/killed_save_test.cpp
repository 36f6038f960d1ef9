// SAVE_KILLS in the environment says how often the program is killed.
#include <chrono>
#include <filesystem>
#include <thread>

#include "support/child_process.h"
#include "support/sampler_fixture.h"

namespace quarlo_module {
namespace {

using KilledSave = SamplerFixture;

// The project has been saved with one loop, and is saved again with another.
TEST_F(KilledSave, SlowLeavesAProjectThatOpensWithItsLoop) {
  namespace fs = std::filesystem;
  using Clock = std::chrono::steady_clock;
  // A value that is no number reads as 0, and then no save is killed and nothing is opened
  // afterwards.
  const int kills = std::getenv("SAVE_KILLS") ? std::atoi(std::getenv("SAVE_KILLS")) : 20;
  const auto record = [&](double hertz) {
    source()->play([hertz](unsigned, long frame) { return sineAt(hertz, frame, kRate); });
    hold(kRecOn, kRate);
    settle();
    return audioOf(0);
  };
  const std::string live = folder / "live", path = live + "/Song.kmp";
  const auto copyOver = [](const std::string& from, const std::string& to) {
    fs::remove_all(to);
    fs::copy(from, to, fs::copy_options::recursive);
  };
  const auto left = [&](int kill) { return folder / std::to_string(kill); };

  beginLooper(2);
  const std::vector<float> oldLoop = record(220);
  platform::makeFolders(live);
  save(path);
  // Each round starts from this copy, so that a killed save meets the old loop and not the
  // leavings of the round before.
  copyOver(live, folder / "before");
  const std::vector<float> newLoop = record(330);
  ASSERT_GE(oldLoop.size(), kRate / 2);
  ASSERT_FALSE(oldLoop == newLoop);

  const auto start = Clock::now();
  // One save that may finish gives the span for the kills.
  ASSERT_TRUE(ChildProcess([&] { save(path); }).succeeds());
  const auto longestWait = Clock::now() - start;
  for (int kill = 0; kill < kills; ++kill) {
    copyOver(folder / "before", live);
    {
      const ChildProcess child([&] { save(path); });
      // The kills spread evenly over that span: with 20 of them the waits are 0, 5, 10 and so on
      // up to 95 per cent.
      std::this_thread::sleep_for(longestWait * kill / kills);
    }  // killed here
    fs::rename(live, left(kill));
  }
  close();

  int news = 0, halfDone = 0;
  for (int kill = 0; kill < kills; ++kill) {
    copyOver(left(kill), live);
    open(path);
    ASSERT_TRUE(sampler()) << kill;
    const bool isNew = audioOf(0) == newLoop;
    // Either loop will do, but it must be whole: a mixture or a shortened one equals neither.
    ASSERT_TRUE(isNew || audioOf(0) == oldLoop) << kill;
    news += isNew;
    // The old loop with more than one sample file in the folder shows that the save had begun to
    // write when it was killed.
    halfDone += !isNew && platform::entriesOf(live + "/Song.media/AudioSamples").size() > 1;
    close();
  }
  EXPECT_EQ(userError(), "");
  std::printf("%d kills: %d after the save, %d in the middle of it\n", kills, news, halfDone);
}

}  // namespace
}  // namespace quarlo_module
