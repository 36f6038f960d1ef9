#pragma once

// The properties of the user interface's domain. They are only published.
enum WindowsProperty : unsigned {
  kPortMenusChanged = 8001,  // the value is type × 10 + mode of the ports that changed
  kOscPortsMenuChanged = 8007,
};
