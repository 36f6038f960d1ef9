/*
 * Turns a control signal into an envelope at audio rate with a small node graph: the trigger input
 * feeds a converter, and that feeds the envelope's gate. Values reach the envelope when a
 * parameter or the preset changes, not in each block. render() points the trigger at the block's
 * buffer, runs the envelope and copies its single channel to each channel of the output.
 */
#include "model/modules/audio/audio_envelope.h"

#include <algorithm>

#include "model/music/gain.h"
#include "model/nodes/rate_nodes.h"

namespace quarlo_module {

using namespace quarlo_node;

void AudioEnvelope::addNodes(EngineContext* context) {
  const auto buffer = [&] { return MediaBufferAudio::newBuffer(mm(), context->audioBufferLength, 1); };
  trigger_ = InputNode::newInputNode(mm(), graph_);
  envelope_ = EnvelopeNode::newEnvelopeNode(mm(), graph_, buffer(), kAudioRate);
  envelope_->setGateInput(CvToAudioNode::newCvToAudioNode(mm(), graph_, trigger_, buffer()));
}

void AudioEnvelope::updateNode() {
  // Parameters can be set before there is a graph, and envelope_ is still null then.
  if (!graph_) return;
  envelope_->setAttackParam(music::logParamToRatio(limitedValue(kAttack)));
  envelope_->setHoldParam(music::logParamToRatio(limitedValue(kHoldTime)));
  envelope_->setDecayParam(music::logParamToRatio(limitedValue(kDecay)));
  // A plain level from 0 to 1, so it skips the conversion from decibels that the times need.
  envelope_->setSustainParam(limitedValue(kSustain));
  envelope_->setReleaseParam(music::logParamToRatio(limitedValue(kRelease)));
}

void AudioEnvelope::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  updateNode();
}

void AudioEnvelope::presetWasSet(unsigned preset) {
  ModuleType::presetWasSet(preset);
  updateNode();
}

void AudioEnvelope::render(RenderContext* context) {
  MediaBufferAudio* out = audioOf(context, kAudioOut);
  if (!graph_ || bypassed()) return out->zeroBufferData();
  graph_->preRender(context);
  // The buffer belongs to this block's context, so it is set anew each time, before the envelope
  // asks for its gate.
  trigger_->setMediaBuffer(bufferOf(context, kTrigIn));
  envelope_->render(context, out);
  for (unsigned c = 0; c < out->getNumChannels(); ++c) {
    std::copy_n(envelope_->getLocalBuffer(), context->audioFrames, out->channel(c));
  }
}

}  // namespace quarlo_module
