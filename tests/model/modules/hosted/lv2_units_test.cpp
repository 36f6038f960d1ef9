// Debian's own plug-ins, and bad ones, in the whole program.
#include <gmock/gmock.h>

#include "model/media/files/kalei_file_utils.h"
#include "model/modules/clock/groove_clock.h"
#include "platform/sound_file.h"
#include "support/hosted_fixture.h"
#include "support/lv2_folder.h"
#include "support/test_files.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// An empty span gives 0. A NaN sample leaves the peak unchanged, because the comparison inside
// std::max is then false.
float peakOfAll(std::span<const float> samples) {
  float peak = 0;
  for (const float sample : samples) peak = std::max(peak, std::abs(sample));
  return peak;
}

// Runs the program with a catalogue of plug-ins from a folder made for the test. Lv2Folder must
// stay the first base: it is then built before HostedFixture, whose factory uses it, and destroyed
// after it. The install function is captured by reference, so the factory has to run before the
// constructor returns.
class Lv2Program : protected Lv2Folder, public HostedFixture {
 protected:
  explicit Lv2Program(const std::function<void(const Lv2Folder&, platform::Lv2Catalogue::Setup&)>& install)
      : HostedFixture([&] {
          auto chosen = setup();
          install(*this, chosen);
          return std::make_unique<platform::Lv2Catalogue>(chosen);
        }) {}
  ~Lv2Program() override { platform::removeFile(KaleiFileUtils::getPathnameForAuInfoCache()); }

  std::map<std::string, std::string> offered(bool instruments) {  // reference strings by name
    const AudioUnitInfo& info = app->getDispatcher().getAudioUnits();
    std::map<std::string, std::string> all;
    for (const Ref<Object>& item : *(instruments ? info.getInstruments() : info.getEffects())) {
      const auto& unit = as<const AudioUnitMeta>(*item);
      all[unit.pluginName->str()] = AudioUnitMeta::getRefStringForCompDesc(unit.component);
    }
    return all;
  }
  // Instruments are looked up before effects. A name in neither list makes at() throw, which ends
  // the test at once.
  GenericAuModule* addByName(const std::string& name) {
    return add(offered(true).contains(name) ? offered(true)[name] : offered(false).at(name));
  }
};

class Lv2Units : public Lv2Program {
 protected:
  Lv2Units() : Lv2Program([](const Lv2Folder& bundles, auto&) { bundles.linkExamplesAndMda(); }) {}
  static constexpr unsigned kDecay = 10001;  // of the DX10
};

// Adds each offered plug-in, plays a note and keeps its state text along with a weak pointer to
// its unit. After reopening, the states must match and the units of both rounds must be gone,
// which shows that neither closing the project nor removing a module leaves one alive.
TEST_F(Lv2Units, SlowEachIsAddedPlayedSavedReopenedAndDeleted) {
  EXPECT_EQ(offered(true).size(), 6u);
  EXPECT_EQ(offered(false).size(), 36u);
  EXPECT_FALSE(offered(false).contains("Example Fifths"));
  std::vector<std::weak_ptr<platform::Unit>> units;
  std::vector<std::string> states;
  for (const bool instruments : {true, false}) {
    for (const auto& [name, ref] : offered(instruments)) {
      GenericAuModule* module = add(ref);
      ASSERT_TRUE(module && module->unit()) << name;
      note(module, 0, 0, 60, 1);
      guardedRun(4);
      EXPECT_EQ(faults.total(), 0) << name;
      units.push_back(module->unit());
      states.push_back(module->unit()->stateText("").value());
    }
  }
  save(folder / "Song.kmp");
  reopen(folder / "Song.kmp");
  // States are compared from the back, so hostedIn() has to return the modules in the reverse of
  // the order they were added. The loop ends when no hosted module is left, and the list must then
  // be empty too.
  for (GenericAuModule* module; (module = hostedIn()); states.pop_back()) {
    ASSERT_TRUE(module->unit()) << module->nameText();
    EXPECT_EQ(module->unit()->stateText(""), states.back());
    units.push_back(module->unit());
    remove(module);
  }
  EXPECT_TRUE(states.empty());
  EXPECT_TRUE(std::ranges::all_of(units, &std::weak_ptr<platform::Unit>::expired));
  EXPECT_EQ(count(kUserError), 0u);
  EXPECT_TRUE(noChildIsLeft());
}

