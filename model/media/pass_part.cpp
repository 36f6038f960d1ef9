/*
 * Narrows a RenderContext to a stretch of its pass and puts it back afterwards. The constructor
 * keeps the old values, cuts the counts and moves offsets, time stamps and beat places along; the
 * destructor restores them. Parts may be nested, but must end in reverse order, as each one
 * restores what it found.
 */
#include "model/media/pass_part.h"

#include <algorithm>

namespace quarlo_model {

PassPart::PassPart(RenderContext& context, Frames first, Frames end, bool isLast)
    : context_(context),
      count_{context.controlFrames, context.audioFrames},
      offset_{context.controlFrameOffset, context.audioFrameOffset},
      sampleTime_(context.sampleTime),
      hostTime_(context.passHostTime),
      beatOffset_(context.newBeatOffset),
      barOffset_(context.newBarOffset),
      newBar_(context.newBar),
      wasLast_(context.isLastPart) {
  const auto narrow = [](unsigned& offset, unsigned& count, unsigned from, unsigned to) {
    // With frames 0 to 7, a part from 3 gets offset 3 and count 5. A part outside the frames that
    // the context has gets count 0.
    to = std::clamp(to, offset, offset + count);
    offset = std::clamp(from, offset, to);
    count = to - offset;
  };
  narrow(context.controlFrameOffset, context.controlFrames, first.control, end.control);
  narrow(context.audioFrameOffset, context.audioFrames, first.audio, end.audio);
  context.isLastPart = isLast;

  const unsigned samplesLater = context.audioFrameOffset - offset_.audio;
  context.sampleTime += samplesLater;
  context.passHostTime += uint64_t(samplesLater * context.hostTicksPerAudioFrame);

  const auto inPart = [&](int frame) {
    // A beat at 5 is at 2 in a part from 3, and at -1 in the part before 3.
    frame -= int(context.controlFrameOffset - offset_.control);
    return frame >= 0 && frame < int(context.controlFrames) ? frame : -1;
  };
  context.newBeatOffset = inPart(beatOffset_);
  context.newBarOffset = inPart(barOffset_);
  // Without a place for the bar the flag stays as it was.
  if (barOffset_ >= 0) context.newBar = context.newBarOffset >= 0;
  if (context.clockBuffer) context.clockBuffer->adjustBuffers(context);
}

PassPart::~PassPart() {
  // Needs the offset of the part, so it comes before the restoring. A beat at 2 in a part from 3
  // becomes 5 again.
  const int framesLater = int(context_.controlFrameOffset - offset_.control);
  context_.newBeatOffset = context_.newBeatOffset >= 0 ? context_.newBeatOffset + framesLater : beatOffset_;
  context_.newBarOffset = context_.newBarOffset >= 0 ? context_.newBarOffset + framesLater : barOffset_;
  context_.newBar |= newBar_;
  context_.controlFrames = count_.control;
  context_.audioFrames = count_.audio;
  context_.controlFrameOffset = offset_.control;
  context_.audioFrameOffset = offset_.audio;
  context_.sampleTime = sampleTime_;
  context_.passHostTime = hostTime_;
  context_.isLastPart = wasLast_;
  if (context_.clockBuffer) context_.clockBuffer->adjustBuffers(context_);
}

}  // namespace quarlo_model
