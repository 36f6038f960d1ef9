#pragma once
#include <memory>

#include "model/engine/input_ring.h"

namespace quarlo_model {

// Keeps an engine rendering whatever becomes of the audio device: the engine answers nobody while it doesn't render.
// Belongs to the thread that supervises, the dispatcher's; another may set it up before.
class AudioHost final : platform::AudioClient {
 public:
  explicit AudioHost(platform::AudioClient& engine) : engine_(engine) {}
  ~AudioHost() { stopAudio(); }

  // Opens the devices (0: none) and answers what the engine can count on. Frames are a wish.
  platform::StreamFacts open(uint32_t outputDevice, uint32_t inputDevice, unsigned frames);
  void startAudio();
  void stopAudio();
  void supervise();  // again and again: a lost device gives way to what there is, and is taken back when it returns
  platform::StreamFacts facts() const { return output_->facts(); }

 private:
  void render(const platform::AudioBlock&) noexcept override;
  void openOutput();
  void openInput();

  platform::AudioClient& engine_;
  uint32_t outputDevice_ = 0, inputDevice_ = 0;
  unsigned frames_ = 512;
  bool running_ = false;
  uint64_t nextTryNs_ = 0;
  std::unique_ptr<InputRing> ring_;                        // of a separate input device
  std::unique_ptr<platform::AudioStream> output_, input_;  // they end before the ring does
};

}  // namespace quarlo_model
