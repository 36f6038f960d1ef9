#include "oc_ctl/transport/kc_locate_controller.h"

#include "views/kv_number_box.h"

namespace {
enum Code { Ok = 1, Cancel = 2 };
}

KCLocateController::KCLocateController() : KCDialog("LocateProto", "_locatePanel") {
  endWith("okAction", Ok);
  endWith("cancelAction", Cancel);
  const auto box = out<KVNumberBox>("_locateBarNumBox");
  box->setMode(1);
  box->setMinValue(1);
  box->setMaxValue(10000);
  box->setPassUpReturnAndEscape(true);
  box->setIntValue(1);
}

bool KCLocateController::runModal() {
  const auto box = out<KVNumberBox>("_locateBarNumBox");
  panel_->panel()->makeFirstResponder(box.get());
  const bool ok = runPanel() == Ok;
  ok ? box->makeNextValueActive() : box->abortNextValue();
  return ok;
}

float KCLocateController::location() { return float(out<KVNumberBox>("_locateBarNumBox")->intValue()); }
