/*
 * Picks the panel class for a module by name and makes the panel. A fixed table pairs each special
 * class with a function that constructs it, and any name not in the table leads to the common
 * panel.
 */
#include "oc_ctl/routing/routing_classes.h"

#include <algorithm>
#include <string_view>

#include "oc_ctl/routing/kc_group_in_routing_ctlr.h"
#include "oc_ctl/routing/kc_group_out_routing_ctlr.h"
#include "oc_ctl/routing/kc_placeholder_routing_ctlr.h"
#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "oc_ctl/routing/plugin_routing_ctlrs.h"

namespace {

struct RoutingClass {
  const char* name;
  ui::Ref<KCModRoutingCtlr> (*make)(std::string moduleName, std::string title, std::string refString, entityId module,
                                    std::string nibFile, KCRoutingCtlr*);
};

// The lambda captures nothing, so it converts to a plain function pointer and the table can be
// built at compile time. The name comes from the class's own kDecl, so table and class cannot
// disagree.
template <class Panel>
constexpr RoutingClass panel() {
  return {Panel::kDecl.className,
          [](std::string name, std::string title, std::string ref, entityId module, std::string nibFile,
             KCRoutingCtlr* routing) -> ui::Ref<KCModRoutingCtlr> {
            return ui::make<Panel>(std::move(name), std::move(title), std::move(ref), module, std::move(nibFile),
                                   routing);
          }};
}

constexpr RoutingClass kPanels[] = {panel<KCGroupInRoutingCtlr>(),       panel<KCGroupOutRoutingCtlr>(),
                                    panel<KCMidiOutRoutingCtlr>(),       panel<KCPlaceholderRoutingCtlr>(),
                                    panel<KCGroupInPluginRoutingCtlr>(), panel<KCGroupOutPluginRoutingCtlr>()};

}  // namespace

ui::Ref<KCModRoutingCtlr> makeRoutingPanel(const std::string& className, std::string moduleName, std::string title,
                                           std::string refString, entityId module, std::string nibFile,
                                           KCRoutingCtlr* routing) {
  // Both sides are compared as string views, that is by their characters; comparing the bare
  // pointers would compare addresses.
  const auto found = std::ranges::find(kPanels, std::string_view(className),
                                       [](const RoutingClass& c) { return std::string_view(c.name); });
  const bool hasOwn = found != std::end(kPanels);
  // The layout file passed in is used only with a class from the table. For the common panel it is
  // ignored in favour of "ModRoutingProto".
  return (hasOwn ? found->make : panel<KCModRoutingCtlr>().make)(
      std::move(moduleName), std::move(title), std::move(refString), module,
      hasOwn ? std::move(nibFile) : "ModRoutingProto", routing);
}
