/* What a mixing host and a device say to each other. The device is a library that exports the functions below; the host
 * loads it, calls RWDEFIdle regularly on one thread, and RWDEFDriveAudio for each block on its audio thread.
 * Functions that answer an int32_t answer RW_OK or what went wrong. */
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum {
  RW_OK = 1,
  RW_NO_CHANNEL = 2, /* no panel will be able to connect */
  RW_NO_ROOM = 108,

  RW_CHANNELS = 256,
  RW_NAME_LENGTH = 32,

  RW_MIDI_EVENT = 1, /* RwEvent.type */
  RW_PLAY_REQUEST = 2,
  RW_STOP_REQUEST = 3,
  RW_REPOSITION_REQUEST = 4
};

#define RW_TICKS_PER_BEAT 15360.0

typedef struct {
  int32_t sampleRate;
  int32_t maxBufferSize; /* frames in a block */
} RwAudioInfo;

typedef struct {
  char name[RW_NAME_LENGTH];
  int32_t version;
  int32_t channelCount;
  char channelNames[RW_CHANNELS][RW_NAME_LENGTH];
  uint32_t defaultChannels[RW_CHANNELS / 32]; /* a bit a channel */
  uint32_t stereoPairs[RW_CHANNELS / 64];     /* a bit a pair */
  int32_t eventBufferSize;
} RwDeviceInfo;

typedef struct {
  uint32_t usedBuses[8];
} RwEventInfo;
typedef struct {
  uint32_t usedChannels[1];
  char name[RW_NAME_LENGTH];
} RwEventBusInfo;
typedef struct {
  uint16_t bus, channel;
} RwEventTarget;
typedef struct {
  uint8_t used;
} RwEventNoteInfo;

typedef struct {
  uint16_t type;
  uint16_t bus, channel;
  uint8_t status, data1, data2;
  uint32_t sample;  /* in the block */
  int64_t position; /* of a reposition request, in ticks */
} RwEvent;

typedef struct {
  uint32_t frames;
  int32_t playing;
  int64_t position; /* in ticks */
  uint32_t tempo;   /* thousandths of a beat a minute */
  uint32_t servedChannels[RW_CHANNELS / 32];
  float* channels[RW_CHANNELS]; /* of those that are served */
} RwAudioInput;

typedef struct {
  uint32_t servedChannels[RW_CHANNELS / 32];
  uint32_t eventCount, eventCapacity;
  RwEvent* events;
} RwAudioOutput;

#if defined(RW_DEVICE)
#define RW_FUNCTION __attribute__((visibility("default")))
#else
#define RW_FUNCTION
#endif

RW_FUNCTION void RWDEFGetDeviceNameAndVersion(int32_t* version, char* name);
RW_FUNCTION void RWDEFGetDeviceInfo(RwDeviceInfo* info);
RW_FUNCTION int32_t RWDEFOpenDevice(const RwAudioInfo* info);
RW_FUNCTION int32_t RWDEFIsCloseOK(void); /* 0 while a panel is connected */
RW_FUNCTION void RWDEFCloseDevice(void);
RW_FUNCTION void RWDEFSetAudioInfo(const RwAudioInfo* info);
RW_FUNCTION void RWDEFIdle(void);
RW_FUNCTION void RWDEFDriveAudio(const RwAudioInput* input, RwAudioOutput* output);
RW_FUNCTION void RWDEFGetEventInfo(RwEventInfo* info);
RW_FUNCTION void RWDEFGetEventBusInfo(uint16_t bus, RwEventBusInfo* info);
RW_FUNCTION void RWDEFGetEventChannelInfo(const RwEventTarget* target, void* info);
RW_FUNCTION void RWDEFGetEventControllerInfo(const RwEventTarget* target, uint16_t controller, void* info);
RW_FUNCTION void RWDEFGetEventNoteInfo(const RwEventTarget* target, uint16_t note, RwEventNoteInfo* info);
RW_FUNCTION int32_t RWDEFLaunchPanelApp(void); /* the user starts the program */
RW_FUNCTION int32_t RWDEFIsPanelAppLaunched(void);
RW_FUNCTION int32_t RWDEFQuitPanelApp(void);

#ifdef __cplusplus
}
#endif
