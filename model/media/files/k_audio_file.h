#pragma once
#include <memory>
#include <span>

#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "platform/sound_file.h"

namespace quarlo_model {

enum KAudioFileType : uint32_t { kAiffFile = 1, kWaveFile = 2, kMp3File = 4, kM4aFile = 5 };  // the last two: read only

// How samples lie in a file, or in memory.
struct StreamDescription {
  double sampleRate = 0;
  uint32_t formatId = 0, formatFlags = 0, bytesPerPacket = 0, framesPerPacket = 0, bytesPerFrame = 0,
           channelsPerFrame = 0, bitsPerChannel = 0;
  bool operator==(const StreamDescription&) const = default;
};
StreamDescription fileDescription(KAudioFileType, unsigned channels, unsigned bits, double rate);
StreamDescription clientDescription(unsigned channels, double rate);  // separate floats, at the file's own rate

// Reads any sound file, or writes a new one, as one float buffer per channel. All operations answer 0 or the system's
// error. Not for the render thread.
class KAudioFile : public Class<KAudioFile, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("audf"), "KAudioFile", "KAudioFile"};
  // The file to read, or the folder to write in.
  static KAudioFile* newAudioFile(MemoryManager* mm, String* path);

  int open();
  int createNew(String* folder, String* fileName, KAudioFileType type, unsigned channels, unsigned bits,
                double rate);  // never touches an existing file
  int close();                 // also what went wrong while writing; -1 when nothing was open
  int setFormat();             // after open or createNew, before all that follows

  StreamDescription getClientDataFormat() const { return clientFormat_; }
  double getOrigSampleRate() const { return fileFormat_.sampleRate; }
  unsigned getBitDepth() const { return fileFormat_.bitsPerChannel; }  // 0: compressed
  int getNumberFrames(int64_t& count) const;
  int getCurrFrame(int64_t& frame) const;
  int setCurrFrame(int64_t frame);

  int read(uint32_t& frames, std::span<float* const> buffers);  // wanted in, read out; 0 is the end of the file
  int write(uint32_t frames, std::span<const float* const> buffers);
  void setPathName(String* path) { pathName_ = path; }

 private:
  std::unique_ptr<platform::SoundFile> file_;
  KAudioFileType type_ = kWaveFile;
  StreamDescription fileFormat_, clientFormat_;
  Ref<String> pathName_;
};

}  // namespace quarlo_model
