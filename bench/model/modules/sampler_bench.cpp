// The live sampler in blocks of 512 frames at 48 kHz. Aims: eight stereo loops that overdub take under 2 % of a block,
// 128 voices without filter under 25 %.
#include <benchmark/benchmark.h>

#include "model/modules/samplers/live/multi_sampler.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "support/module_rig.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

// A module by itself, with noise on its first input. The rig brings what the dispatcher would.
class LiveSamplerRig : public SamplerIds, private ModuleRig {
 public:
  static constexpr unsigned kRate = 48000, kBlock = 512;

  // Builds the sampler by the commands it would get in the program: zones and buffers first, then
  // the sound for each buffer. Loop zones also switch their buffer to looper mode.
  LiveSamplerRig(unsigned buffers, unsigned zonesOfEach, ZoneType type) : ModuleRig(kRate, kBlock) {
    command(kDeleteZone, Integer::newInteger(mm(), 0), nullptr);
    for (unsigned i = 0; i < buffers; ++i) {
      // The sampler is taken to have its first buffer already, so only the later ones are added.
      if (i) command(kAddBuffer, nullptr, nullptr);
      sampler->setIntParamById(kLooperMode, i, type == kLoopZone);
      for (unsigned n = 0; n < zonesOfEach; ++n)
        command(kAddZone, ParamValueTriple::newPair(mm(), 0.f, 100.f, type), Integer::newInteger(mm(), int(i)));
    }
    add(sampler);
    sampler->setCurrPreset(0);
    for (unsigned i = 0; i < buffers; ++i) {
      auto* request = ParamValueArray::newArray(mm());
      // The serial tells the sampler which of its buffers the eight seconds of stereo noise are
      // for.
      request->set(kBlankBuffer, sampler->getBufferInfo(i)->serial);
      command(kAllocNGSampleBuffer, request, withNoise(MediaBufferAudioNg::newBuffer(mm(), 8 * kRate, 2)));
    }
    // Filled once; run() does not write to the input again.
    withNoise(sampler->getAudioBuffer(context, kInputPort, 0));
  }

  void run(benchmark::State& state) {
    for (auto _ : state) pass();
    reportShareOfTime(state);
  }

  // Initialized after the ModuleRig base, whose memory it needs, and before the constructor's
  // body, which uses it.
  MultiSampler* const sampler = newModule<MultiSampler>();

 private:
  // Handled at once in the calling thread, so the next line can rely on its effect.
  void command(unsigned type, Object* arg, Object* value) {
    sampler->handleEvent(StandardCommand::newStandardCmd(mm(), {}, {}, type, arg, value));
  }
};

void EightLoopsOverdub(benchmark::State& state) {
  LiveSamplerRig rig(8, 1, SamplerIds::kLoopZone);
  for (unsigned i = 0; i < 8; ++i) {
    rig.sampler->setFloatParamById(SamplerIds::kFeedback, i, float(state.range(0)));
    // The order counts: a loop is set playing first, then overdubbing.
    for (unsigned button : {SamplerIds::kPlay, SamplerIds::kOverdub}) rig.sampler->setIntParamById(button, i, 1);
  }
  rig.run(state);
}
BENCHMARK(EightLoopsOverdub)->ArgName("feedback")->Arg(100)->Arg(80);

void LiveSampler128Voices(benchmark::State& state) {
  LiveSamplerRig rig(1, SamplerIds::kMaxZones, SamplerIds::kFreeZone);
  for (unsigned zone = 0; zone < SamplerIds::kMaxZones; ++zone) {
    // Tunings go up in ones from -7.5, so none of them is 0.
    rig.sampler->setFloatParamById(SamplerIds::kCoarseTune, zone, float(zone) - 7.5f);
    rig.sampler->setFloatParamById(SamplerIds::kCrossFade, zone, float(state.range(0)) / 100);
    // Eight starts in every zone; the 128 voices come from 16 zones times 8.
    for (unsigned voice = 0; voice < 8; ++voice) rig.sampler->setIntParamById(SamplerIds::kPlay, zone, 1);
  }
  rig.run(state);
}
BENCHMARK(LiveSampler128Voices)->ArgName("crossfade")->Arg(0)->Arg(100);

}  // namespace
}  // namespace quarlo_module
