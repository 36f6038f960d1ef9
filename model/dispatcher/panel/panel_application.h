#pragma once
#include <atomic>
#include <chrono>
#include <memory>
#include <optional>
#include <set>

#include "model/dispatcher/panel/event_pipe.h"
#include "model/dispatcher/pass_thread.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_model {

// What the program has in the place of Application while a mixing host runs our device: no engine, no dispatcher, no
// audio or MIDI device. Its windows are the device's panel.
//
// To the windows' domain nothing differs: a stand-in has the dispatcher's place, and carries all through the pipe.
class PanelApplication {
 public:
  // Null: no host runs the device, or it has a panel already, or it doesn't answer. `meanwhile` is called while
  // waiting.
  static std::unique_ptr<PanelApplication> attach(const std::function<void()>& meanwhile = {});
  explicit PanelApplication(std::unique_ptr<platform::PanelChannel>);
  ~PanelApplication();

  void start();     // from here on events come and go by themselves
  void exchange();  // without it, a test carries them by hand

  Domain& getUi() { return ui_; }
  const std::string& getDeviceProgram() const { return deviceProgram_; }  // the host's platform::processMark()
  bool isOfOurBuild() const;                                              // else each would misread what the other says

  // Any thread.
  bool isDeviceGone() const { return state_ == platform::ChannelState::broken; }
  bool takeQuitRequest() { return quitRequested_.exchange(false); }

 private:
  bool waitForGreeting(const std::function<void()>& meanwhile);
  void take(quarlo_base::Object* record);
  bool takeDescription(quarlo_base::Event*);  // false: it is something else

  const std::unique_ptr<platform::PanelChannel> channel_;
  EventPipe pipe_;
  quarlo_base::MemoryManager uiMemory_, standInMemory_;
  Domain ui_;
  KaleiDomain standIn_;
  const std::string deviceProgram_;
  std::optional<float> deviceBuild_;     // none: it has not greeted us yet
  std::set<std::string> typesOfDevice_;  // that only the device can describe
  std::atomic<platform::ChannelState> state_{platform::ChannelState::waiting};
  std::atomic<bool> quitRequested_{false};
  std::unique_ptr<PassThread> thread_;
};

}  // namespace quarlo_model
