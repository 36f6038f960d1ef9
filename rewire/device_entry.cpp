// The functions that hosts call. None of them lets an exception out.
#include <cstdio>
#include <exception>

#include "rewire/device.h"

using rewire::Device;

namespace {
constexpr int32_t kVersion = 1000000;
constexpr char kName[] = "Kaleidorum4RW";
// The one device of the process; it is null before opening, after closing and when construction
// fails.
std::unique_ptr<Device> device;

// Returns nothing, so a caller that must report a failure reads it from the state of device, as
// RWDEFOpenDevice() does.
template <class Work>
void guarded(const char* function, Work work) noexcept {
  try {
    work();
  } catch (const std::exception& failure) {
    quarlo_base::print("%s: %s\n", function, failure.what());
  }
}
}  // namespace

void RWDEFGetDeviceNameAndVersion(int32_t* version, char* name) {
  *version = kVersion;
  std::snprintf(name, RW_NAME_LENGTH, "%s", kName);
}

void RWDEFGetDeviceInfo(RwDeviceInfo* info) {
  *info = {};
  RWDEFGetDeviceNameAndVersion(&info->version, info->name);
  info->channelCount = rewire::kDeviceChannels;
  for (unsigned c = 0; c < rewire::kDeviceChannels; ++c)
    std::snprintf(info->channelNames[c], RW_NAME_LENGTH, "RW Out %u", c + 1);
  info->defaultChannels[0] = 3;
  info->stereoPairs[0] = 0xffff;
  info->eventBufferSize = 512;
}

int32_t RWDEFOpenDevice(const RwAudioInfo* info) {
  guarded(__func__, [&] {
    // The old device goes first. Otherwise the new one would be built while the old still had its
    // log and its channel.
    device = nullptr;
    device = std::make_unique<Device>(*info);
  });
  // An exception in the constructor leaves device null, so it ends in RW_NO_CHANNEL just as a
  // failed channel does.
  return device && device->hasChannel() ? RW_OK : RW_NO_CHANNEL;
}

// Closing is fine when there is no device or when no panel is connected to it.
int32_t RWDEFIsCloseOK(void) { return !device || !device->isPanelConnected(); }
void RWDEFCloseDevice(void) {
  guarded(__func__, [] { device = nullptr; });
}
// Without a device the settings are dropped; RWDEFOpenDevice() brings its own.
void RWDEFSetAudioInfo(const RwAudioInfo* info) {
  if (device) guarded(__func__, [&] { device->setAudioInfo(*info); });
}
void RWDEFIdle(void) {
  if (device) guarded(__func__, [] { device->idle(); });
}
void RWDEFDriveAudio(const RwAudioInput* input, RwAudioOutput* output) {
  if (device) guarded(__func__, [&] { device->driveAudio(*input, *output); });
}

// MIDI buses ----------------------------------------------------------------------------------------------------------

void RWDEFGetEventInfo(RwEventInfo* info) { info->usedBuses[0] |= 0xf; }

void RWDEFGetEventBusInfo(uint16_t bus, RwEventBusInfo* info) {
  // For a bus that doesn't exist, info stays as the host passed it.
  if (bus >= rewire::kDeviceBuses) return;
  info->usedChannels[0] |= 1;
  // Buses count from 0 and their names from 1, so bus 3 is "MIDI 4".
  std::snprintf(info->name, RW_NAME_LENGTH, "MIDI %d", bus + 1);
}

void RWDEFGetEventChannelInfo(const RwEventTarget*, void*) {}
void RWDEFGetEventControllerInfo(const RwEventTarget*, uint16_t, void*) {}
void RWDEFGetEventNoteInfo(const RwEventTarget* target, uint16_t, RwEventNoteInfo* info) {
  // Notes are reported as used just on channel 0 of buses 0 and 1; otherwise info is left alone.
  if (target->bus < 2 && target->channel == 0) info->used = 1;
}

// The panel -----------------------------------------------------------------------------------------------------------

int32_t RWDEFLaunchPanelApp(void) { return RW_OK; }
// True once idle() has noticed the connection, not from the launch call on.
int32_t RWDEFIsPanelAppLaunched(void) { return device && device->isPanelConnected(); }
// With no device or no panel there is nothing to quit, which counts as success.
int32_t RWDEFQuitPanelApp(void) { return !device || device->quitPanel() ? RW_OK : RW_NO_ROOM; }
