// From the order to open a project until its window shows: before that, it asks the engine for all that it will show.
#include <benchmark/benchmark.h>

#include "model/dispatcher/application.h"
#include "model/library/stack_templates.h"
#include "oc_ctl/app/kc_app_ctlr.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "platform/ui/app.h"
#include "support/offscreen.h"
#include "support/scratch_folder.h"
#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"

namespace {

using namespace quarlo_model;

// 20 stacks with the 10 modules below make 200 modules, besides those that the templates bring.
constexpr int kStacks = 20;
constexpr const char* kModules[] = {"Qz05_MonoNote", "Qz05_NoteFilter", "Qz05_DualLfo",    "Qz05_Envelope",
                                    "Qz05_CtlSeq",   "Qz05_SampleKit",  "Qz05_AudioDelay", "Qz05_PingPong",
                                    "Qz05_PanVol",   "Qz05_CvAmp"};

void startWindows() {
  // The benchmark runs once for each buffer size, but the application object of the windows lives
  // on, so this setup is done the first time only.
  if (ui::App::running()) return;
  startWindowsOffscreen();
  addKVViewClasses();
  KVViewManager::instance().makePortIcons();
}

Surroundings withoutDevices(const std::string& folder, int frames) {
  const platform::Settings settings(folder + "/settings");
  // The size under test goes in as a setting, and the output device is named like the single entry
  // in the device list.
  settings.set("AudioBufferSize", frames);
  settings.set("AudioOutputDevice", "Offline");
  return {settings, std::make_unique<platform::LocalMidi>(), {{platform::kOfflineDevice, "Offline", 2, 2, {44100}}}};
}

void writeProject(Dispatcher& dispatcher, const std::string& path) {
  const quarlo_base::DomainScope scope(dispatcher);
  const ModuleLibrary& library = dispatcher.getLibrary();
  Session* project = createDefaultSession(dispatcher.mm(), library, "Song", "");
  for (int i = 0; i < kStacks; ++i) {
    Group* stack = createGroupFromTemplate(dispatcher.mm(), library, "Stack", kStandardStack, "Empty Stack");
    project->addGroup(stack);
    // The index is one less than the count, which is the place just before the last module. A
    // stack that starts with 2 modules gets the new ones at 1, 2, 3 and so on: they keep their
    // order, and the last stays last.
    for (const char* module : kModules) stack->addModule(library.newModule(module), int(stack->getNumModules()) - 1);
  }
  project->olh_saveSession(&dispatcher, path, false);
  // The session was needed only to write the file, so it leaves the dispatcher's domain before the
  // benchmark opens the project from disk.
  project->removeFromDomain();
  dispatcher.finishPass();
}

void untilOpen(benchmark::State& state) {
  startWindows();
  const ScratchFolder folder;
  const std::string path = folder / "Song.kmp";
  Application application(withoutDevices(folder.path(), int(state.range(0))));
  writeProject(application.getDispatcher(), path);
  application.start();
  const quarlo_base::DomainScope scope(application.getUi());
  // Declared after the application it refers to, so it is destroyed first.
  const auto program = ui::make<KCAppCtlr>(application);
  program->startTicking();
  for (auto _ : state) {
    // This only gives the order; the window appears while events are pumped, so the loop waits for
    // both the session and its visible window.
    program->start(path);
    while (!program->sessionCtlr() || !program->sessionCtlr()->window().visible()) ui::App::pump();
  }
  program->stopTicking();
}
// One iteration, because the loop would find the window of the first already there. Real time is
// used so that waiting counts, not just this thread's work. At 44.1 kHz the sizes are blocks of
// 1.5, 5.8 and 23.2 ms.
BENCHMARK(untilOpen)->ArgName("frames")->Arg(64)->Arg(256)->Arg(1024)->Iterations(1)->UseRealTime()->Unit(
    benchmark::kMillisecond);

}  // namespace
