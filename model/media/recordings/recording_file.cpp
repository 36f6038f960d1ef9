/*
 * Writes a range of live audio to a new file, block by block through a scratch buffer, and removes
 * the file if a step after its creation fails.
 */
#include "model/media/recordings/recording_file.h"

#include <vector>

#include "model/media/recordings/live_samples.h"
#include "platform/files.h"

namespace quarlo_model {

namespace {
int writeLiveFrames(KAudioFile& file, const MediaBufferAudio& audio, unsigned start, unsigned end) {
  constexpr unsigned kBlock = 16384;
  const unsigned channels = audio.getNumChannels();
  std::vector<float> samples(size_t(kBlock) * channels);
  const float* block[MediaBufferAudio::kMaxChannels] = {};
  // One vector holds the channels one after the other, each with room for kBlock samples.
  for (unsigned c = 0; c < channels; ++c) block[c] = samples.data() + size_t(c) * kBlock;
  // 40000 frames go out as 16384, 16384 and 7232. An empty range writes nothing and returns 0.
  for (; start < end; start += std::min(kBlock, end - start)) {
    const unsigned count = std::min(kBlock, end - start);
    for (unsigned c = 0; c < channels; ++c)
      copyLiveSamples(audio.channel(c) + start, count, samples.data() + size_t(c) * kBlock);
    if (const int failure = file.write(count, {block, channels})) return failure;
  }
  return 0;
}
}  // namespace

int RecordingFile::write(const MediaBufferAudio& audio, unsigned start, unsigned end) const {
  MemoryManager* mm = audio.mm();
  KAudioFile* file = KAudioFile::newAudioFile(mm, nullptr);
  int failure = file->createNew(String::newFromCString(mm, folder), String::newFromCString(mm, name), type,
                                audio.getNumChannels(), bits, sampleRate);
  if (failure) return failure;
  failure = file->setFormat();
  if (!failure) failure = writeLiveFrames(*file, audio, start, end);
  const int atTheEnd = file->close();
  // The file is closed in any case, before it may be removed, but an earlier failure counts more
  // than that of close().
  if (!failure) failure = atTheEnd;
  if (failure) platform::removeFile(path());
  return failure;
}

}  // namespace quarlo_model
