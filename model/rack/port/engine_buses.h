#pragma once
#include "model/runtime/primitive/port_ref.h"

// Ports that are known by their place.
namespace quarlo_model {

// The first of its kind and direction: a module's main port; in the engine's patchbay, the first device.
inline constexpr unsigned kMainPort = 0;
// Devices have the ids below it, by their place in the set-up; the buses follow, and those of a mixing host.
inline constexpr unsigned kFirstBusPort = 100;  // of each kind of signal
inline constexpr unsigned kMainMixPort = 200, kAltMixPort = 201;
inline constexpr unsigned kNumAuxBuses = 8;  // of audio, from the first bus on

// The place among them of the first that no aux stack hears; kNumAuxBuses: all are taken.
template <class IsHeard>
unsigned firstFreeAuxBus(IsHeard isHeard) {
  unsigned bus = 0;
  const auto output = [&] {
    using namespace quarlo_primitive;
    return PortRef{kAudioPort, kOutputPort, int16_t(kFirstBusPort + bus), kEnginePatchbay};
  };
  while (bus < kNumAuxBuses && isHeard(output())) ++bus;
  return bus;
}

}  // namespace quarlo_model
