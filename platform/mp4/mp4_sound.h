#pragma once
#include <memory>
#include <string>

#include "platform/sound_file.h"

namespace platform {

// Reads the sound of an M4A file, AAC or lossless, which libsndfile can't. FFmpeg's libraries bring a hundred others
// with them, so they are loaded only when the first such file is met.
class Mp4Sound {
 public:
  static std::unique_ptr<Mp4Sound> open(const std::string& regularFile);  // null: it is none, or can't be decoded
  ~Mp4Sound();

  const SoundFacts& facts() const { return facts_; }  // without the silence that an encoder puts at both ends
  int64_t read(float* interleaved, int64_t frames);   // how many there were
  bool seek(int64_t frame);

 private:
  class Decoder;
  Mp4Sound() = default;

  std::string path_;
  SoundFacts facts_;
  std::unique_ptr<Decoder> decoder_;
  int64_t position_ = 0;
};

}  // namespace platform
