/*
 * Plays instrument banks through the FluidSynth unit and judges the result by loudness and pitch.
 * A synth with a loaded bank gets a note as MIDI bytes, renders one second in a single call, and
 * the middle half goes to rmsOf() or hertzOf(). Banks come from an installed SoundFont or from a
 * small DLS file that is put together in memory. A synth keeps its bank, sound and controllers
 * from one note to the next, and several tests rely on that.
 */
#include "platform/units/machine/fluid_bank_synth.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cmath>
#include <numeric>

#include "platform/files.h"
#include "support/realtime_guard.h"
#include "support/scratch_folder.h"

namespace platform {
namespace {

constexpr const char* kSmallBank = "/usr/share/sounds/sf2/TimGM6mb.sf2";
constexpr uint32_t kFlute = 73, kStandardKit = 7864320;

struct PlayedBank {
  explicit PlayedBank(double rate = 48000) : synth(UnitTerms{rate}) {
    // The bank must be installed on the machine. A constructor can't use ASSERT, which returns
    // from the function, so a failed load is reported and the test goes on.
    EXPECT_TRUE(load(kSmallBank));
    synth.setSound({.decibels = 10});
    synth.setInstrument(0, kFlute);
  }
  bool load(const std::string& path) {
    // False means that the synth did not take the bank.
    return applySetting(synth, {BankSynth::stateWithBank(path, BankSynth::kRefuse)});
  }
  void send(uint8_t status, uint8_t data1, uint8_t data2 = 0) { synth.sendMidi({0, status, data1, data2}); }
  // The left side of the second after a note, from 0.25 to 0.75 s. Then all is silent.
  std::vector<float> note(uint8_t channel = 0, uint8_t key = 69) {
    const auto second = unsigned(synth.facts().terms.rate);
    std::vector<float> left(second);
    float* const outputs[] = {left.data()};
    send(0x90 | channel, key, 100);
    // Controller 120 is All Sound Off. At 48000 Hz it falls on frame 36000, exactly where the
    // returned part ends, so the next note starts from silence.
    synth.sendMidi({second * 3 / 4, uint8_t(0xB0 | channel), 120, 0});
    synth.process({}, outputs, second, {});
    // At 48000 Hz these are frames 12000 to 35999: the attack is left out, and half a second
    // remains, as hertzOf() expects.
    return {left.begin() + second / 4, left.begin() + second * 3 / 4};
  }
  FluidBankSynth synth;
};

double rmsOf(const std::vector<float>& sound) {
  // The start value 0. makes the sum a double. The sound must not be empty, or this divides zero
  // by zero.
  return std::sqrt(std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.) / double(sound.size()));
}

// The strongest of the frequencies around a concert A, in half a second.
double hertzOf(const std::vector<float>& sound) {
  double best = 0, strongest = 0;
  // The range holds 440 Hz as well as the 480 Hz that it becomes when tuned up by 150 cents.
  for (double hertz = 420; hertz < 500; hertz += 0.5) {
    double re = 0, im = 0;
    // Every eighth sample is enough: at 48000 Hz that still leaves 6000 a second, far above the
    // frequencies searched.
    for (size_t i = 0; i < sound.size(); i += 8) {
      // The sound lasts half a second, so i / size is twice the time in seconds and 2 pi f t
      // becomes pi f i / size. The rate drops out.
      const double angle = M_PI * hertz * double(i) / double(sound.size());
      re += sound[i] * std::cos(angle), im += sound[i] * std::sin(angle);
    }
    if (const double power = re * re + im * im; power > strongest) strongest = power, best = hertz;
  }
  return best;
}

TEST(BankSynth, ListsItsInstrumentsAndFindsOneForEveryNumber) {
  const PlayedBank bank;
  const auto all = bank.synth.instruments();
  EXPECT_EQ(all.size(), 136u);
  // On channel 9 a number picks a kit, with the standard one where no kit has that number. On
  // channel 0, a bank that is missing falls back to the plain instrument of the same program.
  const struct {
    uint32_t number;
    unsigned channel;
    const char* name;
  } cases[] = {{kFlute, 0, "Flute TB"}, {kStandardKit, 0, "Standard"},
               {0, 9, "Standard"},      {kFlute, 9, "Standard"},
               {25, 9, "TR 808"},       {instrumentNumber(3, 5, kFlute), 0, "Flute TB"}};
  for (const auto& each : cases) EXPECT_EQ(instrumentPlayed(all, each.number, each.channel)->name, each.name);
  EXPECT_FALSE(instrumentPlayed({}, 0, 0));
}

TEST(BankSynth, SoundsAsLoudAsFluidSynthsOwnProgramAndAtTheSamePitchAtAnyRate) {
  for (const double rate : {48000., 192000.}) {
    const std::vector<float> flute = PlayedBank(rate).note();
    // Two per cent either way: from about 0.0443 to 0.0461.
    EXPECT_NEAR(rmsOf(flute), 0.0452, 0.0452 * 0.02) << rate;
    EXPECT_NEAR(hertzOf(flute), 440, 3) << rate;
  }
}

TEST(BankSynth, ItsTuningOutlastsAResetOfTheControllers) {
  PlayedBank bank;
  const double plain = hertzOf(bank.note());
  bank.synth.setSound({.cents = 150});
  // 150 cents are a factor of 2 to the power of 150 / 1200, or 1.0905.
  EXPECT_NEAR(hertzOf(bank.note()) / plain, 1.0905, 0.002);
  // Controller 121 resets the controllers, pitch bend among them. The tuning must not be lost with
  // them.
  bank.send(0xB0, 121);
  EXPECT_NEAR(hertzOf(bank.note()) / plain, 1.0905, 0.002);
}

TEST(BankSynth, BankSelectReachesTheKitsOnAnyChannel) {
  constexpr uint8_t kCrash = 49;
  PlayedBank tenth, first;
  // Bank select only prepares the choice; the program change after it makes it.
  first.send(0xB0, 0, kKitBankMsb);
  first.send(0xC0, 0);
  const std::vector<float> cymbal = tenth.note(kKitChannel, kCrash);
  EXPECT_GT(rmsOf(cymbal), 0);
  // The samples must be equal, not just similar: both synths are new and play the same key at the
  // same rate.
  EXPECT_EQ(first.note(0, kCrash), cymbal);
}

// A DLS file whose instruments all play one looped wave.
std::string dlsWith(const std::vector<std::pair<uint32_t, std::string>>& banksAndNames, uint32_t program) {
  const auto words = [](std::initializer_list<uint32_t> all) {
    return std::string(reinterpret_cast<const char*>(all.begin()), 4 * all.size());
  };
  const auto chunk = [&](const char* kind, const std::string& data) {
    // A chunk of odd length gets one zero byte more, which its size doesn't count: "High" with its
    // closing zero has 5 bytes and takes up 6.
    return kind + words({uint32_t(data.size())}) + data + std::string(data.size() % 2, 0);
  };
  const auto list = [&](const char* kind, const std::string& data) { return chunk("LIST", kind + data); };
  // At 44000 frames a second a period of 100 gives 440 Hz, the pitch of the root key 69. The range
  // packs low 0 and high 127 into one word.
  constexpr uint32_t kPeriod = 100, kFrames = 10 * kPeriod, kWholeRange = 127 << 16, kRootKey = 69;
  std::string wave, instruments;
  // Only the lower two bytes of each word are kept, which for -9000u are those of the 16-bit
  // number -9000.
  for (uint32_t i = 0; i < kFrames; ++i) wave += words({i % kPeriod < kPeriod / 2 ? 9000u : -9000u}).substr(0, 2);
  // The loop covers all ten periods, so its end joins its beginning without a jump.
  const std::string loop = chunk("wsmp", words({20, kRootKey, 0, 0, 1, 16, 0, 0, kFrames}));
  const std::string region =
      list("rgn ", chunk("rgnh", words({kWholeRange, kWholeRange, 0})) + loop + chunk("wlnk", words({0, 1, 0})));
  for (const auto& [bank, name] : banksAndNames)
    instruments += list("ins ", chunk("insh", words({1, bank, program})) + list("lrgn", region) +
                                    list("INFO", chunk("INAM", name + '\0')));
  // PCM with one channel, 44000 frames and 88000 bytes a second, 2 bytes a frame and 16 bits a
  // sample.
  const std::string format = chunk("fmt ", words({1 | 1 << 16, 44000, 88000, 2 | 16 << 16}));
  return chunk("RIFF", "DLS " + chunk("colh", words({uint32_t(banksAndNames.size())})) + list("lins", instruments) +
                           chunk("ptbl", words({8, 1, 0})) + list("wvpl", list("wave", format + chunk("data", wave))));
}

TEST(BankSynth, PlaysADlsFileAndKnowsItsBanks) {
  const ScratchFolder folder;
  // The file keeps the low part of a bank in the lowest bits, the high part from bit 8 and the
  // mark of a drum kit in bit 31.
  writeFile(folder / "a.dls", dlsWith({{0, "Plain"}, {3, "Low"}, {2 << 8, "High"}, {1u << 31, "Kit"}}, 5));
  PlayedBank bank;
  ASSERT_TRUE(bank.load(folder / "a.dls"));
  std::map<std::string, uint32_t> numbers;
  for (const BankInstrument& each : bank.synth.instruments()) numbers[each.name] = each.number;
  EXPECT_EQ(numbers, (std::map<std::string, uint32_t>{{"Plain", 5},
                                                      {"Low", instrumentNumber(0, 3, 5)},
                                                      {"High", instrumentNumber(2, 0, 5)},
                                                      {"Kit", instrumentNumber(kKitBankMsb, 0, 5)}}));
  // No instrument here has the program chosen in the constructor, but all share one wave, so
  // whichever answers sounds at 440 Hz.
  EXPECT_NEAR(hertzOf(bank.note()), 440, 1);
}

TEST(BankSynth, RefusesWhatIsNoWholeBankAndPlaysOn) {
  const ScratchFolder folder;
  // The beginning of the real bank is kept, so the file looks right until its data ends too early.
  writeFile(folder / "cut.sf2", readFile(kSmallBank, 1 << 24)->substr(0, 3'000'000));
  writeFile(folder / "text.dls", "RIFF");
  // Opening a pipe for reading waits until somebody writes. Nobody does here, so a loader that
  // simply opened it would hang the test.
  mkfifo((folder / "pipe.sf2").c_str(), 0600);
  PlayedBank bank;
  for (const char* name : {"cut.sf2", "text.dls", "pipe.sf2", "missing.sf2", "."})
    EXPECT_FALSE(bank.load(folder / name)) << name;
  // After five refusals the first bank must still be named, and the note below must still sound.
  EXPECT_EQ(bank.synth.bankPath(), kSmallBank);
  EXPECT_GT(rmsOf(bank.note()), 0.04);
}

TEST(BankSynth, LeavesTheHeapAloneWithMoreNotesThanVoices) {
  PlayedBank bank;
  float left[256], right[256];
  float* const outputs[] = {left, right};
  RealtimeFaults faults;
  // Begins after the bank is loaded, so only the messages and the rendering in the loop are
  // watched.
  const RealtimeScope scope(faults);
  for (unsigned n = 0; n < 600; ++n) {
    const auto channel = uint8_t(n % 16), data = uint8_t(n * 7 % 128);
    bank.synth.setSound({0, float(n), int(n % 5)});
    // Program, note, key pressure, controller, channel pressure and pitch bend go out for each n,
    // with data running through all values from 0 to 127.
    for (const uint8_t kind : {0xC0, 0x90, 0xA0, 0xB0, 0xD0, 0xE0}) bank.send(kind | channel, data, 100);
    // Ten rounds of six messages pile up between two blocks, so the synth must also hold a full
    // queue without asking for memory.
    if (n % 10 == 0) bank.synth.process({}, outputs, 256, {});
  }
  EXPECT_EQ(faults.total(), 0);
}

}  // namespace
}  // namespace platform
