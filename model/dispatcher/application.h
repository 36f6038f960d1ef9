#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "model/dispatcher/engine_core.h"
#include "model/dispatcher/pass_thread.h"
#include "model/engine/audio_host.h"

namespace quarlo_model {

// The whole program but its windows: what the program starts first and ends last, and what tests play without a device,
// a display or a folder prepared. It needs none of them: a missing device gives way to one that plays to nobody.
//
// The thread that makes it is the user interface's: it runs passes of that domain with pass(), some 30 a second.
class Application {
 public:
  using Status = std::function<void(const char* text)>;
  explicit Application(Surroundings, const Status& = {});
  ~Application();

  // From here on everything runs by itself. Without it a test runs the passes of each domain by hand.
  void start();

  // A new project, or the one of that path: it renders soon afterwards, and the user interface hears of it.
  void createSession(const std::string& name);
  void openSession(const std::string& path);

  // Any thread but the engine's and the dispatcher's: what is not saved yet is auto-saved now. If the engine does not
  // answer within that time, the dispatcher does it alone. False: it could not be done. Nothing: it was not in time.
  std::optional<bool> keepWork(std::chrono::milliseconds patience);

  // What the user interface has been told since the last call goes to its entities, and what they said leaves.
  void pass();

  Domain& getUi() { return ui_; }
  Dispatcher& getDispatcher() { return core_.dispatcher; }
  TakeRecorder& getTakeRecorder() { return core_.recorder; }
  AppEngine& getEngine() { return core_.engine; }
  platform::StreamFacts getAudioFacts() const { return audio_.facts(); }  // the dispatcher's thread, once it runs

 private:
  platform::StreamFacts openAudio();
  void send(std::function<quarlo_event::Command*()>);

  quarlo_base::MemoryManager uiMemory_;
  EngineCore core_;
  Domain ui_;  // the domains end before any of their memory does
  AudioHost audio_;
  std::unique_ptr<PassThread> dispatcherThread_, recorderThread_;
};

}  // namespace quarlo_model
