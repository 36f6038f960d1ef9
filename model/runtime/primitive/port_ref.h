#pragma once
#include <compare>
#include <cstdint>

namespace quarlo_primitive {

enum PortType : uint16_t { kCvPort = 0, kMidiPort = 1, kAudioPort = 2, kClockPort = 4, kLevelPort = 6 };
enum PortMode : uint16_t { kInputPort = 0, kOutputPort = 1, kBusPort = 2 };

// Names a port: of a module, or of a patchbay (moduleId is then its level, a negative number).
struct PortRef {
  uint16_t portType = 0, portMode = 0;
  int16_t portId = 0, moduleId = 0;

  auto operator<=>(const PortRef&) const = default;
};

constexpr int16_t kEnginePatchbay = -1, kSessionPatchbay = -2, kPluginPatchbay = -3;  // levels

// False for the empty entries of a list of connections.
constexpr bool namesPort(const PortRef& ref) { return ref.moduleId != 0 && ref.moduleId != -999; }

}  // namespace quarlo_primitive
