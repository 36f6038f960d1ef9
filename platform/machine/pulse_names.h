#pragma once

namespace platform {

// Whether the PulseAudio server has a device without a description, as PipeWire's virtual ones can be. RtAudio 5 takes
// that for granted, and crashes while it lists them.
bool pulseHasNamelessDevice();

}  // namespace platform
