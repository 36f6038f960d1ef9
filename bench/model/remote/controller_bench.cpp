/*
 * Measures two things about a fader on a MIDI controller: the load that a flood of its events puts
 * on each thread, and the delay of a single move while a long file is read. Stage builds the whole
 * application without real devices and teaches it that controller 21 moves a stack's volume.
 * controllerFlood() then runs the passes of all threads in turn on one thread, while
 * controllerWhileAFileIsRead() gives the dispatcher a thread of its own and keeps to real time.
 * Clock gathers the times of both.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "model/dispatcher/application.h"
#include "model/media/recordings/sample_events.h"
#include "model/rack/stack_io/group_out.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/remote_events.h"
#include "model/runtime/primitive/param_value_array.h"
#include "platform/host_time.h"
#include "platform/sound_file.h"
#include "support/quiet_log.h"
#include "support/scratch_folder.h"

// What a fader costs that never rests, each thread's pass by itself: the engine's of 512 frames, the dispatcher's, five
// of which run meanwhile, and that of the windows. `told`: events that they get in a second.
namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::DomainScope;

class Stage {
 public:
  static constexpr unsigned kVolume = quarlo_module::GroupOut::kVolume;

  // Each step needs the one before to have gone through all threads, hence run() between them: the
  // session, the MIDI source, then the request to learn, and at last the event that is learned.
  Stage() {
    app.getUi().registerEventHandlerProc([this](quarlo_base::Event* event) {
      ++told;
      filesRead += event->getEventType() == kReadAudioFile;
    });
    app.createSession("Song");
    run();
    source = midi->addSource("Box");
    run();
    mix = app.getEngine().getSession(0)->getGroup(1)->getGroupOutModule();
    const entityId fader = mix->getEntityId();
    Domain& window = app.getUi();
    {
      const DomainScope scope(window);
      MemoryManager* mm = window.mm();
      ControllerSpec* spec = newControllerSpec(mm, 21);
      // The spec bears the name of the MIDI source, "Box", and names it as its input, which ties
      // the two together.
      spec->name = spec->uuid = quarlo_base::String::newFromCString(mm, "Box");
      spec->setMidiInputName(0, spec->name);
      spec->setEventMeta(1, MidiEventMeta::newMidiCcMeta(mm, 21, 0));
      window.sendMessage(StandardMessage::newStandardMsg(mm, kRmUpdateRunningCtlrSpec, window.getEntityId(),
                                                         app.getDispatcher().getEntityId(), nullptr, spec));
      window.sendCommand(PropertyCommand::newLearnCmd(mm, kMidiLearnForParam, window.getEntityId(), fader, kVolume));
      // The window asks to hear of the fader's changes; these are what `told` is there to count.
      window.subscribeToPropertyChange(window.getEntityId(), fader, kPropChangedParams);
      window.finishPass();
    }
    run();
    // 0xB0 is a control change on the first channel, 21 the controller, 64 its value.
    midi->play(source, std::vector<uint8_t>{0xB0, 21, 64});  // it is learned
    run();
  }

  // Sixteen rounds, as a message may need several passes to get from one thread to another and
  // back.
  void run() {
    for (int i = 0; i < 16; ++i) {
      device.run(512);
      app.getDispatcher().pass(0);
      app.pass();
    }
  }

  const ScratchFolder folder;
  // Members are initialized in the order they stand in, so HOME points to the scratch folder
  // before the settings and the application are made. The change holds for the whole process.
  const std::string home = [this] {
    setenv("HOME", folder.path().c_str(), 1);
    return folder.path();
  }();
  platform::Settings settings{home + "/settings"};
  // The application owns it through the unique_ptr below; this pointer is only for playing events.
  platform::LocalMidi* midi = new platform::LocalMidi;
  Application app{Surroundings{settings, std::unique_ptr<platform::MidiSystem>(midi), {{1, "Card", 2, 4, {48000}}}}};
  platform::ManualAudio device{app.getEngine(), 2, 2, 48000};
  uint32_t source = 0;
  StandardModule* mix = nullptr;
  uint64_t told = 0, filesRead = 0;
};

class Clock {  // the usual time, that of one in a hundred, and the longest, in microseconds
 public:
  template <class F>
  void time(F pass) {
    const uint64_t begin = platform::hostTime();
    pass();
    times_.push_back(double(platform::hostTime() - begin) / 1000);
  }
  void report(benchmark::State& state, const std::string& name) {
    // Of 2,000 times in order, the counters show those at 1,000 and 1,980 and the last. There must
    // be at least one.
    std::ranges::sort(times_);
    state.counters[name + "_us"] = times_[times_.size() / 2];
    state.counters[name + "_p99"] = times_[times_.size() * 99 / 100];
    state.counters[name + "_max"] = times_.back();
  }

 private:
  std::vector<double> times_;
};

void controllerFlood(benchmark::State& state) {
  constexpr double kPassSeconds = 512 / 48000.0;
  constexpr int kDispatcherPasses = 5;
  // Built once and kept for all three rates, so the fader is learned only once; `told` has to
  // start from 0 each time.
  static Stage stage;
  const double perDispatcherPass = double(state.range(0)) * kPassSeconds / kDispatcherPasses;
  Clock engine, dispatcher, windows;
  double due = 0;
  uint8_t position = 0;
  stage.told = 0;
  for (auto _ : state) {
    for (int i = 0; i < kDispatcherPasses; ++i) {
      // The fraction is carried on. At 10,000 events a second 21.33 fall to each dispatcher pass,
      // so it gets 21, 21, then 22.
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
  // Counted against the time of the audio made, not the time the run took: 2,000 iterations stand
  // for 21.3 seconds.
  state.counters["told"] = double(stage.told) / (double(state.iterations()) * kPassSeconds);
}
BENCHMARK(controllerFlood)->ArgName("a_second")->Arg(0)->Arg(1000)->Arg(10000)->Iterations(2000);

std::string writeTenMinutes(const std::string& path) {
  constexpr unsigned kRate = 48000, kSeconds = 600;
  int status = 0;
  const auto file = platform::SoundFile::create(path, platform::SoundContainer::wave, 2, 16, kRate, status);
  const std::vector<float> second(kRate, 0.25f);
  const float* channels[] = {second.data(), second.data()};
  // The same second is written 600 times, and both channels share it, so little memory is needed
  // for some 115 MB of sound.
  for (unsigned i = 0; i < kSeconds; ++i) file->write(channels, kRate);
  return path;
}

void askForFile(Application& app, const std::string& path) {
  Domain& window = app.getUi();
  const DomainScope scope(window);
  MemoryManager* mm = window.mm();
  ArrayList *request = ArrayList::newArray(mm), *paths = ArrayList::newArray(mm);
  ParamValueArray* numbers = ParamValueArray::newArray(mm);
  for (int i = 0; i < 7; ++i) numbers->add(0);
  paths->add(String::newFromCString(mm, path));
  request->add(numbers);
  request->add(paths);
  // The window is named as the sender, so the answer comes back to it, where Stage counts it in
  // `filesRead`.
  window.sendMessage(StandardMessage::newStandardMsg(mm, kReadAudioFile, window.getEntityId(),
                                                     app.getDispatcher().getEntityId(), request));
  window.finishPass();
}

// kNobody asks for no file, though the sample thread still runs; kDispatcherItself leaves that
// thread unstarted.
enum Reader { kNobody, kSampleThread, kDispatcherItself };

// How long a move of the fader takes to reach its parameter while a file of ten minutes is read, all in real time with
// blocks of 64 frames. The program reads on the sample thread. Without a file it shows what the machine itself adds.
void controllerWhileAFileIsRead(benchmark::State& state, Reader reader) {
  using Time = std::chrono::steady_clock;
  constexpr std::chrono::nanoseconds kBlock(64 * 1'000'000'000ll / 48000);
  constexpr int kMovesWithoutFile = 400;
  Stage stage;
  const std::string path = writeTenMinutes(stage.home + "/long.wav");
  Dispatcher& dispatcher = stage.app.getDispatcher();
  if (reader != kDispatcherItself) dispatcher.startSampleThread();
  // Started when the stage is complete: from here on only this thread passes the dispatcher.
  // Declared after the stage, it also ends before it.
  const PassThread hub(std::chrono::milliseconds(2), [&] { dispatcher.pass(1); });
  Clock move;
  uint8_t position = 0;
  for (auto _ : state) {
    if (reader != kNobody) askForFile(stage.app, path);
    auto next = Time::now();
    const uint64_t before = stage.filesRead;
    // With a file, moves go on until its answer reaches the window, which happens in app.pass()
    // below.
    for (int moves = 0; reader == kNobody ? moves < kMovesWithoutFile : stage.filesRead == before; ++moves) {
      move.time([&] {
        const float volume = stage.mix->getFloatParamById(Stage::kVolume);
        stage.midi->play(stage.source, std::vector<uint8_t>{0xB0, 21, uint8_t(++position & 127)});
        // Ends only when the volume has changed, so every move must give a new value. The engine
        // runs once in each block, so delays are seen in steps of 1.33 ms.
        while (stage.mix->getFloatParamById(Stage::kVolume) == volume) {
          // Deadlines are counted from the first, so a late wake-up doesn't shift the blocks after
          // it.
          std::this_thread::sleep_until(next += kBlock);
          stage.device.run(64);
        }
      });
      stage.app.pass();
    }
  }
  move.report(state, "move");
}
// Most of this time is spent asleep, which processor time would not show.
BENCHMARK_CAPTURE(controllerWhileAFileIsRead, no_file, kNobody)->Iterations(5)->UseRealTime();
BENCHMARK_CAPTURE(controllerWhileAFileIsRead, sample_thread, kSampleThread)->Iterations(5)->UseRealTime();
BENCHMARK_CAPTURE(controllerWhileAFileIsRead, dispatcher, kDispatcherItself)->Iterations(5)->UseRealTime();

}  // namespace
}  // namespace quarlo_model