TEST_F(Lv2Units, TheSamplerPlaysItsOwnSampleAndOneThatAPresetNames) {
  GenericAuModule* sampler = addByName("Exampler");
  note(sampler, 3, 0, 60, 1);
  for (const unsigned channel : {0, 1}) {
    const std::vector<float> out = output(sampler, channel);
    // The note comes at frame 3 of the block. Frame 23 is still zero and the sample can be heard
    // from frame 24 on.
    EXPECT_THAT(std::vector(&out[23], &out[27]), testing::ElementsAre(0, 0.0859375f, 0.15625f, 0.2109375f));
  }
  guardedRun(40);

  writeSoundFile(folder / "half.wav", std::vector(100, 0.5f), 48000, 32);
  std::string state = sampler->unit()->stateText("Half").value();
  const size_t from = state.find("file://") + 7;
  state.replace(from, state.find("click.wav") + 9 - from, folder / "half.wav");
  platform::writeFile(folder / "Half.aupreset", state);
  loadPresetFile(sampler, folder / "Half.aupreset");

  note(sampler, 3, 0, 60, 1);
  std::vector<float> heard = output(sampler, 0), expected(2 * kFrames);
  std::ranges::copy(record(sampler, 1), std::back_inserter(heard));
  // Frames 24 to 122 must hold 0.5 and the rest of the two blocks must be silent, so a shifted
  // start or a leftover of the old sample fails the comparison.
  std::fill(&expected[24], &expected[123], 0.5f);
  EXPECT_EQ(heard, expected);
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(Lv2Units, TheStateSurvivesCopiesFilesAndBadPresets) {
  exportPreset(addByName("Simple Amplifier"), folder / "Other.aupreset");
  GenericAuModule* dx = addByName("MDA DX10");
  EXPECT_EQ(dx->unit()->facts().factoryPresets.size(), 32u);
  EXPECT_FLOAT_EQ(dx->getFloatParamById(kDecay), 0.65f);
  selectFactoryPreset(dx, 14);
  EXPECT_FLOAT_EQ(dx->getFloatParamById(kDecay), 0.24f);
  // Moves the value away from the factory preset's 0.24. A copy that merely selected the preset
  // again would show 0.24 and not 0.5.
  setParam(dx, kDecay, 0.5f);

  duplicateStack();
  EXPECT_EQ(hostedIn(2)->getFloatParamById(kDecay), 0.5f);
  {
    const quarlo_base::DomainScope scope(app->getDispatcher());
    ASSERT_TRUE(dx->olh_exportModule(&app->getDispatcher(), folder / "Dx.kmod", false));
  }
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newImportModuleCmd(mm, text(mm, folder / "Dx.kmod"), ui(), dispatcher(),
                                                stack(0)->getEntityId(), 0);
  });
  ASSERT_TRUE(runUntil([&] { return hostedIn(0) != nullptr; }));
  EXPECT_EQ(hostedIn(0)->getFloatParamById(kDecay), 0.5f);
  remove(hostedIn(0));

  save(folder / "Song.kmp");
  reopen(folder / "Song.kmp");
  dx = hostedIn();
  // Three bad presets are used: one from another plug-in, one with a deeply nested state and one
  // cut off after 900 characters.
  platform::PropertyList nested = dx->unit()->state("Nested").value();
  nested["lv2State"] = nestedTurtle();
  platform::writePropertyList(folder / "Nested.aupreset", nested);
  platform::writeFile(folder / "Cut.aupreset", dx->unit()->stateText("Cut")->substr(0, 900));
  unsigned messages = 0;
  for (const char* file : {"Other.aupreset", "Cut.aupreset", "Nested.aupreset"}) {
    loadPresetFile(dx, folder / file);
    // Each file must add exactly one message, and the name, the value and the sound must remain
    // those from before the load.
    EXPECT_EQ(count(kUserError), ++messages) << file;
    EXPECT_EQ(presetName(dx), "Koto");
    EXPECT_EQ(dx->getFloatParamById(kDecay), 0.5f);
    note(dx, 0, 0, 60, 1);
    EXPECT_GT(peakOfAll(record(dx, 10)), 0.01f) << file;
  }
}

TEST_F(Lv2Units, TheMetronomeFollowsTheTransport) {
  GenericAuModule* metronome = addByName("Example Metronome");
  setParam(session()->getMasterClock(), GrooveClock::kTempo, 100.f);
  EXPECT_EQ(peakOfAll(record(metronome, 100)), 0);
  command(session()->getMasterClock(), kClockStart);
  // At 100 beats a minute and 48 kHz a beat lasts 0.6 * 48000 = 28800 frames, so this records four
  // beats.
  const std::vector<float> sound = record(metronome, 4 * 28800 / kFrames);
  std::vector<long> ticks;
  // A tick is a sounding sample more than 10000 frames after the previous one. The && keeps silent
  // samples from reaching std::exchange, so lastSound moves on sounding samples only. It starts at
  // 0, so a tick within the first 10000 frames is not counted; three are enough for the distances
  // below.
  for (long i = 0, lastSound = 0; i < std::ssize(sound); ++i)
    if (sound[size_t(i)] != 0 && i - std::exchange(lastSound, i) > 10000) ticks.push_back(i);
  ASSERT_GE(ticks.size(), 3u);
  for (size_t i = 1; i < ticks.size(); ++i) EXPECT_EQ(ticks[i] - ticks[i - 1], 28800);
}

