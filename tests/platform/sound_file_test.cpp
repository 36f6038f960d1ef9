/*
 * Tests sound files from creation to reading: the true length, exact samples, clipping, seeking,
 * damaged or foreign files, and takes that were never closed properly. The fixture gives each test
 * a scratch folder, where files are written or damaged copies of the test data are put. The calls
 * return 0 for success, and read() takes the room in its frame count and leaves there what it
 * delivered.
 */
#include "platform/sound_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cmath>
#include <filesystem>
#include <limits>

#include "platform/files.h"
#include "support/child_process.h"
#include "support/scratch_folder.h"
#include "support/test_data.h"

using namespace platform;

namespace {

class SoundFiles : public testing::Test {
 protected:
  const ScratchFolder scratch;
  const std::string folder = scratch.path();
};

TEST_F(SoundFiles, TheTrueLengthWhateverTheHeaderSays) {
  std::string flac = *readFile(testData("tone.flac"), 1 << 20);
  // The low four bits of this byte and the four bytes after it make 4 + 32 = 36. With all of them
  // set, the header claims the largest possible count, though 1000 frames are there.
  flac[21] = char(flac[21] | 0x0f);  // 36 bits that count the frames
  for (int i = 22; i <= 25; ++i) flac[i] = char(0xff);
  const std::string path = folder + "/lying.flac";
  writeFile(path, flac);

  int status = -1;
  auto file = SoundFile::open(path, status);
  ASSERT_EQ(status, 0);
  EXPECT_EQ(file->facts().frames, 1000);
  EXPECT_EQ(file->facts().bits, 0);
  std::vector<float> samples(2000);
  float* channels[] = {samples.data()};
  // Room for 2000 goes in and 1000 comes out, which is how a caller learns that the file has
  // ended.
  uint32_t frames = 2000;
  EXPECT_EQ(file->read(channels, frames), 0);
  EXPECT_EQ(frames, 1000u);
  EXPECT_NEAR(samples[100], 0.5 * std::sin(2 * M_PI * 440 * 100 / 8000), 0.01);
}

// Half a second at 8000 Hz: 440 Hz on the left, 660 Hz on the right. A loop needs its exact start and length.
TEST_F(SoundFiles, AnM4aFileSoundsAsWhatWasEncoded) {
  // AAC loses detail and may stray by 0.1, while the lossless file has to match closely.
  const std::pair<const char*, double> cases[] = {{"aac.m4a", 0.1}, {"aac_tagged.m4a", 0.1}, {"lossless.m4a", 1e-4}};
  for (const auto& [name, tolerance] : cases) {
    SCOPED_TRACE(name);
    EXPECT_TRUE(canOpenSoundFile(testData(name)));
    int status = -1;
    const auto file = SoundFile::open(testData(name), status);
    ASSERT_EQ(status, 0);
    EXPECT_EQ(file->facts().frames, 4000);
    EXPECT_EQ(file->facts().channels, 2);
    EXPECT_EQ(file->facts().rate, 8000);
    std::vector<float> left(9000), right(9000);
    float* channels[] = {left.data(), right.data()};
    // Reading starts at the beginning and again in the middle, where 4000 - 1501 = 2499 frames
    // have to be left.
    for (const uint32_t start : {0u, 1501u}) {
      ASSERT_EQ(file->seek(start), 0);
      uint32_t frames = 9000;
      EXPECT_EQ(file->read(channels, frames), 0);
      ASSERT_EQ(frames, 4000 - start);
      // The 200 frames at either end are not compared, since a lossy coder can stray where a tone
      // starts or stops abruptly.
      for (uint32_t i = 200; i < frames - 200; ++i) {
        ASSERT_NEAR(left[i], 0.5 * std::sin(2 * M_PI * 440 * (start + i) / 8000), tolerance) << i;
        ASSERT_NEAR(right[i], 0.5 * std::sin(2 * M_PI * 660 * (start + i) / 8000), tolerance) << i;
      }
    }
    // 4000 would be the end itself, and 4001 lies beyond it.
    EXPECT_NE(file->seek(4001), 0);
  }
}

TEST_F(SoundFiles, ACutM4aFileHasWhatIsLeftOrIsRefused) {
  const std::string whole = *readFile(testData("aac.m4a"), 1 << 20), path = folder + "/cut.m4a";
  int opened = 0;
  // Cuts the file after 8 bytes and then a twelfth of its length later each time, so that the cuts
  // fall into different parts of it.
  for (size_t size = 8; size < whole.size(); size += whole.size() / 12) {
    writeFile(path, whole.substr(0, size));
    int status = 0;
    const auto file = SoundFile::open(path, status);
    EXPECT_EQ(status == 0, file != nullptr);
    if (!file) continue;
    ++opened;
    std::vector<float> samples(9000);
    float* channels[] = {samples.data()};
    uint32_t frames = 9000;
    file->read(channels, frames);
    // The facts have to count the frames that can still be read, not those the whole file had.
    EXPECT_EQ(frames, file->facts().frames) << size;
  }
  // Without this, a reader that refused each cut file would pass.
  EXPECT_GT(opened, 0);
}

TEST_F(SoundFiles, AnM4aFileThatClaimsMorePacketsThanBytesIsRefused) {
  std::string bytes = *readFile(testData("lossless.m4a"), 1 << 20);
  // Behind the four letters come four bytes of version and flags, four of a common size and then
  // the count, highest byte first. A 1 there claims at least 16,777,216 packets.
  bytes[bytes.find("stsz") + 12] = 1;  // the highest byte of their number
  writeFile(folder + "/boastful.m4a", bytes);
  EXPECT_FALSE(canOpenSoundFile(folder + "/boastful.m4a"));
}

TEST_F(SoundFiles, OutOfRangeSamplesClipAndMissingChannelsAreSilent) {
  int status;
  auto file = SoundFile::create(folder + "/x.wav", SoundContainer::wave, 2, 24, 44100, status);
  const float loud[] = {1.2f, -1.2f, std::nanf(""), 0.25f};
  // One channel is given for a file of two, so the second has to be written as silence. The 9 in
  // the buffer for reading shows that the zeros really come from the file.
  const float* one[] = {loud};
  EXPECT_EQ(file->write(one, 4), 0);
  EXPECT_EQ(file->close(), 0);

  file = SoundFile::open(folder + "/x.wav", status);
  std::vector<float> left(4), right(4, 9.f);
  float* channels[] = {left.data(), right.data()};
  uint32_t frames = 4;
  file->read(channels, frames);
  EXPECT_NEAR(left[0], 1, 1e-6);
  // With 24 bits the highest value is 1 - 1/8388608, just below 1, while -1 can be stored exactly.
  EXPECT_LT(left[0], 1);
  EXPECT_EQ(left[1], -1);
  EXPECT_EQ(left[2], 0);
  EXPECT_EQ(left[3], 0.25f);
  EXPECT_EQ(right, std::vector<float>(4));

  EXPECT_EQ(file->seek(3), 0);
  frames = 4;
  file->read(channels, frames);
  EXPECT_EQ(frames, 1u);
  EXPECT_EQ(left[0], 0.25f);
}

TEST_F(SoundFiles, WhatIsNoSoundFileIsRefusedAtOnce) {
  writeFile(folder + "/text.wav", "no sound");
  ::mkfifo((folder + "/pipe.wav").c_str(), 0600);
  // Opening a pipe that has no writer would normally block, so it has to be recognized before
  // that. An expected 0 stands for an error whose number doesn't matter.
  const std::pair<const char*, int> cases[] = {
      {"/pipe.wav", EINVAL}, {"", EISDIR}, {"/none.wav", ENOENT}, {"/text.wav", 0}};
  for (auto& [name, expected] : cases) {
    int status = 0;
    EXPECT_FALSE(SoundFile::open(folder + name, status)) << name;
    EXPECT_NE(status, 0) << name;
    if (expected) {
      EXPECT_EQ(status, expected) << name;
    }
    EXPECT_FALSE(canOpenSoundFile(folder + name)) << name;
  }
}

// Takes the frame count from the first channel, so there has to be at least one, and the others
// must not be shorter.
int write(SoundFile& file, const std::vector<std::vector<float>>& channels) {
  std::vector<const float*> pointers;
  for (const auto& channel : channels) pointers.push_back(channel.data());
  return file.write(pointers, uint32_t(channels[0].size()));
}

TEST_F(SoundFiles, EverySampleOfEveryFormReturnsExactly) {
  for (const auto container : {SoundContainer::aiff, SoundContainer::wave})
    for (const int bits : {16, 24}) {
      SCOPED_TRACE(bits);
      const std::string path =
          folder + ("/x" + std::to_string(bits) + (container == SoundContainer::aiff ? ".aiff" : ".wav"));
      // The distance between neighbouring values of the form, 1/32768 for 16 bits.
      const float step = 1.0f / float(1 << (bits - 1));
      std::vector<float> left(70'000), right(left.size());
      // With 16 bits, the left channel climbs from -1 through all 65,536 values. From frame 65536
      // on it would reach 1 or more and has to be clipped. The right channel's halves can fall
      // between two steps, so only its last sample is compared.
      for (size_t i = 0; i < left.size(); ++i) left[i] = (float(i) - 32768) * step, right[i] = -left[i] / 2;
      left.back() = 1.2f;
      right.back() = std::numeric_limits<float>::quiet_NaN();

      int status = -1;
      auto file = SoundFile::create(path, container, 2, bits, 48000, status);
      ASSERT_TRUE(file) << status;
      EXPECT_EQ(write(*file, {left, right}), 0);
      EXPECT_EQ(file->position(), 70'000);
      EXPECT_EQ(file->close(), 0);

      file = SoundFile::open(path, status);
      ASSERT_TRUE(file) << status;
      EXPECT_EQ(file->facts().frames, 70'000);
      EXPECT_EQ(file->facts().channels, 2);
      EXPECT_EQ(file->facts().bits, bits);
      EXPECT_EQ(file->facts().rate, 48000);
      // The buffers are ten frames too long, and the third belongs to a channel the file lacks,
      // which read() has to leave alone.
      std::vector<float> a(left.size() + 10, 9), b = a, untouched(1, 9);
      float* const channels[] = {a.data(), b.data(), untouched.data()};
      uint32_t frames = uint32_t(a.size());
      EXPECT_EQ(file->read(channels, frames), 0);
      EXPECT_EQ(frames, 70'000u);
      EXPECT_EQ(untouched[0], 9);
      for (size_t i = 0; i + 1 < left.size(); ++i) ASSERT_EQ(a[i], std::min(left[i], 1 - step)) << i;
      EXPECT_EQ(a[left.size() - 1], 1 - step);  // clipped, not wrapped
      EXPECT_EQ(b[left.size() - 1], 0);

      EXPECT_EQ(file->seek(69'999), 0);
      frames = 5;
      // Passes one of the three pointers, so a file of two channels can be read for its left one
      // alone.
      EXPECT_EQ(file->read({channels, 1}, frames), 0);
      EXPECT_EQ(frames, 1u);
      EXPECT_NE(file->seek(70'001), 0);
    }
}

TEST_F(SoundFiles, ATakeOutlivesAFullDiskAndAKilledProgram) {
  const std::vector<std::vector<float>> block{std::vector<float>(4096, 0.5f)};
  for (const auto container : {SoundContainer::aiff, SoundContainer::wave}) {
    const std::string path = folder + "/take";
    removeFile(path);
    const bool reported = ChildProcess([&] {
                            // By default this signal ends the process. Ignored, it lets the write
                            // beyond the limit fail with EFBIG instead.
                            signal(SIGXFSZ, SIG_IGN);
                            const rlimit small{100'000, 100'000};
                            setrlimit(RLIMIT_FSIZE, &small);
                            int status = 0;
                            auto file = SoundFile::create(path, container, 1, 16, 44100, status);
                            // A block is 4096 frames of two bytes, so twelve make 98,304 bytes and
                            // leave room for a header below 100,000. The thirteenth can't fit.
                            for (int i = 0; i < 12; ++i) status = status ? status : write(*file, block);
                            if (status != 0) _exit(1);
                            while (status == 0) status = write(*file, block);
                            // The error stays: a further write and the closing report it again.
                            if (status != EFBIG || write(*file, block) != EFBIG || file->close() != EFBIG) _exit(1);
                          }).succeeds();
    EXPECT_TRUE(reported);
    int status = 0;
    auto file = SoundFile::open(path, status);
    ASSERT_TRUE(file) << status;
    // At least twelve blocks, as a part of the thirteenth may have been kept too.
    EXPECT_GE(file->facts().frames, 12 * 4096);
    file.reset();

    removeFile(path);
    // Killed without close(), so the file must already state its length while it is being written:
    // 10 blocks, or 40,960 frames.
    ChildProcess([&] {
      auto take = SoundFile::create(path, container, 1, 16, 44100, status);
      for (int i = 0; i < 10; ++i) write(*take, block);
      kill(getpid(), SIGKILL);
    }).succeeds();
    file = SoundFile::open(path, status);
    ASSERT_TRUE(file) << status;
    EXPECT_EQ(file->facts().frames, 10 * 4096);
  }
}

}  // namespace
