#include "platform/sound_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cmath>
#include <filesystem>

#include "platform/files.h"

using namespace platform;

namespace {

class SoundFiles : public testing::Test {
 protected:
  void SetUp() override {
    char name[] = "/tmp/sound_files_XXXXXX";
    folder = ::mkdtemp(name);
  }
  void TearDown() override { std::filesystem::remove_all(folder); }
  std::string folder;
};

TEST_F(SoundFiles, TheTrueLengthWhateverTheHeaderSays) {
  std::string flac = *readFile(std::string(TEST_DATA) + "/tone.flac", 1 << 20);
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
  uint32_t frames = 2000;
  EXPECT_EQ(file->read(channels, frames), 0);
  EXPECT_EQ(frames, 1000u);
  EXPECT_NEAR(samples[100], 0.5 * std::sin(2 * M_PI * 440 * 100 / 8000), 0.01);
}

TEST_F(SoundFiles, OutOfRangeSamplesClipAndMissingChannelsAreSilent) {
  int status;
  auto file = SoundFile::create(folder + "/x.wav", SoundContainer::wave, 2, 24, 44100, status);
  const float loud[] = {1.2f, -1.2f, std::nanf(""), 0.25f};
  const float* one[] = {loud};
  EXPECT_EQ(file->write(one, 4), 0);
  EXPECT_EQ(file->close(), 0);

  file = SoundFile::open(folder + "/x.wav", status);
  std::vector<float> left(4), right(4, 9.f);
  float* channels[] = {left.data(), right.data()};
  uint32_t frames = 4;
  file->read(channels, frames);
  EXPECT_NEAR(left[0], 1, 1e-6);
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

}  // namespace
