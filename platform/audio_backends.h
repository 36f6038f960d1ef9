#pragma once
#include "platform/audio.h"

// What each way to a sound card offers. An open function answers null when the device can't be had.
namespace platform {

std::vector<AudioDeviceDesc> listJackDevices();
std::unique_ptr<AudioStream> openJackStream(const StreamWish& wish, AudioClient& client);

std::vector<AudioDeviceDesc> listCardDevices();  // ALSA's, else PulseAudio's
std::unique_ptr<AudioStream> openCardStream(const StreamWish& wish, AudioClient& client);

AudioDeviceDesc offlineDevice();
std::unique_ptr<AudioStream> openOfflineStream(const StreamWish& wish, AudioClient& client);

}  // namespace platform
