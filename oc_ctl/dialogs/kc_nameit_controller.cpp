#include "oc_ctl/dialogs/kc_nameit_controller.h"

#include "platform/ui/text_field.h"
#include "views/kv_label.h"

KCNameitController::KCNameitController() : KCDialog("NameitProto", "nameitPanel") {}

void KCNameitController::runModalWithLabel(KVLabel& label) {
  const auto kept = label.ref<KVLabel>();
  out<ui::TextField>("nameField")->setText(label.stringValue());
  out<ui::TextField>("nameField")->selectAll();
  if (runPanel() == Ok) label.setLabel(out<ui::TextField>("nameField")->text(), true);
}
