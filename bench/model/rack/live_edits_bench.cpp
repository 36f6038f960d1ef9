/*
 * Finds the worst delay that an edit causes in the engine, rather than the edit's own length.
 * longestPass() hands the stage a watcher that is given each pass to run, times it and keeps the
 * maximum, which becomes the time of the iteration. The edits are pairs of member functions, so
 * that one can serve as the measured step in one run and as preparation or clean-up in another.
 */
#include "support/live_edits.h"

#include <benchmark/benchmark.h>

#include <chrono>

// The longest pass of the engine while something is done to a stack that plays. A block of 64 frames lasts 1.3 ms.
namespace {

using Edit = void (LiveEdits::*)();

// `undo` brings the stack back to what it was, unwatched; `before` makes it ready.
void longestPass(benchmark::State& state, Edit before, Edit edit, Edit undo) {
  using Clock = std::chrono::steady_clock;
  // One stage serves all iterations, so what an edit without `undo` leaves behind is there for the
  // next.
  LiveEdits stage;
  for (auto _ : state) {
    if (before) (stage.*before)();
    std::chrono::duration<double> longest{};
    stage.watch = [&](const auto& pass) {
      const auto begin = Clock::now();
      pass();
      // If passes take 40, 900 and 60 us, 900 stays. The type is named because the clock's
      // difference has another duration type.
      longest = std::max<decltype(longest)>(longest, Clock::now() - begin);
    };
    (stage.*edit)();
    // The watcher refers to `longest`, which ends with this iteration, and `undo` must not be
    // timed.
    stage.watch = nullptr;
    state.SetIterationTime(longest.count());
    if (undo) (stage.*undo)();
  }
}

void inMicroseconds(benchmark::internal::Benchmark* b) {
  // With a fixed count the library doesn't go on repeating whole edits until these short times add
  // up.
  b->UseManualTime()->Iterations(20)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(longestPass, addModule, nullptr, &LiveEdits::addModule, &LiveEdits::deleteModule)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, moveModule, nullptr, &LiveEdits::moveModule, nullptr)->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, deleteModule, &LiveEdits::addModule, &LiveEdits::deleteModule, nullptr)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, copyPreset, nullptr, &LiveEdits::copyPreset, &LiveEdits::deleteLastPreset)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, importMidi, nullptr, &LiveEdits::importMidi, nullptr)->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, shift128Chords, &LiveEdits::addChords, &LiveEdits::shiftChords, &LiveEdits::deleteModule)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, undoTheShift, &LiveEdits::addAndShiftChords, &LiveEdits::undoShift,
                  &LiveEdits::deleteModule)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, duplicateStack, nullptr, &LiveEdits::duplicateStack, &LiveEdits::deleteLastStack)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, deleteStack, &LiveEdits::duplicateStack, &LiveEdits::deleteLastStack, nullptr)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, openProject, &LiveEdits::fillAndCloseProject, &LiveEdits::openProject, nullptr)
    ->Apply(inMicroseconds);
BENCHMARK_CAPTURE(longestPass, closeProject, &LiveEdits::fillProject, &LiveEdits::closeProject, &LiveEdits::openProject)
    ->Apply(inMicroseconds);

}  // namespace
