// Apart from the engine, which the plug-ins have too: it opens sound cards.
#include "model/engine/audio_host.h"

#include "model/runtime/base/log.h"
#include "platform/host_time.h"

namespace quarlo_model {

using platform::AudioStream;
using platform::kOfflineDevice;
using quarlo_base::print;

platform::StreamFacts AudioHost::open(uint32_t outputDevice, uint32_t inputDevice, unsigned frames, unsigned rate) {
  outputDevice_ = outputDevice;
  inputDevice_ = inputDevice;
  frames_ = frames;
  rate_ = rate;
  openOutput();
  if (hasSeparateInput()) openInput();
  platform::StreamFacts facts = output_->facts();
  if (input_) facts.inputs = input_->facts().inputs;
  return facts;
}

void AudioHost::openOutput() {
  // "Offline" plays on while a slow server opens the next. Any other device may be the one that is opened anew.
  if (output_ && output_->facts().device != kOfflineDevice) output_ = nullptr;
  const uint32_t device = outputDevice_ == kFirstToCome ? kOfflineDevice : outputDevice_;
  auto next = AudioStream::open({device, inputDevice_ && !hasSeparateInput(), true, frames_, rate_}, *this);
  output_ = nullptr;  // before the next starts: two streams at once would be two threads in one engine
  output_ = std::move(next);
  const auto facts = output_->facts();
  print("AudioHost: device %u, %u outputs, %u inputs, %u frames, %.0f Hz\n", facts.device, facts.outputs, facts.inputs,
        facts.frames, facts.rate);
}

void AudioHost::openInput() {
  constexpr unsigned kMostChannels = 32;
  if (!ring_) ring_ = std::make_unique<InputRing>(kMostChannels);
  input_ = nullptr;
  inputIsAway_ = false;
  const double rate = output_->facts().rate;
  input_ = AudioStream::open({inputDevice_, true, false, frames_, unsigned(rate)}, *ring_);
  if (input_->facts().rate == rate && input_->facts().device != kOfflineDevice) return;
  print("AudioHost: no input, device %u is missing or runs at another rate\n", inputDevice_);
  inputIsAway_ = input_->facts().device == kOfflineDevice;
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

bool AudioHost::outputIsBack() {
  if (!outputDevice_ || outputDevice_ == kOfflineDevice || output_->facts().device != kOfflineDevice) return false;
  if (outputDevice_ != kFirstToCome) return platform::isAudioDeviceThere(outputDevice_);
  for (const platform::AudioDeviceDesc& device : platform::listAudioDevices()) {
    if (device.id == kOfflineDevice || !device.outputs) continue;
    if (device.id == inputDevice_) input_ = nullptr;  // one stream has both from now on
    outputDevice_ = device.id;
    return true;
  }
  return false;
}

// While a hosted unit hangs in a block, its device seems lost. But whoever gives up the stream waits for that block.
void AudioHost::supervise() {
  constexpr uint64_t kNextTryNs = 2'000'000'000;
  if (!running_ || inBlock_) return;
  const uint64_t now = platform::hostTime();
  const bool lost = output_->lost(), looks = now >= nextTryNs_;
  if (lost || looks) nextTryNs_ = now + kNextTryNs;
  if (lost) print("AudioHost: the audio device is gone\n");
  const bool renewed = lost || (looks && outputIsBack());
  if (renewed) {
    openOutput();
    output_->start();
  }
  if (!hasSeparateInput()) return;
  if (renewed || (input_ ? input_->lost() : looks && inputIsAway_ && platform::isAudioDeviceThere(inputDevice_))) {
    openInput();
    if (input_) input_->start();
  }
}

void AudioHost::render(const platform::AudioBlock& block) noexcept {
  inBlock_ = true;
  const bool isWhole = !ring_ || !block.in.empty();
  engine_.render({isWhole ? block.in : ring_->read(block.frames), block.out, block.frames, block.time});
  inBlock_ = false;
}

}  // namespace quarlo_model
