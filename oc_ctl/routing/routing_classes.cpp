#include "oc_ctl/routing/routing_classes.h"

#include "oc_ctl/routing/kc_routing_ctlr.h"

ui::Ref<KCModRoutingCtlr> makeRoutingPanel(const std::string& className, std::string moduleName, std::string title,
                                           std::string refString, entityId module, std::string nibFile,
                                           KCRoutingCtlr* routing) {
  return ui::make<KCModRoutingCtlr>(std::move(moduleName), std::move(title), std::move(refString), module,
                                    "ModRoutingProto", routing);
}
