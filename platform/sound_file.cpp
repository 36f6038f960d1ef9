/*
 * Reads and writes sound files through libsndfile, with Mp4Sound as the second choice for files
 * that libsndfile refuses to open. Opening checks the promised number of frames against what can
 * be read. read() and write() move samples in blocks through one interleaved buffer, from or to
 * separate channels. position_ follows seeks, reads and writes, and keep() holds on to the first
 * error, which stops further writes and is what close() returns.
 */
#include "platform/sound_file.h"

#include <fcntl.h>
#include <sndfile.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/mp4/mp4_sound.h"

namespace platform {
namespace {

constexpr uint32_t kBlock = 4096;                      // frames that pass the interleaved buffer at once
constexpr int64_t kLargestFile = 0xffffffffll - 4096;  // WAVE and AIFF count their bytes in 32 bits
constexpr int kLibraryErrors = 1000;

SNDFILE* handle(void* file) { return static_cast<SNDFILE*>(file); }

// An error of the system's shows in errno, one of the format's in the library's own numbers.
int statusOf(SNDFILE* file) {
  const int error = sf_error(file);
  return error == SF_ERR_NO_ERROR ? 0 : error == SF_ERR_SYSTEM && errno ? errno : kLibraryErrors + error;
}

SNDFILE* openForReading(const std::string& path, SF_INFO& info, int& status) {
  info = {};
  const int descriptor = ::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);  // a pipe would wait for a writer
  struct stat facts {};
  if (descriptor < 0 || fstat(descriptor, &facts) != 0) {
    status = errno;
    return nullptr;
  }
  if (!S_ISREG(facts.st_mode)) {
    ::close(descriptor);
    status = S_ISDIR(facts.st_mode) ? EISDIR : EINVAL;
    return nullptr;
  }
  // Cleared so that statusOf doesn't take an older errno for the cause of this failure.
  errno = 0;
  // SF_TRUE hands the descriptor over: the library closes it together with the file.
  SNDFILE* file = sf_open_fd(descriptor, SFM_READ, &info, SF_TRUE);
  status = file ? 0 : statusOf(nullptr);
  return file;
}

// Reads the frame as well, since a seek that succeeds doesn't prove that samples are there.
bool hasFrame(SNDFILE* file, int64_t frame, int channels) {
  std::vector<float> samples(static_cast<size_t>(channels));
  return frame >= 0 && sf_seek(file, frame, SEEK_SET) == frame && sf_readf_float(file, samples.data(), 1) == 1;
}

int64_t countFrames(SNDFILE* file, int channels) {
  std::vector<float> samples(static_cast<size_t>(channels) * kBlock);
  int64_t frames = 0;
  for (sf_count_t n; (n = sf_readf_float(file, samples.data(), kBlock)) > 0;) frames += n;
  return frames;
}

int bitsOf(int format) {
  const int container = format & SF_FORMAT_TYPEMASK;
  // FLAC carries the same PCM subformats as uncompressed files, so the container has to decide
  // first.
  if (container == SF_FORMAT_FLAC) return 0;
  switch (format & SF_FORMAT_SUBMASK) {
    case SF_FORMAT_PCM_S8:
    case SF_FORMAT_PCM_U8:
      return 8;
    case SF_FORMAT_PCM_16:
      return 16;
    case SF_FORMAT_PCM_24:
      return 24;
    case SF_FORMAT_PCM_32:
    case SF_FORMAT_FLOAT:
      return 32;
    case SF_FORMAT_DOUBLE:
      return 64;
    default:
      return 0;
  }
}

}  // namespace

std::unique_ptr<SoundFile> SoundFile::open(const std::string& path, int& status) {
  SF_INFO info;
  SNDFILE* file = openForReading(path, info, status);
  // Only a refusal by the library, 1000 or above, leads to the MP4 reader. A missing file or a
  // folder returns with its errno.
  if (!file) return status >= kLibraryErrors ? openMp4(path, status) : nullptr;
  int64_t frames = info.frames;
  // Reading the last promised frame is cheap, while counting reads the whole file. If a header
  // promises 1000 frames and 600 are there, frame 999 can't be read and countFrames gives 600.
  const bool honest = frames == 0 || hasFrame(file, frames - 1, info.channels);
  if (!honest) {  // a cut file, or a header that lies
    sf_close(file);
    if (!(file = openForReading(path, info, status))) return nullptr;
    frames = countFrames(file, info.channels);
  }
  // The checks above moved the read position. A file that can't go back to its start is opened
  // again instead.
  if (sf_seek(file, 0, SEEK_SET) != 0) {
    sf_close(file);
    if (!(file = openForReading(path, info, status))) return nullptr;
  }
  std::unique_ptr<SoundFile> sound(new SoundFile);
  sound->file_ = file;
  sound->facts_ = {frames, info.channels, bitsOf(info.format), double(info.samplerate)};
  return sound;
}

std::unique_ptr<SoundFile> SoundFile::openMp4(const std::string& path, int& status) {
  std::unique_ptr<SoundFile> sound(new SoundFile);
  // On failure `status` keeps the number that libsndfile gave.
  if (!(sound->mp4_ = Mp4Sound::open(path))) return nullptr;
  sound->facts_ = sound->mp4_->facts();
  status = 0;
  return sound;
}

