/*
 * Runs the whole program on devices that the test drives, so audio and windows advance only when
 * `run` is called. startProgram builds the application, then the audio device and the domain
 * scope, then the controllers; endProgram takes them down in reverse. The other methods act on the
 * running program and mostly settle afterwards, so that the engine and the windows have caught up
 * before the test looks.
 */
#include "oc_ctl/support/studio.h"

#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"

Studio::Studio() {
  addKVViewClasses();
  ViewLog::setLogLevel(5);
  KVViewManager::instance().makePortIcons();
  // Lets 0.1 seconds of audio pass after each event of the hand.
  hand.rest = [this] { settle(); };
}

Studio::~Studio() { endProgram(); }

void Studio::startProgram(const std::string& project) {
  auto devices = std::make_unique<platform::LocalMidi>();
  // Taken before the ownership moves to the application, so the pointer holds only as long as that
  // lives.
  midi = devices.get();
  midi->addDestination("Synth");
  keys = midi->addSource("Keys");
  // In the test's own folder, so that a second start finds the settings of the first.
  const platform::Settings settings(folder.path() + "/settings");
  quarlo_model::Surroundings around{settings, std::move(devices), {{1, "Card", 2, outputs, {unsigned(kSampleRate)}}}};
  if (makeUnits) around.units = makeUnits();
  application = std::make_unique<quarlo_model::Application>(std::move(around));
  device = std::make_unique<platform::ManualAudio>(application->getEngine(), 2, outputs, kSampleRate);
  scope = std::make_unique<quarlo_base::DomainScope>(application->getUi());
  program = ui::make<KCAppCtlr>(*application);
  program->start(project);
  settle();
  // The engine answers only so many of the panels' questions in a pass.
  for (int i = 0; i < 10 && program->sessionCtlr() && !session().window().visible(); ++i) settle();
}

void Studio::endProgram() {
  // May be called twice, as when a test ends the program and the destructor follows.
  if (!program) return;
  program = nullptr;
  scope = nullptr;
  device = nullptr;
  application = nullptr;
}

void Studio::saveProjectAs(const std::string& path) {
  hand.nameFileInDialog(path);
  program->saveProjectAs();
  settle();
}

// Builds everything anew, so references to editors, controllers or windows from before the call no
// longer hold.
void Studio::saveAndOpen(const std::string& name) {
  const std::string path = folder / (name + ".kmp");
  saveProjectAs(path);
  endProgram();
  startProgram(path);
  settle();
}

void Studio::run(double seconds) {
  // Whole passes only: a tick of 0.05 seconds would be 2205 frames, thus 34 passes of 64.
  const int passesPerTick = int(kSampleRate * KCMainCtlr::kTickSeconds / kFrames);
  // Rounded to the nearest tick, but at least one, so run(0) still moves the program on.
  for (int ticks = std::max(1, int(seconds / KCMainCtlr::kTickSeconds + 0.5)); ticks > 0; --ticks) {
    for (int i = 0; i < passesPerTick; ++i) {
      device->run(kFrames);
      application->getDispatcher().pass(0);
      application->getTakeRecorder().pass();
    }
    // Under a modal dialog the audio goes on, but the controllers get no events until it is
    // closed.
    if (!ui::App::modal()) program->handleDomainEvents();
  }
  ui::App::pump();
}

// The editor is looked up only after the pass is finished and the program has settled. The string
// must name a module that gets an editor in the current stack.
KCModuleCtlr& Studio::addModule(const std::string& refString) {
  rack().insertModuleWithRef(refString, -1, 0);
  program->finishPass();
  settle();
  return *editor(refString);
}

void Studio::playToOutput(KCModuleCtlr& module, unsigned audioOutParam) {
  using namespace quarlo_primitive;
  const PortRef output{kAudioPort, kInputPort, 0, int16_t(stack().groupOutEid().id)};
  program->sendCommand(quarlo_event::ParamChangeCommand::newParamChangeCmd(
      program->mm(), quarlo_event::kAddPortRef, program->eid(), module.moduleEid(), audioOutParam, 0, output, 0));
  settle();
}

void Studio::savePicture(const std::string& name) {
  settle();
  if (program->sessionCtlr()) savePicture(session().window(), name);
}

// Does nothing unless a folder for pictures is set, and doesn't settle first, unlike the variant
// above.
void Studio::savePicture(ui::Window& window, const std::string& name) {
  if (pictures().empty()) return;
  if (const auto picture = window.picture()) picture->save(pictures() + "/" + name + ".png");
}
