#pragma once

// The parameters that hold the connections of an engine's patchbay. The ids of its ports are in engine_buses.h.
namespace quarlo_model::patchbay_ids {

// The parameter of the first port of a kind; the others follow by their place.
struct FirstParams {
  unsigned input, output;  // as the device, or the bus, sees them
};
inline constexpr FirstParams kCvBuses{8000, 8100}, kMidiBuses{8200, 8300}, kAudioBuses{8400, 8500},
    kClockBuses{8800, 8900}, kMidiDevices{9300, 9200}, kAudioDevices{9500, 9400};

}  // namespace quarlo_model::patchbay_ids
