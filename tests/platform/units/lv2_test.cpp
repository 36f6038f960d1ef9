/*
 * Drives Lv2Catalogue over folders of real and purpose-made bundles: it lists them with a probe
 * and a cache file, tries plugins out, and opens them as units in this process. A test first links
 * or adds its bundles, then sets a fault if it needs one, and hands setup() to a catalogue.
 * Several catalogues in one test can share a cache file, which is how the tests see what is
 * remembered.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numeric>
#include <thread>

#include "platform/sound_file.h"
#include "platform/units/unit.h"
#include "support/lv2_folder.h"

namespace platform {
namespace {

using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::Not;

class Lv2Plugins : public testing::Test, protected Lv2Folder {
 protected:
  // Sorts the names of all three kinds together, so that expectations depend neither on a plugin's
  // kind nor on the catalogue's order.
  static std::vector<std::string> namesIn(Lv2Catalogue catalogue) {
    std::vector<std::string> names;
    for (const UnitKind kind : {kInstrumentUnit, kMusicEffectUnit, kEffectUnit})
      for (const UnitDesc& unit : catalogue.installedUnits(kind)) names.push_back(unit.name);
    std::ranges::sort(names);
    return names;
  }
  // Has no time limit of its own: it returns once the trial has left kPending.
  static UnitTrial::Verdict verdictOf(const std::unique_ptr<UnitTrial>& trial) {
    while (trial->poll() == UnitTrial::kPending) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return trial->poll();
  }
};

TEST_F(Lv2Plugins, TheirIdsNeverChange) {
  EXPECT_EQ(lv2UnitId(kEffectUnit, "http://lv2plug.in/plugins/eg-amp"),
            (UnitId{kEffectUnit, 0x76737378, 0x706a3266}));  // vssx pj2f
}

TEST_F(Lv2Plugins, SlowOrDeadlyBundlesAreLeftOutAndOnlySlowOnesAreReadAgain) {
  addUnreadableBundles();
  link("eg-amp");
  link("eg-fifths");  // it has no audio output
  addOwnPlugin("own");
  setFault("own", "abort on load");  // listing loads no code
  Lv2Catalogue::Setup first = setup();
  first.longestListing = std::chrono::seconds(3);
  EXPECT_THAT(namesIn(Lv2Catalogue(first)), ElementsAre("Tests: own", "Unknown: Simple Amplifier"));
  EXPECT_TRUE(noChildIsLeft());

  // A probe that only says what it was asked.
  Lv2Catalogue::Setup second = first;
  // The script lists nothing, so the names below must come from the cache file, whose path second
  // has copied from first. What it reads on its input lands beside it in a file ending in .asked.
  second.probe = second.cacheFile + ".sh";
  writeFile(second.probe, "#!/bin/sh\ncat > \"$0.asked\"\n");
  chmod(second.probe.c_str(), 0700);
  EXPECT_THAT(namesIn(Lv2Catalogue(second)), ElementsAre("Tests: own", "Unknown: Simple Amplifier"));
  // Only the bundle that ran out of time is asked for again, neither the deadly one nor one that
  // is already listed.
  EXPECT_THAT(readFile(second.probe + ".asked", 1 << 20).value_or(""),
              AllOf(HasSubstr("a-pipe"), Not(HasSubstr("b-nested")), Not(HasSubstr("eg-amp"))));

  removeFile(bundle("a-pipe"));
  // The cache still knows this plugin, but its emptied manifest must take it off the list.
  writeFile(bundle("own") + "/manifest.ttl", "");
  EXPECT_THAT(namesIn(Lv2Catalogue(setup())), ElementsAre("Unknown: Simple Amplifier"));
  // A cache that breaks off in the middle must lead to a new listing, not to an empty one.
  writeFile(first.cacheFile, "<plist><dict><key>format");
  EXPECT_THAT(namesIn(Lv2Catalogue(setup())), ElementsAre("Unknown: Simple Amplifier"));
}

TEST_F(Lv2Plugins, AMissingProbeIsNotTakenForBadBundles) {
  link("eg-amp");
  Lv2Catalogue::Setup broken = setup();
  broken.probe = "";
  EXPECT_THAT(namesIn(Lv2Catalogue(broken)), ElementsAre());
  // The empty result above must not have been remembered against the bundle.
  EXPECT_THAT(namesIn(Lv2Catalogue(setup())), ElementsAre("Unknown: Simple Amplifier"));
}

TEST_F(Lv2Plugins, ATrialThatIsDroppedLeavesNoChild) {
  addOwnPlugin("own");
  setFault("own", "hang");
  Lv2Catalogue catalogue(setup());
  // The trial is a temporary, destroyed at the end of this statement while the plugin still hangs,
  // so its child has to be gone by the next line.
  EXPECT_EQ(catalogue.tryOut(lv2UnitId(kInstrumentUnit, uriOf("own")), {48000}, {})->poll(), UnitTrial::kPending);
  EXPECT_TRUE(noChildIsLeft());
}

TEST_F(Lv2Plugins, OneWhoseKindHasChangedOpensAndTakesItsOldStates) {
  addOwnPlugin("own");
  Lv2Catalogue catalogue(setup());
  // The id says effect, while the other tests open this plugin as an instrument.
  const UnitId old = lv2UnitId(kEffectUnit, uriOf("own"));
  const auto unit = catalogue.open(old, {48000});
  EXPECT_EQ(verdictOf(catalogue.tryOut(old, {48000}, {*unit->stateText("")})), UnitTrial::kPassed);
}

TEST_F(Lv2Plugins, OneThatAlwaysFillsTheLongestBlockHarmsNobody) {
  addOwnPlugin("own");
  setFault("own", "always a whole block");
  const auto unit = Lv2Catalogue(setup()).open(lv2UnitId(kInstrumentUnit, uriOf("own")), {48000, 64});
  ASSERT_TRUE(unit->setParam(1, 0.5f));
  // 10 is below the 64 frames that the unit was opened for, and 200 is above. With 10 frames the
  // buffer has 74 samples: 10 must become 0.5, and the last 64 must keep their 9.
  for (const unsigned frames : {10, 64, 200}) {
    std::vector<float> out(frames + 64, 9);
    float* const outputs[] = {out.data()};
    unit->process({}, outputs, frames, {});
    EXPECT_EQ(std::ranges::count(out, 0.5f), frames);
    EXPECT_EQ(std::ranges::count(out, 9), 64);
  }
}

TEST_F(Lv2Plugins, AUnitEndsAfterTheWorkOfItsOwnThread) {
  addOwnPlugin("own");
  setFault("own", "works on");
  const UnitId own = lv2UnitId(kInstrumentUnit, uriOf("own"));
  // The statement runs in a process of its own, which reaches _Exit(0) only if reset() neither
  // crashes nor hangs.
  EXPECT_EXIT((Lv2Catalogue(setup()).open(own, {48000}).reset(), std::_Exit(0)), testing::ExitedWithCode(0), "");
}

// GTK, for one, crashes when it is loaded a second time.
TEST_F(Lv2Plugins, ItsCodeStaysLoadedWhenAUnitHasEnded) {
  addOwnPlugin("own");
  Lv2Catalogue(setup()).open(lv2UnitId(kInstrumentUnit, uriOf("own")), {48000}).reset();
  // RTLD_NOLOAD gives a handle only to a library that is already loaded, so the check loads
  // nothing itself.
  EXPECT_TRUE(dlopen((bundle("own") + "/plugin.so").c_str(), RTLD_LAZY | RTLD_NOLOAD));
}

// Its own threads may still be at work when a trial of one block is over.
TEST_F(Lv2Plugins, ATrialDoesNotCloseTheUnit) {
  addOwnPlugin("own");
  setFault("own", "abort at its end");
  Lv2Catalogue catalogue(setup());
  EXPECT_EQ(verdictOf(catalogue.tryOut(lv2UnitId(kInstrumentUnit, uriOf("own")), {48000}, {})), UnitTrial::kPassed);
}

// The judge is lilv's own host.
TEST_F(Lv2Plugins, AnEffectSoundsAsItDoesInAnotherHost) {
  constexpr const char* kDelay = "http://drobilla.net/plugins/mda/Delay";
  constexpr uint32_t kLength = 48000;
  link("mda");
  std::vector<float> sine(kLength), ours(2 * kLength), theirs(2 * kLength);
  for (size_t i = 0; i < kLength; ++i) sine[i] = float(0.25 * std::sin(2 * M_PI * 440 * double(i) / 48000));
  const float* inputs[] = {sine.data(), sine.data()};
  // Each vector holds the left channel and then the right one, so that one comparison covers both.
  float *outputs[] = {&ours[0], &ours[kLength]}, *judged[] = {&theirs[0], &theirs[kLength]};
  Lv2Catalogue(setup()).open(lv2UnitId(kEffectUnit, kDelay), {48000})->process(inputs, outputs, kLength, {});

  const ScratchFolder files;
  int status = 0;
  SoundFile::create(files / "in.wav", SoundContainer::wave, 2, SoundFile::kFloatBits, 48000, status)
      ->write(inputs, kLength);
  // LV2_PATH makes lv2apply find the same bundles as our catalogue.
  const std::string command =
      "LV2_PATH=" + setup().folders[0] + " lv2apply -i " + files / "in.wav" + " -o " + files / "out.wav" + " " + kDelay;
  ASSERT_EQ(std::system(command.c_str()), 0);
  uint32_t frames = kLength;
  SoundFile::open(files / "out.wav", status)->read(judged, frames);
  EXPECT_THAT(ours, testing::Pointwise(testing::FloatNear(1e-6f), theirs));
  // The level of both channels together. Two hosts that were silent alike would pass the
  // comparison above, but not this.
  EXPECT_NEAR(std::sqrt(std::inner_product(ours.begin(), ours.end(), ours.begin(), 0.0) / double(ours.size())),
              0.274295, 1e-5);
}

}  // namespace
}  // namespace platform
