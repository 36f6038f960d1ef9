#include <cstdio>

#include "oc_ctl/app/kc_app_ctlr.h"
#include "platform/ui/app.h"
#include "views/kv_view_classes.h"
#include "views/kv_view_manager.h"

int main(int argc, char** argv) {
  ui::App::start(argc, argv);
  addKVViewClasses();
  KVViewManager::instance().makePortIcons();

  quarlo_model::Application application(quarlo_model::Surroundings::ofThisMachine("Kaleidorum"),
                                        [](const char* text) { std::printf("%s\n", text); });
  application.start();
  const quarlo_base::DomainScope scope(application.getUi());
  const auto controller = ui::make<KCAppCtlr>(application);
  controller->ended = [] { ui::App::quit(); };
  controller->startTicking();
  controller->start(argc > 1 ? argv[1] : "");
  return ui::App::run();
}
