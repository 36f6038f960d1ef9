#pragma once
#include "model/media/render_context.h"

namespace quarlo_model {

// For its life the context stands for some of the frames that it stood for: counts, time stamps and the places of beat
// and bar are those of this part. A beat or bar that the clock finds meanwhile is kept when the part ends.
// Frames are given from the start of the whole pass.
class PassPart {
 public:
  static PassPart before(RenderContext& context, unsigned controlFrame) {
    return {context, {0, 0}, {controlFrame, controlFrame * context.controlRate}, false};
  }
  static PassPart from(RenderContext& context, unsigned controlFrame) {
    return from(context, controlFrame, controlFrame * context.controlRate);
  }
  static PassPart from(RenderContext& context, unsigned controlFrame, unsigned audioFrame) {
    return {context, {controlFrame, audioFrame}, {~0u, ~0u}, context.isLastPart};
  }
  ~PassPart();
  PassPart(const PassPart&) = delete;

  bool isEmpty() const { return !context_.controlFrames && !context_.audioFrames; }

 private:
  struct Frames {
    unsigned control, audio;
  };
  PassPart(RenderContext&, Frames first, Frames end, bool isLast);

  RenderContext& context_;
  // As they were.
  const Frames count_, offset_;
  const uint64_t sampleTime_, hostTime_;
  const int beatOffset_, barOffset_;
  const bool newBar_, wasLast_;
};

}  // namespace quarlo_model
