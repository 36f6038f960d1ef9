/*
 * Wraps one platform sound file, and turns its facts into the two descriptions that tell how
 * samples lie in the file and in the caller's buffers. `open` or `createNew` fills `file_`, on
 * which the other operations depend: without it they answer -1 instead of touching anything.
 * `setFormat` takes a snapshot of the facts, so the format getters give zeros until it has run.
 */
#include "model/media/files/k_audio_file.h"

#include <cerrno>

namespace quarlo_model {
namespace {

constexpr int kNotOpen = -1;
constexpr uint32_t kLinearPcm = typeCode("lpcm");
constexpr uint32_t kFloat = 1, kBigEndian = 2, kSignedInteger = 4, kPacked = 8, kNonInterleaved = 32;

}  // namespace

// A packet is one frame here, so both have the same size: 2 channels of 16 bits give 2 * (16 / 8)
// = 4 bytes.
StreamDescription fileDescription(KAudioFileType type, unsigned channels, unsigned bits, double rate) {
  const uint32_t flags = kSignedInteger | kPacked | (type == kAiffFile ? kBigEndian : 0);
  const uint32_t frameSize = channels * (bits / 8);
  return {rate, kLinearPcm, flags, frameSize, 1, frameSize, channels, bits};
}

// The sizes are 4 whatever the number of channels, because each channel has a buffer of its own
// and a frame is one float in it.
StreamDescription clientDescription(unsigned channels, double rate) {
  return {rate, kLinearPcm, kFloat | kPacked | kNonInterleaved, 4, 1, 4, channels, 32};
}

KAudioFile* KAudioFile::newAudioFile(MemoryManager* mm, String* path) {
  KAudioFile* file = make(mm);
  file->pathName_ = path;
  return file;
}

int KAudioFile::open() {
  if (!pathName_) return ENOENT;
  int status = 0;
  file_ = platform::SoundFile::open(pathName_->str(), status);
  return status;
}

int KAudioFile::createNew(String* folder, String* fileName, KAudioFileType type, unsigned channels, unsigned bits,
                          double rate) {
  // Refused before `file_` is assigned, so a file that is already open stays open.
  if (type != kAiffFile && type != kWaveFile) return EINVAL;
  int status = 0;
  const auto container = type == kAiffFile ? platform::SoundContainer::aiff : platform::SoundContainer::wave;
  file_ = platform::SoundFile::create(folder->str() + "/" + fileName->str(), container, int(channels), int(bits), rate,
                                      status);
  type_ = type;
  return status;
}

int KAudioFile::setFormat() {
  if (!file_) return kNotOpen;
  const platform::SoundFacts& facts = file_->facts();
  fileFormat_ = fileDescription(type_, unsigned(facts.channels), unsigned(facts.bits), facts.rate);
  clientFormat_ = clientDescription(unsigned(facts.channels), facts.rate);
  return 0;
}

int KAudioFile::getNumberFrames(int64_t& count) const {
  count = file_ ? file_->facts().frames : 0;
  return file_ ? 0 : kNotOpen;
}

int KAudioFile::getCurrFrame(int64_t& frame) const {
  frame = file_ ? file_->position() : 0;
  return file_ ? 0 : kNotOpen;
}

int KAudioFile::setCurrFrame(int64_t frame) { return file_ ? file_->seek(frame) : kNotOpen; }

// `frames` becomes 0 when nothing is open, so a loop that reads until 0 frames ends even if it
// ignores the status.
int KAudioFile::read(uint32_t& frames, std::span<float* const> buffers) {
  if (file_) return file_->read(buffers, frames);
  frames = 0;
  return kNotOpen;
}

int KAudioFile::write(uint32_t frames, std::span<const float* const> buffers) {
  return file_ ? file_->write(buffers, frames) : kNotOpen;
}

int KAudioFile::close() {
  if (!file_) return kNotOpen;
  // The status has to be fetched before `reset` destroys the object that gives it.
  const int status = file_->close();
  file_.reset();
  return status;
}

}  // namespace quarlo_model
