#include <benchmark/benchmark.h>

#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/poly/poly_note.h"
#include "model/rack/port/patchbay.h"

namespace quarlo_module {
namespace {

void fill(MonoNote& notes, unsigned step) {  // a note and a controller
  notes.setIntParamById(kMnCcNumID, 0, 74);
  notes.setFloatParamById(kMnCc1ID, step, float(step) / 16);
}
void fill(PolyNote& notes, unsigned step) {
  for (int note : {60, 64, 67, 71}) notes.setNoteValue(int(step), note);
}
void fill(DrumSeq& drums, unsigned step) {
  drums.setProperty(quarlo_event::kPropModuleSize, 0, Integer::newInteger(drums.mm(), DrumSeq::kMaxTracks), nullptr);
  for (int track = 0; track < DrumSeq::kMaxTracks; ++track) {
    drums.setIntParamById(DrumSeq::kTrackChannel, unsigned(track), track + 1);
    drums.setFloatParamById(DrumSeq::velocityParamIdForTrack(track), step, 0.5f);
  }
}

// Blocks of 512 frames with every step full and humanized: how much of each block's time passes while it is made.
template <class Type>
void sequencers(benchmark::State& state) {
  static const ModuleMeta* metas[] = {GrooveClock::createModuleMeta(), Type::createModuleMeta()};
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
      Type* notes = Type::newModule(&memory);
      for (unsigned step = 0; step < 16; ++step) {
        notes->setFloatParamById(kNsGateLenID, step, 0.5f);
        fill(*notes, step);
      }
      notes->setIntParamById(kNsStepLengthModeID, kStepLengthByTable);
      notes->setFloatParamById(kNsHumanizeID, 0.5f);
      add(notes);
      notes->addPortRefParam(kSeqClockInPortID, clock->getPort(kClockPort, kOutputPort, 0)->getPortRef());
      notes->updateConnections(kSeqClockInPortID);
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
BENCHMARK(sequencers<MonoNote>)->Arg(1)->Arg(64);
BENCHMARK(sequencers<PolyNote>)->Arg(64);
BENCHMARK(sequencers<DrumSeq>)->Arg(64);

}  // namespace
}  // namespace quarlo_module
