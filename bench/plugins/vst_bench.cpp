#include <benchmark/benchmark.h>

#include "hosts/edited_instance.h"
#include "hosts/vst_host.h"
#include "support/scratch_folder.h"

// A block of 256 frames through the library's entry point, with a sequence and a tone in each instance. "load" is the
// share of the block's time that one of them takes.
namespace quarlo_plugin {
namespace {

void vstBlock(benchmark::State& state) {
  const ScratchFolder home;
  setenv("HOME", home.path().c_str(), 1);
  for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) unsetenv(folder);
  const std::vector<uint8_t> stack = stateOfStackWith(kSequence | kTone);
  std::vector<std::unique_ptr<VstHost>> hosts(size_t(state.range(0)));
  for (auto& host : hosts) {
    host = std::make_unique<VstHost>(VST_LIBRARY);
    host->load(stack);
    host->play();
  }
  for (auto _ : state)
    for (const auto& host : hosts) host->render(256);
  state.counters["load"] =
      benchmark::Counter(double(hosts.size()) * 256 / VstHost::kRate,
                         benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(vstBlock)->ArgName("instances")->Arg(1)->Arg(40)->MinTime(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quarlo_plugin
