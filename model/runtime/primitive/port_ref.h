#pragma once
#include <compare>
#include <cstdint>

namespace quarlo_primitive {

enum PortType : uint16_t { kCvPort = 0, kMidiPort = 1, kAudioPort = 2, kVideoPort = 3, kClockPort = 4, kLevelPort = 6 };
enum PortMode : uint16_t { kInputPort = 0, kOutputPort = 1, kBusPort = 2 };
// What a port carries, beyond its type. An automatic connection joins two ports that say the same.
enum PortSubType : unsigned {
  kPlainSignal = 0,
  kIntervalSignal = 1,
  kGateSignal = 2,
  kVelocitySignal = 4,
  kDivideSignal = 5,
  kPlainBus = 6,
  kMixBus = 7,
};

// Names a port: of a module, or of a patchbay (moduleId is then its level, a negative number).
struct PortRef {
  uint16_t portType = 0, portMode = 0;
  int16_t portId = 0, moduleId = 0;

  auto operator<=>(const PortRef&) const = default;
};

constexpr int16_t kEnginePatchbay = -1, kSessionPatchbay = -2, kPluginPatchbay = -3;  // levels
constexpr int16_t kNoSuchId = -999;                                                   // of a module or a port

// False for the empty entries of a list of connections.
constexpr bool namesPort(const PortRef& ref) { return ref.moduleId != 0 && ref.moduleId != kNoSuchId; }

}  // namespace quarlo_primitive
