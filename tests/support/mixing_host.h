/*
 * Loads the device library, looks its functions up by name and drives it one block at a time. The
 * constructor opens the device and the destructor closes it before it unloads the library. A test
 * sets fields of input, calls run() and reads left, right and output.
 */
#pragma once
#include <dlfcn.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "platform/device_api.h"
#include "support/test_data.h"

// A small mixing host. It loads the device as any host does.
class MixingHost {
 public:
  explicit MixingHost(int frames = 512)
      : library_(dlopen(builtFile("rewire/Kaleidorum4RW.so").c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!library_) std::fprintf(stderr, "%s\n", dlerror());
    unsetenv("XDG_RUNTIME_DIR");  // its channel lies in the test's own home then
    const RwAudioInfo info{48000, frames};
    opened = call<int32_t(const RwAudioInfo*)>("RWDEFOpenDevice")(&info);
  }
  ~MixingHost() {
    call<void()>("RWDEFCloseDevice")();
    dlclose(library_);
  }
  template <class Function>
  Function* call(const char* name) const {
    return reinterpret_cast<Function*>(dlsym(library_, name));
  }
  bool isCloseOk() const { return call<int32_t()>("RWDEFIsCloseOK")(); }
  void idle() const { call<void()>("RWDEFIdle")(); }

  // A block, and what the device sends with it.
  void run(uint32_t frames = 512) {
    output.events = events;
    output.eventCapacity = std::size(events);
    input.frames = frames;
    input.tempo = 120000;
    input.servedChannels[0] = 3;
    // Filled with 1 and not 0, so that a silent block shows that the device has written the
    // silence itself.
    left.assign(frames, 1);
    right.assign(frames, 1);
    input.channels[0] = left.data();
    input.channels[1] = right.data();
    call<void(const RwAudioInput*, RwAudioOutput*)>("RWDEFDriveAudio")(&input, &output);
    // Two beats a second, to match the tempo: 24000 frames move the position by one beat. It
    // stands still unless the test sets playing.
    if (input.playing) input.position += int64_t(frames * 2 * RW_TICKS_PER_BEAT / 48000);
  }

  // Both sides need a peak above 0.1; negative samples don't count.
  bool sounds() const { return std::ranges::max(left) > 0.1f && std::ranges::max(right) > 0.1f; }

  int32_t opened = 0;
  RwAudioInput input{};
  RwAudioOutput output{};
  // run() has the device write here from the start again, so read the events before the next
  // block.
  RwEvent events[64];
  std::vector<float> left, right;

 private:
  void* const library_;
};
