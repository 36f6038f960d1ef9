#pragma once
#include <atomic>
#include <memory>

#include "model/engine/input_ring.h"
#include "model/music/units.h"

namespace quarlo_model {

// Keeps an engine rendering whatever becomes of the audio device: the engine answers nobody while it doesn't render.
// Belongs to the thread that supervises, the dispatcher's; another may set it up before.
class AudioHost final : platform::AudioClient {
 public:
  explicit AudioHost(platform::AudioClient& engine) : engine_(engine) {}
  ~AudioHost() { stopAudio(); }

  static constexpr uint32_t kFirstToCome = ~0u;  // as the output, where there is no device yet

  // Opens the devices (0: none) and answers what the engine can count on. Frames and rate are wishes (see StreamWish).
  platform::StreamFacts open(uint32_t outputDevice, uint32_t inputDevice, unsigned frames, unsigned rate = 0);
  void startAudio();
  void stopAudio();
  // Again and again. A lost device gives way to "Offline" and is taken back when it returns. Never to another card:
  // that may be the laptop's speakers, or the one that a server needs to start again.
  void supervise();
  platform::StreamFacts facts() const { return output_->facts(); }

 private:
  void render(const platform::AudioBlock&) noexcept override;
  void openOutput();
  void openInput();
  bool hasSeparateInput() const { return inputDevice_ && inputDevice_ != outputDevice_; }
  bool outputIsBack();

  platform::AudioClient& engine_;
  uint32_t outputDevice_ = 0, inputDevice_ = 0;
  unsigned frames_ = music::kDefaultBlockFrames, rate_ = 0;
  bool running_ = false, inputIsAway_ = false;
  std::atomic<bool> inBlock_{false};
  uint64_t nextTryNs_ = 0;
  std::unique_ptr<InputRing> ring_;                        // of a separate input device; made before anything renders
  std::unique_ptr<platform::AudioStream> output_, input_;  // they end before the ring does
};

}  // namespace quarlo_model
