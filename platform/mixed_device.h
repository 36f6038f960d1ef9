#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "platform/device_api.h"

namespace platform {

// Another program that plays inside ours: a library with the functions of device_api.h.
class MixedDevice {
 public:
  static std::vector<std::unique_ptr<MixedDevice>> installed();          // in the user's folder of devices
  static std::unique_ptr<MixedDevice> load(const std::string& library);  // null: it is none
  ~MixedDevice();
  MixedDevice(const MixedDevice&) = delete;

  static constexpr unsigned kLongestPass = 8192;
  const std::string& name() const { return name_; }
  unsigned numChannels() const { return numChannels_; }

  // One thread, not the one that renders.
  bool open(double sampleRate, unsigned longestPass);                    // again when these change
  bool isOpen() const { return open_.load(std::memory_order_acquire); }  // any thread
  void idle();                                                           // regularly, while it is open

  // The thread that renders. Several may ask for a pass, each for as much of it as it needs now.
  struct Transport {
    bool playing;
    double beat;  // at the first frame of the pass
    double tempo;
  };
  void render(uint64_t pass, unsigned endFrame, const Transport&) noexcept;
  const float* channel(unsigned c) const { return &samples_[size_t{c} * kLongestPass]; }  // from the pass's first frame

 private:
  explicit MixedDevice(void* library);
  void drive(unsigned frames, const Transport&) noexcept;

  void* const library_;
  std::string name_;
  unsigned numChannels_ = 0;
  std::atomic<bool> open_{false};
  double sampleRate_ = 0;
  unsigned longestPass_ = 0;
  decltype(&RWDEFDriveAudio) driveAudio_ = nullptr;
  std::atomic_flag busy_;  // it plays or changes its sizes, never both at once

  std::vector<float> samples_;  // made once, when it is opened
  uint64_t pass_ = ~uint64_t(0);
  unsigned done_ = 0;
  RwAudioInput input_{};
  RwAudioOutput output_{};
  RwEvent events_[64];
};

}  // namespace platform
