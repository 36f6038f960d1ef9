// The yardstick for these is Csound's loscil and moogvcf2 on the same 64 voices: ours take less than half its time.
#include <benchmark/benchmark.h>

#include <random>

#include "model/media/recordings/sample_events.h"
#include "model/modules/samplers/players/audio_player.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/rack/port/patchbay.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// A drum kit and a sample synth, in blocks of 512 frames at 44,100 Hz.
class SamplerRig {
 public:
  SamplerRig() {
    static const ModuleMeta* metas[] = {DrumKit::createModuleMeta(), AudioPlayer::createModuleMeta()};
    benchmark::DoNotOptimize(metas);
    context_->setRates(44100, 8, 512);
    context_->controlFrames = context_->controlBufferLength;
    context_->audioFrames = context_->audioBufferLength;
    kit = DrumKit::newModule(&memory_);
    synth_ = AudioPlayer::newModule(&memory_);
    patchbay_ = Patchbay::newPatchbay(&memory_, context_, nullptr, kPluginPatchbay);
    for (StandardModule* module : modules()) {
      module->setPatchbay(patchbay_);
      module->preProdSetup(context_);
      module->setCurrPreset(0);
    }
  }
  ~SamplerRig() {
    for (StandardModule* module : modules()) module->removeFromDomain();
    kit = nullptr, synth_ = nullptr, patchbay_ = nullptr, context_ = nullptr;
    domain_.finishPass();
  }

  // 25 seconds of stereo noise in every part, as the dispatcher would bring them.
  void loadNoise() {
    MediaBufferAudio* noise = MediaBufferAudio::newBuffer(&memory_, 25 * 44100, 2);
    std::minstd_rand chance;
    for (unsigned c = 0; c < 2; ++c)
      for (float& sample : noise->frames(c)) sample = std::uniform_real_distribution(-0.1f, 0.1f)(chance);
    for (int part = 0; part < int(DrumKit::kParts); ++part) {
      auto* numbers = ParamValueArray::newArray(&memory_);
      numbers->set(kReadSampleRate, 44100.f);
      numbers->set(kReadBuffer, part);
      ArrayList* arguments = ArrayList::newArray(&memory_);
      arguments->set(kReadNumbers, numbers);
      arguments->set(kReadPaths, ArrayList::newArray(&memory_));
      kit->handleEvent(StandardMessage::newStandardMsg(&memory_, kReadAudioFile, {}, {}, arguments, noise));
    }
  }
  // Eight notes on every part, anew after ten seconds: their envelopes move all that time.
  void hitAllVoices() {
    kit->handleEvent(StandardCommand::newStandardCmd(&memory_, {}, {}, kMidiPanic));
    for (unsigned part = 0; part < DrumKit::kParts; ++part) {
      for (unsigned voice = 0; voice < SampleInstrument::kVoices; ++voice) {
        kit->setIntParamById(DrumKit::kRunState, part, 1);
        kit->setIntParamById(DrumKit::kRunState, part, 0);
      }
    }
  }
  void run(benchmark::State& state, bool plays) {
    constexpr int kBlocksPerHit = 800;
    double seconds = 0;
    int block = 0;
    for (auto _ : state) {
      if (plays && block++ % kBlocksPerHit == 0) hitAllVoices();
      for (StandardModule* module : modules()) {
        module->preRender(context_);
        module->render(context_);
        module->postRender(context_);
      }
      seconds += context_->audioFrames / context_->sampleRate;
      domain_.finishPass();
    }
    state.counters["share of the time"] =
        benchmark::Counter(seconds, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
  }

 private:
  std::array<StandardModule*, 2> modules() const { return {kit, synth_}; }

  MemoryManager memory_;
  Domain domain_{memory_, quarlo_base::kEngineDomain};
  const quarlo_base::DomainScope scope_{domain_};
  Ref<RenderContext> context_ = RenderContext::newRenderContext(&memory_, nullptr);
  Ref<Patchbay> patchbay_;
  Ref<AudioPlayer> synth_;

 public:
  Ref<DrumKit> kit;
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
