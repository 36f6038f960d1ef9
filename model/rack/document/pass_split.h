/*
 * Lets a render pass be handled in two parts by rewriting the frame counts, offsets and times in
 * the shared context. The constructor sets up the first part, secondPart() the rest, and the
 * destructor puts the whole pass back.
 */
#pragma once
#include <algorithm>

#include "model/media/render_context.h"

namespace quarlo_model {

// Narrows a pass to its part before a control frame, then to the rest. All is as before at the end of its scope.
class PassSplit {
 public:
  // With 16 control frames, 128 audio frames and a control rate of 8, a split at 5 gives parts of
  // 5 and 11 control frames, or 40 and 88 audio frames. A split at 0 or past the end leaves one
  // part empty.
  PassSplit(RenderContext& context, unsigned controlFrame)
      : context_(context),
        controlFrames_(context.controlFrames),
        audioFrames_(context.audioFrames),
        sampleTime_(context.sampleTime),
        passHostTime_(context.passHostTime),
        first_(std::min(controlFrame, controlFrames_)),
        firstAudio_(std::min(first_ * context.controlRate, audioFrames_)) {
    context_.controlFrames = first_;
    context_.audioFrames = firstAudio_;
    adjustClock();
  }
  ~PassSplit() {
    context_.controlFrames = controlFrames_;
    context_.audioFrames = audioFrames_;
    // The offsets go to 0, not to earlier values, so a split must begin on a pass that has none.
    context_.controlFrameOffset = context_.audioFrameOffset = 0;
    context_.sampleTime = sampleTime_;
    context_.passHostTime = passHostTime_;
    adjustClock();
  }
  PassSplit(const PassSplit&) = delete;

  unsigned controlFrame() const { return first_; }
  // To be called once at most: the times are added to, not set.
  void secondPart() {
    context_.controlFrames = controlFrames_ - first_;
    context_.controlFrameOffset = first_;
    context_.audioFrames = audioFrames_ - firstAudio_;
    context_.audioFrameOffset = firstAudio_;
    context_.sampleTime += firstAudio_;
    context_.passHostTime += uint64_t(firstAudio_ * context_.hostTicksPerAudioFrame);
    adjustClock();
  }

 private:
  void adjustClock() {
    if (context_.clockBuffer) context_.clockBuffer->adjustBuffers(context_);
  }

  RenderContext& context_;
  const unsigned controlFrames_, audioFrames_;
  const uint64_t sampleTime_, passHostTime_;
  // Must stay declared after the counts above, as members are initialised in this order and these
  // are computed from them.
  const unsigned first_, firstAudio_;
};

}  // namespace quarlo_model
