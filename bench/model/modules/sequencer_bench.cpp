/*
 * Measures sequencers of three kinds, all driven by one clock. sequencers() does what they have in
 * common: it makes the modules, sets gate lengths and timing, and connects each to the clock; the
 * overload of fill() for the type puts the notes into a step. The clock starts only when all are
 * connected, and then passes of the whole rig are timed. The clock's own cost is part of the
 * result, which weighs more with one sequencer than with 64.
 */
#include <benchmark/benchmark.h>

#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/modules/sequencers/poly/poly_note.h"
#include "support/module_rig.h"

namespace quarlo_module {
namespace {

void fill(MonoNote& notes, unsigned step) {  // a note and a controller
  notes.setIntParamById(kMnCcNumID, 0, 74);
  notes.setFloatParamById(kMnCc1ID, step, float(step) / 16);
}
void fill(PolyNote& notes, unsigned step) {
  // A chord of four notes on every step, so 64 sequencers have 4,096 notes in their patterns.
  for (int note : {60, 64, 67, 71}) notes.setNoteValue(int(step), note);
}
void fill(DrumSeq& drums, unsigned step) {
  // Size and channels don't depend on the step; setting them anew for each one changes nothing.
  drums.setProperty(quarlo_event::kPropModuleSize, 0, Integer::newInteger(drums.mm(), DrumSeq::kMaxTracks), nullptr);
  for (int track = 0; track < DrumSeq::kMaxTracks; ++track) {
    drums.setIntParamById(DrumSeq::kTrackChannel, unsigned(track), track + 1);
    drums.setFloatParamById(DrumSeq::velocityParamIdForTrack(track), step, 0.5f);
  }
}

// Blocks of 512 frames with every step full and humanized: how much of each block's time passes while it is made.
template <class Type>
void sequencers(benchmark::State& state) {
  ModuleRig rig(44100, 512);
  GrooveClock* clock = rig.add(rig.newModule<GrooveClock>());
  for (int64_t i = 0; i < state.range(0); ++i) {
    Type* notes = rig.newModule<Type>();
    for (unsigned step = 0; step < 16; ++step) {
      notes->setFloatParamById(kNsGateLenID, step, 0.5f);
      fill(*notes, step);
    }
    notes->setIntParamById(kNsStepLengthModeID, kStepLengthByTable);
    notes->setFloatParamById(kNsHumanizeID, 0.5f);
    rig.add(notes);
    notes->addPortRefParam(kSeqClockInPortID, clock->getPort(kClockPort, kOutputPort, 0)->getPortRef());
    notes->updateConnections(kSeqClockInPortID);
  }
  clock->start();
  for (auto _ : state) {
    rig.context->setTransportRunning(true);
    rig.pass();
  }
  rig.reportShareOfTime(state);
}
BENCHMARK(sequencers<MonoNote>)->Arg(1)->Arg(64);
BENCHMARK(sequencers<PolyNote>)->Arg(64);
BENCHMARK(sequencers<DrumSeq>)->Arg(64);

}  // namespace
}  // namespace quarlo_module
