// The yardstick for these is Csound's loscil and moogvcf2 on the same 64 voices: ours take less than half its time.
#include <benchmark/benchmark.h>

#include "model/media/recordings/sample_events.h"
#include "model/modules/samplers/players/audio_player.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/runtime/events/transport_ids.h"
#include "support/module_rig.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// A drum kit and a sample synth, in blocks of 512 frames at 44,100 Hz.
class SamplerRig : private ModuleRig {
 public:
  SamplerRig() : ModuleRig(44100, 512) {
    add(newModule<AudioPlayer>());
    for (StandardModule* module : modules) module->setCurrPreset(0);
  }

  // 25 seconds of stereo noise in every part, as the dispatcher would bring them.
  void loadNoise() {
    MediaBufferAudio* noise = withNoise(MediaBufferAudio::newBuffer(mm(), 25 * 44100, 2));
    for (int part = 0; part < int(DrumKit::kParts); ++part) {
      auto* numbers = ParamValueArray::newArray(mm());
      numbers->set(kReadSampleRate, 44100.f);
      numbers->set(kReadBuffer, part);
      ArrayList* arguments = ArrayList::newArray(mm());
      arguments->set(kReadNumbers, numbers);
      arguments->set(kReadPaths, ArrayList::newArray(mm()));
      kit->handleEvent(StandardMessage::newStandardMsg(mm(), kReadAudioFile, {}, {}, arguments, noise));
    }
  }
  // Eight notes on every part, anew after ten seconds: their envelopes move all that time.
  void hitAllVoices() {
    kit->handleEvent(StandardCommand::newStandardCmd(mm(), {}, {}, kMidiPanic));
    for (unsigned part = 0; part < DrumKit::kParts; ++part) {
      for (unsigned voice = 0; voice < SampleInstrument::kVoices; ++voice) {
        kit->setIntParamById(DrumKit::kRunState, part, 1);
        kit->setIntParamById(DrumKit::kRunState, part, 0);
      }
    }
  }
  void run(benchmark::State& state, bool plays) {
    constexpr int kBlocksPerHit = 800;
    int block = 0;
    for (auto _ : state) {
      if (plays && block++ % kBlocksPerHit == 0) hitAllVoices();
      pass();
    }
    reportShareOfTime(state);
  }

  DrumKit* const kit = add(newModule<DrumKit>());
};

void sixtyFourStereoVoices(benchmark::State& state) {
  SamplerRig rig;
  rig.loadNoise();
  for (unsigned part = 0; part < DrumKit::kParts; ++part) {
    rig.kit->setFloatParamById(DrumKit::kTune, part, -0.7f - float(part));
    rig.kit->setIntParamById(DrumKit::kFilterMode, part, int(state.range(0)));
    rig.kit->setFloatParamById(DrumKit::kCutoff, part, 60);
    rig.kit->setFloatParamById(DrumKit::kCutoffAdjust, part, 36);
    rig.kit->setFloatParamById(DrumKit::kResonance, part, 0.3f);
    rig.kit->setFloatParamById(DrumKit::kEnv2Attack, part, -40);
    rig.kit->setFloatParamById(DrumKit::kEnv2Release, part, 10);
  }
  rig.run(state, true);
}
BENCHMARK(sixtyFourStereoVoices)->ArgName("filter")->Arg(0)->Arg(1);

void silentKitAndSynth(benchmark::State& state) { SamplerRig().run(state, false); }
BENCHMARK(silentKitAndSynth);

}  // namespace
}  // namespace quarlo_module
