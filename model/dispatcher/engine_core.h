#pragma once
#include <optional>

#include "model/dispatcher/engine_links.h"
#include "model/dispatcher/take_recorder.h"
#include "model/engine/app_engine.h"

namespace quarlo_model {

// The domains that play projects: what the program and the device inside another program have in common. Whoever owns
// it brings the threads, the audio and the windows.
class EngineCore {
  quarlo_base::MemoryManager dispatcherMemory_, recorderMemory_;
  quarlo_base::MemoryManager engineMemory_{1048576, true};  // locked: rendering never waits for a page

 public:
  EngineCore(unsigned productFlags, Surroundings&&);

  // Once, before the first pass of any of them: the engine gets its devices and ports, and all are linked.
  void connect(const platform::StreamFacts& audio, Domain* ui, Domain* midiScheduler = nullptr);
  void disconnect();  // after the last pass; before the two that were given end

  Dispatcher dispatcher;
  TakeRecorder recorder;
  AppEngine engine;

 private:
  std::optional<EngineLinks> links_;
};

}  // namespace quarlo_model
