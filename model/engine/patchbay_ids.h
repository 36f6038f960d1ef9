#pragma once

// How the ports of an engine's patchbay are numbered.
namespace quarlo_model::patchbay_ids {

// Devices have the ids below it, by their place in the set-up; the buses follow, and those of a mixing host.
inline constexpr unsigned kFirstBus = 100;
inline constexpr unsigned kMainMix = 200, kAltMix = 201;

enum SubType : unsigned { kPlainBus = 6, kMixBus = 7 };

// The parameter of the first port of a kind; the others follow by their place.
struct FirstParams {
  unsigned input, output;  // as the device, or the bus, sees them
};
inline constexpr FirstParams kCvBuses{8000, 8100}, kMidiBuses{8200, 8300}, kAudioBuses{8400, 8500},
    kClockBuses{8800, 8900}, kMidiDevices{9300, 9200}, kAudioDevices{9500, 9400};

}  // namespace quarlo_model::patchbay_ids
