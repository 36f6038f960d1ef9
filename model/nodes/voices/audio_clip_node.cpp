/*
 * Plays a sample through a ClipReader, which keeps the positions, the loop and the fade, while
 * this node turns notes, tuning and sample rates into the reader's speed. render pulls the two
 * control sources, updates the motion for each control frame if one of them is active, and has the
 * reader add its frames to the offered buffer. Once the reader has ended, the amplitude envelope
 * is stopped.
 */
#include "model/nodes/voices/audio_clip_node.h"

#include <cmath>

#include "model/music/gain.h"
#include "model/music/units.h"
#include "model/nodes/audio_channels.h"

namespace quarlo_node {

float gainForVelocity(float velocity, float sense) {
  constexpr float kSoftestDb = -45;
  // Sense 0.5 and velocity 0.5 give 0.5 * -45 * 0.5 = -11.25 dB. With sense 0 the velocity has no
  // effect.
  return music::logParamToRatio(music::limitValue(sense, 0, 1) * kSoftestDb * (1 - music::limitValue(velocity, 0, 1)));
}

AudioClipNode* AudioClipNode::newAudioClipNode(MemoryManager* mm, NodeGraph* graph, Node* tuneMod, Node* xfadeMod) {
  AudioClipNode* node = make(mm);
  node->init(graph);
  node->setNumChannels(2);
  node->tuneMod_ = tuneMod;
  node->xfadeMod_ = xfadeMod;
  return node;
}

void AudioClipNode::fields(Fields& f) {
  Node::fields(f);
  f.own(tuneMod_);
  f.own(xfadeMod_);
  f.own(tuneBuffer_);
  f.own(xfadeBuffer_);
}

void AudioClipNode::offlineSetup(EngineContext* context) {
  Node::offlineSetup(context);
  reinitializeBuffers(context);
}

void AudioClipNode::reinitializeBuffers(EngineContext* context) {
  tuneBuffer_ = newCvBuffer(context);
  xfadeBuffer_ = newCvBuffer(context);
  // The rate has to be stored before updateCurrFreq, which divides by it.
  engineRate_ = context->sampleRate;
  updateCurrFreq();
}

void AudioClipNode::setAudioBuffers(const MediaBufferAudio* sample) {
  const unsigned channels = sample ? sample->getNumChannels() : 0;
  // Without a channel the reader gets null, and render then leaves the offered buffer as it is.
  // Setting a sample also sends the reader back to its start.
  reader_.setSample(channels > 0 ? sample->channel(0) : nullptr, channels > 1 ? sample->channel(1) : nullptr,
                    sample ? sample->getNumActiveElements() : 0);
}

// Takes the sense as it is now: a later setVelocitySense is not heard until the next call.
void AudioClipNode::calcVelocityAdjust(float velocity) { velocityGain_ = gainForVelocity(velocity, velocitySense_); }

// In double precision, so that at the base note a file plays sample for sample.
void AudioClipNode::updateCurrFreq(float tuneOffset, float crossFadeOffset) {
  // An octave above the base note gives exp2(12 / 12) = 2; with a 48000 Hz file in a 96000 Hz
  // engine the speed is then 1.
  const double semitones = double(note_) - baseNote_ + coarseTune_ + bend_ + tuneOffset;
  reader_.setMotion(std::exp2(semitones / 12) * fileRate_ / engineRate_, crossFade_ + crossFadeOffset, constLoopPitch_);
}

const float* AudioClipNode::pull(Node* source, RenderContext* context, MediaBuffer* scratch) {
  return source && source->outputIsNonZero() ? renderOptionalCv(source, context, scratch) : nullptr;
}

MediaBuffer* AudioClipNode::render(RenderContext* context, MediaBuffer* offer) {
  MediaBufferAudio* out = asAudio(offer);
  if (!out || !reader_.hasSample()) return offer;
  const float *tune = nullptr, *xfade = nullptr;
  if (context->controlFrames) {  // a block too short to have one keeps the pitch
    tune = pull(tuneMod_, context, tuneBuffer_);
    xfade = pull(xfadeMod_, context, xfadeBuffer_);
    // When both sources have gone quiet, one more update removes the offsets that the last control
    // frame left in the reader.
    const bool wasModulated = std::exchange(modulated_, tune || xfade);
    if (wasModulated && !modulated_) updateCurrFreq();
  }
  reader_.catchUpWithStart();

  const auto play = [&](unsigned first, unsigned frames) {
    float* right = out->getNumChannels() > 1 ? out->channel(1) + first : nullptr;
    reader_.addTo(out->channel(0) + first, right, frames, velocityGain_);
  };
  if (tune || xfade) {
    constexpr float kTuneSemitones = 24, kCrossFadeAmount = 0.5f;
    forEachControlFrame(*context, [&](unsigned i, unsigned first, unsigned frames) {
      updateCurrFreq(tune ? tune[i] * kTuneSemitones : 0, xfade ? xfade[i] * kCrossFadeAmount : 0);
      play(first, frames);
    });
  } else {
    play(0, context->audioFrames);
  }
  if (reader_.hasEnded() && ampEnvelope_) ampEnvelope_->abortEnvHardStop();
  return offer;
}

}  // namespace quarlo_node
