#pragma once
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

// The panel of a module among its stack's cables. Types that name no class of their own get the one that all share.
ui::Ref<KCModRoutingCtlr> makeRoutingPanel(const std::string& className, std::string moduleName, std::string title,
                                           std::string refString, quarlo_primitive::entityId module,
                                           std::string nibFile, KCRoutingCtlr*);
