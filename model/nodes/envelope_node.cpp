/*
 * Drives an envelope over each block, either from a gate signal frame by frame or from calls that
 * may be delayed by control frames. Calls only set counters or change the envelope;
 * renderByCalls() splits the block where a counter runs out. When the envelope has ended, the
 * voice is told after the block, or at once by moveToStage().
 */
#include "model/nodes/envelope_node.h"

namespace quarlo_node {

EnvelopeNode* EnvelopeNode::newEnvelopeNode(MemoryManager* mm, NodeGraph* graph, MediaBuffer* buffer,
                                            unsigned renderRate) {
  EnvelopeNode* node = make(mm);
  node->init(graph);
  node->setRenderRate(renderRate);
  node->mediaBuffer_ = buffer;
  return node;
}

void EnvelopeNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  const auto ms = float(context->msPerControlFrame);
  // The envelope advances once per rendered frame, so at audio rate a control frame's time is
  // divided among its samples.
  envelope_.setMsPerFrame(getRenderRate() == kAudioRate ? ms / float(context->controlRate) : ms);
}

void EnvelopeNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  offlineSetup(context);
}

void EnvelopeNode::tellVoice() {
  // The end is taken first, so without a voice it is used up rather than reported later.
  if (envelope_.takeEnded() && voice_) voice_->ampEnvelopeDone(this);
}

void EnvelopeNode::triggerEnv() {
  // Also drops a delay set earlier, so delayNextRelease() has to come after the trigger.
  nextReleaseDelay_ = releaseIn_ = abortIn_ = 0;
  envelope_.trigger();
}

void EnvelopeNode::releaseEnv() {
  // The delay serves one release; the one after it is immediate again.
  releaseIn_ = std::exchange(nextReleaseDelay_, 0);
  if (!releaseIn_) envelope_.release();
}

void EnvelopeNode::abortEnv(unsigned delay) {
  abortIn_ = delay;
  if (delay) return;
  releaseIn_ = 0;
  envelope_.abort();
}

void EnvelopeNode::renderByCalls(const RenderContext& context, float* out, unsigned frames) {
  const unsigned rate = getRenderRate() == kCvRate ? 1 : context.controlRate;
  unsigned done = 0;
  const auto renderUntilDue = [&](unsigned& delay) {
    if (!delay) return false;
    // With blocks of 4 control frames a delay of 10 becomes 6, then 2, and the third block is
    // split at 2 * rate.
    if (delay > context.controlFrames) return delay -= context.controlFrames, false;
    const unsigned end = std::clamp(std::exchange(delay, 0) * rate, done, frames);
    envelope_.render(out + done, end - done);
    done = end;
    return true;
  };
  if (abortIn_ && abortIn_ <= releaseIn_) releaseIn_ = 0;  // that comes too late
  if (renderUntilDue(releaseIn_)) envelope_.release();
  if (renderUntilDue(abortIn_)) envelope_.abort();
  envelope_.render(out + done, frames - done);
}

void EnvelopeNode::moveToStage(unsigned stage) {
  releaseIn_ = abortIn_ = 0;
  envelope_.moveToStage(stage);
  tellVoice();
}

MediaBuffer* EnvelopeNode::render(RenderContext* context, MediaBuffer*) {
  MediaBufferAudio* gate = renderOptionalAudio(gateInput_, context, nullptr);
  float* out = getLocalBuffer();
  if (!out) return mediaBuffer_;
  const unsigned frames = getNumSamplesToProcess(context);
  // While a gate is connected, delayed releases and aborts do not count down.
  if (gate) {
    const float* open = gate->channel(0);
    for (unsigned i = 0; i < frames; ++i) {
      envelope_.followGate(open[i]);
      out[i] = envelope_.next();
    }
  } else {
    renderByCalls(*context, out, frames);
  }
  tellVoice();
  return mediaBuffer_;
}

}  // namespace quarlo_node