TEST_F(Lv2Units, NotesEndAndANewRateKeepsThePitch) {
  GenericAuModule* dx = addByName("MDA DX10");
  for (const unsigned depth : {10005, 10007, 10013}) setParam(dx, depth, 0.f);  // a plain tone
  setParam(dx, kDecay, 1.f);                                                    // that lasts
  const auto levelAfterASecond = [&] {
    guardedRun(750);
    return peakOfAll(record(dx, 10));
  };
  // Uses the last of the 16 channels, so a panic that stops short of it would leave the note
  // sounding.
  note(dx, 0, 15, 60, 1);
  EXPECT_GT(levelAfterASecond(), 0.01f);
  command(session()->getMasterClock(), kMidiPanic);
  EXPECT_LT(levelAfterASecond(), 1e-4f);

  // The two stack presets now differ in their bypass. The note starts under one and its end
  // arrives under the other, so the module must not lose the note-off at the switch, or the long
  // tone would still sound afterwards.
  copyStackPreset();
  setParam(dx, StandardModule::kBypass, 1);
  selectStackPreset(0);
  note(dx, 0, 15, 60, 1);
  selectStackPreset(1);
  note(dx, 0, 15, 60, 0);
  selectStackPreset(0);
  EXPECT_LT(levelAfterASecond(), 1e-4f);

  // Counts the rises through zero and turns them into Hz: rises * rate / samples.
  const auto pitchAt = [&](double rate) {
    note(dx, 0, 0, 69, 1);
    const std::vector<float> sound = record(dx, 700);
    note(dx, 0, 0, 69, 0);
    int rises = 0;
    for (size_t i = 1; i < sound.size(); ++i) rises += sound[i - 1] < 0 && sound[i] >= 0;
    return rises * rate / double(sound.size());
  };
  const double before = pitchAt(48000);
  device->setRate(44100);
  ASSERT_TRUE(runUntil([&] { return dx->unit()->facts().terms.rate == 44100; }));
  // Makes the next check meaningful. A plug-in still running for 48000 at 44100 would sound about
  // 8 percent too low, which is over 8 Hz for a tone above 100 Hz and well outside the tolerance
  // of 2.
  EXPECT_GT(before, 100);
  EXPECT_NEAR(pitchAt(44100), before, 2);
  EXPECT_EQ(dx->getFloatParamById(kDecay), 1);
}

class Lv2Latency : public Lv2Program {
 protected:
  Lv2Latency()
      : Lv2Program([](const Lv2Folder& bundles, auto&) {
          bundles.link("nodelay");
          bundles.addOwnPlugin("level");
        }) {}
};

// Two stacks have the same level plug-in, but one of them also has a delay line of 480 frames,
// which is 10 ms at 48 kHz. The plain stack must be held back by as much, or the two would no
// longer sound together.
TEST_F(Lv2Latency, AStepThroughAnEffectWithLatencyLeavesWithThatOfAPlainStack) {
  constexpr unsigned kLevel = 10001, kDelay = 10000;
  GenericAuModule* delayed = addByName("level");
  duplicateStack();
  GenericAuModule *plain = hostedIn(2), *line = addByName("No Delay Line");
  setParam(line, kDelay, 480.f);
  run(40);
  EXPECT_FLOAT_EQ(line->outputLatencyMs(), 10);

  const auto framesUntilHeard = [&](GenericAuModule* source) {
    setParam(source, kLevel, 0.5f);
    std::vector<float> out;
    // The blocks are recorded from the moment the level changes, so the index of the first nonzero
    // sample is the delay itself. If nothing were heard, the result would be the full length and
    // the comparison would fail.
    for (int i = 0; i < 40; ++i) {
      run(1);
      std::ranges::copy(device->output(0), std::back_inserter(out));
    }
    setParam(source, kLevel, 0.f);
    // Lets the delay line run empty, so that the next measurement starts from silence.
    run(40);
    return std::ranges::find_if(out, [](float sample) { return sample != 0; }) - out.begin();
  };
  EXPECT_EQ(framesUntilHeard(delayed), 480);
  EXPECT_EQ(framesUntilHeard(plain), 480);
}

