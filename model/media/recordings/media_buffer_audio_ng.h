#pragma once
#include "model/media/media_buffer.h"
#include "model/media/recordings/sidetrack.h"

namespace quarlo_model {

// The audio of one buffer of a multi-sampler, which plays from it and records into it. It is made by the dispatcher and
// then belongs to the module, with all its fields, and to the render thread.
//
// The samples alone can be seen by two threads: a clone shows the same ones, as long as they are at that moment. So
// what a module sends to the dispatcher to be saved, cut or drawn is a clone, and it plays and records on meanwhile.
// Voices hold a reference each; whoever lets go last, the dispatcher frees the memory (see SamplePages).
class MediaBufferAudioNg : public Class<MediaBufferAudioNg, MediaBufferAudio> {
 public:
  static constexpr ClassInfo kClass{typeCode("mban"), "MediaBufferAudioNg", "MediaBufferAudioNg"};
  static constexpr unsigned kSidetrackFrames = 441000;
  static constexpr unsigned kSidetrackXFadeRange = 10000;  // frames over which a voice fades into the side-track

  // With room for at least that many frames. Without memory it has none.
  static MediaBufferAudioNg* newBuffer(MemoryManager* mm, unsigned frames, unsigned channels,
                                       unsigned sidetrackFrames = kSidetrackFrames);
  void fields(Fields&) override;
  Object* clone() override;

  music::Sidetrack getSidetrack() const;
  // A clone that remembers a moment of the side-track, and the samples as they were then: a buffer of their own, made
  // off the render thread. Null: this is no snapshot, or there is no memory.
  MediaBufferAudioNg* snapshot(uint64_t mark);
  MediaBufferAudio* newCopyOfSnapshot() const;

  Ref<MediaBufferAudio> multiply;  // a loop while it is multiplied; null: it can't be

  // The record head, for the voices that may cross it.
  bool recording = false;
  uint32_t recIndex = 0;      // the frame that is written next
  uint32_t prevRecIndex = 0;  // the same one pass ago

 private:
  Ref<MediaBufferAudioNg> sidetrack_;  // only its memory
  uint64_t mark_ = 0;
};

}  // namespace quarlo_model
