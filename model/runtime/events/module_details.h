#pragma once

// The places among the arguments of kModuleAdded. The last two only where the type has a second panel.
namespace quarlo_event::module_details {

enum Place { kNibFile, kCtlrClass, kRefString, kIndex, kMinimized, kPorts, kRoutingCtlrClass, kRoutingNibFile };

}  // namespace quarlo_event::module_details
