// The sound-bank synth in the whole program.
#include "model/modules/hosted/dls_synth.h"

#include <numeric>

#include "model/media/files/kalei_file_utils.h"
#include "platform/files.h"
#include "platform/units/machine/fluid_bank_synth.h"
#include "support/hosted_fixture.h"

namespace quarlo_module {
namespace {

// Hosts the synth with a real software synthesizer behind it and judges it by measured sound.
// Loading goes through the bank-name property and failures show in the error property, so a test
// can compare what the module reports with what it plays.
class BankSynthModule : public HostedFixture {
 protected:
  static constexpr const char* kBank = "/usr/share/sounds/sf2/TimGM6mb.sf2";
  static constexpr int kFlute = 73;

  BankSynthModule() : HostedFixture(platform::FluidBankSynth::newFormat) { add("Qz05_DlsSynth"); }
  ~BankSynthModule() override { platform::removeFile(KaleiFileUtils::getPathnameForAuInfoCache()); }

  DlsSynth* synth() { return as<DlsSynth>(hostedIn()); }
  void load(const std::string& path) {
    setProperty(synth(), DlsSynth::kPropBankName, [&](MemoryManager* mm) { return text(mm, path); });
  }
  int error() {
    const quarlo_base::DomainScope scope(app->getEngine());
    return as<Integer>(synth()->getProperty(kPropModuleError, 0, nullptr))->getIntValue();
  }
  struct Heard {
    double rms;
    int periods;
  };
  // Holds the note A above middle C, skips the attack and measures the next 24000 samples. The
  // lengths in seconds apply at 48 kHz. Controller 120 then cuts the sound, so that one
  // measurement does not ring into the next.
  Heard concertA() {  // from 0.25 to 0.75 s
    note(synth(), 0, 0, 69, 100.5f / 127);
    record(synth(), 12000 / kFrames);
    const std::vector<float> sound = record(synth(), 24000 / kFrames);
    play(synth(), 0, [](MemoryManager* mm) { return MidiEvent::newCcEvent(mm, 0, 120, 0); });
    const double rms = std::sqrt(std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.) / 24000);
    int periods = 0;
    bool high = false;  // overtones cross zero too
    // The state turns high above +rms and low below -rms, so small crossings in between do not
    // count. Turning high adds 1 and turning low adds 0, which gives one count per period.
    for (const float sample : sound)
      if (high ? sample < -rms : sample > rms) periods += high = !high;
    return {rms, periods};
  }
};

TEST_F(BankSynthModule, WiresItselfAndPlaysAtOnce) {
  EXPECT_TRUE(synth()->getPortByParamId(DlsSynth::kMidiIn)->isConnected());
  EXPECT_TRUE(synth()->getPortByParamId(DlsSynth::kAudioOut)->isConnected());
  EXPECT_EQ(error(), 0);
  EXPECT_GT(concertA().rms, 0.001);
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(BankSynthModule, KeepsBankInstrumentAndTuningThroughABadLoadAndReopening) {
  setParam(synth(), DlsSynth::kInstrument, kFlute);
  load(kBank);
  const Heard plain = concertA();
  EXPECT_NEAR(plain.rms, 0.0452, 0.0452 * 0.02);

  // The first 100,000 bytes still look like the start of a bank, but the rest is missing. The load
  // must be refused and the earlier bank must go on playing.
  platform::writeFile(folder / "cut.sf2", platform::readFile(kBank, 1 << 24)->substr(0, 100'000));
  load(folder / "cut.sf2");
  EXPECT_EQ(error(), DlsSynth::kBankWasRefused);
  EXPECT_NEAR(concertA().rms, plain.rms, 0.001);

  setParam(synth(), DlsSynth::kTuning, 1.5f);
  save(folder / "Song.kmp");
  reopen(folder / "Song.kmp");
  EXPECT_EQ(error(), 0);
  EXPECT_EQ(synth()->getBankName()->view(), kBank);
  const Heard tuned = concertA();
  // A tuning of 1.5 semitones raises the pitch by 2^(1.5 / 12) = 1.0905, so about 220 periods in
  // half a second become about 240.
  EXPECT_NEAR(tuned.periods, plain.periods * 1.0905, 2);
  EXPECT_NEAR(tuned.rms, plain.rms, 0.004);
  // The project refers to the bank by its path and puts no copy among its media.
  EXPECT_TRUE(platform::filesBelow(folder / "Song.media").empty());
  EXPECT_EQ(faults.total(), 0);
}

TEST_F(BankSynthModule, AnotherBankKeepsTheVolumeOfAPart) {
  load(kBank);
  play(synth(), 0, [](MemoryManager* mm) { return MidiEvent::newCcEvent(mm, 0, midi::kVolume, 30 / 127.f); });
  const double quiet = concertA().rms;
  load(kBank);
  // Loading replaces the bank but must not reset the volume controller sent before, so the level
  // may differ by at most 2 percent.
  EXPECT_NEAR(concertA().rms, quiet, quiet / 50);
}

TEST_F(BankSynthModule, ABankThatIsGoneStaysInTheProject) {
  const std::string path = folder / "Mine.sf2";
  platform::copyFile(kBank, path);
  load(path);
  duplicateStack();
  EXPECT_EQ(as<platform::BankSynth>(*hostedIn(2)->unit()).bankPath(), path);
  // The path is saved while the file still exists. After reopening, the name must stay although
  // the load fails, so that the project does not lose its reference.
  save(folder / "Song.kmp");
  platform::removeFile(path);
  reopen(folder / "Song.kmp");
  EXPECT_EQ(error(), DlsSynth::kBankWasRefused);
  EXPECT_EQ(synth()->getBankName()->view(), path);
  EXPECT_GT(concertA().rms, 0.001) << "the built-in bank";
}

TEST_F(BankSynthModule, ABankThatIsLoadedWhileTheRateChangesIsTheOneThatPlays) {
  setParam(synth(), DlsSynth::kInstrument, kFlute);
  device->setRate(96000);
  // The load follows the rate change without a pass between them, so both are pending together.
  // The unit that results must have the new rate as well as the new bank.
  load(kBank);
  run(30);
  const auto& unit = as<platform::BankSynth>(*synth()->unit());
  EXPECT_EQ(unit.facts().terms.rate, 96000);
  EXPECT_EQ(unit.bankPath(), kBank);
  // The 24000 samples last 0.25 s at 96 kHz, which leaves 440 / 4 = 110 periods.
  EXPECT_NEAR(concertA().periods, 440 / 4, 2) << "in a quarter of a second now";
}

TEST_F(BankSynthModule, APresetBringsItsInstrumentsBackAfterAProgramChange) {
  setParam(synth(), DlsSynth::kInstrument, kFlute);
  load(kBank);
  copyStackPreset();
  const double flute = concertA().rms;
  // The program change reaches the synth as MIDI and not through the instrument parameter, so
  // selecting the preset has to send the flute again.
  play(synth(), 0, [](MemoryManager* mm) { return MidiEvent::newProgChangeEvent(mm, 0, 13); });
  EXPECT_LT(concertA().rms, flute / 2) << "a xylophone has died away";
  selectStackPreset(0);
  EXPECT_NEAR(concertA().rms, flute, 0.001);
}

}  // namespace
}  // namespace quarlo_module
