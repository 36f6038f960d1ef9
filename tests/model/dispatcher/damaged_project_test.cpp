/*
 * Opens project files, whole and damaged, and plays them. A fixture builds a project with the
 * modules of the library and a hosted unit, saves it and returns its text. One test opens that
 * file repeatedly and compares the memory in use, one sets an infinite parameter and checks the
 * sound, and one overwrites random numbers in the text. A damaged project must either be refused
 * with a message or play without a block that takes too long.
 */
#include <time.h>

#include <random>

#include "model/library/module_library.h"
#include "model/modules/clock/groove_clock.h"
#include "model/rack/document/document_events.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/offline_command.h"
#include "platform/files.h"
#include "support/application_fixture.h"
#include "support/fake_units.h"
#include "support/test_seed.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

constexpr const char* kHostedUnit = "aumu_lead_ExSl";

class DamagedProject : public ApplicationFixture {
 protected:
  // Puts in a fake instrument whose codes match kHostedUnit, so the tests need no real one on the
  // machine.
  DamagedProject()
      : ApplicationFixture([](Surroundings& around) {
          around.units = std::make_unique<FakeUnits>(
              std::vector{FakeUnits::unit(platform::kInstrumentUnit, "lead", "ExSl", "ExSl: Lead")});
        }) {}

  // The file of a project with one of each module that a musician can add.
  std::string fileWithEverything() {
    app->createSession("Song");
    run();
    for (const LibraryCategory& category : libraryCategories())
      for (const LibraryEntry& entry : category.entries)
        if (!(entry.flags & (kHiddenEntry | kOnlyPlugin))) addModule(entry.refString);
    addModule(kHostedUnit);
    send(saveCommand(path));
    // Closed before the file is read, so the tests start with no session open. A file that cannot
    // be read gives an empty text, which the check on the count of numbers catches.
    close();
    return platform::readFile(path, 1 << 30).value_or("");
  }
  void addModule(const char* refString) {
    send([&](MemoryManager* mm) {
      auto* command = as<ModelEditCommand>(createCommand(refString, kAfterInput)(mm));
      // Compares addresses, not text, so callers have to pass kHostedUnit itself.
      if (refString == kHostedUnit) {  // with ports of its own
        command->setFlags(kMecIoConfigChosen);
        command->setArg3(ModuleIoConfig::createForMultiBus(mm, "Two, three", 2, 1, 3, 2));
      }
      return command;
    });
  }
  void close() { send(closeCommand()); }
  static double cpuSeconds() {
    timespec time;
    // The processor time of the calling thread: waiting, or time given to other threads, does not
    // count against the limit.
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
  }

  const std::string path = folder.path() + "/Song.kmp";
};

// Where the numbers of a project file stand: its fields that are not text.
std::vector<std::pair<size_t, size_t>> numbersOf(const std::string& text) {
  std::vector<std::pair<size_t, size_t>> found;
  bool quoted = false;
  size_t begin = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    const char c = text[at];
    if (c == '"') quoted = !quoted;
    if (quoted || (c != ',' && c != '\n')) continue;
    // The cast keeps bytes above 127 from being negative, for which isdigit is not defined.
    if (at > begin && (std::isdigit(uint8_t(text[begin])) || text[begin] == '-')) found.push_back({begin, at - begin});
    begin = at + 1;
  }
  return found;
}

// One of each module, played and closed.
TEST_F(DamagedProject, AWholeOneLeavesNothingBehind) {
  fileWithEverything();
  std::vector<size_t> blocks;
  for (int round = 0; round < 4; ++round) {
    app->openSession(path);
    run();
    ASSERT_TRUE(session());
    {
      // The clock belongs to the engine's domain, and the scope ends before the application runs
      // again.
      const quarlo_base::DomainScope scope(app->getEngine());
      session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRunState, 1);
    }
    run(200);
    close();
    // Together with close and run this comes before the count, so that what they release is not in
    // it.
    forget();
    run();
    blocks.push_back(app->getDispatcher().mm()->numLiveBlocks() + app->getEngine().mm()->numLiveBlocks());
  }
  // Compares the second round with the fourth. The first is left out, since what is made once and
  // then kept would look like growth.
  EXPECT_EQ(blocks[3], blocks[1]);
}

