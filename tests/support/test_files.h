/*
 * Reads whole files back as strings and writes sound files of one channel, so that a test needs
 * one line for either.
 */
#pragma once
#include <span>
#include <string>
#include <vector>

#include "platform/files.h"
#include "platform/sound_file.h"

// A read that yields no value becomes the text "(none)", which a failed comparison then shows.
inline std::string contentOf(const std::string& path) { return platform::readFile(path, 1 << 30).value_or("(none)"); }

// Of one channel. Answers the path.
inline std::string writeSoundFile(const std::string& path, std::span<const float> samples, double rate, int bits = 16,
                                  platform::SoundContainer container = platform::SoundContainer::wave) {
  const float* const channels[] = {samples.data()};
  int status = 0;
  platform::SoundFile::create(path, container, 1, bits, rate, status)->write(channels, uint32_t(samples.size()));
  return path;
}
