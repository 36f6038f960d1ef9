// The reverb and the pitch shifter are each to take less than 2% of the time, in blocks of 256 frames at 48 kHz.
#include <benchmark/benchmark.h>

#include <random>

#include "model/nodes/effects/stereo_effects.h"

namespace quarlo_node {
namespace {

// Times one processor on noise, a frame at a time, after it has been prepared for the rate and
// given its settings.
template <class Processor>
void runEffect(benchmark::State& state, const typename Processor::Settings& settings) {
  constexpr double kRate = 48000;
  constexpr size_t kBlock = 256;
  Processor processor;
  processor.prepare(kRate);
  processor.set(settings);
  // 25,600 frames, made before the clock starts. The generator has its default seed, so each run
  // hears the same noise.
  std::vector<StereoFrame> noise(100 * kBlock);
  std::minstd_rand chance;
  for (StereoFrame& frame : noise)
    for (float& sample : frame) sample = std::uniform_real_distribution(-0.5f, 0.5f)(chance);
  size_t frames = 0;
  for (auto _ : state)
    for (size_t i = 0; i < kBlock; ++i) benchmark::DoNotOptimize(processor.process(noise[frames++ % noise.size()]));
  // The inverted rate is computing time divided by the length of the sound made: 0.02 means 2%.
  // `frames` counts on over all iterations and is wrapped only where it picks the noise.
  state.counters["share of the time"] =
      benchmark::Counter(double(frames) / kRate, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void reverb(benchmark::State& state) {
  runEffect<RoomReverb>(
      state,
      {50, 35, 0.0149f, 0.001f, {0.0147f, 0.655f, 0, 0.396f}, {0.15f, 0.68f, 0.641f, 0.585f}, 1.23f, 0.4f, 800, 3, 0});
}
BENCHMARK(reverb);

void pitchShifter(benchmark::State& state) { runEffect<PitchShifter>(state, {50, float(state.range(0))}); }
BENCHMARK(pitchShifter)->ArgName("cents")->Arg(-1200)->Arg(700)->Arg(1200);

void dynamics(benchmark::State& state) { runEffect<DynamicsProcessor>(state, {-35, 30, 1, -100, 0.03f, 0.003f, 0}); }
BENCHMARK(dynamics);

}  // namespace
}  // namespace quarlo_node
