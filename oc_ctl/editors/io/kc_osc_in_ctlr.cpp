/*
 * Lets the musician change the address and keeps the label in step with the model. editViewItem
 * opens the naming dialog, labelHasNewName stores the result as a property, and propertyChanged
 * writes the property's value into the label.
 */
#include "oc_ctl/editors/io/kc_osc_in_ctlr.h"

#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/kc_nameit_controller.h"
#include "views/kv_label.h"

void KCOscInCtlr::createBindings() {
  ModuleEditor::createBindings();
  auto& address = out<KVLabel>("oscAddrLabel");
  address.setEditable(true);
  address.setToolTip("Double-click to listen to another address");
  subscribeToPropertyChange(OscIn::kPropOscAddress);
}

void KCOscInCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == OscIn::kPropOscAddress)
    out<KVLabel>("oscAddrLabel").setStringValue(textOf(change.value));
  else
    ModuleEditor::propertyChanged(change);
}

void KCOscInCtlr::editViewItem(KVView& view) {
  if (auto* label = dynamic_cast<KVLabel*>(&view); label && view.tag() >= 0)
    mainCtlr()->nameitCtlr().runModalWithLabel(*label);
  else
    ModuleEditor::editViewItem(view);  // the header's
}

void KCOscInCtlr::labelHasNewName(KVLabel& label) {
  // Negative tags belong to the header; without this check its name would be stored as the
  // address.
  if (label.tag() < 0) return;
  setTextProperty(OscIn::kPropOscAddress, label.stringValue());
  setDocEdited(true);
}
