#pragma once

// Ports that are known by their place.
namespace quarlo_model {

// The first of its kind and direction: a module's main port; in the engine's patchbay, the first device.
inline constexpr unsigned kMainPort = 0;
// Those of the engine's patchbay that are no devices
inline constexpr unsigned kFirstBusPort = 100;  // of each kind of signal
inline constexpr unsigned kMainMixPort = 200;
inline constexpr unsigned kNumAuxBuses = 8;  // of audio, from the first bus on

}  // namespace quarlo_model
