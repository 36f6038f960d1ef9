#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"

// Asks for the bar to go to; it remembers the last one.
class KCLocateController : public KCDialog {
 public:
  KCLocateController();
  bool runModal();  // whether OK was pressed
  float location();
};
