#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Streams of audio blocks from a device: a JACK server when one runs, else ALSA or PulseAudio, and always "Offline",
// which plays to nobody at the right speed.
namespace platform {

inline constexpr uint32_t kJackDevice = 1;  // all cards of a server are one device
inline constexpr uint32_t kOfflineDevice = 998;
inline constexpr unsigned kMaxBlockFrames = 2048;  // the most that a device stream hands over at once

// The block's first frame: its number since the stream began, and the host time at which it is heard.
struct BlockTime {
  uint64_t sample;
  uint64_t hostNs;
  double sampleRate;
};

struct AudioBlock {
  std::span<const float* const> in;  // of the same device and cycle; empty without input
  std::span<float* const> out;       // holds anything: the client writes every frame
  unsigned frames;
  BlockTime time;
};

class AudioClient {
 public:
  // On the audio thread, one call at a time. Frames and rate may change from block to block.
  virtual void render(const AudioBlock& block) noexcept = 0;

 protected:
  ~AudioClient() = default;
};

struct AudioDeviceDesc {
  uint32_t id;  // never 0; follows from the backend and the name, so it is the same when the device returns
  std::string name;
  unsigned inputs, outputs;
  std::vector<unsigned> rates;  // the one that it runs at first
  unsigned minFrames = 16, maxFrames = kMaxBlockFrames;
};
std::vector<AudioDeviceDesc> listAudioDevices();  // the default output first, "Offline" last
bool isAudioDeviceThere(uint32_t id);

struct StreamWish {
  uint32_t device;
  bool input, output;
  unsigned frames;
  unsigned rate = 0;  // for a card that has it; else, and with 0, the device runs at its own
};
struct StreamFacts {
  uint32_t device;
  unsigned inputs, outputs, frames;
  double rate;
};

class AudioStream {
 public:
  // Never null: a device that can't be opened gives way to "Offline", never to another, which facts() then tells.
  static std::unique_ptr<AudioStream> open(const StreamWish& wish, AudioClient& client);
  virtual ~AudioStream() = default;  // no render runs after it; never call it from render

  virtual StreamFacts facts() const = 0;  // as of now: a server may change its block size at any time
  virtual void start() = 0;
  virtual void stop() = 0;
  // The device is gone, silent for half a second, or calls faster than real time. It stays lost: open another stream.
  virtual bool lost() = 0;
};

// An audio device for tests: the caller is its thread, and time passes only in run().
class ManualAudio {
 public:
  static constexpr unsigned kMaxFrames = 8192;
  ManualAudio(AudioClient& client, unsigned inputs, unsigned outputs, double rate);

  std::span<float> input(unsigned channel);               // what the next run() hands in
  void run(unsigned frames);                              // one block of 1 to kMaxFrames
  std::span<const float> output(unsigned channel) const;  // of the last block; NaN where the client wrote nothing
  const BlockTime& next() const { return next_; }         // of the coming block
  void setRate(double rate) { next_.sampleRate = rate; }

 private:
  AudioClient& client_;
  std::vector<std::vector<float>> in_, out_;
  unsigned frames_ = 0;
  BlockTime next_;
};

}  // namespace platform
