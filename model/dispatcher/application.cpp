#include "model/dispatcher/application.h"

#include "model/library/class_register.h"
#include "model/runtime/events/model_edit.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;

namespace {
Surroundings&& firstStep(Surroundings&& surroundings, const Application::Status& status) {
  if (status) surroundings.status = status;
  surroundings.status("Bootstrapping");
  registerClasses();
  return std::move(surroundings);
}
}  // namespace

Application::Application(Surroundings surroundings, const Status& status)
    : ui_(uiMemory_, quarlo_base::kUiDomain),
      dispatcher_(dispatcherMemory_, kApplicationProduct, firstStep(std::move(surroundings), status)),
      recorder_(recorderMemory_, *dispatcher_.getUserPrefs()),
      engine_(engineMemory_, *dispatcher_.getUserPrefs(), dispatcher_.getSettings()),
      audio_(engine_) {
  if (status) status("Starting Render Engine");
  {
    const DomainScope scope(dispatcher_);
    const UserPrefs& prefs = *dispatcher_.getUserPrefs();
    ui_.setLogLevel(dispatcher_.getLogLevel());
    const AudioDevices& devices = dispatcher_.getAudioDevices();
    const PatchbaySpec* patchbay = dispatcher_.getMasterPatchbaySpec();
    const auto device =
        audio_.open(devices.getAudioOutputDeviceId(), devices.getAudioInputDeviceId(), unsigned(prefs.audioBufferSize));
    engine_.setMidiEndpointMaps(dispatcher_.getMidi().getMidiInputEndpointMap(),
                                dispatcher_.getMidi().getMidiOutputEndpointMap());
    engine_.setupMidi(dispatcher_.getMidi().getSystem());
    engine_.setupForRendering(patchbay, device);
    dispatcher_.setEngine(engine_);
    dispatcher_.finishPass();
  }
  ui_.connectAsPrimaryToDomain(&dispatcher_, false, false);
  ui_.connectAsPrimaryToDomain(&recorder_, false, false);
  ui_.connectAsPrimaryToDomain(&engine_, false, false);
  dispatcher_.connectAsPrimaryToDomain(&engine_, true, true);
  dispatcher_.connectAsPrimaryToDomain(&recorder_, false, false);
  recorder_.connectAsPrimaryToDomain(&engine_, false, true);
}

Application::~Application() {
  dispatcherThread_ = nullptr;  // it supervises the audio
  audio_.stopAudio();
  recorderThread_ = nullptr;
  recorder_.disconnectAsPrimaryFromDomain(&engine_);
  dispatcher_.disconnectAsPrimaryFromDomain(&recorder_);
  dispatcher_.disconnectAsPrimaryFromDomain(&engine_);
  ui_.disconnectAsPrimaryFromDomain(&engine_);
  ui_.disconnectAsPrimaryFromDomain(&recorder_);
  ui_.disconnectAsPrimaryFromDomain(&dispatcher_);
}

void Application::start() {
  using std::chrono::milliseconds;
  constexpr int kLongestWaitMs = 5;
  audio_.startAudio();
  dispatcherThread_ = std::make_unique<PassThread>(milliseconds(2), [this] {
    dispatcher_.pass(kLongestWaitMs);
    audio_.supervise();
  });
  recorderThread_ = std::make_unique<PassThread>(milliseconds(5), [this] { recorder_.pass(); });
}

void Application::send(std::function<Command*()> make) {
  const DomainScope scope(ui_);
  ui_.sendCommand(make());
  ui_.finishPass();
}

void Application::createSession(const std::string& name) {
  send([&] {
    return ModelEditCommand::newCreateSessionCmd(&uiMemory_, String::newFromCString(&uiMemory_, name),
                                                 ui_.getEntityId(), dispatcher_.getEntityId(), 0);
  });
}

void Application::openSession(const std::string& path) {
  send([&] {
    return ModelEditCommand::newOpenSessionCmd(&uiMemory_, String::newFromCString(&uiMemory_, path), ui_.getEntityId(),
                                               dispatcher_.getEntityId(), 0);
  });
}

void Application::pass() {
  const DomainScope scope(ui_);
  ui_.handleAllEvents();
  ui_.finishPass();
}

}  // namespace quarlo_model
