/*
 * Turns volume, pan and mute into one target gain per side, and applies them to the audio pulled
 * from the input. The setters only move targets_; render() lets gains_ follow sample by sample, so
 * that a jump of a control makes no click. Both arrays last from block to block, and reset() skips
 * the glide.
 */
#include "model/nodes/pan_vol_node.h"

#include <algorithm>
#include <cmath>

#include "model/music/gain.h"
#include "platform/vector.h"

namespace quarlo_node {

PanVolNode* PanVolNode::newPanVolNode(MemoryManager* mm, NodeGraph* graph, Node* input, MediaBufferAudio* buffer) {
  PanVolNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  node->mediaBuffer_ = buffer;
  node->recalcTargetVolume();
  return node;
}

void PanVolNode::setVolumeInMM(float mm) {
  volume_ = mm;
  recalcTargetVolume();
}

void PanVolNode::setPan(float pan) {
  pan_ = pan;
  recalcTargetVolume();
}

void PanVolNode::setMute(bool mute) {
  muted_ = mute;
  recalcTargetVolume();
}

void PanVolNode::setLevels(float volumeInMM, float pan, bool mute) {
  // An exact comparison, enough for a caller that repeats the same values. Past it, setMute()
  // comes last, so the targets are computed once, from all three new values.
  if (volumeInMM == volume_ && pan == pan_ && mute == muted_) return;
  volume_ = volumeInMM;
  pan_ = pan;
  setMute(mute);
}

void PanVolNode::reset() { std::ranges::copy(targets_, gains_); }

// Panning lowers the fader of the far side, by up to 120 mm.
void PanVolNode::recalcTargetVolume() {
  // Maps -1..1 to 0..1. A pan of 0.5 gives p = 0.75 and an offset of 60: the left fader drops by
  // 60 mm, the right one stays.
  const auto p = float(pan_ * 0.5 + 0.5);
  const double offset = p * 240.0 - 120;
  const float positions[] = {p > 0.5f ? float(volume_ - offset) : volume_,
                             p < 0.5f ? float(volume_ + offset) : volume_};
  for (int c = 0; c < 2; ++c) targets_[c] = muted_ ? 0 : music::faderMMToRatio(positions[c]);
}

MediaBuffer* PanVolNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* out = asAudio(offer);
  if (!out) return offer;
  // Cleared first, so that a source which adds to it does not pile onto the last block. Without an
  // input, this silence is the source.
  if (mediaBuffer_) mediaBuffer_->zeroBufferData();
  MediaBufferAudio* in = input_ ? asAudio(input_->render(context, mediaBuffer_)) : asAudio(mediaBuffer_);
  if (!in || in->getNumChannels() == 0) return offer;
  const unsigned frames = context->audioFrames;
  for (unsigned c = 0; c < std::min(out->getNumChannels(), 2u); ++c) {
    // The clamp lets a one-channel input feed both sides in stereo mode too.
    const unsigned source = panMode_ == kStereoSource ? std::min(c, in->getNumChannels() - 1) : 0;
    const float* from = in->channel(source);
    float* to = out->channel(c);
    const float target = targets_[c];
    float gain = gains_[c];
    if (std::fabs(target - gain) < 0.0001f) {
      if (outputMode_ == kReplaceOutput) {
        platform::scale(to, from, target, frames);
      } else {
        platform::addScaled(to, from, target, frames);
      }
      continue;
    }
    // Each sample covers a hundredth of the remaining way: from 0 towards 1 the gain goes 0.01,
    // 0.0199 and so on. Once it is within 0.0001, the branch above uses the target itself.
    const double toTarget = target * (1 - double(0.99f));
    for (unsigned i = 0; i < frames; ++i) {
      gain = float(gain * 0.99f + toTarget);
      to[i] = outputMode_ == kReplaceOutput ? from[i] * gain : to[i] + from[i] * gain;
    }
    gains_[c] = gain;
  }
  return offer;
}

}  // namespace quarlo_node
