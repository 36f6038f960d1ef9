/*
 * Loads devices from shared libraries and has them render audio piece by piece. load() keeps a
 * library only if it exports the needed functions and reports channels. open() must succeed before
 * render(), which fills samples_ up to a given frame of the pass. When a device is reopened, busy_
 * keeps the change apart from rendering: open() waits, render() leaves silence instead.
 */
#include "platform/mixed_device.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstring>
#include <thread>

#include "platform/files.h"
#include "platform/folders.h"

namespace platform {

namespace {
template <class Function>
Function* find(void* library, const char* name) {
  return reinterpret_cast<Function*>(dlsym(library, name));
}
constexpr std::string_view kOwnDevices = "Kaleidorum";  // the program never plays inside itself
}  // namespace

std::vector<std::unique_ptr<MixedDevice>> MixedDevice::installed() {
  std::vector<std::unique_ptr<MixedDevice>> devices;
  const std::string folder = libraryFolder() + "/Devices";
  std::vector<std::string> files = entriesOf(folder);
  for (const std::string& file : files)
    if (file.ends_with(".so") && !file.starts_with(kOwnDevices))
      if (auto device = load(folder + "/" + file)) devices.push_back(std::move(device));
  return devices;
}

std::unique_ptr<MixedDevice> MixedDevice::load(const std::string& path) {
  // RTLD_NOW makes an unresolved function fail here instead of during rendering; RTLD_LOCAL keeps
  // the equal names of several devices apart.
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) return nullptr;
  // The device owns the library from here on, so refusing it below also unloads it.
  std::unique_ptr<MixedDevice> device(new MixedDevice(library));
  return device->driveAudio_ && device->numChannels_ && !device->name_.starts_with(kOwnDevices) ? std::move(device)
                                                                                                : nullptr;
}

MixedDevice::MixedDevice(void* library) : library_(library) {
  // Checked once here, so that later calls can use the result of find() without a null test. An
  // early return leaves driveAudio_ unset, and load() refuses the device.
  for (const char* needed : {"RWDEFOpenDevice", "RWDEFCloseDevice", "RWDEFSetAudioInfo", "RWDEFIdle"})
    if (!dlsym(library, needed)) return;
  const auto getInfo = find<void(RwDeviceInfo*)>(library, "RWDEFGetDeviceInfo");
  if (!getInfo) return;
  const auto info = std::make_unique<RwDeviceInfo>();
  getInfo(info.get());
  name_.assign(info->name, strnlen(info->name, RW_NAME_LENGTH));
  numChannels_ = unsigned(std::clamp(info->channelCount, 0, int(RW_CHANNELS)));
  driveAudio_ = find<void(const RwAudioInput*, RwAudioOutput*)>(library, "RWDEFDriveAudio");
}

MixedDevice::~MixedDevice() {
  if (isOpen()) find<void()>(library_, "RWDEFCloseDevice")();
  dlclose(library_);
}

bool MixedDevice::open(double sampleRate, unsigned longestPass) {
  longestPass = std::min(longestPass, kLongestPass);
  if (sampleRate == sampleRate_ && longestPass == longestPass_) return true;
  const RwAudioInfo info{int32_t(sampleRate), int32_t(longestPass)};
  if (isOpen()) {
    while (busy_.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
    find<void(const RwAudioInfo*)>(library_, "RWDEFSetAudioInfo")(&info);
  } else if (find<int32_t(const RwAudioInfo*)>(library_, "RWDEFOpenDevice")(&info) != RW_OK) {
    return false;
  }
  // Room for kLongestPass whatever was asked for: reopening then leaves the buffer where it is,
  // and render() finds channel c at c * kLongestPass.
  samples_.resize(size_t{numChannels_} * kLongestPass);
  sampleRate_ = sampleRate;
  longestPass_ = longestPass;
  busy_.clear(std::memory_order_release);
  open_.store(true, std::memory_order_release);
  return true;
}

void MixedDevice::idle() { find<void()>(library_, "RWDEFIdle")(); }

void MixedDevice::render(uint64_t pass, unsigned endFrame, const Transport& transport) noexcept {
  if (pass != pass_) done_ = 0;
  pass_ = pass;
  endFrame = std::min(endFrame, kLongestPass);
  // Calls with 16 and then 64 in one pass render frames 0 to 15 and 16 to 63; repeating 64 does
  // nothing.
  if (endFrame <= done_) return;
  for (unsigned c = 0; c < numChannels_; ++c) {
    input_.servedChannels[c / 32] |= 1u << (c % 32);
    input_.channels[c] = &samples_[size_t{c} * kLongestPass + done_];
    std::fill_n(input_.channels[c], endFrame - done_, 0.f);
  }
  if (!busy_.test_and_set(std::memory_order_acquire)) {  // else it is silent
    if (endFrame <= longestPass_) drive(endFrame - done_, transport);
    busy_.clear(std::memory_order_release);
  }
  // Silent frames count too, so a later call does not go back to them.
  done_ = endFrame;
}

void MixedDevice::drive(unsigned frames, const Transport& transport) noexcept {
  input_.frames = frames;
  input_.playing = transport.playing;
  input_.tempo = uint32_t(std::clamp(transport.tempo, 1.0, 1000.0) * 1000);
  // transport.beat belongs to frame 0 of the pass. With done_ at 240, tempo 120 and 48000 frames a
  // second, 240 * 120 / 60 / 48000 adds 0.01 beats.
  const double beat = transport.beat + (transport.playing ? done_ * transport.tempo / 60 / sampleRate_ : 0);
  input_.position = int64_t(beat * RW_TICKS_PER_BEAT);
  output_.events = events_;
  output_.eventCapacity = std::size(events_);
  driveAudio_(&input_, &output_);
}

}  // namespace platform
