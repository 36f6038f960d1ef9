#include <benchmark/benchmark.h>

#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/rack/port/patchbay.h"

namespace quarlo_module {
namespace {

// Blocks of 512 frames with a note, a controller and humanized timing on every step: how much of each block's time
// passes while it is made.
void sequencers(benchmark::State& state) {
  static const ModuleMeta* metas[] = {GrooveClock::createModuleMeta(), MonoNote::createModuleMeta()};
  benchmark::DoNotOptimize(metas);
  MemoryManager memory;
  quarlo_base::Domain domain(memory, quarlo_base::kEngineDomain);
  const quarlo_base::DomainScope scope(domain);
  {
    const Ref<RenderContext> context = RenderContext::newRenderContext(&memory, nullptr);
    context->setRates(44100, 8, 512);
    context->controlFrames = context->controlBufferLength;
    context->audioFrames = context->audioBufferLength;
    const Ref<Patchbay> patchbay = Patchbay::newPatchbay(&memory, context, nullptr, kPluginPatchbay);
    std::vector<Ref<StandardModule>> modules;
    const auto add = [&](StandardModule* module) {
      modules.push_back(module);
      module->setPatchbay(patchbay);
      module->preProdSetup(context);
      patchbay->addModule(module);
      module->initProductionData();
    };
    GrooveClock* clock = GrooveClock::newModule(&memory);
    add(clock);
    for (int64_t i = 0; i < state.range(0); ++i) {
      MonoNote* notes = MonoNote::newModule(&memory);
      for (unsigned step = 0; step < 16; ++step) {
        notes->setFloatParamById(238, step, 0.5f);
        notes->setFloatParamById(234, step, float(step) / 16);
      }
      notes->setIntParamById(433, 0);
      notes->setIntParamById(133, 0, 74);
      notes->setFloatParamById(567, 0.5f);
      add(notes);
      notes->addPortRefParam(28, clock->getPort(kClockPort, kOutputPort, 0)->getPortRef());
      notes->updateConnections(28);
    }
    clock->start();
    double seconds = 0;
    for (auto _ : state) {
      context->setTransportRunning(true);
      for (const Ref<StandardModule>& module : modules) {
        module->preRender(context);
        module->render(context);
        module->postRender(context);
      }
      context->sampleTime += 512;
      seconds += 512 / context->sampleRate;
      domain.finishPass();
    }
    state.counters["share of the time"] =
        benchmark::Counter(seconds, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    for (const Ref<StandardModule>& module : modules) module->removeFromDomain();
  }
  domain.finishPass();
}
BENCHMARK(sequencers)->ArgName("mono-note sequencers")->Arg(1)->Arg(64);

}  // namespace
}  // namespace quarlo_module
