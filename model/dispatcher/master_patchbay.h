#pragma once
#include <string>

#include "model/dispatcher/audio_devices.h"
#include "model/dispatcher/midi_environment.h"
#include "model/media/files/file_header.h"
#include "model/rack/device/patchbay_spec.h"

namespace quarlo_model {

// The file keeps the ports of devices that are unplugged: connections to them come back with the device.
PatchbaySpec* readMasterPatchbaySpec(MemoryManager*, const std::string& path);  // null: there is none
bool writeMasterPatchbaySpec(PatchbaySpec*, const std::string& path,            // false: the old file stays
                             unsigned productVersion = FileHeader::kSupportFileVersion);

PatchbaySpec* createDefaultPatchbaySpec(MemoryManager*, const AudioDevices&);  // the buses, and a port for each device
// Adds what has come since: MIDI devices, the master buses. The channels are those of the audio devices in use.
void updateMasterPatchbaySpec(PatchbaySpec*, const MidiEnvironment&, const AudioDevices&);

}  // namespace quarlo_model
