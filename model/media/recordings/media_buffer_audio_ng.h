#pragma once
#include "model/media/media_buffer.h"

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
  static constexpr unsigned kSidetrackXFadeRange = 10000;  // frames over which a loop's seam is cross-faded
  static constexpr float kSidetrackXFadeRate = 1.2575452e-4f;

  // With room for at least that many frames. Without memory it has none.
  static MediaBufferAudioNg* newBuffer(MemoryManager* mm, unsigned frames, unsigned channels,
                                       unsigned sidetrackFrames = kSidetrackFrames);
  void fields(Fields&) override;
  Object* clone() override;

  void setRecording(bool on) {
    recording_ = on;
    modified_ = true;
  }
  bool getRecording() const { return recording_; }
  bool getModified() const { return modified_; }  // since it was made

  void trimBufferToIndex(unsigned frame) { setNumActiveElements(frame); }
  void trimBufferToRecIndex() { trimBufferToIndex(recIndex); }
  bool resetBufferToFullLength();  // false: it was already

  Ref<MediaBufferAudio> sidetrack;  // what recording has overwritten, for the seam of a loop; a ring
  Ref<MediaBufferAudio> multiply;   // a loop while it is multiplied; null: it can't be
  uint32_t sidetrackIndex = 0;
  bool recStartQueuedOnBeat = false, recStopQueuedOnBeat = false;
  uint32_t recIndex = 0;      // the frame that is written next
  uint32_t prevRecIndex = 0;  // the same one pass ago
  uint32_t recStartIndex = 0, recEndIndex = 0;
  float targetInputLevel = 1, audioInputLevel = 1;  // the gain follows its target
  float recordInputFade = 0, recordInputFadeIncr = 0;
  uint32_t recordInputFadeMode = 0;  // 0: none, 1: in, 2: out
  uint32_t waveUpdateStart = 0;      // the first frame that the waveform on the screen doesn't show yet

 private:
  bool recording_ = false, modified_ = false;
};

}  // namespace quarlo_model
