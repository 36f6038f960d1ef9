#pragma once

// The ports of the engine's patchbay that are no devices.
namespace quarlo_model {

inline constexpr unsigned kFirstBusPort = 100;  // of each kind of signal
inline constexpr unsigned kMainMixPort = 200;

}  // namespace quarlo_model
