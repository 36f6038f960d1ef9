/*
 * Builds the program's domains, connects them to the audio, and runs them on threads of their own
 * once start() is called. The user interface's domain has no thread here: its owner calls pass(),
 * which handles the events that have arrived and then sends off what they led to. Sessions are
 * requested through send(), as commands from that domain to the dispatcher.
 */
#include "model/dispatcher/application.h"

#include "model/runtime/events/model_edit.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;

namespace {
// Puts the caller's progress callback in place only if there is one; otherwise the surroundings
// keep their own.
Surroundings&& telling(const Application::Status& status, Surroundings&& surroundings) {
  if (status) surroundings.status = status;
  return std::move(surroundings);
}
}  // namespace

Application::Application(Surroundings surroundings, const Status& status)
    : core_(kApplicationProduct, telling(status, std::move(surroundings))),
      ui_(uiMemory_, quarlo_base::kUiDomain),
      audio_(core_.engine) {
  if (status) status("Starting Render Engine");
  const AudioDevices& devices = getDispatcher().getAudioDevices();
  const auto frames = unsigned(getDispatcher().getUserPrefs()->audioBufferSize);
  core_.connect(audio_.open(devices.getAudioOutputDeviceId(), devices.getAudioInputDeviceId(), frames), &ui_);
}

// The order matters: the dispatcher's pass calls audio_.supervise(), so its thread ends before the
// audio stops. The recorder's thread ends before the domains are disconnected.
Application::~Application() {
  dispatcherThread_ = nullptr;  // it supervises the audio
  audio_.stopAudio();
  recorderThread_ = nullptr;
  core_.disconnect();
}

void Application::start() {
  using std::chrono::milliseconds;
  constexpr int kLongestWaitMs = 5;
  audio_.startAudio();
  dispatcherThread_ = std::make_unique<PassThread>(milliseconds(2), [this] {
    core_.dispatcher.pass(kLongestWaitMs);
    audio_.supervise();
  });
  recorderThread_ = std::make_unique<PassThread>(milliseconds(5), [this] { core_.recorder.pass(); });
}

// The command is made inside the scope of the user interface's domain, and finishPass() follows at
// once, so that it needn't wait for the next pass().
void Application::send(std::function<Command*()> make) {
  const DomainScope scope(ui_);
  ui_.sendCommand(make());
  ui_.finishPass();
}

void Application::createSession(const std::string& name) {
  send([&] {
    return ModelEditCommand::newCreateSessionCmd(&uiMemory_, String::newFromCString(&uiMemory_, name),
                                                 ui_.getEntityId(), getDispatcher().getEntityId(), 0);
  });
}

void Application::openSession(const std::string& path) {
  send([&] {
    return ModelEditCommand::newOpenSessionCmd(&uiMemory_, String::newFromCString(&uiMemory_, path), ui_.getEntityId(),
                                               getDispatcher().getEntityId(), 0);
  });
}

void Application::pass() {
  const DomainScope scope(ui_);
  ui_.handleAllEvents();
  ui_.finishPass();
}

}  // namespace quarlo_model
