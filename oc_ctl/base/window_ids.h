#pragma once

// The properties of the user interface's domain. They are only published.
enum WindowsProperty : unsigned {
  kPortMenusChanged = 8001,  // the value is a portMenuKey()
  kOscPortsMenuChanged = 8007,
};

constexpr int portMenuKey(int portType, bool isOutput) { return portType * 10 + isOutput; }
