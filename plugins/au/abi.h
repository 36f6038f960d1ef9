#pragma once
#include <cstddef>
#include <cstdint>

// What a host of audio units and a unit hand each other. Texts are UTF-8 with a 0. What a unit answers by a pointer is
// its own, and good until the same is asked again.
namespace au {

using Status = int32_t;
enum : Status {
  kOk = 0,
  kUnimplemented = -4,
  kFileNotFound = -43,
  kBadArgument = -50,
  kOutOfMemory = -108,
  kInvalidProperty = -10879,
  kInvalidParameter = -10878,
  kInvalidElement = -10877,
  kFailedInitialization = -10875,
  kTooManyFrames = -10874,
  kFormatNotSupported = -10868,
  kUninitialized = -10867,
  kInvalidScope = -10866,
  kPropertyNotWritable = -10865,
  kInvalidPropertyValue = -10851,
  kInitialized = -10849,
};

// What the factory answers. lookup() gives the function of a selector, or null; each takes the Interface first.
struct Interface {
  Status (*open)(Interface*, void* handle);
  Status (*close)(Interface*);  // and deletes it
  void* (*lookup)(int16_t selector);
};

// The older way in: Entry(call, unit). Each argument lies at the beginning of a slot; `size` counts their bytes.
struct EntryCall {
  uint8_t flags, size;
  int16_t selector;
  uint64_t args[8];
};

enum Selector : int16_t {
  kVersion = -4,  // these four of the entry only
  kCanDo = -3,    // selector
  kClose = -2,
  kOpen = -1,  // handle, Interface** unit
  kInitialize = 1,
  kUninitialize = 2,
  kGetPropertyInfo = 3,      // Property, Scope, element, uint32_t* size, bool* writable
  kGetProperty = 4,          // Property, Scope, element, void* data, uint32_t* size
  kSetProperty = 5,          // Property, Scope, element, const void* data, size
  kGetParameter = 6,         // id, Scope, element, float* value
  kSetParameter = 7,         // id, Scope, element, float value, frame
  kReset = 9,                // Scope, element
  kRender = 14,              // uint32_t* flags, const TimeStamp*, bus, frames, BufferList*
  kScheduleParameters = 17,  // const void* events, count
  kMidiEvent = 0x101,        // status, data, data, frame
  kSysEx = 0x102,            // const uint8_t* bytes, count
  kStartNote = 0x105,        // instrument, group, uint32_t* note, frame, const NoteParams*
  kStopNote = 0x106,         // group, note, frame
};

enum Scope : uint32_t { kGlobal = 0, kInput = 1, kOutput = 2 };

enum Property : uint32_t {
  kClassInfo = 0,       // const Dictionary*
  kMakeConnection = 1,  // Connection
  kSampleRate = 2,      // double
  kParameterList = 3,   // uint32_t for each
  kParameterInfo = 4,   // ParameterInfo; the element is the parameter
  kStreamFormat = 8,
  kBusCount = 11,              // uint32_t
  kLatency = 12,               // double, seconds
  kSupportedNumChannels = 13,  // ChannelInfo
  kMaxFrames = 14,             // uint32_t
  kTailTime = 20,              // double, seconds
  kRenderCallback = 23,
  kHostCallbacks = 27,
  kCocoaUi = 31,  // ViewInfo
  kPresentPreset = 36,
  kMidiOutputCallbackInfo = 47,  // const char* const*: the outputs' names, then null
  kMidiOutputCallback = 48,
};

struct Description {
  uint32_t type, subType, manufacturer, flags, flagsMask;
};

struct StreamFormat {
  static constexpr uint32_t kLinearPcm = 0x6c70636d, kFloatsByChannel = 41;
  double sampleRate = 44100;
  uint32_t formatId = kLinearPcm, flags = kFloatsByChannel;
  uint32_t bytesPerPacket = 4, framesPerPacket = 1, bytesPerFrame = 4, channels = 2, bitsPerChannel = 32, reserved = 0;
};

struct ChannelInfo {
  int16_t in, out;
};

struct TimeStamp {
  enum Flag : uint32_t { kHasSample = 1, kHasHostTime = 2 };
  double sample;
  uint64_t hostTime;
  uint8_t otherClocks[40];
  uint32_t flags, reserved;
};

struct BufferList {
  static constexpr uint32_t kRoom = 8;  // of ours; a host's has room for its count
  struct Buffer {
    uint32_t channels, bytes;
    void* data;  // null: the unit puts its own here
  };
  uint32_t count;
  Buffer buffers[kRoom];
};

using Render = Status (*)(void* user, uint32_t* flags, const TimeStamp*, uint32_t bus, uint32_t frames, BufferList*);
struct RenderCallback {
  Render render;
  void* user;
};
struct Connection {
  Interface* source;  // null: none
  uint32_t sourceBus, bus;
};

struct HostCallbacks {
  void* user;
  Status (*beatAndTempo)(void* user, double* beat, double* tempo);
  Status (*musicalTimeLocation)(void* user, uint32_t* framesToBeat, float* upper, uint32_t* lower, double* downbeat);
  Status (*transportState)(void* user, bool* playing, bool* changed, double* sample, bool* loops, double* loopStart,
                           double* loopEnd);
  void* reserved;
};

// A packet is its head and so many bytes; the next follows at once.
struct PacketList {
  struct [[gnu::packed]] Head {
    uint64_t frame;
    uint16_t length;
  };
  uint32_t count;
  uint8_t packets[2044];
};
struct MidiCallback {
  Status (*send)(void* user, const TimeStamp*, uint32_t output, const PacketList*);
  void* user;
};

struct NoteParams {
  uint32_t count;
  float pitch, velocity;  // as in MIDI, with fractions
};

struct ParameterInfo {
  enum Flag : uint32_t { kReleaseName = 1u << 4, kHasName = 1u << 27, kReadable = 1u << 30, kWritable = 1u << 31 };
  char name[52];
  const char* unitName;
  uint32_t clump;
  char* wholeName;  // kHasName; with kReleaseName the host must free() it
  uint32_t unit;    // 0: none
  float min, max, initial;
  uint32_t flags;
};

struct Preset {
  int32_t number;  // negative: the user's
  const char* name;
};

struct ViewInfo {
  const char *bundleName, *factoryClassName;
};

struct Dictionary {
  struct Entry {
    const char* key;
    int64_t number;
    const void* data;  // null: it is the number
    size_t size;       // a text goes without its 0
  };
  size_t count;
  const Entry* entries;
};

static_assert(sizeof(Description) == 20 && sizeof(StreamFormat) == 40 && sizeof(Preset) == 16);
static_assert(sizeof(TimeStamp) == 64 && offsetof(TimeStamp, flags) == 56 && sizeof(ParameterInfo) == 104);
static_assert(sizeof(HostCallbacks) == 40 && sizeof(MidiCallback) == 16 && sizeof(PacketList) == 2048);
static_assert(sizeof(ViewInfo) == 16);

}  // namespace au
