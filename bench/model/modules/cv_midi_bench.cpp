/*
 * Measures what modules that work on control values and MIDI cost when their inputs never rest.
 * One source module makes a moving signal and a dense stream of notes; fed() takes the modules it
 * is given by name from the library, ties their CV and MIDI inputs to that source and times passes
 * of the whole rig. The source alone and a bare loop give figures to set the others against.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "model/library/module_library.h"
#include "model/rack/module/module_type.h"
#include "model/runtime/events/midi_event.h"
#include "support/module_rig.h"

namespace quarlo_model {
namespace {

// A control signal that never stands, and 1,000 notes a second.
class Restless final : public ModuleType<Restless> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("rstl"), "Restless", "Restless"}, "Restless", "Bench_Restless"};
  enum Param : unsigned { kCvOut = 254, kMidiOut = 188 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kCvOut, "CV", 0), portParam(kMidiOut, "MIDI", 0)});
  static constexpr PortDecl kPorts[] = {{"CV", kCvPort, kOutputPort, 0, kCvOut},
                                        {"MIDI", kMidiPort, kOutputPort, 0, kMidiOut}};
  void render(RenderContext* context) override {
    // Control frames come at an eighth of the audio rate, 6,000 a second here, so six of them to a
    // note make the 1,000 notes.
    constexpr unsigned kFramesPerNote = 6;
    for (unsigned i = 0; i < context->controlFrames; ++i, ++frame_) {
      // Climbs from -1 to 0.998 in 1,000 frames and starts over. frame_ runs on from block to
      // block, so the ramp doesn't break at a block's edge.
      cvOf(context, kCvOut)[i] = float(frame_ % 1000) / 500 - 1;
      if (frame_ % (kFramesPerNote / 2)) continue;
      const unsigned type = frame_ % kFramesPerNote ? quarlo_event::kNoteOff : quarlo_event::kNoteOn;
      // Frames 0 and 3 both give note 36, so each note-off meets its own note-on. Frame 6 begins
      // note 37, and after 83 comes 36 again.
      const auto note = float(36 + frame_ / kFramesPerNote % 48);
      addMidiOutputEvent(midiOf(context, kMidiOut), i, MidiEvent::newMidiEvent(mm(), type, 0, note, 0.5f));
    }
  }

 private:
  unsigned frame_ = 0;
};

// Blocks of 512 frames at 48,000 Hz, every input of every module fed: how much of each block's time passes.
void fed(benchmark::State& state, std::vector<std::string> types) {
  ModuleRig rig(48000, 512);
  StandardModule* source = rig.add(rig.newModule<Restless>());
  for (const LibraryCategory& category : libraryCategories()) {
    for (const LibraryEntry& entry : category.entries) {
      // The comparison leaves out the first five characters of the reference. A name that matches
      // nothing is passed over without an error; only the "modules" counter, which leaves out the
      // source, then shows too few.
      if (!std::ranges::count(types, std::string(entry.refString).substr(5))) continue;
      const ModuleMeta* meta = lookupModuleMetaByRef(entry.refString);
      StandardModule* module = rig.add(entry.kind->make(rig.mm(), meta ? meta : entry.kind->describe()));
      for (const auto& [type, out] : {std::pair{kCvPort, Restless::kCvOut}, {kMidiPort, Restless::kMidiOut}})
        for (unsigned i = 0; i < module->getNumPorts(type, kInputPort); ++i)
          if (Port* input = module->getPort(type, kInputPort, i)) source->addPortRefParam(out, input->getPortRef());
    }
  }
  source->updateConnections();
  for (auto _ : state) rig.pass();
  state.counters["modules"] = double(rig.modules.size() - 1);
  rig.reportShareOfTime(state);
}

// What the arithmetic of the simplest modules costs by itself, over the control frames of such a block.
void aPlainLoop(benchmark::State& state) {
  std::vector<float> in(512 / 8, 0.5f), out(in.size());
  float scale = 2, offset = 1;
  for (auto _ : state) {
    // The compiler must take it that `scale` may have changed, and below that `out` is read.
    // Otherwise it could drop a loop whose result nobody uses.
    benchmark::DoNotOptimize(scale);
    for (size_t i = 0; i < in.size(); ++i) out[i] = in[i] * scale + offset;
    benchmark::DoNotOptimize(out.data());
    benchmark::ClobberMemory();
  }
}

BENCHMARK_CAPTURE(fed, TheSourceAlone, {});
BENCHMARK_CAPTURE(fed, AModuleThatDoesNothing, {"CommentMod"});
BENCHMARK_CAPTURE(fed, ScaleAndOffset, {"ScaleOffset"});
BENCHMARK_CAPTURE(fed, BinaryOperator, {"BinaryOp"});
BENCHMARK(aPlainLoop);
BENCHMARK_CAPTURE(fed, AllForCvAndMidi,
                  {"BinaryOp",      "ButtonBox",     "CcGen",      "ClockOffset", "CvDelay",    "CvSwitch",
                   "Envelope",      "FaderBox",      "GateGen",    "Keyboard",    "MidiFilter", "MidiSwitch",
                   "MidiToCtl",     "MixerScope",    "NoteFilter", "NrpnGen",     "ParamMod",   "PelgScale",
                   "NoteProcessor", "NoteQuantizer", "ProgChange", "PitchBender", "SampleHold", "ScaleOffset",
                   "ProgQuantizer", "SigProc",       "TripleXY",   "UnaryOp",     "TernaryCond"});

}  // namespace
}  // namespace quarlo_model
