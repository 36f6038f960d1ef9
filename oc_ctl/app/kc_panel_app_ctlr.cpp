#include "oc_ctl/app/kc_panel_app_ctlr.h"

#include "platform/ui/app.h"

KCPanelAppCtlr::KCPanelAppCtlr(quarlo_model::PanelApplication& panel, platform::Settings settings)
    : KCAppCtlr(panel.getUi(), std::move(settings), nullptr), panel_(panel) {}

void KCPanelAppCtlr::start(const std::string& path) {
  if (panel_.isOfOurBuild()) return KCAppCtlr::start(path);
  endWithMessage(
      "The host has loaded the ReWire device of another build of Kaleidorum. Quit the host, then start Kaleidorum "
      "and install the device in the Preferences.");
}

void KCPanelAppCtlr::animate(int blinkPhase) {
  KCAppCtlr::animate(blinkPhase);
  if (ending_ || isQuitting()) return;
  if (panel_.isDeviceGone()) {
    endWithMessage(
        "The ReWire host has ended, and the project with it. Kaleidorum will quit now. If there is an "
        "auto-saved copy, it will be offered when the project is opened again.");
  } else if (panel_.takeQuitRequest()) {
    ui::App::later([this] { quit(); });
  }
}

// There is nothing to save, and nobody who could. The copies that were auto-saved stay.
void KCPanelAppCtlr::endWithMessage(const std::string& message) {
  ending_ = true;
  ui::App::later([this, message] {
    showInfoMessage(message, "ReWire");
    if (ended) ended();
  });
}
