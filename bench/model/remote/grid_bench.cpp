/*
 * Runs a whole application on a hand-driven audio device and times its parts separately. PadStage
 * sets up a session with a note sequencer and, on request, a pad controller. Its run() renders a
 * block, gives the dispatcher a pass and then the application one, and adds the time of the first
 * two to public sums. The benchmarks warm a stage up, clear the sums they report and divide them
 * by the iterations at the end.
 */
#include <benchmark/benchmark.h>

#include "model/dispatcher/application.h"
#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/remote_events.h"
#include "platform/host_time.h"
#include "support/quiet_log.h"
#include "support/scratch_folder.h"

// What a pad controller costs: the engine's pass of 64 frames with a sequencer on sixteenths, with its edit page on the
// pads and without; and the dispatcher's work for one whole page, from the request to the last byte.
namespace quarlo_model {
namespace {

class PadStage {
 public:
  explicit PadStage(bool withGrid) {
    using namespace quarlo_event;
    app.createSession("Song");
    source = midi->addSource("Pads");
    lights = midi->addDestination("Pads");
    run();
    Session& project = *app.getEngine().getSession(0);
    {
      Domain& window = app.getUi();
      const quarlo_base::DomainScope scope(window);
      const entityId from = window.getEntityId(), to = app.getDispatcher().getEntityId();
      auto* add =
          ModelEditCommand::newCreateModuleCmd(window.mm(), String::newFromCString(window.mm(), "Qz05_MonoNote"), from,
                                               to, project.getGroup(1)->getEntityId(), 0);
      // The module is to stand at index 1, where getModule(1) looks for it below.
      add->setIndex(1);
      window.sendCommand(add);
      ControllerSpec* spec = newControllerSpec(window.mm(), kLpad2Setup);
      // The name is also that of the MIDI source and destination made above, so the controller's
      // input and output refer to those two ports.
      spec->name = spec->uuid = String::newFromCString(window.mm(), "Pads");
      spec->setMidiInputName(0, spec->name);
      spec->setMidiOutputName(0, spec->name);
      if (withGrid)
        window.sendMessage(
            StandardMessage::newStandardMsg(window.mm(), kRmUpdateRunningCtlrSpec, from, to, nullptr, spec));
      window.finishPass();
    }
    // The command and the message have only been sent so far. These passes let them be carried out
    // before the first pad is tapped and the module is looked up.
    run();
    tap(kFirstPad);
    run();
    const quarlo_base::DomainScope scope(app.getEngine());
    project.getGroup(1)->getModule(1)->setAllIndexedParamsById(quarlo_module::kNsGateLenID, 0.5f);
    project.getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRunState, 1);
  }

  void tap(uint8_t note) {
    // A note-on with velocity 0 counts as a note-off in MIDI, so each tap is a press and a
    // release.
    for (const uint8_t velocity : {127, 0}) midi->play(source, std::array<uint8_t, 3>{0x90, note, velocity});
  }
  void run(int passes = 32) {
    for (int i = 0; i < passes; ++i) {
      // The last reading is taken before app.pass(), so the application's own pass is in neither
      // sum. One pass of 64 frames at 48 kHz stands for 1.33 ms of sound.
      const uint64_t start = platform::hostTime();
      device.run(64);
      const uint64_t rendered = platform::hostTime();
      app.getDispatcher().pass(0);
      engineNs += rendered - start;
      dispatcherNs += platform::hostTime() - rendered;
      app.pass();
      messages += midi->sent(lights).size();
    }
  }

  static constexpr uint8_t kFirstPad = 81, kFirstScene = 89;
  uint64_t engineNs = 0, dispatcherNs = 0, messages = 0;

 private:
  Surroundings surroundings() {
    // The initializer of app calls this. The plain pointer is kept first, because the ports
    // themselves move into the application.
    auto ports = std::make_unique<platform::LocalMidi>();
    midi = ports.get();
    return {platform::Settings(folder / "settings"), std::move(ports), {{1, "Card", 2, 2, {48000}}}};
  }

  // The order of these members matters: surroundings() uses folder and sets midi while app is
  // being made. Were midi declared after app, its initializer would set it back to null. The
  // device needs the engine of app, so it comes later and goes first.
  ScratchFolder folder;
  platform::LocalMidi* midi = nullptr;
  Application app{surroundings()};
  platform::ManualAudio device{app.getEngine(), 2, 2, 48000};
  uint32_t source = 0, lights = 0;
};

void passWithGrid(benchmark::State& state) {
  PadStage stage(state.range(0));
  stage.run(200);
  stage.engineNs = 0;
  // The benchmark's own time covers the dispatcher and the application too; engine_us holds the
  // rendering alone.
  for (auto _ : state) stage.run(1);
  state.counters["engine_us"] = double(stage.engineNs) / 1e3 / double(state.iterations());
}
BENCHMARK(passWithGrid)->ArgName("grid")->Arg(0)->Arg(1);

void gridRedraw(benchmark::State& state) {
  constexpr int kPassesUntilShown = 6;
  PadStage stage(true);
  stage.run(200);
  stage.dispatcherNs = stage.messages = 0;
  for (auto _ : state) {
    stage.tap(PadStage::kFirstScene);
    // The counters add up these six passes, so they give the cost of one tap and not of one pass.
    stage.run(kPassesUntilShown);
  }
  state.counters["dispatcher_us"] = double(stage.dispatcherNs) / 1e3 / double(state.iterations());
  state.counters["messages"] = double(stage.messages) / double(state.iterations());
}
BENCHMARK(gridRedraw);

}  // namespace
}  // namespace quarlo_model
