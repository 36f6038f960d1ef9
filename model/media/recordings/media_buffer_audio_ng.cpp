/*
 * Allocates sampler audio with a side-track beside it, and gives out views of the same samples.
 * snapshot() makes a view that also has the side-track and a mark; newCopyOfSnapshot() later turns
 * it into a separate buffer with the audio of that moment.
 */
#include "model/media/recordings/media_buffer_audio_ng.h"

#include "model/media/recordings/live_samples.h"

namespace quarlo_model {

namespace {
constexpr unsigned kFloatsInSidetrackEntry = sizeof(music::Sidetrack::Entry) / sizeof(float);
}

MediaBufferAudioNg* MediaBufferAudioNg::newBuffer(MemoryManager* mm, unsigned frames, unsigned channels,
                                                  unsigned sidetrackFrames) {
  constexpr unsigned kUnit = 4096;
  MediaBufferAudioNg* buffer = make(mm);
  // Rounds up to whole units: 5000 frames become 8192.
  buffer->allocate((frames + kUnit - 1) / kUnit * kUnit, channels, true);
  buffer->sidetrack_ = make(mm);
  buffer->sidetrack_->allocate((sidetrackFrames + 2) * kFloatsInSidetrackEntry, 1, true);  // with its count
  return buffer;
}

void MediaBufferAudioNg::fields(Fields& f) {
  f.own(sidetrack_);
  f.own(multiply);
}

Object* MediaBufferAudioNg::clone() {
  MediaBufferAudioNg* view = make(mm());
  // The view gets neither side-track nor multiply buffer, so newCopyOfSnapshot() on it gives null.
  view->showSamplesOf(*this);
  return view;
}

music::Sidetrack MediaBufferAudioNg::getSidetrack() const {
  if (!sidetrack_ || !sidetrack_->getRawNumElements()) return {};
  return {sidetrack_->channel(0), sidetrack_->getRawNumElements() * sizeof(float)};
}

MediaBufferAudioNg* MediaBufferAudioNg::snapshot(uint64_t mark) {
  auto* view = as<MediaBufferAudioNg>(clone());
  if (sidetrack_) view->sidetrack_ = cloneOf(sidetrack_);
  view->mark_ = mark;
  return view;
}

MediaBufferAudio* MediaBufferAudioNg::newCopyOfSnapshot() const {
  if (!sidetrack_) return nullptr;
  const unsigned length = getNumActiveElements();
  MediaBufferAudio* copy = MediaBufferAudio::newBuffer(mm(), length, getNumChannels());
  if (!copy->getRawNumElements()) return nullptr;
  float* channels[kMaxChannels] = {};
  // The samples are copied first, as they may change meanwhile. restore() then puts back what was
  // recorded over since mark_; if it can't, the copy is returned all the same, with a warning.
  for (unsigned c = 0; c < getNumChannels(); ++c) copyLiveSamples(channel(c), length, channels[c] = copy->channel(c));
  if (!getSidetrack().restore(mark_, {channels, getNumChannels()}, length))
    warn("MediaBufferAudioNg, a snapshot is older than the side-track: it has later audio too\n");
  return copy;
}

}  // namespace quarlo_model
