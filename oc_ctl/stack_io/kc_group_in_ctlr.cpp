#include "oc_ctl/stack_io/kc_group_in_ctlr.h"

void KCGroupInCtlr::createBindings() {
  ModuleEditor::createBindings();
  if (Binding* mode = bindingForTag(tagOf("_arrangeModeMenu")))
    mode->setModelEid(groupEid());  // which tells all others
  out<KVView>("_groupOnOffBtn").setMainColor(bodyColor());
  addBevel(0);
  subscribeToPropertyChange(quarlo_event::kGroupBypass, groupEid());
  subscribeToPropertyChange(quarlo_event::kGroupArrangeMode, groupEid());
}
