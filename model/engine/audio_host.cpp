/*
 * Drives an engine from an output stream and brings it input either from the same device or from a
 * second one through a ring. The output is opened first, because a separate input is accepted only
 * at the output's rate. Once audio is started, the supervising call looks for lost streams and
 * opens them anew, while the output stream's callback hands each block to the engine.
 */
#include "model/engine/audio_host.h"

#include "model/runtime/base/log.h"
#include "platform/host_time.h"

namespace quarlo_model {

using platform::AudioStream;
using platform::kOfflineDevice;
using quarlo_base::print;

platform::StreamFacts AudioHost::open(uint32_t outputDevice, uint32_t inputDevice, unsigned frames) {
  outputDevice_ = outputDevice;
  inputDevice_ = inputDevice;
  frames_ = frames;
  openOutput();
  if (inputDevice_ && inputDevice_ != outputDevice_) openInput();
  platform::StreamFacts facts = output_->facts();
  if (input_) facts.inputs = input_->facts().inputs;
  return facts;
}

void AudioHost::openOutput() {
  output_ = nullptr;  // two streams at once would be two threads in one engine
  output_ = AudioStream::open({outputDevice_, inputDevice_ && inputDevice_ == outputDevice_, true, frames_}, *this);
  const auto facts = output_->facts();
  print("AudioHost: device %u, %u outputs, %u inputs, %u frames, %.0f Hz\n", facts.device, facts.outputs, facts.inputs,
        facts.frames, facts.rate);
}

void AudioHost::openInput() {
  constexpr unsigned kMostChannels = 32;
  if (!ring_) ring_ = std::make_unique<InputRing>(kMostChannels);
  input_ = nullptr;
  input_ = AudioStream::open({inputDevice_, true, false, frames_}, *ring_);
  // Beside an output at 48000 Hz, an input at 44100 Hz is given up, and the engine runs on without
  // that stream.
  if (input_->facts().rate == output_->facts().rate && input_->facts().device != kOfflineDevice) return;
  print("AudioHost: no input, device %u is missing or runs at another rate\n", inputDevice_);
  input_ = nullptr;
}

void AudioHost::startAudio() {
  running_ = true;
  if (input_) input_->start();
  if (output_) output_->start();
}

void AudioHost::stopAudio() {
  running_ = false;
  if (input_) input_->stop();
  if (output_) output_->stop();
}

void AudioHost::supervise() {
  if (!running_) return;
  constexpr uint64_t kNextTryNs = 2'000'000'000;
  const uint64_t now = platform::hostTime();
  const bool lost = output_->lost();
  bool again = lost;
  // A lost stream is replaced at once. One that already runs offline is tried again every two
  // seconds at most, and only if more than one device is listed.
  if (!lost && now >= nextTryNs_ && output_->facts().device == kOfflineDevice && outputDevice_ != kOfflineDevice &&
      outputDevice_) {
    nextTryNs_ = now + kNextTryNs;
    again = platform::listAudioDevices().size() > 1;
  }
  if (again) {
    if (lost) print("AudioHost: the audio device is gone\n");
    openOutput();
    output_->start();
    nextTryNs_ = now + kNextTryNs;
  }
  // Where there is no input stream, it gets another try only when the output has just been
  // reopened.
  if (input_ ? input_->lost() : again && inputDevice_ && inputDevice_ != outputDevice_) {
    openInput();
    if (input_) input_->start();
  }
}

void AudioHost::render(const platform::AudioBlock& block) noexcept {
  // Once made, the ring replaces the block's own input, even while input_ is null.
  if (!ring_) return engine_.render(block);
  engine_.render({ring_->read(block.frames), block.out, block.frames, block.time});
}

}  // namespace quarlo_model
