// A device that programs can host: each of its four channels plays its own number, louder while the transport runs.
#include <cstdio>

#include "platform/device_api.h"

void RWDEFGetDeviceInfo(RwDeviceInfo* info) {
  *info = {};
  std::snprintf(info->name, RW_NAME_LENGTH, "Small");
  info->channelCount = 4;
}
int32_t RWDEFOpenDevice(const RwAudioInfo* info) { return info->sampleRate ? RW_OK : RW_NO_CHANNEL; }
void RWDEFCloseDevice(void) {}
void RWDEFSetAudioInfo(const RwAudioInfo*) {}
void RWDEFIdle(void) {}
void RWDEFDriveAudio(const RwAudioInput* input, RwAudioOutput*) {
  for (unsigned c = 0; c < 4; ++c)
    for (unsigned i = 0; i < input->frames; ++i) input->channels[c][i] = float(c + 1) * (input->playing ? 10 : 1);
}