std::unique_ptr<SoundFile> SoundFile::create(const std::string& path, SoundContainer container, int channels, int bits,
                                             double rate, int& status) {
  SF_INFO info{};
  info.samplerate = int(rate);
  info.channels = channels;
  info.format =
      (container == SoundContainer::aiff ? SF_FORMAT_AIFF : SF_FORMAT_WAV) | (bits == kFloatBits ? SF_FORMAT_FLOAT
                                                                              : bits == 24       ? SF_FORMAT_PCM_24
                                                                                                 : SF_FORMAT_PCM_16);
  // The expression above turns any other bit count into 16, so the count needs a check of its own.
  if ((bits != 16 && bits != 24 && bits != kFloatBits) || !sf_format_check(&info)) {
    status = EINVAL;
    return nullptr;
  }
  // O_EXCL guarantees that the file is new, so the unlink below removes only what this call
  // created.
  const int descriptor = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (descriptor < 0) {
    status = errno;
    return nullptr;
  }
  SNDFILE* file = sf_open_fd(descriptor, SFM_WRITE, &info, SF_TRUE);
  if (!file) {
    status = statusOf(nullptr);
    ::unlink(path.c_str());
    return nullptr;
  }
  sf_command(file, SFC_SET_CLIPPING, nullptr, SF_TRUE);            // without it samples come back one off, or wrap
  sf_command(file, SFC_SET_UPDATE_HEADER_AUTO, nullptr, SF_TRUE);  // the file is whole after each write
  status = 0;
  std::unique_ptr<SoundFile> sound(new SoundFile);
  sound->file_ = file;
  sound->facts_ = {0, channels, bits, rate};
  // A frame of 24-bit stereo takes 2 * 3 = 6 bytes, so 4294963199 / 6 allows 715827199 frames.
  sound->maxFrames_ = kLargestFile / (channels * (bits / 8));
  return sound;
}

SoundFile::SoundFile() = default;
SoundFile::~SoundFile() { close(); }

// Returns the status it was given, but remembers only the first that isn't 0.
int SoundFile::keep(int status) {
  if (!firstError_) firstError_ = status;
  return status;
}

int SoundFile::seek(int64_t frame) {
  errno = 0;
  if (mp4_ && !mp4_->seek(frame)) return keep(EINVAL);
  const int64_t reached = mp4_ ? frame : sf_seek(handle(file_), frame, SEEK_SET);
  // Should the library name no error for the failed seek, this still returns 1, because 0 would
  // mean success.
  if (reached < 0) return keep(std::max(statusOf(handle(file_)), 1));
  position_ = reached;
  return 0;
}

int SoundFile::read(std::span<float* const> channels, uint32_t& frames) {
  const size_t width = size_t(facts_.channels), used = std::min(width, channels.size());
  const uint32_t wanted = frames;
  interleaved_.resize(width * kBlock);
  errno = 0;
  // Goes block by block: 10000 wanted frames are read as 4096, 4096 and 1808.
  for (frames = 0; frames < wanted;) {
    const uint32_t part = std::min(kBlock, wanted - frames);
    const sf_count_t got =
        mp4_ ? mp4_->read(interleaved_.data(), part) : sf_readf_float(handle(file_), interleaved_.data(), part);
    for (size_t c = 0; c < used; ++c) {
      float* out = channels[c] + frames;
      const float* in = interleaved_.data() + c;
      // Frame i of channel c lies at i * width + c: in stereo, channel 0 is at 0, 2, 4 and channel
      // 1 at 1, 3, 5.
      for (sf_count_t i = 0; i < got; ++i) out[i] = in[size_t(i) * width];
    }
    frames += uint32_t(std::max<sf_count_t>(got, 0));
    if (got < part) break;
  }
  position_ += frames;
  // Frames that arrived count as success even when the last block fell short. The library's error
  // is looked at only when none came.
  return frames > 0 || mp4_ ? 0 : keep(statusOf(handle(file_)));
}

int SoundFile::write(std::span<const float* const> channels, uint32_t frames) {
  if (firstError_) return firstError_;  // what followed a gap would sound at the wrong time
  // Refuses the whole request before a sample is written. maxFrames_ stays 0 for a file from
  // open(), so writing frames to one ends here too.
  if (position_ + frames > maxFrames_) return keep(EFBIG);
  const size_t width = size_t(facts_.channels);
  interleaved_.resize(width * kBlock);
  for (uint32_t done = 0; done < frames;) {
    const uint32_t part = std::min(kBlock, frames - done);
    for (size_t c = 0; c < width; ++c) {
      const float* in = c < channels.size() ? channels[c] + done : nullptr;
      float* out = interleaved_.data() + c;
      for (uint32_t i = 0; i < part; ++i) {
        const float sample = in ? in[i] : 0;
        out[i * width] = sample == sample ? sample : 0;  // the library writes "not a number" at full scale
      }
    }
    errno = 0;
    const sf_count_t written = sf_writef_float(handle(file_), interleaved_.data(), part);
    const int cause = errno;
    position_ += std::max<sf_count_t>(written, 0);
    // Grows only beyond the old end: after a seek to 0 in a file of 100 frames, writing 20 leaves
    // the count at 100.
    facts_.frames = std::max(facts_.frames, position_);
    // A short write for which the system gave no cause is reported as a full disk.
    if (written < part) return keep(cause ? cause : ENOSPC);
    done += part;
  }
  return 0;
}

// Can be called again, as the destructor does: the handles are gone by then, and the same first
// error comes back.
int SoundFile::close() {
  if (file_ && sf_close(handle(file_)) != 0) keep(EIO);
  file_ = nullptr;
  mp4_ = nullptr;
  return firstError_;
}

// Decides as SoundFile::open does, but skips the check of the frame count.
bool canOpenSoundFile(const std::string& path) {
  SF_INFO info;
  int status = 0;
  SNDFILE* file = openForReading(path, info, status);
  if (file) sf_close(file);
  return file || (status >= kLibraryErrors && Mp4Sound::open(path));
}

}  // namespace platform
