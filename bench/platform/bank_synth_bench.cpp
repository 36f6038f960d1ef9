// The bank synth is to stay within 1.2 times of plain FluidSynth: 256 voices, in blocks of 256 frames at 48 kHz.
#include <benchmark/benchmark.h>
#include <fluidsynth.h>

#include "platform/units/machine/fluid_bank_synth.h"

namespace platform {
namespace {

constexpr const char* kBenchBank = "/usr/share/sounds/sf2/TimGM6mb.sf2";
constexpr double kBenchRate = 48000;
constexpr int kBenchBlock = 256, kOrgan = 19;  // it holds its notes

// Calls play for 8 channels with the keys 40 to 71, which is 8 * 32 = 256 notes. Both benchmarks
// go through it and so get the same load. No note is ever released, so a held sound lasts through
// the timing.
template <class Play>
void playAllVoices(Play play) {
  for (int channel = 0; channel < 8; ++channel)
    for (int key = 40; key < 72; ++key) play(channel, key);
}

void bankSynth(benchmark::State& state) {
  FluidBankSynth synth(UnitTerms{kBenchRate});
  // The bank and the quality are set before the first note is played.
  applySetting(synth, {BankSynth::stateWithBank(kBenchBank, BankSynth::kRefuse)});
  synth.setSound({.quality = int(state.range(0))});
  playAllVoices([&](int channel, int key) {
    synth.setInstrument(unsigned(channel), kOrgan);
    // A note-on carries its channel in the low four bits of the status byte: channel 3 gives 0x93.
    synth.sendMidi({0, uint8_t(0x90 | channel), uint8_t(key), 100});
  });
  float left[kBenchBlock], right[kBenchBlock];
  float* const outputs[] = {left, right};
  for (auto _ : state) synth.process({}, outputs, kBenchBlock, {});
}
BENCHMARK(bankSynth)->ArgName("quality")->Arg(3)->Arg(BankSynth::kBestQuality);

void plainFluidSynth(benchmark::State& state) {
  fluid_settings_t* settings = new_fluid_settings();
  // Effects are off and the rate is set before the synth is made from these settings.
  for (const char* off : {"synth.reverb.active", "synth.chorus.active"}) fluid_settings_setint(settings, off, 0);
  fluid_settings_setnum(settings, "synth.sample-rate", kBenchRate);
  fluid_synth_t* synth = new_fluid_synth(settings);
  fluid_synth_sfload(synth, kBenchBank, true);
  // For FluidSynth, channel -1 means all channels.
  fluid_synth_set_interp_method(synth, -1, int(state.range(0)));
  playAllVoices([&](int channel, int key) {
    fluid_synth_program_change(synth, channel, kOrgan);
    fluid_synth_noteon(synth, channel, key, 100);
  });
  float left[kBenchBlock], right[kBenchBlock];
  for (auto _ : state) fluid_synth_write_float(synth, kBenchBlock, left, 0, 1, right, 0, 1);
  // Read after the loop, to show how many voices were still sounding; 256 is expected if each key
  // takes one voice.
  state.counters["voices"] = fluid_synth_get_active_voice_count(synth);
  // The synth uses the settings, so FluidSynth wants it deleted before them.
  delete_fluid_synth(synth);
  delete_fluid_settings(settings);
}
BENCHMARK(plainFluidSynth)->ArgName("order")->Arg(FLUID_INTERP_4THORDER)->Arg(FLUID_INTERP_7THORDER);

}  // namespace
}  // namespace platform
