/*
 * Filters audio through ladder filters, one for each pair of channels, whose state lasts from
 * block to block. The nodes let their input render into the offered buffer, work out a tuning from
 * smoothed cutoff and resonance, and hand both to filter(). One node holds its tuning for a block;
 * the other can retune at each control frame, following an envelope and a modulator.
 */
#include "model/nodes/filters/filter_nodes.h"

#include <algorithm>

namespace quarlo_node {

using music::Ladder;

void LadderNode::reset() {
  for (Ladder& ladder : ladders_) ladder.reset();
}

// `out` may have at most kMaxChannels channels, as there is room for half as many pairs.
template <Ladder::Output kOutput, class TuningAt>
void LadderNode::filter(const RenderContext& context, const MediaBufferAudio& in, MediaBufferAudio& out, bool sweeps,
                        TuningAt tuningAt) {
  const unsigned pairs = (out.getNumChannels() + 1) / 2;
  Ladder::Channels channels[kMaxChannels / 2];
  for (unsigned pair = 0; pair < pairs; ++pair) {
    // With an odd count the last pair names the same output channel twice: 3 channels give the
    // pairs 0 and 1, then 2 and 2.
    const unsigned left = 2 * pair, right = std::min(left + 1, out.getNumChannels() - 1);
    channels[pair] = {channelOrLast(in, left), channelOrLast(in, right), out.channel(left), out.channel(right)};
  }
  const auto run = [&](unsigned controlFrame, unsigned first, unsigned frames) {
    // Asked once for all pairs, since tuningAt() advances the smoothing and the pairs must share
    // one tuning.
    const Ladder::Tuning tuning = tuningAt(controlFrame);
    for (unsigned pair = 0; pair < pairs; ++pair)
      ladders_[pair].render<kOutput>(channels[pair], first, first + frames, tuning);
  };
  sweeps ? forEachControlFrame(context, run) : run(0, 0, context.audioFrames);
  for (unsigned pair = 0; pair < pairs; ++pair) ladders_[pair].recover();
}

LpFilterNode* LpFilterNode::newLpFilterNode(MemoryManager* mm, NodeGraph* graph, Node* input) {
  LpFilterNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  return node;
}

MediaBuffer* LpFilterNode::render(RenderContext* context, MediaBuffer* offer) {
  // Without an audio buffer to fill, the input is not rendered at all.
  MediaBufferAudio *out = asAudio(offer), *in = out ? renderOptionalAudio(input_, context, out) : nullptr;
  if (!in) return offer;
  // Without a sweep the tuning is asked for once, so cutoff and resonance move one smoothing step
  // a block.
  filter<Ladder::kLowPass>(*context, *in, *out, false, [&](unsigned) {
    return Ladder::Tuning::of(music::noteNumToFreq(smoothedCutoff_.step(cutoff_)), smoothedResonance_.step(resonance_),
                              float(context->sampleRate));
  });
  return offer;
}

MultiFilterNode* MultiFilterNode::newMultiFilterNode(MemoryManager* mm, NodeGraph* graph, Node* input, Node* envelope,
                                                     Node* cutoffMod) {
  MultiFilterNode* node = make(mm);
  node->init(graph);
  node->input_ = input;
  node->envelope_ = envelope;
  node->cutoffMod_ = cutoffMod;
  return node;
}

void MultiFilterNode::fields(Fields& f) {
  LadderNode::fields(f);
  f.own(envelope_);
  f.own(cutoffMod_);
  f.own(envelopeBuffer_);
  f.own(cutoffModBuffer_);
}

void MultiFilterNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  // Makes the control buffers, so that render() finds them from the first block on.
  reinitializeBuffers(context);
}

void MultiFilterNode::reinitializeBuffers(EngineContext* context) {
  Node::reinitializeBuffers(context);
  envelopeBuffer_ = newCvBuffer(context);
  cutoffModBuffer_ = newCvBuffer(context);
}

// The ladder rings more the higher it is tuned, so from this note up it gets less resonance, even less than none.
Ladder::Tuning MultiFilterNode::tuningFor(float note, float sampleRate) const {
  constexpr float kFullResonanceUpTo = 69;
  // Note 89 lies 20 above the limit and loses 20 * 0.0035 = 0.07 of the resonance.
  const auto resonance = float(smoothedResonance_.value + std::min(kFullResonanceUpTo - note, 0.f) * 0.0035);
  return Ladder::Tuning::of(music::noteNumToFreq(note), resonance, sampleRate);
}

MediaBuffer* MultiFilterNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio *out = asAudio(offer), *in = out ? renderOptionalAudio(input_, context, out) : nullptr;
  const unsigned frames = context->audioFrames;
  if (!in || !frames) return offer;
  // Returns before the envelope and the modulator are rendered and before any smoothing step.
  if (mode_ == kPassThrough) {
    spreadAudio(*in, *out, frames);
    return offer;
  }

  const float* envelope = envelope_ ? renderOptionalCv(envelope_, context, envelopeBuffer_) : nullptr;
  // A modulator that reports no output is not rendered, which saves its work.
  const bool isModulated = cutoffMod_ && cutoffMod_->outputIsNonZero();
  const float* modulation = isModulated ? renderOptionalCv(cutoffMod_, context, cutoffModBuffer_) : nullptr;
  // Stepped once a block, and before tuningFor() reads the value.
  smoothedResonance_.step(resonance_);

  Ladder::Tuning tuning;
  const auto tuningAt = [&](unsigned frame) {
    constexpr float kModulationSemitones = 60, kHighestNote = 120;
    // Without control frames there is no envelope or modulation value to read, so the last cutoff
    // stays.
    if (!context->controlFrames) return tuningFor(smoothedCutoff_.value, float(context->sampleRate));
    // In semitones: a cutoff of 60, an adjustment of 40 at envelope 0.5 and a modulation of 0.25
    // give 15 + 20 + 60 = 95.
    const float target = (modulation ? modulation[frame] * kModulationSemitones : 0) +
                         ((envelope ? cutoffAdjust_ * envelope[frame] : 0) + cutoff_);
    const float before = smoothedCutoff_.value;
    const float note = smoothedCutoff_.step(music::limitValue(target, 0, kHighestNote));
    // Tunes again only when the note has moved. Frame 0 has to, because `tuning` starts anew in
    // each block and the resonance may have changed.
    if (frame == 0 || note != before) tuning = tuningFor(note, float(context->sampleRate));
    return tuning;
  };
  // Only an envelope makes the cutoff sweep within the block; with modulation alone, its first
  // value counts for the whole block.
  const bool sweeps = envelope != nullptr;
  // The output is a template argument, so the mode is decided here once a block and not for each
  // sample.
  if (mode_ == Ladder::kLowPass) filter<Ladder::kLowPass>(*context, *in, *out, sweeps, tuningAt);
  if (mode_ == Ladder::kHighPass) filter<Ladder::kHighPass>(*context, *in, *out, sweeps, tuningAt);
  if (mode_ == Ladder::kBandPass) filter<Ladder::kBandPass>(*context, *in, *out, sweeps, tuningAt);
  return offer;
}

}  // namespace quarlo_node
