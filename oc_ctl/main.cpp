#include <cstdio>
#include <optional>

#include "model/media/files/kalei_file_utils.h"
#include "oc_ctl/app/kc_app_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/settings.h"
#include "platform/ui/app.h"
#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"
#include "views/resources.h"

int main(int argc, char** argv) {
  if (!platform::factsOf(resourcePath("views/SessionProto.view")).exists) {
    std::fputs("Kaleidorum can't start: its folder \"resources\" is missing.\n", stderr);
    return 1;
  }
  std::optional<platform::LogFile> log;
  if (platform::Settings().number("EnableLogFile").value_or(1) != 0) {
    log.emplace(quarlo_model::KaleiFileUtils::getMainLogfileBaseDir());
    log->takeOverStandardStreams();
  }
  ui::App::start(argc, argv);
  addKVViewClasses();
  KVViewManager::instance().makePortIcons();

  KCProgressCtlr progress;
  quarlo_model::Application application(quarlo_model::Surroundings::ofThisMachine("Kaleidorum"),
                                        [&progress](const char* text) {
                                          progress.show(text, "", "Kaleidorum");
                                          ui::App::pump();
                                        });
  application.start();
  const quarlo_base::DomainScope scope(application.getUi());
  const auto controller = ui::make<KCAppCtlr>(application);
  controller->ended = [] { ui::App::quit(); };
  progress.cancelModalAndHide();
  controller->startTicking();
  controller->start(argc > 1 ? argv[1] : "");
  return ui::App::run();
}
