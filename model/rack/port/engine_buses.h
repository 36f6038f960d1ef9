#pragma once

// Ports that are known by their place.
namespace quarlo_model {

// The first of its kind and direction: a module's main port; in the engine's patchbay, the first device.
inline constexpr unsigned kMainPort = 0;
// Devices have the ids below it, by their place in the set-up; the buses follow, and those of a mixing host.
inline constexpr unsigned kFirstBusPort = 100;  // of each kind of signal
inline constexpr unsigned kMainMixPort = 200, kAltMixPort = 201;
inline constexpr unsigned kNumAuxBuses = 8;  // of audio, from the first bus on

}  // namespace quarlo_model