// Offers the same plug-in twice, once plain and once declaring that it supports the nominal block
// length option. The test can then tell whether the declaration alone changes what the unit is
// told.
class Lv2Blocks : public Lv2Program {
 protected:
  Lv2Blocks()
      : Lv2Program([](const Lv2Folder& bundles, auto&) {
          bundles.addOwnPlugin("any");
          bundles.addOwnPlugin("exact",
                               "<http://lv2plug.in/ns/ext/options#supportedOption> "
                               "<http://lv2plug.in/ns/ext/buf-size#nominalBlockLength> ;");
        }) {}
};

TEST_F(Lv2Blocks, APluginThatCountsOnTheirLengthIsToldTheOneThatComes) {
  GenericAuModule *any = addByName("any"), *exact = addByName("exact");
  setParam(exact, 10001, 0.5f);
  const auto longest = [](GenericAuModule* module) { return module->unit()->facts().terms.longestBlock; };
  EXPECT_GT(longest(exact), kFrames);
  bool gap = false;
  // The plug-in starts with a longer limit and is later given the exact length. The second
  // function runs while waiting and looks at the last sample of the block, so a silent block
  // during the change sets gap.
  EXPECT_TRUE(runUntil([&] { return longest(exact) == kFrames; }, [&] { gap |= output(exact, 0).back() != 0.5f; }));
  EXPECT_FALSE(gap);
  EXPECT_GT(longest(any), kFrames);
}

// The index of a fault is also the number in the name of the plug-in that gets it: "bad2" hangs.
constexpr const char* kPluginFaults[] = {"abort on load", "abort", "hang", "null", "abort in run"};

class BadLv2Units : public Lv2Program {
 protected:
  BadLv2Units()
      : Lv2Program([](const Lv2Folder& bundles, platform::Lv2Catalogue::Setup& chosen) {
          // Limits how long a trial may take, so that the hanging plug-in is given up after five
          // seconds.
          chosen.longestTrial = std::chrono::seconds(5);
          bundles.addOwnPlugin("good");
          for (size_t i = 0; i < std::size(kPluginFaults); ++i) bundles.addOwnPlugin("bad" + std::to_string(i));
        }) {}

  // Collects file contents without their names. A multiset ignores order but still counts equal
  // contents, so a state that was lost or written twice shows in the comparison.
  std::multiset<std::string> statesOf(const std::string& media) {
    std::multiset<std::string> all;
    for (const std::string& file : platform::filesBelow(media)) all.insert(platform::readFile(file, 1 << 20).value());
    return all;
  }
};

TEST_F(BadLv2Units, SlowAProjectOpensAndKeepsTheirStatesWhileAnotherPlays) {
  constexpr unsigned kLevel = 10001;
  constexpr size_t kBad = std::size(kPluginFaults);
  // The levels 0, 0.1, 0.2 and so on give the plug-ins different states, so that mixed-up ones
  // would be noticed.
  for (size_t i = 0; i < kBad; ++i) setParam(addByName("bad" + std::to_string(i)), kLevel, 0.1f * float(i));
  save(folder / "Song.kmp");
  closeProject();
  // The faults are set after the project is saved and closed. Until then the plug-ins work, which
  // is how their states get into the file.
  for (size_t i = 0; i < kBad; ++i) setFault("bad" + std::to_string(i), kPluginFaults[i]);

  app->createSession("Playing");
  run();
  GenericAuModule* good = addByName("good");
  setParam(good, kLevel, 0.5f);
  run(40);
  const float level = device->output(0)[0];
  EXPECT_GT(level, 0.1f);
  app->openSession(folder / "Song.kmp");
  bool gap = false;
  // Session 0 keeps playing while the project opens as session 1. Its first sample is compared
  // with the steady level during the wait, so a drop caused by a crashing or hanging plug-in sets
  // gap.
  ASSERT_TRUE(runUntil([&] { return app->getEngine().getSession(1); }, [&] { gap |= device->output(0)[0] != level; }));
  EXPECT_FALSE(gap);
  EXPECT_EQ(count(kUserError), kBad);
  EXPECT_TRUE(noChildIsLeft());

  closeProject();
  EXPECT_FALSE(hostedIn()->unit());
  // The modules have no units now, so the states written here can come only from what was read.
  // They must equal the ones saved while the plug-ins still worked.
  save(folder / "Again.kmp");
  EXPECT_EQ(statesOf(folder / "Song.media").size(), kBad);
  EXPECT_EQ(statesOf(folder / "Again.media"), statesOf(folder / "Song.media"));
}

TEST_F(BadLv2Units, WhatIsNoNumberIsSilence) {
  setFault("good", "no number");
  // NaN equals nothing, not even 0, so a single one that got through would fail the match.
  EXPECT_THAT(output(addByName("good"), 1), testing::Each(0));
}

}  // namespace
}  // namespace quarlo_module
