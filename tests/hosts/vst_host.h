/*
 * Loads a VST library and drives its one plug-in by opcodes and render calls. The plug-in calls
 * back into answer, which hands out the shared time record and stores outgoing MIDI in heard_;
 * after a block keepHeard turns that into played, stamped with the frame at which the block began.
 * The time record moves on at the end of render, so the plug-in reads the position of the block's
 * start. A test can set watch to wrap the calls that pass events or render.
 */
#pragma once
#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <functional>
#include <stdexcept>
#include <string>
#include <thread>

#include "hosts/played_midi.h"
#include "plugins/vst/abi.h"

// A host with one instance of the VST library: 48 kHz, 120 beats a minute, stopped at the start. It knows nothing of
// the library but its entry point.
class VstHost {
 public:
  static constexpr double kRate = 48000;
  static constexpr int kLongestBlock = 16384;

  explicit VstHost(const std::string& library, int blockSize = 256) : blockSize(blockSize) {
    void* loaded = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!loaded) throw std::runtime_error(dlerror());
    plug = reinterpret_cast<vst::Plug* (*)(vst::Call)>(dlsym(loaded, "VSTPluginMain"))(answer);
    // The host's own reference goes at once, so something else has to keep the library loaded for
    // the calls that follow.
    dlclose(loaded);
    if (!plug) return;
    // Has to be set before the first opcode, since answer finds the host through it.
    plug->user = this;
    // Room for the messages of a block, so that answer need not allocate inside a watched call
    // while there are no more than 8192.
    heard_.reserve(8192);
    call(vst::kOpen);
    setFormat(kRate, blockSize);
  }
  ~VstHost() { close(); }
  VstHost(const VstHost&) = delete;

  intptr_t call(int32_t op, void* ptr = nullptr, intptr_t value = 0, int32_t index = 0, float opt = 0) {
    return plug->call(plug, op, index, value, ptr, opt);
  }
  void close() {
    if (plug) call(vst::kClose);
    plug = nullptr;
    // Fetches the messages that the plug-in sent while it closed.
    keepHeard();
  }
  void setFormat(double rate, int frames) {
    // The plug-in is switched off while its rate and block size change, and on again afterwards.
    call(vst::kSwitchOnOrOff, nullptr, 0);
    call(vst::kSetSampleRate, nullptr, 0, 0, float(rate));
    call(vst::kSetBlockSize, nullptr, frames);
    call(vst::kSwitchOnOrOff, nullptr, 1);
    // A rate of zero or less still reaches the plug-in, but the host's clock keeps its old one, as
    // render divides by it.
    if (rate > 0) time.rate = rate;
  }
  std::string text(int32_t op) {
    // Filled with zeros, so an opcode that writes nothing gives an empty string. An answer must
    // leave room for its closing zero.
    char field[64] = {};
    call(op, field);
    return field;
  }

  std::vector<uint8_t> getChunk() {
    // The plug-in sets the pointer to memory of its own and returns the size; the bytes are copied
    // before another call can change them.
    uint8_t* bytes = nullptr;
    const intptr_t size = call(vst::kGetChunk, &bytes);
    return {bytes, bytes + size};
  }
  void setChunk(std::vector<uint8_t> bytes) { call(vst::kSetChunk, bytes.data(), intptr_t(bytes.size())); }
  // Returns when it plays: the plug-in answers what it was given until the stack is there.
  void load(std::vector<uint8_t> bytes) {
    // The extra zero byte makes the given state differ from the one that the loaded stack writes
    // itself. Without it, a state that saves back unchanged would look as if it were still
    // loading, and the loop would use up its 10000 tries.
    bytes.resize(bytes.size() + 1);
    setChunk(bytes);
    for (int tries = 0; tries < 10000 && getChunk() == bytes; ++tries) {
      render(8);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    render(8);
  }

  void send(const std::vector<PlayedMidi>& messages) {  // their frames are those of the next block
    std::vector<vst::Midi> records;
    std::vector<intptr_t> list{intptr_t(messages.size()), 0};
    // The list points into records, so they must not move while it grows.
    records.reserve(messages.size());
    for (const auto& [at, bytes] : messages) {
      records.push_back({vst::Midi::kType, sizeof(vst::Midi), int32_t(at)});
      std::ranges::copy(bytes, records.back().data);
      list.push_back(reinterpret_cast<intptr_t>(&records.back()));
    }
    // The first two slots are the count and a zero, then come the pointers. With few messages the
    // list would be shorter than the Events type that the plug-in reads it as, so it is filled up
    // with zeros.
    list.resize(std::max(list.size(), sizeof(vst::Events) / sizeof(intptr_t)));
    around([&] { call(vst::kProcessEvents, list.data()); });
  }
  void render(int frames) {
    float* ins[] = {in[0].data(), in[1].data()};
    float* outs[] = {out[0].data(), out[1].data()};
    // Marks the samples, so that a test can tell the ones that the plug-in left unwritten.
    for (float* channel : outs) std::fill_n(channel, frames, kUnwritten);
    around([&] { plug->render(plug, ins, outs, frames); });
    // Must come before frame moves, because the messages are placed from the start of the block.
    keepHeard();
    frame += frames;
    // 256 frames at 120 beats a minute and 48 kHz are 256 * 120 / (60 * 48000), about 0.0107
    // quarters.
    if (time.flags & vst::Time::kPlaying) time.quarters += frames * time.tempo / (60 * time.rate);
  }
  void run(int64_t frames) {
    for (; frames > 0; frames -= blockSize) render(int(std::min<int64_t>(frames, blockSize)));
  }
  void play(double beat = 0) {  // frames count from here
    time.quarters = beat;
    time.flags |= vst::Time::kPlaying;
    frame = 0;
    played.clear();
  }
  void stop() { time.flags &= ~vst::Time::kPlaying; }

  static constexpr float kUnwritten = 77;
  vst::Plug* plug = nullptr;  // null: refused
  int blockSize;
  vst::Time time{.rate = kRate,
                 .tempo = 120,
                 .upper = 4,
                 .lower = 4,
                 .flags = vst::Time::kHasQuarters | vst::Time::kHasTempo | vst::Time::kHasSignature};
  // When false, the plug-in gets a null pointer in answer to its question for the time.
  bool hasTime = true;
  int64_t frame = 0;
  int editNotices = 0;
  std::array<std::vector<float>, 2> in{std::vector<float>(kLongestBlock), std::vector<float>(kLongestBlock)}, out = in;
  std::vector<PlayedMidi> played;
  std::function<bool(int width, int height)> onResize = [](int, int) { return true; };
  std::function<void(const std::function<void()>&)> watch;  // runs each call that must be real-time

 private:
  template <class Call>
  void around(Call call) {
    watch ? watch(call) : call();
  }
  void keepHeard() {
    // Takes three bytes whatever the message, so one of two bytes has a third in played.
    for (const vst::Midi& midi : heard_) played.push_back({frame + midi.frame, {midi.data, midi.data + 3}});
    heard_.clear();
  }
  static intptr_t answer(vst::Plug* plug, int32_t op, int32_t index, intptr_t value, void* ptr, float) {
    // Answered before user is read: the library may ask for it from within its entry point, when
    // user is not yet set.
    if (op == vst::kHostVersion) return 2400;
    VstHost& host = *static_cast<VstHost*>(plug->user);
    if (op == vst::kHostTime) return host.hasTime ? reinterpret_cast<intptr_t>(&host.time) : 0;
    // The width comes in index and the height in value.
    if (op == vst::kHostSizeWindow) return host.onResize(index, int(value));
    if (op == vst::kHostStateChanged) ++host.editNotices;
    if (op != vst::kHostEvents) return 0;
    const auto& events = *static_cast<vst::Events*>(ptr);
    for (int32_t i = 0; i < events.count; ++i) host.heard_.push_back(*events.event[i]);
    return 1;
  }
  std::vector<vst::Midi> heard_;
};
