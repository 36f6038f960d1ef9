#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "model/dispatcher/application.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/remote_events.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/property.h"
#include "platform/host_time.h"

// What a fader costs that never rests, each thread's pass by itself: the engine's of 512 frames, the dispatcher's, five
// of which run meanwhile, and that of the windows. `told`: events that they get in a second.
namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::DomainScope;

class Stage {
 public:
  Stage() {
    app.getUi().registerEventHandlerProc([this](quarlo_base::Event*) { ++told; });
    app.createSession("Song");
    run();
    source = midi->addSource("Box");
    run();
    const entityId fader = app.getEngine().getSession(0)->getGroup(1)->getGroupOutModule()->getEntityId();
    constexpr unsigned kVolume = 437;
    Domain& window = app.getUi();
    {
      const DomainScope scope(window);
      MemoryManager* mm = window.mm();
      ControllerSpec* spec = newControllerSpec(mm, 21);
      spec->name = spec->uuid = quarlo_base::String::newFromCString(mm, "Box");
      spec->setMidiInputName(0, spec->name);
      spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(mm, 21, 0));
      window.sendMessage(StandardMessage::newStandardMsg(mm, kRmUpdateRunningCtlrSpec, window.getEntityId(),
                                                         app.getDispatcher().getEntityId(), nullptr, spec));
      window.sendCommand(PropertyCommand::newLearnCmd(mm, kMidiLearnForParam, window.getEntityId(), fader, kVolume));
      window.subscribeToPropertyChange(window.getEntityId(), fader, kPropChangedParams);
      window.finishPass();
    }
    run();
  }
  ~Stage() { std::filesystem::remove_all(home); }

  void run() {
    for (int i = 0; i < 16; ++i) {
      device.run(512);
      app.getDispatcher().pass(0);
      app.pass();
    }
  }

  const std::string home = [] {
    std::string folder = std::filesystem::temp_directory_path() / "controller-bench-XXXXXX";
    if (!mkdtemp(folder.data())) std::abort();
    setenv("HOME", folder.c_str(), 1);
    return folder;
  }();
  platform::Settings settings{home + "/settings"};
  platform::LocalMidi* midi = new platform::LocalMidi;
  Application app{Surroundings{settings, std::unique_ptr<platform::MidiSystem>(midi), {{1, "Card", 2, 4, {48000}}}}};
  platform::ManualAudio device{app.getEngine(), 2, 2, 48000};
  uint32_t source = 0;
  uint64_t told = 0;
};

class Clock {  // the usual time of a pass, and that of one in a hundred, in microseconds
 public:
  template <class F>
  void time(F pass) {
    const uint64_t begin = platform::hostTime();
    pass();
    times_.push_back(double(platform::hostTime() - begin) / 1000);
  }
  void report(benchmark::State& state, const std::string& name) {
    std::ranges::sort(times_);
    state.counters[name + "_us"] = times_[times_.size() / 2];
    state.counters[name + "_p99"] = times_[times_.size() * 99 / 100];
  }

 private:
  std::vector<double> times_;
};

void controllerFlood(benchmark::State& state) {
  constexpr double kPassSeconds = 512 / 48000.0;
  constexpr int kDispatcherPasses = 5;
  static Stage stage;
  const double perDispatcherPass = double(state.range(0)) * kPassSeconds / kDispatcherPasses;
  Clock engine, dispatcher, windows;
  double due = 0;
  uint8_t position = 0;
  stage.told = 0;
  for (auto _ : state) {
    for (int i = 0; i < kDispatcherPasses; ++i) {
      for (due += perDispatcherPass; due >= 1; --due)
        stage.midi->play(stage.source, std::vector<uint8_t>{0xB0, 21, uint8_t(++position & 127)});
      dispatcher.time([] { stage.app.getDispatcher().pass(0); });
    }
    engine.time([] { stage.device.run(512); });
    windows.time([] { stage.app.pass(); });
  }
  engine.report(state, "engine");
  dispatcher.report(state, "dispatcher");
  windows.report(state, "windows");
  state.counters["told"] = double(stage.told) / (double(state.iterations()) * kPassSeconds);
}
BENCHMARK(controllerFlood)->ArgName("a_second")->Arg(0)->Arg(1000)->Arg(10000)->Iterations(2000);

}  // namespace
}  // namespace quarlo_model
