#pragma once
#include <string>

#include "model/media/files/k_audio_file.h"
#include "model/media/media_buffer.h"

namespace quarlo_model {

struct RecordingFile {
  std::string folder, name;
  KAudioFileType type = kAiffFile;
  unsigned bits = platform::SoundFile::kFloatBits;  // every bit, also of layers that add up to more than full scale
  double sampleRate = 0;

  std::string path() const { return folder + "/" + name; }
  // A new file of frames that may be recorded over meanwhile. 0, or the system's error, and no half file is left. Not
  // for the render thread.
  int write(const MediaBufferAudio&, unsigned start, unsigned end) const;
};

}  // namespace quarlo_model