TEST_F(DamagedProject, WhatIsNoNumberDoesNotReachTheSoundCard) {
  app->createSession("Song");
  run();
  addModule(kHostedUnit);
  run();
  {
    const quarlo_base::DomainScope scope(app->getEngine());
    // Set directly in the model, so the infinite value does not pass through a file first.
    session()->getGroup(1)->getGroupOutModule()->setFloatParamById(quarlo_module::GroupOut::kPan, INFINITY);
  }
  run();
  for (const float sample : device->output(0)) ASSERT_TRUE(std::isfinite(sample));
}

// From one wrong number to hundreds. The render thread neither crashes nor works for long.
TEST_F(DamagedProject, PlaysOrIsRefusedWithAMessage) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "it takes minutes here, and plays every role on one thread";
#endif
  const std::string whole = fileWithEverything();
  const auto numbers = numbersOf(whole);
  // Also shows that the file was written and read, as an empty text has no numbers.
  ASSERT_GT(numbers.size(), 1000u);
  // Small values, the ends of the signed and unsigned 32-bit ranges, values that are not finite,
  // and one too large for 64 bits.
  const char* const kDamage[] = {"-1",      "0",          "1",           "3",
                                 "1000000", "2147483647", "-2147483648", "4294967295",
                                 "nan",     "0.000001",   "-inf",        "99999999999999999999.000000"};
  unsigned seed = testSeed();
  int played = 0;
  // The seed goes up with the round and is printed, so a failing round can be found again.
  for (int round = 0; round < 40; ++round, ++seed) {
    std::printf("seed %u\n", seed);  // at once: a crash would take a trace with it
    std::fflush(stdout);
    std::mt19937 random(seed);
    std::set<size_t, std::greater<>> places;  // from behind, so that those before stay where they are
    // Even rounds draw 1 to 300 places and odd ones 1 to 10; a place drawn twice counts once. The
    // round matters as well as the seed: the same seed in a round of the other parity damages
    // other places.
    for (size_t i = random() % (round % 2 ? 10 : 300) + 1; i > 0; --i) places.insert(random() % numbers.size());
    std::string text = whole;
    for (const size_t place : places)
      text.replace(numbers[place].first, numbers[place].second, kDamage[random() % std::size(kDamage)]);
    // writeFile returns something that is true on failure.
    ASSERT_FALSE(platform::writeFile(path, text));

    // Drops the events of the round before, so that an old error does not count as the message for
    // this file.
    forget();
    app->openSession(path);
    run();
    // No session means that the file was refused, and then the user must have been told.
    if (!session()) {
      EXPECT_GE(count(kUserError), 1u) << "seed " << seed;
      continue;
    }
    ++played;
    // Damage can leave a project without a clock; it is then rendered all the same.
    if (StandardModule* clock = session()->getMasterClock()) {
      const quarlo_base::DomainScope scope(app->getEngine());
      clock->setIntParamById(quarlo_module::GrooveClock::kRunState, 1);
    }
    double longest = 0;
    for (int pass = 0; pass < 800; ++pass) {
      const double begin = cpuSeconds();
      // 800 blocks of 64 frames are 51200 frames. Just the device's call is timed; the application
      // gets its turn after every sixteenth block, outside the measurement.
      device->run(64);
      longest = std::max(longest, cpuSeconds() - begin);
      if (pass % 16 == 0) run(1);
    }
    EXPECT_LT(longest, 0.1) << "seed " << seed;
    close();
    EXPECT_EQ(session(), nullptr) << "seed " << seed;
  }
  // If all the files were refused, the rounds would pass without testing the playing.
  EXPECT_GT(played, 0);
}

}  // namespace
}  // namespace quarlo_model
