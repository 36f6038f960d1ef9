/*
 * Runs the program around an EngineCore: the constructor opens the audio and links the domains,
 * and start() sets the audio, the dispatcher and the recorder going. The dispatcher and the
 * recorder each get a pass thread, while the user interface's domain moves on when someone calls
 * pass(). Requests such as opening a session become commands from that domain to the dispatcher.
 * The destructor ends the threads and the audio before it unlinks the domains.
 */
#include "model/dispatcher/application.h"

#include "model/runtime/events/model_edit.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;

namespace {
unsigned productFlags(const Surroundings& around) {
  return kApplicationProduct | (around.hostsDevices() ? unsigned(kReWireMixerProduct) : 0);
}

Surroundings&& telling(const Application::Status& status, Surroundings&& surroundings) {
  if (status) surroundings.status = status;
  return std::move(surroundings);
}
}  // namespace

Application::Application(Surroundings surroundings, const Status& status)
    : core_(productFlags(surroundings), telling(status, std::move(surroundings))),
      ui_(uiMemory_, quarlo_base::kUiDomain),
      audio_(core_.engine) {
  if (status) status("Starting Render Engine");
  // openAudio() reads devices and preferences from the dispatcher, so core_ must exist by now;
  // connect() in turn needs the stream facts that it returns.
  core_.connect(openAudio(), &ui_);
}

platform::StreamFacts Application::openAudio() {
  const AudioDevices& devices = getDispatcher().getAudioDevices();
  const UserPrefs& prefs = *getDispatcher().getUserPrefs();
  const platform::Settings& settings = getDispatcher().getSettings();
  const bool hasRate = settings.number("AudioSampleRate") && !settings.flag("IgnoreAudioPrefs").value_or(false);
  // An offline output that was chosen stays. If it is merely what is left without a choice, the
  // first device to come is taken.
  const bool nothingThere = devices.getAudioOutputDeviceId() == platform::kOfflineDevice && !devices.isOutputChosen();
  return audio_.open(nothingThere ? AudioHost::kFirstToCome : devices.getAudioOutputDeviceId(),
                     devices.getAudioInputDeviceId(), unsigned(prefs.audioBufferSize),
                     hasRate ? unsigned(prefs.audioSampleRate) : 0);
}

Application::~Application() {
  dispatcherThread_ = nullptr;  // it supervises the audio
  audio_.stopAudio();
  recorderThread_ = nullptr;
  core_.disconnect();
}

void Application::start() {
  using std::chrono::milliseconds;
  constexpr int kLongestWaitMs = 1;  // for sockets; what a MIDI controller sends waits as long
  audio_.startAudio();
  core_.dispatcher.startSampleThread();
  dispatcherThread_ = std::make_unique<PassThread>(milliseconds(2), [this] {
    core_.dispatcher.pass(kLongestWaitMs);
    audio_.supervise();
    core_.dispatcher.getMidi().getSystem().lookForServer();
  });
  constexpr milliseconds kBetweenWrites{20};  // takes wait in the engine's queue
  recorderThread_ = std::make_unique<PassThread>(kBetweenWrites, [this] { core_.recorder.pass(); });
}

void Application::send(std::function<Command*()> make) {
  const DomainScope scope(ui_);
  // make() runs inside the scope, as it allocates from the memory of ui_. finishPass() then closes
  // a small pass, so the command need not wait for the next pass().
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
  // The unit helper's requests are served here, on the thread that calls pass(), and not on the
  // dispatcher's own.
  getDispatcher().getUnitHelper().handleRequests();
  ui_.handleAllEvents();
  ui_.finishPass();
}

}  // namespace quarlo_model
