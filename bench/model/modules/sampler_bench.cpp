// The live sampler in blocks of 512 frames at 48 kHz. Aims: eight stereo loops that overdub take under 2 % of a block,
// 128 voices without filter under 25 %.
#include <benchmark/benchmark.h>

#include <chrono>
#include <random>

#include "model/modules/samplers/live/multi_sampler.h"
#include "model/rack/port/patchbay.h"
#include "model/runtime/primitive/param_value_groups.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// A module by itself, with noise on its first input. The rig brings what the dispatcher would.
class LiveSamplerRig : public SamplerIds {
 public:
  static constexpr unsigned kRate = 48000, kBlock = 512;

  LiveSamplerRig(unsigned buffers, unsigned zonesOfEach, ZoneType type) {
    static const ModuleMeta* meta = MultiSampler::createModuleMeta();
    benchmark::DoNotOptimize(meta);
    context_->setRates(kRate, 8, kBlock);
    context_->controlFrames = context_->controlBufferLength;
    context_->audioFrames = kBlock;
    sampler = MultiSampler::newModule(&memory_);
    command(kDeleteZone, Integer::newInteger(&memory_, 0), nullptr);
    for (unsigned i = 0; i < buffers; ++i) {
      if (i) command(kAddBuffer, nullptr, nullptr);
      sampler->setIntParamById(kLooperMode, i, type == kLoopZone);
      for (unsigned n = 0; n < zonesOfEach; ++n)
        command(kAddZone, ParamValueTriple::newPair(&memory_, 0.f, 100.f, type), Integer::newInteger(&memory_, int(i)));
    }
    patchbay_ = Patchbay::newPatchbay(&memory_, context_, nullptr, kPluginPatchbay);
    sampler->setPatchbay(patchbay_);
    sampler->preProdSetup(context_);
    sampler->setCurrPreset(0);
    for (unsigned i = 0; i < buffers; ++i) {
      auto* request = ParamValueArray::newArray(&memory_);
      request->set(kBlankBuffer, sampler->getBufferInfo(i)->serial);
      command(kAllocNGSampleBuffer, request, withNoise(MediaBufferAudioNg::newBuffer(&memory_, 8 * kRate, 2)));
    }
    withNoise(sampler->getAudioBuffer(context_, kInputPort, 0));
  }
  ~LiveSamplerRig() {
    sampler->removeFromDomain();
    sampler = nullptr, patchbay_ = nullptr, context_ = nullptr;
    domain_.finishPass();
  }

  void run(benchmark::State& state) {
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) {
      sampler->preRender(context_);
      sampler->render(context_);
      sampler->postRender(context_);
      domain_.finishPass();
    }
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.counters["% of a block"] = 100 * taken.count() / (double(state.iterations()) * kBlock / kRate);
  }

 private:
  static MediaBufferAudio* withNoise(MediaBufferAudio* audio) {
    std::minstd_rand chance;
    for (unsigned c = 0; c < 2; ++c)
      for (float& sample : audio->frames(c)) sample = std::uniform_real_distribution(-0.1f, 0.1f)(chance);
    return audio;
  }
  void command(unsigned type, Object* arg, Object* value) {
    sampler->handleEvent(StandardCommand::newStandardCmd(&memory_, {}, {}, type, arg, value));
  }

  MemoryManager memory_;
  Domain domain_{memory_, quarlo_base::kEngineDomain};
  const DomainScope scope_{domain_};
  Ref<RenderContext> context_ = RenderContext::newRenderContext(&memory_, nullptr);
  Ref<Patchbay> patchbay_;

 public:
  Ref<MultiSampler> sampler;
};

void EightLoopsOverdub(benchmark::State& state) {
  LiveSamplerRig rig(8, 1, SamplerIds::kLoopZone);
  for (unsigned i = 0; i < 8; ++i) {
    rig.sampler->setFloatParamById(SamplerIds::kFeedback, i, float(state.range(0)));
    for (unsigned button : {SamplerIds::kPlay, SamplerIds::kOverdub}) rig.sampler->setIntParamById(button, i, 1);
  }
  rig.run(state);
}
BENCHMARK(EightLoopsOverdub)->ArgName("feedback")->Arg(100)->Arg(80);

void LiveSampler128Voices(benchmark::State& state) {
  LiveSamplerRig rig(1, SamplerIds::kMaxZones, SamplerIds::kFreeZone);
  for (unsigned zone = 0; zone < SamplerIds::kMaxZones; ++zone) {
    rig.sampler->setFloatParamById(SamplerIds::kCoarseTune, zone, float(zone) - 7.5f);
    rig.sampler->setFloatParamById(SamplerIds::kCrossFade, zone, float(state.range(0)) / 100);
    for (unsigned voice = 0; voice < 8; ++voice) rig.sampler->setIntParamById(SamplerIds::kPlay, zone, 1);
  }
  rig.run(state);
}
BENCHMARK(LiveSampler128Voices)->ArgName("crossfade")->Arg(0)->Arg(100);

}  // namespace
}  // namespace quarlo_module
