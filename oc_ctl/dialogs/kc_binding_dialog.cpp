#include "oc_ctl/dialogs/kc_binding_dialog.h"

void KCBindingDialog::init() {
  KCBindingCtlr::init();
  takeOutletsOf(file_);
  setNextResponder(panel_->panel());  // keys are for the panel's buttons first
}
