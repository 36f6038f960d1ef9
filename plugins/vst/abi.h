#pragma once
#include <cstddef>
#include <cstdint>

// What a VST 2 host and a plug-in hand each other on x86-64, as far as we use it.
namespace vst {

struct Plug;
using Call = intptr_t (*)(Plug*, int32_t op, int32_t index, intptr_t value, void* ptr, float opt);
using Render = void (*)(Plug*, float** in, float** out, int32_t frames);

struct Plug {
  static constexpr int32_t kMagic = 0x56737450;
  enum Flag : int32_t { kHasEditor = 1, kReplaces = 16, kProgramsAreChunks = 32, kIsSynth = 256 };

  int32_t magic;
  Call call;
  Render add;  // of hosts that don't know `render`
  void (*setParam)(Plug*, int32_t, float);
  float (*param)(Plug*, int32_t);
  int32_t programs, params, inputs, outputs, flags;
  intptr_t hostA, hostB;
  int32_t delay, q1, q2;
  float ratio;
  void *object, *user;
  int32_t id, version;
  Render render;
  void (*render64)(Plug*, double**, double**, int32_t);
  char rest[56];
};

enum PlugOp : int32_t {
  kOpen = 0,
  kClose = 1,
  kSetProgram = 2,
  kGetProgram = 3,
  kSetProgramName = 4,
  kGetProgramName = 5,
  kSetSampleRate = 10,  // opt
  kSetBlockSize = 11,   // value
  kSwitchOnOrOff = 12,  // value
  kGetEditorRect = 13,  // ptr: the address of a pointer
  kOpenEditor = 14,     // ptr: an X11 window
  kCloseEditor = 15,
  kEditorIdle = 19,
  kGetChunk = 23,  // ptr: the address of a pointer; answers the size
  kSetChunk = 24,  // ptr, and the size in value
  kProcessEvents = 25,
  kGetProgramNameIndexed = 29,
  kGetOutputPin = 34,
  kGetCategory = 35,
  kSetArrangement = 42,  // value: of the input, ptr: of the output
  kGetEffectName = 45,
  kGetVendor = 47,
  kGetProduct = 48,
  kGetVendorVersion = 49,
  kCanDo = 51,
  kGetInterfaceVersion = 58,
  kGetArrangement = 69,  // the addresses of two pointers, as above
  kGetNumMidiInputChannels = 78,
  kGetNumMidiOutputChannels = 79,
};

enum HostOp : int32_t {
  kHostVersion = 1,  // 0: it is none
  kHostTime = 7,     // value: the flags that are wanted; answers a Time*, or 0
  kHostEvents = 8,
  kHostSizeWindow = 15,  // index: the width, value: the height
  kHostStateChanged = 42,
};

// The room that a host has for a text, with its 0.
inline constexpr size_t kProgramNameRoom = 24, kEffectNameRoom = 32, kLongNameRoom = 64;

struct Midi {
  static constexpr int32_t kType = 1;  // events of other types begin alike, and go on otherwise
  int32_t type, bytes, frame, flags, length, offset;
  uint8_t data[4];
  int8_t detune, offVel, r1, r2;
};

struct Events {
  static constexpr int32_t kRoom = 512;  // of ours; a host's has room for its count
  int32_t count;
  intptr_t r;
  Midi* event[kRoom];
};

struct Time {
  enum Flag : int32_t { kPlaying = 2, kHasNanos = 256, kHasQuarters = 512, kHasTempo = 1024, kHasSignature = 8192 };
  double sample, rate, nanos, quarters, tempo, bar, loopA, loopB;
  int32_t upper, lower, smpte, smpteRate, toClock, flags;
};

struct Pin {
  enum Flag : int32_t { kActive = 1, kStereo = 2 };
  char label[64];
  int32_t flags, arrangement;
  char shortLabel[8], rest[48];
};

struct Rect {
  int16_t top, left, bottom, right;
};

struct Arrangement {
  static constexpr int32_t kStereo = 1, kRoom = 12;  // of ours, as with the events
  struct Speaker {
    char description[112];
  };
  int32_t type = kStereo, channels = kRoom;
  Speaker speakers[kRoom] = {};
};

static_assert(sizeof(Plug) == 192 && offsetof(Plug, flags) == 56 && offsetof(Plug, id) == 112 &&
              offsetof(Plug, render) == 120);
static_assert(sizeof(Midi) == 32 && sizeof(Events) == 4112 && sizeof(Time) == 88 && sizeof(Pin) == 128);

}  // namespace vst
