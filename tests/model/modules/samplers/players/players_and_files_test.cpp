// The players and the oscillator in the whole program: the dispatcher reads their files on its thread while they play.
#include <fstream>
#include <thread>

#include "model/dispatcher/pass_thread.h"
#include "model/modules/audio/oscillator/wave_oscil.h"
#include "model/modules/samplers/players/audio_player.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "support/sampler_fixture.h"

namespace {

using quarlo_event::kPropAudioFile;
using quarlo_module::AudioPlayer, quarlo_module::DrumKit, quarlo_module::PlayerIds, quarlo_module::WaveOscil;

// Once beginWith has run, the hub's thread makes the dispatcher's passes while the test plays
// blocks, so changes go in as posted messages or through inEngine and the test waits for their
// effect. As a derived member, hub is destroyed ahead of the base fixture's members, which its
// callback reaches through the captured this.
class PlayersAndFiles : public SamplerFixture {
 protected:
  template <class Type>
  Type* beginWith() {
    app->createSession("Song");
    settle();
    put<Type>(1, 0);
    settle();
    // The session and the module are put and settled before the second thread starts to make
    // passes.
    dispatcherIsHeld = true;
    hub.emplace(std::chrono::milliseconds(1), [this] { app->getDispatcher().pass(0); });
    return first<Type>();
  }
  void setFile(quarlo_model::StandardModule* module, unsigned property, const std::string& path) {
    post([&](MemoryManager* mm) {
      return quarlo_event::PropertyCommand::newSetPropertyCmd(mm, ui(), module->getEntityId(), property, nullptr,
                                                              text(path)(mm));
    });
  }
  bool load(quarlo_module::SampleModule* module, const std::string& path) {
    setFile(module, kPropAudioFile, path);
    // There may be no path before the first file, so null is tested first. The wait ends on the
    // path alone: loading a path that is already in place would return at once, hence a new name
    // for each round below.
    return playUntil([&] { return module->pathOf(0) && module->pathOf(0)->view() == path; });
  }
  // Exactly one message.
  void expectRefused(quarlo_model::StandardModule* module, unsigned property, const std::string& path) {
    // Earlier messages are forgotten so that the count starts from nothing. The further tenth of a
    // second after the first error gives a second one time to show up.
    forget();
    setFile(module, property, path);
    EXPECT_TRUE(playUntil([&] { return count(quarlo_event::kUserError) > 0; })) << path;
    play(kRate / 10);
    EXPECT_EQ(count(quarlo_event::kUserError), 1u) << path;
  }
  std::string tone(const std::string& name, double hertz, unsigned frames = kRate) {
    return soundFile(name, frames, [=](long i) { return 0.1f * sineAt(hertz, i, kRate); });
  }
  double pitch() {
    play(2048);
    std::vector<float> sound;
    for (int i = 0; i < 16; ++i) {
      play(block);
      sound.insert(sound.end(), device->output(1).begin(), device->output(1).end());
    }
    return pitchOf(sound, kRate);
  }

  template <class Type>
  void loadWhileItPlays() {
    Type* module = beginWith<Type>();
    const auto pressPlay = [&] { inEngine([&] { module->setIntParamById(PlayerIds::kRunState, 1); }); };
    for (int round = 0; round < 6; ++round) {
      guarded = round > 1;
      // Round 5 ends on 300 + 20 * 5 = 400 Hz, the tone that must still sound after the refused
      // files.
      ASSERT_TRUE(load(module, tone(std::to_string(round) + ".aif", 300 + 20 * round, 10 * kRate)));
      pressPlay();
      EXPECT_NEAR(pitch(), 300 + 20 * round, 0.1);
    }
    std::ofstream(folder / "text.wav") << "not a sound";
    // Three ways to fail: content that is no sound, a sound of zero frames and a path with no
    // file.
    for (const std::string& bad : {folder / "text.wav", tone("empty.aif", 440, 0), folder / "missing.wav"})
      expectRefused(module, kPropAudioFile, bad);
    EXPECT_EQ(module->pathOf(0)->view(), folder / "5.aif");
    pressPlay();
    EXPECT_NEAR(pitch(), 400, 0.1);
    guarded = false;
    EXPECT_EQ(faults.total(), 0);
  }

  std::optional<quarlo_model::PassThread> hub;
};

TEST_F(PlayersAndFiles, TheSynthTakesGoodFilesAndKeepsItsSoundOverBadOnesSlow) { loadWhileItPlays<AudioPlayer>(); }
TEST_F(PlayersAndFiles, SoDoesTheKitSlow) { loadWhileItPlays<DrumKit>(); }

TEST_F(PlayersAndFiles, TheOscillatorPlaysWhileItsTableIsBuiltWrittenAndRead) {
  WaveOscil* oscillator = beginWith<WaveOscil>();
  ASSERT_TRUE(oscillator);
  inEngine([&] {
    oscillator->setIntParamById(WaveOscil::kTuningMode, WaveOscil::kFree);
    oscillator->setFloatParamById(WaveOscil::kAbsoluteTuning, 57);
  });
  // The wait is for a different pointer, starting from none, so had must be renewed after each
  // change.
  const quarlo_model::WaveTable* had = nullptr;
  const auto awaitNewTable = [&] {
    EXPECT_TRUE(playUntil([&] { return oscillator->getWaveTable() != had; }));
    had = oscillator->getWaveTable();
  };
  ASSERT_TRUE(load(oscillator, tone("cycle.aif", 480, 100)));
  post([&](MemoryManager* mm) {
    return quarlo_event::StandardCommand::newStandardCmd(mm, ui(), oscillator->getEntityId(),
                                                         WaveOscil::kBuildWavetable, nullptr, nullptr);
  });
  awaitNewTable();
  setFile(oscillator, WaveOscil::kPropExportWavetable, folder / "Sine.kwt");
  setFile(oscillator, WaveOscil::kPropImportWavetable, folder / "Sine.kwt");
  awaitNewTable();

  const std::string good = platform::readFile(folder / "Sine.kwt", 1 << 20).value();
  std::string boastful = good;
  // Four digits are replaced and the comma stays, so the number reads 4294967295, the largest
  // unsigned 32-bit value. Without a match, replace would throw.
  boastful.replace(boastful.find("4096,"), 4, "4294967295");
  for (const std::string& bad : {good.substr(0, good.size() / 2), boastful}) {
    std::ofstream(folder / "Bad.kwt") << bad;
    expectRefused(oscillator, WaveOscil::kPropImportWavetable, folder / "Bad.kwt");
  }
  play(kRate / 2);
  EXPECT_NEAR(pitch(), 440, 0.1);
}

}  // namespace
