/*
 * Prepares a number box for whole bars from 1 to 10000, focuses it before the dialog runs, and
 * reads the answer from it; the value is set to 1 only on construction.
 */
#include "oc_ctl/transport/kc_locate_controller.h"

#include "views/kv_number_box.h"

KCLocateController::KCLocateController() : KCDialog("LocateProto", "_locatePanel") {
  const auto box = out<KVNumberBox>("_locateBarNumBox");
  box->setMode(KVView::Whole);
  box->setMinValue(1);
  box->setMaxValue(10000);
  box->setIntValue(1);
}

bool KCLocateController::runModal() {
  panel_->panel()->makeFirstResponder(out<KVNumberBox>("_locateBarNumBox").get());
  return runPanel() == Ok;
}

float KCLocateController::location() { return float(out<KVNumberBox>("_locateBarNumBox")->intValue()); }
