/*
 * Starts the program and decides whose engine its windows serve. After checking the resources and
 * setting up the log and the UI, main() tries to attach to an engine in a mixing host; if there is
 * none, it builds an Application of its own. Both ways lead to Launch::run, which starts the
 * application, creates the controller and stays in the event loop until the controller ends.
 */
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <optional>

#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/app/kc_panel_app_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/memory.h"
#include "platform/settings.h"
#include "platform/termination.h"
#include "platform/ui/app.h"
#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"
#include "views/resources.h"

namespace {

struct Launch {
  std::string project;
  KCProgressCtlr progress;

  void status(const char* text) {
    progress.show(text, "", "Kaleidorum");
    // The event loop isn't running yet during the launch, so events are pumped by hand to let the
    // new text appear.
    ui::App::pump();
  }

  // The windows of an engine here, or of one in a mixing host.
  template <class Controller, class Application>
  int run(Application& application, const std::function<void()>& keepWork = {}) {
    application.start();
    const quarlo_base::DomainScope scope(application.getUi());
    status("Initializing UI");
    const auto controller = ui::make<Controller>(application);
    controller->ended = [] { ui::App::quit(); };
    status("Checking Installation");
    controller->checkInstallation();
    progress.cancelModalAndHide();
    controller->startTicking();
    controller->start(project);
    // It is declared after the controller and so destroyed before it, as its callback uses the
    // controller. Without keepWork, no callback is set up.
    std::optional<platform::Termination> termination;
    if (keepWork)
      termination.emplace([&] {
        // The work is kept first, before the windows are told to end, and the ending itself is
        // handed to the main thread.
        keepWork();
        ui::App::onMainThread([&] { controller->end(); });
      });
    return ui::App::run();
  }
};

}  // namespace

int main(int argc, char** argv) {
  // One file stands for the whole folder. No UI exists yet, so the message goes to stderr.
  if (!platform::factsOf(resourcePath("views/SessionProto.view")).exists) {
    std::fputs("Kaleidorum can't start: its folder \"resources\" is missing.\n", stderr);
    return 1;
  }
  // Declared outside the condition so that the log lasts until main() returns. A missing setting
  // counts as 1, which turns logging on.
  std::optional<platform::LogFile> log;
  if (platform::Settings().number("EnableLogFile").value_or(1) != 0) {
    log.emplace(quarlo_model::KaleiFileUtils::getMainLogfileBaseDir());
    log->takeOverStandardStreams();
  }
  ui::App::start(argc, argv);
  addKVViewClasses();
  KVViewManager::instance().makePortIcons();

  // Started in /work, the argument "songs/../a" becomes "/work/a". Without an argument the project
  // is empty.
  Launch launch{argc > 1 ? std::filesystem::absolute(argv[1]).lexically_normal() : ""};
  if (platform::Settings().flag("EnableReWire").value_or(true)) {
    launch.status("Checking For ReWire");
    if (const auto panel = quarlo_model::PanelApplication::attach(ui::App::pump))
      return launch.run<KCPanelAppCtlr>(*panel);
  }
  if (!platform::lockAllMemory()) quarlo_base::print("The program's memory is not locked: the system sets a limit.\n");
  quarlo_model::Application application(quarlo_model::Surroundings::ofThisMachine("Kaleidorum"),
                                        [&launch](const char* text) { launch.status(text); });
  const auto keepWork = [&application] { application.keepWork(std::chrono::seconds(2)); };
  ui::App::beforeDisplayLoss([keepWork] {
    keepWork();
    // _exit runs no destructors or exit handlers, so the work has to be kept before it.
    _exit(1);
  });
  const int code = launch.run<KCAppCtlr>(application, keepWork);
  // A hosted unit hangs in a block, and its thread can't be ended. While the process lives, its work is not offered.
  if (application.getEngine().secondsOfSilence() > quarlo_model::Engine::kStandstillSeconds) _exit(code);
  return code;
}
