#pragma once
#include "oc_ctl/dialogs/kc_dialog.h"

class KVLabel;

// Gives a label of a panel another text. The label tells its delegate, which stores the name.
class KCNameitController : public KCDialog {
 public:
  KCNameitController();
  void runModalWithLabel(KVLabel&);
};
