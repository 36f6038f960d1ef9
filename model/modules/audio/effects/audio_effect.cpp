/*
 * Runs the part of a block that insert effects share: the input is spread to the output, then the
 * graph and process() work on that copy in place.
 */
#include "model/modules/audio/effects/audio_effect.h"

#include "model/nodes/audio_channels.h"

namespace quarlo_module {

quarlo_node::InputNode* AudioEffect::addSoundNode() {
  return sound_ = quarlo_node::InputNode::newInputNode(mm(), graph_);
}

// Delay lines are measured in seconds, so another rate needs new ones.
void AudioEffect::reinitializeBuffers(EngineContext* context) {
  // Compared before the base class runs, while preparedFor() still tells the rate the nodes were
  // made for.
  const bool hasOtherRate = preparedFor().sampleRate != context->sampleRate;
  NodeModule::reinitializeBuffers(context);
  if (graph_ && hasOtherRate) setupNodeGraph(context);
}

void AudioEffect::render(RenderContext* context) {
  constexpr unsigned kOnlyPort = 0;
  MediaBufferAudio* out = getAudioBuffer(context, kOutputPort, kOnlyPort);
  quarlo_node::spreadAudio(*getAudioBuffer(context, kInputPort, kOnlyPort), *out, context->audioFrames);
  // The output already holds the input here, so without a graph or in bypass the sound passes
  // unchanged.
  if (!graph_ || getIntParamByOffset(offsetOf(kParams, kBypass))) return;
  graph_->preRender(context);
  // Null for types that never called addSoundNode(), such as those with an entry node for each
  // side.
  if (sound_) sound_->setMediaBuffer(out);
  process(context, *out);
}

}  // namespace quarlo_module
