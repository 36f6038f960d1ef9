#include "model/media/recordings/media_buffer_audio_ng.h"

namespace quarlo_model {

static_assert(__builtin_bit_cast(uint32_t, MediaBufferAudioNg::kSidetrackXFadeRate) == 0x3903dcf9);

MediaBufferAudioNg* MediaBufferAudioNg::newBuffer(MemoryManager* mm, unsigned frames, unsigned channels,
                                                  unsigned sidetrackFrames) {
  constexpr unsigned kUnit = 4096;
  MediaBufferAudioNg* buffer = make(mm);
  buffer->allocate((frames + kUnit - 1) / kUnit * kUnit, channels, true);
  buffer->sidetrack = MediaBufferAudio::newBuffer(mm, sidetrackFrames, channels, true);
  return buffer;
}

void MediaBufferAudioNg::fields(Fields& f) {
  f.own(sidetrack);
  f.own(multiply);
}

Object* MediaBufferAudioNg::clone() {
  MediaBufferAudioNg* view = make(mm());
  view->showSamplesOf(*this);
  return view;
}

bool MediaBufferAudioNg::resetBufferToFullLength() {
  if (getNumActiveElements() == getRawNumElements()) return false;
  setNumActiveElements(getRawNumElements());
  return true;
}

}  // namespace quarlo_model
