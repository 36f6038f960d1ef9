#include <benchmark/benchmark.h>

#include "support/studio.h"

// A whole pass of the engine. "load" is the share of the block's time that it takes.
namespace quarlo_module {
namespace {

void renderPass(benchmark::State& state) {
  static const bool ready = (Studio::makeModuleTypes(), true);
  benchmark::DoNotOptimize(ready);
  Studio studio;
  const unsigned frames = unsigned(state.range(1));
  studio.start(48000, 2, frames);
  if (const auto stacks = unsigned(state.range(0)))
    studio.addSession<TestTone, TestTone, TestTone, TestTone, TestTone, TestTone>(stacks);
  studio.run(200);
  for (auto _ : state) studio.device->run(frames);
  state.counters["load"] = benchmark::Counter(
      double(frames) / 48000, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(renderPass)->ArgNames({"stacks", "frames"})->ArgsProduct({{0, 32}, {64, 256}});

}  // namespace
}  // namespace quarlo_module
