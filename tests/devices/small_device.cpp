// A device that programs can host: each of its four channels plays its own number, louder while the transport runs, and
// negative when a host does wrong.
#include <unistd.h>

#include <atomic>
#include <cstdio>

#include "platform/device_api.h"

void RWDEFGetDeviceInfo(RwDeviceInfo* info) {
  *info = {};
  std::snprintf(info->name, RW_NAME_LENGTH, "Small");
  info->channelCount = 4;
}
static std::atomic<int> longestBlock;  // 0: it is changing
int32_t RWDEFOpenDevice(const RwAudioInfo* info) {
  longestBlock = info->maxBufferSize;
  return info->sampleRate ? RW_OK : RW_NO_CHANNEL;
}
void RWDEFCloseDevice(void) {}
void RWDEFSetAudioInfo(const RwAudioInfo* info) {
  longestBlock = 0;
  usleep(200);
  longestBlock = info->maxBufferSize;
}
void RWDEFIdle(void) {}
void RWDEFDriveAudio(const RwAudioInput* input, RwAudioOutput*) {
  const float level = int(input->frames) > longestBlock ? -1 : input->playing ? 10 : 1;
  for (unsigned c = 0; c < 4; ++c)
    for (unsigned i = 0; i < input->frames; ++i) input->channels[c][i] = float(c + 1) * level;
}
