/*
 * Writes takes through KAudioFile and reads them back, comparing samples, lengths, formats and
 * error codes, and where sox is installed also what sox decodes. A file to write goes through
 * newAudioFile, createNew and setFormat before write and close; one to read is made with its full
 * path, then opened. Two tests break a take off, by a kill or by a file size limit, and then open
 * what is left on disk.
 */
#include "model/media/files/k_audio_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <cstring>
#include <filesystem>

#include "support/domain_fixture.h"
#include "support/other_programs.h"
#include "support/scratch_folder.h"

using namespace quarlo_model;
using quarlo_base::String;
namespace fs = std::filesystem;

namespace {

constexpr double kRate = 48000;

class AudioFiles : public DomainFixture {
 protected:
  String* text(const std::string& s) { return String::newFromCString(mm(), s); }
  KAudioFile* create(const std::string& name, KAudioFileType type, unsigned channels, unsigned bits, int& status) {
    KAudioFile* file = KAudioFile::newAudioFile(mm(), text(folder));
    status = file->createNew(text(folder), text(name), type, channels, bits, kRate);
    // setFormat runs only after createNew has worked, so status holds the first error, such as
    // EEXIST for a refused creation.
    if (status == 0) status = file->setFormat();
    return file;
  }

  const ScratchFolder scratch;
  const std::string folder = scratch.path();
};

// Whole sample values, different in each channel, the extremes included.
std::vector<std::vector<float>> ramps(unsigned channels, unsigned bits, size_t frames) {
  const double full = std::ldexp(1, int(bits) - 1);
  std::vector<std::vector<float>> out(channels, std::vector<float>(frames));
  for (unsigned c = 0; c < channels; ++c) {
    for (size_t i = 0; i < frames; ++i) {
      // In 16 bits and two channels, full is 32768 and frame 0 gives -16384 / 32768 = -0.5 in the
      // first channel and -1 in the second. Rounding before the division gives whole steps, and a
      // float holds those of up to 24 bits exactly, so the samples can be compared with ==.
      out[c][i] = float(std::round((2.0 * double(i) / double(frames) - 1) * full * (c + 1) / channels) / full);
    }
  }
  return out;
}

template <class T>
std::vector<T*> pointersTo(std::vector<std::vector<float>>& channels) {
  std::vector<T*> out;
  for (auto& c : channels) out.push_back(c.data());
  return out;
}

TEST_F(AudioFiles, TheSameSamplesForUsAndForOthers) {
  const bool sox = isInstalled("sox");
  for (KAudioFileType type : {kAiffFile, kWaveFile}) {
    for (unsigned bits : {16u, 24u}) {
      for (unsigned channels : {1u, 2u, 6u}) {
        const std::string name = std::to_string(type) + "-" + std::to_string(bits) + "-" + std::to_string(channels) +
                                 (type == kAiffFile ? ".aiff" : ".wav");
        SCOPED_TRACE(name);
        auto written = ramps(channels, bits, 5000);
        int status;
        KAudioFile* file = create(name, type, channels, bits, status);
        ASSERT_EQ(status, 0);
        EXPECT_EQ(file->write(5000, pointersTo<const float>(written)), 0);
        EXPECT_EQ(file->close(), 0);

        file = KAudioFile::newAudioFile(mm(), text(folder + "/" + name));
        ASSERT_EQ(file->open(), 0);
        ASSERT_EQ(file->setFormat(), 0);
        EXPECT_EQ(file->getClientDataFormat().channelsPerFrame, channels);
        EXPECT_EQ(file->getBitDepth(), bits);
        EXPECT_EQ(file->getOrigSampleRate(), kRate);
        int64_t length = 0;
        EXPECT_EQ(file->getNumberFrames(length), 0);
        EXPECT_EQ(length, 5000);
        std::vector<std::vector<float>> read(channels, std::vector<float>(6000));
        // frames goes in as the room per channel and comes back as the number of frames read, here
        // 5000 of 6000. At the end of the file a further read answers 0 with no frames.
        uint32_t frames = 6000;
        EXPECT_EQ(file->read(frames, pointersTo<float>(read)), 0);
        EXPECT_EQ(frames, 5000u);
        for (unsigned c = 0; c < channels; ++c) {
          read[c].resize(frames);
          EXPECT_TRUE(read[c] == written[c]) << c;
        }
        frames = 100;
        EXPECT_EQ(file->read(frames, pointersTo<float>(read)), 0);
        EXPECT_EQ(frames, 0u);

        if (!sox) continue;
        const std::vector<int32_t> others = samplesBySox<int32_t>(folder + "/" + name);
        ASSERT_EQ(others.size(), 5000 * channels);
        size_t same = 0;
        for (size_t i = 0; i < others.size(); ++i) {
          // sox gives the channels interleaved and scaled to 32 bits: in stereo, value 7 is frame
          // 3 of the second channel, and 0.5 becomes 1073741824.
          same += others[i] == int32_t(std::llround(double(written[i % channels][i / channels]) * 2147483648.0));
        }
        EXPECT_EQ(same, others.size());
      }
    }
  }
}

TEST_F(AudioFiles, ErrorsAreAnsweredAndFilesKept) {
  EXPECT_EQ(KAudioFile::newAudioFile(mm(), nullptr)->close(), -1);
  EXPECT_EQ(KAudioFile::newAudioFile(mm(), text(folder + "/missing.wav"))->open(), ENOENT);

  int status;
  std::vector<std::vector<float>> sample = {{0.5f}};
  KAudioFile* first = create("take.wav", kWaveFile, 1, 16, status);
  first->write(1, pointersTo<const float>(sample));
  first->close();
  create("take.wav", kWaveFile, 1, 16, status);
  EXPECT_EQ(status, EEXIST);
  // 44 bytes of header and one 16-bit sample make 46, so the refused second creation has not
  // touched the first take.
  EXPECT_EQ(fs::file_size(folder + "/take.wav"), 46u);
  create("take.mp3", KAudioFileType(4), 2, 16, status);
  EXPECT_NE(status, 0);
}

TEST_F(AudioFiles, ATakeSurvivesAKill) {
  for (KAudioFileType type : {kAiffFile, kWaveFile}) {
    const std::string name = "killed" + std::to_string(type);
    const pid_t child = fork();
    if (child == 0) {
      int status;
      KAudioFile* file = create(name, type, 2, 24, status);
      auto second = ramps(2, 24, 4800);
      for (int i = 0; i < 10; ++i) file->write(4800, pointersTo<const float>(second));
      // SIGKILL runs no destructors and flushes no buffers, so the parent finds just what write
      // had already handed to the system: 10 * 4800 = 48000 frames. It also keeps the child from
      // running the fixture's cleanup.
      raise(SIGKILL);
    }
    int result = 0;
    waitpid(child, &result, 0);
    ASSERT_TRUE(WIFSIGNALED(result));
    KAudioFile* file = KAudioFile::newAudioFile(mm(), text(folder + "/" + name));
    int64_t frames = 0;
    EXPECT_EQ(file->open(), 0);
    EXPECT_EQ(file->getNumberFrames(frames), 0);
    EXPECT_EQ(frames, 48000) << name;
  }
}

TEST_F(AudioFiles, AFullDiskIsReportedAndTheTakeKept) {
  // By default, going over the limit would end the process with SIGXFSZ; with the signal ignored,
  // the system call fails with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  int status;
  KAudioFile* file = create("full.wav", kWaveFile, 1, 16, status);
  auto second = ramps(1, 16, 4800);
  ASSERT_EQ(file->write(4800, pointersTo<const float>(second)), 0);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  rlimit small = before;
  // Only the soft limit is lowered, so that it can be raised again below. The first write took
  // 9600 bytes of samples and fits in 12000; both together would need over 19200.
  small.rlim_cur = 12000;
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_NE(file->write(4800, pointersTo<const float>(second)), 0);
  EXPECT_NE(file->close(), 0);
  setrlimit(RLIMIT_FSIZE, &before);

  file = KAudioFile::newAudioFile(mm(), text(folder + "/full.wav"));
  ASSERT_EQ(file->open(), 0);
  int64_t frames = 0;
  file->getNumberFrames(frames);
  EXPECT_GE(frames, 4800);
}

TEST(StreamDescription, OfFilesAndOfMemory) {
  const StreamDescription wave = fileDescription(kWaveFile, 2, 16, 48000);
  EXPECT_EQ(wave, (StreamDescription{48000, quarlo_base::typeCode("lpcm"), 0x0c, 4, 1, 4, 2, 16}));
  EXPECT_EQ(fileDescription(kAiffFile, 2, 16, 48000).formatFlags, 0x0eu);
  EXPECT_EQ(fileDescription(kAiffFile, 2, 24, 48000).bytesPerFrame, 6u);
  EXPECT_EQ(fileDescription(kAiffFile, 1, 24, 48000).bytesPerFrame, 3u);
  // In memory each channel has a buffer of its own, so a frame stays at 4 bytes with two channels.
  EXPECT_EQ(clientDescription(2, 44100),
            (StreamDescription{44100, quarlo_base::typeCode("lpcm"), 0x29, 4, 1, 4, 2, 32}));
}

}  // namespace
