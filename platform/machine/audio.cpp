// Apart from the rest, which the plug-ins have too: whoever links this gets the sound cards' libraries with it.
#include "platform/audio.h"

#include <algorithm>
#include <limits>

#include "platform/audio_backends.h"
#include "platform/audio_cycle.h"
#include "platform/host_time.h"

namespace platform {

// Cards are looked for only when JACK lists nothing. The offline device goes on last, so the list
// is never empty.
std::vector<AudioDeviceDesc> listAudioDevices() {
  auto devices = listJackDevices();
  if (devices.empty()) devices = listCardDevices();
  devices.push_back(offlineDevice());
  return devices;
}

bool isAudioDeviceThere(uint32_t id) {
  if (id == kOfflineDevice) return true;
  return std::ranges::count(id == kJackDevice ? listJackDevices() : listCardDevices(), id, &AudioDeviceDesc::id);
}

// A backend answers null when it can't open the wished device, and the wish then ends offline, as
// an id of 0 does. A failed JACK wish is not tried on a card.
std::unique_ptr<AudioStream> AudioStream::open(const StreamWish& wish, AudioClient& client) {
  std::unique_ptr<AudioStream> stream;
  if (wish.device == kJackDevice) {
    stream = openJackStream(wish, client);
  } else if (wish.device != 0 && wish.device != kOfflineDevice) {
    stream = openCardStream(wish, client);
  }
  return stream ? std::move(stream) : openOfflineStream(wish, client);
}

ManualAudio::ManualAudio(AudioClient& client, unsigned inputs, unsigned outputs, double rate)
    : client_(client),
      in_(inputs, std::vector<float>(kMaxFrames)),
      out_(outputs, std::vector<float>(kMaxFrames)),
      next_{0, hostTime(), rate} {}

std::span<float> ManualAudio::input(unsigned channel) { return in_.at(channel); }

void ManualAudio::run(unsigned frames) {
  frames_ = std::clamp(frames, 1u, kMaxFrames);
  const FlushDenormals flush;
  std::vector<const float*> in;
  std::vector<float*> out;
  for (auto& channel : in_) in.push_back(channel.data());
  for (auto& channel : out_) {
    // Samples that the client leaves unwritten stay NaN, so they can't pass for silence.
    std::fill(channel.begin(), channel.end(), std::numeric_limits<float>::quiet_NaN());
    out.push_back(channel.data());
  }
  client_.render({in, out, frames_, next_});
  next_.sample += frames_;
  // Each step is rounded to whole nanoseconds: 64 frames at 48000 Hz add 1333333.
  next_.hostNs += uint64_t(frames_ * 1e9 / next_.sampleRate + 0.5);
}

// Ends where the last run() did, while input() spans all kMaxFrames.
std::span<const float> ManualAudio::output(unsigned channel) const {
  return std::span(out_.at(channel)).first(frames_);
}

}  // namespace platform
