/*
 * Checks that the engine's cost for each module stays the same as a stack grows. Busy has many
 * parameters but little work; renderStack() links such modules into a chain, each taking control
 * values and audio from the one before, and divides the time of a pass by their number. Equal
 * figures for 5, 50 and 500 modules mean that the rule holds.
 */
#include <benchmark/benchmark.h>

#include "model/rack/module/module_type.h"
#include "support/module_rig.h"

namespace quarlo_model {
namespace {

// Built at compile time, with the ids 1000 to 1199. The ids of the ports lie below that, so none
// is used twice.
constexpr auto kManyParams = [] {
  std::array<ParamDecl, 200> params{};
  for (unsigned i = 0; i < params.size(); ++i) params[i] = floatParam(1000 + i, "Value", kPfAssignable, 0, 1, 0.5f);
  return params;
}();

// Reads ten of its 200 parameters, and passes control values and audio on.
class Busy final : public ModuleType<Busy> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("busy"), "Busy", "Busy"}, "Busy", "Bench_Busy"};
  static constexpr auto kParams = extend(kManyParams, {portParam(83, "CV In", 0), portParam(254, "CV Out", 0),
                                                       portParam(192, "Audio In", 0), portParam(193, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, 83},
                                        {"CV Out", kCvPort, kOutputPort, 0, 254},
                                        {"Audio In", kAudioPort, kInputPort, 0, 192, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, 193, 2}};
  void render(RenderContext* context) override {
    float gain = 0;
    // Reads offsets 0, 20 and so on to 180, spread over the whole table. With each value at 0.5
    // the gain is 10 * 0.2 * 0.5 = 1, so the signal neither grows nor fades along 500 modules.
    for (unsigned i = 0; i < 10; ++i) gain += 0.2f * getFloatParamByOffset(i * 20);
    const float* cv = getMediaBuffer(context, kCvPort, kInputPort, 0)->cv();
    float* out = getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv();
    for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = cv[i] * gain;
    const MediaBufferAudio *in = getAudioBuffer(context, kInputPort, 0), *to = getAudioBuffer(context, kOutputPort, 0);
    for (unsigned c = 0; c < 2; ++c)
      for (unsigned i = 0; i < context->audioFrames; ++i) to->channel(c)[i] = in->channel(c)[i] * gain;
  }
};

// A chain of modules; the cost of a module must not depend on how many there are.
void renderStack(benchmark::State& state) {
  ModuleRig rig(48000, unsigned(state.range(1)));
  Busy* before = rig.add(rig.newModule<Busy>());
  for (int64_t i = 1; i < state.range(0); ++i) {
    Busy* module = rig.add(rig.newModule<Busy>());
    // 83 and 192 are the parameters behind Busy's two inputs; each is tied to the output of the
    // same type. The first module's inputs stay open.
    for (const auto& [paramId, type] : {std::pair(83u, kCvPort), std::pair(192u, kAudioPort)}) {
      module->addPortRefParam(paramId, before->getPort(type, kOutputPort, 0)->getPortRef());
      module->updateConnections(paramId);
    }
    before = module;
  }
  rig.pass();  // lets go of what the building has left
  for (auto _ : state) rig.pass();
  // Seconds for one module in one pass: 50 modules in 50 us show as 1 us.
  state.counters["per module"] = benchmark::Counter(
      double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(renderStack)->ArgNames({"modules", "frames"})->ArgsProduct({{5, 50, 500}, {64, 256, 512}});

}  // namespace
}  // namespace quarlo_model
