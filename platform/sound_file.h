#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform {

class Mp4Sound;

enum class SoundContainer { aiff, wave };
struct SoundFacts {
  int64_t frames = 0;
  int channels = 0, bits = 0;  // bits 0: compressed
  double rate = 0;
};

// Any readable sound file, or a new AIFF or WAVE file of 16 or 24 bit or float samples, as separate float channels.
// Status: 0 = success, an errno (2 missing, 17 exists, 27 too large, 28 disk full), else 1000 + libsndfile's number.
// One thread at a time, never the render thread; the destructor closes.
class SoundFile {
 public:
  static constexpr int kFloatBits = 32;  // such a file keeps every sample as it is, and never clips

  static std::unique_ptr<SoundFile> open(const std::string& path, int& status);
  // Never touches an existing file. What is written stays readable if the process dies.
  static std::unique_ptr<SoundFile> create(const std::string& path, SoundContainer, int channels, int bits, double rate,
                                           int& status);
  ~SoundFile();

  const SoundFacts& facts() const { return facts_; }  // frames: those that are really there, whatever the header says
  int64_t position() const { return position_; }
  int seek(int64_t frame);

  // frames: wanted in, read out; 0 = end. Further channels of the file are dropped, further buffers stay as they are.
  int read(std::span<float* const> channels, uint32_t& frames);
  int write(std::span<const float* const> channels,
            uint32_t frames);  // whole numbers clip beyond -1 to 1; missing channels: silence
  int close();                 // 0, or the first error since opening

 private:
  SoundFile();
  static std::unique_ptr<SoundFile> openMp4(const std::string& path, int& status);
  int keep(int status);

  void* file_ = nullptr;
  std::unique_ptr<Mp4Sound> mp4_;  // in its place
  SoundFacts facts_;
  int64_t position_ = 0, maxFrames_ = 0;
  int firstError_ = 0;
  std::vector<float> interleaved_;
};

bool canOpenSoundFile(const std::string& path);

}  // namespace platform
